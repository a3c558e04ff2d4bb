// What both on-screen keyboards do: play a note through two parameters, and follow the engine's
// keys.
#pragma once

#include "AM_View/Controls/instrument/AM_KeyLayout.h"
#include "AM_View/core/AM_ViewControl.h"

// A note that it has started ends with the control at the latest.
class AM_View_KeyboardBase : public AM_ViewControl {
public:
    enum PortSlot {
        keyMeterPort,
        velocityMeterPort,
        keyPort,
        velocityPort,
        pressedPort,
        quantizePort,  // these two only in the second version
        parameterModePort,
    };
    enum ColourSlot { backgroundColour, borderColour, valueColour, quantizeColour };
    enum GraphicSlot { backgroundGraphic, valueGraphic, handleGraphic, topKeyGraphic, keyGraphics };

    ~AM_View_KeyboardBase() override;

    void setParameterValue(int port, const AM_PortValue& value) override;
    void timer() override;
    // A key that is struck twice is played twice.
    void mouseDoubleClick(vec2 point, unsigned modifiers) override;
    void buildEditMenu() override;

protected:
    static constexpr int numNotes = 128;
    static constexpr float topVelocity = 127.0f;
    enum class Scales { none, offered };

    AM_View_KeyboardBase(AM_ViewMan& viewMan, const AM_Rect& bounds, const AM_ControlType& type,
                         Scales scales);

    // Of the pressed key; null where the skin has none.
    AM_Graphic* getKeyGraphic(int note, const AM_KeyLayout& layout) const;
    // Reads the meters and the sounding keys, and redraws when they have changed.
    void followEngine();
    bool isSounding(int note) const;
    // The last one that was seen, from 0 to 1.
    float getNoteVelocity(int note) const;
    int getMeterNote() const { return meterNote_; }

    int getOwnNote() const { return ownNote_; }
    // Its two parameters are settings then, and no note has to end.
    bool isParameterMode() const;
    // The key first: the velocity plays it, or with 0 releases it.
    void sendNote(int note, float velocity);
    void releaseOwnNote();

private:
    void storeNoteVelocity(int note, float velocity);

    std::array<uint8_t, numNotes / 8> sounding_{};
    std::array<float, numNotes> noteVelocities_{};
    int meterNote_ = 60;
    float meterVelocity_ = 64.0f;
    int ownNote_ = 0;
    float ownVelocity_ = 0.0f;
    bool hasPlayed_ = false;
};

// The keyboard made of pictures, with glissandi and with buttons for the notes of a scale.
#pragma once

#include "AM_View/Controls/instrument/AM_View_KeyboardBase.h"

// It has as many keys as "key_wp" fits into "KeyboardBackground", and none without these two.
class AM_View_KeyboardV2 : public AM_View_KeyboardBase {
public:
    static const AM_ControlType type;

    AM_View_KeyboardV2(AM_ViewMan& viewMan, const AM_Rect& bounds);

    void setParameterValue(int port, const AM_PortValue& value) override;
    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseDrag(vec2 point) override;
    void mouseUp(vec2 point) override;
    void cancelTracking() override;

    void draw(AM_Context& context) override;
    void drawLockBadge(AM_Context& context, const AM_Rect& rect) override;

    AM_Properties getPropertyDescriptions() override;
    void propertyChanged(std::string_view) override { invalidate(); }
    void addContextMenuItems(AM_Menu::Menu& menu) override;
    bool isContextMenuForSkins() const override { return false; }
    void buildEditMenu() override;

private:
    std::optional<AM_KeyLayout> getLayout() const;
    // Where the picture of the pressed key goes; nothing without one.
    std::optional<AM_Rect> getPictureRect(int note, const AM_KeyLayout& layout) const;
    void playNote(int note, vec2 point, const AM_KeyLayout& layout);
    bool releasesOnMouseUp() const { return controlMode_ == 1; }
    void toggleControlMode();

    // The square at the foot of a key of the lowest octave, while a scale is bound.
    std::optional<AM_Rect> getScaleButton(int semitone, const AM_KeyLayout& layout) const;
    std::optional<int> findScaleButton(vec2 point, const AM_KeyLayout& layout) const;
    void drawScaleButton(AM_Context& context, int semitone, const AM_KeyLayout& layout) const;
    void sendScale(unsigned bits);
    void showScaleMenu(int root, vec2 point, unsigned modifiers);

    std::array<float, 5> blackCentres_{};  // as shares of an octave's width
    float relativeBlackHeight_ = 0.0f;
    float velocityEffectOnAlpha_ = 0.0f;
    int controlMode_ = 1;
    unsigned quantizeBits_ = 0xFF5;  // bit 0 is C
};

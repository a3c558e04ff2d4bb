// The curve of an equaliser with a handle for each band, for four and for six bands.
#pragma once

#include "AM_View/Controls/common/AM_EQ_Shapes.h"
#include "AM_View/core/AM_ViewControl.h"

// The ports are the frequencies of all bands, their gains, their widths and the output gain (the
// "settings"); then the engine's read-back of each, and the mode. A view of four bands has further
// ports for an equaliser whose second mode is a resonator: a level for each band, and one width for
// all. Handles move only what has a parameter.
class AM_View_EQView : public AM_ViewControl {
public:
    static const AM_ControlType type;
    enum ColourSlot { backgroundColour, borderColour, valueColour, meterColour };

    AM_View_EQView(AM_ViewMan& viewMan, const AM_Rect& bounds);

    void setParameterValue(int port, const AM_PortValue& value) override;
    void timer() override;
    void draw(AM_Context& context) override;
    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseDrag(vec2 point) override;
    void mouseUp(vec2 point) override;
    void cancelTracking() override { dragTarget_.reset(); }
    void mouseWheel(int, unsigned) override {}

protected:
    struct Variant;
    AM_View_EQView(AM_ViewMan& viewMan, const AM_Rect& bounds, const AM_ControlType& ownType,
                   Variant& variant);

private:
    int gainPort(int band) const { return numBands_ + band; }
    int widthPort(int band) const { return 2 * numBands_ + band; }
    int outputPort() const { return 3 * numBands_; }
    int numSettings() const { return outputPort() + 1; }
    int modePort() const { return 2 * numSettings(); }
    int levelPort(int band) const { return modePort() + 1 + band; }
    int resonancePort() const { return levelPort(numBands_); }
    bool hasResonator() const { return isBound(resonancePort()); }
    bool isResonator() const { return hasResonator() && getMode() == 1; }
    bool isBound(int port) const { return getPort(port) && getPort(port)->parameter; }
    bool isSetting(int port) const { return port < numSettings() || port > modePort(); }
    int getMode() const;
    // The ports that a band's handle moves at present: upwards, and with the right button.
    int heightPort(int band) const { return isResonator() ? levelPort(band) : gainPort(band); }
    int bendPort(int band) const { return isResonator() ? resonancePort() : widthPort(band); }
    float valueOf(int port) const { return portValues_[static_cast<std::size_t>(port)]; }

    float centreLine() const;
    // Of a resonator's full level.
    float levelHeight() const;
    float heightOf(int band) const;
    // The handle behind those of the bands is the output gain's. Nothing without a graphic.
    std::optional<AM_Rect> getHandleRect(int handle) const;
    void drawCurve(AM_Context& context, int firstPort, float outputGain) const;
    void drawResonances(AM_Context& context) const;

    bool canDrag(int handle) const;
    void dragBand(int band, vec2 point);
    void dragVertically(int port, float y, float unitsPerPixel, float lowest, float highest);
    void sendSetting(int port, float value);
    void writeSetting(int port, float value);
    void adoptReadBacks();
    void paste();
    void clear();
    void addModeEntries(AM_Menu::Menu& menu);
    void showMenu(vec2 point, unsigned modifiers);

    Variant& variant_;
    const int numBands_;
    std::vector<float> portValues_;
    std::optional<int> dragTarget_;
    bool dragsWidth_ = false;
    float lastDragY_ = 0.0f;
};

class AM_View_EQ6_View : public AM_View_EQView {
public:
    static const AM_ControlType type;

    AM_View_EQ6_View(AM_ViewMan& viewMan, const AM_Rect& bounds);
};

// A slider with two handles, which select a window within a range.
#pragma once

#include "AM_View/Controls/common/AM_ValueMapping.h"
#include "AM_View/ControlsForThemes/pads/iRangeSliderClient.h"
#include "AM_View/core/AM_ViewControl.h"

// The window can be two parameters, a zoom and a scroll position, and the view of up to eight
// clients. Two meters can pin its end and its width.
class AM_View_RangeSlider : public AM_ViewControl {
public:
    static const AM_ControlType type;
    // The first four are also the parts that the keys edit; that of "Scroll" is the bar.
    enum Port { minPort, maxPort, zoomPort, scrollPort, fixedMaxPort, fixedBarPort };
    enum ColourSlot { backgroundColour, borderColour, valueColour, barColour, shadeColour };
    enum GraphicSlot { backgroundGraphic, minGraphic, maxGraphic, fixedMaxGraphic };
    enum class Grip { bar, min, max, none };

    AM_View_RangeSlider(AM_ViewMan& viewMan, const AM_Rect& bounds);
    ~AM_View_RangeSlider() override;

    float getMin() const { return min_; }
    float getMax() const { return max_; }
    // The caller isn't told back. A window that doesn't fit is refused.
    void SetMinMax(float min, float max, iRangeSliderClient* caller = nullptr);
    // A new client leaves its former slider; the window becomes its whole range.
    void connectClient(iRangeSliderClient* client, bool connect);
    // Moves the window by so much within the next ticks.
    void startAutoSlide(float amount);
    AM_Rect getMinHandleRect() const;
    AM_Rect getMaxHandleRect() const;

    void connectParameterPort(int port, const ParamInfo* parameter) override;
    void setParameterValue(int port, const AM_PortValue& value) override;
    void timer() override;

    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseDrag(vec2 point) override;
    void mouseDoubleClick(vec2 point, unsigned modifiers) override;
    void mouseWheel(int step, unsigned modifiers) override;
    bool handleKeyEvent(char32_t key, unsigned modifiers) override;

    void draw(AM_Context& context) override;
    AM_Properties getPropertyDescriptions() override;
    void setProperty(std::string_view name, int id, std::string_view value) override;
    void outputProperties(std::ostream& script) override;
    void buildEditMenu() override;

private:
    static constexpr std::size_t maximumClients = 8;
    static constexpr float notFixed = -1.0f;

    struct Window {
        float min = 0.0f;
        float max = 0.0f;
    };
    struct Slide {
        Window start;
        float amount = 0.0f;
        float progress = 0.0f;  // 0..1
    };

    AM_ValueRange getRange() const { return {minRange_.minimum, maxRange_.maximum}; }
    float getWidth() const { return max_ - min_; }
    void takeRangeOf(const iRangeSliderClient& client);
    void setWindow(Window window, iRangeSliderClient* caller = nullptr);
    void tellClients(iRangeSliderClient* caller = nullptr);
    Window shiftIntoRange(Window window) const;
    void applyZoomAndScroll();
    void sendZoomAndScroll();
    void changeZoomLevel(float change);
    void continueSlide();
    void followFixedMax();
    void followFixedBar();

    // Along the track, towards larger values.
    float alongTrack(vec2 distance) const { return isVertical_ ? -distance.y : distance.x; }
    float getTrackLength() const;
    AM_Rect placeHandle(float value, bool isMax) const;
    AM_Rect getBarRect() const;
    void drawShades(AM_Context& context) const;
    void drawHandle(AM_Context& context, bool isMax) const;

    Grip findGrip(vec2 point) const;
    void select(Port part);
    float getGap() const;
    void moveHandles(float delta, Grip grip);
    void moveWindowTo(Window wanted);
    void noteForUndo();
    void stepSelectedPart(float step);
    bool typeValue(char32_t key, unsigned modifiers);

    float handleLength_;
    float glueDistance_;
    bool isVertical_;
    bool flipsTriangles_;
    bool dragsMiddle_;
    bool isSlidable_;

    AM_ValueRange minRange_{0.0f, 100.0f};  // of each handle
    AM_ValueRange maxRange_{0.0f, 100.0f};
    float minimumSpan_ = 0.0f;
    float min_ = 0.0f;
    float max_ = 100.0f;
    float zoomLevel_ = 1.0f;  // halvings of the range
    float scroll_ = 0.0f;     // 0..1
    float fixedMax_ = notFixed;
    float fixedBar_ = notFixed;
    bool isSending_ = false;  // what then comes back through the ports is ignored
    std::array<iRangeSliderClient*, maximumClients> clients_{};

    Grip grip_ = Grip::none;
    Window atPress_;
    vec2 pressPoint_;
    bool isFine_ = false;
    bool showsSelection_ = false;  // while it has the keys
    bool hasPressPaged_ = false;
    std::optional<Slide> slide_;
    std::optional<Window> remembered_;  // while a double click shows the whole range
};

// The editor of up to eight multistage envelopes, which shows one of them at a time.
#pragma once

#include "AM_View/Controls/common/AM_CurveStyle.h"
#include "AM_View/ControlsForThemes/envelopes/MultiStageEnvelope.h"
#include "AM_View/core/AM_ViewControl.h"

// It edits its own copy of each record and sends that whole. The parent's layer picks the envelope.
class AM_View_MultiStage : public AM_ViewControl {
public:
    static const AM_ControlType type;
    static constexpr int numEnvelopes = 8;
    enum ColourSlot {
        backgroundColour,
        borderColour,
        dotColour,
        lineColour,
        textColour,
        selectDotColour,
        gridColour,
        selectLoopColour,
        loopRegionColour,
        shadeColour,
        loopPointColour,
        phaseLineColour,
        offLineColour,
        fillColour,
    };
    enum GraphicSlot { backgroundGraphic, firstIconGraphic };

    AM_View_MultiStage(AM_ViewMan& viewMan, const AM_Rect& bounds);

    int getCurrentEnvelope() const { return current_; }
    // Between a unit and a value, and editor units.
    vec2 toScreen(vec2 position) const;
    vec2 fromScreen(vec2 point) const;

    void receiveMessage(AM_Object* sender, AM_Message message) override;
    void connectParameterPort(int port, const ParamInfo* parameter) override;
    void setParameterValue(int port, const AM_PortValue& value) override;
    void setVisibleForLayer(bool visible, uint32_t layers = allLayers,
                            Asked asked = Asked::directly) override;
    AM_Properties getPropertyDescriptions() override;
    void timer() override;
    void draw(AM_Context& context) override;

    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseDrag(vec2 point) override;
    void mouseUp(vec2 point) override;
    void mouseDoubleClick(vec2 point, unsigned modifiers) override;
    void cancelTracking() override;
    void mouseWheel(int, unsigned) override {}
    // One position of the pointer, for the gesture that is under way.
    virtual void dragTo(vec2 point, bool sends);

private:
    using DragMode = MultiStageEnvelope::DragMode;
    enum class PointerMode { off, coarse, fine };
    enum class Gesture { none, movePoint, zoom, bend, paint, erase, loopStart, loopEnd };

    static constexpr int numDragModes = 3;
    static constexpr float rulerHeight = 12.0f;
    static constexpr float iconStripHeight = 16.0f;

    // The stretch of the time axis across the graph, in units.
    struct View {
        float range = 16.0f;
        float offset = 0.0f;
    };

    struct Drag {
        Gesture gesture = Gesture::none;
        int point = -1;       // being moved, or whose menu is open
        int segment = -1;     // being bent
        vec2 anchor = {};     // starts as the press and follows the pointer
        vec2 last = {};       // where the pointer was last
        vec2 grip = {};       // from the pointer to the point
        float sCurve = 0.0f;  // both run on beyond their limits
        float bend = 0.0f;
        bool hasBent = false;
    };

    MultiStageEnvelope& envelope() { return envelopes_[current_]; }
    const MultiStageEnvelope& envelope() const { return envelopes_[current_]; }
    vec2 dotPosition(int point) const { return toScreen(envelope().position(point)); }
    bool isAvailable(int envelope) const;
    void selectEnvelope(int envelope);
    void sendEnvelope();
    void sendSettings();
    AM_Rect getGraphRect() const;
    AM_Rect getIconRect(int dragMode) const;
    void alignView();

    void drawIcon(AM_Context& context, int dragMode, float opacity) const;
    void drawBackground(AM_Context& context) const;
    void drawRuler(AM_Context& context) const;
    void drawPhaseLine(AM_Context& context) const;
    void drawFill(AM_Context& context) const;
    void drawGrid(AM_Context& context) const;
    void drawCurves(AM_Context& context) const;
    void drawDots(AM_Context& context) const;
    void appendSegment(AM_Path& path, const MultiStageEnvelope& envelope, int segment) const;

    std::optional<int> findPointAt(vec2 point) const;
    std::optional<int> findSegmentAt(vec2 point) const;
    bool pressIcon(vec2 point);
    Gesture findLoopMarkerAt(vec2 point) const;
    bool pressBesidePoints(vec2 point, unsigned modifiers);
    bool pressPoint(int index, vec2 point, unsigned modifiers);
    void beginBend(int segment);
    void shapeSegments(float sCurve, float bend);
    // Each answers whether it has changed the envelope.
    bool dragPoint(vec2 point);
    bool dragBend(vec2 point);
    bool paintValue(vec2 point);
    bool dragLoopMarker(vec2 point);
    void dragView(vec2 point);

    void addEditItem(std::string_view text, std::function<void(MultiStageEnvelope&)> edit);
    void addSnapItems(std::string_view name, std::initializer_list<int> choices, int& snap);
    void addPointerItems();
    void showEnvelopeMenu(vec2 point);
    void showPointMenu(int index, vec2 point);

    std::array<MultiStageEnvelope, numEnvelopes> envelopes_;
    std::array<bool, numEnvelopes> isInUse_{};
    int current_ = 0;
    MultiStageEnvelope::Settings settings_;
    PointerMode pointerMode_ = PointerMode::coarse;
    float phase_ = -1.0f;  // in units; no line while it is negative
    View requested_;
    View shown_;  // with whole pixels for a unit
    Drag drag_;

    int layerOffset_ = 0;
    float iconOffAlpha_ = 100.0f;  // percent
    AM_CurveStyle style_;
};

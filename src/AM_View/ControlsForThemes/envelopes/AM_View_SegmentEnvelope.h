// The editor of an envelope of saws, squares and triangles on a grid, with an optional magnifier.
#pragma once

#include "AM_View/ControlsForThemes/envelopes/SegmentEnvelopeRecord.h"
#include "AM_View/core/AM_ViewControl.h"

// A second control of this class may magnify the first, its source: it then shows and edits the
// source's record around one segment. Segments are named by their positions; -1 is none.
class AM_View_SegmentEnvelope : public AM_ViewControl {
public:
    static const AM_ControlType type;
    enum Port { envelopePort };
    enum ColourSlot {
        backgroundColour,
        borderColour,
        leftLineColour,
        rightLineColour,
        lineColour,
        selectedLineColour,
        toolColour = 7,
        selectedToolColour,
    };
    enum GraphicSlot { backgroundGraphic };
    enum class Tool { none, maxLevel, minLevel, shape, curve, ratchet, magnify };

    AM_View_SegmentEnvelope(AM_ViewMan& viewMan, const AM_Rect& bounds);

    // Replaces the links that either had; null leaves this one without a magnifier.
    void setMagnifier(AM_View_SegmentEnvelope* magnifier);
    int getSelectedSegment() const { return selectedSegment_; }
    AM_Rect getSegmentRect(int position) const;
    // Where a handle or a tool's square is drawn.
    AM_Rect getToolRect(Tool tool, int position) const;
    int findSegmentAt(vec2 point, bool byXOnly = false) const;
    Tool hitTestTool(vec2 point, int position) const;
    virtual void showValueInfo(std::string_view label, float value);

    void connectParameterPort(int port, const ParamInfo* parameter) override;
    void setParameterValue(int port, const AM_PortValue& value) override;
    void listenerValueChanged(int listener, const AM_PortValue& value) override;
    void timer() override;
    void draw(AM_Context& context) override;
    AM_Properties getPropertyDescriptions() override;
    void setProperty(std::string_view name, int id, std::string_view value) override;
    void buildEditMenu() override;

    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseDrag(vec2 point) override;
    void mouseUp(vec2 point) override { mouseDrag(point); }
    void mouseDoubleClick(vec2 point, unsigned modifiers) override;
    void beginWheelGesture() override;
    void mouseWheel(int step, unsigned modifiers) override;
    bool handleMouseMove(vec2 previous, vec2 point) override;
    void mouseMove(vec2 previous, vec2 point) override;
    void mouseLeave(vec2 previous, vec2 point) override;
    bool handleKeyEvent(char32_t key, unsigned modifiers) override;
    bool isValueEditableByText() const override { return true; }

private:
    using Record = SegmentEnvelopeRecord;

    // What a usage profile allows.
    struct Usage {
        bool hoverHighlight = false;  // the hovered segment looks selected
        bool levelHandles = false;
        bool hoverTools = false;
        bool paintLevels = false;  // a handle's drag acts on the segment under the pointer
        bool dragCurve = false;    // a drag beside all tools
        bool shapeMenu = false;
        bool wheelRatchet = false;
        bool dragRatchet = false;  // with the secondary button
        bool wheelShape = false;

        bool offers(Tool tool) const { return tool <= Tool::minLevel ? levelHandles : hoverTools; }
    };
    static constexpr Tool drawnTools[] = {Tool::maxLevel, Tool::minLevel, Tool::shape, Tool::curve,
                                          Tool::ratchet};

    // The left edge of position 0, and the width of a position.
    struct Columns {
        float left = 0.0f;
        float width = 0.0f;

        bool operator==(const Columns&) const = default;
    };

    struct Drag {
        Tool tool = Tool::none;
        int segment = -1;
        float startValue = 0.0f;
        bool followsPointer = false;  // from segment to segment
        bool isReversed = false;
    };

    // All that the outlines depend on. They are built when it changes, so painting allocates
    // nothing.
    struct Look {
        Record record;
        AM_Rect bounds;
        Columns columns;
        float hexagonClip;

        bool operator==(const Look&) const = default;
    };

    Record& shownRecord() { return source_ ? source_->ownRecord_ : ownRecord_; }
    const Record& shownRecord() const { return source_ ? source_->ownRecord_ : ownRecord_; }
    const Usage& usage() const;
    Columns getColumns() const;
    int getMagnifyStep() const { return std::max(selectedSegment_, 0); }

    AM_View_SegmentEnvelope& getSender();
    void sendRecord();
    void invalidateAll();
    void updateListeners();
    void setMagnifyStep(int position);
    void setShape(int position, int shape);

    void updateOutlines();
    void fillBackground(AM_Context& context) const;
    void drawSegment(AM_Context& context, int position) const;
    void drawTool(AM_Context& context, Tool tool, int position) const;

    void noteSourceForUndo();
    bool leadsMagnifierAway(int position);
    void beginDrag(Tool tool, int position);
    void showShapeMenu(int position, vec2 point);

    Record ownRecord_;
    AM_ControlRef<AM_View_SegmentEnvelope> magnifier_;
    AM_ControlRef<AM_View_SegmentEnvelope> source_;
    int selectedSegment_ = -1;  // the one that a magnifier shows
    int hoverSegment_ = -1;
    Tool hoverTool_ = Tool::none;
    Drag drag_;
    bool isUpdatingListeners_ = false;

    std::optional<Look> look_;
    std::array<AM_SplineArray, Record::numPositions> outlines_;
    AM_Path clipOutline_;

    int usageProfile_;
    float handleWidth_;
    float handleHeight_;
    float toolSize_;
    float magnifyInset_;
    float hexagonClip_;  // the corners' width in percent of the whole
};

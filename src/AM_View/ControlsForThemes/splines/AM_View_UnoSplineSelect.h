// The morph axis of a module with several curves: a dot and a preview for each, to select, move,
// add and delete them.
#pragma once

#include "AM_View/ControlsForThemes/splines/CurveAxis.h"
#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/geometry/UnoSpline.h"

class AM_View_UnoSplineSelect : public AM_ViewControl {
public:
    static const AM_ControlType type;
    enum Port { descriptorPort, positionsPort, previewPort, morphPort };
    enum ColourSlot {
        backgroundColour,
        borderColour,
        legendColour,
        selectLineColour,
        dotColour,
        selectedDotColour,
        connectorColour,
        previewBackColour,
        previewLineColour,
        selectedPreviewColour,
    };
    enum GraphicSlot { backgroundGraphic, curveBackGraphic = 3, selectedCurveGraphic };

    AM_View_UnoSplineSelect(AM_ViewMan& viewMan, const AM_Rect& bounds);

    AM_Properties getPropertyDescriptions() override;
    void connectParameterPort(int port, const ParamInfo* parameter) override;
    void setParameterValue(int port, const AM_PortValue& value) override;
    void receiveMessage(AM_Object* sender, AM_Message message) override;
    void timer() override;
    void draw(AM_Context& context) override;

    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseDrag(vec2 point) override;
    void mouseUp(vec2 point) override;
    void mouseDoubleClick(vec2 point, unsigned modifiers) override;
    bool handleMouseMove(vec2 previous, vec2 point) override;
    void mouseMove(vec2 previous, vec2 point) override;
    void mouseLeave(vec2 previous, vec2 point) override;
    bool handleKeyEvent(char32_t key, unsigned modifiers) override;

    // The place of a position, 0..100, on the select line.
    vec2 getLinePoint(float position) const;
    AM_Rect getPreviewBox(int curve) const;

private:
    enum class LineStyle { solid, dotted, ticked, ringed };
    enum class NewCurve { morphed, duplicate, empty, pasted };
    enum class Aim { previews, connectors };

    // A box glides to its target; x counts from the control's left edge.
    struct Preview {
        AM_Path polyline;  // both axes 0..1
        bool isStale = true;
        float x = 0.0f;
        float width = 0.0f;
        float targetX = 0.0f;
    };

    AM_Properties stripProperties();

    // Curves and previews
    const ParamInfo* findCurveParameter(int curve) const;
    UnoSpline::Array getCurve(int curve) const;
    UnoSpline::Array makeCurve(float position, NewCurve kind);
    void addCurve(float position, NewCurve kind);
    void sendPositions();
    void markPreviewsStale();
    void requestPreview(int curve);
    void takePreview(const AM_PortValue& value);
    void showPreview(int curve, const UnoSpline::Array& content);
    void refreshPreviews();

    // Layout and picture
    AM_Rect getPreviewRow() const;
    vec2 getDot(int curve) const { return getLinePoint(axis_.getPosition(curve)); }
    float getDivision(int index) const;
    // Sets the targets; answers the width of a box.
    float layoutPreviews();
    void separatePreviews(float width);
    bool movePreviews();
    void useColourOr(AM_Context& context, ColourSlot slot, uint32_t fallback) const;
    void drawLegend(AM_Context& context);
    void drawSelectLine(AM_Context& context);
    void drawPreviews(AM_Context& context);
    void drawPreview(AM_Context& context, int curve);
    void drawEditAids(AM_Context& context);

    // Input
    float positionAt(vec2 point) const;
    int curveAtPoint(vec2 point, Aim aim) const;
    void setHovered(int curve);
    void showCurveInfo(int curve, std::string_view label = "Curve");
    void morphTo(int curve);
    void showContextMenu(vec2 point, unsigned modifiers, int curve);
    void noteKeyEdit();
    void endKeyRun();
    bool editByKey(char32_t key, unsigned modifiers);
    bool selectNeighbour(int direction);
    bool forwardKey(char32_t key, unsigned modifiers);

    ModuleDescriptor descriptor_;
    CurveAxis axis_;
    CurveAxis axisAtPress_;
    std::array<Preview, CurveAxis::capacity> previews_;
    int pendingPreview_ = CurveAxis::none;  // whose curve the preview port is bound to
    int previewCountdown_ = 0;
    int hovered_ = CurveAxis::none;  // its preview is enlarged
    bool isPreviewPressed_ = false;
    bool isInKeyRun_ = false;  // the open undo step is this strip's, not the curve editor's

    float legendHeight_;
    float legendFontSize_;
    int legendDivisions_;
    float lineRowHeight_;
    float lineMargin_;
    float lineRadius_;
    float lineWidth_;
    LineStyle lineStyle_;
    float dotRadius_;
    float connectorsHeight_;
    float connectorsWidth_;
    float previewsHeight_;
    float widestPreview_;
    float narrowestPreview_;
    float frontScale_;
    vec2 previewMargin_;
};

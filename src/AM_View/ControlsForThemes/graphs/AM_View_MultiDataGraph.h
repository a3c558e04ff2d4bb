// Any number of curves that an engine publishes in one record, on linear or logarithmic axes.
#pragma once

#include "AM_View/ControlsForThemes/graphs/AM_GraphControl.h"

class AM_View_MultiDataGraph : public AM_GraphControl {
public:
    static const AM_ControlType type;
    enum Port { dataPort, configPort, updatePort, blurPort };
    enum ColourSlot { backgroundColour = 10, borderColour, marksColour, gridColour, trailColour };

    AM_View_MultiDataGraph(AM_ViewMan& viewMan, const AM_Rect& bounds);

    AM_Properties getPropertyDescriptions() override;
    void timer() override;
    void draw(AM_Context& context) override;
    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseWheel(int, unsigned) override {}

private:
    const PreferenceDescriptor& getModePreference() const override;
    bool followRecords() override;
    bool prepareFrame(bool isNew) override;
    void fadeTrail(AM_Context& picture) override;
    void paintFrame(AM_Context& picture) override;

    AM_Properties lineProperties();
    // Into the control's own coordinates.
    void mapCurvePoints(const AM_MultiGraphCurves::Curve& curve, AM_Path& points) const;
    void drawCurve(AM_Context& context, const AM_MultiGraphCurves::Curve& curve) const;
    void drawBackgroundGraphic(AM_Context& context);

    float lineWidth_{};
    float thickLineWidth_{};  // only kept for the skin

    WatchedRecord dataRecord_;
    WatchedRecord configRecord_;
    AM_MultiGraphCurves data_;
    int ticksToFrame_ = 0;
    bool hasRendered_ = false;

    AM_OffscreenPicture curveLayer_;
    AM_OffscreenPicture graphicLayer_;  // of the graphic's own size
    AM_OffscreenPicture blurredLayer_;
    std::pair<const AM_Graphic*, float> blurred_{};  // what the last two show, and how blurred
};

// Running a function on the points that it is meant for.
#include "AM_View/ControlsForThemes/curvetools/UNO_Function_Tool.h"

#include "AM_View/geometry/UnoSpline_Selection.h"

// Calls the function once per range, with regionFirst and regionLast set before and put back to 0
// and -1 after. An unselected point under the mouse is selected just for its call.
void UNO_Function_Tool::run(UnoSpline::Array& curve, int point) const {
    const auto runWithin = [&](UnoSpline::PointRun range) {
        curve.regionFirst = range.first;
        curve.regionLast = range.last;
        function(curve);
        curve.regionFirst = 0;
        curve.regionLast = -1;
    };
    if (scope == Scope::pointOrSelection && isPoint(curve, point) && !isSelected(curve, point)) {
        const int numPoints = curve.numPoints;
        setSelected(curve, point, true);
        runWithin({point, point});
        // A changed count may have shifted the index to another point, whose selection must stay.
        if (curve.numPoints == numPoints)
            setSelected(curve, point, false);
        return;
    }
    std::vector<UnoSpline::PointRun> runs;
    if (scope == Scope::eachSelectedRun)
        runs = getSelectedRuns(curve);
    if (runs.empty())
        runs.emplace_back();
    std::ranges::for_each(runs, runWithin);
}

// The spline wave editor's gestures and picture.
#include "AM_View/ControlsForThemes/splines/AM_SplineWaveEditor.h"

#include "AM_View/Controls/common/AM_ControlEdits.h"
#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/dialogs/AM_Menu.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "AM_View/manager/AM_ViewResources.h"
#include "Platform/AM_Input.h"

namespace {

using UnoSpline::Segment;

// Lets the user reshape one curve of joined cubic segments with the mouse. A press looks for the
// point or handle nearest the pointer, updates the selection and keeps a copy of the curves. A
// drag then starts again from that copy and applies the whole movement since the press.
// Hit-testing and drawing share curveToScreen, so what is seen is what can be gripped. The names
// below stand in the order of ColourSlot, by which the drawing code picks its colours.
constexpr std::string_view splineWaveColours[] = {
    "Background", "Border", "Grid", "Loop", "Line", "Dot", "LineSelect", "DotSelect"};
constexpr std::string_view splineWaveGraphics[] = {"GSwitchBackground"};

constexpr int startingSegments = 4;
constexpr float plotMargin = 10.0f;
constexpr float footerHeight = 20.0f;
// In pixels, and wider than a drawn dot, so that a near miss still grips.
constexpr float gripReach = 10.0f;
constexpr float waveLineWidth = 3.0f;
constexpr float wavePointRadius = 4.0f;

}  // namespace

const AM_ControlType AM_SplineWaveEditor::type =
    AM_ControlType::of<AM_SplineWaveEditor>("SplineWave", {256, 64});

AM_SplineWaveEditor::AM_SplineWaveEditor(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_ViewControl(viewMan, bounds, type) {
    setupPortsAndResources({.colours = splineWaveColours, .graphics = splineWaveGraphics});
    // Rises from height 0 and returns to 0 one unit further on. With both handles at (0, 1) its
    // top is 0.75, reached at t = 0.5, where x is just 0.125.
    const SplineWaveSegment bump{{{0, 0}, {0, 1}, {0, 1}, {1, 0}}, SplineWaveSegment::Shape::free};
    curves_.insertCurve(bump);
    // Counts from 1 because insertCurve has already brought the first segment.
    for (int i = 1; i < startingSegments; ++i)
        curves_.insertSegments(bump);
}

// ---- Geometry ----

AM_Rect AM_SplineWaveEditor::getPlot() const {
    AM_Rect plot = getBounds().inset(plotMargin);
    // A tiny control would leave nothing after the margins and footer; at least one pixel keeps
    // the divisions in screenToCurve valid. A control of 256 by 64 gets a plot of 236 by 24.
    plot.width = std::max(plot.width, 1.0f);
    plot.height = std::max(plot.height - footerHeight, 1.0f);
    return plot;
}

// The x axis is scaled so that the whole curve fills the plot, and y is turned round, since
// heights grow upwards. With a plot from x = 10, 236 wide, and a curve of length 4, x = 1 lands on
// pixel 69.
vec2 AM_SplineWaveEditor::curveToScreen(vec2 point) {
    const AM_Rect plot = getPlot();
    return {plot.x + plot.width * point.x / curves_.getCurveLength(shownCurve),
            plot.bottom() - plot.height * point.y};
}

// Inverts curveToScreen without clamping, so a pointer outside the plot gives values outside the
// curve's range.
vec2 AM_SplineWaveEditor::screenToCurve(vec2 point) {
    const AM_Rect plot = getPlot();
    return {(point.x - plot.x) / plot.width * curves_.getCurveLength(shownCurve),
            (plot.bottom() - point.y) / plot.height};
}

// A handle wins over a point at the same place, which could else never be pulled out again.
AM_SplineWaveEditor::Grip AM_SplineWaveEditor::findGrip(vec2 point) {
    Grip grip;
    // Grips a little beyond the plot's edge, as dots at height 0 or 1 lie right on it.
    if (!getPlot().inset(-plotMargin / 2).contains(point))
        return grip;
    // A point must be nearer than this to be taken; a handle at just this distance counts as a tie
    // and wins.
    float nearest = gripReach;
    const auto segments = getSegments();
    for (int i = 0; i < std::ssize(segments); ++i) {
        const auto offer = [&](vec2 Segment::*member, bool winsTies) {
            const float distance = (curveToScreen(segments[i].*member) - point).length();
            if (distance < nearest || (winsTies && distance == nearest)) {
                nearest = distance;
                grip = {i, member};
            }
        };
        // Inner joints are offered as the end of the segment before them, so the curve's very
        // first point is the one start that needs offering.
        if (i == 0)
            offer(&Segment::start, false);
        offer(&Segment::end, false);
        if (segments[i].shape == SplineWaveSegment::Shape::free) {
            offer(&Segment::control1, true);
            offer(&Segment::control2, true);
        }
    }
    return grip;
}

// ---- Gestures ----

void AM_SplineWaveEditor::selectGripped(bool extends) {
    const bool isHandle = grip_.point != &Segment::start && grip_.point != &Segment::end;
    // Points are numbered along the curve: 0 is the first start, and segment i ends at point i +
    // 1. For a handle the number goes unused.
    const int point = grip_.point == &Segment::start ? 0 : grip_.segment + 1;
    const bool wasSelected = !isHandle && curves_.isPointSelected(shownCurve, point);
    // A plain press on a selected point keeps the whole selection, so that a group can be dragged
    // by one of its members.
    if (!extends && !wasSelected)
        curves_.clearSelection();
    // With shift, a point that was already selected is taken out again.
    if (!isHandle)
        curves_.selectPoint(shownCurve, point, !(extends && wasSelected));
}

bool AM_SplineWaveEditor::mouseDown(vec2 point, unsigned modifiers) {
    if (modifiers & AM_Modifier::secondary) {
        openContextMenu(point, modifiers);
        return false;
    }
    grip_ = findGrip(point);
    if (!grip_.point)
        return false;
    selectGripped(modifiers & AM_Modifier::shift);
    dragStart_ = screenToCurve(point);
    // Copied after the selection has changed, because mouseDrag restores this copy, selection
    // included.
    dragStartCurves_ = curves_;
    invalidate();
    return true;
}

void AM_SplineWaveEditor::mouseDrag(vec2 point) {
    if (!grip_.point)
        return;
    // The offset counts from the press, so it must be applied to the curve as it was then. Drags
    // of 0.2 and then 0.3 from the start end at 0.3, not 0.5.
    curves_ = dragStartCurves_;
    const vec2 place = screenToCurve(point);
    // Fetched after the restore, since the assignment may replace the segments' storage.
    SplineWaveSegment& segment = curves_.getCurve(shownCurve)[grip_.segment];
    if (grip_.point == &Segment::end) {
        curves_.moveSelection(shownCurve, place - dragStart_);
    } else if (grip_.point == &Segment::start) {
        // The first point stays at x = 0 and moves alone, whatever else is selected.
        segment.setStartPoint({0.0f, std::clamp(place.y, 0.0f, 1.0f)});
    } else {
        segment.*grip_.point = place;
        segment.reshape();
    }
    invalidate();
}

void AM_SplineWaveEditor::openContextMenu(vec2 point, unsigned modifiers) {
    const auto hasSelection = [](const SplineWaveSegment& segment) {
        return segment.isStartSelected || segment.isEndSelected;
    };
    AM_Menu::Menu menu(&viewMan().prompts().getLocale());
    if (std::ranges::any_of(getSegments(), hasSelection))
        menu.addAction("delete selected", whileAlive(*this, [this] { deleteSelected(); }));
    viewMan().menus().showMenuAt(point, modifiers, std::move(menu));
}

void AM_SplineWaveEditor::deleteSelected() {
    // There is one point more than there are segments, hence the <=. After a removal the next
    // point has moved into this index, so the index advances just when the point is unselected or
    // cannot be removed.
    for (int point = 0; point <= std::ssize(getSegments());) {
        if (!curves_.isPointSelected(shownCurve, point) || !curves_.removePoint(shownCurve, point))
            ++point;
    }
    // The held segment's index may no longer exist.
    grip_ = {};
    invalidate();
}

// ---- Picture ----

void AM_SplineWaveEditor::draw(AM_Context& context) {
    // Later layers cover earlier ones: the dots must lie on the line.
    drawPlainFace(context, *this);
    drawCurve(context);
    drawPoints(context);
}

void AM_SplineWaveEditor::drawCurve(AM_Context& context) {
    constexpr float mostColumns = 2048.0f;
    context.setColourObject(getColour(lineColour));
    for (const SplineWaveSegment& segment : getSegments()) {
        const Segment shown = segment.mapped([&](vec2 at) { return curveToScreen(at); });
        // The first whole pixel column to the right of the start. A segment from 10.4 to 14 gets
        // points at columns 11, 12 and 13 between its exact ends; one within a single column
        // becomes a straight line.
        const float firstColumn = std::floor(shown.start.x) + 1.0f;
        const float columns = std::min(shown.end.x - firstColumn, mostColumns);
        AM_Path& line = context.getPointBuffer();
        line.push_back(shown.start);
        for (float column = 0.0f; column < columns; ++column)
            line.push_back(cubicPointAt(shown, findTForXf(shown, firstColumn + column)));
        line.push_back(shown.end);
        context.drawPolyline(line, waveLineWidth, false);
    }
}

void AM_SplineWaveEditor::drawPoints(AM_Context& context) {
    constexpr uint32_t green = 0x00FF00FF;
    const auto useDotColour = [&](bool isSelected) {
        // Falls through to fixed colours when the slot gives none.
        if (useColour(context, isSelected ? selectedDotColour : dotColour))
            return;
        if (isSelected)
            context.setColourObject(viewMan().resources().findColour("orange"));
        else
            context.setColourRGBA(green);
    };
    const auto drawHandle = [&](vec2 from, vec2 handle) {
        context.drawLine(from, handle, waveLineWidth / 2);
        context.strokeCircle(handle, wavePointRadius, 1.0f);
    };
    for (const SplineWaveSegment& segment : getSegments()) {
        const Segment shown = segment.mapped([&](vec2 at) { return curveToScreen(at); });
        if (segment.shape == SplineWaveSegment::Shape::free) {
            useDotColour(false);
            drawHandle(shown.start, shown.control1);
            drawHandle(shown.end, shown.control2);
        }
        // A joint is drawn as the start of the segment after it; the last end has no such segment
        // and is drawn below.
        useDotColour(segment.isStartSelected);
        context.fillCircle(shown.start, wavePointRadius);
        if (segment.isEndOfCurve) {
            useDotColour(segment.isEndSelected);
            context.fillCircle(shown.end, wavePointRadius);
        }
    }
}

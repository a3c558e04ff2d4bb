// The edit mode's commands, and the menu that offers them.
#include "AM_View/ControlsForThemes/curves/AM_CurveText.h"
#include "AM_View/ControlsForThemes/curves/UNO_Curve_EditController.h"
#include "AM_View/geometry/AM_SplineSmoothing.h"
#include "AM_View/geometry/UnoSpline_Loop.h"
#include "AM_View/geometry/UnoSpline_Ranges.h"
#include "AM_View/geometry/UnoSpline_Shaping.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewTransfers.h"
#include "AM_View/transfer/AM_ClipboardSessions.h"
#include "Platform/AM_Input.h"

namespace {

using CommandScope = UNO_Function_Tool::Scope;

// Each changes the curve that isn't edited by the selection of the one that is.
struct GuideCommand {
    // Serves both as the key in functionTools and as the code of the menu entry.
    ToolCode code;
    // The label while the edit curve is being edited, so that the guide is the one changed; the
    // next field is for the opposite case.
    std::string_view changingGuide;
    std::string_view changingCurve;
    void (*run)(UnoSpline::Array& target, const UnoSpline::Array& source);
};

// The combination is a template argument because GuideCommand::run is a plain function pointer,
// which can't carry a captured value.
template <UnoSpline::Combination combination>
void combineCurves(UnoSpline::Array& target, const UnoSpline::Array& source) {
    combineWithSelection(target, source, combination);
}

// A template for the same reason: each direction needs a function of its own to point to.
template <bool below>
void cutCurveAway(UnoSpline::Array& target, const UnoSpline::Array& source) {
    cutAway(target, source, below);
}

// The commands keep references to these entries, so the table has to outlive the controllers; at
// namespace scope it does.
constexpr GuideCommand guideCommands[] = {
    {ToolCode::MaxTo, "Max Guide To Curve", "Max Curve To Guide",
     combineCurves<UnoSpline::Combination::maximum>},
    {ToolCode::MinTo, "Min Guide To Curve", "Min Curve To Guide",
     combineCurves<UnoSpline::Combination::minimum>},
    {ToolCode::ScaleBelow, "Scale Guide Below Curve", "Scale Curve Below Guide",
     combineCurves<UnoSpline::Combination::scaleBelow>},
    {ToolCode::ScaleAbove, "Scale Guide Above Curve", "Scale Curve Above Guide",
     combineCurves<UnoSpline::Combination::scaleAbove>},
    {ToolCode::CutAbove, "Cut Away Guide Above Curve", "Cut Away Curve Above Guide",
     cutCurveAway<false>},
    {ToolCode::CutBelow, "Cut Away Guide Below Curve", "Cut Away Curve Below Guide",
     cutCurveAway<true>},
    {ToolCode::PrintTo, "Print Curve To Guide", "Print Guide To Curve", UnoSpline::printSelection},
    {ToolCode::AddFitting, "Add Curve To Guide", "Add Guide To Curve", UnoSpline::addFitting},
};

void invertCurveSelection(UnoSpline::Array& curve) {
    for (UnoSpline::Point& point : pointsInRange(curve))
        point.set(UnoSpline::Point::selected, !point.has(UnoSpline::Point::selected));
    // The flags were set on the points directly, so what is derived from them for the segments has
    // to be brought up to date.
    curve.updateSegmentSelection();
}

// The first and last points of the curve are never removed, even when selected: of 5 points only
// indices 1 to 3 can go, and of 2 points none. The curve's range can narrow this further.
void deleteSelectedPoints(UnoSpline::Array& curve) {
    const UnoSpline::PointRun range = getRange(curve);
    const int last = std::min(range.last, curve.numPoints - 2);
    removePointsIf(curve, [&](int index) {
        return index >= std::max(range.first, 1) && index <= last && isSelected(curve, index);
    });
}

// Only the last point moves, so the last segment is stretched and the others keep their shape. A
// length beyond the maximum isn't cut down to it; the curve simply stays as it was.
void lengthenLoopCurve(UnoSpline::Array& curve, float cycles) {
    if (lastX(curve) + cycles <= UnoSpline::maximumLoopCurveWidth)
        curve.points().back().position.x += cycles;
}

// Checks the new width before touching anything, so a refused factor leaves no half-scaled curve:
// a width of 4 halved gives 2 and is accepted, 1.5 halved gives 0.75 and is refused.
void scaleLoopCurve(UnoSpline::Array& curve, float factor) {
    const float width = curve.getWidth() * factor;
    if (width <= 1.0f || width > UnoSpline::maximumLoopCurveWidth)
        return;
    for (UnoSpline::Point& point : pointsInRange(curve))
        point.position.x *= factor;
    // The loop markers are positions in x as well and need the same factor, or the loop would slip
    // away from its points.
    curve.loopStart *= factor;
    curve.loopEnd *= factor;
}

void loopSelection(UnoSpline::Array& curve) {
    const UnoSpline::PointRun selected = getSelectedSpan(curve);
    // An empty selection comes as a span whose first index is above its last. Unselected points
    // inside the span don't matter, as only its ends become markers.
    if (selected.first > selected.last)
        return;
    setLoopStartPoint(curve, selected.first);
    setLoopEndPoint(curve, selected.last);
}

}  // namespace

// Enters the commands that change only the selection, together with the keys by which handleKey
// finds them.
void UNO_Curve_EditController::addSelectionFunctions() {
    using enum UnoSpline::SelectionStep;
    const auto addStep = [&](ToolCode code, auto step, char32_t key, unsigned modifiers) {
        // The step is captured by value, as addStep's parameters are gone when the command runs.
        // The info text is refreshed after the step, when the new selection is known.
        const auto run = [this, step](UnoSpline::Array& curve) {
            stepSelection(curve, step);
            showSelectedPointInfo();
        };
        functionTools[code] = {run, CommandScope::wholeCurve, key, modifiers};
    };
    // Key 0 means that the command has no key.
    addStep(ToolCode::SelectSimilar, similar, 0, 0);
    addStep(ToolCode::ExpandSelectionL, growLeft, AM_Key::left, AM_Modifier::shift);
    addStep(ToolCode::ExpandSelectionR, growRight, AM_Key::right, AM_Modifier::shift);
    addStep(ToolCode::MoveSelectionL, moveLeft, AM_Key::left, AM_Modifier::control);
    addStep(ToolCode::MoveSelectionR, moveRight, AM_Key::right, AM_Modifier::control);
    functionTools[ToolCode::SelectAll] = {[](UnoSpline::Array& curve) { selectAll(curve); },
                                          CommandScope::wholeCurve, AM_Key::escape,
                                          AM_Modifier::shift};
    functionTools[ToolCode::InvertSelection] = {invertCurveSelection};
    functionTools[ToolCode::Delete] = {deleteSelectedPoints, CommandScope::pointOrSelection,
                                       AM_Key::backspace};
}

// Enters the commands that reshape the curve. Those without a key can't be reached through
// handleKey's search.
void UNO_Curve_EditController::addShapingFunctions() {
    functionTools[ToolCode::SinOMatic] = {[](UnoSpline::Array& curve) {
        // The object needs a name: an unnamed temporary would be destroyed before sinOMatic runs.
        const UnoSpline::SelectionOrAll selection(curve, 2);
        sinOMatic(curve);
    }};
    functionTools[ToolCode::Beautify] = {[](UnoSpline::Array& curve) {
        const UnoSpline::SelectionOrAll selection(curve, 2);
        smoothAllPoints(curve, 0.5f);
    }};
    functionTools[ToolCode::CleanUp] = {UnoSpline::cleanUp};
    functionTools[ToolCode::LineUp] = {UnoSpline::lineUp, CommandScope::wholeCurve, 'l'};
    functionTools[ToolCode::DistributeX] = {UnoSpline::distributeX, CommandScope::wholeCurve, 'x'};
    functionTools[ToolCode::Simplify] = {UnoSpline::simplifyCurve};
}

// Wraps each loop command in the same frame: nothing happens to a curve without a loop, and the
// markers are normalized after the change, since these functions move the markers or the curve's
// end.
void UNO_Curve_EditController::addLoopFunctions() {
    using UnoSpline::Array;
    const auto add = [&](ToolCode code, auto function) {
        functionTools[code] = {[function](Array& curve) {
            if (isLoopCurve(curve)) {
                function(curve);
                normalizeLoopMarkers(curve);
            }
        }};
    };
    add(ToolCode::Add1, [](Array& curve) { lengthenLoopCurve(curve, 1.0f); });
    add(ToolCode::Add4, [](Array& curve) { lengthenLoopCurve(curve, 4.0f); });
    add(ToolCode::Double, [](Array& curve) { scaleLoopCurve(curve, 2.0f); });
    add(ToolCode::Half, [](Array& curve) { scaleLoopCurve(curve, 0.5f); });
    // Reads contextPoint through `this` when the command runs, not when it is entered here. The
    // menu offers this command and the next only if that index is 0 or more.
    add(ToolCode::SetLoopStart, [this](Array& curve) { setLoopStartPoint(curve, contextPoint); });
    add(ToolCode::SetLoopEnd, [this](Array& curve) { setLoopEndPoint(curve, contextPoint); });
    add(ToolCode::SetLoopToSelection, loopSelection);
}

// The selection is taken from the edited curve, but the result goes into the other one, so these
// commands settle the target themselves.
void UNO_Curve_EditController::addGuideFunctions() {
    for (const GuideCommand& command : guideCommands) {
        // The reference to the entry stays valid after the loop because guideCommands has static
        // storage; a copy in the loop variable would not.
        functionTools[command.code] = {[this, &command](UnoSpline::Array& source) {
            // Has to come before getOtherCurve, which would otherwise index the guides with -1.
            if (guide_ < 0)
                return;
            const UnoSpline::SelectionOrAll selection(source, 2);
            UnoSpline::Array& target = getOtherCurve();
            // A full copy, taken before the command runs, because settleEdit is given the earlier
            // state next to the changed one.
            const UnoSpline::Array before = target;
            command.run(target, source);
            settleEdit(target, before);
        }};
    }
}

// ---- The menu ----

void UNO_Curve_EditController::listGuideCommands(UNO_Menu& menu) const {
    for (const GuideCommand& command : guideCommands)
        menu.push_back({command.code, editsGuide_ ? command.changingCurve : command.changingGuide});
    menu.push_back({ToolCode::Spacer});
}

// Labels follow the number of selected points: none means the whole curve, one means its value,
// and more mean the selection.
void UNO_Curve_EditController::listClipboardCommands(UNO_Menu& menu) {
    using enum ToolCode;
    const int numSelected = countSelected(getEditCurve());
    if (numSelected == 0)
        menu.insert(menu.end(), {{Copy, "Copy Curve"}, {CopySVG, "Copy Curve As SVG"}});
    else if (numSelected == 1)
        menu.push_back({Copy, "Copy Value"});
    else
        menu.insert(menu.end(), {{Copy, "Copy Selection"}, {CopySVG, "Copy Selection As SVG"}});

    const CurveClipboard content =
        classifyCurveClipboard(workspace.viewMan.transfers().startPasteSession()->content());
    // A number needs at least one selected point to receive it. Other usable content is offered
    // for no selection or for two and more points, but not for exactly one.
    if (content == CurveClipboard::number) {
        if (numSelected > 0)
            menu.push_back({Paste, "Paste Value"});
    } else if (content != CurveClipboard::nothing && numSelected != 1) {
        menu.push_back({Paste, numSelected == 0 ? "Paste Curve" : "Paste Into Selection"});
    }
}

// Builds the menu afresh for the present state, so contextPoint has to be set before the call.
// Groups that don't apply are left out along with their separators.
UNO_Menu UNO_Curve_EditController::listCommands() {
    using enum ToolCode;
    UNO_Menu menu;
    const auto add = [&](std::initializer_list<ToolCode> codes) {
        for (const ToolCode code : codes)
            menu.push_back({code});
    };
    const bool hasLoop = isLoopCurve(getEditCurve());
    const bool hasSelection = countSelected(getEditCurve()) > 0;
    if (hasLoop && contextPoint >= 0)
        add({SetLoopStart, SetLoopEnd, Spacer});
    if (guide_ >= 0)
        listGuideCommands(menu);
    listClipboardCommands(menu);
    add({Spacer, FlipX, FlipY, SinOMatic, Beautify, Simplify, LineUp, DistributeX, CleanUp, Spacer,
         SelectAll});
    if (hasSelection)
        add({InvertSelection, SelectSimilar, ExpandSelectionR, Spacer, Delete});
    // A curve without a loop gets ExportWav, selected points or not. A loop curve gets
    // SetLoopToSelection, but only with a selection; without one, the separator is dropped too.
    if (!hasLoop || hasSelection)
        add({Spacer, hasLoop ? SetLoopToSelection : ExportWav});
    return menu;
}

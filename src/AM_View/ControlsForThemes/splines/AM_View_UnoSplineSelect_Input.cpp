// The strip's mouse gestures, its menu and its keys.
#include "AM_View/Controls/common/AM_ControlEdits.h"
#include "AM_View/ControlsForThemes/splines/AM_View_UnoSplineSelect.h"
#include "AM_View/core/AM_UndoHistory.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/dialogs/AM_Menu.h"
#include "AM_View/geometry/AM_PlaneGeometry.h"
#include "AM_View/manager/AM_ViewInfoLines.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "AM_View/manager/AM_ViewUndo.h"
#include "Platform/AM_Input.h"

#include <fmt/format.h>

// ---- Hit tests ----

float AM_View_UnoSplineSelect::positionAt(vec2 point) const {
    // The pixel on the line is turned into a share of its length, clamped so that points beyond
    // either end give the end positions.
    const float start = getLinePoint(0.0f).x;
    // The divisor is at least one pixel, so a strip with no width gives no division by zero.
    const float share =
        (point.x - start) / std::max(getLinePoint(CurveAxis::length).x - start, 1.0f);
    // Rounding down means that a drag or a menu insertion lands on whole positions; fractions come
    // from other edits, such as the fine key step.
    return std::floor(std::clamp(share, 0.0f, 1.0f) * CurveAxis::length);
}

// Aim chooses the measure: the distance to the centre of a preview, or to the line that joins a
// curve's dot to its preview. The nearest curve counts as hit within two dot radii, or when the
// point is inside a preview box. Where boxes overlap, the nearest centre decides for previews.
int AM_View_UnoSplineSelect::curveAtPoint(vec2 point, Aim aim) const {
    const auto distanceOf = [&](int curve) {
        const vec2 centre = getPreviewBox(curve).centre();
        return (aim == Aim::previews ? point - centre
                                     : pointToSegmentOffset(point, getDot(curve), centre))
            .length();
    };
    const auto isUnder = [&](int curve) { return getPreviewBox(curve).contains(point); };
    const auto order = axis_.getOrder();
    const auto nearest = std::ranges::min_element(order, {}, distanceOf);
    // With no curves in use the end test comes first, so the iterator is not dereferenced.
    const bool isHit = nearest != order.end() && (distanceOf(*nearest) < 2 * dotRadius_ ||
                                                  std::ranges::any_of(order, isUnder));
    return isHit ? *nearest : CurveAxis::none;
}

// ---- Mouse ----

void AM_View_UnoSplineSelect::showCurveInfo(int curve, std::string_view label) {
    // With no curve the info line keeps its last text, so leaving a preview does not wipe the
    // value.
    if (curve == CurveAxis::none)
        return;
    AM_ViewInfoLine& line = viewMan().infoLines().getInfoLine(AM_ViewInfoLine::parameterLine);
    line.setSource({});
    line.setLabel(label);
    line.setValueText(fmt::format("{:.2f}", axis_.getPosition(curve)));
    viewMan().infoLines().setInfoLineShown(AM_ViewInfoLine::parameterLine, true);
}

void AM_View_UnoSplineSelect::setHovered(int curve) {
    // The exchange stores the new curve and compares the old one, so moves within one preview
    // cause no redraw.
    if (std::exchange(hovered_, curve) != curve) {
        showCurveInfo(curve);
        invalidate();
    }
}

void AM_View_UnoSplineSelect::morphTo(int curve) {
    // The undo entry is pushed before the write and the step is committed after it, which makes
    // each morph a step of its own.
    pushParameterUndo(morphPort);
    writeParameterValue(morphPort, axis_.getPosition(curve));
    viewMan().history().commitUndoStep();
    showCurveInfo(curve, "CurveMorph");
}

bool AM_View_UnoSplineSelect::mouseDown(vec2 point, unsigned modifiers) {
    setHovered(curveAtPoint(point, Aim::previews));
    // This flag decides what the following drag does: choose among previews, or move the selected
    // curve.
    isPreviewPressed_ = hovered_ != CurveAxis::none;
    const int curve = isPreviewPressed_ ? hovered_ : curveAtPoint(point, Aim::connectors);
    // The menu opens before any selection is made, so a secondary press leaves the selected curve
    // alone and hands the hit curve to the menu.
    if (modifiers & AM_Modifier::secondary) {
        showContextMenu(point, modifiers, curve);
        return false;
    }
    if (curve != CurveAxis::none) {
        axis_.select(curve);
        sendPositions();
        showCurveInfo(curve);
    }
    // The copy is taken after the selection, since mouseDrag reads the curve to move from it. A
    // press on an empty place keeps the old selection, so a drag from there moves the curve
    // selected earlier.
    axisAtPress_ = axis_;
    return true;
}

void AM_View_UnoSplineSelect::mouseDrag(vec2 point) {
    // A drag that began on a preview only changes the selection to the preview under the mouse; no
    // curve moves.
    if (isPreviewPressed_) {
        setHovered(curveAtPoint(point, Aim::previews));
        if (hovered_ != CurveAxis::none)
            axis_.select(hovered_);
        return;
    }
    const int curve = axisAtPress_.getSelected();
    if (curve == CurveAxis::none)
        return;
    // Each drag event starts again from the table at the press, so curves pushed aside return when
    // the mouse goes back.
    axis_ = axisAtPress_;
    if (const float pressX = getMouseDownPoint().x; point.x != pressX) {
        // Curves in the way step against the drag. Dragging right onto 40 sends a curve at 40 to
        // 39, and one at 39 to 38.
        axis_.placeCurve(curve, positionAt(point), point.x > pressX ? -1.0f : 1.0f);
        showCurveInfo(curve);
    }
    invalidate();
}

void AM_View_UnoSplineSelect::mouseUp(vec2 /*point*/) {
    setHovered(CurveAxis::none);
    // Dragging changes only axis_; the result is sent once, on release.
    sendPositions();
}

void AM_View_UnoSplineSelect::mouseDoubleClick(vec2 point, unsigned /*modifiers*/) {
    if (const int curve = curveAtPoint(point, Aim::previews); curve != CurveAxis::none)
        morphTo(curve);
}

bool AM_View_UnoSplineSelect::handleMouseMove(vec2 previous, vec2 point) {
    mouseMove(previous, point);
    return true;
}

void AM_View_UnoSplineSelect::mouseMove(vec2 /*previous*/, vec2 point) {
    setHovered(curveAtPoint(point, Aim::previews));
}

void AM_View_UnoSplineSelect::mouseLeave(vec2 /*previous*/, vec2 /*point*/) {
    setHovered(CurveAxis::none);
}

// ---- The menu ----

void AM_View_UnoSplineSelect::showContextMenu(vec2 point, unsigned modifiers, int curve) {
    static constexpr std::pair<std::string_view, NewCurve> additions[] = {
        {"Add Empty Curve", NewCurve::empty},
        {"Add Morphed Curve", NewCurve::morphed},
        {"Duplicate Selected", NewCurve::duplicate},
        {"Paste From Clipboard", NewCurve::pasted}};
    AM_Menu::Menu menu(&viewMan().prompts().getLocale());
    const auto addEdit = [&](std::string_view key, std::function<void()> edit) {
        // Each entry runs its edit and then sends the positions, so the edits below need not do
        // so.
        menu.addAction(key, [edit = whileAlive(*this, std::move(edit)),
                             send = whileAlive(*this, [this] { sendPositions(); })] {
            edit();
            send();
        });
    };

    const bool isOnDot = curve != CurveAxis::none && (point - getDot(curve)).length() <= dotRadius_;
    // One slot is kept back: with 8 slots the additions are offered up to 6 curves in use, and no
    // longer at 7.
    const bool hasRoom = std::ssize(axis_.getOrder()) < axis_.getCount() - 1;
    if (!isOnDot && hasRoom && point.y - getLinePoint(0.0f).y < 2 * dotRadius_) {
        // The position is worked out while the menu is built, so the new curve goes where the menu
        // was opened, wherever the mouse is when the entry is chosen.
        for (const auto& [key, kind] : additions)
            addEdit(key, [this, at = positionAt(point), kind = kind] { addCurve(at, kind); });
        menu.addSeparator();
    }
    if (curve != CurveAxis::none && axis_.canDelete())
        addEdit("Delete Curve", [this, curve] { axis_.remove(curve); });
    addEdit("Distribute Evenly", [this] { axis_.distributeEvenly(); });
    addEdit("Reverse Order", [this] { axis_.reverseOrder(); });
    viewMan().menus().showMenuAt(point, modifiers, std::move(menu));
}

// ---- Keys ----

// A run of keys is one undo step.
void AM_View_UnoSplineSelect::noteKeyEdit() {
    AM_ViewUndo& history = viewMan().history();
    // Both must hold to continue a run: the last key belonged to one, and its group is still open
    // in the history. If the group was closed elsewhere, a new step begins.
    if (std::exchange(isInKeyRun_, true) && history.getUndoHistory().isKeyGroupOpen())
        return;
    history.commitUndoStep();
    pushParameterUndo(positionsPort);
    history.openKeyGroup();
}

void AM_View_UnoSplineSelect::endKeyRun() {
    if (std::exchange(isInKeyRun_, false))
        viewMan().history().commitUndoStep();
}

bool AM_View_UnoSplineSelect::selectNeighbour(int direction) {
    const auto order = axis_.getOrder();
    // A selected curve at index 2 of 3 with direction 1 gives place 3, which is out of range, so
    // the selection does not wrap round.
    const auto place = std::ranges::find(order, axis_.getSelected()) - order.begin() + direction;
    if (place < 0 || place >= std::ssize(order))
        return false;
    axis_.select(order[place]);
    return true;
}

bool AM_View_UnoSplineSelect::editByKey(char32_t key, unsigned modifiers) {
    constexpr float fineStep = 0.01f;
    const float step = modifiers & AM_Modifier::shift ? fineStep : 1.0f;
    if (key == '+' || key == '-') {
        axis_.moveCurve(axis_.getSelected(), key == '+' ? step : -step);
        return true;
    }
    // Callers pass only the strip's own keys, and enter is dealt with before. What is left here is
    // left or right, so whatever is not left counts as right.
    if (key != AM_Key::backspace)
        return (modifiers & AM_Modifier::control) && selectNeighbour(key == AM_Key::left ? -1 : 1);
    // With two curves left nothing is removed, yet the key still counts as handled.
    axis_.remove(axis_.getSelected());
    return true;
}

// To the curve editor of the same module beside this strip.
bool AM_View_UnoSplineSelect::forwardKey(char32_t key, unsigned modifiers) {
    endKeyRun();
    const ParamInfo* parameter = getParamInfo(descriptorPort);
    if (!parameter)
        return false;
    for (const AM_Port* port : viewInterface().getConnectedControls(parameter->ParamID)) {
        // Controls of this strip's own type are passed over, as are those with another parent. The
        // first match gets the key, and its answer is final.
        if (&port->owner->getType() != &type &&
            port->owner->getParentControl() == getParentControl())
            return port->owner->handleKeyEvent(key, modifiers);
    }
    return false;
}

bool AM_View_UnoSplineSelect::handleKeyEvent(char32_t key, unsigned modifiers) {
    constexpr char32_t ownKeys[] = {AM_Key::backspace, AM_Key::enter, AM_Key::left,
                                    AM_Key::right,     '+',           '-'};
    if (axis_.getSelected() == CurveAxis::none || std::ranges::count(ownKeys, key) == 0)
        return forwardKey(key, modifiers);
    if (key == AM_Key::enter) {
        // Ending the run first keeps the key edits and the morph in separate undo steps.
        endKeyRun();
        morphTo(axis_.getSelected());
        return true;
    }
    if (!editByKey(key, modifiers))
        return AM_ViewControl::handleKeyEvent(key, modifiers);
    // axis_ already holds the edit, but the undo entry must be pushed before sendPositions passes
    // the new table on.
    noteKeyEdit();
    sendPositions();
    showCurveInfo(axis_.getSelected());
    return true;
}

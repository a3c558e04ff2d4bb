// What presses, drags, the wheel and keys do to a palette's cells.
#include "AM_STD/AM_Trace.h"
#include "AM_View/Controls/common/AM_Clicks.h"
#include "AM_View/Controls/common/AM_ControlEdits.h"
#include "AM_View/Controls/common/AM_ValueMapping.h"
#include "AM_View/Controls/palette/AM_View_Palette.h"
#include "AM_View/dialogs/AM_Locale.h"
#include "AM_View/dialogs/AM_Menu.h"
#include "AM_View/manager/AM_ViewInfoLines.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewPainter.h"
#include "AM_View/manager/AM_ViewPointer.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "AM_View/manager/AM_ViewTree.h"
#include "Platform/AM_Input.h"

namespace {

constexpr float paletteDragStep = 10.0f;
constexpr float carriedCellRadius = 16.0f;
constexpr float welcomeCellRadius = 20.0f;  // over a control that would take it
constexpr int carriedCellLevel = 101;       // above the GUI editor's panels

}  // namespace

// Since a stack shares one place, members behind its front cell are passed over. `found` keeps the
// first hit, as the walk itself goes on to the end.
PaletteItem* AM_View_Palette::itemAtPoint(vec2 point) {
    PaletteItem* found = nullptr;
    forEachItem([&](PaletteItem& item) {
        if (!found && isShown(item) && !item.isBehindInStack() && rectOf(item).contains(point))
            found = &item;
    });
    return found;
}

// ---- Tools ----

void AM_View_Palette::runTool(int id, int value) {
    // A tool may end with this palette deleted, so the reference is tested before setupItems
    // touches any member.
    const AM_ControlRef<> self(this);
    if (getClient())
        getClient()->executeTool(id, value);
    if (self)
        setupItems();
}

void AM_View_Palette::changeValue(PaletteItem& cell, int steps) {
    // At a value of 9 and a maximum of 10, three steps give 10. The tool runs even if the limit
    // leaves the value as it was.
    cell.value = std::max(cell.minimum, std::min(cell.value + steps, cell.maximum));
    runTool(cell.id, cell.value);
}

void AM_View_Palette::selectStackMember(PaletteItem& cell, bool forceOn) {
    bool isOn = forceOn;
    // The client may name its own cell while this palette serves another.
    if (findCell(cell.id) != &cell)
        return;
    // If a visible member was selected, the new front cell is switched on as well, so bringing
    // another member forward keeps an active stack active. The same loop clears the old front
    // flag, which leaves itemAtPoint one cell to find.
    for (PaletteItem& member : getStack(cell)) {
        isOn = isOn || (member.visible && member.selected);
        member.stackFront = &member == &cell;
    }
    runTool(cell.id, isOn);
}

void AM_View_Palette::showStackMenu(const PaletteItem& cell, vec2 point, unsigned modifiers) {
    AM_Menu::Menu menu;
    // Hidden and disabled members get no entry. An entry keeps the id and not the cell, because
    // the cells may be rebuilt while the menu is open.
    for (const PaletteItem& member : getStack(cell)) {
        if (member.visible && member.kind == PaletteItem::Kind::Spacer)
            menu.addSeparator();
        else if (member.visible && member.enabled)
            menu.addAction(member.name, AM_Menu::verbatim,
                           whileAlive(*this, [this, id = member.id] {
                               if (PaletteItem* chosen = findCell(id))
                                   selectStackMember(*chosen, true);
                           }));
    }
    viewMan().menus().showMenuAt(point, modifiers, std::move(menu));
}

void AM_View_Palette::showChoiceMenu(const PaletteItem& cell, vec2 point) {
    AM_Menu::Menu menu;
    int value = 0;
    for (const std::string_view name : cell.choices) {
        // `value` is copied here, before the increment below, so the third name sends 2 and is
        // ticked when the cell's value is 2.
        const auto choose = [this, id = cell.id, value] {
            if (PaletteItem* chosen = findCell(id))
                chosen->value = value;
            runTool(id, value);
        };
        menu.addAction(name, AM_Menu::verbatim, whileAlive(*this, choose))
            .setChecked(value++ == cell.value);
    }
    viewMan().menus().showMenuAt(point, 0, std::move(menu));
}

// ---- Presses ----

bool AM_View_Palette::mouseDown(vec2 point, unsigned modifiers) {
    // Reset first, so that a refused press leaves no old gesture for mouseDrag to continue.
    gesture_ = Gesture::none;
    PaletteItem* cell = itemAtPoint(point);
    if (!cell || cell->kind == PaletteItem::Kind::GroupHead)
        return false;
    if (!cell->enabled) {
        AM_STD::trace("Click, but item not available: %s", cell->name);
        return false;
    }
    // The id is kept rather than a pointer, because a tool run by this press may replace the
    // cells. mouseDrag and mouseUp look the cell up again and do nothing for it if it is gone.
    pressedId_ = cell->id;
    gripPoint_ = point;
    // A cell's own handler comes before menus, tools and carrying. If it wants the press but then
    // answers false, none of those follow.
    if (cell->mouseHandler && cell->mouseHandler->wantsMouseDown(point, modifiers, *cell)) {
        if (!cell->mouseHandler->mouseDown(point, modifiers, *cell))
            return false;
        gesture_ = Gesture::handler;
        return true;
    }
    return pressCell(*cell, point, modifiers);
}

bool AM_View_Palette::pressCell(PaletteItem& cell, vec2 point, unsigned modifiers) {
    using enum PaletteItem::Kind;
    // The secondary button opens the stack's menu anywhere on the cell, the primary one just on
    // its arrow. No gesture starts when a menu opens.
    if (cell.isStacked() &&
        (modifiers & AM_Modifier::secondary || getArrowRect(cell).contains(point))) {
        showStackMenu(cell, point, modifiers);
        return false;
    }
    if (cell.kind == Choice && !cell.choices.empty()) {
        showChoiceMenu(cell, point);
        return false;
    }
    // The order decides for cells that fit several cases: an action is not carried even if it is
    // draggable, and a draggable integer is carried instead of changing its value.
    if (cell.kind == Action)
        gesture_ = Gesture::action;
    else if (cell.draggable)
        gesture_ = Gesture::carry;
    else if (cell.kind == Integer)
        gesture_ = Gesture::value;
    // Running the tool comes last, since afterwards `cell` may no longer exist.
    if (cell.kind == Action || cell.kind == Switch || cell.kind == Tool)
        runTool(cell.id, cell.kind == Action || !cell.selected);
    return true;
}

iInternalPaletteDrag* AM_View_Palette::findDropTarget(const PaletteItem& cell, vec2 point) const {
    auto* target = dynamic_cast<iInternalPaletteDrag*>(viewMan().tree().findControlAt(point));
    return target && target->canAcceptPaletteDrag(point, cell.dragPayload) ? target : nullptr;
}

// An empty one ends it.
void AM_View_Palette::showDragImage(const AM_Rect& rect) {
    // Level and overlay change only when the image appears or goes, not at each movement.
    if (rect.isEmpty() != dragImage_.isEmpty()) {
        setLevel(rect.isEmpty() ? 0 : carriedCellLevel);
        viewMan().painter().setOverlay(*this, !rect.isEmpty());
    }
    // The exchange hands over the old area, so both the place left and the place entered are
    // repainted.
    viewMan().painter().invalidateRect(std::exchange(dragImage_, rect));
    viewMan().painter().invalidateRect(dragImage_);
}

void AM_View_Palette::mouseDrag(vec2 point) {
    PaletteItem* cell = findCell(pressedId_);
    if (!cell)
        return;
    if (gesture_ == Gesture::handler && cell->mouseHandler) {
        cell->mouseHandler->mouseDrag(point);
    } else if (gesture_ == Gesture::carry) {
        showDragImage(squareAround(
            point, findDropTarget(*cell, point) ? welcomeCellRadius : carriedCellRadius));
    } else if (gesture_ == Gesture::value) {
        const float rise = gripPoint_.y - point.y;
        // Whole steps, leaving a rest of up to one step. From a grip at 100 to a point at 75 the
        // rise is 25: ceil(2.5) - 1 gives 2 steps, the grip moves to 80 and a rise of 5 remains.
        // Downward drags give negative steps.
        const float steps = std::copysign(std::ceil(std::abs(rise) / paletteDragStep) - 1.0f, rise);
        // Must return before `steps` is used: at a rise of 0 the formula yields -1, which copysign
        // would turn into a full step.
        if (std::abs(rise) <= paletteDragStep)
            return;
        gripPoint_.y -= steps * paletteDragStep;
        changeValue(*cell, AM_PixelRect::truncate(steps));
    }
}

void AM_View_Palette::mouseUp(vec2 point) {
    // Copied because cancelTracking clears it. Tracking ends before the handler or the drop target
    // is called, so the drag image is gone by then.
    const Gesture gesture = gesture_;
    cancelTracking();
    const PaletteItem* cell = findCell(pressedId_);
    if (cell && gesture == Gesture::handler && cell->mouseHandler)
        cell->mouseHandler->mouseUp(point);
    // The target is sought afresh at the release point, so a control that refuses the payload
    // there gets nothing.
    if (auto* target = cell && gesture == Gesture::carry ? findDropTarget(*cell, point) : nullptr)
        target->acceptPaletteDrag(point, cell->dragSource, cell->dragPayload);
}

void AM_View_Palette::cancelTracking() {
    gesture_ = Gesture::none;
    showDragImage({});
    invalidate();
}

void AM_View_Palette::mouseDoubleClick(vec2 point, unsigned modifiers) {
    clickAgain(*this, point, modifiers);
}

// ---- Wheel, pointer and keys ----

void AM_View_Palette::mouseWheel(int step, unsigned) {
    // The wheel brings no position of its own, hence the last known one.
    PaletteItem* cell = itemAtPoint(viewMan().pointer().getLastMousePoint());
    if (cell && cell->enabled &&
        (cell->kind == PaletteItem::Kind::Choice || cell->kind == PaletteItem::Kind::Integer))
        changeValue(*cell, step);
}

bool AM_View_Palette::handleMouseMove(vec2 previous, vec2 point) {
    mouseMove(previous, point);
    return true;
}

void AM_View_Palette::mouseMove(vec2, vec2 point) {
    using enum PaletteItem::Kind;
    PaletteItem* cell = itemAtPoint(point);
    // The order matters: gaps and group heads leave hoveredId_ alone, so coming back from them to
    // the same cell changes nothing. Plain cells and spacers do replace it, though they show no
    // text.
    if (!cell || cell->kind == GroupHead || std::exchange(hoveredId_, cell->id) == cell->id ||
        cell->kind == Plain || cell->kind == Spacer)
        return;
    cell->hoverRamp = 0.0f;
    AM_Locale& locale = viewMan().prompts().getLocale();
    AM_ViewInfoLine& line = viewMan().infoLines().getInfoLine(AM_ViewInfoLine::parameterLine);
    line.setSource({});
    line.setLabel(locale.getString(headings_[static_cast<std::size_t>(cell->group)].name));
    line.setValueText(locale.getString(cell->name));
    viewMan().infoLines().setInfoLineShown(AM_ViewInfoLine::parameterLine, true);
}

bool AM_View_Palette::handleKeyEvent(char32_t key, unsigned modifiers) {
    return getClient() && getClient()->handleKeyEvent(key, modifiers);
}

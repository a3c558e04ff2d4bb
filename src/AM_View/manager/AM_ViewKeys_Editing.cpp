// The keys of the GUI editor: they move and delete the selection, and show its tools.
#include "AM_STD/AM_Trace.h"
#include "AM_View/core/AM_ControlRoles.h"
#include "AM_View/core/AM_RootView.h"
#include "AM_View/core/AM_ViewNames.h"
#include "AM_View/manager/AM_ViewEditing.h"
#include "AM_View/manager/AM_ViewFocus.h"
#include "AM_View/manager/AM_ViewKeys.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewSelection.h"
#include "AM_View/manager/AM_ViewTree.h"
#include "AM_View/manager/AM_ViewUndo.h"
#include "Platform/AM_Input.h"

namespace {

struct ToolPanel {
    char32_t key;
    const char* name;
    bool bindsFields = false;  // to the root view's values, whenever it is shown
};

// The case of a key counts: 'c' and 'C' show different panels. switchTool() searches this table
// before its own keys, so a letter entered here hides the same letter there.
constexpr ToolPanel toolPanels[] = {
    {'c', "*i*GradientLab"},     {'C', "*i*Colours"},         {'s', "editShapeLabPane"},
    {'i', "*i*Inspector", true}, {'d', "editInfoPane"},       {'x', "*i*XFormTools", true},
    {'t', "*i*TreeViewPane"},    {'k', "editCursorViewPane"}, {'p', "*i*GraphicsLab"},
};
constexpr int toolPanelLevel = 100;

void bindCloneMode(AM_ViewMan& viewMan) {
    if (auto* field = viewMan.tree().findControl<iIntegerField>("*i*CloneMode")) {
        // The highest value is the number of names less one, because the clone count is a position
        // in cloneModes.
        field->bindInteger(nullptr, {}, viewMan.editing().getEditorOptions().cloneCount,
                           AM_ViewNames::cloneModes, 0, std::size(AM_ViewNames::cloneModes) - 1);
    }
}

void togglePanel(AM_ViewMan& viewMan, const ToolPanel& tool) {
    AM_ViewControl* panel = viewMan.tree().findControl(tool.name);
    if (!panel) {
        AM_STD::trace("no %s detected!", tool.name);
        return;
    }
    if (panel->isVisible()) {
        panel->setVisibleForLayer(false);
        return;
    }
    // The parent is fetched before unlink() and then gets the panel back, which renews the panel's
    // place among its siblings.
    if (AM_ViewControl* parent = panel->getParentControl()) {
        panel->unlink();
        parent->add(panel);
    }
    panel->setLevel(toolPanelLevel);
    panel->setVisibleForLayer(true);
    // Hiding has returned further up, so the fields are bound again at each showing and never at a
    // hiding.
    if (AM_RootView* root = viewMan.tree().getRootView(); root && tool.bindsFields) {
        bindCloneMode(viewMan);
        root->receiveMessage(&viewMan, AM_Message_EditorToolsShown{viewMan.getUIInstanceNumber()});
    }
}

// A run of moves is one undo step.
void nudgeSelection(AM_ViewControl& first, vec2 distance) {
    AM_ViewUndo& history = first.viewMan().history();
    // The first arrow stores the state before anything has moved, and then opens the key group.
    // Later arrows find the group open and only move, so that one undo takes back the whole run.
    if (!history.getUndoHistory().isKeyGroupOpen()) {
        first.pushEditUndo("move", AM_ViewControl::EditKind::move);
        history.openKeyGroup();
    }
    for (AM_ViewControl* control : first.getSelectionFromHere())
        control->moveBy(distance);
}

void selectNextSibling(AM_ViewControl& selected) {
    AM_ViewMan& viewMan = selected.viewMan();
    if (viewMan.selection().hasMultipleSelection() || !selected.getParentControl())
        return;
    AM_ViewControl* next = &selected;
    // After the last sibling the search goes on at the parent's first control, and it ends at the
    // latest when it is back at the start. With A selected, B hidden and C visible, it passes B
    // and stops at C; with no other visible sibling the selection stays.
    do {
        next = next->getNextControl() ? next->getNextControl()
                                      : selected.getParentControl()->getFirstControl();
    } while (next != &selected && !next->isVisible());
    if (next == &selected)
        return;
    viewMan.selection().selectControl(&selected, false);
    viewMan.selection().selectControl(next, true);
    next->addInspectorRiders();
}

void deleteSelection(AM_ViewControl& first) {
    AM_ViewMan& viewMan = first.viewMan();
    // Commits what is still pending, such as a run of moves, so that it doesn't become one step
    // with the deletion. The second commit closes the deletion in the same way before another edit
    // can join it.
    viewMan.history().commitUndoStep();
    first.deleteControl();
    viewMan.history().commitUndoStep();
    viewMan.selection().selectControl(nullptr, false);
}

// False for the keys that don't concern the selection.
bool editSelection(AM_ViewControl* first, char32_t key) {
    // In the order of the key codes from AM_Key::left to AM_Key::down, since the difference of the
    // codes is the index: the third code has index 2 and moves by {0, -1}.
    constexpr vec2 arrowSteps[] = {{-1, 0}, {1, 0}, {0, -1}, {0, 1}};
    if (key >= AM_Key::left && key <= AM_Key::down) {
        // Without a selection the key still counts as used, so it reaches neither the tools nor
        // the active control. The same holds for Tab and Backspace.
        if (first)
            nudgeSelection(*first, arrowSteps[key - AM_Key::left]);
    } else if (key == AM_Key::tab) {
        if (first)
            selectNextSibling(*first);
    } else if (key == AM_Key::backspace) {
        if (first)
            deleteSelection(*first);
    } else {
        return false;
    }
    return true;
}

bool switchTool(AM_ViewMan& viewMan, char32_t key) {
    AM_ViewEditing& editing = viewMan.editing();
    const auto* panel = std::ranges::find(toolPanels, key, &ToolPanel::key);
    if (panel != std::end(toolPanels))
        togglePanel(viewMan, *panel);
    else if (key == AM_Key::escape)
        editing.setEditMode(!editing.isEditMode());
    else if (key == 'f')
        editing.setFirstClickEnabled(!editing.isFirstClickEnabled());
    else if (key == 'h')
        editing.setGeometryBroadcast(!editing.isGeometryBroadcast());
    else if (key == 'g' && viewMan.tree().getRootView())
        viewMan.tree().getRootView()->receiveMessage(&viewMan, AM_Message_ToggleGrid{});
    else
        return false;
    return true;
}

}  // namespace

bool AM_ViewKeys::edit(char32_t key, unsigned modifiers) {
    const auto passToActive = [&] {
        AM_ViewControl* active = viewMan_.focus().getActiveControl();
        return active && active->handleKeyEvent(key, modifiers);
    };
    // The first taker ends the search: the selection, then the tools, and the active control only
    // for what both have refused.
    const bool isUsed = editSelection(viewMan_.selection().getFocusedControl(), key) ||
                        switchTool(viewMan_, key) || passToActive();
    const AM_UndoHistory& history = viewMan_.history().getUndoHistory();
    // What a key has left pending becomes a step at once. An open key group is spared, or each
    // arrow of a run would be a step of its own.
    if (history.hasPendingStep() && !history.isKeyGroupOpen())
        viewMan_.history().commitUndoStep();
    return isUsed;
}

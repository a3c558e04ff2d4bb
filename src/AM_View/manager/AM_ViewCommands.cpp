#include "AM_View/manager/AM_ViewCommands.h"

#include "AM_STD/AM_Trace.h"
#include "AM_View/core/AM_RootView.h"
#include "AM_View/core/AM_SkinEdits.h"
#include "AM_View/core/AM_ViewControl_Undo.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/core/iPresetList.h"
#include "AM_View/dialogs/AM_Modal.h"
#include "AM_View/manager/AM_MidiLearn.h"
#include "AM_View/manager/AM_ViewFocus.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewPointer.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "AM_View/manager/AM_ViewSelection.h"
#include "AM_View/manager/AM_ViewTree.h"
#include "AM_View/manager/AM_ViewUndo.h"
#include "Platform/AM_Input.h"
#include "Platform/AM_Platform.h"

namespace {

template <typename Notice>
void tellBrowser(AM_ViewControl& root) {
    root.sendMessage(0, Notice{mainPresetListName});
}

// What the preset browser's controls carry out.
constexpr std::pair<AM_Command, void (*)(AM_ViewControl& root)> browserCommands[] = {
    {AM_Command::folderUp, tellBrowser<AM_Message_FolderUp>},
    {AM_Command::clearFolder, tellBrowser<AM_Message_FolderRoot>},
    {AM_Command::restorePreset, tellBrowser<AM_Message_RestorePreset>},
    {AM_Command::showDirectory, tellBrowser<AM_Message_DirectoryView>},
    {AM_Command::showSearch, tellBrowser<AM_Message_SearchView>},
};

// With their codes for alignRectTo.
constexpr std::pair<AM_Command, int> alignCommands[] = {
    {AM_Command::alignTop, 2},
    {AM_Command::alignBottom, 4},
    {AM_Command::alignLeft, 12},
    {AM_Command::alignRight, 24},
};

struct MpeSetting {
    const char* module;
    const char* parameter;
    std::string_view value;
};

constexpr MpeSetting mpeSettings[] = {
    {"MPE", "Status", "On"}, {"PCore", "CtrlA", "CC 74 Sound 5"},
    {"VCC", "Mode", "poly"}, {"VCC", "PB", "MPE"},
    {"VCC", "PBD", "MPE"},   {"Voice", "Logic", "HxPoly"},
};

// By the amount that "Random" says. One undo step brings the whole sound back.
void randomizeSound(AM_ViewMan& viewMan) {
    AM_View_Interface& engine = viewMan.getViewInterface();
    const ParamInfo* trigger = engine.findParameterByName("main", "RnDmB");
    if (!trigger)
        return;
    changeWithUndo(viewMan, "randomize", [&] {
        engine.view_setParameter(trigger->ParamID, trigger->maxValue);
        engine.view_setParameter(trigger->ParamID, trigger->minValue);
        return true;
    });
    engine.updateAllControls();
}

// With Alt the presets follow each other, one on every tick.
constexpr int presetRunLength = 100;

void applyMpeSetting(AM_ViewMan& viewMan, const MpeSetting& setting) {
    AM_View_Interface& interface = viewMan.getViewInterface();
    const ParamInfo* info = interface.findParameterByName(setting.module, setting.parameter);
    if (!info) {
        AM_STD::trace("MPE Set All Action: did not find param %s::%s", setting.module,
                      setting.parameter);
        return;
    }
    const int index = info->ParamID;
    for (auto value = static_cast<int32_t>(info->minValue); value <= info->maxValue; ++value) {
        if (formatValueString(interface.getValueString(index, value, AM_ValueToString::OwnNames)) !=
            setting.value)
            continue;
        viewMan.history().addUndoObject(std::make_unique<AM_ViewControl_ParameterUndo>(
            viewMan, "set mpe values", *info, nullptr));
        interface.view_setParameter(index, static_cast<float>(value));
    }
}

void alignSelection(AM_ViewMan& viewMan, int code) {
    if (!viewMan.selection().hasMultipleSelection())
        return;
    AM_ViewControl& first = *viewMan.selection().getFocusedControl();
    first.pushEditUndo("move", AM_ViewControl::EditKind::move);
    const AM_Rect reference = first.getBounds();
    for (AM_ViewControl* control : first.getSelectionFromHere())
        control->alignTo(reference, code);
    viewMan.history().commitUndoStep();
}

void transformSelection(AM_ViewControl& first, const AM_RootView::Tools& tools) {
    const auto toVector = [](int x, int y) {
        return vec2{static_cast<float>(x), static_cast<float>(y)};
    };
    const vec2 factors = toVector(tools.transformWidth, tools.transformHeight) / 100.0f;
    const bool scales = factors != vec2{1.0f, 1.0f};
    const std::vector<AM_ViewControl*> selection = first.getSelectionFromHere();
    if (scales) {
        // Children are scaled with their parent, so undo must know them too.
        for (AM_ViewControl* control : selection) {
            control->forEachControl([](AM_ViewControl& each) {
                each.viewMan().history().addUndoObject(
                    std::make_unique<AM_ViewControl_BoundsUndo>(each, "scale", true));
            });
        }
    } else {
        first.pushEditUndo("move", AM_ViewControl::EditKind::move);
    }
    for (AM_ViewControl* control : selection) {
        control->moveBy(toVector(tools.transformX, tools.transformY));
        if (scales)
            control->scaleBy(factors);
    }
    first.viewMan().history().commitUndoStep();
}

// A control and its clone are the first two of the array; the rest continue their step.
void continueArray(AM_ViewControl& second, AM_RootView& root) {
    if (!second.getPrototype())
        return;
    AM_ViewMan& viewMan = second.viewMan();
    const vec2 step = second.getBounds().position() - second.getPrototype()->getBounds().position();
    const int count = root.tools().cloneArrayCount;
    AM_STD::trace("doing %d clones now...", count);
    AM_ViewControl* last = &second;
    for (int made = 2; made < count && (last = last->clone(nullptr, step)); ++made) {
        pushCreationUndo(*last);
        viewMan.selection().rechain();
        viewMan.focus().setActiveControl(last);
    }
    viewMan.history().commitUndoStep();
}

// The site on which the editions have their pages.
std::string findHomePage() {
    const PluginDefinition* definition = getPluginDefinition(0);
    const std::string page = definition ? definition->productUrl : "";
    return page.substr(0, page.rfind('/'));
}

void openLinkOrHomePage(std::string_view address) {
    if (!AM_Platform::openLink(address.empty() ? findHomePage() : address))
        AM_STD::trace("ERROR: can't open the link '%s'.", address);
}

void commandPresetList(iPresetList& list, AM_Command command) {
    if (command == AM_Command::toggleShowJunk) {
        list.setShowJunk(!list.isShowJunk());
        list.refreshDisplayedFolder(true);
    } else if (command == AM_Command::toggleShowEmptyFolders) {
        list.setShowEmptyFolders(false);
        list.refreshDisplayedFolder(true);
        list.notifyChanged();
    } else {
        list.toggleTagInspector();
    }
}

void executeTabledCommand(AM_ViewMan& viewMan, AM_Command command) {
    for (const auto& [code, alignment] : alignCommands) {
        if (code == command)
            alignSelection(viewMan, alignment);
    }
    for (const auto& [code, tell] : browserCommands) {
        if (code == command && viewMan.tree().getRootControl())
            tell(*viewMan.tree().getRootControl());
    }
}

}  // namespace

void AM_ViewCommands::stepPresets(std::string_view listName, int direction) {
    if (viewMan_.pointer().getLastModifiers() & AM_Modifier::alt)
        presetSteps_ = direction * presetRunLength;
    iPresetList* list =
        viewMan_.getViewInterface().findModule(listName.empty() ? mainPresetListName : listName);
    if (list && direction > 0)
        list->selectNextPreset();
    else if (list)
        list->selectPreviousPreset();
}

void AM_ViewCommands::tick() {
    AM_Modal& modal = viewMan_.prompts().getModal();
    if (presetSteps_ == 0 || modal.isWaiting())
        return;
    const bool forwards = presetSteps_ > 0;
    presetSteps_ += forwards ? -1 : 1;
    if (iPresetList* list = viewMan_.getViewInterface().findModule(mainPresetListName))
        modal.run([=] { forwards ? list->selectNextPreset() : list->selectPreviousPreset(); });
}

void AM_ViewCommands::executeCommand(AM_Command command, std::string_view text) {
    AM_RootView* const root = viewMan_.tree().getRootView();
    AM_ViewControl* const selected = root ? viewMan_.selection().getFocusedControl() : nullptr;
    switch (command) {
        case AM_Command::nextPreset:
            return stepPresets(text, 1);
        case AM_Command::previousPreset:
            return stepPresets(text, -1);
        case AM_Command::undo:
            return viewMan_.history().undo();
        case AM_Command::redo:
            return viewMan_.history().redo();
        case AM_Command::transform:
            if (selected)
                transformSelection(*selected, root->tools());
            return;
        case AM_Command::array:
            if (selected)
                continueArray(*selected, *root);
            return;
        case AM_Command::goWebsite:
        case AM_Command::openLink:
            return openLinkOrHomePage(text);
        case AM_Command::openFolder:
            if (!text.empty())
                AM_Platform::openFolder(text);
            return;
        case AM_Command::clearMidiAssigns:
            return viewMan_.midiLearn().midiLearnClear();
        case AM_Command::setUpMpe:
            for (const MpeSetting& setting : mpeSettings)
                applyMpeSetting(viewMan_, setting);
            return viewMan_.history().commitUndoStep();
        case AM_Command::randomize:
            return randomizeSound(viewMan_);
        case AM_Command::toggleShowJunk:
        case AM_Command::toggleShowEmptyFolders:
        case AM_Command::toggleTagInspector:
            if (iPresetList* list = viewMan_.getViewInterface().findModule(mainPresetListName))
                commandPresetList(*list, command);
            return;
        case AM_Command::submitPreset:
            return AM_STD::trace("not Mirrasc");
        default:
            return executeTabledCommand(viewMan_, command);
    }
}

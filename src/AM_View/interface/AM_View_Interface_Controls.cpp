// How values reach the bound controls: from an edit, and from what host and engine have changed.
#include "AM_Files/AM_String.h"
#include "AM_STD/AM_Text.h"
#include "AM_STD/AM_Trace.h"
#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/core/AM_ViewControl_Undo.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/interface/AM_ControlBindings.h"
#include "AM_View/manager/AM_MidiLearn.h"
#include "AM_View/manager/AM_ViewClock.h"
#include "AM_View/manager/AM_ViewInfoLines.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewPainter.h"
#include "AM_View/manager/AM_ViewResources.h"
#include "AM_View/manager/AM_ViewTree.h"
#include "AM_View/manager/AM_ViewUndo.h"

namespace {

constexpr std::string_view replacementName = "host preset";

// If it names the parameter.
void updateInfoLine(AM_ViewMan& viewMan, const AM_Port* port, const AM_PortValue& value) {
    if (port)
        viewMan.infoLines().followParameter(*port, value);
}

}  // namespace

bool AM_View_Interface::connect(AM_Port& port, int index, bool connects) {
    if (!bindings_)
        return !connects;
    bindings_->remove(port);
    if (!connects)
        return true;
    const ParamInfo* const info = getParamInfo(index);
    if (!info)
        return false;
    const bool wasFollowed = isFollowed(index);
    if (!bindings_->add(port, index)) {
        AM_STD::trace(
            "Error: AM_View_Interface::connect, no empty slot found to connect parameter. param: "
            "%s",
            info->longName);
        return false;
    }
    // The new port starts with the engine's value, which the others may not have seen yet.
    const bool isNews = bindings_->noteShown(*info, getParameterValuePointer(index));
    if (isNews && wasFollowed)
        bindings_->forgetShown(index);
    return true;
}

bool AM_View_Interface::hasConnectedControls(int index) const {
    return bindings_ && getParamInfo(index) && bindings_->isBound(index);
}

std::vector<AM_Port*> AM_View_Interface::getConnectedControls(int id) const {
    if (!isLive())
        return {};
    const int index = getParameterIdSafe(id);
    if (index < 0) {
        AM_STD::trace(
            "AM_View_Interface::getConnectedControls didn't successfully resolve paramID %d", id);
        return {};
    }
    const AM_ControlBindings::Places& places = bindings_->getPlaces(index);
    std::vector<AM_Port*> ports(places.begin(), places.end());
    std::erase(ports, nullptr);
    return ports;
}

void AM_View_Interface::checkAutomatableParameters() const {
    for (int index = 0; index < getNumParameters(); ++index) {
        const ParamInfo& info = *getParamInfo(index);
        if (info.hasFlag(ParamFlag::automatable) && !hasConnectedControls(index))
            AM_STD::trace("WARNING: Automatable Parameter w/o UI Control: %s:%s",
                          getModuleInfo(info.moduleID)->shortName, info.shortName);
    }
}

// ---- edits -------------------------------------------------------------------------------------

void AM_View_Interface::view_setParameter(int index, const AM_PortValue& value) {
    extern_setParameter(index, value);
    const ParamInfo* const info = getParamInfo(index);
    if (!info || !value || !isLive())
        return;
    // The next tick finds no change, unless the engine has made something else of the value.
    bindings_->noteShown(*info, value);
    if (const AM_Port* const first = bindings_->getPlaces(index).front())
        first->owner->showParameterValue(first->number, value);
    if (info->hasFlag(ParamFlag::refreshesFolder))
        viewMan_->clock().requestRefreshAll();
}

std::string_view AM_View_Interface::cutToFit(const ParamInfo& info, std::string_view text) {
    if ((info.hostFlags & ParamHostFlag::grows) != 0)
        return text;
    return AM_STD::cutAtCharacter(text, static_cast<size_t>(std::max(info.maxValue, 1.0f)) - 1);
}

void AM_View_Interface::setStringParameter(const ParamInfo& info, std::string_view text) {
    view_setParameter(info.ParamID, AM_PortValue::text(cutToFit(info, text)));
}

void AM_View_Interface::lockParameter(const ParamInfo& info, bool locks) {
    if (info.hasFlag(ParamFlag::locked) == locks)
        return;
    sendCom("PCore", locks ? "lock Parameter" : "unlock Parameter", std::to_string(info.ParamID));
    for (const AM_Port* const port : getConnectedControls(info.ParamID))
        port->owner->invalidate();
}

void AM_View_Interface::selectPage(int page) {
    view_setParameter(core_.page, static_cast<float>(page));
}

void AM_View_Interface::clearMidiLearnSelection() {
    if (viewMan_)
        viewMan_->midiLearn().clearLearnControllers();
}

// ---- showing values ----------------------------------------------------------------------------

void AM_View_Interface::extern_setParameter(int id, const AM_PortValue& value) {
    if (!isLive())
        return;
    if (!value) {
        AM_STD::trace("AM_View_Interface::extern_setParameter with NULL value");
        return;
    }
    const int index = getParameterIdSafe(id);
    if (index < 0) {
        AM_STD::trace(
            "AM_View_Interface::extern_setParameter didn't successfully resolve paramID %d", id);
        return;
    }
    if (affectsModulators(getParamInfo(index)))
        viewMan_->clock().scheduleModulatorActivityUpdate(false);
    touchSelectPage(index, value);
    // The places themselves, since a control may rebind or delete others when it hears the value.
    for (const AM_Port* const port : bindings_->getPlaces(index)) {
        if (port)
            port->owner->setParameterValue(port->number, value);
    }
}

void AM_View_Interface::touchSelectPage(int index, const AM_PortValue& value) {
    if (index == core_.led)
        viewMan_->resources().setLedValue(value.number());
    if (index != core_.page || (core_.pagesOn >= 0 && getParameterValue(core_.pagesOn) != 1.0f))
        return;
    const std::string name = AM_STD::toText("#page%d", static_cast<int>(value.number()));
    AM_STD::trace("touch selecting page '%s'", name);
    viewMan_->tree().setActiveLayerName(name);
}

void AM_View_Interface::updateControls(int moduleId) {
    for (int index = 0; isLive() && index < getNumParameters(); ++index) {
        const ParamInfo& info = *getParamInfo(index);
        const bool isPolled =
            info.kind == ParamKind::meter || info.complexType == ComplexType::bytes;
        if ((moduleId >= 0 && info.moduleID != moduleId) || isPolled ||
            info.hasFlag(ParamFlag::presetOnly) || !bindings_->isBound(index))
            continue;
        const AM_PortValue value = getParameterValuePointer(index);
        bindings_->noteShown(info, value);
        extern_setParameter(index, value);
        updateInfoLine(*viewMan_, bindings_->getPlaces(index).front(), value);
    }
}

// ---- following the engine ----------------------------------------------------------------------

bool AM_View_Interface::isFollowed(int index) const {
    return bindings_->isBound(index) || index == core_.led || index == core_.page ||
           index == core_.sourceUse[0] || index == core_.sourceUse[1] || index == core_.presetFile;
}

void AM_View_Interface::followEngine() {
    if (!isLive())
        return;
    followLoads();
    for (const int index : takeChangedBlocks())
        followParameter(index);
    for (int index = 0, count = getNumParameters(); index < count; ++index) {
        if (isFollowed(index) && getParamInfo(index)->kind != ParamKind::complex)
            followParameter(index);
    }
}

void AM_View_Interface::followParameter(int index) {
    const ParamInfo* const info = getParamInfo(index);
    if (!info || !isFollowed(index))
        return;
    const AM_PortValue value = getParameterValuePointer(index);
    if (!value || !bindings_->noteShown(*info, value))
        return;
    extern_setParameter(index, value);
    updateInfoLine(*viewMan_, bindings_->getPlaces(index).front(), value);
    if (index == core_.presetFile)
        presentPresetChanged();
}

void AM_View_Interface::followLoads() {
    addReplacementToHistory();
    if (countLoads() == numLoads_)
        return;
    if (std::string before = takeReplacedState(); !before.empty() && !replacement_)
        replacement_ = std::make_unique<AM_ViewControl_StateUndo>(*viewMan_, replacementName,
                                                                  std::move(before));
    showLoadedState();
    presentPresetChanged();
    viewMan_->infoLines().presetNameChanged();
}

// A song's program changes are one step, lest they push the user's own out of the history.
void AM_View_Interface::addReplacementToHistory() {
    AM_ViewUndo& history = viewMan_->history();
    if (!replacement_ || history.getUndoHistory().hasPendingStep())
        return;
    auto* const last =
        dynamic_cast<AM_ViewControl_StateUndo*>(history.getUndoHistory().getUndoStep());
    if (last && last->getName() == replacementName && last->extendBy(*replacement_)) {
        replacement_.reset();
        return;
    }
    history.addUndoObject(std::move(replacement_));
    history.commitUndoStep();
}

// A load changes texts and blocks without a word, and locks too.
void AM_View_Interface::showLoadedState() {
    numLoads_ = countLoads();
    updateAllControls();
    for (int index = 0; index < getNumParameters(); ++index) {
        const ParamInfo& info = *getParamInfo(index);
        if (index == core_.presetFile)
            bindings_->noteShown(info, getParameterValuePointer(index));
        else if (!info.hasFlag(ParamFlag::readOnly))
            followParameter(index);
    }
    for (const std::unique_ptr<iPresetList>& list : presetLists_)
        list->stateLoaded();
    viewMan_->painter().invalidateRect();
}

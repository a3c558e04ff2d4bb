/*
 * Holds the texts of the info lines and brings them to the displays. A caller fills a line and
 * calls setInfoLineShown(), which sends it to the first display of the chain. A parameter change
 * from outside takes another way: followParameter() has the port's owner write the value, and the
 * displays are merely redrawn.
 */
#include "AM_View/manager/AM_ViewInfoLines.h"

#include "AM_Files/AM_String.h"
#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/core/iPresetList.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewTree.h"
#include "AM_View/manager/ScopedFlag.h"

#include <algorithm>

namespace {

std::string_view fitInfoText(std::string_view text) {
    constexpr size_t maximumLength = 31;
    return AM_STD::cutAtCharacter(text, maximumLength);
}

}  // namespace

void AM_ViewInfoLine::setSource(std::string_view name) {
    // A line with a new source is no longer about the parameter, so followParameter() passes it
    // by.
    parameter_ = nullptr;
    source_ = fitInfoText(name);
}

void AM_ViewInfoLine::setLabel(std::string_view text) {
    parameter_ = nullptr;
    label_ = fitInfoText(text);
}

void AM_ViewInfoLine::setParameter(const ParamInfo& parameter, const ModuleInfo* module) {
    setSource(module ? module->getDisplayName() : "");
    setLabel(parameter.getDisplayName());
    // This has to come last, as setSource() and setLabel() both clear the pointer.
    parameter_ = &parameter;
}

void AM_ViewInfoLine::set(std::string_view valueText, std::optional<std::string_view> secondText) {
    valueText_ = fitInfoText(valueText);
    secondText_ = secondText ? std::optional<std::string>(fitInfoText(*secondText)) : std::nullopt;
}

AM_ViewInfoLine& AM_ViewInfoLines::getInfoLine(int index) {
    return lines_[static_cast<size_t>(std::clamp(index, 0, AM_ViewInfoLine::count - 1))];
}

void AM_ViewInfoLines::setInfoLineShown(int index, bool shown) {
    AM_ViewInfoLine& line = getInfoLine(index);
    line.setShown(shown);
    // No message is sent while following, so each display in the chain has to be invalidated here.
    if (isFollowing_) {
        for (AM_ViewControl* each = getFirstDisplay(); each; each = each->getNextDisplay())
            each->invalidate();
        return;
    }
    if (AM_ViewControl* display = getFirstDisplay())
        display->receiveMessage(&viewMan_, AM_Message_InfoLine{index, line});
}

void AM_ViewInfoLines::followParameter(const AM_Port& port, const AM_PortValue& value) {
    if (!port.parameter ||
        getInfoLine(AM_ViewInfoLine::parameterLine).getParameter() != port.parameter)
        return;
    // The flag covers just this call, in which the owner may come back to setInfoLineShown().
    const ScopedFlag following(isFollowing_, true);
    port.owner->showParameterValue(port.number, value);
}

void AM_ViewInfoLines::forgetSources() {
    for (AM_ViewInfoLine& line : lines_)
        line.setSource({});
}

void AM_ViewInfoLines::updateDisplayChain() {
    isChainStale_ = false;
    chain_.rebuild(viewMan_.tree().getRootControl());
}

AM_ViewControl* AM_ViewInfoLines::getFirstDisplay() {
    // invalidateDisplayChain() only marks the chain, so that it is rebuilt once, when it is next
    // needed.
    if (isChainStale_)
        updateDisplayChain();
    return chain_.getFirst();
}

void AM_ViewInfoLines::presetNameChanged() {
    const iPresetList* list = viewMan_.getViewInterface().findModule(mainPresetListName);
    AM_ViewControl* display = getFirstDisplay();
    if (!list || !display)
        return;
    display->receiveMessage(&viewMan_, AM_Message_PresetName{list->getCurrentName()});
}

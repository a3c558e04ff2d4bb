// The two info lines, and the chain of the displays that show them.
#include "AM_Files/AM_String.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/core/iPresetList.h"
#include "AM_View/manager/AM_ViewMan_State.h"

namespace {

// Source, label and the texts given to set() share this limit.
std::string_view fitInfoText(std::string_view text) {
    constexpr size_t maximumLength = 31;
    return AM_STD::cutAtCharacter(text, maximumLength);
}

// Clears the source, so that the line no longer names an earlier one. The texts must be in place
// before setInfoLineShown(), which hands the line to the display.
void showWithoutSource(AM_ViewMan& viewMan, int index, std::string_view label,
                       std::string_view valueText, bool shown) {
    AM_ViewInfoLine& line = viewMan.getInfoLine(index);
    line.setSource({});
    line.setLabel(label);
    line.setValueText(valueText);
    viewMan.setInfoLineShown(index, shown);
}

}  // namespace

void AM_ViewInfoLine::setSource(std::string_view name) {
    source_ = fitInfoText(name);
}

void AM_ViewInfoLine::setLabel(std::string_view text) {
    label_ = fitInfoText(text);
}

// A missing second text erases the former one.
void AM_ViewInfoLine::set(std::string_view valueText, std::optional<std::string_view> secondText) {
    valueText_ = fitInfoText(valueText);
    secondText_ = secondText ? std::optional<std::string>(fitInfoText(*secondText)) : std::nullopt;
}

// Out of range indices get the nearest line: -1 gives the first.
AM_ViewInfoLine& AM_ViewMan::getInfoLine(int index) {
    return displays_->lines[static_cast<size_t>(std::clamp(index, 0, AM_ViewInfoLine::count - 1))];
}

// The display is told of hiding as well as of showing. Without a display the line still keeps its
// state.
void AM_ViewMan::setInfoLineShown(int index, bool shown) {
    AM_ViewInfoLine& line = getInfoLine(index);
    line.setShown(shown);
    if (AM_ViewControl* display = getFirstDisplay())
        display->receiveMessage(this, AM_Message_InfoLine, static_cast<uint32_t>(index), &line);
}

void AM_ViewMan::showShapeParameter(std::string_view label, std::string_view valueText) {
    showWithoutSource(*this, AM_ViewInfoLine::parameterLine, label, valueText, true);
}

// Fills the line but marks it as not shown; the display gets the message all the same.
void AM_ViewMan::showShapeDetail(std::string_view label, std::string_view valueText) {
    showWithoutSource(*this, AM_ViewInfoLine::editLine, label, valueText, false);
}

void AM_ViewMan::updateDisplayChain() {
    // Cleared first, so that getFirstDisplay(), if called during the rebuild, doesn't start
    // another.
    displays_->isChainStale = false;
    displays_->chain.rebuild(rootControl_);
}

// Rebuilds a stale chain only when somebody asks for it. Null if the chain is empty.
AM_ViewControl* AM_ViewMan::getFirstDisplay() {
    if (displays_->isChainStale)
        updateDisplayChain();
    return displays_->chain.getFirst();
}

void AM_ViewMan::presetNameChanged() {
    const iPresetList* list = viewInterface_.findModule(mainPresetListName);
    AM_ViewControl* display = getFirstDisplay();
    if (!list || !display)
        return;
    // A copy of its own, because the message takes a pointer to writable characters; it is valid
    // only during the call.
    std::string name = list->getCurrentName();
    display->receiveMessage(this, AM_Message_PresetName, 0, name.data());
}

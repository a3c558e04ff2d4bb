#include "AM_View/manager/AM_MidiLearn.h"

#include "AM_STD/AM_Trace.h"
#include "AM_View/core/AM_Learnable.h"
#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewPreferences.h"
#include "AudioModulesFrame/description/AM_MidiControllerNames.h"
#include "AudioModulesFrame/description/AM_ProductFolders.h"

#include <algorithm>

namespace {

constexpr size_t maximumLearnControllers = 8;

struct LearnRecord {
    enum Code : int32_t { unlearn = 0, learn = 1, learnFurther = 3, clearAll = 4 };

    int32_t target;
    Code code;
};
static_assert(sizeof(LearnRecord) == 8);

std::string nameController(int number) {
    const auto names = getMidiCCNames();
    const auto found = std::ranges::find(names, number, &MidiControllerName::number);
    return found == names.end() ? "CC " + std::to_string(number) : found->name;
}

// False for an engine without MIDI learn.
bool sendLearnRecord(AM_View_Interface& interface, const LearnRecord& record) {
    const ParamInfo* command = interface.findParameterByName("PCore", "MidiC");
    if (command)
        interface.view_setParameter(command->ParamID, AM_PortValue::record(record));
    return command != nullptr;
}

}  // namespace

void AM_MidiLearn::midiLearnController(uint32_t parameterId) {
    if (sendLearnRecord(viewMan_.getViewInterface(),
                        {static_cast<int32_t>(parameterId), LearnRecord::learn}))
        setLearnController(parameterId);
}

void AM_MidiLearn::midiLearnAddController(uint32_t parameterId) {
    const LearnRecord record{static_cast<int32_t>(parameterId), LearnRecord::learnFurther};
    if (sendLearnRecord(viewMan_.getViewInterface(), record) &&
        learnControllers_.size() < maximumLearnControllers)
        learnControllers_.push_back(parameterId);
}

void AM_MidiLearn::toggleLearning(AM_ViewControl& control, uint32_t parameterId) {
    const bool wasWaiting = isLearnController(parameterId);
    midiLearnStop();
    if (wasWaiting)
        return;
    midiLearnController(parameterId);
    waitingControl_ = &control;
    control.invalidate();
}

void AM_MidiLearn::midiUnlearnController(uint32_t parameterId) {
    if (sendLearnRecord(viewMan_.getViewInterface(),
                        {static_cast<int32_t>(parameterId), LearnRecord::unlearn}))
        midiLearnStop();
}

void AM_MidiLearn::midiLearnStop() {
    if (sendLearnRecord(viewMan_.getViewInterface(), {-1, LearnRecord::learn}))
        clearLearnControllers();
}

void AM_MidiLearn::midiLearnClear() {
    if (sendLearnRecord(viewMan_.getViewInterface(), {0, LearnRecord::clearAll}))
        midiLearnStop();
}

void AM_MidiLearn::clearLearnControllers() {
    learnControllers_.clear();
    if (waitingControl_)
        waitingControl_->invalidate();
    waitingControl_.reset();
}

bool AM_MidiLearn::isLearnController(uint32_t parameterId) const {
    return std::ranges::find(learnControllers_, parameterId) != learnControllers_.end();
}

std::optional<uint32_t> AM_MidiLearn::getLearnController() const {
    return learnControllers_.empty() ? std::nullopt : std::optional(learnControllers_.front());
}

void AM_MidiLearn::assignmentsChanged() {
    if (getLearnController())
        midiLearnStop();
}

std::string AM_MidiLearn::describeControllers(uint32_t parameterId) {
    AM_PreferencesView* preferences = viewMan_.preferences().getPreferencesView();
    if (!preferences)
        return {};
    loadMidiAssignFile();  // another instance may have changed it
    std::string names;
    for (const MidiAssign& assign : preferences->getMidiAssignMap().getContent().assigns) {
        if (movesParameter(assign, parameterId))
            names.append(names.empty() ? "" : ", ").append(nameController(assign.controller));
    }
    return names;
}

void AM_MidiLearn::loadMidiAssignFile() {
    const auto file = getMidiAssignPath(productNames(viewMan_.getProcessDescription()));
    AM_PreferencesView* preferences = viewMan_.preferences().getPreferencesView();
    if (file && preferences)
        preferences->getMidiAssignMap().readMidiAssignFile(*file, viewMan_.getViewInterface());
    else
        AM_STD::trace("ERROR: Can't load MIDI assign file.");
}

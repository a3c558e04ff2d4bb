#include "AM_View/core/AM_MidiLearn.h"

#include "AM_STD/AM_Trace.h"
#include "AM_View/core/AM_ViewMan.h"
#include "AM_View/core/AM_ViewPreferences.h"
#include "AM_View/core/AM_View_Interface.h"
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

// False for an engine without MIDI learn.
bool sendLearnRecord(AM_View_Interface& interface, const LearnRecord& record) {
    const ParamInfo* command = interface.findParameterByName("PCore", "MidiC");
    if (command)
        interface.view_setParameter(static_cast<int>(command->ParamID),
                                    AM_PortValue::record(record));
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

void AM_MidiLearn::midiUnlearnController(uint32_t parameterId) {
    if (sendLearnRecord(viewMan_.getViewInterface(),
                        {static_cast<int32_t>(parameterId), LearnRecord::unlearn}))
        clearLearnControllers();
}

void AM_MidiLearn::midiLearnStop() {
    if (sendLearnRecord(viewMan_.getViewInterface(), {-1, LearnRecord::learn}))
        clearLearnControllers();
}

void AM_MidiLearn::midiLearnClear() {
    if (sendLearnRecord(viewMan_.getViewInterface(), {0, LearnRecord::clearAll}))
        clearLearnControllers();
}

bool AM_MidiLearn::isLearnController(uint32_t parameterId) const {
    return std::ranges::find(learnControllers_, parameterId) != learnControllers_.end();
}

void AM_MidiLearn::loadMidiAssignFile() {
    const auto file = getMidiAssignPath(productNames(viewMan_.getProcessDescription()));
    AM_PreferencesView* preferences = viewMan_.preferences().getPreferencesView();
    if (file && preferences)
        preferences->getMidiAssignMap().readMidiAssignFile(*file, viewMan_.getViewInterface());
    else
        AM_STD::trace("ERROR: Can't load MIDI assign file.");
}

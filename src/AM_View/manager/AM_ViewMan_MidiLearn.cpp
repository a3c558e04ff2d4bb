// MIDI learn as the editor sees it: the armed parameters and the commands to the engine.
#include "AM_View/core/AM_ViewMan.h"
#include "AM_View/core/AM_View_Interface.h"

#include <algorithm>

namespace {

constexpr size_t maximumLearnControllers = 8;

// Sent whole as one port value; the assertion below holds it to two 32-bit fields without padding.
struct LearnRecord {
    enum Code : int32_t { unlearn = 0, learn = 1, learnFurther = 3, clearAll = 4 };

    int32_t target;
    Code code;
};
static_assert(sizeof(LearnRecord) == 8);

// False for an engine without MIDI learn.
bool sendLearnRecord(AM_View_Interface& interface, const LearnRecord& record) {
    // The command parameter is looked up at each call. If it is missing nothing is sent, and the
    // callers leave their list of armed parameters as it was.
    const ParamInfo* command = interface.findParameterByName("PCore", "MidiC");
    if (command)
        interface.view_setParameter(static_cast<int>(command->ParamID),
                                    AM_PortValue::record(record));
    return command != nullptr;
}

}  // namespace

// Replaces the armed list, whereas midiLearnAddController extends it.
void AM_ViewMan::midiLearnController(uint32_t parameterId) {
    if (sendLearnRecord(viewInterface_, {static_cast<int32_t>(parameterId), LearnRecord::learn}))
        setLearnController(parameterId);
}

// Uses its own code, learnFurther, so that earlier parameters stay armed. The list here grows to
// at most eight ids.
void AM_ViewMan::midiLearnAddController(uint32_t parameterId) {
    const LearnRecord record{static_cast<int32_t>(parameterId), LearnRecord::learnFurther};
    if (sendLearnRecord(viewInterface_, record) &&
        learnControllers_.size() < maximumLearnControllers)
        learnControllers_.push_back(parameterId);
}

// Empties the whole list, not just the entry of this parameter.
void AM_ViewMan::midiUnlearnController(uint32_t parameterId) {
    if (sendLearnRecord(viewInterface_, {static_cast<int32_t>(parameterId), LearnRecord::unlearn}))
        clearLearnControllers();
}

// Stopping is a learn command with target -1, which names no parameter.
void AM_ViewMan::midiLearnStop() {
    if (sendLearnRecord(viewInterface_, {-1, LearnRecord::learn}))
        clearLearnControllers();
}

void AM_ViewMan::midiLearnClear() {
    if (sendLearnRecord(viewInterface_, {0, LearnRecord::clearAll}))
        clearLearnControllers();
}

void AM_ViewMan::setLearnController(uint32_t parameterId) {
    learnControllers_ = {parameterId};
}

void AM_ViewMan::clearLearnControllers() {
    learnControllers_.clear();
}

bool AM_ViewMan::isLearnController(uint32_t parameterId) const {
    return std::ranges::find(learnControllers_, parameterId) != learnControllers_.end();
}

// MIDI learn as the editor sees it: the armed parameters and the commands to the engine.
#pragma once

#include "AM_View/core/AM_ControlRef.h"

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

class AM_ViewMan;

class AM_MidiLearn {
public:
    explicit AM_MidiLearn(AM_ViewMan& viewMan) : viewMan_(viewMan) {}

    // The next controller that moves is assigned to the parameter, or also to a further one.
    void midiLearnController(uint32_t parameterId);
    void midiLearnAddController(uint32_t parameterId);
    // From a control's menu: the control shows that it waits. Calls it off while it waits already.
    void toggleLearning(AM_ViewControl& control, uint32_t parameterId);
    void midiUnlearnController(uint32_t parameterId);
    void midiLearnStop();
    // Removes every assignment.
    void midiLearnClear();
    // The parameters that are shown as waiting for a controller; the engine hears nothing.
    void setLearnController(uint32_t parameterId) { learnControllers_ = {parameterId}; }
    void clearLearnControllers();
    bool isLearnController(uint32_t parameterId) const;
    // The first of them.
    std::optional<uint32_t> getLearnController() const;
    bool isWaiting(const AM_ViewControl& control) const { return waitingControl_ == &control; }
    // Nobody waits any more once the engine has changed its assignments.
    void assignmentsChanged();
    // The controllers that move the parameter, such as "CC 74 Brightness"; empty without any.
    std::string describeControllers(uint32_t parameterId);
    // Reads the edition's MIDI assignments into the editors' copy.
    void loadMidiAssignFile();

private:
    AM_ViewMan& viewMan_;
    std::vector<uint32_t> learnControllers_;
    AM_ControlRef<> waitingControl_;
};

// MIDI learn as the editor sees it: the armed parameters and the commands to the engine.
#pragma once

#include <cstdint>
#include <vector>

class AM_ViewMan;

class AM_MidiLearn {
public:
    explicit AM_MidiLearn(AM_ViewMan& viewMan) : viewMan_(viewMan) {}

    // The next controller that moves is assigned to the parameter, or also to a further one.
    void midiLearnController(uint32_t parameterId);
    void midiLearnAddController(uint32_t parameterId);
    void midiUnlearnController(uint32_t parameterId);
    void midiLearnStop();
    // Removes every assignment.
    void midiLearnClear();
    // The parameters that are shown as waiting for a controller; the engine hears nothing.
    void setLearnController(uint32_t parameterId) { learnControllers_ = {parameterId}; }
    void clearLearnControllers() { learnControllers_.clear(); }
    bool isLearnController(uint32_t parameterId) const;
    // Reads the edition's MIDI assignments into the editors' copy.
    void loadMidiAssignFile();

private:
    AM_ViewMan& viewMan_;
    std::vector<uint32_t> learnControllers_;
};

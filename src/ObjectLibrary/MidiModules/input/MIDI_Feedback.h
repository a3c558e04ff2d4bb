// Connects the editor's keyboard and wheels with a polyphonic instrument's events.
#pragma once

#include "AudioModulesFrame/modules/AM_AudioObject.h"
#include "ObjectLibrary/MidiModules/input/MPE.h"
#include "ObjectLibrary/MidiModules/keys/AM_Keyboard.h"
#include "ObjectLibrary/MidiModules/keys/ScreenKeyboard.h"

#include <atomic>

// Shows which keys sound and where the wheels stand, and plays what the editor's own do.
class AM_MIDI_Feedback : public AM_AudioObject, public IMasterChannelListener {
public:
    explicit AM_MIDI_Feedback(AM_AudioMan* owner);

    // The editor's wheels move all channels, or the master channel that speaks for them.
    void setMasterChannel(bool on) override { hasMasterChannel_ = on; }

    void* getParameterPointer(uint32_t index) override;
    std::span<const std::byte> getParameterData(uint32_t index) override;
    void setParameter(uint32_t index, float value) override;  // any thread
    void reset() override { allNotesOff(); }
    ProcessFunction getProcessFunction(globalData&) override { return nullptr; }
    void handleValues(int32_t type, int32_t id, float field1, float field2,
                      uint32_t offset) override;

private:
    void allNotesOff();

    AM_Keyboard keyboard_;
    ScreenKeyboard screen_;
    std::atomic<bool> hasMasterChannel_{false};
};

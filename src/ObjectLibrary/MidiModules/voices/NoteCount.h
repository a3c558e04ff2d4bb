// Finds out when the last voice of a released key has ended, for hosts that want to know.
#pragma once

#include "AudioModulesFrame/engine/AM_AudioManager.h"

#include <array>
#include <cstdint>

// Knows the voices, and passes on what the counter finds.
class iNoteCountOperator {
public:
    virtual ~iNoteCountOperator() = default;

    // Voices that still play the key, held or ringing out.
    virtual uint32_t countSoundingVoices(int32_t channel, int32_t key) = 0;
    virtual void noteEnded(int32_t channel, int32_t key) = 0;
};

// Counts the notes of each channel and key from their start until their voices have ended. The
// audio manager hands it every note event on its way to the modules. Audio thread only.
class AM_MultiChannelMIDI_NoteCount : public iNoteCounter {
public:
    explicit AM_MultiChannelMIDI_NoteCount(iNoteCountOperator& voices) : voices_(voices) {}

    void countNoteEvent(const AM_MidiEvent& event) override;
    // All notes were ended without their note-offs, which may never come.
    void releaseAll();

    // Once per chunk, after the voices ran.
    void update();

private:
    static constexpr int32_t numChannels = 16;
    static constexpr int32_t numKeys = 128;

    struct Key {
        uint16_t started = 0;   // notes that haven't ended yet
        uint16_t released = 0;  // of those, the ones whose key is up
    };
    struct Channel {
        std::array<Key, numKeys> keys{};
        bool pending = false;  // some released note waits for its voices
    };

    void release(int32_t channel, int32_t key);

    iNoteCountOperator& voices_;
    std::array<Channel, numChannels> channels_;
};

// What an instance's engine shares with its host, its voices and its core module.
#pragma once

#include "AudioModulesFrame/basics/AM_Message.h"

#include <cstdint>
#include <functional>
#include <string_view>

struct AM_MidiEvent;

// What the host callback is told, with a value.
enum class AM_HostNotification : int32_t {
    pageChanged = 0,         // the new controller page
    parameterChanged = 1,    // inside the engine; the parameter's table index
    valuesChanged = 2,       // many at once (preset load, program change)
    latencyChanged = 3,      // samples
    keyColoursChanged = 4,   // of a keyboard that shows the instance's keys
    controllersChanged = 5,  // what the pages of a hardware controller show
    keyStates = 7,           // sent with every tick by products that use it
    midiAssignmentsChanged = 8,
    noteEnded = 9,      // channel << 16 | key
    voiceCounts = 10,   // capacity << 16 | voices
    flush = 11,         // the end of every tick
    textsChanged = 12,  // texts or titles of parameters
    stateChanged = 13,  // there is something to save that no edit tells of; by the user
};

// Options that preferences, preset commands and developers set, by number.
enum AM_Override : uint32_t {
    AM_Override_GuiEditor = 0,
    AM_Override_BaseLatency = 1,  // 1: any block length, 16 samples late
    AM_Override_PrintParameters = 2,
    AM_Override_PrintBinaryState = 3,
    AM_Override_LaneSmoothing = 4,  // how controller lanes approach their targets
    AM_Override_DebugMidiNotes = 5,
    AM_Override_NoEventOffset = 6,  // 1: host events keep their time stamps
    AM_Override_EditorWidth = 7,
    AM_Override_EditorHeight = 8,
    AM_numOverrides = 9,
};

enum class AM_RenderMode : int32_t { unknown = -1, realTime = 0, offline = 1 };

// Counts the notes that reach the modules; the voice engine installs one. Audio thread.
class iNoteCounter {
public:
    virtual ~iNoteCounter() = default;
    virtual void countNoteEvent(const AM_MidiEvent& event) = 0;
};

// How the preferences answer the instance that told them something. Not for the audio thread.
class iMessageSender {
public:
    virtual ~iMessageSender() = default;
    // A text message for the editor.
    virtual void queueMessage(std::string_view addressees, std::string_view command,
                              std::string_view value) = 0;
    virtual void tellAudioMan(AM_Message message) = 0;
};

// The host's thread pool. The format sets the first member before `engage` when its host has one,
// the voice engine the second. Both run on the audio thread or on the pool's threads.
struct AM_TaskRequester {
    // Runs tasks 0..count-1 and returns when all are done; false: the host refuses.
    std::function<bool(uint32_t count)> requestExec;
    std::function<void(uint32_t task)> runTask;
};

// What the core module "PCore" shows of the engine; its parameters point at these fields. The
// meters among them belong to the audio thread.
struct AM_CoreReadings {
    float midiActivity = 0.0f;  // 1 when an event arrives, then fades
    float channelLayout = 0.0f;
    float inputLevelDb = -100.0f;
    float inputPeakDb = -100.0f;
    float outputLevelDb = -100.0f;
    float outputPeakDb = -100.0f;
    int32_t editorWidth = 2048;
    int32_t editorHeight = 1024;
    char moduleDisplayGroups[512] = {};
};

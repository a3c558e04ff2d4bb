// Our declarations of the VST 2.4 binary interface: what hosts and plug-ins hand each other.
//
// Every record crosses the border to foreign code, so each has a fixed layout that is asserted.
#pragma once

#include <cstddef>
#include <cstdint>

namespace Vst2 {

// Four characters as a number, the first in the most significant byte.
constexpr int32_t magic = 0x56737450;  // "VstP"
constexpr intptr_t currentVersion = 2400;

// Capacities of the texts that a host hands over to be filled, with the zero at the end. Hosts give
// more room than the standard's 8 characters to the texts of parameters.
constexpr size_t parameterTextSize = 24;
constexpr size_t labelSize = 8;
constexpr size_t programNameSize = 24;
constexpr size_t effectNameSize = 32;
constexpr size_t vendorTextSize = 64;

// What the host asks of the plug-in. Events, StartProcess and StopProcess come on the audio thread.
enum PluginOpcode : int32_t {
    Open = 0,
    Close = 1,
    SetProgram = 2,
    GetProgram = 3,
    SetProgramName = 4,
    GetProgramName = 5,
    GetParameterLabel = 6,
    GetParameterDisplay = 7,
    GetParameterName = 8,
    SetSampleRate = 10,
    SetBlockSize = 11,
    SetActive = 12,      // value 1: processing may begin
    GetEditorRect = 13,  // data: where the address of an EditorRect goes
    OpenEditor = 14,     // data: the host's window
    CloseEditor = 15,
    EditorIdle = 19,
    GetChunk = 23,  // index 0: the bank, 1: the program
    SetChunk = 24,
    ProcessEvents = 25,
    CanBeAutomated = 26,
    GetProgramNameIndexed = 29,
    GetInputProperties = 33,
    GetOutputProperties = 34,
    GetCategory = 35,
    SetSpeakerArrangement = 42,
    GetEffectName = 45,
    GetVendorText = 47,
    GetProductText = 48,
    GetVendorVersion = 49,
    VendorSpecific = 50,
    CanDo = 51,
    GetVersion = 58,
    EditorKeyDown = 59,  // index: the character, value: the VirtualKey
    GetSpeakerArrangement = 69,
    StartProcess = 71,
    StopProcess = 72,
};

// What the plug-in asks of the host.
enum HostOpcode : int32_t {
    Automate = 0,
    HostVersion = 1,
    WantMidi = 6,
    GetTime = 7,
    LayoutChanged = 13,  // inputs, outputs, latency
    SizeWindow = 15,     // index: width, value: height
    GetProcessLevel = 23,
    GetHostProduct = 33,
    HostVendorSpecific = 35,
    HostCanDo = 37,
    UpdateDisplay = 42,
    BeginEdit = 43,
    EndEdit = 44,
};

// Index and value of the VendorSpecific call that hands on the mouse wheel; option: the distance.
constexpr int32_t wheelCallIndex = 0x73744341;   // "stCA"
constexpr intptr_t wheelCallValue = 0x57686565;  // "Whee"

enum VirtualKey : int32_t {
    KeyReturn = 4,
    KeyEscape = 6,
    KeyLeft = 11,
    KeyUp = 12,
    KeyRight = 13,
    KeyDown = 14,
    KeyDelete = 22,
    KeyF1 = 40,
    KeyF2 = 41,
    KeyF3 = 42,
    KeyF4 = 43,
    KeyF5 = 44,
    LastVirtualKey = 57,
};

struct EditorRect {
    int16_t top, left, bottom, right;
};
static_assert(sizeof(EditorRect) == 8);

enum ProcessLevel : int32_t { Unknown = 0, User = 1, Realtime = 2, Prefetch = 3, Offline = 4 };
enum Category : int32_t { EffectCategory = 1, SynthCategory = 2 };

struct Effect;
using HostCallback = intptr_t (*)(Effect*, int32_t opcode, int32_t index, intptr_t value,
                                  void* data, float option);

enum EffectFlag : int32_t {
    HasEditor = 0x1,
    CanReplace = 0x10,
    HasChunks = 0x20,
    IsSynth = 0x100,
    NoSoundInStop = 0x200,
};

// The plug-in as the host holds it.
struct Effect {
    int32_t magic;
    intptr_t (*dispatcher)(Effect*, int32_t opcode, int32_t index, intptr_t value, void* data,
                           float option);
    void (*process)(Effect*, float** inputs, float** outputs, int32_t frames);
    void (*setParameter)(Effect*, int32_t index, float value);
    float (*getParameter)(Effect*, int32_t index);
    int32_t numPrograms, numParameters, numInputs, numOutputs;
    int32_t flags;
    intptr_t ofHost[2];
    int32_t initialDelay;  // samples
    int32_t unused[3];
    void* object;  // the plug-in's own
    void* user;
    int32_t uniqueId;
    int32_t version;
    void (*processReplacing)(Effect*, float** inputs, float** outputs, int32_t frames);
    void (*processDoubleReplacing)(Effect*, double** inputs, double** outputs, int32_t frames);
    char future[56];
};
static_assert(sizeof(Effect) == 192);
static_assert(offsetof(Effect, dispatcher) == 8 && offsetof(Effect, numPrograms) == 40 &&
              offsetof(Effect, flags) == 56 && offsetof(Effect, initialDelay) == 80 &&
              offsetof(Effect, object) == 96 && offsetof(Effect, uniqueId) == 112 &&
              offsetof(Effect, processReplacing) == 120);

enum TimeFlag : int32_t {
    TransportChanged = 0x1,
    IsPlaying = 0x2,
    IsCycling = 0x4,
    HasQuarters = 0x200,
    HasTempo = 0x400,
    HasBarStart = 0x800,
    HasCycle = 0x1000,
    HasSignature = 0x2000,
    HasMidiClock = 0x8000,
};

// Owned by the host; positions are in quarter notes, and a field counts only with its flag.
struct TimeInfo {
    double samplePosition;
    double sampleRate;
    double nanoseconds;
    double quarters;
    double tempo;
    double barStart;
    double cycleStart, cycleEnd;
    int32_t numerator, denominator;
    int32_t unused[3];
    int32_t flags;
};
static_assert(sizeof(TimeInfo) == 88 && offsetof(TimeInfo, flags) == 84);

struct Event {
    int32_t type;
    int32_t size;
    int32_t delta;  // samples from the start of the next block
    int32_t flags;
};
constexpr int32_t midiEventType = 1;

struct MidiEvent {
    Event header;
    int32_t noteLength;
    int32_t noteOffset;
    uint8_t data[4];
    uint8_t unused[4];
};
static_assert(sizeof(MidiEvent) == 32 && offsetof(MidiEvent, data) == 24);

struct EventList {
    int32_t count;
    intptr_t reserved;
    Event* events[2];  // in fact `count` of them
};
static_assert(offsetof(EventList, events) == 16);

enum PinFlag : int32_t { IsActive = 0x1, IsStereo = 0x2 };

struct PinProperties {
    char label[64];
    int32_t flags;
    int32_t arrangement;
    char shortLabel[8];
    char future[48];
};
static_assert(sizeof(PinProperties) == 128);

enum ArrangementType : int32_t { Mono = 0, Stereo = 1, Surround51 = 15, Music71 = 23 };

struct Speaker {
    float azimuth, elevation, radius, reserved;
    char name[64];
    int32_t type;
    char future[28];
};
static_assert(sizeof(Speaker) == 112);

// More than eight speakers follow the record; nobody but the host knows whether they are there.
struct SpeakerArrangement {
    int32_t type;
    int32_t numChannels;
    Speaker speakers[8];
};
static_assert(sizeof(SpeakerArrangement) == 904);

}  // namespace Vst2

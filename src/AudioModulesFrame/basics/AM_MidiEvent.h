// Notes, controllers, clocks and gates, and the two chains that carry them from module to module.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>

struct globalData;

// What AM_MidiEvent::type says. Values are 0 to 1, notes and velocities 0 to 127.
enum AM_EventType : int32_t {
    AMET_Note = 0,     // field1 note, field2 velocity; 0 is a note off
    AMET_NoteOff = 1,  // field1 note
    AMET_NoteChoke = 2,
    AMET_Controller = 3,  // field1 controller number, field2 value
    AMET_PitchBend = 4,   // field2 -1 to 1
    AMET_ModWheel = 5,
    AMET_Pressure = 6,      // field1 note, -1 for the whole channel
    AMET_AllNotesOff = 8,   // field1 allSoundOff: tails and echoes end too
    AMET_SetParameter = 9,  // id parameter index, field1 value; never queued
    AMET_Sustain = 10,
    AMET_ReleaseBegin = 11,  // held-back note offs follow until ReleaseEnd
    AMET_ReleaseEnd = 12,
    AMET_ClockReset = 14,  // clocks: id is the sending module's number
    AMET_ClockFallingEdge = 15,
    AMET_ClockRisingEdge = 16,
    AMET_ClockGateEnd = 17,
    AMET_ControlA = 18,
    AMET_ControlB = 19,
    AMET_NoteVolume = 20,  // note expressions: field1 note, field2 value
    AMET_NotePan = 21,
    AMET_NoteTuning = 22,
    AMET_NoteExpression = 23,
    AMET_NoteBrightness = 24,
    AMET_NoteVibrato = 25,
    AMET_MemberPitchBend = 26,  // expressions of one channel of a multi-channel controller
    AMET_MemberPressure = 27,
    AMET_MemberControlA = 28,
    AMET_BendRange = 29,
    AMET_Removed = 30,  // one of a pair of duplicates; no module handles it
};

struct AM_MidiEvent {
    int32_t type = AMET_Note;
    int32_t id = 0;  // the MIDI channel, from 0
    float field1 = 0.0f;
    float field2 = 0.0f;
    uint32_t timestamp = 0;  // samples within the block; for modules, within the chunk

    static constexpr float allSoundOff = 120.0f;

    // The same in other forms, -1 where an event has none.
    int32_t noteNumber = -1;
    int32_t channel = -1;
    int32_t noteID = -1;  // the host's
    int32_t controller = -1;
    double value = 0.0;  // field2 in the host's full precision; not part of the stored form

    bool isNoteOff() const { return type == AMET_NoteOff || (type == AMET_Note && field2 <= 0.0f); }

    // Fills the fields below the timestamp as the type asks for.
    static AM_MidiEvent make(int32_t type, int32_t id, float field1, float field2,
                             uint32_t timestamp);

    // The stored form: ten little-endian words, the first one a marker.
    static constexpr size_t serializedSize = 40;
    std::array<std::byte, serializedSize> serialize() const;
    // False, and nothing changed, when the bytes are too few or start with another marker.
    bool deserialize(std::span<const std::byte> bytes);
};

// A voice's gate opens or closes.
struct GateEvent {
    uint32_t voice = 0;
    int32_t state = 0;  // 1 opens
    float velocity = 0.0f;
    int32_t note = -1;
    int32_t channel = -1;
    int32_t noteID = -1;
    float secondValue = 0.0f;
};

// One link of the chain of event takers. Modules override the two handlers, and so every link sees
// every event. Only a link that overrides receiveEvent or receiveValues can keep one from those
// behind it, as MPE.cpp and MIDINoteMerger.cpp do. Audio thread.
class AM_MidiEventChain {
public:
    virtual ~AM_MidiEventChain() = default;

    // True when the link understood the event. If any link did, no link gets the value form.
    // `offset` is the event's sample within the chunk.
    virtual bool handleEvent(const AM_MidiEvent& event, uint32_t offset) { return false; }
    virtual void handleValues(int32_t type, int32_t id, float field1, float field2,
                              uint32_t offset) {}

    // This link, then all behind it.
    virtual bool receiveEvent(const AM_MidiEvent& event, uint32_t offset);
    virtual void receiveValues(int32_t type, int32_t id, float field1, float field2,
                               uint32_t offset);

    // The links behind this one.
    virtual bool passEvent(const AM_MidiEvent& event, uint32_t offset);
    virtual void passValues(int32_t type, int32_t id, float field1, float field2, uint32_t offset);
    // A new event for the links behind this one: the record and, if none understood it, its values.
    void sendEvent(const AM_MidiEvent& event, uint32_t offset);

    AM_MidiEventChain* getNextMidiLink() const { return nextMidiLink_; }
    void setNextMidiLink(AM_MidiEventChain* next) { nextMidiLink_ = next; }

private:
    AM_MidiEventChain* nextMidiLink_ = nullptr;
};

// The same for gates. Here a link that doesn't understand the record gets its values at once.
class AM_GateEventChain {
public:
    virtual ~AM_GateEventChain() = default;

    virtual bool handleGateEvent(const GateEvent& event, globalData& globals) { return false; }
    virtual void handleGateValues(uint32_t voice, int32_t state, float value, float secondValue,
                                  globalData& globals) {}

    // True when a link behind this one understood the record.
    virtual bool receiveGateEvent(const GateEvent& event, globalData& globals);
    virtual void receiveGateValues(uint32_t voice, int32_t state, float value, float secondValue,
                                   globalData& globals);

    virtual bool passGateEvent(const GateEvent& event, globalData& globals);
    virtual void passGateValues(uint32_t voice, int32_t state, float value, float secondValue,
                                globalData& globals);

    AM_GateEventChain* getNextGateLink() const { return nextGateLink_; }
    void setNextGateLink(AM_GateEventChain* next) { nextGateLink_ = next; }

private:
    AM_GateEventChain* nextGateLink_ = nullptr;
};

// Events that a plug-in format keeps itself during its process call.
class iAM_ExternalEventQueue {
public:
    virtual ~iAM_ExternalEventQueue() = default;

    // Hands the events of [start, end), in samples of the block, to the audio manager's
    // receiveEvent. Called for each chunk and, with end 0, once behind the last.
    virtual void fetchEvents(uint32_t start, uint32_t end) = 0;
};

#include "AudioModulesFrame/basics/AM_MidiEvent.h"

#include <bit>
#include <cmath>
#include <cstring>

namespace {

constexpr uint32_t storedMarker = 999;
constexpr size_t numWords = AM_MidiEvent::serializedSize / sizeof(uint32_t);

}  // namespace

AM_MidiEvent AM_MidiEvent::make(int32_t type, int32_t id, float field1, float field2,
                                uint32_t timestamp) {
    AM_MidiEvent event{
        .type = type, .id = id, .field1 = field1, .field2 = field2, .timestamp = timestamp};
    switch (type) {
        case AMET_Note:
        case AMET_NoteOff:
        case AMET_Pressure:
            event.noteNumber = static_cast<int32_t>(std::floor(field1 + 0.5f));
            break;
        case AMET_Controller:
            event.controller = static_cast<int32_t>(field1);
            break;
        case AMET_PitchBend:
        case AMET_ModWheel:
        case AMET_AllNotesOff:
        case AMET_Sustain:
        case AMET_ControlA:
        case AMET_ControlB:
            break;
        default:
            return event;
    }
    event.channel = id;
    event.value = field2;
    return event;
}

std::array<std::byte, AM_MidiEvent::serializedSize> AM_MidiEvent::serialize() const {
    const auto word = [](auto value) { return std::bit_cast<uint32_t>(value); };
    const std::array<uint32_t, numWords> words{
        storedMarker, word(type),       word(id),      word(field1), word(field2),
        timestamp,    word(noteNumber), word(channel), word(noteID), word(controller)};
    return std::bit_cast<std::array<std::byte, serializedSize>>(words);
}

bool AM_MidiEvent::deserialize(std::span<const std::byte> bytes) {
    if (bytes.size() < serializedSize)
        return false;
    std::array<uint32_t, numWords> words;
    std::memcpy(words.data(), bytes.data(), serializedSize);
    if (words[0] != storedMarker)
        return false;
    type = std::bit_cast<int32_t>(words[1]);
    id = std::bit_cast<int32_t>(words[2]);
    field1 = std::bit_cast<float>(words[3]);
    field2 = std::bit_cast<float>(words[4]);
    timestamp = words[5];
    noteNumber = std::bit_cast<int32_t>(words[6]);
    channel = std::bit_cast<int32_t>(words[7]);
    noteID = std::bit_cast<int32_t>(words[8]);
    controller = std::bit_cast<int32_t>(words[9]);
    return true;
}

bool AM_MidiEventChain::receiveEvent(const AM_MidiEvent& event, uint32_t offset) {
    const bool handled = handleEvent(event, offset);
    return passEvent(event, offset) || handled;
}

bool AM_MidiEventChain::passEvent(const AM_MidiEvent& event, uint32_t offset) {
    return nextMidiLink_ && nextMidiLink_->receiveEvent(event, offset);
}

void AM_MidiEventChain::receiveValues(int32_t type, int32_t id, float field1, float field2,
                                      uint32_t offset) {
    handleValues(type, id, field1, field2, offset);
    passValues(type, id, field1, field2, offset);
}

void AM_MidiEventChain::passValues(int32_t type, int32_t id, float field1, float field2,
                                   uint32_t offset) {
    if (nextMidiLink_)
        nextMidiLink_->receiveValues(type, id, field1, field2, offset);
}

void AM_MidiEventChain::sendEvent(const AM_MidiEvent& event, uint32_t offset) {
    if (!passEvent(event, offset))
        passValues(event.type, event.id, event.field1, event.field2, offset);
}

bool AM_GateEventChain::receiveGateEvent(const GateEvent& event, globalData& globals) {
    if (!handleGateEvent(event, globals))
        handleGateValues(event.voice, event.state, event.velocity, event.secondValue, globals);
    return passGateEvent(event, globals);
}

bool AM_GateEventChain::passGateEvent(const GateEvent& event, globalData& globals) {
    return nextGateLink_ && nextGateLink_->receiveGateEvent(event, globals);
}

void AM_GateEventChain::receiveGateValues(uint32_t voice, int32_t state, float value,
                                          float secondValue, globalData& globals) {
    handleGateValues(voice, state, value, secondValue, globals);
    passGateValues(voice, state, value, secondValue, globals);
}

void AM_GateEventChain::passGateValues(uint32_t voice, int32_t state, float value,
                                       float secondValue, globalData& globals) {
    if (nextGateLink_)
        nextGateLink_->receiveGateValues(voice, state, value, secondValue, globals);
}

// Runs one voice object per state block and tells it what has changed.
#include "AudioModulesFrame/stock/AM_SimpleAudioObject.h"

#include "AudioModulesFrame/modules/AM_Circuit.h"

#include <bit>
#include <optional>
#include <utility>

struct alignas(AM_CACHE_LINE) AM_SimpleAudioObject::VoiceSlot {
    struct Gate {
        int32_t state;
        float value;
        float secondValue;
    };

    std::unique_ptr<Voice> voice;
    bool resetPending = false;
    std::optional<Gate> pendingGate;
    std::vector<std::optional<uint32_t>> parameters;  // the words that the voice has seen
};

// Assignment copies the voice.
struct AM_SimpleAudioObject::State {
    VoiceSlot* slot = nullptr;

    State& operator=(const State& other) {
        slot->voice->copy(*other.slot->voice);
        slot->resetPending = other.slot->resetPending;
        slot->pendingGate = other.slot->pendingGate;
        slot->parameters = other.slot->parameters;
        return *this;
    }
};

AM_SimpleAudioObject::AM_SimpleAudioObject(AM_AudioMan* owner, std::string_view name)
    : AM_AudioObject(owner, name) {
    setStateType<State>();
}

AM_SimpleAudioObject::~AM_SimpleAudioObject() = default;

void AM_SimpleAudioObject::initialize() {
    voices_.clear();
    forEachState<State>([this](State& state) {
        auto slot = std::make_unique<VoiceSlot>();
        slot->voice = constructVoice();
        slot->parameters.resize(getNumParameters());
        state.slot = slot.get();
        voices_.push_back(std::move(slot));
    });
}

void AM_SimpleAudioObject::reset() {
    for (const std::unique_ptr<VoiceSlot>& slot : voices_)
        slot->resetPending = true;
}

void AM_SimpleAudioObject::handleGateValues(uint32_t voice, int32_t state, float value,
                                            float secondValue, globalData& globals) {
    if (voice >= getNumInstances())
        return;
    for (uint32_t group = 0; group < getNumStateGroups(); ++group)
        getState<State>(voice, group).slot->pendingGate = {state, value, secondValue};
}

void AM_SimpleAudioObject::process(uint32_t first, uint32_t count, circuitModule& record,
                                   globalData& globals) {
    VoiceSlot& slot = *record.getState<State>().slot;
    prepareVoice(slot, record, globals);
    slot.voice->process(first, count);
}

void AM_SimpleAudioObject::prepareVoice(VoiceSlot& slot, circuitModule& record,
                                        globalData& globals) {
    Voice& voice = *slot.voice;
    voice.record = &record;
    voice.globals = &globals;
    if (std::exchange(slot.resetPending, false))
        voice.reset();
    if (const auto gate = std::exchange(slot.pendingGate, std::nullopt))
        voice.gate(gate->state, gate->value, gate->secondValue);
    for (uint32_t i = 0; i < slot.parameters.size(); ++i) {
        const auto word = std::bit_cast<uint32_t>(record.parameters[i]);
        if (slot.parameters[i] != word) {
            slot.parameters[i] = word;
            voice.parameterChanged(i);
        }
    }
}

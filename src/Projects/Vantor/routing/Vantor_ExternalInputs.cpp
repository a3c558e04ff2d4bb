#include "Projects/Vantor/routing/Vantor_ExternalInputs.h"

#include "AudioModulesFrame/dsp/AM_DSP.h"
#include "AudioModulesFrame/modules/AM_Circuit.h"
#include "ObjectLibrary/MidiModules/signals/KeyLane.h"

#include <algorithm>
#include <utility>

namespace {

using enum ParamKind;

// Of gate and trigger; the pitch has its own first two.
enum Parameter : uint32_t { threshold, hysteresis, cutoff, inputChannel };
enum PitchParameter : uint32_t { noteOffset, inputScale };

constexpr ParamInfo gateParameters[] = {
    {"Trig", "Trigger Value", continuous, -100, 100, 50},
    {"Hist", "Hysteresis", continuous, 0, 100, 20},
    {"Cutoff", "Filter Cutoff", continuous, 0, 128, 20},
    {"InCh", "Ext Gate Channel", integer, 0, 20, 0},
};
constexpr ParamInfo triggerParameters[] = {
    gateParameters[0],
    gateParameters[1],
    gateParameters[2],
    {"InCh", "Ext Trigger Channel", integer, 0, 20, 0},
};
constexpr ParamInfo pitchParameters[] = {
    // At 4 a silent input leaves played notes in tune.
    {"Offset", "Note Offset", continuous, -24, 24, 4},
    {"Scale", "Input Scale", continuous, 10, 200, 10},
    {"Cutoff", "Filter Cutoff", continuous, 0, 128, 20},
    {"InCh", "Ext Pitch Channel", integer, 0, 20, 0},
};
static_assert(std::size(gateParameters) == inputChannel + 1 &&
              std::size(triggerParameters) == inputChannel + 1 &&
              std::size(pitchParameters) == inputChannel + 1);

}  // namespace

struct Vantor_ExternalInput::State {
    OnePoleSmoother filter;
    bool isHigh = false;

    // Returns whether the voltage lies above the threshold, which moves away from it each time that
    // it is crossed.
    bool compare(float voltage, const circuitModule& record) {
        const float distance = 0.5f * 0.01f * record.value(hysteresis);
        const float middle = 0.01f * record.value(threshold);
        isHigh = voltage >= (isHigh ? middle - distance : middle + distance);
        return isHigh;
    }

    // Writes the lane; `convert` makes each value from the filtered voltage.
    template <typename Function>
    void read(uint32_t first, uint32_t count, const circuitModule& record, globalData& globals,
              Function convert) {
        const float* input = globals.channel(record.inputChannel, record.integer(inputChannel)) +
                             first * AM_SIZE_SUBBLOCK;
        float* const output =
            globals.laneOut(static_cast<int32_t>(record.module->getFirstSource())) +
            first * AM_LANES_PER_SUBBLOCK;
        for (uint32_t i = 0; i < count * AM_LANES_PER_SUBBLOCK; ++i) {
            float voltage = 0.0f;
            for (uint32_t k = 0; k < AM_SAMPLES_PER_LANE_VALUE; ++k)
                voltage = onePoleTick(filter, *input++);
            output[i] = convert(voltage);
        }
    }

    void setCutoff(const circuitModule& record, const globalData& globals) {
        filter.setCutoff(getCutoffFrequency(record.value(cutoff)), globals.secondsPerSample);
    }
};

Vantor_ExternalInput::Vantor_ExternalInput(AM_AudioMan* owner, std::string_view name,
                                           std::string_view sourceName,
                                           std::span<const ParamInfo> parameters)
    : AM_AudioObject(owner, name), sourceName_(sourceName) {
    addTypeFlags(AM_TYPE_AudioModulator);
    setParameterTable(parameters);
    setStateType<State>();
    setNumSources(1);
}

void Vantor_ExternalInput::getModSourceName(uint32_t index, ModSourceName& out) {
    AM_AudioObject::getModSourceName(index, out);
    out.setName(sourceName_);
}

void Vantor_ExternalInput::reset() {
    forEachState<State>([](State& state) { state = State(); });
}

// --- Vantor_GateAD

Vantor_GateAD::Vantor_GateAD(AM_AudioMan* owner)
    : Vantor_ExternalInput(owner, "GateAD: Ext Gate ADC", "ExtGate", gateParameters) {}

void Vantor_GateAD::process(uint32_t first, uint32_t count, circuitModule& record,
                            globalData& globals) {
    State& state = record.getState<State>();
    state.setCutoff(record, globals);
    state.read(first, count, record, globals,
               [&](float voltage) { return state.compare(voltage, record) ? 1.0f : 0.0f; });
}

// --- Vantor_TriggerAD

Vantor_TriggerAD::Vantor_TriggerAD(AM_AudioMan* owner)
    : Vantor_ExternalInput(owner, "TrigAD: Ext Trigger ADC", "ExtTrigger", triggerParameters) {}

void Vantor_TriggerAD::process(uint32_t first, uint32_t count, circuitModule& record,
                               globalData& globals) {
    State& state = record.getState<State>();
    state.setCutoff(record, globals);
    state.read(first, count, record, globals, [&](float voltage) {
        const bool wasHigh = state.isHigh;
        return state.compare(voltage, record) && !wasHigh ? 1.0f : 0.0f;
    });
}

// --- Vantor_PitchAD

Vantor_PitchAD::Vantor_PitchAD(AM_AudioMan* owner)
    : Vantor_ExternalInput(owner, "PitchAD: Ext Pitch ADC", "ExtPitch", pitchParameters) {}

void Vantor_PitchAD::process(uint32_t first, uint32_t count, circuitModule& record,
                             globalData& globals) {
    State& state = record.getState<State>();
    state.setCutoff(record, globals);
    // Here a higher cutoff smooths more.
    std::swap(state.filter.a, state.filter.b);
    const float scale = 0.01f * record.value(inputScale);
    const float middle = 60.0f + record.value(noteOffset);
    state.read(first, count, record, globals, [&](float voltage) {
        const float note = middle + 60.0f * std::clamp(scale * voltage, -1.0f, 1.0f);
        return KeyLane::fromNote(note);
    });
}

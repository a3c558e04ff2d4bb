#include "Projects/Vantor/waveforms/Vantor_VCO_Circuit.h"

#include "Projects/Vantor/waveforms/Vantor_VCO_Parameters.h"

#include <cmath>
#include <numbers>

namespace {

OscillatorCircuit makeCircuit(const OscParamBlock& parameters, float rate) {
    constexpr float pi = std::numbers::pi_v<float>;
    OscillatorCircuit circuit;

    const float leakCutoff = 10000.0f + 2000.0f * parameters.bleedCutoff;
    circuit.leakG = std::tan(pi * std::min(leakCutoff / rate, 0.45f));
    const auto getLeak = [&](int32_t isOn) {
        return 0.1f * (isOn ? parameters.bleedOn : parameters.bleedOff);
    };
    circuit.leaks = {.triangle = 4.0f * getLeak(parameters.triangleOn),
                     .saw = 5.0f * getLeak(parameters.sawOn),
                     .pulse = 4.0f * getLeak(parameters.pulseOn)};

    if (parameters.bassGain != 0.0f) {
        const float amplitude = std::pow(10.0f, 0.00175f * parameters.bassGain);
        circuit.shelfPitch = 0.25f * pi * (1.0f + 0.01f * parameters.bassFrequency);
        circuit.shelfScale = 1.0f / std::sqrt(amplitude);
        circuit.shelfDamping = 100.0f / parameters.bassQ;
        circuit.bandMix = circuit.shelfDamping * (amplitude - 1.0f);
        circuit.lowMix = amplitude * amplitude - 1.0f;
    }
    circuit.knee = parameters.opampSlope;
    return circuit;
}

WaveformSwitches getSwitches(const OscParamBlock& parameters) {
    return {static_cast<float>(parameters.triangleOn), static_cast<float>(parameters.sawOn),
            static_cast<float>(parameters.pulseOn)};
}

}  // namespace

OscillatorCircuit OscillatorCircuit::forA(const OscParamBlock& parameters, float rate) {
    OscillatorCircuit circuit = makeCircuit(parameters, rate);
    circuit.levels = (parameters.summer ? summerLevelsA2 : summerLevelsA1)(parameters.parts,
                                                                           getSwitches(parameters));
    circuit.leaks.triangle = 0.0f;  // there is none
    return circuit;
}

OscillatorCircuit OscillatorCircuit::forB(const OscParamBlock& parameters, float rate) {
    OscillatorCircuit circuit = makeCircuit(parameters, rate);
    WaveformLevels& levels = circuit.levels;
    levels = (parameters.summer ? summerLevelsB2 : summerLevelsB1)(parameters.parts,
                                                                   getSwitches(parameters));
    if (parameters.invertedSaw) {
        levels.offset += levels.saw;
        levels.saw = -levels.saw;
    }
    if (parameters.removeDC)
        levels.offset = -0.5f * (levels.triangle + levels.saw + levels.pulse);
    return circuit;
}

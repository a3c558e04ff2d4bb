#include "Projects/Vantor/waveforms/Vantor_Summer.h"

namespace {

constexpr float opampGain = 226.0f;  // of the summers that feed a differential pair

// A resistor with its tolerance, in ohms.
constexpr float resistor(float nominal, float part) {
    return nominal * (1.0f + 0.015f * part);
}

// The resistance of the pulse's way to the summing point, and the same with the load in series.
// Both are multiplied by the sum of the divider in front, 10 ohms and the resistor to ground.
float pulseSource(float isOn, float rPulse, float rGround) {
    return rPulse * (rGround + 10.0f) + 10.0f * isOn * rGround;
}
float pulseSourceAndLoad(float isOn, float rPulse, float rGround, float rLoad) {
    return rPulse * (rGround + 10.0f) + isOn * (rGround * rLoad + 10.0f * (rGround + rLoad));
}

// The network in front of a differential pair: the saw goes to its plus input, the pulse to minus.
struct PairInputs {
    float saw;    // the level
    float pulse;  // the level, times g
    float rMinusGround;
    float g;  // pulseSourceAndLoad
    float h;  // pulseSource
};

PairInputs getPairInputs(const SummerParts& parts, const WaveformSwitches& switches) {
    const float s = switches.saw;
    const float q = switches.pulse;
    const float rSaw = resistor(150e3f, parts.saw);
    const float rPulse = resistor(200e3f, parts.pulse);
    const float rPulseGround = resistor(10e3f, parts.pulseToGround);
    const float rPlusGround = resistor(330.0f, parts.plusToGround);
    const float rMinusGround = resistor(330.0f, parts.minusToGround);

    const float k = s * rPlusGround + rSaw + 10.0f;
    return {.saw = opampGain * 10.0f * s * rPlusGround / k,
            .pulse = -opampGain * 12.0f * q * rPulseGround * rMinusGround,
            .rMinusGround = rMinusGround,
            .g = pulseSourceAndLoad(q, rPulse, rPulseGround, rMinusGround),
            .h = pulseSource(q, rPulse, rPulseGround)};
}

}  // namespace

WaveformLevels summerLevelsA1(const SummerParts& parts, const WaveformSwitches& switches) {
    const float s = switches.saw;
    const float q = switches.pulse;
    const float rSaw = resistor(120e3f, parts.saw);
    const float rPulse1 = resistor(10e3f, parts.pulse);
    const float rPulse2 = resistor(200e3f, parts.secondPulse);
    const float rPulseGround = resistor(20e3f, parts.pulseToGround);

    const float pulseSum = rPulse1 + rPulseGround;
    const float pulseShunt = q * rPulse1 * rPulseGround;
    const float d = (rSaw + rPulse2) * pulseSum + pulseShunt;
    return {.triangle = 0.0f,
            .saw = 10.0f * s * (pulseShunt + rPulse2 * pulseSum) / d,
            .pulse = 19.1f * q * rSaw * rPulseGround / d,
            .offset = -q * rSaw * (15.0f * rPulse1 + 5.0f * rPulseGround) / d};
}

WaveformLevels summerLevelsA2(const SummerParts& parts, const WaveformSwitches& switches) {
    const PairInputs pair = getPairInputs(parts, switches);
    return {.triangle = 0.0f, .saw = pair.saw, .pulse = pair.pulse / pair.g, .offset = 0.0f};
}

WaveformLevels summerLevelsB1(const SummerParts& parts, const WaveformSwitches& switches) {
    const float t = switches.triangle;
    const float s = switches.saw;
    const float q = switches.pulse;
    const float rTriangle = resistor(100e3f, parts.triangle);
    const float rTriangleGround = resistor(560e3f, parts.triangleToGround);
    const float rSaw = resistor(100e3f, parts.saw);
    const float rPulse = resistor(200e3f, parts.pulse);
    const float rPulseGround = resistor(10e3f, parts.pulseToGround);
    const float rPlusGround = resistor(33e3f, parts.plusToGround);
    const float rMinusGround = resistor(100e3f, parts.minusToGround);
    const float rFeedback = resistor(100e3f, parts.feedback);

    const float g = pulseSourceAndLoad(q, rPulse, rPulseGround, rPlusGround);
    const float h = pulseSource(q, rPulse, rPulseGround);
    // What the triangle's switch changes in the gain of the other two
    const float triangleInput = rTriangle + 100.0f;
    const float ratio = (t * rMinusGround * rFeedback * (triangleInput + rTriangleGround) +
                         rTriangleGround * triangleInput * (rMinusGround + rFeedback)) /
                        (rTriangleGround * rMinusGround * triangleInput);
    const float sum = (rSaw + 10.0f) * g + s * rPlusGround * h;
    return {.triangle = -5.0f * t * rFeedback / triangleInput,
            .saw = 10.0f * s * rPlusGround * h / sum * ratio,
            .pulse = 12.0f * q * rPulseGround * rPlusGround * (rSaw + 10.0f) / sum * ratio,
            .offset = 15.0f * t * rFeedback / rTriangleGround};
}

WaveformLevels summerLevelsB2(const SummerParts& parts, const WaveformSwitches& switches) {
    const float t = switches.triangle;
    const float rTriangle = resistor(150e3f, parts.triangle);
    const PairInputs pair = getPairInputs(parts, switches);

    const float m = (rTriangle + 100.0f) * pair.g + t * pair.rMinusGround * pair.h;
    const float triangle = opampGain * 5.0f * t * pair.rMinusGround * pair.h / m;
    return {.triangle = -2.0f * triangle,
            .saw = pair.saw,
            .pulse = pair.pulse * (rTriangle + 100.0f) / m,
            .offset = triangle};
}

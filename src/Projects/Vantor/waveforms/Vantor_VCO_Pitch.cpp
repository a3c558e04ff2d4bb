#include "Projects/Vantor/waveforms/Vantor_VCO_Pitch.h"

#include "AudioModulesFrame/basics/AM_GlobalData.h"

float followPitch(const PitchSource& source, uint32_t numLaneSteps, float sampleRate,
                  float* pitches) {
    // Drifts are so slow that one value for a sub-block will do.
    const OscParamBlock& parameters = source.parameters;
    const float period =
        std::max(parameters.driftTime, 1.0f) * sampleRate / float{AM_SIZE_SUBBLOCK};
    source.drift.setPeriod(static_cast<uint32_t>(period), true);

    const float octave = 12.0f * static_cast<float>(parameters.octave);
    const float slope = (source.tuning - source.lastTuning) / static_cast<float>(numLaneSteps);
    float drifted = 0.0f;
    for (uint32_t i = 0; i < numLaneSteps; ++i) {
        if (i % AM_LANES_PER_SUBBLOCK == 0) {
            source.drift.advance(1);
            drifted = static_cast<float>(source.drift.tick());
        }
        const float key =
            source.keys ? semitonesPerLaneUnit * (1.0f + source.keys[i]) : pitchWithoutKey;
        pitches[i] = key + octave + source.lastTuning + slope * static_cast<float>(i + 1) +
                     0.001f * parameters.drift * drifted;
    }
    return drifted;
}

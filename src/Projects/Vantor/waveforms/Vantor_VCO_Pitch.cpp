#include "Projects/Vantor/waveforms/Vantor_VCO_Pitch.h"

#include "AudioModulesFrame/basics/AM_GlobalData.h"
#include "ObjectLibrary/MidiModules/signals/KeyLane.h"

using AM_math::Float4;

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
    static_assert(AM_LANES_PER_SUBBLOCK == 4);
    for (uint32_t i = 0; i < numLaneSteps; i += AM_LANES_PER_SUBBLOCK) {
        source.drift.advance(1);
        drifted = static_cast<float>(source.drift.tick());
        const Float4 keys = source.keys ? KeyLane::toNote(AM_math::load(source.keys + i))
                                        : Float4{} + pitchWithoutKey;
        const Float4 count = Float4{1, 2, 3, 4} + static_cast<float>(i);
        AM_math::store(pitches + i, keys + octave + source.lastTuning + slope * count +
                                        0.001f * parameters.drift * drifted);
    }
    return drifted;
}

// The half-band filters of AM_Polyphase for processors with AVX2 and FMA.
#include "AudioModulesFrame/dsp/AM_Polyphase_Kernels.h"

namespace AM_PolyphaseAVX2 {

void upsample(std::span<const AM_Polyphase::Upsampled> signals, int n, int factor, bool longFilters,
              AM_Polyphase::Way way) {
    size_t i = 0;
    for (; i + 2 <= signals.size(); i += 2)
        upsampleTogether<2>(&signals[i], n, factor, longFilters, way);
    if (i < signals.size())
        upsampleTogether<1>(&signals[i], n, factor, longFilters, way);
}

void downsample(std::span<const AM_Polyphase::Downsampled> signals, int n, int factor,
                bool longFilters, AM_Polyphase::Way way) {
    size_t i = 0;
    for (; i + 2 <= signals.size(); i += 2)
        downsampleTogether<2>(&signals[i], n, factor, longFilters, way);
    if (i < signals.size())
        downsampleTogether<1>(&signals[i], n, factor, longFilters, way);
}

void doubleInPlace(float* buffer, int frames, HalfbandStage* stage, bool longFilter) {
    doubleFramesInPlace(buffer, frames, stage, longFilter);
}

}  // namespace AM_PolyphaseAVX2

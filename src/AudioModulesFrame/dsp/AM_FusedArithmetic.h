// Lets a loop over four-lane vectors use the fused instructions of the processors that have them.
#pragma once

#include "AudioModulesFrame/dsp/AM_Kernels.h"

// Everything that `loop` calls in the same source becomes part of this function, so nothing else is
// built for AVX2.
template <typename Loop>
[[gnu::target("avx2,fma"), gnu::flatten]] auto runWithAVX2(Loop loop) {
    return loop();
}

// Calls `loop`, which is built twice; the results differ by rounding. Loops that want vectors of
// eight need a source of their own: see AM_Kernels.h.
template <typename Loop>
AM_INLINE auto runFused(Loop loop) {
    return processorHasAVX2() ? runWithAVX2(loop) : loop();
}

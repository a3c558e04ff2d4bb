// How the hot loops are built for two kinds of processor.
//
// A kernel that gains from AVX2 and FMA is written once, in a header that two sources include: the
// plain one and one named *_AVX2.cpp. The caller asks processorHasAVX2() once per call, never per
// sample.
#pragma once

// For every function that such a header, or a header it includes, defines: the function exists only
// within its callers. Otherwise the linker could keep the AVX2 copy for everybody, and a processor
// without AVX2 would end the host.
#define AM_INLINE [[gnu::always_inline]] inline

inline bool processorHasAVX2() {
    static const bool has = __builtin_cpu_supports("avx2") && __builtin_cpu_supports("fma");
    return has;
}

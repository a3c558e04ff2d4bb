// Flushes denormal numbers to zero while a block renders and restores the host's setting after it.
#pragma once

#include <xmmintrin.h>

// Held on the stack by whoever enters the sound engine: the render call and each voice worker.
class ScopedDenormals {
public:
    ScopedDenormals() : saved_(_mm_getcsr()) {
        constexpr unsigned flushToZero = 0x8000;
        constexpr unsigned denormalsAreZero = 0x0040;
        _mm_setcsr(saved_ | flushToZero | denormalsAreZero);
    }
    ~ScopedDenormals() { _mm_setcsr(saved_); }
    ScopedDenormals(const ScopedDenormals&) = delete;
    ScopedDenormals& operator=(const ScopedDenormals&) = delete;

private:
    unsigned saved_;
};

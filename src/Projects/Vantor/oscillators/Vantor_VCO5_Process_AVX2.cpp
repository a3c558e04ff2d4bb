// The polyphonic oscillators for processors with AVX2 and FMA.
#include "Projects/Vantor/oscillators/Vantor_VCO5_Kernel.h"

void VCO5::processAVX2(uint32_t first, uint32_t count, circuitModule* const* records,
                       globalData* const* globals, uint32_t numVoices) {
    processVoices(first, count, records, globals, numVoices);
}

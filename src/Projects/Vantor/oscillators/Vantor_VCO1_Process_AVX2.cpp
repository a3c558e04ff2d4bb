// The monophonic oscillators for processors with AVX2 and FMA.
#include "Projects/Vantor/oscillators/Vantor_VCO1_Kernel.h"

void VCO1::processAVX2(uint32_t first, uint32_t count, circuitModule& record, globalData& globals) {
    render(first, count, record, globals);
}

// The monophonic oscillators for every processor.
#include "Projects/Vantor/oscillators/Vantor_VCO1_Kernel.h"

void VCO1::process(uint32_t first, uint32_t count, circuitModule& record, globalData& globals) {
    render(first, count, record, globals);
}

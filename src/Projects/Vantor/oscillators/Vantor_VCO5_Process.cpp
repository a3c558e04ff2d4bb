// The polyphonic oscillators for every processor.
#include "Projects/Vantor/oscillators/Vantor_VCO5_Kernel.h"

void VCO5::process(uint32_t first, uint32_t count, circuitModule* const* records,
                   globalData* const* globals, uint32_t numVoices) {
    processVoices(first, count, records, globals, numVoices);
}

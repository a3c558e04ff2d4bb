#include "AudioModulesFrame/dsp/AM_SampleDelay.h"

#include "AM_STD/AM_Trace.h"

void reportLongSampleDelay(int length, int mask) {
    AM_STD::trace("ALERT! sampleDelay::set(): inLen (%d) >= mask (%d)", length, mask);
}

#include "AudioModulesFrame/hosts/HostTransport.h"

#include "AudioModulesFrame/basics/AM_GlobalData.h"
#include "AudioModulesFrame/blocks/AM_Transport.h"

#include <cmath>

namespace {

float getQuartersPerBar(const HostTransport& transport) {
    constexpr float usual = 4.0f;
    if (transport.numerator <= 0 || transport.denominator <= 0)
        return usual;
    return 4.0f * static_cast<float>(transport.numerator) /
           static_cast<float>(transport.denominator);
}

}  // namespace

void applyHostTransport(globalData& globals, const HostTransport& transport) {
    const bool hasTempo = std::isfinite(transport.tempo) && transport.tempo > 0.0;
    globals.tempo = hasTempo ? transport.tempo : HostTransport().tempo;
    globals.quartersPerBar = getQuartersPerBar(transport);
    globals.loopActive = transport.isLooping;
    if (transport.isLooping) {
        globals.loopStart = transport.loopStart;
        globals.loopEnd = transport.loopEnd;
    }
    setCurrentQuarter(globals, transport.position, transport.barStart, transport.isPlaying);
}

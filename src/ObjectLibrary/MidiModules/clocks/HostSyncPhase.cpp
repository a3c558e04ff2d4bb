#include "ObjectLibrary/MidiModules/clocks/HostSyncPhase.h"

#include "AudioModulesFrame/modules/AM_Circuit.h"
#include "ObjectLibrary/MidiModules/clocks/SyncRates.h"

#include <cmath>

namespace {

enum Parameter : uint32_t { timeBase };

constexpr ParamInfo parameters[] = {
    {"Base", "Time Base", ParamKind::integer, 0, 23, 13, ParamFlag::automatable, syncRateNames},
};

}  // namespace

AM_HostSyncPhaseGenerator::AM_HostSyncPhaseGenerator(AM_AudioMan* owner)
    : AM_AudioObject(owner, "HOPH: Host Sync Phase") {
    setParameterTable<parameters, timeBase>();
    setNumSources(1);
}

void AM_HostSyncPhaseGenerator::getModSourceName(uint32_t index, ModSourceName& out) {
    AM_AudioObject::getModSourceName(index, out);
    out.flags = ModSourceFlag::listed;
}

void AM_HostSyncPhaseGenerator::process(uint32_t first, uint32_t count, circuitModule& record,
                                        globalData& globals) {
    const double cyclesPerQuarter = syncRates[static_cast<size_t>(record.integer(timeBase))];
    const double increment =
        cyclesPerQuarter * getQuartersPerSample(globals) * AM_SAMPLES_PER_LANE_VALUE;
    const double start = cyclesPerQuarter * globals.currentQuarter;

    float* const lane = globals.laneOut(static_cast<int32_t>(getFirstSource()));
    const uint32_t end = (first + count) * AM_LANES_PER_SUBBLOCK;
    for (uint32_t i = first * AM_LANES_PER_SUBBLOCK; i < end; ++i) {
        // From above 0 to 1: a cycle ends with its full height.
        const double phase = start + i * increment;
        lane[i] = static_cast<float>(phase - std::ceil(phase) + 1.0);
    }
}

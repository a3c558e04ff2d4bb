/*
 * Hands the host's transport to the engine before a block. A report that comes with the block wins
 * over a change kept from within the block before. Without either, an empty report stands in,
 * until the host has once reported within a block; from then on, silence keeps what was applied
 * last.
 */
#include "AM_CLAP/AM_CLAP_Transport.h"

#include "AudioModulesFrame/engine/AM_AudioManager.h"

#include <utility>

namespace {

constexpr double usualTempo = 110.0;  // without a word from the host

double toQuarters(int64_t beats) {
    return static_cast<double>(beats) / Clap::beatFactor;
}

HostTransport toTransport(const Clap::TransportEvent& report) {
    HostTransport transport;
    transport.tempo = report.tempo > 0.0 ? report.tempo : usualTempo;
    transport.numerator = report.numerator;
    transport.denominator = report.denominator;
    transport.isPlaying = (report.flags & Clap::IsPlaying) != 0;
    // Without beats, position, bar start and loop keep their defaults; tempo, metre and playing
    // still count.
    if ((report.flags & Clap::HasBeats) == 0)
        return transport;
    transport.position = toQuarters(report.songBeats);
    transport.barStart = toQuarters(report.barStart);
    transport.isLooping = (report.flags & Clap::IsLooping) != 0;
    transport.loopStart = toQuarters(report.loopStartBeats);
    transport.loopEnd = toQuarters(report.loopEndBeats);
    return transport;
}

}  // namespace

void AM_CLAP_Transport::startBlock(const Clap::TransportEvent* report) {
    // Taken out even if a report wins, so that an old change can't return later.
    const std::optional<HostTransport> change = std::exchange(change_, std::nullopt);
    if (report)
        apply(toTransport(*report));
    else if (change)
        apply(*change);
    else if (!hasToldWithinBlocks_)
        apply(toTransport({}));
}

void AM_CLAP_Transport::changeWithinBlock(const Clap::TransportEvent& report,
                                          uint32_t samplesToBlockEnd) {
    change_ = toTransport(report);
    hasToldWithinBlocks_ = true;
    if (change_->isPlaying) {
        // Moves the position on to the block's end, where the change takes effect: 480 samples at
        // 48000 Hz and tempo 120 add 0.01 * 120 / 60 = 0.02 quarters.
        const double seconds = samplesToBlockEnd * engine_.getGlobalData()->exactSecondsPerSample;
        change_->position += seconds * change_->tempo / 60.0;
    }
}

void AM_CLAP_Transport::apply(const HostTransport& transport) {
    // Only the step from stopped to playing starts the song, not each block that plays.
    const bool wasPlaying = std::exchange(isPlaying_, transport.isPlaying);
    if (transport.isPlaying && !wasPlaying)
        engine_.output().startSong();
    applyHostTransport(*engine_.getGlobalData(), transport);
}

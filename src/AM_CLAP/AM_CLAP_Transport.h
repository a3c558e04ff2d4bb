// The host's transport, as the engine's clock wants to hear of it.
#pragma once

#include "AudioModulesFrame/hosts/HostTransport.h"
#include "PluginABI/clap_abi.h"

#include <cstdint>
#include <optional>

class AM_AudioMan;

// Audio thread.
class AM_CLAP_Transport {
public:
    explicit AM_CLAP_Transport(AM_AudioMan& engine) : engine_(engine) {}

    // Before a block is rendered; null when the host says nothing.
    void startBlock(const Clap::TransportEvent* report);

    // The engine takes reports between blocks only: what a host says within one counts from the
    // next on, unless that block brings a report of its own.
    void changeWithinBlock(const Clap::TransportEvent& report, uint32_t samplesToBlockEnd);

private:
    void apply(const HostTransport& transport);

    AM_AudioMan& engine_;
    std::optional<HostTransport> change_;
    bool hasToldWithinBlocks_ = false;
    bool isPlaying_ = false;
};

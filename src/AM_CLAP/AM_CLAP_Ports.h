// The audio and note ports of an edition, and the channel counts that a host may choose for them.
#pragma once

#include "PluginABI/clap_abi.h"

#include <cstdint>

struct PluginDefinition;

// Main thread, while the plug-in is inactive; the audio thread reads the channel count.
class AM_CLAP_Ports {
public:
    // Begins with stereo ports, where the edition has them.
    explicit AM_CLAP_Ports(const PluginDefinition& definition);

    // Of the main input, the main output and the side chain.
    uint32_t getNumChannels() const { return numChannels_; }

    // Audio ports
    uint32_t countAudioPorts(bool isInput) const;
    bool getAudioPort(uint32_t index, bool isInput, Clap::AudioPortInfo* info) const;
    bool canActivateWhileProcessing() const { return false; }
    bool setActive(bool, uint32_t, bool, uint32_t) { return false; }

    // Their configurations: one for each number of channels, whose id is that number less 1.
    uint32_t countConfigurations() const;
    bool getConfiguration(uint32_t index, Clap::PortsConfiguration* configuration) const;
    bool selectConfiguration(uint32_t id);
    bool canApply(const Clap::PortConfigurationRequest* requests, uint32_t count) const;
    bool apply(const Clap::PortConfigurationRequest* requests, uint32_t count);

    // Note ports
    uint32_t countNotePorts(bool isInput) const { return isInput ? 1 : 0; }
    bool getNotePort(uint32_t index, bool isInput, Clap::NotePortInfo* info) const;

private:
    bool canServe(const Clap::PortConfigurationRequest& request) const;

    const PluginDefinition& definition_;
    uint32_t numChannels_ = 1;
};

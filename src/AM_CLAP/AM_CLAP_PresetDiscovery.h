// Lets hosts list the presets without an instance: one provider for each edition.
#pragma once

#include "PluginABI/clap_abi.h"

#include <string>

struct PluginDefinition;

// Names an edition's provider. Lives from the entry's init to its deinit.
class AM_CLAP_PresetDiscovery {
public:
    explicit AM_CLAP_PresetDiscovery(const PluginDefinition& definition);
    AM_CLAP_PresetDiscovery(const AM_CLAP_PresetDiscovery&) = delete;
    AM_CLAP_PresetDiscovery& operator=(const AM_CLAP_PresetDiscovery&) = delete;

    const Clap::PresetProviderDescriptor& descriptor() const { return descriptor_; }
    // The host destroys it through the record.
    const Clap::PresetProvider* createProvider(const Clap::PresetIndexer& indexer) const;

private:
    const PluginDefinition& definition_;
    const std::string id_;  // the plug-in's too
    const Clap::PresetProviderDescriptor descriptor_;
};

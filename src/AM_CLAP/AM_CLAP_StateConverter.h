// Lets a host put the CLAP plug-in in the place of an edition in another plug-in format.
#pragma once

#include "PluginABI/clap_abi.h"

#include <string>

struct PluginDefinition;

// All formats store the same state and number their parameters alike, so everything passes through
// as it is. Lives from the entry's init to its deinit; hosts share it.
class AM_CLAP_StateConverter {
public:
    enum class Source { vst2, vst3 };

    AM_CLAP_StateConverter(const PluginDefinition& definition, Source source);
    AM_CLAP_StateConverter(const AM_CLAP_StateConverter&) = delete;
    AM_CLAP_StateConverter& operator=(const AM_CLAP_StateConverter&) = delete;

    const Clap::StateConverterDescriptor& descriptor() const { return descriptor_; }
    Clap::StateConverter& record() { return record_; }

private:
    const std::string sourceId_;
    const std::string destinationId_;
    const std::string id_;
    const std::string name_;
    const Clap::StateConverterDescriptor descriptor_;
    Clap::StateConverter record_;
};

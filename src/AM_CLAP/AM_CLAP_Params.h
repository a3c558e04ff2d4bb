// The published parameters as CLAP hosts list, show and read them.
#pragma once

#include "AudioModulesFrame/hosts/HostParameters.h"
#include "PluginABI/clap_abi.h"

#include <cstdint>

class AM_AudioMan;

// Main thread. A parameter's id is its published index.
class AM_CLAP_Params {
public:
    explicit AM_CLAP_Params(const AM_AudioMan& engine) : engine_(engine), texts_(engine) {}

    // Once, after the engine's `engage`.
    void readPreferences() { texts_.readPreferences(); }

    uint32_t count() const;
    bool getInfo(uint32_t index, Clap::ParameterInfo* info) const;
    bool getValue(uint32_t id, double* value) const;
    bool valueToText(uint32_t id, double value, char* text, uint32_t size) const;
    bool textToValue(uint32_t id, const char* text, double* value) const;

private:
    // Null for an id that no parameter has.
    const ParamInfo* find(uint32_t id) const;

    const AM_AudioMan& engine_;
    HostParameters texts_;
};

// The list of parameters that a VST 3 host sees, with their names and texts.
#pragma once

#include "AudioModulesFrame/hosts/HostParameters.h"

#include <cstdint>
#include <optional>
#include <pluginterfaces/vst/ivsteditcontroller.h>
#include <string>

class AM_AudioMan;

// Published parameters come first, then the MIDI controllers, then the program. Any thread.
class AM_VST3_Parameters {
public:
    // After the engine's `engage`. Some hosts do without the program.
    AM_VST3_Parameters(const AM_AudioMan& engine, bool hasProgram);

    int32_t getCount() const;
    // False, or nothing, for an index or id that no parameter has.
    bool getInfo(int32_t index, Steinberg::Vst::ParameterInfo& info) const;
    std::optional<std::string> getText(uint32_t id, double normalized) const;
    // What a user has typed, as a value from 0 to 1.
    std::optional<double> parseText(uint32_t id, const std::string& text) const;

    double toPlain(uint32_t id, double normalized) const;
    double toNormalized(uint32_t id, double plain) const;

    const HostParameters& getNames() const { return names_; }

private:
    AM_ValueToString::ValueString getValueText(const ParamInfo& parameter, float value) const;
    void describe(const ParamInfo& parameter, Steinberg::Vst::ParameterInfo& info) const;

    const AM_AudioMan& engine_;
    HostParameters names_;
    const bool hasProgram_;
};

// What hosts are told about an instance's parameters, the same in every plug-in format.
#pragma once

#include "AudioModulesFrame/basics/AM_Types.h"
#include "AudioModulesFrame/values/AM_ValueToString.h"

#include <string>

class AM_AudioMan;

// Reading values and texts is possible on any thread.
class HostParameters {
public:
    explicit HostParameters(const AM_AudioMan& engine) : engine_(engine) {}

    // Once, after the engine's `engage`: how the user wants to see names.
    void readPreferences();

    std::string getModuleName(int moduleId) const;
    std::string getName(const ParamInfo& info) const;
    // Of the text's three parts hosts may want the value and its unit apart.
    AM_ValueToString::ValueString getValueText(const ParamInfo& info, float value,
                                               AM_ValueToString::Flags flags = 0) const;

    // By the number that a host has given: it counts the published parameters, and from
    // `firstInternal` on the whole table. Null for a number that no parameter has.
    static const ParamInfo* find(const AM_AudioMan& engine, uint32_t number);
    static const ParamInfo* find(const AM_AudioMan& engine, uint32_t number,
                                 uint32_t firstInternal);

    // The parameter that stands for the host's own bypass switch.
    static bool isBypass(const ParamInfo& info);

    // Between the parameter's range and 0 to 1.
    static double toNormalized(const ParamInfo& info, double value);
    static double fromNormalized(const ParamInfo& info, double normalized);

private:
    const AM_AudioMan& engine_;
    bool prefixesNames_ = false;
    bool usesShortModuleNames_ = false;
};

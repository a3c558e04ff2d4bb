// The parameters as an AAX host sees them: the master bypass, then the engine's published ones.
#pragma once

#include "AudioModulesFrame/basics/AM_ChangeMap.h"
#include "AudioModulesFrame/hosts/HostParameters.h"
#include "PluginABI/aax_abi.h"

#include <atomic>
#include <deque>
#include <optional>
#include <string>

// Values go from 0 to 1, evenly over a parameter's range. Any thread, unless another is named.
class AM_AAX_ParameterManager {
public:
    struct Parameter {
        AAX_SParameterInfo description;
        const ParamInfo* info;      // null for the master bypass
        std::atomic<double> value;  // as the host knows it
    };

    // Of an engaged engine, whose present values become the defaults.
    AM_AAX_ParameterManager(AM_AudioMan& engine, AAX_IController& controller);

    int32_t getCount() const { return static_cast<int32_t>(parameters_.size()); }
    const Parameter& get(int32_t index) const { return parameters_[index]; }
    // Null for an unknown id.
    Parameter* find(AAX_CParamID id);
    bool isBypassed() const;

    // False when the host has only repeated what it was told.
    bool update(Parameter& parameter, double value);
    double getValueInEngine(const Parameter& parameter) const;
    std::string getText(const Parameter& parameter, double value) const;
    std::optional<double> parseText(const Parameter& parameter, std::string_view text) const;

    // The engine has changed one parameter, or many.
    void changedByEngine(AM_ParamIndex index);
    void allChangedByEngine();
    // Not on the audio thread, and without a lock: tells the host of those. False when it had
    // them all already.
    bool postChanges();

private:
    void add(const ParamInfo& info);

    AM_AudioMan& engine_;
    AAX_IController& controller_;
    const HostParameters texts_;
    std::deque<Parameter> parameters_;
    std::vector<Parameter*> byPublishedIndex_;  // null for meters
    AM_ChangeMap changed_;                      // by published index
};

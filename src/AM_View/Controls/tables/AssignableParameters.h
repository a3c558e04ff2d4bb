// The parameters that a MIDI controller may move, by module, as the table's menu offers them.
#pragma once

#include <string>
#include <string_view>
#include <vector>

class AM_IParameterProvider;
struct ParamInfo;

class AssignableParameters {
public:
    // Modules of the engine that are shown under the same name count as one.
    struct Module {
        std::string_view name;
        std::vector<const ParamInfo*> parameters;  // by their names
    };

    // The provider outlives the list.
    explicit AssignableParameters(const AM_IParameterProvider& provider);

    // In the order of compareModuleNames.
    const std::vector<Module>& getModules() const { return modules_; }
    bool hasSingleModule() const { return modules_.size() == 1; }
    // "Filter:Cutoff", without the module where there is no other; "-" for no parameter.
    std::string describe(int index) const;

private:
    const AM_IParameterProvider& provider_;
    std::vector<Module> modules_;
};

// By their bytes, and a number at the end by its value: "Osc2" comes before "Osc10".
bool compareModuleNames(std::string_view first, std::string_view second);

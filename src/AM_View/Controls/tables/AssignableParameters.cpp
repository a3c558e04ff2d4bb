/*
 * Collects the learnable parameters from the provider once, in the constructor, and groups them
 * under the display names of their modules. Both levels are sorted only after everything is
 * collected. The list keeps views and pointers into the provider's data and copies no names.
 * describe() starts from an index and asks the provider again, so it also labels parameters that
 * the list left out.
 */
#include "AM_View/Controls/tables/AssignableParameters.h"

#include "AM_View/core/AM_Learnable.h"
#include "AudioModulesFrame/values/AM_IParameterProvider.h"

#include <algorithm>
#include <tuple>

bool compareModuleNames(std::string_view first, std::string_view second) {
    // Compares the name without its trailing digits, then the length, then the whole name: "Osc2"
    // and "Osc10" share "Osc", and 4 characters come before 5. For a name of digits alone, npos +
    // 1 wraps to 0 and the first part is empty.
    const auto order = [](std::string_view name) {
        return std::tuple(name.substr(0, name.find_last_not_of("0123456789") + 1), name.size(),
                          name);
    };
    return order(first) < order(second);
}

AssignableParameters::AssignableParameters(const AM_IParameterProvider& provider)
    : provider_(provider) {
    for (int index = 0; index < provider.getNumParameters(); ++index) {
        const ParamInfo* parameter = provider.getParamInfo(AM_ParamIndex(index));
        const ModuleInfo* owner = provider.getModuleInfo(parameter->moduleID);
        if (!isLearnable(parameter) || !owner || owner->longName[0] == '\0')
            continue;
        const std::string_view name = owner->getDisplayName();
        auto module = std::ranges::find(modules_, name, &Module::name);
        if (module == modules_.end())
            module = modules_.insert(module, {name, {}});
        module->parameters.push_back(parameter);
    }
    std::ranges::stable_sort(modules_, compareModuleNames, &Module::name);
    for (Module& module : modules_) {
        std::ranges::stable_sort(module.parameters, {}, [](const ParamInfo* parameter) {
            return std::string_view(parameter->getDisplayName());
        });
    }
}

std::string AssignableParameters::describe(int index) const {
    if (index < 0 || index >= provider_.getNumParameters())
        return "-";
    const ParamInfo& parameter = *provider_.getParamInfo(AM_ParamIndex(index));
    const ModuleInfo* module = provider_.getModuleInfo(parameter.moduleID);
    // The single name is compared too, because the parameter may belong to a module that isn't in
    // the list; its label then keeps the module.
    if (!module || (hasSingleModule() && modules_.front().name == module->getDisplayName()))
        return parameter.getDisplayName();
    return std::string(module->getDisplayName()) + ":" + parameter.getDisplayName();
}

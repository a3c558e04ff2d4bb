#include "AM_View/interface/AM_ParameterNames.h"

#include "AudioModulesFrame/basics/AM_Types.h"
#include "AudioModulesFrame/values/AM_IParameterProvider.h"

#include <vector>

namespace {

std::vector<std::string_view> splitNameList(const AM_NameList& list) {
    std::vector<std::string_view> names;
    for (size_t place = 0; place < sizeof list && list[place] != '\0';)
        place += names.emplace_back(list + place).size() + 1;
    return names;
}

}  // namespace

AM_ParameterNames::AM_ParameterNames(const AM_IParameterProvider& provider) {
    for (int id = 0; id < provider.getNumModules(); ++id) {
        for (const std::string_view name : splitNameList(provider.getModuleInfo(id)->shortName))
            modules_.emplace(name, id);
    }
    for (int index = 0; index < provider.getNumInternalParameters(); ++index) {
        const ParamInfo* const info = provider.getParamInfo(AM_ParamIndex(index));
        for (const std::string_view name : splitNameList(info->shortName))
            parameters_.emplace(std::pair(info->moduleID, name), info);
    }
}

const ParamInfo* AM_ParameterNames::find(std::string_view module,
                                         std::string_view parameter) const {
    const auto owner = modules_.find(module);
    if (owner == modules_.end())
        return nullptr;
    const auto found = parameters_.find({owner->second, parameter});
    return found == parameters_.end() ? nullptr : found->second;
}

// Reads and writes parameters by path, without a script.
#include "AM_STD/AM_Text.h"
#include "AM_STD/AM_Trace.h"
#include "AudioModulesFrame/engine/AM_AudioManager.h"
#include "AudioModulesFrame/engine/AM_ModuleTable.h"
#include "AudioModulesFrame/parameters/AM_PScript_Objects.h"
#include "AudioModulesFrame/parameters/AM_ParaMan.h"

#include <algorithm>
#include <cmath>
#include <span>

namespace {

// "Parameter12" is entry 12 of the table, whatever module it belongs to; -1 for another name.
int32_t parseParameterNumber(std::string_view name) {
    constexpr std::string_view byNumber = "Parameter";
    int32_t number = -1;
    if (name.starts_with(byNumber))
        AM_STD::SScanf(name.substr(byNumber.size()), "%d", &number);
    return number;
}

// Entry 0 can't be reached, by name or by number. To ask for its number is an error.
bool asksForFirstEntry(const std::vector<std::string>& names) {
    return names.size() > 1 && parseParameterNumber(names[1]) == 0;
}

}  // namespace

const ParamInfo* ParamKeyWords::findParameter(int32_t module, std::string_view name) {
    int32_t index = parseParameterNumber(name);
    if (index < 0)
        index = parameters_.getParaMan().findParameterByLongName(module, name);
    return index > 0 ? parameters_.getInfo(static_cast<size_t>(index)) : nullptr;
}

bool ParamKeyWords::readObject(std::string_view path, float& value) {
    const std::vector<std::string> names = splitObjectPath(path);
    const int32_t module = parameters_.getParaMan().findModuleIndex(names[0]);
    if (module >= 0 && asksForFirstEntry(names))
        return false;
    if (module >= 0 && names.size() > 1 && readModule(module, names, value))
        return true;
    if (names[0] != "Modulator") {
        value = 1.0f;
        return true;
    }

    const std::span<const ModSourceName> sources = parameters_.getParaMan().getSources();
    const std::string_view name = names.size() > 1 ? names[1] : std::string_view();
    if (name == "count") {
        value = static_cast<float>(sources.size());
        return true;
    }
    const auto found = std::ranges::find_if(
        sources, [=](const ModSourceName& source) { return name == source.name; });
    if (names.size() != 2 || found == sources.end()) {
        AM_STD::trace("ERROR: No Modulator with that name: %s\n", name);
        return false;
    }
    value = static_cast<float>(found - sources.begin());
    return true;
}

bool ParamKeyWords::readModule(int32_t module, const std::vector<std::string>& names,
                               float& value) {
    if (names[1] == "id") {
        value = static_cast<float>(module);
        return true;
    }
    if (names[1] == "NumParameters") {
        const AM_ModuleTable& modules = parameters_.getParaMan().getOwner()->modules();
        value = static_cast<float>(modules.getModuleByIndex(module)->getNumParameters());
        return true;
    }
    const ParamInfo* const info = findParameter(module, names[1]);
    if (!info) {
        AM_STD::trace("Couldn't find ParameterID\n");
        return false;
    }
    const bool hasNumber = info->kind != ParamKind::complex && info->kind != ParamKind::meter;
    if (names.size() == 2) {
        value = hasNumber ? parameters_.read(*info, ParamPropertyCode::value) : 0.0f;
        return true;
    }
    if (names[2] == "isModSource") {
        value = info->hasFlag(ParamFlag::sourceSelector) &&
                        !info->hasFlag(ParamFlag::defaultRestrictedSource)
                    ? 1.0f
                    : 0.0f;
        return info->kind != ParamKind::complex;
    }
    using Code = ParamPropertyCode;
    const Code code = getPropertyCode(names[2]);
    const bool isRange = code == Code::min || code == Code::max;
    if (code != Code::id && code != Code::type && !(isRange && info->kind != ParamKind::complex))
        return false;
    value = parameters_.read(*info, code);
    return true;
}

bool ParamKeyWords::writeObject(std::string_view path, float value) {
    const std::vector<std::string> names = splitObjectPath(path);
    const int32_t module = parameters_.getParaMan().findModuleIndex(names[0]);
    if (module < 0)
        return true;
    if (asksForFirstEntry(names))
        return false;
    const std::string name = names.size() > 1 ? names[1] : "";
    const ParamInfo* const info = findParameter(module, name);
    if (!info) {
        AM_STD::trace("ERROR: Can't find writable Parameter %s in Module %s\n", name, names[0]);
        return true;
    }
    if (names.size() > 2) {
        AM_STD::trace("ERROR: Can't write to %s.%s.%s\n", names[0], name, names[2]);
        return true;
    }
    if (info->kind == ParamKind::complex || info->kind == ParamKind::meter) {
        AM_STD::trace("ERROR: Can't write numerical value to  %s.%s\n", names[0], name);
        return false;
    }
    parameters_.write(*info, info->kind == ParamKind::integer ? std::trunc(value) : value);
    return true;
}

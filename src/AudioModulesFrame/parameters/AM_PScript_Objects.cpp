#include "AudioModulesFrame/parameters/AM_PScript_Objects.h"

#include "AM_STD/AM_Trace.h"
#include "AudioModulesFrame/engine/AM_AudioManager.h"
#include "AudioModulesFrame/engine/AM_EngineParameters.h"
#include "AudioModulesFrame/engine/AM_ModuleTable.h"
#include "AudioModulesFrame/parameters/AM_ParaMan.h"

#include <typeinfo>
#include <utility>

namespace {

// "Step@" with 12 is "Step12".
std::string fillNumber(const std::string& name, int32_t number) {
    return name.ends_with('@') ? name.substr(0, name.size() - 1) + std::to_string(number) : name;
}

// What the first name of a path stands for.
struct ModuleFamily {
    std::vector<AM_AudioObject*> modules;
    bool hasAll = false;  // all of the instance: they count from 0

    // Else they count from 1, and 0 is the first too.
    AM_AudioObject* find(size_t index) const {
        if (!hasAll && index > 0)
            --index;
        return index < modules.size() ? modules[index] : nullptr;
    }
};

ModuleFamily findModules(AM_ParaMan& paraMan, const std::string& name) {
    constexpr int32_t maxFamily = 8;
    const AM_AudioMan& owner = *paraMan.getOwner();
    ModuleFamily family;
    if (name == "Module@") {
        family.hasAll = true;
        for (int i = 0; i < owner.modules().getNumModules(); ++i)
            family.modules.push_back(owner.modules().getModuleByIndex(i));
        return family;
    }
    const int32_t most = name.ends_with('@') ? maxFamily : 1;
    for (int32_t number = 1; number <= most; ++number) {
        AM_AudioObject* const module =
            owner.modules().getModuleByIndex(paraMan.findModuleIndex(fillNumber(name, number)));
        // A number too many may find a module again whose name it only resembles.
        if (!module || std::ranges::find(family.modules, module) != family.modules.end())
            break;
        family.modules.push_back(module);
    }
    return family;
}

// ---- Properties -----------------------------------------------------------------------------

// The counts of an instance never change.
class AM_GlobalProperty : public AMM_ObjectProperty {
public:
    explicit AM_GlobalProperty(int count) : count_(static_cast<float>(count)) { isInteger = true; }
    float getFloat() override { return count_; }

private:
    float count_;
};

class AM_AnyModuleProperty : public AMM_ObjectProperty {
public:
    enum class Code { none, active, id, numParameters };

    static Code getCode(std::string_view name) {
        return name == "active"          ? Code::active
               : name == "id"            ? Code::id
               : name == "numParameters" ? Code::numParameters
                                         : Code::none;
    }

    AM_AnyModuleProperty(ModuleFamily family, Code code) : family_(std::move(family)), code_(code) {
        isInteger = true;
    }

    float getFloat() override {
        AM_AudioObject* const module = family_.find(indices[0]);
        if (!module) {
            AM_STD::trace("NO MODULE FOUND! %d\n", indices[0]);
            return 0.0f;
        }
        if (code_ == Code::active)
            return module->isActiveSelf() ? 1.0f : 0.0f;
        return static_cast<float>(code_ == Code::id ? module->getModuleID()
                                                    : module->getNumParameters());
    }

private:
    ModuleFamily family_;
    Code code_;
};

// What a path to a parameter gives, whichever way the parameter is found.
class ParameterProperty : public AMM_ObjectProperty {
public:
    ParameterProperty(ScriptParameters& parameters, ParamPropertyCode code)
        : parameters_(parameters), code_(code) {
        using enum ParamPropertyCode;
        isInteger = code == type || code == id || code == moduleID || code == modSource;
    }

    float getFloat() override {
        const ParamInfo* const info = resolve();
        return info ? parameters_.read(*info, code_) : 0.0f;
    }
    void setFloat(float value) override {
        const ParamInfo* const info = resolve();
        if (info && code_ == ParamPropertyCode::value)
            parameters_.write(*info, value, access_);
    }

protected:
    // Null for an index out of range.
    virtual const ParamInfo* resolve() const = 0;

    ScriptParameters& parameters_;
    ScriptAccess access_ = ScriptAccess::byName;

private:
    ParamPropertyCode code_;
};

// The parameter at an index within a module, or in the whole table. Within its module, a script
// reaches also what only presets hold, such as the settings of the tape machine's service panel.
class AM_AnyParamProperty : public ParameterProperty {
public:
    AM_AnyParamProperty(ScriptParameters& parameters, ParamPropertyCode code,
                        std::optional<ModuleFamily> family)
        : ParameterProperty(parameters, code), family_(std::move(family)) {
        if (family_)
            access_ = ScriptAccess::byPlace;
    }

private:
    const ParamInfo* resolve() const override {
        const uint32_t parameter = indices[1];
        if (!family_)
            return parameters_.getInfo(parameter);
        const AM_AudioObject* const module = family_->find(indices[0]);
        if (!module || parameter >= module->getNumParameters())
            return nullptr;
        return parameters_.getInfo(module->getFirstParameterIndex() + parameter);
    }

    std::optional<ModuleFamily> family_;
};

// How many parameters a number within the name leads to.
struct ParameterArray {
    uint32_t count = 1;
    uint32_t stride = 0;  // in table entries
};

// A named parameter, or the parameters that differ in the numbers within their names. The indices
// pick module, parameter and sub-parameter, counted from 1; 0 is the first too.
class AM_ParamProperty : public ParameterProperty {
public:
    AM_ParamProperty(ScriptParameters& parameters, ParamPropertyCode code,
                     std::vector<int32_t> first, ParameterArray array, ParameterArray subArray)
        : ParameterProperty(parameters, code), first_(std::move(first)), arrays_{array, subArray} {
        isInteger |= parameters_.getInfo(static_cast<size_t>(first_[0]))->isStoredAsInteger();
    }

private:
    const ParamInfo* resolve() const override {
        const uint32_t module = getOffset(0);
        if (module >= first_.size() || first_[module] < 0)
            return nullptr;
        auto index = static_cast<uint32_t>(first_[module]);
        for (size_t i = 0; i < arrays_.size(); ++i) {
            const uint32_t offset = getOffset(i + 1);
            if (offset >= arrays_[i].count)
                return nullptr;
            index += offset * arrays_[i].stride;
        }
        return parameters_.getInfo(index);
    }
    uint32_t getOffset(size_t component) const {
        return indices[component] > 0 ? indices[component] - 1u : 0;
    }

    std::vector<int32_t> first_;  // table index of the first parameter in each module, or -1
    std::array<ParameterArray, 2> arrays_;
};

// Measures the parameters "<before>1<after>", "<before>2<after>", ... Only equal distances count,
// because a number too many may find a parameter whose name it only resembles.
ParameterArray measureArray(AM_ParaMan& paraMan, int32_t module, const std::string& before,
                            const std::string& after) {
    constexpr int32_t maxCount = 255;
    const auto find = [&](int32_t number) {
        return paraMan.findParameterByLongName(module, before + std::to_string(number) + after);
    };
    const int32_t first = find(1);
    const int32_t stride = find(2) - first;
    if (first < 0 || stride <= 0)
        return {};
    int32_t count = 2;
    while (count < maxCount && find(count + 1) == first + count * stride)
        ++count;
    return {static_cast<uint32_t>(count), static_cast<uint32_t>(stride)};
}

// The long name is `name` and `subName` together; either may end in '@'.
std::unique_ptr<AM_ParamProperty> findNamedParameter(ScriptParameters& parameters,
                                                     ParamPropertyCode code,
                                                     const ModuleFamily& family,
                                                     const std::string& name,
                                                     const std::string& subName) {
    AM_ParaMan& paraMan = parameters.getParaMan();
    const std::string firstName = fillNumber(name, 1) + fillNumber(subName, 1);
    std::vector<int32_t> first;
    for (const AM_AudioObject* module : family.modules) {
        const auto number = static_cast<int32_t>(module->getModuleID());
        first.push_back(paraMan.findParameterByLongName(number, firstName));
    }
    if (first[0] < 0)
        return nullptr;

    const auto module = static_cast<int32_t>(family.modules[0]->getModuleID());
    ParameterArray array;
    ParameterArray subArray;
    if (name.ends_with('@')) {
        const std::string before = name.substr(0, name.size() - 1);
        array = measureArray(paraMan, module, before, fillNumber(subName, 1));
    }
    if (subName.ends_with('@')) {
        const std::string before = fillNumber(name, 1) + subName.substr(0, subName.size() - 1);
        subArray = measureArray(paraMan, module, before, "");
    }
    AM_STD::trace("found %d x %s, striding %d [%d x %d], in %d modules\n", array.count, firstName,
                  array.stride, subArray.count, subArray.stride, first.size());
    return std::make_unique<AM_ParamProperty>(parameters, code, std::move(first), array, subArray);
}

}  // namespace

std::vector<std::string> ParamKeyWords::splitObjectPath(std::string_view path) {
    std::vector<std::string> names(1);
    for (const char character : path) {
        if (character != '.') {
            if (names.back().size() < maxScriptNameLength)
                names.back() += character;
        } else if (names.size() < AMM_ObjectAccessor::maxIndices) {
            names.emplace_back();
        } else {
            AM_STD::trace("Eeeek, more than 7 dots in an Object. That doesn't work here/n");
            names.back().clear();
        }
    }
    return names;
}

AMM_ObjectProperty* ParamKeyWords::findObject(std::string_view path) {
    AM_ParaMan& paraMan = parameters_.getParaMan();
    const std::vector<std::string> names = splitObjectPath(path);
    if (names.size() < 2)
        return nullptr;

    // Behind a parameter's one or two names, a property may follow.
    size_t numNames = names.size() - 1;
    ParamPropertyCode code = numNames > 1 ? getPropertyCode(names.back()) : ParamPropertyCode::none;
    if (code == ParamPropertyCode::none)
        code = ParamPropertyCode::value;
    else
        --numNames;
    const bool isAnyParameter = names[1] == "Parameter@" && numNames == 1;

    if (names[0] == "Global") {
        const AM_AudioMan& owner = *paraMan.getOwner();
        if (names[1] == "numModules")
            return addAccessor(
                std::make_unique<AM_GlobalProperty>(owner.modules().getNumModules()));
        if (names[1] == "numParameters")
            return addAccessor(
                std::make_unique<AM_GlobalProperty>(owner.parameters().getNumInternalParameters()));
        if (isAnyParameter)
            return addAccessor(
                std::make_unique<AM_AnyParamProperty>(parameters_, code, std::nullopt));
    }

    ModuleFamily family = findModules(paraMan, names[0]);
    if (family.modules.empty())
        return nullptr;
    const AM_AnyModuleProperty::Code moduleCode = AM_AnyModuleProperty::getCode(names[1]);
    if (names.size() == 2 && moduleCode != AM_AnyModuleProperty::Code::none)
        return addAccessor(std::make_unique<AM_AnyModuleProperty>(std::move(family), moduleCode));
    if (isAnyParameter)
        return addAccessor(
            std::make_unique<AM_AnyParamProperty>(parameters_, code, std::move(family)));
    if (family.hasAll || names[1] == "Parameter@") {
        AM_STD::trace("Cannot directly access parameters of Module[] or Parameter[]/n");
        return nullptr;
    }
    if (numNames > 2)
        return nullptr;
    auto property = findNamedParameter(parameters_, code, family, names[1],
                                       numNames == 2 ? " " + names[2] : "");
    return property ? addAccessor(std::move(property)) : nullptr;
}

AMM_ObjectMethod* ParamKeyWords::findObjectFunction(std::string_view path) {
    const std::vector<std::string> names = splitObjectPath(path);
    ModuleFamily family = findModules(parameters_.getParaMan(), names[0]);
    if (names.size() < 2 || family.modules.empty() || family.hasAll)
        return nullptr;
    const std::vector<std::string_view> methodPath(names.begin() + 1, names.end());
    std::unique_ptr<AM_AudioObjectMethod> method = family.modules[0]->getMethod(methodPath);
    if (!method)
        return nullptr;
    // A method knows only the class that gave it.
    const AM_AudioObject& first = *family.modules[0];
    const std::type_info& type = typeid(first);
    std::erase_if(family.modules, [&](AM_AudioObject* each) { return typeid(*each) != type; });
    method->modules = std::move(family.modules);
    return addAccessor(std::move(method));
}

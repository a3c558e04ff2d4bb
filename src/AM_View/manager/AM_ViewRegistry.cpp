#include "AM_View/manager/AM_ViewRegistry.h"

#include "AM_STD/AM_Trace.h"
#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AudioModulesFrame/values/AM_ValueToString.h"

namespace {

// What skins may name, for all editors of the process. Guarded by the lock of AM_EditorScope.
struct AM_View_ControlsRegistrar {
    static AM_View_ControlsRegistrar& getInstance() {
        static AM_View_ControlsRegistrar registrar;
        return registrar;
    }

    std::vector<AM_ControlTableRow> controlTypes;
    std::vector<const AM_ValueToString::Converter*> converters;
};

void warnOfSecondRegistration(const char* what) {
    AM_STD::trace(
        "warning: %s already registered (call will be ignored. This might be ok, if multiple ui "
        "instances are initialized)",
        what);
}

}  // namespace

void AM_ViewRegistry::forgetTypes() {
    AM_View_ControlsRegistrar::getInstance() = {};
}

void AM_ViewRegistry::registerControlType(const AM_ControlType& type, AM_ControlCategory category) {
    if (findControlType(type.name))
        warnOfSecondRegistration("control type");
    else
        AM_View_ControlsRegistrar::getInstance().controlTypes.push_back({&type, category});
}

std::vector<AM_ControlTableRow> AM_ViewRegistry::getControlTypeList() {
    return AM_View_ControlsRegistrar::getInstance().controlTypes;
}

const AM_ControlType* AM_ViewRegistry::findControlType(std::string_view typeName) {
    for (const AM_ControlTableRow& row : AM_View_ControlsRegistrar::getInstance().controlTypes) {
        if (row.type->name == typeName)
            return row.type;
    }
    return nullptr;
}

std::unique_ptr<AM_ViewControl> AM_ViewRegistry::createControlOfType(
    std::string_view typeName, std::optional<AM_Rect> bounds) {
    const AM_ControlType* type = findControlType(typeName);
    if (!type) {
        AM_STD::trace("WARNING:  NO SUCH CONTROL TYPE INFO KNOWN: %s", typeName);
        return nullptr;
    }
    return type->create(viewMan_,
                        bounds.value_or(AM_Rect{0, 0, type->defaultSize.x, type->defaultSize.y}));
}

void AM_ViewRegistry::registerValueToString(const AM_ValueToString::Converter& converter) {
    if (findValueToString(converter.key()))
        warnOfSecondRegistration("ValueToStringObject");
    else
        AM_View_ControlsRegistrar::getInstance().converters.push_back(&converter);
}

const AM_ValueToString::Converter* AM_ViewRegistry::findValueToString(std::string_view name) const {
    for (const auto* converter : AM_View_ControlsRegistrar::getInstance().converters) {
        if (converter->key() == name)
            return converter;
    }
    return nullptr;
}

std::vector<const AM_ValueToString::Converter*> AM_ViewRegistry::getValueToStrings() const {
    return AM_View_ControlsRegistrar::getInstance().converters;
}

const AM_MenuRegistry::Entry* AM_ViewRegistry::findNameList(std::string_view listKey) const {
    return AM_MenuRegistry::findMenu(listKey, viewMan_.getProductKey());
}

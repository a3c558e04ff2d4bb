// What skins may name, for all editors of the process: control types, converters, lists of names.
#pragma once

#include "AudioModulesFrame/description/AM_MenuRegistry.h"
#include "Platform/AM_Geometry.h"

#include <memory>
#include <optional>
#include <string_view>
#include <vector>

class AM_ViewControl;
class AM_ViewMan;
enum class AM_ControlCategory;
struct AM_ControlTableRow;
struct AM_ControlType;
namespace AM_ValueToString {
class Converter;
}

class AM_ViewRegistry {
public:
    explicit AM_ViewRegistry(AM_ViewMan& viewMan) : viewMan_(viewMan) {}

    // A name is registered once.
    static void registerControlType(const AM_ControlType& type, AM_ControlCategory category);
    // In the order of their registration.
    static std::vector<AM_ControlTableRow> getControlTypeList();
    static const AM_ControlType* findControlType(std::string_view typeName);
    // Without bounds it has its type's size, at the origin. It is in no tree yet.
    std::unique_ptr<AM_ViewControl> createControlOfType(std::string_view typeName,
                                                        std::optional<AM_Rect> bounds = {});
    // One plain control for each parameter of the module.
    void createDefaultControls(AM_ViewControl& container, int moduleId);

    // The converter lives as long as the library.
    void registerValueToString(const AM_ValueToString::Converter& converter);
    const AM_ValueToString::Converter* findValueToString(std::string_view name) const;
    std::vector<const AM_ValueToString::Converter*> getValueToStrings() const;
    // This edition's list of names under that key.
    const AM_MenuRegistry::Entry* findNameList(std::string_view listKey) const;

    // Colours, control types, converters and cursors that every skin may name.
    void registerBuiltIns();
    // Empties the process's lists, after its last editor.
    static void forgetTypes();

private:
    AM_ViewMan& viewMan_;
};

// The names of the values of an integer parameter, and the places where controls show them.
#pragma once

#include "AM_View/core/AM_Port.h"
#include "AudioModulesFrame/values/AM_ValueToString.h"

namespace AM_Menu {
class Menu;
}

// A value of this name is offered in no menu.
inline constexpr std::string_view hiddenValueName = "#hidden";
// A context menu lists the values of ranges below this.
inline constexpr float listedSpanLimit = 40.0f;

// The parameter's values are orders rather than states: none is ticked, and each may be sent again.
inline bool isCommandParameter(const ParamInfo& parameter) {
    constexpr uint32_t commandFlag = 0x80000000;
    return parameter.hasFlag(commandFlag);
}

class AM_ValueNameTable {
public:
    // Fetches the names when the port has got another parameter. Only integers have any.
    void follow(const AM_ViewControl& control, int port, AM_ValueToString::Flags flags = 0);
    void clear() { *this = {}; }

    bool isEmpty() const { return names_.empty(); }
    // The values that have names.
    int first() const { return first_; }
    int last() const { return first_ + static_cast<int>(names_.size()) - 1; }
    std::optional<std::string_view> nameOf(int value) const;
    // Nothing also for the name "none", by which a menu switches its knob off.
    std::optional<std::string_view> choiceOf(int value) const;
    std::optional<int> valueOf(std::string_view name) const;

private:
    const ParamInfo* parameter_ = nullptr;
    std::vector<ValueName> names_;
    int first_ = 0;
};

// An entry for each name, which sends its value through the port, and a separator.
void addChoiceItems(AM_Menu::Menu& menu, AM_ViewControl& control, int port,
                    const AM_ValueNameTable& names);

// In the control's label, if it has one, which then ignores the text of the script. No name is
// shown as "...".
void showNameInLabel(AM_ViewControl& control, std::optional<std::string_view> name);

// With the parameter's module and name.
void showInInfoLine(AM_ViewControl& control, const ParamInfo& parameter,
                    std::string_view valueText);

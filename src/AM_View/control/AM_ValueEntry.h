// Values by keyboard: typed, stepped, reset, copied and pasted.
#pragma once

#include "AM_View/core/AM_ViewControl.h"

// One key for the focused port of one control. What has been typed lasts from one key to the next
// as long as each continues it; there is one such text in the process, as there is one keyboard.
class AM_ValueEntry {
public:
    // False when the key means nothing to the port.
    static bool handleKey(AM_ViewControl& control, char32_t key, unsigned modifiers);
    // Drops what has been typed.
    static void forget();

private:
    AM_ValueEntry(AM_ViewControl& control, const AM_Port& port, std::string typed)
        : control_(control),
          port_(port.number),
          parameter_(*port.parameter),
          typed_(std::move(typed)) {}

    bool handleNumberKey(char32_t key, unsigned modifiers);
    bool handleNameKey(const ValueNameList& names, char32_t key, unsigned modifiers);
    bool handleTargetKey(char32_t key, unsigned modifiers);

    bool step(char32_t sign, unsigned modifiers);
    bool commitNumber();
    bool toggleSign();
    bool typeName(const ValueNameList& names, char character);
    bool copyTarget();
    bool pasteTarget();

    void append(char character);
    bool keepTyping(std::string_view label, std::string_view shown);
    void show(std::string_view label, std::string_view text);
    bool callOff();
    bool send(float value);
    bool copy(std::string text);
    std::string paste();

    AM_ViewControl& control_;
    const int port_;
    const ParamInfo& parameter_;
    std::string typed_;
};

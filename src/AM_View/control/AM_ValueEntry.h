// Values by keyboard: typed, stepped, reset, copied and pasted.
#pragma once

#include "AM_View/core/AM_ViewControl.h"

// One key for the focused port of one control. What has been typed lasts until it is entered,
// called off, or followed by a press or by a key that the control takes for something else; Undo,
// the wheel and the host's keys leave it alone. There is one such text in the process, as there is
// one keyboard.
class AM_ValueEntry {
public:
    // False when the key means nothing to the port.
    static bool handleKey(AM_ViewControl& control, char32_t key, unsigned modifiers);
    // Drops what has been typed.
    static void forget();

private:
    struct Typing {
        AM_ControlRef<> control;
        std::string text = {};
        bool isOpen = false;  // also once all that was typed has been deleted
        // "-" steps down at once, yet a single one may begin a negative number.
        int minuses = 0;
        float valueBefore = 0.0f;
        int64_t time = 0;  // of that step
    };

    AM_ValueEntry(AM_ViewControl& control, const AM_Port& port, Typing earlier)
        : control_(control),
          port_(port.number),
          parameter_(*port.parameter),
          earlier_(std::move(earlier)),
          typed_(earlier_.text) {}

    bool handleValueKey(const ValueNameList* names, char32_t key, unsigned modifiers);
    bool handleTargetKey(char32_t key, unsigned modifiers);

    bool step(char32_t sign, unsigned modifiers);
    bool deleteCharacter(const ValueNameList* names);
    bool typeNumber(char character);
    bool followsAtOnce() const;
    bool takesMinus() const;
    bool typeName(const ValueNameList& names, char character);
    bool showTyped(const ValueNameList* names);
    bool commit(const ValueNameList* names);
    bool copyValue(const ValueNameList* names);
    bool pasteValue(const ValueNameList* names);
    bool copyTarget();
    bool pasteTarget();

    void append(char character);
    void show(std::string_view label, std::string_view text);
    bool callOff();
    bool send(float value);
    bool copy(std::string text);
    std::string paste();

    AM_ViewControl& control_;
    const int port_;
    const ParamInfo& parameter_;
    const Typing earlier_;
    std::string typed_;

    static Typing typing_;
};

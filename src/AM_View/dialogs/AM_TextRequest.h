// A control's wish to have a text typed.
#pragma once

#include <cstdint>
#include <functional>
#include <string>

// When the input ends, accept() gets the text unless the user cancelled. Then the control receives
// the message that a text input has ended, with the user value. Neither happens once the control is
// gone.
struct AM_TextRequest {
    static constexpr std::size_t maxCapacity = 1024;

    std::string text;           // to begin with
    std::size_t capacity = 32;  // in bytes, with a terminating zero
    std::function<void(const std::string&)> accept = {};
    std::intptr_t userValue = 0;
    bool multiLine = false;  // for the dialog; the field in place has one line
    // If given, the field in place stays open at Enter, Escape and Down, and this hears of them.
    // The user works on beside such a field; a press elsewhere ends it.
    std::function<void(const std::string& text, char32_t key)> keyPressed = {};
};

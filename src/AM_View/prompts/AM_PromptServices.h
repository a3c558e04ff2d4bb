// What the windows of menus and dialogs get from the editor.
#pragma once

#include "Platform/AM_Geometry.h"

#include <cstdint>
#include <filesystem>
#include <functional>
#include <optional>

class AM_Display;
class AM_Locale;
class AM_Modal;
class AM_Window;

namespace AM_Prompt {

// They outlive the windows.
struct Services {
    AM_Display& display;
    AM_Modal& modal;
    AM_Locale& locale;
    std::function<std::int64_t()> clock;  // in nanoseconds

    std::int64_t milliseconds() const { return clock() / 1'000'000; }
};

// How the editor stands at the moment when a window opens.
struct Surroundings {
    AM_Window* editor = nullptr;
    vec2 origin = {};  // of the editor's units, in pixels of its window
    float scale = 1.0f;
    std::optional<std::filesystem::path> fontFolder = {};
    std::uint32_t accent = 0xFF8A6BFF;
};

}  // namespace AM_Prompt

// Program and bank files of the VST 2 format (.fxp and .fxb), in which presets and states travel.
#pragma once

#include <optional>
#include <string_view>

struct Vst2File {
    std::string_view state;   // within the text that was read
    bool isComplete = false;  // false: less than the file's header promises
    bool isBank = false;
};

// Nothing when the bytes are neither a program nor a bank with a state of its own.
std::optional<Vst2File> readVst2File(std::string_view file);

// Program and bank files of the VST 2 format (.fxp and .fxb), in which presets and states travel.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

struct Vst2File {
    std::string_view state;   // within the text that was read
    bool isComplete = false;  // false: less than the file's header promises
    bool isBank = false;
};

// Nothing when the bytes are neither a program nor a bank with a state of its own.
std::optional<Vst2File> readVst2File(std::string_view file);

// Four bytes, as such files hold their numbers.
void appendBigEndian(std::string& bytes, size_t word);

// The bytes of a program file. The name is cut to 27 characters.
std::string writeVst2Program(std::string_view state, std::string_view name, uint32_t pluginCode,
                             uint32_t numParameters);

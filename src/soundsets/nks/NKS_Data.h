// All that an NKS preset holds: what the sound is, whose it is, its knobs and the plug-in's state.
#pragma once

#include "soundsets/nks/ControllerAssignmentChunk.h"

// What NKS browsers show and filter by. What isn't set isn't written.
struct SoundInfoChunk {
    static constexpr std::size_t maximumBankLevels = 3;  // of what we write

    std::optional<std::string> author;
    std::optional<std::string> name;  // required
    std::optional<std::string> comment;
    std::optional<std::string> vendor;      // required
    std::optional<std::string> deviceType;  // required: "INST" or "FX"
    std::optional<std::string> UUID;        // two keys, both in use
    std::optional<std::string> uuid;
    std::vector<std::string> bankchain;           // the outermost level, which is required, first
    std::vector<std::vector<std::string>> types;  // each a type, or a type and its sub-type
    std::vector<std::string> modes;

    // As a MessagePack document. Both throw ValueNotSetException when something required is
    // missing; unpacking adds to what the chunk holds.
    std::string pack() const;
    void unpack(std::string_view document);
};

struct PluginInfoChunk {
    std::optional<std::int32_t> vstMagic;  // the plug-in's code

    std::string pack() const;
    void unpack(std::string_view document);
};

struct NKS_Data {
    SoundInfoChunk soundInfo;
    ControllerAssignmentChunk controllerAssignment;
    PluginInfoChunk pluginInfo;
    std::string state;
};

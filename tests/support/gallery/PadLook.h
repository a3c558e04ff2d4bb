// Lines of skin text for the pages of the pads and the dials.
#pragma once

#include "support/editor/SkinText.h"

namespace PadLook {

using Skin::Pairs;

// A shape whose first two colours are the named one.
inline std::string shape(const std::string& name, const std::string& type,
                         const std::string& colour, const Pairs& properties = {}) {
    // Names and values go between single quotes unescaped, so none may contain a single quote.
    std::string lines = "GRAPHIC name='" + name + "' type='" + type + "'\n";
    const auto add = [&](const std::string& property, const char* id, const std::string& value) {
        lines += "GR_PROPERTY graphic='" + name + "' name='" + property + "' id='" + id +
                 "' value='" + value + "'\n";
    };
    add("colour", "0", colour);
    // A circ gets the colour under id 1 as well; other types get just id 0.
    if (type == "circ")
        add("colour", "1", colour);
    for (const auto& [property, value] : properties)
        add(property, "0", value);
    return lines;
}

// With a size of 8 by 8 this yields four lines: the graphic, its colour, its width and its height.
inline std::string block(const std::string& name, const std::string& colour, int width,
                         int height) {
    return shape(name, "rounded rect", colour,
                 {{"width", std::to_string(width)}, {"height", std::to_string(height)}});
}

// The blocks on the pad page refer to Panel, Warm, Cool and Dim by name, so renaming one here
// means renaming it there too.
inline std::string colours() {
    return Skin::colour("Panel", 0x14181EFF) + Skin::colour("Warm", 0xFF8866FF) +
           Skin::colour("Cool", 0x66BBFFFF) + Skin::colour("Dim", 0x505A68FF) +
           Skin::colour("defaultBorder", 0x505A68FF) + Skin::colour("defaultValue", 0xFF8866FF) +
           Skin::colour("defaultText", 0xE0E4E8FF);
}

}  // namespace PadLook

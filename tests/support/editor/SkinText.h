// The lines of a skin script, for tests to add up.
#pragma once

#include "Platform/AM_Geometry.h"

#include <cstdint>
#include <optional>
#include <string>
#include <utility>
#include <vector>

namespace Skin {

inline constexpr uint32_t pageColour = 0x202428FF;

// A pane "Page" in that colour: the editor's size, and the parent of what follows.
std::string page(float width = 400, float height = 300);

// The bounds are relative to the parent. Without a mask a pane takes it onto its current layer.
std::string control(const std::string& type, const std::string& name, const AM_Rect& bounds,
                    const std::string& parent = "Page", std::optional<uint32_t> layerMask = {});
std::string property(const std::string& control, const std::string& name, const std::string& value,
                     int id = 0);
// The parameter as in "Filter:Cutoff".
std::string parameter(const std::string& control, const std::string& port,
                      const std::string& parameter);
std::string listener(const std::string& control, const std::string& slot, const std::string& source,
                     const std::string& port);

// A control with the parameters of its ports, and with properties.
using Pairs = std::vector<std::pair<std::string, std::string>>;
std::string boundControl(const std::string& type, const std::string& name, const AM_Rect& bounds,
                         const Pairs& ports, const Pairs& properties = {});

// From 0xRRGGBBAA. Controls behind it take "defaultBackground" for their slot "Background".
std::string colour(const std::string& name, uint32_t rgba);
// A colour of its own for one slot of a control.
std::string slotColour(const std::string& control, int slot, uint32_t rgba);

}  // namespace Skin

// Spells the records of a skin script.
#include "support/editor/SkinText.h"

#include <fmt/format.h>

namespace Skin {

// Turns arguments into script lines, each ended by a newline, so that a test builds a skin by
// joining strings. The larger helpers are sums of the basic ones: a page is a pane with a colour,
// and a bound control is a control followed by its parameters and properties. Lines refer to one
// another by name, so the order in which they are joined is the order of the script.
std::string page(float width, float height) {
    return control("Pane", "Page", {0, 0, width, height}, "root") +
           slotColour("Page", 0, pageColour);
}

std::string control(const std::string& type, const std::string& name, const AM_Rect& bounds,
                    const std::string& parent, std::optional<uint32_t> layerMask) {
    // Bounds get two decimals. The mask is written in hexadecimal, 0x1F as '1f', and left out
    // altogether when unset.
    return fmt::format(
        "CONTROL type='{}' name='{}' bounds='{:.2f} {:.2f} {:.2f} {:.2f}' parent='{}'{}\n", type,
        name, bounds.x, bounds.y, bounds.width, bounds.height, parent,
        layerMask ? fmt::format(" layerMask='{:x}'", *layerMask) : "");
}

std::string property(const std::string& control, const std::string& name, const std::string& value,
                     int id) {
    return fmt::format("PROPERTY control='{}' name='{}' id='{}' value='{}'\n", control, name, id,
                       value);
}

std::string parameter(const std::string& control, const std::string& port,
                      const std::string& parameter) {
    // Splits at the first colon: "Filter:Cutoff" gives module 'Filter' and parameter 'Cutoff'.
    const size_t colon = parameter.find(':');
    return fmt::format("PARAMETER control='{}' port='{}' module='{}' parameter='{}'\n", control,
                       port, parameter.substr(0, colon), parameter.substr(colon + 1));
}

std::string listener(const std::string& control, const std::string& slot, const std::string& source,
                     const std::string& port) {
    return fmt::format("LISTENER control='{}' port='{}' listento='{}' extport='{}'\n", control,
                       slot, source, port);
}

std::string boundControl(const std::string& type, const std::string& name, const AM_Rect& bounds,
                         const Pairs& ports, const Pairs& properties) {
    // The control goes first, under the default parent "Page", because the lines after it name it.
    std::string lines = control(type, name, bounds);
    for (const auto& [port, target] : ports)
        lines += parameter(name, port, target);
    for (const auto& [key, value] : properties)
        lines += property(name, key, value);
    return lines;
}

std::string colour(const std::string& name, uint32_t rgba) {
    // Padded to eight digits, so 0x0C0D0EFF becomes '0c0d0eff'.
    return fmt::format("COLOUR name='{}' rgba='{:08x}'\n", name, rgba);
}

std::string slotColour(const std::string& control, int slot, uint32_t rgba) {
    // The name comes from the value, so slots of equal colour share one name, and its line is
    // merely repeated with the same content.
    const std::string name = fmt::format("rgba {:08x}", rgba);
    return colour(name, rgba) + property(control, "colours", name, slot);
}

}  // namespace Skin

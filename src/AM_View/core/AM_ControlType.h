// The static records with which a class of controls describes itself.
#pragma once

#include "AM_View/core/AM_Port.h"
#include "Platform/AM_Geometry.h"

#include <memory>

class AM_ViewMan;

// What scripts and the GUI editor need to make a control:
//
//   const AM_ControlType AM_View_Knob::type =
//       AM_ControlType::of<AM_View_Knob>("Knob", {48, 48}, LabelPlacement::below);
struct AM_ControlType {
    using Create = std::unique_ptr<AM_ViewControl> (*)(AM_ViewMan&, const AM_Rect& bounds);

    std::string_view name;
    vec2 defaultSize;
    Create create = nullptr;
    int labelPlacement = 0;  // a code of alignRectTo; 0: new controls get no label
    std::size_t objectSize = 0;

    static const AM_ControlType none;  // of the controls that only code builds

    template <typename Control>
    static constexpr AM_ControlType of(std::string_view name, vec2 defaultSize,
                                       int labelPlacement = 0) {
        const Create create = [](AM_ViewMan& viewMan,
                                 const AM_Rect& bounds) -> std::unique_ptr<AM_ViewControl> {
            return std::make_unique<Control>(viewMan, bounds);
        };
        return {name, defaultSize, create, labelPlacement, sizeof(Control)};
    }
};

namespace LabelPlacement {
inline constexpr int below = 0x17;  // and centred
inline constexpr int leftAlignedBelow = 0x11;
}  // namespace LabelPlacement

// Where the GUI editor's menu "create control" offers a type.
enum class AM_ControlCategory { common, further, browsing, curves, layout, other, uiEditor };

struct AM_ControlTableRow {
    const AM_ControlType* type;
    AM_ControlCategory category;
};

// A control's tables, for AM_ViewControl::setupPortsAndResources. They outlive the control.
struct AM_ControlSlots {
    std::span<const AM_PortDescriptor> ports = {};
    std::span<const AM_PortDescriptor> listeners = {};
    std::span<const std::string_view> colours = {};
    std::span<const std::string_view> graphics = {};
    uint32_t flags = 0;  // ControlFlag
};

// What the messages between controls carry as their data.
#pragma once

#include <cstdint>
#include <string_view>

class AM_ViewControl;

// AM_Message_PortValueChanged       const AM_PortValue; value: the port
// AM_Message_OutputRecord, AM_Message_OutputProperties      std::ostream
// AM_Message_MasterResized          const AM_Growth
// AM_Message_MasterGraphic, AM_Message_GraphicChanged       AM_Graphic
// AM_Message_MasterColour, AM_Message_ColourChanged, AM_Message_ColourPicked      AM_Colour
// AM_Message_CollectPanes, AM_Message_CollectLayeredPanes   AM_ViewControl, to tick; value: menu
// AM_Message_CollectControlsOfType  const AM_ControlOffer; value: menu
// AM_Message_CollectColours         const AM_ColourOffer
// AM_Message_CollectPortProviders   const int, the menu; value: the sender's listener slot
// AM_Message_InstanceSwitched       const int, the new offset; value: the parameter at offset 0
// AM_Message_ShowLayerByName        const char
// AM_Message_RackMemberModule       const ModuleInfo
// AM_Message_CountMemory            int, which grows
template <typename Data>
Data* messageData(void* data) {
    return static_cast<Data*>(data);
}

// How far each edge of a control moves outwards.
struct AM_Growth {
    float left = 0.0f;
    float top = 0.0f;
    float right = 0.0f;
    float bottom = 0.0f;
};

// Every control of the type adds an entry with the command, and with itself as data.
struct AM_ControlOffer {
    std::string_view typeName;
    const AM_ViewControl* ticked = nullptr;
    uint32_t command = 0;
};

// The sending colour is offered for a slot: in the menu, or in one of the two behind it.
struct AM_ColourOffer {
    int menu = 0;
    int slot = 0;
};

// The commands of the menu entries that the control base adds.
namespace ControlCommand {
inline constexpr uint32_t createControl = 1;  // data: const AM_ControlType*
inline constexpr uint32_t setGraphic = 4;     // index: slot; data: AM_Graphic*
inline constexpr uint32_t own = 5;            // a subclass's entries
inline constexpr uint32_t attachPane = 16;    // data: AM_ViewControl*
inline constexpr uint32_t setColour = 18;     // index: slot; data: AM_Colour*
inline constexpr uint32_t font = 23;          // index 0, data: const AM_Font*; 1: the size, a float
inline constexpr uint32_t setListener = 24;   // index: slot; data: AM_Port*
inline constexpr uint32_t reassignModule = 26;  // index: the module
inline constexpr uint32_t assignToAxis = 29;    // index: port * 256 + the axis of an XY pad
inline constexpr uint32_t setValue = 30;        // index: the value; data: const ParamInfo*
inline constexpr uint32_t midiLearn = 31;       // data: const ParamInfo*
inline constexpr uint32_t midiUnlearn = 32;     // data: const ParamInfo*
inline constexpr uint32_t lock = 33;            // a checked entry unlocks
inline constexpr uint32_t preference = 34;      // index 1: the wheel's raster
}  // namespace ControlCommand

// The context of the GUI editor's menus; that of a control's ordinary menus is 0.
inline constexpr uint32_t editMenuContext = 0x7FFFFFFF;

// What an editor's manager and controls tell each other, and the commands of their menus.
#pragma once

#include "AM_View/drawing/AM_GuiMessages.h"

#include <cstdint>
#include <memory>
#include <string_view>

class AM_PortValue;
class AM_ScriptLine;
class AM_StringProvider;
class AM_ViewControl;
class AM_ViewInfoLine;
struct ModuleInfo;
namespace AM_DisplayInfo {
class Progress;
}

// ---- Controls ----

struct AM_Message_IntroduceSelected {  // answered by selected controls only
    static constexpr uint32_t number = 35;
    AM_Message answer;
};
using AM_Message_RemoveDisposed = AM_Notice<38>;
using AM_Message_ControlDeleted = AM_Notice<39>;
using AM_Message_ControlCreated = AM_Notice<202>;
using AM_Message_SizeChanged = AM_Notice<76>;
using AM_Message_RevealControl = AM_Notice<101>;  // to the parent of a hidden control
using AM_Message_BackgroundClick = AM_Notice<78>;
struct AM_Message_CountMemory {
    static constexpr uint32_t number = 104;
    int& bytes;
};
struct AM_Message_OutputSetup {
    static constexpr uint32_t number = 190;
    AM_ScriptLine& line;
    int numWords;
};

struct AM_Message_PortValueChanged {
    static constexpr uint32_t number = 54;
    int port;
    const AM_PortValue& value;
};
struct AM_Message_InstanceSwitched {
    static constexpr uint32_t number = 69;
    int firstParameter;  // the one at offset 0
    int offset;
};
struct AM_Message_TextEdited {
    static constexpr uint32_t number = 68;
    bool isCancelled;
    std::intptr_t userValue;
};

// How far each edge of a control moves outwards.
struct AM_Growth {
    float left = 0.0f;
    float top = 0.0f;
    float right = 0.0f;
    float bottom = 0.0f;
};

// From a prototype to its clones.
struct AM_Message_MasterResized {
    static constexpr uint32_t number = 43;
    AM_Growth growth;
};
struct AM_Message_MasterGraphic {
    static constexpr uint32_t number = 44;
    int slot;
    AM_Graphic* graphic;
};
struct AM_Message_MasterColour {
    static constexpr uint32_t number = 45;
    int slot;
    AM_Colour* colour;
};

// A slot's colour goes to the control that edits it, and comes back from it.
struct AM_Message_SelectColour {
    static constexpr uint32_t number = 108;
    int slot;  // -1 for a colour that is selected without one
    AM_Colour* colour;
};
struct AM_Message_ColourPicked {
    static constexpr uint32_t number = 109;
    int slot;
    AM_Colour* colour;
};

// ---- Panes ----

struct AM_Message_LayerChanged {
    static constexpr uint32_t number = 46;
    int layer;
};
struct AM_Message_ShowLayerByName {
    static constexpr uint32_t number = 79;
    std::string_view name;
    bool isShown;  // or left
};
struct AM_Message_PaneEmbedToLayerReply {  // from a control that is to move into the pane
    static constexpr uint32_t number = 60;
    uint32_t layers;
};
struct AM_Message_RackMemberModule {
    static constexpr uint32_t number = 100;
    const ModuleInfo& module;
};

// ---- Entries for the menu that the sender is building ----

struct AM_Message_CollectPanes {
    static constexpr uint32_t number = 51;
    int menu;
    const AM_ViewControl* ticked;
};
struct AM_Message_CollectLayeredPanes {
    static constexpr uint32_t number = 48;
    int menu;
    const AM_ViewControl* ticked;
};
// Every control of the type adds an entry with the command, and with itself as data.
struct AM_Message_CollectControlsOfType {
    static constexpr uint32_t number = 50;
    int menu;
    std::string_view typeName;
    const AM_ViewControl* ticked;
    uint32_t command;
};
// The sending colour is offered for a slot: in the menu, or in one of the two behind it.
struct AM_Message_CollectColours {
    static constexpr uint32_t number = 52;
    int menu;
    int slot;
};
struct AM_Message_CollectPortProviders {
    static constexpr uint32_t number = 53;
    int menu;
    int listener;  // the sender's slot
};

// ---- Instrument ----

struct AM_Message_SourceInUse {
    static constexpr uint32_t number = 36;
    std::string_view modulator;
    bool isInUse;
};
using AM_Message_ModulesInUse = AM_Notice<204>;
struct AM_Message_PresetChanged {
    static constexpr uint32_t number = 71;
    std::string_view listName;
    bool isLoaded;  // or only looks different
};

// ---- Info display ----

struct AM_Message_InfoLine {
    static constexpr uint32_t number = 61;
    int index;
    const AM_ViewInfoLine& line;
};
struct AM_Message_InfoHover {
    static constexpr uint32_t number = 62;
    const AM_StringProvider* help;  // null when the mouse has left
};
struct AM_Message_InfoProgress {
    static constexpr uint32_t number = 63;
    const std::shared_ptr<AM_DisplayInfo::Progress>& task;
};
struct AM_Message_PresetName {
    static constexpr uint32_t number = 64;
    std::string_view name;
};

// ---- Commands ----

using AM_Message_ToggleGrid = AM_Notice<65>;
// The root view binds its tools' fields when they are first shown, as it does with a new skin.
using AM_Message_EditorToolsShown = AM_Message_ViewInitialized;
struct AM_Message_KeyCommand {
    static constexpr uint32_t number = 77;
    const char* key;  // after "@" for Alt and "^" for Shift
};

// About the preset list of that name.
template <uint32_t messageNumber>
struct AM_ListNotice {
    static constexpr uint32_t number = messageNumber;
    std::string_view listName;
};
using AM_Message_FolderUp = AM_ListNotice<112>;
using AM_Message_FolderRoot = AM_ListNotice<113>;
using AM_Message_RestorePreset = AM_ListNotice<114>;
using AM_Message_DirectoryView = AM_ListNotice<124>;
using AM_Message_SearchView = AM_ListNotice<125>;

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

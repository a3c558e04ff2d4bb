// The numbers of all broadcast messages between the objects of an instance and of its editor.
// `value` and `data` are the arguments that AM_Object::sendMessage carries beside the number.
#pragma once

#include <cstdint>

// A text message between engine and editor, for as long as it is being delivered.
struct AM_TextCommand {
    const char* command;
    const char* value;
};

// What AM_Message_VoiceIdle tells.
enum class VoiceIdleness : uint32_t { sounding, silent, longSilent };

enum AM_Message : uint32_t {
    // Every object
    AM_Message_HostClosing = 0,      // the object host goes; forget it
    AM_Message_InterComCommand = 8,  // data: AM_TextCommand
    AM_Message_Introduce = 34,       // answer the sender with message `value`; never send value 34
    AM_Message_IntroduceSelected = 35,  // the same, answered by selected controls only

    // Engage: the sender owns the counters and tables that `data` points to
    AM_Message_CollectModuleInfo = 10,      // ModuleInfo[]
    AM_Message_NumberModSources = 11,       // uint32_t, from 1; a source's number is its lane's
    AM_Message_CollectModSourceNames = 13,  // ModSourceName[]
    AM_Message_NumberModules = 14,          // uint32_t, from 0
    AM_Message_CollectModules = 15,         // AM_AudioObject*[]
    AM_Message_CountModule = 25,            // a module's answer to the introduction
    AM_Message_NumberCircuits = 26,         // uint32_t, from 0
    AM_Message_CollectCircuits = 27,        // uint32_t[], module numbers
    AM_Message_ProcessorRegistered = 28,    // a parameter processor joined its chain

    // The engine at work
    AM_Message_RefreshRoutine = 16,  // value: module number; data: module, or null for all
    AM_Message_ResetModLanes = 32,
    AM_Message_ChunkLoaded = 80,         // value: seconds since the instance was created
    AM_Message_LFOWrapped = 81,          // value: the voice
    AM_Message_RestartSwing = 83,        // to the manager, on the audio thread
    AM_Message_PresetWriting = 89,       // value: 0 before the text is written, 1 after
    AM_Message_PresetLoading = 90,       // value: 0 before, the preset's revision after
    AM_Message_PluginInitState = 91,     // the host's or editor's initial state was applied
    AM_Message_ApplyModulePreset = 92,   // data: preset text; value: the module
    AM_Message_PresetVersion = 99,       // value: the new version
    AM_Message_RenderModeChanged = 111,  // value: 0 real time, 1 offline
    AM_Message_MidiAssignChanged = 192,
    AM_Message_GlobalQuality = 193,  // value: an offset to the modules' quality levels
    AM_Message_SleepyMode = 194,     // value: 0 or 1
    AM_Message_VoiceIdle = 195,      // value: a VoiceIdleness

    // Controls, graphics and colours
    AM_Message_ModulationLink = 29,  // value: parameter or -1; data: the slot's description
    AM_Message_SourceInUse = 36,     // data: the modulator's name; value: 0 or 1
    AM_Message_RemoveDisposed = 38,
    AM_Message_ControlDeleted = 39,
    AM_Message_OutputRecord = 40,      // data: the open script stream
    AM_Message_OutputProperties = 41,  // data: the open script stream
    AM_Message_MasterResized = 43,
    AM_Message_MasterGraphic = 44,  // value: slot
    AM_Message_MasterColour = 45,   // value: slot
    AM_Message_LayerChanged = 46,   // value: the new layer
    AM_Message_MasterButton = 47,   // value: the button's value
    AM_Message_CollectLayeredPanes = 48,
    AM_Message_CollectControlsOfType = 50,
    AM_Message_CollectPanes = 51,
    AM_Message_CollectColours = 52,
    AM_Message_CollectPortProviders = 53,
    AM_Message_PortValueChanged = 54,  // value: port; data: the value
    AM_Message_GraphicChanged = 55,    // data: the graphic
    AM_Message_ColourChanged = 57,     // data: the colour
    AM_Message_PaneEmbedToLayerReply = 60,
    AM_Message_InfoLine = 61,      // value: line; data: its text
    AM_Message_InfoHover = 62,     // data: the text's provider or null
    AM_Message_InfoProgress = 63,  // data: the shared progress sink
    AM_Message_PresetName = 64,    // data: the text
    AM_Message_ToggleGrid = 65,
    AM_Message_TextEdited = 68,
    AM_Message_InstanceSwitched = 69,
    AM_Message_PresetChanged = 71,
    AM_Message_PresetListRebound = 72,
    AM_Message_PresetListReady = 73,
    AM_Message_ModulePresetsChanged = 74,  // data: the module's name
    AM_Message_ViewInitialized = 75,
    AM_Message_EditorToolsShown = AM_Message_ViewInitialized,
    AM_Message_SizeChanged = 76,
    AM_Message_KeyCommand = 77,  // data: the key's text
    AM_Message_BackgroundClick = 78,
    AM_Message_ShowLayerByName = 79,  // value: 1 shown, 0 left; data: the name
    AM_Message_RegisterWire = 95,
    AM_Message_RackMemberModule = 100,
    AM_Message_RevealControl = 101,
    AM_Message_WireStyleChanged = 102,
    AM_Message_CountMemory = 104,
    AM_Message_SelectColour = 108,
    AM_Message_ColourPicked = 109,
    AM_Message_PropertyChanged = 110,
    AM_Message_EditFieldChanged = AM_Message_PropertyChanged,
    AM_Message_LoadImages = 128,
    AM_Message_MissingResources = 129,
    AM_Message_OutputSetup = 190,
    AM_Message_CollectLinkable = 191,
    AM_Message_StopWirePainter = 200,
    AM_Message_ControlCreated = 202,
    AM_Message_ScrollDirection = 203,
    AM_Message_ModulesInUse = 204,

    // Preset browser; `data` is the list's type name unless noted
    AM_Message_FolderUp = 112,
    AM_Message_FolderRoot = 113,
    AM_Message_RestorePreset = 114,
    AM_Message_SearchesChanged = 115,
    AM_Message_EndSearch = 116,
    AM_Message_FolderShown = 117,
    AM_Message_ShowInBrowser = 118,  // data: the list or the selector
    AM_Message_TagInspectorToggled = 119,
    AM_Message_DatabaseReady = 121,
    AM_Message_DatabaseBusy = 122,
    AM_Message_DatabaseRefresh = 123,
    AM_Message_DirectoryView = 124,
    AM_Message_SearchView = 125,
    AM_Message_ContinueSearch = 126,
    AM_Message_SelectionChanged = 127,  // data: the list
    AM_Message_TaggerShown = 196,
    AM_Message_OpenTagCategory = 197,
    AM_Message_ContentInstalled = 199,
};

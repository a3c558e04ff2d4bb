// What a preset list tells its views; AM_ControlMessages.h has what all controls hear.
#pragma once

#include "AM_View/core/AM_ControlMessages.h"

class ModulePresetList;

// With the list's module name
using AM_Message_PresetListRebound = AM_ListNotice<72>;  // the shown folder's content has changed
using AM_Message_PresetListReady = AM_ListNotice<73>;    // the tree or the display root has changed
using AM_Message_TagInspectorToggled = AM_ListNotice<119>;
using AM_Message_DatabaseReady = AM_ListNotice<121>;
using AM_Message_DatabaseBusy = AM_ListNotice<122>;
using AM_Message_DatabaseRefresh = AM_ListNotice<123>;

// With its type name
using AM_Message_EndSearch = AM_ListNotice<116>;
using AM_Message_FolderShown = AM_ListNotice<117>;

using AM_Message_SearchesChanged = AM_ListNotice<115>;      // with its short type name
using AM_Message_ModulePresetsChanged = AM_ListNotice<74>;  // with the name of its folder

struct AM_Message_ShowInBrowser {
    static constexpr uint32_t number = 118;
    const ModulePresetList& list;
};
struct AM_Message_SelectionChanged {
    static constexpr uint32_t number = 127;
    const ModulePresetList& list;
};

using AM_Message_ContentInstalled = AM_Notice<199>;

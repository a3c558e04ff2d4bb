// What controls of certain types tell each other; AM_ControlMessages.h has what all controls hear.
#pragma once

#include "AudioModulesFrame/basics/AM_Message.h"

#include <vector>

class AM_View_WireIn;
class AM_ViewControl;

using AM_Message_MasterButton = AM_Notice<47>;  // its value has changed
struct AM_Message_ScrollDirection {
    static constexpr uint32_t number = 203;
    bool isVertical;
};
// Entries for the menu that the sender is building.
struct AM_Message_CollectLinkable {
    static constexpr uint32_t number = 191;
    int menu;
    const AM_ViewControl* linked;
};
struct AM_Message_EditFieldChanged {
    static constexpr uint32_t number = 110;
    const int32_t* target;  // the GUI editor's own number that the field has changed, or null
};

// ---- Cables ----

struct AM_Message_RegisterWire {
    static constexpr uint32_t number = 95;
    std::vector<AM_View_WireIn*>& plugs;
};
using AM_Message_WireStyleChanged = AM_Notice<102>;
using AM_Message_StopWirePainter = AM_Notice<200>;

// ---- Preset browser ----

using AM_Message_ContinueSearch = AM_Notice<126>;
struct AM_Message_TaggerShown {
    static constexpr uint32_t number = 196;
    bool isShown;
};
struct AM_Message_OpenTagCategory {
    static constexpr uint32_t number = 197;
    int64_t category;
};

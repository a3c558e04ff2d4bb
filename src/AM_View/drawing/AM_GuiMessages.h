// What an editor's colours, graphics and controls all hear.
#pragma once

#include "AudioModulesFrame/basics/AM_Message.h"

#include <iosfwd>

class AM_Colour;
class AM_Graphic;
struct AM_ImageRequests;

using AM_Message_Identify = AM_Notice<12>;  // into the trace

// The two passes in which a skin is saved.
struct AM_Message_OutputRecord {
    static constexpr uint32_t number = 40;
    std::ostream& script;
};
struct AM_Message_OutputProperties {
    static constexpr uint32_t number = 41;
    std::ostream& script;
};

struct AM_Message_GraphicChanged {
    static constexpr uint32_t number = 55;
    const AM_Graphic& graphic;
};
struct AM_Message_ColourChanged {
    static constexpr uint32_t number = 57;
    const AM_Colour& colour;
};

// The skin is complete, and the preferences are known.
struct AM_Message_ViewInitialized {
    static constexpr uint32_t number = 75;
    uint32_t instanceNumber;  // how often this instance's editor was opened before
};

struct AM_Message_LoadImages {
    static constexpr uint32_t number = 128;
    AM_ImageRequests& requests;
};
struct AM_Message_MissingResources {
    static constexpr uint32_t number = 129;
    bool& areShown;  // the manager's answer
};

// Closes the skin's overlay panes for the time of a drag or of a temporary view.
#pragma once

#include <array>

class AM_ViewMan;

// Which of the panes "PresetBrowserOVL", "TagPane" and "GeneralLinkOVL" its owner has closed.
struct AM_SuspendedOverlays {
    std::array<bool, 3> wasClosed{};
};

// Hides those that are open, or shows again those that it has hidden.
void suspendOverlays(AM_SuspendedOverlays& state, bool hide, AM_ViewMan& viewMan);

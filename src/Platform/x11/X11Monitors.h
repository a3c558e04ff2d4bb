// Which monitor shows a point, how fast it refreshes, and what its panels leave free.
#pragma once

#include "Platform/x11/X11Server.h"

struct X11Monitor {
    AM_PixelRect bounds;
    AM_PixelRect workArea = bounds;
    int refreshRate = 0;  // Hz; 0 when unknown

    // The whole screen where the server tells of no monitors.
    static X11Monitor nearestTo(X11Server& server, int x, int y);
};

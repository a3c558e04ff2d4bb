// Which controls cut their children off at their edges.
#pragma once

#include "AM_View/core/AM_View_Pane.h"

// Racks, scroll views and layouts may hold more than they show, and a pane's picture is as large as
// the pane. Other panes show what hangs over their edges.
inline bool clipsChildren(const AM_ViewControl& control) {
    const auto* pane = dynamic_cast<const AM_View_Pane*>(&control);
    return control.isPane() && (!pane || pane->options().useOffscreen);
}

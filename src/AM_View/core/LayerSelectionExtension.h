// Keeps several panes on one layer, for the controls that select layers.
#pragma once

#include "AM_View/core/AM_ControlRef.h"

#include <array>

struct LayerSelectionExtension {
    static constexpr int maximumClients = 8;

    // Attaches the pane, or detaches it when it is attached; null detaches all. With a slot above 0
    // and the first one taken, it only stores the pane there. True when the limits were applied.
    bool toggleClient(AM_ViewControl* client, int slot = -1);
    // Shows the current layer in all clients.
    void applyLayer();
    // Finds the highest layer that all clients have, and stays at or below it.
    void applyLayerLimits();

    std::array<AM_ControlRef<>, maximumClients> clients;
    int highestLayer = 0;
    int currentLayer = 0;
};

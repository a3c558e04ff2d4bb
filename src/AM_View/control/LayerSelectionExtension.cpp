#include "AM_View/core/LayerSelectionExtension.h"

#include "AM_STD/AM_Trace.h"
#include "AM_View/core/AM_ViewControl.h"

bool LayerSelectionExtension::toggleClient(AM_ViewControl* client, int slot) {
    const auto find = [&](const AM_ViewControl* wanted) {
        return std::ranges::find(clients, wanted, &AM_ControlRef<>::get);
    };
    if (slot > 0 && slot < maximumClients && clients.front()) {
        clients[static_cast<std::size_t>(slot)] = client;
        return false;
    }
    if (!client)
        clients = {};
    else if (const auto attached = find(client); attached != clients.end())
        attached->reset();
    else if (const auto free = find(nullptr); free != clients.end())
        *free = client;
    else
        return false;
    applyLayerLimits();
    return true;
}

void LayerSelectionExtension::applyLayer() {
    for (const AM_ControlRef<>& client : clients) {
        if (client && client->getNumLayers() > currentLayer)
            client->setCurrentLayer(currentLayer);
        else if (client)
            AM_STD::trace("LayerSelectionExtension layer > numLayers,... check your code!");
    }
}

void LayerSelectionExtension::applyLayerLimits() {
    std::optional<int> fewest;
    for (const AM_ControlRef<>& client : clients) {
        if (client && (!fewest || client->getNumLayers() < *fewest))
            fewest = client->getNumLayers();
    }
    highestLayer = std::max(fewest.value_or(0) - 1, 0);
    if (currentLayer > highestLayer) {
        currentLayer = highestLayer;
        applyLayer();
    }
}

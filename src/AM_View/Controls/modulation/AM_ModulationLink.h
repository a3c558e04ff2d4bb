// The message by which assigners and the controls that their sources modulate find each other.
#pragma once

#include "AM_View/core/AM_ViewControl.h"

struct AM_ModulationLink {
    static constexpr uint32_t number = 29;
    int index = -1;
    const ParamInfo* depth = nullptr;
    bool isRerouted = false;

    // The controls of the target are to show this depth.
    static AM_ModulationLink offer(int target, const ParamInfo& depth) { return {target, &depth}; }
    // The source's assigner is to show its routings.
    static AM_ModulationLink request(int source) { return {source, nullptr}; }
    static AM_ModulationLink unlinkAll() { return {}; }
    // Something modulates the target now, or no longer does.
    static AM_ModulationLink reroute(int target) { return {target, nullptr, true}; }

    bool isOffer() const { return depth != nullptr; }
    bool isRequest() const { return !depth && index >= 0 && !isRerouted; }
    bool isUnlink() const { return index < 0; }

    void broadcast(AM_ViewControl& sender) const { sender.sendMessage(AM_TYPE_ViewControl, *this); }
};

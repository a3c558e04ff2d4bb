// The broadcast by which assigners and the controls that their sources modulate find each other.
#pragma once

#include "AM_View/core/AM_ViewControl.h"

// The three meanings of AM_Message_ModulationLink.
struct AM_ModulationLink {
    int index = -1;
    const ParamInfo* depth = nullptr;

    // The controls of the target are to show this depth.
    static AM_ModulationLink offer(int target, const ParamInfo& depth) { return {target, &depth}; }
    // The source's assigner is to show its routings.
    static AM_ModulationLink request(int source) { return {source, nullptr}; }
    static AM_ModulationLink unlinkAll() { return {}; }

    bool isOffer() const { return depth != nullptr; }
    bool isRequest() const { return !depth && index >= 0; }

    void broadcast(AM_ViewControl& sender) const {
        sender.sendMessage(AM_TYPE_ViewControl, AM_Message_ModulationLink,
                           static_cast<uint32_t>(index), const_cast<ParamInfo*>(depth));
    }
    static AM_ModulationLink fromMessage(uint32_t value, void* data) {
        return {static_cast<int>(value), messageData<const ParamInfo>(data)};
    }
};

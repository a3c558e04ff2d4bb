// The skin on which most of the manager's tests play: two bound probes on a page.
#pragma once

#include "support/editor/EditorRig.h"
#include "support/editor/Probe.h"

#include <gmock/gmock.h>

// Colours are packed with red in the top byte and alpha in the lowest, where FF is opaque.
inline constexpr uint32_t probeRed = 0xC03020FF;
inline constexpr uint32_t probeBlue = 0x2040C0FF;

inline std::string probeLines(const std::string& name, const AM_Rect& bounds,
                              const std::string& parameter, uint32_t colour = probeRed) {
    return Skin::control("Probe", name, bounds) + Skin::slotColour(name, 0, colour) +
           Skin::parameter(name, "Value", parameter);
}

// Left spans x 20 to 60 and Right x 300 to 340, both y 100 to 200. The tests use these places as
// plain numbers, so moving a probe breaks them.
inline std::string probeSkin() {
    return Skin::page() + probeLines("Left", {20, 100, 40, 100}, "Filter:Reso") +
           probeLines("Right", {300, 100, 40, 100}, "Filter:Cutoff", probeBlue);
}

inline RigOptions withProbes(RigOptions options = {}) {
    // The type is added to those that the caller brings, and without it the skin's "Probe" lines
    // would name an unknown kind.
    options.types.push_back(&Probe::type);
    return options;
}

struct ProbeRig : EditorRig {
    explicit ProbeRig(RigOptions options = {}) : EditorRig(probeSkin(), withProbes(options)) {}

    Probe& left() { return control<Probe>("Left"); }
    Probe& right() { return control<Probe>("Right"); }
};

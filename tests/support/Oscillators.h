// Sets up the oscillators in a render harness, with the calibrations that ship.
#pragma once

#include "Projects/Vantor/oscillators/Vantor_VCO1.h"
#include "Projects/Vantor/oscillators/Vantor_VCO5.h"
#include "support/RenderHarness.h"

#include <string_view>
#include <utility>
#include <vector>

using Settings = std::vector<std::pair<const char*, float>>;

// Component values of one oscillator
const Settings idealCircuit = {{"BleedOn", 0}, {"BleedOf", 0},   {"BleedFc", 10}, {"DriftT", 6},
                               {"OPATrg", 15}, {"OPASlp", 0.1f}, {"BEQQ", 50}};
// Gives BleedOn and BleedOf an amount and sets four names that idealCircuit lacks: Drift, Summer,
// RSlope and BEQG. Applying idealCircuit afterwards would therefore not take those four back.
const Settings analogueCircuit = {{"BleedOn", 0.18f}, {"BleedOf", 0.18f}, {"BleedFc", 10},
                                  {"Drift", 0.16f},   {"DriftT", 6},      {"OPATrg", 15},
                                  {"OPASlp", 0.1f},   {"Summer", 1},      {"RSlope", 3.2f},
                                  {"BEQG", 0.5f},     {"BEQQ", 68}};

// The module itself or one of its parts.
inline AM_AudioObject& findPart(AM_AudioObject& module, std::string_view name) {
    // Looks at direct children only, and the first match wins. An unknown name is no error: the
    // module itself is returned, and settings meant for the part then go to the module.
    for (AM_AudioObject* part = module.getFirstChildModule(); part; part = part->getNextModule()) {
        if (part->hasName(name))
            return *part;
    }
    return module;
}

// Sets the values in the order of the list, all on the one part given.
inline void apply(RenderHarness& harness, AM_AudioObject& part, const Settings& settings) {
    for (const auto& [name, value] : settings)
        harness.set(part, name, value);
}

// The key lane is set before the harness starts, the parameters after it. Channel and lane numbers
// go in as parameter values like all others, and both oscillators get the same circuit.
inline void wireMonophonic(RenderHarness& harness, Vantor_VCO1& module, const Settings& circuit) {
    module.setKeyLane(RenderHarness::keyLane);
    harness.start();
    apply(harness, module,
          {{"OscACh", RenderHarness::oscillatorA},
           {"OscBCh", RenderHarness::oscillatorB},
           {"ModDCh", RenderHarness::directModulation},
           {"ModWCh", RenderHarness::wheelModulation},
           {"LFOCh", RenderHarness::lfo},
           {"MWSrc", RenderHarness::modWheelLane}});
    apply(harness, findPart(module, "OscA"), circuit);
    apply(harness, findPart(module, "OscB"), circuit);
}

// The names given here matter later: wireMonophonic() finds the parts as "OscA" and "OscB", and
// the circuit's values would land on the module if they were missing.
inline Vantor_VCO1& addMonophonic(RenderHarness& harness, const Settings& circuit) {
    auto& module =
        harness.add<Vantor_VCO1>("Oscs: Oscillators", "OscA: Oscillator A", "OscB: Oscillator B");
    wireMonophonic(harness, module, circuit);
    return module;
}

// Same order as in wireMonophonic(), but with two key lanes, and without an LFO channel or a mod
// wheel source.
inline void wirePolyphonic(RenderHarness& harness, Vantor_VCO5& module, const Settings& circuit) {
    module.setKeyLanes(RenderHarness::keyLane, RenderHarness::plainKeyLane);
    harness.start();
    apply(harness, module,
          {{"OscACh", RenderHarness::oscillatorA},
           {"OscBCh", RenderHarness::oscillatorB},
           {"VModCh", RenderHarness::directModulation},
           {"GModCh", RenderHarness::wheelModulation}});
    apply(harness, findPart(module, "OscA"), circuit);
    apply(harness, findPart(module, "OscB"), circuit);
}

// Adds the module and wires it, which also starts the harness, so anything that must be in place
// before the start has to be done before this call.
inline Vantor_VCO5& addPolyphonic(RenderHarness& harness, const Settings& circuit) {
    auto& module = harness.add<Vantor_VCO5>();
    wirePolyphonic(harness, module, circuit);
    return module;
}

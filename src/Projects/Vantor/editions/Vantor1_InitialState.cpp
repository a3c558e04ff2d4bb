// What a new instance runs, and how it sounds.
#include "AM_STD/AM_Trace.h"
#include "AudioModulesFrame/modules/AM_MainCircuit.h"
#include "AudioModulesFrame/parameters/AM_ParaMan.h"
#include "Projects/Vantor/editions/BuiltInPresets.h"
#include "Projects/Vantor/editions/Vantor1_AudioMan.h"

#include <span>
#include <string_view>

namespace {

// Events reach the modules in the order in which they were created; here they render so that each
// finds what it reads. Those that aren't named have nothing to render.
constexpr const char* monophonicOrder[] = {"Merge", "Hold",    "KCLK",   "HCLK",    "LFO",
                                           "MIDI",  "ZuraEnv", "FEnv",   "AEnv",    "Oscs",
                                           "MIX",   "Filter",  "FXGrid", "Globals", "OutLim"};
constexpr const char* multiOutputOrder[] = {"In",  "GateAD", "TrigAD", "PitchAD", "KCLK",  "HCLK",
                                            "LFO", "Merge",  "Hold",   "MIDI",    "Env1",  "Env2",
                                            "VCO", "MIX",    "VCF",    "Out",     "OutLim"};

// The parameter manager, 4 matrices and 16 modulators come before all others.
constexpr uint32_t numOfModulation = 21;

void setOrder(AM_CircuitObject& circuit, uint32_t numFirst, std::span<const char* const> names) {
    circuit.setNumToRun(numFirst);
    for (const char* const name : names)
        circuit.setModule(name, 0, 0);
}

// Measurements need the same sound every time.
constexpr std::string_view testHost = "Vantor Test";

}  // namespace

void Vantor1_AudioMan::setInitialState() {
    if (getEdition() == Edition::vantor1)
        setOrder(*getRootCircuit(), numOfModulation, monophonicOrder);
    else if (getEdition() == Edition::vantor1M)
        setOrder(*getRootCircuit(), 1, multiOutputOrder);
    AM_AudioMan::setInitialState();

    const size_t numPresets = countBuiltInPresets(getEdition());
    if (numPresets == 0)
        return;
    // Which one it is depends on where the instance happens to lie in memory.
    constexpr size_t spread = 4711;
    size_t choice = reinterpret_cast<uintptr_t>(this) / spread;
    if (getHostName().starts_with(testHost)) {
        AM_STD::trace("bypassing random init preset!");
        choice = 1;
    }
    setStateInfo(getBuiltInPreset(getEdition(), choice % numPresets), LoadMode::preset);
}

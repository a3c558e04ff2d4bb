// What a new instance runs, and how it sounds.
#include "AM_STD/AM_Trace.h"
#include "AudioModulesFrame/engine/AM_EngineHost.h"
#include "AudioModulesFrame/engine/AM_EngineStates.h"
#include "AudioModulesFrame/modules/AM_MainCircuit.h"
#include "AudioModulesFrame/modules/AM_ParameterProcessor.h"
#include "AudioModulesFrame/parameters/AM_ParaMan.h"
#include "Projects/Vantor/editions/BuiltInPresets.h"
#include "Projects/Vantor/editions/Vantor1_AudioMan.h"

#include <span>
#include <string_view>

namespace {

// Events reach the modules in the order in which they were created; here they render so that each
// finds what it reads. Those that aren't named render last.
constexpr const char* monophonicOrder[] = {"Merge", "Hold",    "KCLK",   "HCLK",    "LFO",
                                           "MIDI",  "ZuraEnv", "FEnv",   "AEnv",    "Oscs",
                                           "MIX",   "Filter",  "FXGrid", "Globals", "OutLim"};
constexpr const char* multiOutputOrder[] = {"In",  "GateAD", "TrigAD", "PitchAD", "KCLK",  "HCLK",
                                            "LFO", "Merge",  "Hold",   "MIDI",    "Env1",  "Env2",
                                            "VCO", "MIX",    "VCF",    "Out",     "OutLim"};

// The parameter manager and what modulates come before all others.
uint32_t countModulation(const AM_CircuitObject& circuit) {
    uint32_t count = 1;
    const AM_AudioObject* module = circuit.getFirstChildModule()->getNextModule();
    for (; dynamic_cast<const AM_ParameterProcessor*>(module); module = module->getNextModule())
        ++count;
    return count;
}

void setOrder(AM_CircuitObject& circuit, std::span<const char* const> names) {
    circuit.setNumToRun(countModulation(circuit));
    for (const char* const name : names)
        circuit.setModule(name, 0, 0);
    circuit.setRemainingModules();
}

}  // namespace

void Vantor1_AudioMan::setInitialState() {
    if (getEdition() == Edition::vantor1)
        setOrder(*getRootCircuit(), monophonicOrder);
    else if (getEdition() == Edition::vantor1M)
        setOrder(*getRootCircuit(), multiOutputOrder);
    AM_AudioMan::setInitialState();

    const size_t numPresets = countBuiltInPresets(getEdition());
    if (numPresets == 0)
        return;
    // Which one it is depends on where the instance happens to lie in memory.
    constexpr size_t spread = 4711;
    size_t choice = reinterpret_cast<uintptr_t>(this) / spread;
    if (host().traits().needsSameSound) {
        AM_STD::trace("bypassing random init preset!");
        choice = 1;
    }
    states().setStateInfo(getBuiltInPreset(getEdition(), choice % numPresets), LoadMode::preset);
}

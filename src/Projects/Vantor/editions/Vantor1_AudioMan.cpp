// An edition's description, and what its engine does while it runs.
#include "Projects/Vantor/editions/Vantor1_AudioMan.h"

#include "AM_STD/AM_Trace.h"
#include "AudioModulesFrame/engine/AM_EngineParameters.h"
#include "AudioModulesFrame/engine/AM_MainThread.h"
#include "AudioModulesFrame/modules/AM_MainCircuit.h"
#include "AudioModulesFrame/modules/AM_ParaMod.h"
#include "AudioModulesFrame/preferences/AM_PreferencesAudio.h"
#include "ObjectLibrary/MidiModules/voices/SimpleBufferedVoiceCircuit.h"
#include "Projects/Vantor/editions/PublicParameters.h"

#include <algorithm>

namespace {

// Of the root circuit; the modules meet in these scratch channels.
constexpr uint32_t engineChannels = 20;
constexpr uint32_t multiOutputChannels = 8;

}  // namespace

Vantor1_AudioMan::Vantor1_AudioMan(uint32_t pluginCode) : AM_AudioMan(nullptr, engineChannels) {
    registerProduct();
    setPluginId(pluginCode);

    ProcessDescription& description = getProcessDescription();
    description.makerName = productMaker;
    description.productName = productName;
    description.presetVersion = productVersion;
    description.modulePrefixedParameterNames = true;
    switch (getEdition()) {
        case Edition::vantor1:
            describeEdition("Vantor-1", "Vantor-1");
            AM_STD::trace("Vantor-1 ID %X", pluginCode);
            break;
        case Edition::vantor5:
            describeEdition("Vantor-5", "Vantor-5");
            AM_STD::trace("Vantor-5 ID %X", pluginCode);
            break;
        case Edition::vantor1M:
            describeMultiOutputs();
            describeEdition("Vantor-1M", "Vantor-1 Multi I/O");
            break;
    }
}

void Vantor1_AudioMan::describeEdition(const char* name, const std::string& shownName) {
    ProcessDescription& description = getProcessDescription();
    description.subProductName = name;
    description.displayName = shownName + " " + AM_VersionInfo(productVersion).text;
    AM_STD::trace("ProcessDescription.inputBusses %d", description.inputBusses);
    AM_STD::trace("ProcessDescription.channelsPerBus %d", description.channelsPerBus);
    AM_STD::trace("ProcessDescription.outputBusses %d", description.outputBusses);
}

// Factories don't offer this edition, so no plug-in definition describes it.
void Vantor1_AudioMan::describeMultiOutputs() {
    ProcessDescription& description = getProcessDescription();
    description.inputBusses = 1;
    description.outputBusses = 1;
    description.channelsPerBus = multiOutputChannels;
    description.secondChannelCount = multiOutputChannels;
    description.isInstrument = true;
    description.hasModSources = true;
    output().setDirectRouting(true);
}

void Vantor1_AudioMan::preferenceChanged(const AudioPrefEnum& preference) {
    if (modules_.voiceCircuit && preference.getKey() == std::string_view("Number Of Threads"))
        modules_.voiceCircuit->setNumThreadsUsed(static_cast<uint32_t>(preference.getIndex()));
}

// Whoever builds a pluck from "init" and arpeggiates it wants every note to be struck.
void Vantor1_AudioMan::applyPluginInitState(const char*) {
    if (getEdition() != Edition::vantor5)
        parameters().setParameterValue(parameters().findParameter("MIDI", "Trigger")->ParamID,
                                       1.0f);
}

// Each modulated parameter has a modulator of its own while it is moved. When all are taken, the
// one that has been quiet for longest changes over.
void Vantor1_AudioMan::setNoteParameterModulation(AM_ParamIndex parameter, float amount, int32_t,
                                                  int16_t channel, int16_t key,
                                                  uint32_t timestamp) {
    AM_PolyModulationSlots& slots = getRootCircuit()->getParaModList();
    if (slots.modulators.empty())
        return;
    const uint64_t now = getGlobalData()->subBlockCounter + timestamp / AM_SIZE_SUBBLOCK;
    bool isRerouted = false;
    if (now > slots.lastRefresh) {
        for (AM_ParaMod* const modulator : slots.modulators) {
            if (!modulator->purgeZeroValues())
                continue;
            modulator->setTargetParameter(-1);
            modulator->reset();
            isRerouted = true;
        }
        slots.lastRefresh = now;
    }

    const auto target = static_cast<int32_t>(parameter);
    auto chosen = std::ranges::find(slots.modulators, target, &AM_ParaMod::getTargetParameter);
    if (chosen == slots.modulators.end()) {
        chosen = std::ranges::find(slots.modulators, -1, &AM_ParaMod::getTargetParameter);
        if (chosen == slots.modulators.end())
            chosen = std::ranges::min_element(slots.modulators, {}, &AM_ParaMod::getLastStamp);
        (*chosen)->setTargetParameter(target);
        isRerouted = true;
    }
    (*chosen)->setModValue(channel, key, amount, now);
    if (isRerouted)
        output().requestRunLists();
}

std::string Vantor1_AudioMan::getPublicParameters() const {
    return listPublicParameters(getEdition());
}

void Vantor1_AudioMan::timerTick(float) {
    mainThread().sendHostNotification(AM_HostNotification::keyStates, 0);
}

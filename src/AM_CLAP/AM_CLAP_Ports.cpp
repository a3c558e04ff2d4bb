/*
 * Answers a host's questions about ports from the definition's fixed limits and the channel count
 * chosen last. That count changes only in selectConfiguration, to which the constructor, a choice
 * by id and apply all lead. Requests for single ports first pass canApply, which tests each with
 * canServe, and then become one configuration id, because the main ports and the side chain share
 * one channel count. A refused choice leaves the count as it was.
 */
#include "AM_CLAP/AM_CLAP_Ports.h"

#include "AM_Files/AM_String.h"
#include "AM_STD/AM_Trace.h"
#include "AudioModulesFrame/description/AM_PluginDefinition.h"

#include <algorithm>
#include <array>

namespace {

// By the number of channels, from 1.
constexpr std::array<const char*, 8> layoutNames{"Mono", "Stereo", "LRC", "LRC+LFE",
                                                 "5.0",  "5.1",    "6.0", "7.1"};

// Left, right, centre, low frequencies, back left and right, side left and right.
constexpr std::array<uint8_t, 8> surroundOrder{0, 1, 2, 3, 4, 5, 9, 10};

// From 3 channels up, everything counts as surround.
const char* getPortType(uint32_t numChannels) {
    return numChannels == 1   ? Clap::portMono
           : numChannels == 2 ? Clap::portStereo
                              : Clap::portSurround;
}

// The null test comes first, since comparing a null pointer with a string_view is undefined. The
// comparison goes by the text, not by the pointer.
bool isType(const Clap::PortConfigurationRequest& request, std::string_view type) {
    return request.portType && request.portType == type;
}

// A request without a map fails. The size test has to precede std::equal, which would otherwise
// run past the end of surroundOrder. Six channels, for example, must come as 0, 1, 2, 3, 4, 5.
bool hasOurOrder(const Clap::PortConfigurationRequest& request) {
    const auto* const map = static_cast<const uint8_t*>(request.details);
    return map && request.channelCount <= surroundOrder.size() &&
           std::equal(map, map + request.channelCount, surroundOrder.begin());
}

}  // namespace

AM_CLAP_Ports::AM_CLAP_Ports(const PluginDefinition& definition) : definition_(definition) {
    // Id 1 is stereo, id 0 mono. With channelsPerBus at 0 even id 0 is refused, and numChannels_
    // keeps its initial 1.
    if (!selectConfiguration(definition.channelsPerBus >= 2 ? 1 : 0))
        AM_STD::trace("CLAP: Failed to set default audio port configuration!");
}

// ---- audio ports -------------------------------------------------------------------------------

uint32_t AM_CLAP_Ports::countAudioPorts(bool isInput) const {
    return isInput ? definition_.inputBusses : definition_.outputBusses;
}

bool AM_CLAP_Ports::getAudioPort(uint32_t index, bool isInput, Clap::AudioPortInfo* info) const {
    const bool isSideChain = isInput && index == 1;
    // Besides the main ports only input 1 passes, so an output with index 1 is refused whatever
    // outputBusses says.
    if (!info || index >= countAudioPorts(isInput) || (index > 0 && !isSideChain))
        return false;
    info->id = index;
    AM_STD::copyText(isSideChain ? "Auxiliary"
                     : isInput   ? "Main Input"
                                 : "Main Output",
                     info->name);
    info->flags = isSideChain ? 0 : Clap::mainPort;
    info->channelCount = numChannels_;
    info->portType = getPortType(numChannels_);
    // Without a pair, the host is not offered one shared buffer for an input and an output.
    info->inPlacePair = Clap::invalidId;
    return true;
}

// ---- configurations ----------------------------------------------------------------------------

uint32_t AM_CLAP_Ports::countConfigurations() const {
    return definition_.channelsPerBus;
}

bool AM_CLAP_Ports::getConfiguration(uint32_t index,
                                     Clap::PortsConfiguration* configuration) const {
    if (!configuration || index >= countConfigurations())
        return false;
    // Should channelsPerBus exceed 8, the ids from 8 on have no name; this keeps the lookup below
    // inside the array.
    if (index >= layoutNames.size()) {
        AM_STD::trace("Unknown configuration!");
        return false;
    }
    const uint32_t numChannels = index + 1;
    const bool hasInput = definition_.inputBusses > 0;
    const bool hasOutput = definition_.outputBusses > 0;
    *configuration = {};
    configuration->id = index;
    AM_STD::copyText(layoutNames[index], configuration->name);
    configuration->inputPortCount = definition_.inputBusses;
    configuration->outputPortCount = definition_.outputBusses;
    configuration->hasMainInput = hasInput;
    // A side without busses reports 0 channels and a null type, whatever the index.
    configuration->mainInputChannels = hasInput ? numChannels : 0;
    configuration->mainInputType = hasInput ? getPortType(numChannels) : nullptr;
    configuration->hasMainOutput = hasOutput;
    configuration->mainOutputChannels = hasOutput ? numChannels : 0;
    configuration->mainOutputType = hasOutput ? getPortType(numChannels) : nullptr;
    return true;
}

bool AM_CLAP_Ports::selectConfiguration(uint32_t id) {
    // Filled only to learn whether the id is valid.
    Clap::PortsConfiguration configuration;
    if (!getConfiguration(id, &configuration))
        return false;
    numChannels_ = id + 1;
    AM_STD::trace("AM_CLAP_Plugin::audioPortsSetConfig set to ID %d", id);
    return true;
}

// All ports have the same number of channels.
bool AM_CLAP_Ports::canApply(const Clap::PortConfigurationRequest* requests, uint32_t count) const {
    if (!requests)
        return count == 0;
    // Takes the first count that isn't 0 and holds the later ones to it: 0, 2, 2 passes, while 2,
    // 1 doesn't. Requests for 0 channels fit any count.
    uint32_t numChannels = 0;
    return std::all_of(requests, requests + count, [&](const auto& request) {
        if (numChannels == 0)
            numChannels = request.channelCount;
        return (request.channelCount == 0 || request.channelCount == numChannels) &&
               canServe(request);
    });
}

bool AM_CLAP_Ports::canServe(const Clap::PortConfigurationRequest& request) const {
    if (request.channelCount > definition_.channelsPerBus)
        return false;
    // Ambisonics is merely traced; the request goes on to the index tests and passes or fails by
    // them.
    if (isType(request, Clap::portAmbisonic))
        AM_STD::trace(
            "AM_CLAP_Plugin::configurableAudioPortsCanApplyConfiguration: Received ambisonics "
            "request. Not supported but will continue to process.");
    if (request.isInput && request.portIndex > 1) {
        AM_STD::trace(
            "AM_CLAP_Plugin::configurableAudioPortsCanApplyConfiguration: Received port index %d "
            "as input. We don't yet support more than two input ports!",
            request.portIndex);
        return false;
    }
    if (!request.isInput && request.portIndex != 0) {
        AM_STD::trace(
            "AM_CLAP_Plugin::configurableAudioPortsCanApplyConfiguration: Received port index %d "
            "as output. We don't yet support more than one output port!",
            request.portIndex);
        return false;
    }
    // Only surround requests need a channel map; other types pass here with their details unread.
    return !isType(request, Clap::portSurround) || hasOurOrder(request);
}

// The count is tested first because requests[0] is read. If that first request has 0 channels, the
// subtraction wraps to 4294967295, an id that selectConfiguration refuses.
bool AM_CLAP_Ports::apply(const Clap::PortConfigurationRequest* requests, uint32_t count) {
    return count > 0 && canApply(requests, count) &&
           selectConfiguration(requests[0].channelCount - 1);
}

// ---- note ports --------------------------------------------------------------------------------

bool AM_CLAP_Ports::getNotePort(uint32_t index, bool isInput, Clap::NotePortInfo* info) const {
    if (!info || index >= countNotePorts(isInput))
        return false;
    *info = {};
    info->supportedDialects = Clap::DialectClap | Clap::DialectMidi | Clap::DialectMpe;
    info->preferredDialect = Clap::DialectClap;
    AM_STD::copyText("MIDI Input", info->name);
    return true;
}

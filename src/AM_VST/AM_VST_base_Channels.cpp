// The channels of a VST 2 instance: their names, and how many of them the host uses.
#include "AM_STD/AM_Text.h"
#include "AM_STD/AM_Trace.h"
#include "AM_VST/AM_VST_base.h"

#include <algorithm>

namespace {

Vst2::ArrangementType findArrangementType(int32_t numChannels) {
    switch (numChannels) {
        case 0:
        case 1:
            return Vst2::Mono;
        case 2:
            return Vst2::Stereo;
        case 6:
            return Vst2::Surround51;
        case 8:
            return Vst2::Music71;
        default:
            AM_STD::trace("WRONG NUMBER OF CHANNELS - FLEASE PIX!");
            return Vst2::Mono;
    }
}

Vst2::SpeakerArrangement makeArrangement(int32_t numChannels) {
    Vst2::SpeakerArrangement arrangement{};
    arrangement.type = findArrangementType(numChannels);
    arrangement.numChannels = numChannels;
    return arrangement;
}

// Takes over what the host wants. False when that is more than there is; then everything counts.
bool arrange(const Vst2::SpeakerArrangement& wanted, int32_t available,
             Vst2::SpeakerArrangement& arrangement) {
    if (wanted.numChannels < 0 || wanted.numChannels > available) {
        arrangement = makeArrangement(available);
        return false;
    }
    arrangement = {wanted.type, wanted.numChannels, {}};
    const int32_t numSpeakers = std::min<int32_t>(wanted.numChannels, std::size(wanted.speakers));
    std::copy_n(wanted.speakers, numSpeakers, arrangement.speakers);
    return true;
}

// `number` is what the long name counts, from 0 or from 1.
void describePin(Vst2::PinProperties& pin, const std::string& product, const char* side,
                 int32_t number) {
    AM_STD::sprintf(pin.label, "%s-%s%d", product, side, number);
    AM_STD::sprintf(pin.shortLabel, "%s%d", product.substr(0, 6), number);
}

}  // namespace

void AM_VST_base::arrangeChannels() {
    AM_STD::trace("ProcessDescription->inputBusses = %d",
                  engine_.getProcessDescription().inputBusses);
    AM_STD::trace("setNumInputs ( %d );\n", effect_.numInputs);
    AM_STD::trace("setNumOutputs ( %d );\n", effect_.numOutputs);
    inputs_ = makeArrangement(effect_.numInputs);
    outputs_ = makeArrangement(effect_.numOutputs);
}

bool AM_VST_base::getInputProperties(int32_t index, Vst2::PinProperties& pin) const {
    if (index < 0 || index >= effect_.numInputs)
        return false;
    describePin(pin, getEffectName(), "In", index);
    pin.flags = getPinFlags(inputs_, index);
    return true;
}

bool AM_VST_base::getOutputProperties(int32_t index, Vst2::PinProperties& pin) const {
    if (index < 0 || index >= effect_.numOutputs)
        return false;
    describePin(pin, getEffectName(), "Out", index + 1);
    pin.flags = getPinFlags(outputs_, index);
    return true;
}

int32_t AM_VST_base::getPinFlags(const Vst2::SpeakerArrangement& arrangement, int32_t index) const {
    const auto channelsPerBus =
        static_cast<int32_t>(engine_.getProcessDescription().channelsPerBus);
    const bool startsPair = arrangement.type == Vst2::Stereo && index % channelsPerBus == 0;
    return Vst2::IsActive | (startsPair ? Vst2::IsStereo : 0);
}

bool AM_VST_base::setSpeakerArrangement(const Vst2::SpeakerArrangement& input,
                                        const Vst2::SpeakerArrangement& output) {
    AM_STD::trace(
        "AM_VST_base::setSpeakerArrangement, pluginInput->numChannels = %d, "
        "ProcessDescription->channelsPerBus * ProcessDescription->inputBusses = %d",
        input.numChannels, effect_.numInputs);
    const bool takesInput = arrange(input, effect_.numInputs, inputs_);
    const bool takesOutput = arrange(output, effect_.numOutputs, outputs_);
    AM_STD::trace(
        "resulting in SpeakerArrangement plugInput->numChannels %d - plugOutput->numChannels %d",
        inputs_.numChannels, outputs_.numChannels);
    return takesInput && takesOutput;
}

bool AM_VST_base::getSpeakerArrangement(Vst2::SpeakerArrangement*& input,
                                        Vst2::SpeakerArrangement*& output) {
    input = effect_.numInputs > 0 ? &inputs_ : nullptr;
    output = &outputs_;
    return true;
}

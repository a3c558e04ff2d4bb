// The channel layouts: from stereo and mono to surround with its centre and low-frequency channel.
#include "AudioModulesFrame/blocks/AM_ChannelSettings.h"

#include "AM_STD/AM_Trace.h"
#include "AudioModulesFrame/basics/AM_GlobalData.h"

namespace {

constexpr int numChannels = AM_ChannelSettings::maximumChannels;
constexpr int none = AM_ChannelSettings::none;

// Values of the core parameter "ChLay".
enum Layout {
    automatic,
    multichannel,
    stereo12,
    stereo34,
    stereo56,
    stereo78,
    mono,
    stereoSurround,
    monoSurround
};
// Values of "SurrO": what happens to the channels 3 (centre) and 4 (low frequencies).
enum Surround { allChannels, noLFE, dryCentreAndLFE };

bool isShared(float* const* channels, int count) {
    return count == 1 || channels[0] == channels[1];
}

// A stereo host gets the stereo layout and a mono host the mono one, whatever was chosen.
Layout chooseLayout(const globalData& globals) {
    const auto chosen = static_cast<Layout>(globals.channelLayout);
    if (globals.numOutputs >= 3)
        return chosen;
    if (isShared(globals.outputs, globals.numOutputs))
        return mono;
    return globals.numOutputs == 2 && chosen != mono && chosen != monoSurround ? stereo12 : chosen;
}

// Pairs from `channel` on, each one further from the centre than the one before.
void setPairPositions(AM_ChannelSettings& settings, int channel, float distance) {
    for (; distance <= 7.0f && channel + 1 < numChannels; channel += 2, distance += 1.0f) {
        settings.positions[channel] = -distance;
        settings.positions[channel + 1] = distance;
    }
}

void setSurroundPositions(AM_ChannelSettings& settings, int firstPair, float narrowing = 0.0f) {
    settings.positions[0] = narrowing - 1.0f;
    settings.positions[1] = 1.0f - narrowing;
    settings.positions[2] = 0.0f;
    settings.positions[3] = 0.0f;
    setPairPositions(settings, firstPair, 2.0f - narrowing);
}

void passThrough(AM_ChannelSettings& settings, int channel) {
    settings.outputMap[channel] = none;
    settings.passThrough[channel] = true;
}

void setAutomatic(AM_ChannelSettings& settings, const globalData& globals) {
    const bool hasLFE = globals.hasLFE != 0;
    switch (globals.surroundOptions) {
        case allChannels:
            setSurroundPositions(settings, globals.numInputs & 1 ? 3 : 4);
            break;
        case noLFE:
            if (hasLFE) {
                passThrough(settings, 3);
                settings.inputMap[3] = 2;
                settings.layoutCode = 1.0f;
            }
            setSurroundPositions(settings, hasLFE ? 4 : 3);
            break;
        case dryCentreAndLFE: {
            // The channels behind the dry ones move up in the engine.
            const int numDry = hasLFE ? 2 : 1;
            for (int dry = 2; dry < 2 + numDry; ++dry)
                passThrough(settings, dry);
            for (int channel = 2; channel + numDry < numChannels; ++channel) {
                const int host = channel + numDry;
                settings.inputMap[channel] = globals.inputs[host] ? host : none;
                settings.outputMap[host] = globals.outputs[host] ? channel : none;
            }
            setSurroundPositions(settings, 4 - numDry, 0.5f);
            settings.layoutCode = 2.0f;
            break;
        }
        default:
            AM_STD::trace("AM_AudioMan::handleMultichannelSettings:: Unhandled case!");
            if (hasLFE)
                passThrough(settings, 3);
            setSurroundPositions(settings, 4);
    }
}

// The engine renders one pair of the host's channels; the others pass through.
void setStereoPair(AM_ChannelSettings& settings, const globalData& globals, int first) {
    settings.inputMap.fill(none);
    for (int channel = 0; channel < numChannels; ++channel)
        passThrough(settings, channel);
    for (int side = 0; side < 2; ++side) {
        const int channel = first + side;
        settings.inputMap[side] =
            globals.inputs[channel] ? channel : (side == 1 ? settings.inputMap[0] : none);
        settings.passThrough[channel] = false;
        settings.outputMap[channel] = globals.outputs[channel] ? side : none;
    }
    settings.positions[0] = -1.0f;
    settings.positions[1] = 1.0f;
}

void setMono(AM_ChannelSettings& settings, globalData& globals) {
    for (int channel = 0; channel < numChannels; ++channel) {
        settings.inputMap[channel] = globals.inputs[channel] ? 0 : none;
        settings.outputMap[channel] = globals.outputs[channel] ? 0 : none;
    }
    settings.positions.fill(0.0f);
    globals.monoOutput = 1;
}

// A stereo or mono input feeds every channel of a surround output.
void spreadInputs(AM_ChannelSettings& settings, const globalData& globals, int numSources) {
    for (int channel = numSources; channel < numChannels; ++channel) {
        if (globals.outputs[channel])
            settings.inputMap[channel] = channel % numSources;
    }
    if (globals.surroundOptions > allChannels && globals.hasLFE)
        passThrough(settings, 3);
    if (globals.surroundOptions == dryCentreAndLFE)
        passThrough(settings, 2);
    setSurroundPositions(settings, 4);
}

}  // namespace

void AM_ChannelSettings::setStereo(const globalData& globals) {
    inputMap.fill(none);
    outputMap.fill(none);
    passThrough.fill(false);
    inputMap[0] = globals.inputs[0] ? 0 : none;
    inputMap[1] = globals.inputs[1] ? 1 : inputMap[0];
    outputMap[0] = 0;
    sumsToMono = !globals.outputs[1] || globals.outputs[0] == globals.outputs[1];
    if (!sumsToMono)
        outputMap[1] = 1;
}

void AM_ChannelSettings::setDirect(const globalData& globals,
                                   const std::array<uint32_t, maximumChannels>& outputs,
                                   std::bitset<maximumChannels> voltages) {
    voltageOutputs = voltages;
    for (int channel = 0; channel < numChannels; ++channel) {
        inputMap[channel] = globals.inputs[channel] ? channel : none;
        outputMap[channel] =
            globals.outputs[channel] ? static_cast<int32_t>(outputs[channel]) : none;
    }
    passThrough.fill(false);
}

void AM_ChannelSettings::update(globalData& globals) {
    for (int channel = 0; channel < numChannels; ++channel) {
        inputMap[channel] = globals.inputs[channel] ? channel : none;
        outputMap[channel] = globals.outputs[channel] ? channel : none;
    }
    passThrough.fill(false);
    layoutCode = static_cast<float>(globals.numInputs & 1);
    globals.monoOutput = 0;
    globals.monoInput = globals.numInputs < 3 && isShared(globals.inputs, globals.numInputs);

    const int chosen = globals.channelLayout;
    if (chosen == automatic || chosen == stereoSurround || chosen == monoSurround) {
        globals.hasCentre = globals.numInputs > 2;
        globals.hasLFE = globals.numInputs == 4 || globals.numInputs == 6 || globals.numInputs == 8;
    }
    const Layout layout = chooseLayout(globals);
    switch (layout) {
        case automatic:
            setAutomatic(*this, globals);
            break;
        case multichannel:
            for (int channel = 0; channel < numChannels; ++channel)
                positions[channel] = static_cast<float>(channel);
            layoutCode = 8.0f;
            break;
        case stereo12:
        case stereo34:
        case stereo56:
        case stereo78:
            setStereoPair(*this, globals, (layout - stereo12) * 2);
            layoutCode = 3.0f + static_cast<float>(layout - stereo12);
            break;
        case mono:
            setMono(*this, globals);
            layoutCode = 7.0f;
            break;
        case stereoSurround:
            spreadInputs(*this, globals, 2);
            layoutCode = 9.0f;
            break;
        case monoSurround:
            spreadInputs(*this, globals, 1);
            layoutCode = 10.0f;
            break;
    }
    globals.channelPositions = positions.data();
}

// A bypassed instance: its input passes, and nothing hangs afterwards.
#include "AudioModulesFrame/engine/AM_AudioManager.h"
#include "AudioModulesFrame/engine/AM_EngineHost.h"

#include <algorithm>
#include <bit>

// What the host sends in comes out; an output without an input is silent.
void AM_EngineOutput::passBypassedBlock() {
    wasBypassed_ = true;
    const int32_t numSamples = globals_->hostBlockSamples;
    for (size_t channel = 0; channel < AM_MAX_HOST_CHANNELS; ++channel) {
        float* const output = globals_->outputs[channel];
        const float* input = globals_->inputs[channel];
        if (!input && channel == 1)
            input = globals_->inputs[0];
        if (output && !input)
            std::fill_n(output, numSamples, 0.0f);
        else if (output && output != input)
            std::copy_n(input, numSamples, output);
    }
}

// The events of the bypassed blocks are lost, note-offs included.
void AM_EngineOutput::silenceAllNotes() {
    constexpr int32_t numMidiChannels = 16;
    constexpr float allNotesOff = 123.0f;
    for (int32_t channel = 0; channel < numMidiChannels; ++channel)
        manager_.events().sendMidiEvent(
            AM_MidiEvent::make(AMET_AllNotesOff, channel, allNotesOff, 0.0f, 0), 0);
}

void AM_EngineOutput::createSampleDelays() {
    const auto size = static_cast<int>(
        std::bit_ceil(manager_.host().getModuleLatency() + AM_HostStream::latency + 1));
    for (int32_t channel = 0; channel < getNumHostChannels(); ++channel)
        sampleDelays_[channel] = std::make_unique<sampleDelay>(size);
}

void AM_EngineOutput::bypassThroughSampleDelays() {
    const int32_t numSamples = globals_->hostBlockSamples;
    int numPassed = 0;
    for (; numPassed < getNumHostChannels(); ++numPassed) {
        const float* const input = globals_->inputs[numPassed];
        float* const output = globals_->outputs[numPassed];
        sampleDelay* const delay = sampleDelays_[numPassed].get();
        if (!input || !output || !delay)
            break;
        delay->set(
            static_cast<int>(std::atomic_ref(manager_.getProcessDescription().latency).load()));
        for (int32_t i = 0; i < numSamples; ++i) {
            delay->write(input[i]);
            output[i] = delay->tap(delay->length());
        }
    }
    meters_.clear(numPassed);
}

void AM_EngineOutput::writeSampleDelays() {
    for (int32_t channel = 0; channel < getNumHostChannels(); ++channel) {
        const float* const input = globals_->inputs[channel];
        sampleDelay* const delay = sampleDelays_[channel].get();
        if (!input || !delay)
            continue;
        for (int32_t i = 0; i < globals_->hostBlockSamples; ++i)
            delay->write(input[i]);
    }
}

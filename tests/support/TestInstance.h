// An engaged instance with one module that counts samples and notes what reaches it.
#pragma once

#include "AudioModulesFrame/engine/AM_AudioManager.h"

#include <algorithm>
#include <cstdint>
#include <utility>
#include <vector>

// Writes the number of each sample that it renders to the left channel, its negative to the right.
class SampleCounter : public AM_AudioObject {
public:
    struct Event {
        int32_t type;
        float field1;
        float field2;
        uint32_t sample;  // of the engine, from 0
    };
    struct Request {
        uint32_t request;
        int32_t value;
        uint32_t sample;
        bool operator==(const Request&) const = default;
    };

    explicit SampleCounter(AM_AudioMan* owner) : AM_AudioObject(owner, "Count: Sample Counter") {
        addTypeFlags(AM_TYPE_MidiEvents);
        setNumChannels(2);
        heard.reserve(1 << 20);
        events.reserve(1 << 12);
        requests.reserve(1 << 12);
    }

    void process(uint32_t first, uint32_t count, circuitModule&, globalData& globals) override {
        float* const left = globals.channelOut(0, 0);
        float* const right = globals.channelOut(0, 1);
        for (uint32_t i = first * AM_SIZE_SUBBLOCK; i < (first + count) * AM_SIZE_SUBBLOCK; ++i) {
            if (heard.size() < heard.capacity())
                heard.push_back(left[i]);
            left[i] = output != 0.0f ? output : static_cast<float>(++numRendered);
            right[i] = left[i] * rightGain;
        }
    }
    void handleValues(int32_t type, int32_t, float field1, float field2, uint32_t offset) override {
        if (events.size() < events.capacity())
            events.push_back({type, field1, field2, numRendered + offset});
    }
    void handleRequest(uint32_t request, int32_t value) override {
        if (requests.size() < requests.capacity())
            requests.push_back({request, value, numRendered});
    }
    void reset() override { ++numResets; }

    uint32_t numRendered = 0;
    int numResets = 0;
    float output = 0.0f;  // in place of the count
    float rightGain = -1.0f;
    std::vector<float> heard;
    std::vector<Event> events;
    std::vector<Request> requests;
};

class TestInstance : public AM_AudioMan {
public:
    explicit TestInstance(uint32_t channelsPerBus = 2) {
        getProcessDescription().channelsPerBus = channelsPerBus;
        engage();
        getGlobalData()->setSampleRate(48000.0);
    }
    void createModules() override { addModule(counter = new SampleCounter(this)); }

    // Renders one block in place; channels that are empty are missing.
    void renderBlock(std::vector<std::vector<float>>& channels) {
        globalData& globals = *getGlobalData();
        for (size_t channel = 0; channel < AM_MAX_HOST_CHANNELS; ++channel) {
            const bool exists = channel < channels.size() && !channels[channel].empty();
            globals.inputs[channel] = exists ? channels[channel].data() : nullptr;
            globals.outputs[channel] = globals.inputs[channel];
        }
        globals.hostBlockSamples = static_cast<int32_t>(channels[0].size());
        render();
        std::fill_n(globals.inputs, AM_MAX_HOST_CHANNELS, nullptr);
        std::fill_n(globals.outputs, AM_MAX_HOST_CHANNELS, nullptr);
    }
    // Renders silence in; returns what comes out on the left.
    std::vector<float> renderBlock(int samples) {
        std::vector<std::vector<float>> channels(2, std::vector<float>(samples));
        renderBlock(channels);
        return std::move(channels[0]);
    }

    SampleCounter* counter = nullptr;
};

// An engaged instance with modules of the test's own, rendered in blocks as by a host.
#pragma once

#include "AudioModulesFrame/engine/AM_AudioManager.h"
#include "AudioModulesFrame/engine/AM_EngineParameters.h"

#include <algorithm>
#include <functional>
#include <utility>
#include <vector>

class ModuleInstance : public AM_AudioMan {
public:
    static constexpr double sampleRate = 48000.0;
    static constexpr uint32_t engineChannels = 20;

    // The function adds the modules.
    explicit ModuleInstance(std::function<void(AM_AudioMan&)> addModules)
        : AM_AudioMan(nullptr, engineChannels), addModules_(std::move(addModules)) {
        engage();
        getGlobalData()->setSampleRate(sampleRate);
    }
    void createModules() override { addModules_(*this); }

    void set(const char* module, const char* parameter, float value) {
        parameters().setParameterValue(parameters().getParameterIndex(module, parameter), value);
    }

    // Returns the left output for an input that is the same on both channels.
    std::vector<float> play(std::vector<float> input) {
        constexpr size_t blockSize = 256;
        std::vector<float> right = input;
        globalData& globals = *getGlobalData();
        for (size_t start = 0; start < input.size(); start += blockSize) {
            globals.hostBlockSamples =
                static_cast<int32_t>(std::min(blockSize, input.size() - start));
            globals.inputs[0] = globals.outputs[0] = input.data() + start;
            globals.inputs[1] = globals.outputs[1] = right.data() + start;
            render();
        }
        return input;
    }
    void playSilence(double seconds) {
        play(std::vector<float>(static_cast<size_t>(seconds * sampleRate)));
    }

private:
    std::function<void(AM_AudioMan&)> addModules_;
};

// Tells whether somebody has moved a knob of some modules.
#pragma once

#include "AudioModulesFrame/modules/AM_AudioObject.h"

#include <algorithm>
#include <cstring>
#include <span>
#include <vector>

// Compares the parameter blocks, which also hold what automation, presets and ramps have changed.
// Modulation works on copies of them and doesn't count.
class AM_ParameterWatch {
public:
    // Before rendering, once the module has its parameter block.
    void add(const AM_AudioObject& module) {
        const std::span block(module.getParameterMemory(),
                              module.getParameterMemorySize() / sizeof(float));
        if (block.empty())
            return;
        blocks_.push_back(block);
        last_.insert(last_.end(), block.begin(), block.end());
    }

    // Audio thread: whether anything has changed since the last call.
    bool hasChanged() {
        bool result = false;
        float* last = last_.data();
        for (const std::span<const float> block : blocks_) {
            if (std::memcmp(last, block.data(), block.size_bytes()) != 0) {
                std::ranges::copy(block, last);
                result = true;
            }
            last += block.size();
        }
        return result;
    }

private:
    std::vector<std::span<const float>> blocks_;
    std::vector<float> last_;
};

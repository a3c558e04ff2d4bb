// A root circuit with modules, numbered, sized and rendered without an audio manager.
#pragma once

#include "AudioModulesFrame/basics/AM_Messages.h"
#include "AudioModulesFrame/modules/AM_Circuit.h"

#include <algorithm>
#include <memory>
#include <vector>

// Takes a tree through the steps in engage(): number the modules, size the buffers, assign memory,
// initialise, reset, and make the record that render() runs. Modules belong in the tree before
// engage(), and render() needs it to have run. root is declared last and so destroyed first, while
// the host and the memory handed to its modules still exist.
class ModuleTree {
public:
    static constexpr uint32_t numChannels = 4;

    explicit ModuleTree(std::unique_ptr<AM_CircuitObject> circuit =
                            std::make_unique<AM_CircuitObject>(nullptr, "main: Main", numChannels))
        : root(std::move(circuit)) {
        root->setHost(&host_);
    }

    template <typename Module>
    Module& add(std::unique_ptr<Module> module) {
        // Taken before release(), which empties the unique_ptr.
        Module& added = *module;
        root->add(module.release());
        return added;
    }

    // What the audio manager does when an instance engages.
    void engage() {
        sender_.setHost(&host_);
        uint32_t sources = 1;
        uint32_t modules = 0;
        uint32_t circuits = 0;
        // Numbering comes first, since the lanes below are sized by sources.
        sender_.sendMessage(0, AM_Message_NumberModSources{sources});
        sender_.sendMessage(0, AM_Message_NumberModules{modules});
        sender_.sendMessage(0, AM_Message_NumberCircuits{circuits});

        channels_.resize(numChannels * AM_SIZE_BUFFER);
        lanes_.resize(sources * AM_SIZE_LANE);
        globals.setSampleRate(48000.0);
        globals.channelBuffers = channels_.data();
        globals.numChannels = numChannels;
        globals.laneBuffers = lanes_.data();
        globals.numLanes = sources;
        globals.subBlocksInChunk = AM_SIZE_BUFFER / AM_SIZE_SUBBLOCK;

        const size_t parameterBytes = root->computeParameterMemorySize();
        const size_t stateBytes = root->computeStateMemorySize();
        // Rounds up with at least a byte to spare: with lines of 64 bytes, 100 bytes take 2 lines
        // and 128 take 3. Parameters lie first, the state directly behind them.
        memory_.resize((parameterBytes + stateBytes) / AM_CACHE_LINE + 1);
        std::byte* parameters = memory_[0].bytes;
        std::byte* state = parameters + parameterBytes;
        root->assignBuffers(state, parameters, globals);
        end = state;
        root->initializeAll();
        root->resetAll();
        record_ = AM_CircuitObject::makeRecord(*root, globals);
    }

    // Renders a chunk over channels that hold `input`; returns the first channel.
    const float* render(float input = 0.0f) {
        // The channels are input and output at once, so they are filled anew for each chunk. The
        // next call overwrites what the returned pointer shows.
        std::ranges::fill(channels_, input);
        record_.routine(0, AM_SIZE_BUFFER / AM_SIZE_SUBBLOCK, record_, globals);
        globals.subBlockCounter += AM_SIZE_BUFFER / AM_SIZE_SUBBLOCK;
        return channels_.data();
    }

    // Start of the last line, which is where the computed sizes end if their sum is a multiple of
    // the cache line. Needs engage() first.
    std::byte* memoryEnd() { return memory_[0].bytes + (memory_.size() - 1) * AM_CACHE_LINE; }

private:
    struct alignas(AM_CACHE_LINE) Line {
        std::byte bytes[AM_CACHE_LINE]{};
    };

    AM_ObjectHost host_{64};
    AM_Object sender_;
    std::vector<float> channels_;
    std::vector<float> lanes_;
    std::vector<Line> memory_;
    circuitModule record_;

public:
    globalData globals;
    std::byte* end = nullptr;  // where the last state block ends
    std::unique_ptr<AM_CircuitObject> root;
};

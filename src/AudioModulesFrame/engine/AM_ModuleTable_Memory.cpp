// The one block of memory that an instance renders in.
#include "AudioModulesFrame/engine/AM_AudioManager.h"
#include "AudioModulesFrame/engine/AM_ModuleTable.h"
#include "AudioModulesFrame/modules/AM_MainCircuit.h"

#include <algorithm>
#include <new>

namespace {

// Hands out parts of a block, each starting on a cache line. Without a block it only measures.
class BlockLayout {
public:
    explicit BlockLayout(std::byte* block = nullptr) : block_(block) {}

    // Elements start as Type().
    template <typename Type>
    Type* take(size_t count) {
        std::byte* const bytes = takeBytes(count * sizeof(Type));
        return bytes ? new (bytes) Type[count]() : nullptr;
    }
    std::byte* takeBytes(size_t size) {
        std::byte* const bytes = block_ ? block_ + used_ : nullptr;
        used_ += (size + AM_CACHE_LINE - 1) / AM_CACHE_LINE * AM_CACHE_LINE;
        return bytes;
    }
    size_t getSize() const { return used_; }

private:
    std::byte* block_;
    size_t used_ = 0;
};

struct Sizes {
    size_t numLanes;
    size_t numChannels;
    size_t numMatrixSlots;
    size_t numCircuits;
    size_t parameterBytes;
    size_t stateBytes;
};

struct Blocks {
    std::byte* parameters;
    std::byte* states;
};

void layOutMatrixLists(BlockLayout& layout, const Sizes& sizes, MatrixSlotList*& lists) {
    lists = layout.take<MatrixSlotList>(sizes.numCircuits);
    for (size_t circuit = 0; circuit < sizes.numCircuits; ++circuit) {
        uint32_t* const slots = layout.take<uint32_t>(sizes.numMatrixSlots);
        if (lists)
            lists[circuit].slots = slots;
    }
}

// Fills the buffers of `globals`, which is the block's own once there is one.
Blocks layOut(BlockLayout& layout, const Sizes& sizes, globalData& globals) {
    globals.laneBuffers = layout.take<float>(sizes.numLanes * AM_SIZE_LANE);
    globals.channelBuffers = layout.take<float>(sizes.numChannels * AM_SIZE_BUFFER);
    globals.matrixSlots = layout.take<MatrixSlot>(sizes.numMatrixSlots);
    globals.circuitModules = layout.take<uint32_t>(sizes.numCircuits);
    layOutMatrixLists(layout, sizes, globals.matrixToApply);
    layOutMatrixLists(layout, sizes, globals.matrixToUndo);
    std::byte* const parameters = layout.takeBytes(sizes.parameterBytes);
    return {parameters, layout.takeBytes(sizes.stateBytes)};
}

}  // namespace

void AM_ModuleTable::allocateSharedMemory(globalData*& globals, size_t numChannels,
                                          uint32_t numMatrixSlots) {
    AM_MainLoopCircuit& root = *manager_.getRootCircuit();
    const Sizes sizes{
        .numLanes = numSources_,
        .numChannels = numChannels,
        .numMatrixSlots = numMatrixSlots,
        .numCircuits = numCircuits_,
        .parameterBytes = root.computeParameterMemorySize(),
        .stateBytes = root.computeStateMemorySize(),
    };
    BlockLayout measured;
    globalData unused;
    measured.take<globalData>(1);
    layOut(measured, sizes, unused);

    auto* const block = static_cast<std::byte*>(
        AM_STD::mallocRecorded(measured.getSize(), AM_CACHE_LINE, __FILE__, __LINE__));
    sharedMemory_.reset(block);
    std::fill_n(block, measured.getSize(), std::byte{0});
    BlockLayout layout(block);
    globals = layout.take<globalData>(1);
    Blocks blocks = layOut(layout, sizes, *globals);

    globals->numLanes = numSources_;
    globals->numChannels = static_cast<uint32_t>(numChannels);
    globals->numMatrixSlots = numMatrixSlots;
    globals->numCircuits = numCircuits_;
    globals->presetVersion = manager_.getProcessDescription().presetVersion;
    root.assignBuffers(blocks.states, blocks.parameters, *globals);
}

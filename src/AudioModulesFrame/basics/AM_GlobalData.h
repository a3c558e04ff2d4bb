// What every process routine may know about the current block of its instance, and the buffers that
// modules share.
#pragma once

#include "AudioModulesFrame/basics/AM_Types.h"

#include <atomic>
#include <bit>
#include <cstdint>
#include <type_traits>

class AM_AudioObject;
class AM_GateEventChain;
class AM_MidiEventChain;

inline constexpr uint32_t AM_SIZE_BUFFER = 64;    // samples of a chunk
inline constexpr uint32_t AM_SIZE_SUBBLOCK = 16;  // samples of a sub-block, the smallest span
inline constexpr uint32_t AM_SIZE_LANE = 16;      // lane values of a chunk, one per 4 samples
inline constexpr uint32_t AM_LANES_PER_SUBBLOCK = 4;
inline constexpr uint32_t AM_SAMPLES_PER_LANE_VALUE = AM_SIZE_BUFFER / AM_SIZE_LANE;
inline constexpr uint32_t AM_MAX_HOST_CHANNELS = 16;
inline constexpr uint32_t AM_MAX_LANES = 128;
inline constexpr size_t AM_CACHE_LINE = 64;

// A channel or lane for everybody who reads one that isn't there.
alignas(AM_CACHE_LINE) inline constexpr float AM_silence[AM_SIZE_BUFFER] = {};

// A slot of the global modulation matrix. The first five fields are core parameters; the others are
// worked out from them when the routing changes.
struct MatrixSlot {
    int32_t sourceLane = 0;
    int32_t targetParameter = -1;  // table index, -1 for none
    float depth = 0.0f;            // percent
    int32_t viaLane = 0;           // 0 for none
    float viaDepth = 0.0f;         // percent

    float* target = nullptr;  // the parameter's value in its module's block
    float scale = 0.0f;       // 1 % of its range
    float minimum = 0.0f;
    float maximum = 0.0f;

    // While the modulation is in force
    float savedValue = 0.0f;
    float writtenValue = 0.0f;
    bool written = false;
};

// The matrix slots that one circuit applies before it runs, or takes back afterwards.
struct MatrixSlotList {
    uint32_t* slots = nullptr;  // room for all slots
    uint32_t count = 0;
};

// One record per instance; a voice works on a copy with buffers of its own. The audio thread owns
// it while a block renders; the formats fill the host's part on that thread before each block.
struct alignas(AM_CACHE_LINE) globalData {
    // Sample rate: setSampleRate keeps the four in step.
    float sampleRate = 0.0f;
    float secondsPerSample = 0.0f;
    double exactSampleRate = 0.0;
    double exactSecondsPerSample = 0.0;

    // Transport, in quarter notes unless noted; kept by setCurrentQuarter and advanceTransport
    double tempo = 120.0;         // beats per minute
    double currentQuarter = 0.0;  // at the chunk's start
    double lastHostQuarter = 0.0;
    double hostQuarterNow = 0.0;
    double hostQuarterBefore = 0.0;
    double quarterAtChunkEnd = 0.0;
    double quartersAdvanced = 0.0;  // by this chunk, with swing
    float quartersPerBar = 4.0f;
    double barStart = 0.0;
    double previousBarStart = 0.0;
    double loopStart = 0.0;
    double loopEnd = 0.0;
    bool loopActive = false;
    int32_t playing = 0;
    bool playingChanged = false;  // set when the host starts, cleared after the chunk
    bool barStartEvent = false;   // a bar begins within this chunk
    double barEventPosition = 0.0;
    uint64_t counterAtLastBarEvent = 0;

    // Swing
    int32_t swingBase = 4;
    float swingAmount = 0.0f;  // percent
    float swingLight = 0.0f;
    int32_t swingTrigger = 1;
    double effectiveTempo = 120.0;
    double swingPeriodBase = 0.0;  // the quarters of all chunks so far
    double swingReferencePosition = 0.0;
    double swingPhase = 0.0;
    double swungPhase = 0.0;

    // The block and its current chunk
    uint64_t subBlockCounter = 0;  // rendered since the start
    int32_t subBlocksLeft = 0;     // of the host's block
    int32_t subBlocksInChunk = 0;
    int32_t hostBlockSamples = 0;
    int32_t samplesAhead = 0;  // rendered beyond the end of the host's last block
    bool firstChunk = false;
    float* outputs[AM_MAX_HOST_CHANNELS] = {};  // the host's buffers, null where one is missing
    float* inputs[AM_MAX_HOST_CHANNELS] = {};
    float* sideChain[AM_MAX_HOST_CHANNELS] = {};
    int32_t numOutputs = 0;
    int32_t numInputs = 0;
    int32_t numSideChain = 0;

    // Channel layout: core parameters, and what each block of a multi-channel instance makes of
    // them
    int32_t channelLayout = 0;
    int32_t surroundOptions = 1;
    int32_t hasLFE = 0;     // 4, 6 or 8 inputs
    int32_t hasCentre = 0;  // more than 2 inputs
    int32_t monoInput = 0;
    int32_t monoOutput = 0;
    const float* channelPositions = nullptr;  // stereo pairs at -1 and 1, -2 and 2 ...

    // Shared buffers, each starting on a cache line
    float* channelBuffers = nullptr;  // numChannels times AM_SIZE_BUFFER
    uint32_t numChannels = 0;
    float* laneBuffers = nullptr;         // numLanes times AM_SIZE_LANE
    uint32_t numLanes = 0;                // lane 0 stands for none and stays 0
    float laneValues[AM_MAX_LANES] = {};  // each lane's latest value

    // Modules and modulation sources; a source has the number of its lane
    AM_AudioObject** modules = nullptr;  // by module number
    uint32_t numModules = 0;
    AM_MidiEventChain* midiChain = nullptr;  // the first module of each chain
    AM_GateEventChain* gateChain = nullptr;
    float* valueTable = nullptr;  // each parameter's value, by table index
    const ModSourceName* sources = nullptr;
    const int32_t* sourceLaneOffsets = nullptr;
    const int32_t* sourceValueCounts = nullptr;
    const int32_t* restrictedSources = nullptr;
    uint32_t numRestrictedSources = 0;
    uint32_t listedSources[2] = {};
    // One bit per source that something reads, in the mantissas of two floats from 1 to 2: sources
    // 1 to 23, then 24 to 46. The parameter manager owns them and any thread writes them, so copies
    // of this record share them; use sourceUseBits and setSourceUseBits.
    float* sourceUse = nullptr;
    // How hosts' controllers are smoothed: 0 off, 1 light, 2 smooth
    int32_t controllerSmoothing = 2;
    uint32_t presetVersion = 0;

    // Global modulation matrix
    MatrixSlot* matrixSlots = nullptr;
    uint32_t numMatrixSlots = 0;
    uint32_t numCircuits = 0;
    uint32_t* circuitModules = nullptr;       // module number of each circuit
    MatrixSlotList* matrixToApply = nullptr;  // by circuit number
    MatrixSlotList* matrixToUndo = nullptr;

    // Where modules write what nobody wants; each copy of the record has its own.
    alignas(AM_CACHE_LINE) float discard[AM_SIZE_BUFFER] = {};

    void setSampleRate(double rate) {
        exactSampleRate = rate;
        exactSecondsPerSample = 1.0 / rate;
        sampleRate = static_cast<float>(rate);
        secondsPerSample = static_cast<float>(exactSecondsPerSample);
    }

    // A channel's chunk for reading, n counted from a module's channel base. Silence for a negative
    // n, which stands for "no channel", and beyond the last channel.
    const float* channel(int32_t base, int32_t n) const {
        return hasChannel(base, n) ? channelBuffers + static_cast<size_t>(base + n) * AM_SIZE_BUFFER
                                   : AM_silence;
    }
    // The same for writing.
    float* channelOut(int32_t base, int32_t n) {
        return hasChannel(base, n) ? channelBuffers + static_cast<size_t>(base + n) * AM_SIZE_BUFFER
                                   : discard;
    }
    // A lane's chunk: zeros for lane 0 and for numbers that no lane has.
    const float* lane(int32_t n) const {
        return hasLane(n) ? laneBuffers + static_cast<size_t>(n) * AM_SIZE_LANE : AM_silence;
    }
    float* laneOut(int32_t n) {
        return hasLane(n) ? laneBuffers + static_cast<size_t>(n) * AM_SIZE_LANE : discard;
    }
    float laneValue(int32_t n) const { return hasLane(n) ? laneValues[n] : 0.0f; }

    // All bits before the parameter table stands.
    uint32_t sourceUseBits(uint32_t word) const {
        if (!sourceUse)
            return mantissa;
        const float value = std::atomic_ref(sourceUse[word]).load(std::memory_order_relaxed);
        return std::bit_cast<uint32_t>(value) & mantissa;
    }
    void setSourceUseBits(uint32_t word, uint32_t bits) const {
        std::atomic_ref(sourceUse[word])
            .store(std::bit_cast<float>(0x3F800000u | (bits & mantissa)),
                   std::memory_order_relaxed);
    }

private:
    static constexpr uint32_t mantissa = 0x7FFFFF;

    bool hasChannel(int32_t base, int32_t n) const {
        return n >= 0 && base >= 0 && static_cast<uint32_t>(base + n) < numChannels;
    }
    bool hasLane(int32_t n) const {
        return n > 0 && static_cast<uint32_t>(n) < numLanes && n < int32_t{AM_MAX_LANES};
    }
};
static_assert(std::is_trivially_copyable_v<globalData>);

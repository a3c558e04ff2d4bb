// The fixed parameters of the core module "PCore": settings that belong to the instance rather than
// to a sound module, the texts of the preset, and what the engine shows of itself.
#pragma once

#include "AudioModulesFrame/basics/AM_Types.h"

#include <array>
#include <atomic>
#include <cstdint>
#include <memory>
#include <span>
#include <string_view>
#include <vector>

// The revision of the build, as presets and the trace name it.
inline constexpr int32_t AM_buildRevision = 16797;

// In the order of the table. They follow the XY pads, the two usage meters and the matrix slots.
enum class CoreParameter : uint32_t {
    swingBase,
    swing,
    swingLight,
    swingTrigger,
    selectedModule,  // the module that module presets are for; 0 for the whole preset
    presetFormat,    // 0 native, 1 qpf, 2 qpf extended, 3 nksf
    presetCompression,
    presetNamed,
    presetFolder,
    presetFile,
    guiFile,
    guiScale,
    author,
    description,
    usage,
    channelLayout,
    surroundOptions,
    levels,
    midiActivity,
    channelMeter,
    revision,
    ledColour,
    page,
    midiLearnMode,
    midiLearnType,
    midiLearnCommand,
    pagesShown,
    subBlockCounter,
    openEditors,
    inputLevel,
    inputPeak,
    outputLevel,
    outputPeak,
    authorCopy,      // "MidiA": who first saved the preset
    presetFileCopy,  // "MidiP": and under which name
    updatedComplex,
    cpuLoad,
    categories,
    features,
    character,
    leavesOutInstance,  // preset texts go without instance settings
    outdated,
    displayFolder,
    pluginApi,
    architecture,
    controlA,
    controlB,
    bank,
    branch,
    commit,
    guiScaleSet,
    moduleGroups,
    editorWidth,
    editorHeight,
    numOutputs,
    hasLFE,
    hasCentre,
    monoInput,
    ownFile,  // the one that the sound was loaded from or saved into, and what it held
    count
};
inline constexpr uint32_t numCoreParameters = static_cast<uint32_t>(CoreParameter::count);
static_assert(numCoreParameters == 59);

std::span<const ParamInfo, numCoreParameters> getCoreParameters();

// The presets' texts about themselves, in the order in which they are written.
enum class MetaText { bank, author, description, usage, categories, features, character, count };

// A text that grows. Editors read it while a preset is loaded, so former buffers stay until the
// end.
class AM_GrowingText {
public:
    explicit AM_GrowingText(size_t capacity) { setCapacity(capacity); }

    char* get() const { return text_.load(std::memory_order_acquire); }
    // A longer text gets a new, empty buffer.
    void setCapacity(size_t capacity);
    // UTF-8, cut behind the last character that fits.
    void set(std::string_view text);

private:
    std::atomic<char*> text_{nullptr};
    size_t capacity_ = 0;  // bytes, with the terminating zero
    std::vector<std::unique_ptr<char[]>> buffers_;
};

// The complex parameters that editors have to read again. Any thread puts them in; the editor asks
// for one after the other through the core parameter "updCplx".
class AM_ComplexUpdates {
public:
    void request(int32_t parameter);
    int32_t take();  // 0: none left

private:
    std::array<std::atomic<int32_t>, 32> places_{};  // 0: free
};

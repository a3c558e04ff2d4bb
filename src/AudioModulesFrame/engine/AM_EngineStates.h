// An instance's state as a preset text, on its way between host, files and parameter manager.
#pragma once

#include <array>
#include <atomic>
#include <cstddef>
#include <cstdint>
#include <filesystem>
#include <memory>
#include <string>
#include <string_view>

class AM_AudioMan;
class PresetAdapter;
enum class LoadMode : uint8_t;
struct AM_MidiProgram;

// One for each instance. Main thread.
class AM_EngineStates {
public:
    explicit AM_EngineStates(AM_AudioMan& manager);
    ~AM_EngineStates();

    // The values and the MIDI program that other threads have left to the main thread. With every
    // tick, and before a state is written or read, so that none is missed or comes too late.
    void applyWaitingChanges();

    // The state as a preset text, behind `header` when there is one. It stays until the next call.
    // Throws std::runtime_error when the instance has no parameter interface.
    const std::string& getStateInfo(const char* header = nullptr);
    // The same in two steps, for hosts that ask for the size first.
    int32_t prepareStateInfo(const char* header = nullptr);
    std::string_view fetchStateInfo();
    // False when the load could not begin.
    bool setStateInfo(std::string_view text, LoadMode mode);
    // Loads a preset file by its extension; false when it could not be read.
    bool loadPreset(const std::filesystem::path& file);
    // Whether a MIDI program can be made of the file.
    static bool isProgramPreset(const std::filesystem::path& file);
    void applyMidiProgram(const AM_MidiProgram& program);

    // For the undo history of an open editor: the state that the host or a MIDI program has
    // replaced since it was last taken; empty when they haven't.
    void keepReplacedStates(bool keeps);
    void noteReplacement();
    std::string takeReplacedState();

    void getPresetName(char* buffer, size_t size) const;
    void setPresetName(std::string_view name);
    void getPresetFolder(char* buffer, size_t size) const;

    // Readers of foreign presets, owned from then on. -1 when all 16 places are taken.
    int32_t addPresetAdapter(std::unique_ptr<PresetAdapter> adapter);
    PresetAdapter* findPresetAdapter(std::string_view productName) const;

private:
    class LoadScope;

    AM_AudioMan& manager_;
    std::array<std::unique_ptr<PresetAdapter>, 16> presetAdapters_;
    std::string cache_;  // between the two steps
    bool isCachePrepared_ = false;
    std::atomic<bool> isLoading_{false};
    bool keepsReplacedStates_ = false;
    std::string replacedState_;
};

// A small VST 2 host: loads a copy of the built library, plays it, saves and restores its state.
#pragma once

#include "PluginABI/vst2_abi.h"
#include "hosts/EditorNews.h"

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

// One plug-in instance with the library that it comes from. One thread can play both the host's
// main thread and its audio thread; or a second one sends events and calls `process`.
class Vst2Instance {
public:
    // What the host calls itself to the instances that it makes from now on.
    static inline const char* hostName = "Vantor Test";

    // Throws std::runtime_error with the reason when the library can't be used.
    explicit Vst2Instance(const std::string& path);
    ~Vst2Instance();
    Vst2Instance(const Vst2Instance&) = delete;
    Vst2Instance& operator=(const Vst2Instance&) = delete;

    void activate(double sampleRate, uint32_t maximumFrames);
    void deactivate();

    // A MIDI message for the next block; time is in samples from its start.
    void midi(uint32_t time, uint8_t status, uint8_t first, uint8_t second);
    // Transport of the following blocks; the position moves on by itself while playing.
    void setTransport(bool playing, double tempo, int numerator = 4, int denominator = 4);
    // The tempo stays in the host's record, but no longer counts.
    void disownTempo() { time_.flags &= ~Vst2::HasTempo; }
    // A constant signal on one of the inputs.
    void setInput(size_t channel, float value) { inputs_.at(channel) = value; }

    // Renders one block; the result holds one vector of samples a channel, until the next call.
    const std::vector<std::vector<float>>& process(uint32_t frames);

    // Shows the editor in that X11 window; its size comes as news. False when it doesn't open.
    bool openEditor(uintptr_t window);
    void closeEditor();
    // As a host does between its screen updates.
    void idle() { call(Vst2::EditorIdle); }
    EditorNews& editorNews() { return editorNews_; }

    std::string saveState(bool isProgram = false) const;
    bool loadState(std::string_view state);
    // The file's text as a state.
    bool loadPreset(const std::string& path);

    // Answers the plug-in's calls before the host does; it gets the opcode, the index and the data.
    // The plug-in calls from threads of its own, so this is set once, before anything is played.
    std::function<intptr_t(int32_t, int32_t, void*)> onCall;

    // A text that the plug-in writes when asked with this number.
    std::string text(Vst2::PluginOpcode opcode, int32_t index = 0) const;
    intptr_t call(Vst2::PluginOpcode opcode, int32_t index = 0, intptr_t value = 0,
                  void* data = nullptr, float option = 0.0f) const {
        return effect_->dispatcher(effect_, opcode, index, value, data, option);
    }
    Vst2::Effect* effect() const { return effect_; }

private:
    static intptr_t answer(Vst2::Effect* effect, int32_t opcode, int32_t index, intptr_t value,
                           void* data, float option);
    bool hearEditor(int32_t opcode, int32_t index, intptr_t value, float option);

    void* library_ = nullptr;
    Vst2::Effect* effect_ = nullptr;
    Vst2::TimeInfo time_{};
    std::vector<Vst2::MidiEvent> events_;
    std::vector<float> inputs_;
    std::vector<std::vector<float>> outputs_;
    EditorNews editorNews_;
    bool isActive_ = false;
};

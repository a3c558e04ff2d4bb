// Plays sound modules without the engine, so that each can be heard and measured by itself.
//
//     RenderHarness harness(48000.0);
//     auto& oscillators = harness.add<Vantor_VCO1>("VCO: Oscillators", ...);
//     oscillators.setKeyLane(RenderHarness::keyLane);
//     harness.start();
//     harness.set(oscillators, "OscACh", RenderHarness::oscillatorA);
//     harness.play({{.start = 0.1, .length = 0.5, .key = 69}});
//     harness.render(1.0);
//     Measure::Spectrum spectrum(harness.getChannel(RenderHarness::oscillatorA), 48000.0);
//     harness.saveWav("/tmp/oscillator.wav", {RenderHarness::oscillatorA});
#pragma once

#include "AudioModulesFrame/modules/AM_AudioObject.h"
#include "AudioModulesFrame/modules/AM_Circuit.h"

#include <cstddef>
#include <functional>
#include <initializer_list>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

struct VoiceInfo;

// Modules run in the order in which they were added, chunk by chunk, for every voice. They have no
// audio manager: a module gets null for it, and its lanes by number instead of by name.
class RenderHarness {
public:
    // Modulation lanes that the harness fills from the notes it plays. The lanes of modules follow,
    // see AM_AudioObject::getFirstSource.
    enum Lane : int32_t {
        noLane,
        triggerLane,
        gateLane,
        keyLane,       // key and pitch wheel
        plainKeyLane,  // the key alone
        velocityLane,
        pressureLane,
        modWheelLane,
        pitchWheelLane,
        numHarnessLanes
    };
    // Scratch channels, wired as in the finished instruments.
    enum Channel : int32_t {
        leftOutput = 0,
        rightOutput = 1,
        mix = 3,
        oscillatorA = 4,
        oscillatorB = 5,
        lfo = 7,
        directModulation = 9,
        wheelModulation = 10,
        numChannels = 24
    };

    // Times in seconds.
    struct Note {
        double start = 0.0;
        double length = 1.0;
        int key = 69;
        float velocity = 1.0f;
        uint32_t voice = 0;
    };

    explicit RenderHarness(double sampleRate = 48000.0, uint32_t numVoices = 1);
    ~RenderHarness();
    RenderHarness(const RenderHarness&) = delete;
    RenderHarness& operator=(const RenderHarness&) = delete;

    // --- Before start

    template <typename Module, typename... Arguments>
    Module& add(Arguments&&... arguments) {
        auto* module = new Module(nullptr, std::forward<Arguments>(arguments)...);
        addModule(module);
        return *module;
    }
    // The harness owns the module.
    void addModule(AM_AudioObject* module);
    // Numbers the modules, gives them their memory and default values, and sets them up.
    void start();

    // --- Values

    // A parameter of the module or of one of its containers, by short name.
    void set(AM_AudioObject& module, std::string_view parameter, float value);
    float get(AM_AudioObject& module, std::string_view parameter) const;
    // One of the harness's lanes; the wheels and the pressure stay where they are put.
    void setLane(Lane lane, float value);
    // Fills a channel of every voice before the modules run, from the number of the sample.
    void setInput(int32_t channel, std::function<float(uint64_t)> signal);

    // --- Playing

    // Adds notes; their times count from here.
    void play(std::vector<Note> notes);
    void render(double seconds);
    // How the voices run: at once in the modules that can do that, or one after the other.
    void setVoicesTogether(bool together) { voicesTogether_ = together; }
    // What a voice circuit tells the modules about their voice; for all voices, after start. The
    // record must outlive the harness.
    void setVoiceInfo(const VoiceInfo& info);
    // Benchmarks do without the recording, which takes memory and empties the caches.
    void setRecording(bool on) { isRecording_ = on; }
    // Samples that a module renders at a time: 64, or a multiple of 16 below.
    void setSpan(uint32_t samples) { subBlocksInSpan_ = samples / AM_SIZE_SUBBLOCK; }

    // All that was rendered; lanes have one value per 4 samples.
    const std::vector<float>& getChannel(int32_t channel, uint32_t voice = 0) const;
    const std::vector<float>& getLane(int32_t lane, uint32_t voice = 0) const;
    // Of the last call: how long the modules took, as a part of the time that they played.
    double getLoad() const { return load_; }
    bool saveWav(const std::string& path, std::initializer_list<int32_t> channels,
                 uint32_t voice = 0) const;

    globalData& getGlobals(uint32_t voice = 0);

private:
    class Root;
    struct Voice;

    std::pair<AM_AudioObject*, uint32_t> findParameter(AM_AudioObject& module,
                                                       std::string_view name) const;
    void writeDefaults(AM_AudioObject* module);
    int64_t sampleInChunk(double seconds) const;
    void sendEvents();
    void fillLanes(Voice& voice);
    void runModules(uint32_t first, uint32_t count);
    void recordChunk();

    double sampleRate_;
    AM_ObjectHost host_;
    std::unique_ptr<Root> root_;
    std::vector<AM_AudioObject*> modules_;
    std::vector<std::unique_ptr<Voice>> voices_;
    std::vector<globalData*> voiceGlobals_;
    std::vector<std::vector<circuitModule*>> voiceRecords_;  // of each module
    std::vector<std::byte> memory_;
    std::vector<std::function<float(uint64_t)>> inputs_;
    std::vector<Note> notes_;
    AM_MidiEventChain midiHead_;
    AM_GateEventChain gateHead_;
    float laneValues_[numHarnessLanes] = {};
    uint64_t position_ = 0;  // samples rendered
    uint32_t subBlocksInSpan_ = AM_SIZE_BUFFER / AM_SIZE_SUBBLOCK;
    bool voicesTogether_ = true;
    bool isRecording_ = true;
    double load_ = 0.0;
};

// An engaged instance with a parameter of every kind, to be saved and loaded.
#pragma once

#include "AudioModulesFrame/engine/AM_AudioManager.h"
#include "AudioModulesFrame/engine/AM_EngineParameters.h"
#include "AudioModulesFrame/engine/AM_EngineStates.h"
#include "AudioModulesFrame/parameters/AM_ParaMan.h"

#include <algorithm>
#include <cstring>
#include <random>
#include <string_view>
#include <utility>
#include <vector>

// Sources whose names end in "Envelope" may drive an amplifier.
class PresetSources : public AM_AudioObject {
public:
    // The count is read from names_, not from names, which has been moved from by then.
    PresetSources(AM_AudioMan* owner, std::vector<const char*> names)
        : AM_AudioObject(owner, "Env: Envelopes"), names_(std::move(names)) {
        setNumSources(static_cast<uint32_t>(names_.size()));
    }
    // With the default sources of PresetInstance, "Filter Envelope" is restricted, "Env1" and
    // "LFO" are not. The whole struct is assigned first, as doing it after the copy would wipe the
    // name. The name has to fit into out.name with its closing zero.
    void getModSourceName(uint32_t index, ModSourceName& out) override {
        out = {.flags = std::string_view(names_[index]).ends_with("Envelope")
                            ? ModSourceFlag::restricted
                            : 0,
               .numValues = 1};
        std::strcpy(out.name, names_[index]);
    }

private:
    // Pointers without copies of the text, so the strings must outlive this module; literals do.
    std::vector<const char*> names_;
};

// Writes its gain to both channels.
class PresetFilter : public AM_AudioObject {
public:
    // The table mixes continuous, integer and meter parameters with differing flags. Gain has to
    // stay first, because process() reads it as element 0 of the parameter memory.
    explicit PresetFilter(AM_AudioMan* owner) : AM_AudioObject(owner, "VCF: Filter") {
        using enum ParamKind;
        static constexpr ValueName modeNames[] = {"Low", "Band", "High"};
        static constexpr ParamInfo table[] = {
            {"Gain", "Gain", continuous, 0, 1, 0.5f, ParamFlag::knob},
            {"Mode", "Filter Mode", integer, 1, 3, 1, ParamFlag::savedByName, modeNames},
            {"Src", "Source", integer, 0, 0, 0, ParamFlag::sourceSelector},
            {"VcaSrc", "VCA Source", integer, 0, 0, 0,
             ParamFlag::sourceSelector | ParamFlag::restrictedSources},
            {"Trim", "Calibration", continuous, -5, 5, 0, ParamFlag::hidden},
            {"Size", "Window Size", integer, 0, 9, 2, ParamFlag::instanceSetting},
            {"Lvl", "Level", meter, 0, 1, 0},
        };
        setParameterTable(table);
        setNumChannels(2);
    }
    // The input plays no part, so a test can read the gain straight from the output. first and
    // count are in sub-blocks: first = 2 and count = 3 fill sub-blocks 2 to 4.
    void process(uint32_t first, uint32_t count, circuitModule&, globalData& globals) override {
        for (uint32_t channel = 0; channel < 2; ++channel)
            std::fill_n(globals.channelOut(0, channel) + first * AM_SIZE_SUBBLOCK,
                        count * AM_SIZE_SUBBLOCK, getParameterMemory()[0]);
    }
};

// Holds one plain number and two complex parameters. Rate lives where the base class keeps it,
// while Steps and Label live in the members below, where a test can look at them directly.
class PresetPattern : public AM_AudioObject {
public:
    PresetPattern(AM_AudioMan* owner, const char* name) : AM_AudioObject(owner, name) {
        static constexpr ParamInfo table[] = {
            {"Rate", "Rate", ParamKind::continuous, -10, 10, 1},
            {"Steps", "Steps", ComplexType::bytes, sizeof(steps), 0},
            {"Label", "Label", ComplexType::text, sizeof(label), 0},
        };
        setParameterTable(table);
    }
    // The order must match the table: 0 is Rate, 1 is Steps, 2 is Label. There is no check, so the
    // index has to be below 3.
    void* getParameterPointer(uint32_t index) override {
        void* const pointers[] = {AM_AudioObject::getParameterPointer(0), steps, label};
        return pointers[index];
    }
    // Handles Steps alone and returns true for it; for the others it changes nothing and returns
    // false. Steps start as 0 but reset to 7, so a test can tell a reset pattern from an untouched
    // one.
    bool resetParameter(uint32_t index) override {
        if (index == 1)
            std::memset(steps, 7, sizeof(steps));
        return index == 1;
    }

    // Gives the same answer for each index, so a test switches the whole pattern on or off through
    // runs.
    bool isActive(uint32_t) override { return runs; }

    bool runs = true;
    uint8_t steps[40] = {};
    char label[16] = "";
};

// Sets up the description, the XY pads and the matrix before it engages, and the sample rate
// afterwards. sources_ is filled before the constructor's body runs, so it is ready when
// createModules() needs it. The modules stay reachable through the public pointers, through which
// tests change and inspect them.
class PresetInstance : public AM_AudioMan {
public:
    explicit PresetInstance(std::vector<const char*> sources = {"Env1", "LFO", "Filter Envelope"})
        : sources_(std::move(sources)) {
        getProcessDescription().hasModSources = true;
        getProcessDescription().subProductName = "Test-1";
        setXYPadLayout(2, 2);
        setNumMatrixSlots(1);
        engage();
        getGlobalData()->setSampleRate(48000.0);
    }
    // The two patterns go into the sequencer and are not added to the instance, so the tree has a
    // nested level. Sequencer and arpeggiator are of the patterns' own type and have the same
    // three parameters, which makes the module name the one thing that tells them apart.
    void createModules() override {
        addModule(new PresetSources(this, sources_));
        addModule(filter = new PresetFilter(this));
        addModule(sequencer = new PresetPattern(this, "Seq: Sequencer"));
        sequencer->add(patterns[0] = new PresetPattern(this, "Seq1: Pattern 1"));
        sequencer->add(patterns[1] = new PresetPattern(this, "Seq2: Pattern 2"));
        addModule(other = new PresetPattern(this, "Arp3: Arpeggiator"));
    }

    float get(const char* module, const char* parameter) const {
        return parameters().getParameterValue(parameters().getParameterIndex(module, parameter));
    }
    void set(const char* module, const char* parameter, float value) {
        parameters().setParameterValue(parameters().getParameterIndex(module, parameter), value);
    }
    // Null selects no module, which is passed on as 0.
    void selectModule(const AM_AudioObject* module) {
        getParaMan()->setCoreValue(CoreParameter::selectedModule,
                                   module ? static_cast<float>(module->getModuleID()) : 0.0f);
    }
    void load(std::string_view text, LoadMode mode = LoadMode::preset) {
        states().setStateInfo(text, mode);
    }

    // Whatever a preset holds.
    void randomize(std::mt19937& random) {
        const auto upTo = [&](double range) {
            return static_cast<float>(std::uniform_real_distribution(0.0, range)(random));
        };
        for (const ParamInfo& info : getParaMan()->getTable()) {
            const int index = info.ParamID;
            if (info.hasFlag(ParamFlag::hidden | ParamFlag::readOnly))
                continue;
            // Numbers are drawn between the limits without rounding, for integer kinds too: Mode,
            // from 1 to 3, may be given 2.4.
            if (info.kind != ParamKind::complex) {
                getParaMan()->setParam(index, info.minValue + upTo(info.maxValue - info.minValue),
                                       true);
                continue;
            }
            // For complex parameters maxValue is the size in bytes, such as 40 for Steps and 16
            // for Label.
            const bool isText = info.complexType == ComplexType::text;
            std::vector<char> value(static_cast<size_t>(info.maxValue));
            // Text stays at least one byte shorter than its buffer, which began as zeros, so it is
            // always terminated: a Label gets 0 to 15 characters. Other data fills its whole size.
            const size_t length = isText ? random() % value.size() : value.size();
            // Characters run from the space to 'y', bytes from 0 to 4.
            for (size_t i = 0; i < length; ++i)
                value[i] = static_cast<char>(isText ? ' ' + random() % 90 : random() % 5);
            getParaMan()->setParameterValueComplex(index, value.data(), 0);
        }
    }

    // Renders silence in; returns what comes out on the left.
    std::vector<float> renderBlock(int samples) {
        // Both vectors start as zeros and serve as input and output in one, so the render writes
        // over the silence it was given.
        std::vector<float> left(samples);
        std::vector<float> right(samples);
        globalData& globals = *getGlobalData();
        globals.inputs[0] = globals.outputs[0] = left.data();
        globals.inputs[1] = globals.outputs[1] = right.data();
        globals.hostBlockSamples = samples;
        render();
        return left;
    }

    // These pointers are null until createModules() has run.
    PresetFilter* filter = nullptr;
    PresetPattern* sequencer = nullptr;
    PresetPattern* patterns[2] = {};
    PresetPattern* other = nullptr;

private:
    std::vector<const char*> sources_;
};

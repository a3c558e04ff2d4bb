// The small hosts of the formats, and what differs between them.
#include "stress/HostedPlugin.h"

#include "AM_AAX/AaxHost.h"
#include "AM_VST3/AM_VST3_ParameterIds.h"
#include "AM_VST3/Vst3Host.h"
#include "hosts/AudioCall.h"
#include "hosts/ClapHost.h"
#include "hosts/Vst2Host.h"

#include <cmath>

namespace {

// Puts the test hosts of CLAP, VST 3, VST 2 and AAX behind the HostedPlugin interface. create()
// copies the library into the folder and chooses a subclass, whose constructor makes the instance
// in host_. PluginIn forwards the common calls to it; the subclasses add activation, parameters
// and, where a format needs it, their own way with MIDI. A parameter number is reduced modulo the
// count, so callers may pass numbers far beyond it, but there must be at least one parameter.
constexpr uint8_t channelBits = 0x0F;
constexpr float fullScale = 127.0f;

// One for all instances, and unloaded with the last.
template <class Library>
std::shared_ptr<Library> shareLibrary(const std::string& file) {
    // Each library type has its own static. The file matters only when none is loaded: while an
    // instance lives, later callers get the same library whatever they name. A weak pointer
    // doesn't keep it alive.
    static std::weak_ptr<Library> shared;
    std::shared_ptr<Library> library = shared.lock();
    if (!library)
        shared = library = std::make_shared<Library>(file);
    return library;
}

// What most of the small hosts do alike.
template <class Instance>
class PluginIn : public HostedPlugin {
public:
    bool openEditor(uintptr_t window) override { return host_->openEditor(window); }
    void closeEditor() override { host_->closeEditor(); }
    void idle() override { host_->idle(); }
    EditorNews& editorNews() override { return host_->editorNews(); }
    std::string saveState() override { return host_->saveState(); }
    bool loadState(const std::string& state) override { return host_->loadState(state); }
    void midi(int time, uint8_t status, uint8_t first, uint8_t second) override {
        // Where an instance type has no midi() for these arguments, the call isn't compiled and
        // the message is dropped.
        if constexpr (requires { host_->midi(time, status, first, second); })
            host_->midi(time, status, first, second);
    }
    void setTransport(bool isPlaying, double tempo) override {
        // AaxInstance is driven through the fields of its transport instead of one call.
        if constexpr (std::is_same_v<Instance, AaxInstance>) {
            host_->transport().isPlaying = isPlaying;
            host_->transport().tempo = tempo;
        } else {
            host_->setTransport(isPlaying, tempo);
        }
    }
    const Channels& process(int frames) override { return host_->process(frames); }

protected:
    // Declared before host_, so that the instance is destroyed before its library can be unloaded.
    // As shared_ptr<void> it still deletes the true type.
    std::shared_ptr<void> library_;
    std::unique_ptr<Instance> host_;
};

class PluginInClap : public PluginIn<ClapInstance> {
public:
    PluginInClap(const std::string& file, const std::string& edition, bool withThreadPool) {
        const auto library = shareLibrary<ClapLibrary>(file);
        library_ = library;
        host_ = library->create("com.Tolvane." + edition, withThreadPool);
        parameters_ = host_->parameters();
    }

    void reactivate(double sampleRate, int maximumFrames) override {
        host_->activate(sampleRate, maximumFrames);
    }
    void readParameter(size_t number) override {
        const uint32_t id = parameters_[number % parameters_.size()].id;
        host_->valueText(id, host_->parameterValue(id));
    }
    // CLAP reserves saving and loading for the main thread, so BusyTrack then handles states in
    // place.
    bool takesStatesOnAnyThread() const override { return false; }
    // Odd keys travel as the format's own notes, and their pressure modulates a parameter.
    void midi(int time, uint8_t status, uint8_t first, uint8_t second) override {
        // 0x93 splits into message 0x90 and channel 3.
        const int channel = status & channelBits;
        const double share = second / fullScale;
        // The two data bytes pick the parameter: key 29 with pressure 100 gives 2900 modulo the
        // count. In the switch an even first byte becomes 0, which matches no case and goes out as
        // plain MIDI; a note's start and end share the key, so they take the same path.
        const Clap::ParameterInfo& info = parameters_[(first * second) % parameters_.size()];
        // clang-format off
        switch (first % 2 == 1 ? status - channel : 0) {
            case noteOff: return host_->noteOff(time, first, channel);
            case noteOn: return host_->noteOn(time, first, share, channel);
            case keyPressure: return host_->modulateParameter(time, info.id, share, channel, first);
            default: return host_->midi(time, status, first, second);
        }
        // clang-format on
    }
    void automate(int time, size_t number, double share) override {
        const Clap::ParameterInfo& info = parameters_[number % parameters_.size()];
        // CLAP parameters travel in their own units: a share of 0.25 between -12 and 12 becomes
        // -6.
        host_->setParameter(time, info.id, std::lerp(info.minimum, info.maximum, share));
    }

private:
    std::vector<Clap::ParameterInfo> parameters_;
};

class PluginInVst3 : public PluginIn<Vst3Instance> {
public:
    PluginInVst3(const std::string& file, const std::string& edition) {
        const auto library = shareLibrary<Vst3Library>(file);
        library_ = library;
        host_ = std::make_unique<Vst3Instance>(*library, edition);
        Steinberg::Vst::ParameterInfo info{};
        // ids_.size() is the next index to ask for. The loop ends at the first controller's
        // parameter, so that one and those behind it can't be picked by number.
        while (host_->controller().getParameterInfo(static_cast<int>(ids_.size()), info) ==
                   Steinberg::kResultOk &&
               !ParameterId::isController(info.id))
            ids_.push_back(info.id);
    }

    void reactivate(double sampleRate, int maximumFrames) override {
        // VST 3 takes a new sample rate or block size only while inactive.
        host_->deactivate();
        host_->activate(sampleRate, maximumFrames, Steinberg::Vst::kRealtime);
    }
    void readParameter(size_t number) override {
        Steinberg::Vst::IEditController& controller = host_->controller();
        const uint32_t id = ids_[number % ids_.size()];
        Steinberg::Vst::String128 text{};
        controller.getParamStringByValue(id, controller.getParamNormalized(id), text);
    }
    // kResultOk is 0, so the inherited version would turn success into false.
    bool loadState(const std::string& state) override {
        return host_->loadState(state) == Steinberg::kResultOk;
    }
    void midi(int time, uint8_t status, uint8_t first, uint8_t second) override {
        using namespace ParameterId;
        const int channel = status & channelBits;
        // Controllers, programs and channel pressure reach VST 3 as parameters from 0 to 1, so a
        // value of 127 becomes 1. Key pressure has no case below and is ignored.
        const auto send = [&](uint32_t id, uint8_t value) {
            host_->setParameter(time, id, value / fullScale);
        };
        // clang-format off
        switch (status - channel) {
            case noteOff: return host_->noteOff(time, first, channel);
            case noteOn: return host_->noteOn(time, first, second / fullScale, channel);
            case controlChange: return send(ofController(first, channel), second);
            case programChange: return send(program, first);
            case pressureChange: return send(ofController(channelPressure, channel), first);
            // The second byte holds the upper seven bits of the bend; the middle, 64, becomes
            // about 0.504.
            case bendChange: return send(ofController(pitchBend, channel), second);
        }
        // clang-format on
    }
    void automate(int time, size_t number, double share) override {
        host_->setParameter(time, ids_[number % ids_.size()], share);
    }

private:
    std::vector<uint32_t> ids_;
};

class PluginInVst2 : public PluginIn<Vst2Instance> {
public:
    explicit PluginInVst2(const std::string& file) {
        host_ = std::make_unique<Vst2Instance>(file);
        // The plug-in is told that it runs in real time whenever it asks for the process level;
        // other questions get 0.
        host_->onCall = [](int32_t opcode, int32_t, void*) -> intptr_t {
            return opcode == Vst2::GetProcessLevel ? Vst2::Realtime : 0;
        };
    }

    void reactivate(double sampleRate, int maximumFrames) override {
        host_->deactivate();
        host_->activate(sampleRate, maximumFrames);
    }
    void readParameter(size_t number) override {
        host_->text(Vst2::GetParameterDisplay, indexOf(number));
    }
    // The effect's setParameter takes no position within the block, so the time is left unused.
    void automate(int, size_t number, double share) override {
        Vst2::Effect* const effect = host_->effect();
        const AudioCall audioCall(AudioCall::plugin);
        effect->setParameter(effect, indexOf(number), static_cast<float>(share));
    }

private:
    int32_t indexOf(size_t number) const {
        return static_cast<int32_t>(number % host_->effect()->numParameters);
    }
};

class PluginInAax : public PluginIn<AaxInstance> {
public:
    PluginInAax(const std::string& file, const std::string& edition) {
        const auto library = shareLibrary<AaxLibrary>(file);
        library_ = library;
        host_ = std::make_unique<AaxInstance>(*library, edition);
        AAX_SParameterInfo info;
        // The index grows with ids_ until the effect reports no further parameter.
        while (host_->effect().GetParameterInfo(static_cast<int>(ids_.size()), info) == AAX_SUCCESS)
            ids_.emplace_back(info.id);
    }

    void reactivate(double sampleRate, int maximumFrames) override {
        host_->activate(sampleRate, maximumFrames);
    }
    void readParameter(size_t number) override {
        char text[32];
        host_->effect().GetParameterValueString(ids_[number % ids_.size()].c_str(), text,
                                                sizeof(text));
    }
    void automate(int, size_t number, double share) override {
        const AudioCall audioCall(AudioCall::plugin);
        host_->automate(ids_[number % ids_.size()], share);
    }

private:
    std::vector<std::string> ids_;
};

}  // namespace

std::unique_ptr<HostedPlugin> HostedPlugin::create(Format format, const std::string& edition,
                                                   const std::filesystem::path& folder) {
    // In VST 2 the file's name chooses the edition; the other formats choose within the library.
    const auto file = folder / ((format == Format::vst2 ? edition : "Vantor-1") + ".so");
    // A later instance that needs the same file finds the copy and leaves it alone, as it may be
    // loaded at the time.
    std::filesystem::copy_file(VANTOR_CLAP, file, std::filesystem::copy_options::skip_existing);
    // The third argument is true just for clapWithThreadPool.
    if (format == Format::clap || format == Format::clapWithThreadPool)
        return std::make_unique<PluginInClap>(file, edition, format != Format::clap);
    if (format == Format::aax)
        return std::make_unique<PluginInAax>(file, edition);
    if (format == Format::vst3)
        return std::make_unique<PluginInVst3>(file, edition);
    return std::make_unique<PluginInVst2>(file);
}

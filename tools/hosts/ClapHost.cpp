// A small CLAP host: loads the built library, plays it, saves and restores its state.
#include "hosts/ClapHost.h"

#include "hosts/AudioCall.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <dlfcn.h>
#include <poll.h>
#include <stdexcept>
#include <utility>

namespace {

int64_t milliseconds() {
    using namespace std::chrono;
    return duration_cast<std::chrono::milliseconds>(steady_clock::now().time_since_epoch()).count();
}

}  // namespace

ClapLibrary::ClapLibrary(const std::string& path) {
    library_ = dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL);
    if (!library_) {
        throw std::runtime_error(dlerror());
    }
    entry_ = static_cast<const Clap::Entry*>(dlsym(library_, "clap_entry"));
    if (!entry_ || !Clap::isCompatible(entry_->version) || !entry_->init(path.c_str())) {
        dlclose(library_);
        throw std::runtime_error(path + " is no usable CLAP library");
    }
}

ClapLibrary::~ClapLibrary() {
    entry_->deinit();
    dlclose(library_);
}

std::vector<std::string> ClapLibrary::pluginIds() const {
    std::vector<std::string> ids;
    const auto* plugins = static_cast<const Clap::PluginFactory*>(factory(Clap::pluginFactoryId));
    for (uint32_t i = 0; plugins && i < plugins->count(plugins); ++i) {
        ids.emplace_back(plugins->getDescriptor(plugins, i)->id);
    }
    return ids;
}

std::unique_ptr<ClapInstance> ClapLibrary::create(const std::string& id,
                                                  bool withThreadPool) const {
    const auto* plugins = static_cast<const Clap::PluginFactory*>(factory(Clap::pluginFactoryId));
    auto instance = std::make_unique<ClapInstance>(plugins, id, withThreadPool);
    return instance->isValid() ? std::move(instance) : nullptr;
}

ClapInstance::ClapInstance(const Clap::PluginFactory* factory, const std::string& id,
                           bool withThreadPool)
    : withThreadPool_(withThreadPool) {
    host_ = {Clap::currentVersion,
             this,
             "Vantor Test",
             "Vantor",
             "",
             "1.0",
             hostExtension,
             [](const Clap::Host* host) { from(host)->restartRequested_ = true; },
             [](const Clap::Host*) {},
             [](const Clap::Host* host) { from(host)->callbackRequested_ = true; }};
    plugin_ = factory->create(factory, &host_, id.c_str());
    if (plugin_ && !plugin_->init(plugin_)) {
        plugin_->destroy(plugin_);
        plugin_ = nullptr;
    }
}

ClapInstance::~ClapInstance() {
    if (plugin_) {
        deactivate();
        plugin_->destroy(plugin_);
    }
}

bool ClapInstance::runPool(uint32_t numTasks) {
    const AudioCall callBack(AudioCall::host);
    const auto* const tasks = extension<Clap::ThreadPoolExtension>(Clap::threadPoolId);
    std::vector<std::thread> threads;
    for (uint32_t task = 0; task < numTasks; ++task) {
        threads.emplace_back([=, this] { tasks->exec(plugin_, task); });
    }
    for (std::thread& thread : threads) {
        thread.join();
    }
    ++numPoolRequests_;
    return true;
}

const void* ClapInstance::hostExtension(const Clap::Host* self, const char* id) {
    using Clap::Host;
    static const Clap::HostThreadCheck threadCheck{
        [](const Host* host) {
            const auto thread = std::this_thread::get_id();
            return from(host)->mainThread_ == thread && from(host)->processingThread_ != thread;
        },
        [](const Host* host) {
            return from(host)->processingThread_ == std::this_thread::get_id();
        }};
    static const Clap::HostLog log{[](const Host*, int32_t severity, const char* message) {
        std::fprintf(stderr, "plug-in (%d): %s\n", severity, message);
    }};
    static const Clap::HostParameters parameters{
        [](const Host*, uint32_t) {}, [](const Host*, uint32_t, uint32_t) {}, [](const Host*) {}};
    static const Clap::HostState state{
        [](const Host* host) { from(host)->editorNews_.hearStateChange(); }};
    static const Clap::HostLatency latency{[](const Host*) {}};
    static const Clap::HostDescriptors descriptors{
        [](const Host* host, int descriptor, uint32_t) {
            from(host)->descriptors_.push_back(descriptor);
            return true;
        },
        [](const Host*, int, uint32_t) { return true; },
        [](const Host* host, int descriptor) {
            return std::erase(from(host)->descriptors_, descriptor) > 0;
        }};
    static const Clap::HostTimer timer{[](const Host* host, uint32_t period, uint32_t* identifier) {
                                           *identifier = from(host)->nextTimer_++;
                                           from(host)->timers_[*identifier] =
                                               milliseconds() + period;
                                           from(host)->timerPeriods_[*identifier] = period;
                                           return true;
                                       },
                                       [](const Host* host, uint32_t identifier) {
                                           return from(host)->timers_.erase(identifier) > 0;
                                       }};
    static const Clap::HostThreadPool threadPool{
        [](const Host* host, uint32_t numTasks) { return from(host)->runPool(numTasks); }};
    static const Clap::HostGui gui{[](const Host*) {},
                                   [](const Host* host, uint32_t width, uint32_t height) {
                                       from(host)->editorNews_.hearSize({int(width), int(height)});
                                       return true;
                                   },
                                   [](const Host*) { return false; },
                                   [](const Host*) { return false; }, [](const Host*, bool) {}};
    const std::pair<const char*, const void*> offered[] = {
        {Clap::guiId, &gui},
        {Clap::threadCheckId, &threadCheck},
        {Clap::logId, &log},
        {Clap::parametersId, &parameters},
        {Clap::stateId, &state},
        {Clap::latencyId, &latency},
        {Clap::descriptorSupportId, &descriptors},
        {Clap::timerSupportId, &timer},
        {Clap::threadPoolId, from(self)->withThreadPool_ ? &threadPool : nullptr}};
    for (const auto& [name, extension] : offered) {
        if (std::strcmp(name, id) == 0) {
            return extension;
        }
    }
    return nullptr;
}

template <class Call>
void ClapInstance::onAudioThread(Call call) {
    processingThread_ = std::this_thread::get_id();
    const AudioCall audioCall(AudioCall::plugin);
    call();
    processingThread_ = std::thread::id();
}

void ClapInstance::activate(double sampleRate, uint32_t maximumFrames) {
    deactivate();
    sampleRate_ = sampleRate;
    isActive_ = plugin_->activate(plugin_, sampleRate, 1, maximumFrames);
    if (isActive_) {
        onAudioThread([this] { plugin_->startProcessing(plugin_); });
    }
}

void ClapInstance::deactivate() {
    if (isActive_) {
        onAudioThread([this] { plugin_->stopProcessing(plugin_); });
        plugin_->deactivate(plugin_);
        isActive_ = false;
    }
}

template <class Record>
void ClapInstance::addEvent(uint32_t time, Clap::EventType type, Record record) {
    record.header = {sizeof(Record), time, Clap::coreEventSpace, type, 0};
    Event event;
    std::memcpy(event.bytes.data(), &record, sizeof record);
    // Hosts hand over events in the order of their time.
    const auto later = std::find_if(events_.begin(), events_.end(), [&](const Event& other) {
        return other.header()->time > time;
    });
    events_.insert(later, event);
}

void ClapInstance::note(uint32_t time, Clap::EventType type, const Clap::NoteEvent& event) {
    addEvent(time, type, event);
}

void ClapInstance::noteOn(uint32_t time, int key, double velocity, int channel) {
    addEvent(time, Clap::NoteOn,
             Clap::NoteEvent{{}, -1, 0, int16_t(channel), int16_t(key), velocity});
}

void ClapInstance::noteOff(uint32_t time, int key, int channel) {
    addEvent(time, Clap::NoteOff, Clap::NoteEvent{{}, -1, 0, int16_t(channel), int16_t(key), 0.0});
}

void ClapInstance::midi(uint32_t time, uint8_t status, uint8_t first, uint8_t second) {
    addEvent(time, Clap::Midi, Clap::MidiEvent{{}, 0, {status, first, second}});
}

void ClapInstance::setParameter(uint32_t time, uint32_t id, double value) {
    addEvent(time, Clap::ParameterValue,
             Clap::ParameterEvent{{}, id, nullptr, -1, -1, -1, -1, value});
}

void ClapInstance::modulateParameter(uint32_t time, uint32_t id, double amount, int channel,
                                     int key) {
    addEvent(time, Clap::ParameterModulation,
             Clap::ParameterEvent{{}, id, nullptr, -1, 0, int16_t(channel), int16_t(key), amount});
}

void ClapInstance::express(uint32_t time, Clap::Expression expression, double value, int channel,
                           int key) {
    addEvent(time, Clap::NoteExpression,
             Clap::ExpressionEvent{{}, expression, -1, 0, int16_t(channel), int16_t(key), value});
}

void ClapInstance::setTransport(bool playing, double tempo, int numerator, int denominator) {
    isPlaying_ = playing;
    tempo_ = tempo;
    numerator_ = numerator;
    denominator_ = denominator;
}

Clap::TransportEvent ClapInstance::getTransport() const {
    const double quartersPerBar = 4.0 * numerator_ / denominator_;
    const double bar = std::floor(quarters_ / quartersPerBar);
    Clap::TransportEvent transport{};
    transport.header = {sizeof transport, 0, Clap::coreEventSpace, Clap::Transport, 0};
    transport.flags = Clap::HasTempo | Clap::HasBeats | Clap::HasTimeSignature |
                      (isPlaying_ ? uint32_t(Clap::IsPlaying) : 0u);
    transport.songBeats = int64_t(quarters_ * Clap::beatFactor);
    transport.tempo = tempo_;
    transport.barStart = int64_t(bar * quartersPerBar * Clap::beatFactor);
    transport.barNumber = int32_t(bar);
    transport.numerator = uint16_t(numerator_);
    transport.denominator = uint16_t(denominator_);
    return transport;
}

const std::vector<std::vector<float>>& ClapInstance::process(uint32_t frames) {
    Clap::AudioPortInfo port{};
    const auto* ports = extension<Clap::AudioPortsExtension>(Clap::audioPortsId);
    const uint32_t channels = ports && ports->get(plugin_, 0, false, &port) ? port.channelCount : 2;
    outputs_.assign(channels, std::vector<float>(frames, 0.0f));
    std::vector<float*> pointers;
    for (auto& channel : outputs_) {
        pointers.push_back(channel.data());
    }

    const Clap::TransportEvent transport = getTransport();
    const Clap::InputEvents inputs{
        this,
        [](const Clap::InputEvents* list) {
            return uint32_t(static_cast<ClapInstance*>(list->context)->events_.size());
        },
        [](const Clap::InputEvents* list, uint32_t index) {
            return static_cast<ClapInstance*>(list->context)->events_[index].header();
        }};
    const Clap::OutputEvents outputs{
        this, [](const Clap::OutputEvents* list, const Clap::EventHeader* event) {
            static_cast<ClapInstance*>(list->context)->hear(*event);
            return true;
        }};
    sentParameters_.clear();
    endedNotes_.clear();

    Clap::AudioBuffer buffer{pointers.data(), nullptr, channels, 0, 0};
    const Clap::Process block{steadyTime_, frames, &transport, nullptr, &buffer,
                              0,           1,      &inputs,    &outputs};
    onAudioThread([&] { plugin_->process(plugin_, &block); });

    events_.clear();
    steadyTime_ += frames;
    if (isPlaying_) {
        quarters_ += frames / sampleRate_ * tempo_ / 60.0;
    }
    return outputs_;
}

void ClapInstance::hear(const Clap::EventHeader& event) {
    const AudioCall callBack(AudioCall::host);
    if (event.type == Clap::ParameterValue) {
        const auto& change = reinterpret_cast<const Clap::ParameterEvent&>(event);
        sentParameters_.push_back(change);
        if ((event.flags & Clap::eventDontRecord) == 0)
            editorNews_.hearEdit({HeardEdit::value, change.parameterId, change.value});
    } else if (event.type == Clap::GestureBegin || event.type == Clap::GestureEnd) {
        editorNews_.hearEdit({event.type == Clap::GestureBegin ? HeardEdit::begin : HeardEdit::end,
                              reinterpret_cast<const Clap::GestureEvent&>(event).parameterId});
    } else if (event.type == Clap::NoteEnd) {
        endedNotes_.push_back(reinterpret_cast<const Clap::NoteEvent&>(event));
    }
}

bool ClapInstance::openEditor(uintptr_t window) {
    const auto* const gui = extension<Clap::GuiExtension>(Clap::guiId);
    if (!gui || !gui->create(plugin_, Clap::windowApiX11, false))
        return false;
    uint32_t width = 0, height = 0;
    gui->getSize(plugin_, &width, &height);
    editorNews_.hearSize({int(width), int(height)});
    Clap::Window parent{Clap::windowApiX11, {}};
    parent.xcbWindow = window;
    if (gui->setParent(plugin_, &parent) && gui->show(plugin_))
        return true;
    closeEditor();
    return false;
}

void ClapInstance::closeEditor() {
    extension<Clap::GuiExtension>(Clap::guiId)->destroy(plugin_);
}

void ClapInstance::idle() {
    const auto* onDescriptor = extension<Clap::DescriptorExtension>(Clap::descriptorSupportId);
    for (int descriptor : std::vector<int>(descriptors_)) {
        pollfd watched{descriptor, POLLIN, 0};
        if (onDescriptor && poll(&watched, 1, 0) > 0) {
            onDescriptor->onDescriptor(plugin_, descriptor, Clap::descriptorReadable);
        }
    }
    const auto* onTimer = extension<Clap::TimerExtension>(Clap::timerSupportId);
    const int64_t now = milliseconds();
    for (auto [identifier, due] : std::map<uint32_t, int64_t>(timers_)) {
        if (onTimer && due <= now) {
            timers_[identifier] = now + timerPeriods_[identifier];
            onTimer->onTimer(plugin_, identifier);
        }
    }
    if (callbackRequested_.exchange(false)) {
        plugin_->onMainThread(plugin_);
    }
}

std::string ClapInstance::saveState() const {
    std::string state;
    const Clap::OutputStream stream{
        &state, [](const Clap::OutputStream* out, const void* data, uint64_t size) {
            static_cast<std::string*>(out->context)->append(static_cast<const char*>(data), size);
            return int64_t(size);
        }};
    const auto* states = extension<Clap::StateExtension>(Clap::stateId);
    return states && states->save(plugin_, &stream) ? state : std::string();
}

bool ClapInstance::loadState(std::string_view state) {
    const Clap::InputStream stream{&state,
                                   [](const Clap::InputStream* in, void* data, uint64_t size) {
                                       auto& rest = *static_cast<std::string_view*>(in->context);
                                       const size_t count = std::min<size_t>(size, rest.size());
                                       std::memcpy(data, rest.data(), count);
                                       rest.remove_prefix(count);
                                       return int64_t(count);
                                   }};
    const auto* states = extension<Clap::StateExtension>(Clap::stateId);
    return states && states->load(plugin_, &stream);
}

bool ClapInstance::loadPreset(const std::string& path) {
    const auto* presets = extension<Clap::PresetLoadExtension>(Clap::presetLoadId);
    return presets && presets->fromLocation(plugin_, Clap::LocationFile, path.c_str(), nullptr);
}

std::vector<Clap::ParameterInfo> ClapInstance::parameters() const {
    std::vector<Clap::ParameterInfo> list;
    const auto* parameters = extension<Clap::ParameterExtension>(Clap::parametersId);
    for (uint32_t i = 0; parameters && i < parameters->count(plugin_); ++i) {
        Clap::ParameterInfo info{};
        if (parameters->getInfo(plugin_, i, &info)) {
            list.push_back(info);
        }
    }
    return list;
}

uint32_t ClapInstance::findParameter(std::string_view name) const {
    for (const auto& info : parameters()) {
        if (info.name == name)
            return info.id;
    }
    return Clap::invalidId;
}

double ClapInstance::parameterValue(uint32_t id) const {
    double value = 0.0;
    extension<Clap::ParameterExtension>(Clap::parametersId)->getValue(plugin_, id, &value);
    return value;
}

std::string ClapInstance::valueText(uint32_t id, double value) const {
    char text[256] = "";
    extension<Clap::ParameterExtension>(Clap::parametersId)
        ->valueToText(plugin_, id, value, text, sizeof text);
    return text;
}

bool ClapInstance::parseValue(uint32_t id, const std::string& text, double& value) const {
    return extension<Clap::ParameterExtension>(Clap::parametersId)
        ->textToValue(plugin_, id, text.c_str(), &value);
}

#include "support/RenderHarness.h"

#include "AM_STD/AM_Trace.h"
#include "AudioModulesFrame/basics/AM_Messages.h"
#include "ObjectLibrary/MidiModules/signals/KeyLane.h"
#include "Platform/ScopedDenormals.h"
#include "hosts/WavFile.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <stdexcept>

namespace {

constexpr uint32_t lanesInChunk = AM_SIZE_LANE;
constexpr uint32_t subBlocksInChunk = AM_SIZE_BUFFER / AM_SIZE_SUBBLOCK;

// As oscillators and filters expect it: an octave up.
float keyToLane(float key) {
    return KeyLane::fromNote(key + 12.0f);
}

}  // namespace

class RenderHarness::Root : public AM_AudioObject {
public:
    explicit Root(uint32_t numVoices) : AM_AudioObject(nullptr, "Harness") {
        setNumChildCopies(numVoices);
    }
};

struct RenderHarness::Voice {
    struct Buffers {
        alignas(AM_CACHE_LINE) float channels[numChannels][AM_SIZE_BUFFER] = {};
        alignas(AM_CACHE_LINE) float lanes[AM_MAX_LANES][AM_SIZE_LANE] = {};
    };

    uint32_t number = 0;
    globalData globals;
    Buffers buffers;
    std::vector<circuitModule> records;
    int key = 60;
    float velocity = 1.0f;

    std::vector<float> channels[numChannels];
    std::vector<float> lanes[AM_MAX_LANES];
};

RenderHarness::RenderHarness(double sampleRate, uint32_t numVoices)
    : sampleRate_(sampleRate), host_(64), root_(std::make_unique<Root>(numVoices)) {
    root_->setHost(&host_);
    inputs_.resize(numChannels);
    for (uint32_t i = 0; i < numVoices; ++i) {
        Voice& voice = *voices_.emplace_back(std::make_unique<Voice>());
        voice.number = i;
        voice.globals.setSampleRate(sampleRate);
        voice.globals.channelBuffers = voice.buffers.channels[0];
        voice.globals.numChannels = numChannels;
        voice.globals.laneBuffers = voice.buffers.lanes[0];
        voice.globals.subBlocksInChunk = subBlocksInChunk;
    }
}

RenderHarness::~RenderHarness() {
    root_->setHost(nullptr);
}

void RenderHarness::addModule(AM_AudioObject* module) {
    root_->add(module);
    modules_.push_back(module);
}

void RenderHarness::start() {
    uint32_t numLanes = numHarnessLanes;
    uint32_t numModules = 0;
    host_.broadcast(nullptr, 0, AM_Message_NumberModSources{numLanes});
    host_.broadcast(nullptr, 0, AM_Message_NumberModules{numModules});
    for (auto& voice : voices_)
        voice->globals.numLanes = numLanes;

    globalData& globals = voices_[0]->globals;
    const size_t parameterBytes = root_->computeParameterMemorySize();
    const size_t stateBytes = root_->computeStateMemorySize();
    memory_.resize(parameterBytes + stateBytes + AM_CACHE_LINE);
    void* start = memory_.data();
    size_t space = memory_.size();
    std::align(AM_CACHE_LINE, parameterBytes + stateBytes, start, space);
    auto* parameterCursor = static_cast<std::byte*>(start);
    std::byte* stateCursor = parameterCursor + parameterBytes;
    root_->assignBuffers(stateCursor, parameterCursor, globals);
    writeDefaults(root_.get());
    root_->initializeAll();
    root_->collectMidiChain(&midiHead_);
    root_->collectGateChain(&gateHead_);

    for (auto& voice : voices_) {
        for (AM_AudioObject* module : modules_) {
            circuitModule& record = voice->records.emplace_back();
            record.state = module->getInstanceState(voice->number);
            record.parameters = module->getParameterMemory();
            record.module = module;
            record.voice = static_cast<uint8_t>(voice->number);
        }
    }
    for (auto& voice : voices_)
        voiceGlobals_.push_back(&voice->globals);
    for (size_t module = 0; module < modules_.size(); ++module) {
        std::vector<circuitModule*>& records = voiceRecords_.emplace_back();
        for (auto& voice : voices_)
            records.push_back(&voice->records[module]);
    }
    root_->resetAll();
}

void RenderHarness::writeDefaults(AM_AudioObject* module) {
    for (; module; module = module->getNextModule()) {
        for (uint32_t i = 0; i < module->getNumParameters(); ++i) {
            const ParamInfo* info = module->getParameterInfo(i);
            void* value = module->getParameterPointer(i);
            if (!info || !value || info->kind == ParamKind::complex)
                continue;
            if (info->isStoredAsInteger())
                *static_cast<int32_t*>(value) =
                    static_cast<int32_t>(std::lround(info->defaultValue));
            else
                *static_cast<float*>(value) = info->defaultValue;
        }
        writeDefaults(module->getFirstChildModule());
    }
}

// The module or the container that has the parameter, and its index there.
std::pair<AM_AudioObject*, uint32_t> RenderHarness::findParameter(AM_AudioObject& module,
                                                                  std::string_view name) const {
    for (uint32_t i = 0; i < module.getNumParameters(); ++i) {
        const ParamInfo* info = module.getParameterInfo(i);
        if (info && info->hasName(name))
            return {&module, i};
    }
    for (AM_AudioObject* child = module.getFirstChildModule(); child;
         child = child->getNextModule()) {
        if (const auto found = findParameter(*child, name); found.first)
            return found;
    }
    return {nullptr, 0};
}

void RenderHarness::set(AM_AudioObject& module, std::string_view parameter, float value) {
    const auto [owner, index] = findParameter(module, parameter);
    if (!owner)
        throw std::invalid_argument("no parameter " + std::string(parameter));
    const ParamInfo& info = *owner->getParameterInfo(index);
    if (void* target = owner->getParameterPointer(index)) {
        if (info.isStoredAsInteger())
            *static_cast<int32_t*>(target) = static_cast<int32_t>(std::lround(value));
        else
            *static_cast<float*>(target) = value;
    }
    if (info.hasFlag(ParamFlag::notifiesModule))
        owner->setParameter(index, value);
}

float RenderHarness::get(AM_AudioObject& module, std::string_view parameter) const {
    const auto [owner, index] = findParameter(module, parameter);
    if (!owner)
        throw std::invalid_argument("no parameter " + std::string(parameter));
    return owner->getParameterFloat(index);
}

void RenderHarness::setLane(Lane lane, float value) {
    laneValues_[lane] = value;
}

void RenderHarness::setInput(int32_t channel, std::function<float(uint64_t)> signal) {
    inputs_.at(static_cast<size_t>(channel)) = std::move(signal);
}

void RenderHarness::setVoiceInfo(const VoiceInfo& info) {
    for (auto& voice : voices_) {
        for (circuitModule& record : voice->records)
            record.voiceInfo = &info;
    }
}

void RenderHarness::play(std::vector<Note> notes) {
    for (Note& note : notes) {
        note.start += static_cast<double>(position_) / sampleRate_;
        notes_.push_back(note);
    }
}

void RenderHarness::render(double seconds) {
    const auto numChunks = static_cast<uint64_t>(std::ceil(seconds * sampleRate_ / AM_SIZE_BUFFER));
    std::chrono::steady_clock::duration spent{};
    for (uint64_t chunk = 0; chunk < numChunks; ++chunk) {
        for (auto& voice : voices_) {
            fillLanes(*voice);
            for (size_t channel = 0; channel < inputs_.size(); ++channel) {
                for (uint32_t i = 0; inputs_[channel] && i < AM_SIZE_BUFFER; ++i)
                    voice->buffers.channels[channel][i] = inputs_[channel](position_ + i);
            }
        }
        const auto begin = std::chrono::steady_clock::now();
        {
            const ScopedDenormals denormals;
            const AM_STD::AudioThreadScope audioThread;
            sendEvents();
            for (uint32_t first = 0; first < subBlocksInChunk; first += subBlocksInSpan_)
                runModules(first, std::min(subBlocksInSpan_, subBlocksInChunk - first));
        }
        spent += std::chrono::steady_clock::now() - begin;
        recordChunk();
        position_ += AM_SIZE_BUFFER;
    }
    load_ = std::chrono::duration<double>(spent).count() /
            (static_cast<double>(numChunks) * AM_SIZE_BUFFER / sampleRate_);
}

// The sample at which a time falls, counted from the start of the current chunk.
int64_t RenderHarness::sampleInChunk(double seconds) const {
    return std::llround(seconds * sampleRate_) - static_cast<int64_t>(position_);
}

void RenderHarness::sendEvents() {
    const auto send = [&](const Note& note, bool on, int64_t sample) {
        if (sample < 0 || sample >= AM_SIZE_BUFFER || note.voice >= voices_.size())
            return;
        const auto offset = static_cast<uint32_t>(sample);
        const float velocity = on ? note.velocity : 0.0f;
        const AM_MidiEvent event = AM_MidiEvent::make(AMET_Note, 0, static_cast<float>(note.key),
                                                      velocity * 127.0f, offset);
        midiHead_.passEvent(event, offset);
        gateHead_.passGateEvent({note.voice, on ? 1 : 0, velocity, note.key, 0},
                                voices_[note.voice]->globals);
    };
    for (const Note& note : notes_) {
        send(note, true, sampleInChunk(note.start));
        send(note, false, sampleInChunk(note.start + note.length));
    }
}

void RenderHarness::fillLanes(Voice& voice) {
    for (uint32_t i = 0; i < lanesInChunk; ++i) {
        const int64_t sample = i * AM_SAMPLES_PER_LANE_VALUE;
        bool triggers = false;
        bool isOpen = false;
        for (const Note& note : notes_) {
            const int64_t start = sampleInChunk(note.start);
            if (note.voice != voice.number || start >= sample + AM_SAMPLES_PER_LANE_VALUE)
                continue;
            if (start >= sample) {
                triggers = true;
                voice.key = note.key;
                voice.velocity = note.velocity;
            }
            isOpen = isOpen || sampleInChunk(note.start + note.length) > sample;
        }
        const auto key = static_cast<float>(voice.key);
        const float bend = 2.0f * laneValues_[pitchWheelLane];
        const float values[numHarnessLanes] = {0.0f,
                                               triggers ? 1.0f : 0.0f,
                                               isOpen ? 1.0f : 0.0f,
                                               keyToLane(key + bend),
                                               keyToLane(key),
                                               voice.velocity,
                                               laneValues_[pressureLane],
                                               laneValues_[modWheelLane],
                                               laneValues_[pitchWheelLane]};
        for (int lane = 0; lane < numHarnessLanes; ++lane) {
            voice.buffers.lanes[lane][i] = values[lane];
            voice.globals.laneValues[lane] = values[lane];
        }
    }
}

void RenderHarness::runModules(uint32_t first, uint32_t count) {
    const auto numVoices = static_cast<uint32_t>(voices_.size());
    for (size_t module = 0; module < modules_.size(); ++module) {
        globalData& anyGlobals = voices_[0]->globals;
        const GroupProcessFunction together =
            voicesTogether_ ? modules_[module]->getGroupProcessFunction(anyGlobals) : nullptr;
        if (together) {
            together(first, count, voiceRecords_[module].data(), voiceGlobals_.data(), numVoices);
        } else {
            const ProcessFunction routine = modules_[module]->getProcessFunction(anyGlobals);
            for (auto& voice : voices_)
                routine(first, count, voice->records[module], voice->globals);
        }
    }
}

void RenderHarness::recordChunk() {
    for (auto& voice : voices_) {
        for (int32_t i = 0; i < numChannels && isRecording_; ++i) {
            const float* chunk = voice->buffers.channels[i];
            voice->channels[i].insert(voice->channels[i].end(), chunk, chunk + AM_SIZE_BUFFER);
        }
        for (uint32_t i = 0; i < voice->globals.numLanes; ++i) {
            const float* chunk = voice->buffers.lanes[i];
            if (isRecording_)
                voice->lanes[i].insert(voice->lanes[i].end(), chunk, chunk + AM_SIZE_LANE);
            voice->globals.laneValues[i] = chunk[AM_SIZE_LANE - 1];
        }
        voice->globals.subBlockCounter += subBlocksInChunk;
    }
}

const std::vector<float>& RenderHarness::getChannel(int32_t channel, uint32_t voice) const {
    return voices_.at(voice)->channels[channel];
}

const std::vector<float>& RenderHarness::getLane(int32_t lane, uint32_t voice) const {
    return voices_.at(voice)->lanes[lane];
}

bool RenderHarness::saveWav(const std::string& path, std::initializer_list<int32_t> channels,
                            uint32_t voice) const {
    std::vector<std::vector<float>> signals;
    for (int32_t channel : channels)
        signals.push_back(getChannel(channel, voice));
    return writeWav(path, signals, static_cast<int>(sampleRate_));
}

globalData& RenderHarness::getGlobals(uint32_t voice) {
    return voices_.at(voice)->globals;
}

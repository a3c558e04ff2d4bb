#include "hosts/Vst2Host.h"

#include "hosts/AudioCall.h"

#include <array>
#include <cstring>
#include <dlfcn.h>
#include <fstream>
#include <stdexcept>

namespace {

using EntryPoint = Vst2::Effect* (*)(Vst2::HostCallback);

}  // namespace

Vst2Instance::Vst2Instance(const std::string& path) {
    library_ = dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL);
    if (!library_)
        throw std::runtime_error(dlerror());
    const auto enter = reinterpret_cast<EntryPoint>(dlsym(library_, "VSTPluginMain"));
    effect_ = enter ? enter(answer) : nullptr;
    if (!effect_ || effect_->magic != Vst2::magic) {
        dlclose(library_);
        throw std::runtime_error(path + " is no usable VST 2 library");
    }
    effect_->ofHost[0] = reinterpret_cast<intptr_t>(this);
    inputs_.resize(effect_->numInputs);
    outputs_.resize(effect_->numOutputs);
    call(Vst2::Open);
}

Vst2Instance::~Vst2Instance() {
    deactivate();
    call(Vst2::Close);
    dlclose(library_);
}

intptr_t Vst2Instance::answer(Vst2::Effect* effect, int32_t opcode, int32_t index, intptr_t value,
                              void* data, float option) {
    const AudioCall callBack(AudioCall::host);
    auto* const self = effect ? reinterpret_cast<Vst2Instance*>(effect->ofHost[0]) : nullptr;
    if (self && self->onCall) {
        if (const intptr_t result = self->onCall(opcode, index, data))
            return result;
    }
    switch (opcode) {
        case Vst2::HostVersion:
            return Vst2::currentVersion;
        case Vst2::GetHostProduct:
            std::strcpy(static_cast<char*>(data), hostName);
            return 1;
        case Vst2::GetProcessLevel:
            return Vst2::Offline;
        case Vst2::GetTime:
            return self ? reinterpret_cast<intptr_t>(&self->time_) : 0;
        default:
            return self && self->hearEditor(opcode, index, value, option);
    }
}

bool Vst2Instance::hearEditor(int32_t opcode, int32_t index, intptr_t value, float option) {
    const auto parameter = static_cast<uint32_t>(index);
    if (opcode == Vst2::SizeWindow)
        editorNews_.hearSize({index, static_cast<int>(value)});
    else if (opcode == Vst2::Automate)
        editorNews_.hearEdit({HeardEdit::value, parameter, option});
    else if (opcode == Vst2::BeginEdit || opcode == Vst2::EndEdit)
        editorNews_.hearEdit(
            {opcode == Vst2::BeginEdit ? HeardEdit::begin : HeardEdit::end, parameter});
    else if (opcode == Vst2::UpdateDisplay)
        editorNews_.hearStateChange();
    else
        return false;
    return true;
}

bool Vst2Instance::openEditor(uintptr_t window) {
    return call(Vst2::OpenEditor, 0, 0, reinterpret_cast<void*>(window)) != 0;
}

void Vst2Instance::closeEditor() {
    call(Vst2::CloseEditor);
}

void Vst2Instance::activate(double sampleRate, uint32_t maximumFrames) {
    time_.sampleRate = sampleRate;
    call(Vst2::SetSampleRate, 0, 0, nullptr, static_cast<float>(sampleRate));
    call(Vst2::SetBlockSize, 0, maximumFrames);
    call(Vst2::SetActive, 0, 1);
    call(Vst2::StartProcess);
    isActive_ = true;
}

void Vst2Instance::deactivate() {
    if (!isActive_)
        return;
    call(Vst2::StopProcess);
    call(Vst2::SetActive, 0, 0);
    isActive_ = false;
}

void Vst2Instance::midi(uint32_t time, uint8_t status, uint8_t first, uint8_t second) {
    Vst2::MidiEvent event{};
    event.header = {Vst2::midiEventType, sizeof(event), static_cast<int32_t>(time), 0};
    event.data[0] = status;
    event.data[1] = first;
    event.data[2] = second;
    events_.push_back(event);
}

void Vst2Instance::setTransport(bool playing, double tempo, int numerator, int denominator) {
    time_.tempo = tempo;
    time_.numerator = numerator;
    time_.denominator = denominator;
    time_.flags = Vst2::HasTempo | Vst2::HasSignature | Vst2::HasQuarters | Vst2::HasBarStart |
                  (playing ? Vst2::IsPlaying : 0);
}

const std::vector<std::vector<float>>& Vst2Instance::process(uint32_t frames) {
    if (!events_.empty()) {
        // The list's record has room for two pointers; the others follow it.
        std::vector<intptr_t> list(2 + events_.size());
        auto* const header = reinterpret_cast<Vst2::EventList*>(list.data());
        header->count = static_cast<int32_t>(events_.size());
        for (size_t i = 0; i < events_.size(); ++i)
            list[2 + i] = reinterpret_cast<intptr_t>(&events_[i]);
        const AudioCall audioCall(AudioCall::plugin);
        call(Vst2::ProcessEvents, 0, 0, list.data());
    }
    std::vector<std::vector<float>> inputs;
    std::vector<float*> inputPointers, outputPointers;
    for (const float value : inputs_)
        inputs.emplace_back(frames, value);
    for (std::vector<float>& input : inputs)
        inputPointers.push_back(input.data());
    for (std::vector<float>& output : outputs_) {
        output.assign(frames, 0.0f);
        outputPointers.push_back(output.data());
    }
    const AudioCall audioCall(AudioCall::plugin);
    effect_->processReplacing(effect_, inputPointers.data(), outputPointers.data(),
                              static_cast<int32_t>(frames));
    events_.clear();
    if (time_.flags & Vst2::IsPlaying)
        time_.quarters += frames * time_.tempo / 60.0 / time_.sampleRate;
    return outputs_;
}

std::string Vst2Instance::saveState(bool isProgram) const {
    void* data = nullptr;
    const intptr_t size = call(Vst2::GetChunk, isProgram, 0, &data);
    return {static_cast<const char*>(data), static_cast<size_t>(size)};
}

bool Vst2Instance::loadState(std::string_view state) {
    return call(Vst2::SetChunk, 0, static_cast<intptr_t>(state.size()),
                const_cast<char*>(state.data())) != 0;
}

std::string Vst2Instance::text(Vst2::PluginOpcode opcode, int32_t index) const {
    std::array<char, 256> text{};
    call(opcode, index, 0, text.data());
    return text.data();
}

bool Vst2Instance::loadPreset(const std::string& path) {
    constexpr size_t shortestState = 9;  // plug-ins take anything shorter for an empty one
    std::ifstream file(path, std::ios::binary);
    const std::string text(std::istreambuf_iterator<char>(file), {});
    return text.size() >= shortestState && loadState(text);
}

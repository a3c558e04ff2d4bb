#include "AM_AAX/AaxHost.h"

#include "hosts/AudioCall.h"

#include <cmath>
#include <cstring>
#include <stdexcept>

namespace {

template <class Value>
AAX_Result give(Value& result, Value value) {
    result = value;
    return AAX_SUCCESS;
}

const AaxEffect& findEffect(const AaxLibrary& library, const std::string& edition) {
    return library.effects.at("com.Tolvane." + edition + ".aax.effect.id");
}

}  // namespace

// ---- nodes -------------------------------------------------------------------------------------

AAX_Result AaxNode::PostMIDIPacket(const AAX_CMidiPacket& packet) {
    packets.push_back(packet);
    return AAX_SUCCESS;
}

AAX_Result AaxNode::IsTransportPlaying(bool& result) const {
    return give(result, isPlaying);
}

AAX_Result AaxNode::GetCurrentTempo(double& result) const {
    return give(result, tempo);
}

AAX_Result AaxNode::GetCurrentMeter(int32_t& beats, int32_t& unit) const {
    beats = numerator;
    return give(unit, denominator);
}

AAX_Result AaxNode::GetTicksPerQuarter(uint32_t& ticks) const {
    return give(ticks, ticksPerQuarter);
}

AAX_Result AaxNode::GetCurrentTickPosition(int64_t& ticks) const {
    return give<int64_t>(ticks, std::llround(quarters * ticksPerQuarter));
}

AAX_Result AaxNode::GetBarBeatPosition(int32_t& bar, int32_t& beat, int64_t& ticks, int64_t) const {
    int64_t position = 0;
    GetCurrentTickPosition(position);
    const int64_t ticksPerBeat = ticksPerQuarter * 4 / denominator;
    const auto beats = static_cast<int32_t>(position / ticksPerBeat);
    bar = beats / numerator + 1;
    beat = beats % numerator + 1;
    return give(ticks, position % ticksPerBeat);
}

// ---- playing -----------------------------------------------------------------------------------

AaxInstance::AaxInstance(const AaxLibrary& library, const std::string& edition,
                         AAX_EStemFormat format)
    : component_(findEffect(library, edition).components.at(format)),
      context_(component_.fields.size()),
      channels_(format == AAX_eStemFormat_Mono ? 1 : 2),
      meters_(component_.meters.size()) {
    using enum AAX_EProcPtrID;
    const auto& creators = findEffect(library, edition).creators;
    effect_ = reinterpret_cast<AAX_CreateParametersProc>(creators.at(createEffectParameters))();
    gui_ = reinterpret_cast<AAX_CreateGUIProc>(creators.at(createEffectGUI))();
    if (effect_->Initialize(this) != AAX_SUCCESS)
        throw std::runtime_error("the instance doesn't start");

    const std::pair<const char*, void*> fields[] = {
        {"packet", &packet_},
        {"private", &privateData_},
        {"length", &length_},
        {"in", channelPointers_.data()},
        {"out", channelPointers_.data()},
        {"meters", meters_.data()},
        {"MIDI 0", static_cast<AAX_IMIDINode*>(&midiIn_)},
        {"MIDI 1", static_cast<AAX_IMIDINode*>(&midiOut_)},
        {"MIDI 3", static_cast<AAX_IMIDINode*>(&transport_)}};
    for (const auto& [kind, content] : fields)
        context_.at(component_.fields.at(kind)) = content;
}

// The instance goes first, as it may in a host.
AaxInstance::~AaxInstance() {
    effect_->Uninitialize();
    gui_->Release();
    effect_->Release();
}

void AaxInstance::activate(double sampleRate, uint32_t maximumFrames) {
    constexpr size_t mostPackets = 256;
    sampleRate_ = static_cast<float>(sampleRate);
    for (std::vector<float>& channel : channels_)
        channel.reserve(maximumFrames);
    midiIn_.packets.reserve(mostPackets);
    midiOut_.packets.reserve(mostPackets);
    effect_->ResetFieldData(component_.fields.at("private"), &privateData_, sizeof privateData_);
}

void AaxInstance::midi(uint32_t time, uint8_t status, uint8_t first, uint8_t second) {
    midiIn_.packets.push_back({time, 3, {status, first, second, 0}, false});
}

const std::vector<std::vector<float>>& AaxInstance::process(uint32_t frames) {
    length_ = static_cast<int32_t>(frames);
    for (size_t i = 0; i < channels_.size(); ++i) {
        channels_[i].assign(frames, input_);
        channelPointers_[i] = channels_[i].data();
    }
    midiOut_.packets.clear();
    const AAX_Context context = context_.data();
    const AudioCall audioCall(AudioCall::plugin);
    component_.process(&context, &context + 1);
    midiIn_.packets.clear();
    if (transport_.isPlaying)
        transport_.quarters += frames * transport_.tempo / 60.0 / sampleRate_;
    return channels_;
}

// ---- parameters and state ----------------------------------------------------------------------

std::string AaxInstance::findParameter(std::string_view name) const {
    AAX_SParameterInfo info;
    for (int32_t index = 0; effect_->GetParameterInfo(index, info) == AAX_SUCCESS; ++index) {
        if (name == info.name)
            return info.id;
    }
    return {};
}

AAX_Result AaxInstance::automate(const std::string& id, double normalized) {
    const AAX_Result result = effect_->UpdateParameterNormalizedValue(id.c_str(), normalized);
    return result == AAX_SUCCESS ? effect_->GenerateCoefficients() : result;
}

std::string AaxInstance::saveChunk() const {
    AAX_CTypeID id = 0;
    uint32_t size = 0;
    effect_->GetChunkIDFromIndex(0, id);
    effect_->GetChunkSize(id, size);
    std::string chunk(sizeof(AAX_SPlugInChunkHeader) + size, '\0');
    if (effect_->GetChunk(id, chunk.data(), static_cast<uint32_t>(chunk.size())) != AAX_SUCCESS)
        throw std::runtime_error("no state");
    return chunk;
}

AAX_Result AaxInstance::loadChunk(std::string_view chunk) {
    AAX_CTypeID id = 0;
    effect_->GetChunkIDFromIndex(0, id);
    return effect_->SetChunk(id, chunk.data(), static_cast<uint32_t>(chunk.size()));
}

bool AaxInstance::loadState(std::string_view state) {
    AAX_SPlugInChunkHeader header{};
    header.size = static_cast<int32_t>(state.size());
    const std::string chunk(reinterpret_cast<const char*>(&header), sizeof header);
    return loadChunk(chunk + std::string(state)) == AAX_SUCCESS;
}

// ---- what the plug-in calls --------------------------------------------------------------------

AAX_Result AaxInstance::GetSampleRate(float& rate) const {
    return give(rate, sampleRate_);
}

AAX_Result AaxInstance::SetSignalLatency(int32_t samples) {
    latency_ = samples;
    return AAX_SUCCESS;
}

AAX_Result AaxInstance::PostPacket(AAX_CFieldIndex field, const void* data, uint32_t size) {
    if (field != component_.fields.at("packet") || size != sizeof packet_)
        return AAX_ERROR_INVALID_ARGUMENT;
    std::memcpy(&packet_, data, size);
    return AAX_SUCCESS;
}

AAX_Result AaxInstance::PostSetValueRequest(AAX_CParamID id, double normalized) {
    hear(HeardEdit::value, id, normalized);
    return effect_->UpdateParameterNormalizedValue(id, normalized);
}

AAX_Result AaxInstance::hear(HeardEdit::Kind kind, AAX_CParamID id, double value) {
    news_.hearEdit({kind, static_cast<uint32_t>(std::stoul(id, nullptr, 16)), value});
    return AAX_SUCCESS;
}

// ---- the editor --------------------------------------------------------------------------------

bool AaxInstance::openEditor(uintptr_t window) {
    window_ = window;
    return gui_->CreateViewContainer(*this, *this) == AAX_SUCCESS;
}

void AaxInstance::idle() {
    const int32_t before = std::exchange(numChanges_, effect_->GetNumberOfChanges());
    AAX_SPlugInChunkHeader chunk{};
    effect_->GetChunkIDFromIndex(0, chunk.chunkId);
    bool isAsLoaded = true;
    effect_->CompareActiveChunk(chunk, isAsLoaded);
    if (numChanges_ != before && !isAsLoaded)
        news_.hearStateChange();
}

AAX_Result AaxInstance::SetViewSize(AAX_Point size) {
    news_.hearSize({static_cast<int>(size.horizontal), static_cast<int>(size.vertical)});
    return AAX_SUCCESS;
}

AAX_Result AaxInstance::GetCustomData(AAX_CTypeID id, uint32_t size, void* data,
                                      uint32_t& written) {
    constexpr AAX_CTypeID processId = 1000008;
    const AAX_Result result = effect_->GetCustomData(id, size, data, written);
    if (isApart_ && id == processId)
        ++*static_cast<int64_t*>(data);
    return result;
}

// A small AAX host: plays an instance of the built library, automates it and shows its editor.
#pragma once

#include "AM_AAX/AaxLibrary.h"
#include "hosts/EditorNews.h"

#include <array>
#include <atomic>
#include <string_view>

// A song at a steady tempo, as a node of the algorithm's context; also the two MIDI nodes.
struct AaxNode final : AAX_IMIDINode, AAX_ITransport {
    static constexpr uint32_t ticksPerQuarter = 960000;

    AAX_CMidiStream GetNodeBuffer() const override {
        return {static_cast<uint32_t>(packets.size()), packets.data()};
    }
    AAX_Result PostMIDIPacket(const AAX_CMidiPacket& packet) override;
    const AAX_ITransport* GetTransport() const override { return this; }

    AAX_Result IsTransportPlaying(bool& result) const override;
    AAX_Result GetCurrentTempo(double& result) const override;
    AAX_Result GetCurrentMeter(int32_t& beats, int32_t& unit) const override;
    AAX_Result GetTicksPerQuarter(uint32_t& ticks) const override;
    AAX_Result GetCurrentTickPosition(int64_t& ticks) const override;
    AAX_Result GetCurrentLoopPosition(bool&, int64_t&, int64_t&) const override {
        return AAX_ERROR_FAILED;
    }
    AAX_Result GetCurrentNativeSampleLocation(int64_t&) const override { return AAX_SUCCESS; }
    AAX_Result GetBarBeatPosition(int32_t& bar, int32_t& beat, int64_t& ticks,
                                  int64_t) const override;

    std::vector<AAX_CMidiPacket> packets;
    bool isPlaying = false;
    double tempo = 120.0;
    int32_t numerator = 4;
    int32_t denominator = 4;
    double quarters = 0.0;
};

// One instance as a host holds it. One thread can play both its main thread and its audio thread;
// or a second one sends events and calls `process`.
class AaxInstance final : private AAX_IController,
                          public AAX_IViewContainer,
                          public AAX_IEffectAccess {
public:
    AaxInstance(const AaxLibrary& library, const std::string& edition,
                AAX_EStemFormat format = AAX_eStemFormat_Stereo);
    ~AaxInstance();
    AaxInstance(const AaxInstance&) = delete;
    AaxInstance& operator=(const AaxInstance&) = delete;

    AAX_IEffectParameters& effect() const { return *effect_; }
    void activate(double sampleRate, uint32_t maximumFrames);

    // For the next block; time is in samples from its start.
    void midi(uint32_t time, uint8_t status, uint8_t first, uint8_t second);
    AaxNode& transport() { return transport_; }
    // A constant signal on all inputs.
    void setInput(float value) { input_ = value; }
    // Renders one block in place; the result holds one vector of samples a channel.
    const std::vector<std::vector<float>>& process(uint32_t frames);
    // Of the last block.
    const std::vector<AAX_CMidiPacket>& midiThru() const { return midiOut_.packets; }
    const std::vector<float>& meters() const { return meters_; }
    int32_t latency() const { return latency_; }

    // Empty when no parameter has that name.
    std::string findParameter(std::string_view name) const;
    AAX_Result automate(const std::string& id, double normalized);

    // The chunk with its header, and its data alone.
    std::string saveChunk() const;
    AAX_Result loadChunk(std::string_view chunk);
    std::string saveState() const { return saveChunk().substr(sizeof(AAX_SPlugInChunkHeader)); }
    bool loadState(std::string_view state);

    // Shows the editor in that X11 window; its size comes as news. False when it doesn't open.
    bool openEditor(uintptr_t window);
    void closeEditor() { gui_->DeleteViewContainer(); }
    // Looks whether there is something to save.
    void idle();
    // Also what the engine posts.
    EditorNews& editorNews() { return news_; }
    AAX_IEffectGUI& gui() const { return *gui_; }
    // From now on editors are told that the instance runs in another process.
    void keepApart() { isApart_ = true; }

private:
    AAX_Result GetSampleRate(float& rate) const override;
    AAX_Result SetSignalLatency(int32_t samples) override;
    AAX_Result PostPacket(AAX_CFieldIndex field, const void* data, uint32_t size) override;
    AAX_Result PostSetValueRequest(AAX_CParamID id, double normalized) override;
    AAX_Result PostTouchRequest(AAX_CParamID id) override { return hear(HeardEdit::begin, id); }
    AAX_Result PostReleaseRequest(AAX_CParamID id) override { return hear(HeardEdit::end, id); }
    AAX_Result hear(HeardEdit::Kind kind, AAX_CParamID id, double value = 0.0);

    uintptr_t GetWindow() const override { return window_; }
    AAX_Result SetViewSize(AAX_Point size) override;
    AAX_Result GetModifiers(uint32_t&) const override { return AAX_ERROR_FAILED; }
    AAX_Result HandleParameterMouseDown(AAX_CParamID, uint32_t) override { return AAX_SUCCESS; }

    AAX_Result SetParameterNormalizedValue(AAX_CParamID id, double normalized) override {
        return effect_->SetParameterNormalizedValue(id, normalized);
    }
    AAX_Result TouchParameter(AAX_CParamID id) override { return effect_->TouchParameter(id); }
    AAX_Result ReleaseParameter(AAX_CParamID id) override { return effect_->ReleaseParameter(id); }
    AAX_Result GetCustomData(AAX_CTypeID id, uint32_t size, void* data, uint32_t& written) override;
    AAX_Result SetCustomData(AAX_CTypeID id, uint32_t size, const void* data) override {
        return effect_->SetCustomData(id, size, data);
    }

    const AaxComponent& component_;
    AAX_IEffectParameters* effect_ = nullptr;
    AAX_IEffectGUI* gui_ = nullptr;
    float sampleRate_ = 0.0f;
    std::atomic<int32_t> latency_{-1};

    std::vector<void*> context_;
    void* privateData_ = nullptr;
    int32_t packet_ = 0;
    int32_t length_ = 0;
    AaxNode midiIn_, midiOut_, transport_;
    float input_ = 0.0f;
    std::vector<std::vector<float>> channels_;
    std::array<float*, 2> channelPointers_{};
    std::vector<float> meters_;

    uintptr_t window_ = 0;
    bool isApart_ = false;
    EditorNews news_;
    int32_t numChanges_ = 0;
};

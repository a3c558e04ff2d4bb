// Maps note numbers to tuned pitches: by the preset's tuning table or by another program's tuning.
#pragma once

#include "AudioModulesFrame/modules/AM_AudioObject.h"
#include "ObjectLibrary/MidiModules/signals/TuningClient.h"

#include <array>
#include <atomic>
#include <cstdint>

class IMicroTuningProvider {
public:
    virtual ~IMicroTuningProvider() = default;

    // The pitch in semitones, 69 for the tuning note. Audio thread and voice workers.
    virtual float getTunedNote(uint32_t note) const = 0;
};

class AM_MicroTuningModule : public AM_AudioObject, public IMicroTuningProvider {
public:
    explicit AM_MicroTuningModule(AM_AudioMan* owner);

    float getTunedNote(uint32_t note) const override;

    void* getParameterPointer(uint32_t index) override;
    std::span<const std::byte> getParameterData(uint32_t index) override;
    void setParameterComplex(uint32_t index, const void* data, uint32_t size) override;
    bool resetParameter(uint32_t index) override;
    void initialize() override;
    ProcessFunction getProcessFunction(globalData&) override { return nullptr; }

private:
    static constexpr uint32_t numNotes = 128;

    char name_[64] = {};  // of the tuning; main thread
    // The main thread writes them, one by one, while notes play.
    std::array<std::atomic<float>, numNotes> pitches_{};
    TuningClient client_;
};

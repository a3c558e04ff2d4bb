// What the oscillator modules of both editions have in common.
#pragma once

#include "Projects/Vantor/common/ParameterContainer.h"
#include "Projects/Vantor/waveforms/Vantor_BLEP.h"
#include "Projects/Vantor/waveforms/Vantor_VCO_Parameters.h"

#include <array>
#include <atomic>
#include <vector>

struct OversamplingLevel {
    uint32_t factor = 1;  // a power of two, up to 32
    const BLEPFloat* table = nullptr;
};

class Vantor_VCO : public AM_AudioObject, private ParameterContainerOwner {
public:
    // Audio thread: the level that the module's quality and that of the instance come to.
    const OversamplingLevel& getOversampling(int32_t quality) const;

    void receiveMessage(AM_Object* sender, AM_Message message) override;
    void* getParameterPointer(uint32_t index) override;
    void reinitialize(globalData& globals) override;
    void reset() override;

protected:
    // By quality level, the rates up to which to double the sample rate, and the length of the
    // residuals that keep the waveforms clean.
    struct Oversampling {
        std::array<float, 3> targetRates;
        uint32_t taps;
    };

    // All rows must outlive the module. Their words count from the parameter block's start.
    template <size_t count>
    Vantor_VCO(AM_AudioMan* owner, std::string_view name, const Oversampling& oversampling,
               const ParameterRows<count>& rows)
        : AM_AudioObject(owner, name), oversampling_(oversampling), words_(rows.words) {
        setParameterTable(rows.infos);
        setNumChannels(2);
    }

    // Adds a child that shows further parameters; its words count from `offset` bytes into the
    // block.
    template <size_t count>
    void addContainer(std::string_view name, const ParameterRows<count>& rows, size_t offset = 0) {
        addContainer(name, rows.infos, rows.words, offset);
    }

    // Both oscillators start close to this phase: if they were opposed, the first notes would lack
    // their fundamental until the two have drifted apart.
    static constexpr double startPhase = 0.39633656;
    // Each oscillator has a number of its own, so that none drifts like another.
    static void start(double phase, uint32_t number, OscillatorCore& core, RandomDrift& drift);

private:
    struct Container {
        ParameterContainerModule* module;
        std::span<const uint16_t> words;
        size_t firstWord;
    };

    void addContainer(std::string_view name, std::span<const ParamInfo> infos,
                      std::span<const uint16_t> words, size_t offset);
    void* getContainerParameterPointer(const ParameterContainerModule& container,
                                       uint32_t index) override;
    void followSampleRate();

    const Oversampling oversampling_;
    std::span<const uint16_t> words_;
    std::vector<Container> containers_;
    std::atomic<int32_t> qualityOffset_{0};
    const globalData* globals_ = nullptr;
    float sampleRate_ = 0.0f;  // that the levels are made for
    std::array<OversamplingLevel, 3> levels_;
};

#include "Projects/Vantor/oscillators/Vantor_VCO.h"

#include "Projects/Vantor/common/Vantor_Messages.h"

#include <algorithm>

namespace {

constexpr uint32_t residualPhases = 512;
constexpr float residualCutoff = 30000.0f;  // Hz
constexpr int maxDoublings = 5;

// The usual rates share their tables in pairs, such as 44.1 and 48 kHz.
float getTableRate(float sampleRate) {
    constexpr float tolerance = 1.05f;
    for (const float centre : {46000.0f, 92000.0f, 184000.0f}) {
        if (sampleRate >= centre / tolerance && sampleRate <= centre * tolerance)
            return centre;
    }
    return sampleRate;
}

OversamplingLevel makeLevel(float sampleRate, float targetRate, uint32_t taps) {
    OversamplingLevel level;
    float rate = getTableRate(sampleRate);
    for (int n = 0; n < maxDoublings && 2.0f * rate < targetRate; ++n) {
        rate *= 2.0f;
        level.factor *= 2;
    }
    level.table = &BLEPFloat::shared(taps, residualPhases, residualCutoff / rate);
    return level;
}

}  // namespace

const OversamplingLevel& Vantor_VCO::getOversampling(int32_t quality) const {
    const int32_t sum = quality + qualityOffset_.load(std::memory_order_relaxed);
    return levels_[static_cast<size_t>(std::clamp(sum, 0, 2))];
}

void Vantor_VCO::receiveMessage(AM_Object* sender, AM_Message message) {
    if (const auto* global = message.as<AM_Message_GlobalQuality>())
        qualityOffset_ = global->quality;
    AM_AudioObject::receiveMessage(sender, message);
}

void* Vantor_VCO::getParameterPointer(uint32_t index) {
    return index < words_.size() ? getParameterMemory() + words_[index] : nullptr;
}

void Vantor_VCO::addContainer(std::string_view name, std::span<const ParamInfo> infos,
                              std::span<const uint16_t> words, size_t offset) {
    auto* module = new ParameterContainerModule(getOwner(), name, this, infos);
    add(module);
    containers_.push_back({module, words, offset / sizeof(float)});
}

void* Vantor_VCO::getContainerParameterPointer(const ParameterContainerModule& module,
                                               uint32_t index) {
    for (const Container& container : containers_) {
        if (container.module == &module && index < container.words.size())
            return getParameterMemory() + container.firstWord + container.words[index];
    }
    return nullptr;
}

void Vantor_VCO::reinitialize(globalData& globals) {
    globals_ = &globals;
    followSampleRate();
}

void Vantor_VCO::reset() {
    followSampleRate();
}

// The sample rate changes only while nothing renders, and a reset follows. So the tables are there
// before the first block needs them, and the audio thread never builds one.
void Vantor_VCO::followSampleRate() {
    const float rate = globals_->sampleRate > 0.0f ? globals_->sampleRate : 48000.0f;
    if (rate == sampleRate_)
        return;
    sampleRate_ = rate;
    for (size_t i = 0; i < levels_.size(); ++i)
        levels_[i] = makeLevel(rate, oversampling_.targetRates[i], oversampling_.taps);
}

void Vantor_VCO::start(double phase, uint32_t number, OscillatorCore& core, RandomDrift& drift) {
    core.start(phase);
    drift = RandomDrift(noiseSeeds[number % noiseSeeds.size()]);
}

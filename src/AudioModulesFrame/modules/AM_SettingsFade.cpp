#include "AudioModulesFrame/modules/AM_SettingsFade.h"

#include "AudioModulesFrame/modules/AM_Circuit.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace {

// The share of the unprocessed signal behind two fades.
float joinFades(float first, float second) {
    return 1.0f - (1.0f - std::clamp(first, 0.0f, 1.0f)) * (1.0f - second);
}

}  // namespace

void AM_SettingsFade::follow(AM_AudioObject& module) {
    block_ = {module.getParameterMemory(), module.getParameterMemorySize() / sizeof(float)};
    heard_.assign(block_.begin(), block_.end());
    // Like the block itself it fills whole cache lines, which a circuit copies to modulate them.
    constexpr size_t line = AM_CACHE_LINE / sizeof(float);
    heard_.resize((block_.size() + line - 1) / line * line);
    switches_.clear();
    for (uint32_t i = 0; i < module.getNumParameters(); ++i) {
        const ParamInfo* const info = module.getParameterInfo(i);
        const auto* const word = static_cast<float*>(module.getParameterPointer(i));
        const bool isInBlock = word >= block_.data() && word < block_.data() + block_.size();
        if (info && info->isStoredAsInteger() && isInBlock &&
            info->hasFlag(ParamFlag::automatable | ParamFlag::presetOnly))
            switches_.push_back(static_cast<uint32_t>(word - block_.data()));
    }
}

void AM_SettingsFade::reset() {
    hasPlayed_ = false;
    dryLevel_ = 0.0f;
}

void AM_SettingsFade::begin(std::span<circuitModule> records, uint32_t numSamples,
                            float sampleRate) {
    constexpr float fadeTime = 0.02f;  // seconds
    const float seconds = static_cast<float>(numSamples) / sampleRate;
    circuitFade_ = {records.front().dryLevel, records.front().dryStep};
    const bool isHeard =
        std::exchange(hasPlayed_, true) && dryLevel_ < 1.0f && circuitFade_.level < 1.0f;
    playsOn_ = isHeard && (playsOn_ || isOutdated());
    const bool staysAway = playsOn_ || (dryLevel_ == 1.0f && !hasArrived(seconds));
    if (!playsOn_)
        std::ranges::copy(block_, heard_.begin());

    const float before = dryLevel_;
    const float step = seconds / fadeTime;
    dryLevel_ = std::clamp(before + (staysAway ? step : -step), 0.0f, 1.0f);
    if (dryLevel_ < 1.0f)
        dryTime_ = calmTime_ = 0.0f;

    const float start = joinFades(circuitFade_.level, before);
    const float end = joinFades(
        circuitFade_.level + circuitFade_.step * static_cast<float>(numSamples), dryLevel_);
    const bool isFading = before > 0.0f || dryLevel_ > 0.0f;
    for (circuitModule& record : records) {
        if (playsOn_)
            record.parameters = heard_.data();
        if (isFading) {
            record.dryLevel = start;
            record.dryStep = (end - start) / static_cast<float>(numSamples);
        }
    }
}

// Whether the knobs have glided to their places, and the effect has got used to them. Automation
// may move them for ever.
bool AM_SettingsFade::hasArrived(float seconds) {
    constexpr float longestGlide = 0.1f;
    constexpr float settlingTime = 0.02f;
    const bool moves = std::memcmp(heard_.data(), block_.data(), block_.size_bytes()) != 0;
    dryTime_ += seconds;
    calmTime_ = moves && dryTime_ < longestGlide ? 0.0f : calmTime_ + seconds;
    return calmTime_ > settlingTime;
}

void AM_SettingsFade::end(std::span<circuitModule> records) const {
    for (circuitModule& record : records) {
        record.parameters = block_.data();
        record.dryLevel = circuitFade_.level;
        record.dryStep = circuitFade_.step;
    }
}

// Bit by bit: as floats, small integers are denormal, and count as equal.
bool AM_SettingsFade::isOutdated() const {
    return std::ranges::any_of(switches_, [this](uint32_t place) {
        return std::memcmp(&heard_[place], &block_[place], sizeof(float)) != 0;
    });
}

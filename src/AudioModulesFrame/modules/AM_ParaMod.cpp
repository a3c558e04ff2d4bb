// Keeps the host's modulation of one parameter and finds what applies to a voice.
#include "AudioModulesFrame/modules/AM_ParaMod.h"

#include <algorithm>

namespace {

constexpr int16_t any = -1;
constexpr size_t maxValues = 256;

}  // namespace

AM_ParaMod::AM_ParaMod(AM_AudioMan* owner, std::string_view name, AM_ParameterProcessor* previous)
    : AM_ParameterProcessor(owner, name, previous) {
    values_.reserve(maxValues);
}

void AM_ParaMod::setTargetParameter(int32_t parameterIndex) {
    if (parameterIndex != targetParameter_)
        values_.clear();
    targetParameter_ = parameterIndex;
}

void AM_ParaMod::setModValue(int32_t channel, int32_t key, float value, uint64_t stamp) {
    lastStamp_ = stamp;
    const PModValue added{value, static_cast<int16_t>(key), static_cast<int16_t>(channel)};
    std::erase_if(values_, [&](const PModValue& old) {
        return (added.channel == any || old.channel == added.channel) &&
               (added.key == any || old.key == added.key);
    });
    if (values_.size() == maxValues)
        values_.erase(values_.begin());
    values_.push_back(added);
}

bool AM_ParaMod::purgeZeroValues() {
    std::erase_if(values_, [](const PModValue& entry) { return entry.value == 0.0f; });
    return values_.empty() && lastStamp_ != 0;
}

bool AM_ParaMod::hasValueOfKind(bool namesChannel, bool namesKey) const {
    return std::ranges::any_of(values_, [=](const PModValue& entry) {
        return (entry.channel != any) == namesChannel && (entry.key != any) == namesKey;
    });
}

void AM_ParaMod::reset() {
    values_.clear();
    lastStamp_ = 0;
}

void AM_ParaMod::compileSlot(uint32_t slot, const globalData& globals, ModulationStep& step) {
    step.compute = computeSlot;
}

float AM_ParaMod::computeSlot(const ModulationStep& step, const ModulationRun& run,
                              const float* settings, float base) {
    const auto& paraMod = static_cast<const AM_ParaMod&>(*step.processor);
    if (paraMod.values_.empty())
        return 0.0f;
    int32_t channel = -1;
    int32_t key = -1;
    bool isActive = false;
    const bool isKnown =
        paraMod.provider_ && paraMod.provider_->getChannelAndNote(
                                 static_cast<int32_t>(run.instance), channel, key, isActive);
    return isKnown ? paraMod.findValue(channel, key) : paraMod.values_.back().value;
}

float AM_ParaMod::findValue(int32_t channel, int32_t key) const {
    float found = 0.0f;
    int bestScore = -1;
    for (auto entry = values_.rbegin(); entry != values_.rend(); ++entry) {
        const bool matches = (entry->channel == any || entry->channel == channel) &&
                             (entry->key == any || entry->key == key);
        const int score = (entry->channel != channel ? 1 : 0) + (entry->key != any ? 2 : 0);
        if (matches && score >= bestScore) {
            bestScore = score;
            found = entry->value;
        }
    }
    return found;
}

// Which modulation sources are in use, and the names of parameter values.
#include "AudioModulesFrame/parameters/AM_ParaMan.h"

#include <algorithm>
#include <utility>

namespace {

constexpr uint32_t numTrackedSources = 46;  // 23 bits in each of two floats
constexpr uint32_t bitsPerFloat = 23;

uint64_t bitOfSource(int32_t source) {
    const bool isTracked = source >= 1 && source <= static_cast<int32_t>(numTrackedSources);
    return isTracked ? uint64_t{1} << (source - 1) : 0;
}

}  // namespace

void AM_ParaMan::markSourceAlwaysUsed(uint32_t source) {
    sourcesAlwaysUsed_ |= bitOfSource(static_cast<int32_t>(source));
}

bool AM_ParaMan::isActiveModule(AM_AudioObject& module) const {
    return &module == this || module.isActiveSelf();
}

uint64_t AM_ParaMan::findUsedSources() const {
    uint64_t used = sourcesAlwaysUsed_;
    for (const int32_t index : sourceSelectors_) {
        const ParamInfo& info = table_[index];
        int32_t source = static_cast<int32_t>(values_.get(index));
        if (source <= 0)
            continue;
        AM_AudioObject& module = *getModuleOf(info);
        if (!isActiveModule(module) && !module.hasTypeFlag(AM_TYPE_AudioMixer))
            continue;
        if (values_.hasFlag(index, ParamFlag::restrictedSources))
            source =
                static_cast<size_t>(source) < restrictedList_.size() ? restrictedList_[source] : 0;
        used |= bitOfSource(source);
    }
    return used;
}

void AM_ParaMan::refreshSourceUse() {
    // Whoever comes while another thread counts leaves it to that one, which then counts again.
    if (sourceUseRequests_.fetch_add(1) != 0)
        return;
    uint32_t served = 0;
    do {
        served = sourceUseRequests_.load();
        const uint64_t used = findUsedSources();
        for (uint32_t word = 0; word < 2; ++word) {
            globals_->setSourceUseBits(word, static_cast<uint32_t>(used >> word * bitsPerFloat));
            values_.setMeter(
                static_cast<int32_t>(getFirstParameterIndex() + getFirstUsageMeter() + word),
                sourceUse_[word]);
        }
    } while (!sourceUseRequests_.compare_exchange_strong(served, 0));
}

ValueNames AM_ParaMan::getTableValueNames(int32_t index) {
    const ParamInfo& info = table_[index];
    if (info.hasFlag(ParamFlag::sourceSelector) &&
        info.maxValue <= static_cast<float>(sources_.size())) {
        const auto& names =
            info.hasFlag(ParamFlag::restrictedSources) ? restrictedSourceNames_ : sourceNames_;
        const size_t count = static_cast<size_t>(std::max(info.maxValue, 0.0f)) + 1;
        return ValueNames(names).first(std::min(count, names.size()));
    }
    if (info.kind != ParamKind::integer)
        return {};
    return getModuleOf(info)->getValueNames(info.moduleParamIndex);
}

ValueNames AM_ParaMan::getDisplayValueNames(int32_t index) {
    const ValueNames own = getTableValueNames(index);
    if (own.data() == sourceNames_.data())
        return ValueNames(displaySourceNames_).first(own.size());
    const auto found = displayValueNames_.find(index);
    return found == displayValueNames_.end() ? own : ValueNames(found->second);
}

void AM_ParaMan::setDisplayValueNames(int32_t index, std::span<const ValueName> names) {
    const ValueNames own = getTableValueNames(index);
    std::vector<ValueName> shown(own.begin(), own.end());
    for (size_t i = 0; i < std::min(shown.size(), names.size()); ++i) {
        if (names[i].text[0] != '\0')
            shown[i] = names[i];
    }
    displayValueNames_[index] = std::move(shown);
}

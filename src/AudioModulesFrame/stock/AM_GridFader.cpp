// Which modules of the effect grid fade, stay or start when the order changes.
#include "AudioModulesFrame/stock/AM_GridFader.h"

#include <algorithm>
#include <tuple>

void AM_GridFader::setOrder(const GridOrder& order, bool atOnce) {
    order_ = order;
    if (atOnce) {
        takeOver(false);
        return;
    }
    chooseLeaving();
    if (std::ranges::none_of(getEntries(), &Entry::leaves))
        takeOver(true);
}

void AM_GridFader::advance(uint32_t samples, float fadeSamples) {
    bool anyLeaves = false;
    bool allHaveLeft = true;
    for (Entry& entry : getEntries()) {
        const float change = entry.getStep(fadeSamples) * static_cast<float>(samples);
        entry.dryLevel = std::clamp(entry.dryLevel + change, 0.0f, 1.0f);
        entry.starts = false;
        anyLeaves |= entry.leaves;
        allHaveLeft &= !entry.leaves || entry.dryLevel == 1.0f;
    }
    if (anyLeaves && allHaveLeft)
        takeOver(true);
}

// As many modules as possible stay: the longest selection of them whose places follow each other in
// the new order too.
void AM_GridFader::chooseLeaving() {
    constexpr int32_t none = -1;
    struct Chain {
        int32_t position = none;  // in the new order
        int32_t previous = none;  // entry before this one in its longest selection
        int32_t length = 0;
    };
    std::array<Chain, std::tuple_size_v<decltype(entries_)>> chains;
    int32_t last = none;
    const auto wanted = order_.get();
    for (int32_t i = 0; i < static_cast<int32_t>(count_); ++i) {
        Chain& chain = chains[i];
        entries_[i].leaves = true;
        const auto found = std::ranges::find(wanted, entries_[i].place);
        if (found == wanted.end())
            continue;
        chain = {static_cast<int32_t>(found - wanted.begin()), none, 1};
        for (int32_t j = 0; j < i; ++j) {
            if (chains[j].length >= chain.length && chains[j].position < chain.position) {
                chain.previous = j;
                chain.length = chains[j].length + 1;
            }
        }
        if (last == none || chain.length > chains[last].length)
            last = i;
    }
    for (; last != none; last = chains[last].previous)
        entries_[last].leaves = false;
}

void AM_GridFader::takeOver(bool withFade) {
    const auto old = entries_;
    const std::span<const Entry> before(old.data(), count_);
    count_ = order_.count;
    for (uint32_t i = 0; i < count_; ++i) {
        const GridPlace& place = order_.places[i];
        const auto ran = std::ranges::find(before, place.record,
                                           [](const Entry& entry) { return entry.place.record; });
        const bool starts = ran == before.end();
        const bool plays = !starts && !ran->leaves;
        const float dryLevel = !withFade ? 0.0f : plays ? ran->dryLevel : 1.0f;
        entries_[i] = {place, dryLevel, false, starts};
    }
}

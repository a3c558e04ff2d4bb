// Brings a new running order of the effect grid into effect without a click.
#pragma once

#include "AudioModulesFrame/stock/AM_GridStructure.h"

#include <array>
#include <cstdint>
#include <span>

// A module's turn in the grid: which record runs, and on which channels.
struct GridPlace {
    uint8_t record = 0;
    uint8_t inputChannel = 0;
    uint8_t outputChannel = 0;

    bool operator==(const GridPlace&) const = default;
};

struct GridOrder {
    uint32_t count = 0;
    std::array<GridPlace, GridStructure::maxRows * GridStructure::maxColumns> places{};

    std::span<const GridPlace> get() const { return {places.data(), count}; }
};

// What runs while one order gives way to the next. Modules that are switched off or move fade to
// the unprocessed signal where they are; then the new order holds, and whatever is new in it fades
// in. Modules that keep their place among the others play on. Audio thread.
class AM_GridFader {
public:
    struct Entry {
        GridPlace place;
        float dryLevel = 0.0f;  // share of the unprocessed signal
        bool leaves = false;
        bool starts = false;  // it hasn't run just before

        // What dryLevel gains with each sample of a fade that takes so many.
        float getStep(float fadeSamples) const {
            return leaves ? 1.0f / fadeSamples : dryLevel > 0.0f ? -1.0f / fadeSamples : 0.0f;
        }
    };

    void setOrder(const GridOrder& order, bool atOnce);
    // What to run in the next span, in this order.
    std::span<Entry> getEntries() { return {entries_.data(), count_}; }
    // After a span of so many samples.
    void advance(uint32_t samples, float fadeSamples);

private:
    void chooseLeaving();
    void takeOver(bool withFade);

    GridOrder order_;  // the one to come, or that has come
    std::array<Entry, std::tuple_size_v<decltype(GridOrder::places)>> entries_{};
    uint32_t count_ = 0;
};

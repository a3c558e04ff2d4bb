// The value of a block parameter that a meter with several marks or channels shows.
#pragma once

#include <array>
#include <cstdint>

struct AM_MultiMeterRecord {
    static constexpr uint8_t noMark = 0xFF;

    // Marks from 0 to the division; or two levels of 4 bits each, the high half first.
    std::array<uint8_t, 8> values{};
    int32_t division = 0;
};
static_assert(sizeof(AM_MultiMeterRecord) == 12);

// Computes where the XY pads move their targets.
#include "AudioModulesFrame/parameters/AM_XYPads.h"

#include <algorithm>
#include <utility>

AM_XYPads::AM_XYPads(uint32_t numAxes, uint32_t slotsPerAxis)
    : numAxes_(std::min(numAxes, maxAxes)),
      slotsPerAxis_(numAxes_ ? std::min(slotsPerAxis, maxSlots / numAxes_) : 0),
      slots_(numAxes_ * slotsPerAxis_) {
    moved_.reserve(numAxes_ * slotsPerAxis_);
    movedBefore_.reserve(numAxes_ * slotsPerAxis_);
}

void AM_XYPads::apply(AM_ParameterValues& values, std::span<const ParamInfo> table,
                      int32_t firstAxis) {
    const auto find = [](std::vector<Moved>& list, int32_t parameter) {
        return std::find_if(list.begin(), list.end(),
                            [=](const Moved& each) { return each.parameter == parameter; });
    };

    std::swap(moved_, movedBefore_);
    moved_.clear();
    for (uint32_t axis = 0; axis < numAxes_; ++axis) {
        const float position = values.current(firstAxis + static_cast<int32_t>(axis));
        for (uint32_t i = 0; i < slotsPerAxis_; ++i) {
            Slot& slot = getSlot(axis, i);
            if (slot.target < 0)
                continue;
            slot.contribution = position > 0.0f ? position * slot.upDepth * 0.01f
                                                : position * slot.downDepth * -0.01f;
            auto entry = find(moved_, slot.target);
            if (entry == moved_.end())
                entry = moved_.insert(entry, {slot.target, values.current(slot.target)});
            entry->value += slot.contribution;
        }
    }
    for (const Moved& each : moved_) {
        const ParamInfo& info = table[each.parameter];
        values.writeToModule(each.parameter, std::clamp(each.value, info.minValue, info.maxValue));
    }
    for (const Moved& each : movedBefore_) {
        if (find(moved_, each.parameter) == moved_.end())
            values.writeToModule(each.parameter, values.current(each.parameter));
    }
}

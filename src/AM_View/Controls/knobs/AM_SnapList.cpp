#include "AM_View/Controls/knobs/AM_SnapList.h"

#include "AM_View/Controls/common/AM_ValueMapping.h"

void AM_SnapList::read(const AM_PortValue& value) {
    const std::optional<Record> record = value.as<Record>();
    if (!record)
        return;
    points_.clear();
    const std::size_t count = std::min<uint64_t>(record->count, std::size(record->entries));
    for (const Record::Entry& entry : std::span(record->entries, count)) {
        const std::string_view label(entry.label, sizeof(entry.label) - 1);
        points_.push_back(
            {unitRange.clamp(entry.position), std::string(label.substr(0, label.find('\0')))});
    }
    std::ranges::stable_sort(points_, {}, &Point::position);
}

float AM_SnapList::snap(float position) const {
    if (points_.empty())
        return position;
    const auto next = std::ranges::lower_bound(points_, position, {}, &Point::position);
    const float below = next == points_.begin() ? 0.0f : std::prev(next)->position;
    if (next == points_.end())
        return 1.0f - position <= position - below ? 1.0f : below;
    return position - below <= next->position - position ? below : next->position;
}

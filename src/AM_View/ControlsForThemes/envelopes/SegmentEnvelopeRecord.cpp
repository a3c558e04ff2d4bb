#include "AM_View/ControlsForThemes/envelopes/SegmentEnvelopeRecord.h"

#include "AM_View/Controls/common/AM_EditedRecord.h"

#include <utility>

namespace {

void appendSaw(AM_SplineArray& curve, float start, float end, float bend) {
    const vec2 from{0.0f, start};
    const vec2 to{1.0f, end};
    const vec2 corner = bend > 0.0f ? vec2{1.0f, start} : vec2{0.0f, end};
    curve.push_back({from, from.towards(to, 0.25f).towards(corner, std::abs(bend)),
                     from.towards(to, 0.75f).towards(corner, std::abs(bend)), to});
}

void appendSquare(AM_SplineArray& curve, float start, float end, float split) {
    const auto appendLevel = [&](float left, float right, float level) {
        const vec2 middle{(left + right) / 2, level};
        if (right > left)
            curve.push_back({{left, level}, middle, middle, {right, level}});
    };
    const float step = 0.5f * split + 0.5f;
    appendLevel(0.0f, step, start);
    appendLevel(step, 1.0f, end);
}

void appendTriangle(AM_SplineArray& curve, float peak, float base, float bend) {
    const float reach = std::abs(bend) / 2;
    const vec2 nearPeak =
        bend > 0.0f ? vec2{0.5f - reach, peak} : vec2{0.5f, std::lerp(peak, base, -bend)};
    curve.push_back({{0.0f, base}, {reach, base}, nearPeak, {0.5f, peak}});
    curve.push_back(
        {{0.5f, peak}, {1.0f - nearPeak.x, nearPeak.y}, {1.0f - reach, base}, {1.0f, base}});
}

}  // namespace

SegmentEnvelopeRecord::SegmentEnvelopeRecord() {
    for (int position = 0; position < numPositions; ++position) {
        active[position] = position % groupSize == 0;
        curve[position] = 2.0f * static_cast<float>(position) / numPositions - 1.0f;
    }
    maxLevel.fill(1.0f);
    ratchet.fill(1.0f);
}

void SegmentEnvelopeRecord::read(const AM_PortValue& value) {
    using AM_EditedRecord::limit;
    *this = AM_EditedRecord::overlay(*this, value);
    for (int position = 0; position < numPositions; ++position) {
        if (shape[position] != square && shape[position] != triangle)
            shape[position] = saw;
        curve[position] = limit(curve[position], -1, 1);
        minLevel[position] = limit(minLevel[position], 0, 1);
        maxLevel[position] = limit(maxLevel[position], 0, 1);
        ratchet[position] = limit(ratchet[position], 1, maximumRatchet);
    }
}

bool SegmentEnvelopeRecord::segmentActive(int inSegment) const {
    return inSegment >= 0 && inSegment < numPositions &&
           (inSegment % groupSize == 0 || active[inSegment] > 0);
}

int SegmentEnvelopeRecord::segmentWidth(int position) const {
    return findNeighbour(position, 1).value_or(numPositions) - position;
}

std::optional<int> SegmentEnvelopeRecord::findNeighbour(int position, int direction) const {
    for (position += direction; position >= 0 && position < numPositions; position += direction) {
        if (segmentActive(position))
            return position;
    }
    return std::nullopt;
}

void buildSegmentCurve(AM_SplineArray& curve, const SegmentEnvelopeRecord& record, int position) {
    static constexpr decltype(&appendSaw) appendShape[] = {appendSaw, appendSquare, appendTriangle};
    curve.clear();
    appendShape[record.shape[position]](curve, record.maxLevel[position], record.minLevel[position],
                                        record.curve[position]);
    if (record.ratchet[position] > 1.0f)
        applyRatchet(curve, record.ratchet[position], record.minLevel[position]);
}

void applyRatchet(AM_SplineArray& curve, float ratchet, float level) {
    // Between two whole numbers there is one section more than the lower of them.
    const int numSections = static_cast<int>(std::ceil(ratchet));
    const int newSection = numSections == 4 ? 3 : 1;
    const float progress = 2.0f * (ratchet - static_cast<float>(numSections - 1));  // 0..2
    const bool isGap = progress <= 1.0f;
    const float newWidth = std::min(progress, 1.0f) / static_cast<float>(numSections);
    const float copyWidth = (1.0f - newWidth) / static_cast<float>(numSections - 1);

    const AM_SplineArray shape = std::exchange(curve, {});
    for (int section = 0; section < numSections; ++section) {
        const float left = curve.empty() ? 0.0f : curve.back().end.x;
        if (section == newSection && isGap) {
            curve.push_back(UnoSpline::Segment::straight({left, level}, {left + newWidth, level}));
            continue;
        }
        const float height = section == newSection ? progress - 1.0f : 1.0f;
        for (const UnoSpline::Segment& segment : shape) {
            curve.push_back(segment.mapped([&](vec2 point) {
                return vec2{left + point.x * copyWidth, std::lerp(level, point.y, height)};
            }));
        }
    }
}

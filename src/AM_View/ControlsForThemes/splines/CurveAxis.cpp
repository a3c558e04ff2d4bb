// Edits of the table of curve positions.
#include "AM_View/ControlsForThemes/splines/CurveAxis.h"

#include "AM_STD/AM_Trace.h"

#include <utility>

void CurveAxis::read(std::span<const std::byte> bytes) {
    slots_.read(bytes);
    int selected = none;
    for (int curve = 0; curve < getCount(); ++curve) {
        // When several slots carry the flag, the last one wins.
        if (slots_[curve].has(CurvePosition::editSelected) &&
            std::exchange(selected, curve) != none)
            AM_STD::trace("AM_View_UnoSplineSelect::setParameterValue numSelected > 1");
    }
    select(selected);
    sort();
    // Slots 0 and 1 are switched on with whatever positions they hold. If only slot 5 was in use,
    // the table ends with 0, 1 and 5.
    if (std::ssize(order_) < fewestCurves) {
        slots_[0].set(CurvePosition::inUse, true);
        slots_[1].set(CurvePosition::inUse, true);
        sort();
    }
}

int CurveAxis::findFreeSlot() const {
    for (int curve = 0; curve < getCount(); ++curve) {
        if (!isUsed(curve))
            return curve;
    }
    return none;
}

// A curve exactly at the position is neither. With curves at 10, 20, 20 and 30, position 15 gives
// the one at 10 and the later of the two at 20.
std::pair<int, int> CurveAxis::findNeighbours(float position) const {
    int below = none;
    int above = none;
    for (const int curve : order_) {
        if (getPosition(curve) < position)
            below = curve;
        else if (getPosition(curve) > position &&
                 (above == none || getPosition(curve) == getPosition(above)))
            above = curve;
    }
    return {below, above};
}

void CurveAxis::select(int curve) {
    slots_.select(curve);
    if (std::exchange(selected_, curve) != curve)
        AM_STD::trace("selectedCurve %d", curve);
}

void CurveAxis::add(int curve, float position) {
    slots_[curve] = {position, CurvePosition::inUse};
    select(curve);
    sort();
}

void CurveAxis::remove(int curve) {
    if (!canDelete())
        return;
    slots_[curve].set(CurvePosition::inUse, false);
    // Sorting comes first, so that front() is a curve still in use; canDelete ensures that one
    // remains.
    sort();
    if (curve == selected_)
        select(order_.front());
}

template <typename Goal>
void CurveAxis::push(int curve, float position, Moved& moved, const Goal& goal) {
    constexpr float leastGap = 1.0f;
    // Marking the curve before the recursion keeps two curves from pushing each other forever.
    moved.set(curve);
    slots_[curve].position = std::clamp(position, 0.0f, length);
    // A curve stopped at an end of the axis pushes nothing further, so curves may pile up there.
    if (slots_[curve].position != position)
        return;
    for (int other = 0; other < getCount(); ++other) {
        if (isUsed(other) && !moved[other] && std::abs(getPosition(other) - position) < leastGap)
            push(other, goal(other, position), moved, goal);
    }
}

void CurveAxis::placeCurve(int curve, float position, float step) {
    Moved moved;
    push(curve, position, moved, [&](int, float pusher) { return pusher + step; });
    sort();
}

void CurveAxis::moveCurve(int curve, float distance) {
    Moved moved;
    // Neighbours keep their distances: moving 10 by 1 with others at 10.5 and 12 gives 11, 11.5
    // and 13.
    push(curve, getPosition(curve) + distance, moved,
         [&](int other, float) { return getPosition(other) + distance; });
    sort();
}

void CurveAxis::distributeEvenly() {
    // Three curves make two gaps and land at the start, middle and end. A single curve still
    // divides by one.
    const auto gaps = std::max(static_cast<float>(order_.size()) - 1.0f, 1.0f);
    float place = 0.0f;
    for (const int curve : order_)
        slots_[curve].position = length * place++ / gaps;
}

void CurveAxis::reverseOrder() {
    for (const int curve : order_)
        slots_[curve].position = length - getPosition(curve);
    sort();
}

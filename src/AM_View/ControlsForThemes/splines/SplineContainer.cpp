// Inserting, removing and moving the points of pooled curves.
#include "AM_View/ControlsForThemes/splines/SplineContainer.h"

#include "AM_STD/AM_Trace.h"

void SplineWaveSegment::reshape() {
    for (vec2* point : {&start, &control1, &control2, &end})
        point->y = std::clamp(point->y, 0.0f, 1.0f);
    if (shape == Shape::straight) {
        // Only the geometry is assigned, so the shape, the end mark and the selection flags
        // survive.
        static_cast<Segment&>(*this) = straight(start, end);
    } else if (shape == Shape::singleHandle) {
        // Both handles meet at the midpoint between them, so they act as one.
        control1 = control2 = control1.towards(control2, 0.5f);
    } else {
        for (vec2* handle : {&control1, &control2})
            handle->x = std::min(std::max(handle->x, start.x), end.x);
    }
}

// The width is kept. Moving the start from (0, 0.2) to (0.5, 0.6) shifts all x by 0.5 and raises
// the first handle by 0.4, while the second handle and the end keep their y, apart from what
// reshape changes.
void SplineWaveSegment::setStartPoint(vec2 point) {
    const vec2 distance = point - start;
    start = point;
    control1 += distance;
    control2.x += distance.x;
    end.x += distance.x;
    reshape();
}

// Curves lie back to back in the pool, and an end mark closes each one. The span is a view into
// the pool, so an insertion or removal changes what it shows.
std::span<SplineWaveSegment> SplineContainer::getCurve(int curve) {
    int first = 0;
    for (int i = 0, passed = 0; i < segmentsUsed_; ++i) {
        if (!segments_[i].isEndOfCurve)
            continue;
        if (passed++ == curve)
            return {segments_.begin() + first, segments_.begin() + i + 1};
        first = i + 1;
    }
    AM_STD::trace("SplineContainer::getCurve( %d ) called, but wasn't found!", curve);
    AM_STD::printStackTrace();
    return {};
}

float SplineContainer::getCurveLength(int curve) {
    const auto segments = getCurve(curve);
    return segments.empty() ? 0.0f : segments.back().end.x;
}

bool SplineContainer::insertAt(const SplineWaveSegment* place, const SplineWaveSegment& segment) {
    if (segmentsUsed_ == maxSegments)
        return false;
    const auto at = segments_.begin() + (place - segments_.data());
    // The count grows before the shift, so the range takes in the new last slot. The segment
    // passed in must not lie in the pool, because the shift could overwrite it before it is
    // copied.
    std::shift_right(at, segments_.begin() + ++segmentsUsed_, 1);
    *at = segment;
    return true;
}

void SplineContainer::erase(const SplineWaveSegment* segment) {
    const auto at = segments_.begin() + (segment - segments_.data());
    // The count falls only after its old value has set the end of the range. The end mark goes
    // with the segment, so callers must first see that the curve keeps one.
    std::shift_left(at, segments_.begin() + segmentsUsed_--, 1);
}

void SplineContainer::relink() {
    // The order is front to back, since each segment needs the already moved end of the one
    // before.
    for (int i = 0; i < segmentsUsed_; ++i) {
        const bool isFirst = i == 0 || segments_[i - 1].isEndOfCurve;
        segments_[i].setStartPoint(isFirst ? vec2{0.0f, segments_[i].start.y}
                                           : segments_[i - 1].end);
    }
}

void SplineContainer::insertCurve(SplineWaveSegment segment) {
    segment.isEndOfCurve = true;
    if (!insertAt(&segments_[0], segment))
        AM_STD::trace("insertCurve: (inNumSegments + segmentsUsed()) > maxSegments");
    relink();
}

void SplineContainer::insertSegments(SplineWaveSegment segment) {
    if (segmentsUsed_ == 0)
        return insertCurve(segment);
    // If curve 0 had one segment, the new one becomes its end. The old mark is cleared only after
    // a successful insertion; otherwise curve 0 would run into the next curve.
    segment.isEndOfCurve = segments_[0].isEndOfCurve;
    if (insertAt(&segments_[1], segment))
        segments_[0].isEndOfCurve = false;
    else
        AM_STD::trace("insertSegments: (inNumSegments + segmentsUsed()) > maxSegments");
    relink();
}

bool SplineContainer::removePoint(int curve, int point) {
    const auto segments = getCurve(curve);
    const auto count = std::ssize(segments);
    if (count == 0 || point < 0 || point > count)
        return false;
    if (point > 0 && point < count) {
        const SplineWaveSegment& earlier = segments[point - 1];
        SplineWaveSegment& later = segments[point];
        // The later segment takes over the start side and stays, so an end mark on it is kept.
        // Erasing comes last because it shifts what both references show.
        later.start = earlier.start;
        later.control1 = earlier.control1;
        later.isStartSelected = earlier.isStartSelected;
        erase(&earlier);
        return true;
    }

    const bool isFirst = point == 0;
    const SplineWaveSegment& outer = isFirst ? segments.front() : segments.back();
    if (count == 1) {
        AM_STD::trace("Trying to remove %s point from very last segment",
                      isFirst ? "start" : "end");
        return false;
    }
    // An end segment with width must stay, as removing it would change the length of the curve.
    if (outer.start.x != outer.end.x) {
        AM_STD::traceText(isFirst ? "Trying to remove Point 0 of curve"
                                  : "Trying to remove last Point of curve with fixed length");
        return false;
    }
    // The segment before the last becomes the end, or this curve would merge with the next.
    if (!isFirst)
        segments[count - 2].isEndOfCurve = true;
    erase(&outer);
    return true;
}

bool SplineContainer::isPointSelected(int curve, int point) {
    const auto segments = getCurve(curve);
    if (segments.empty() || point < 0 || point > std::ssize(segments))
        return false;
    return point == 0 ? segments[0].isStartSelected : segments[point - 1].isEndSelected;
}

void SplineContainer::selectPoint(int curve, int point, bool isSelected) {
    const auto segments = getCurve(curve);
    // An inner point is stored twice, as the end of one segment and the start of the next, and
    // both flags must agree. Point 0 has only a start and the last point only an end.
    if (point > 0 && point <= std::ssize(segments))
        segments[point - 1].isEndSelected = isSelected;
    if (point >= 0 && point < std::ssize(segments))
        segments[point].isStartSelected = isSelected;
}

void SplineContainer::clearSelection() {
    for (SplineWaveSegment& segment : segments_)
        segment.isStartSelected = segment.isEndSelected = false;
}

int SplineContainer::splitAtX(int curve, float x) {
    const auto segments = getCurve(curve);
    // The search leaves out the last segment, which is then the answer for any x further right.
    // The curve must not be empty.
    const auto later = std::find_if(segments.begin(), segments.end() - 1,
                                    [&](const SplineWaveSegment& at) { return x <= at.end.x; });
    const auto [left, right] = splitSegment(*later, static_cast<float>(findTForX(*later, x)));
    const SplineWaveSegment earlier{left, later->shape, false, later->isStartSelected};
    static_cast<UnoSpline::Segment&>(*later) = right;
    // The left part goes in front of the right one. Splitting segment 2 puts the left part at
    // index 2, and its end is point 3. moveInnerPoint has just removed a point, so the pool has
    // room.
    insertAt(&*later, earlier);
    return static_cast<int>(later - segments.begin()) + 1;
}

bool SplineContainer::moveInnerPoint(int curve, int point, vec2 distance) {
    auto segments = getCurve(curve);
    const vec2 place = segments[point].start + distance;
    // The handles are read before the point may be removed, so they keep their offsets from it.
    const vec2 handleBefore = segments[point - 1].control2 + distance;
    const vec2 handleAfter = segments[point].control1 + distance;
    // On passing a neighbour the point is taken out and the curve is split again at the new x.
    // Beyond either end it stays out.
    if (place.x < segments[point - 1].start.x || place.x > segments[point].end.x) {
        removePoint(curve, point);
        if (place.x < 0.0f || place.x > getCurveLength(curve))
            return false;
        point = splitAtX(curve, place.x);
        selectPoint(curve, point, true);
        segments = getCurve(curve);
    }

    SplineWaveSegment& earlier = segments[point - 1];
    SplineWaveSegment& later = segments[point];
    // After a split the point lies on the curve, so its dragged height and handles are put back
    // here.
    earlier.end = later.start = place;
    earlier.control2 = handleBefore;
    later.control1 = handleAfter;
    earlier.reshape();
    later.reshape();
    return true;
}

void SplineContainer::moveSelection(int curve, vec2 distance) {
    const auto segments = getCurve(curve);
    if (segments.empty())
        return;
    // The x stays 0, as each curve starts there.
    if (SplineWaveSegment& first = segments.front(); first.isStartSelected)
        first.setStartPoint({0.0f, first.start.y + distance.y});
    if (SplineWaveSegment& last = segments.back(); last.isEndSelected) {
        last.end.y += distance.y;
        last.control2.y += distance.y;
        last.reshape();
    }

    // The leading point moves first, so that none is met twice.
    int count = static_cast<int>(segments.size());
    // Going right, the highest point is handled first. One that leaves only renumbers points
    // already done, so the count needs no change.
    if (distance.x > 0.0f) {
        for (int point = count - 1; point > 0; --point) {
            if (isPointSelected(curve, point))
                moveInnerPoint(curve, point, distance);
        }
        return;
    }
    // Going left, a point that leaves hands its index to the next one. If point 1 of three
    // segments goes, the old point 2 is now point 1, so the index stays and the count drops to 2.
    for (int point = 1; point < count;) {
        if (isPointSelected(curve, point) && !moveInnerPoint(curve, point, distance))
            --count;
        else
            ++point;
    }
}

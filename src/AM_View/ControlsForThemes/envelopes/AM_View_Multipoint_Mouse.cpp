// Selecting, moving and shaping the multipoint editor's points, and painting its samples.
#include "AM_View/Controls/common/AM_Clicks.h"
#include "AM_View/Controls/common/AM_EditedRecord.h"
#include "AM_View/ControlsForThemes/envelopes/AM_View_Multipoint.h"
#include "AM_View/geometry/AM_RectHelpers.h"
#include "Platform/AM_Input.h"

// The point that closes the period counts as point 0.
std::optional<int> AM_View_Multipoint::findPointAt(vec2 point) const {
    const WaveSet::Curve curve = getCurve();
    // One dot more than there are points is tested, the last being the closing one. With 4 points
    // the dots are 0 to 4, and a hit on dot 4 returns 0. An empty result never equals the count
    // and is passed on as it is.
    const std::optional<int> found = findNearestDot(point, curve.count + 1, [&](int index) {
        return toScreen(curve.position(index, WaveSet::Ending::periodic));
    });
    return found == curve.count ? 0 : found;
}

// ---- Presses ----

bool AM_View_Multipoint::mouseDown(vec2 point, unsigned modifiers) {
    // Every press starts from a fresh drag without a gesture. The press handlers return true
    // exactly when they have set one.
    drag_ = {.anchor = point, .last = point};
    invalidate();
    if (mode_ == Mode::samples)
        return pressSamples(point, modifiers);
    if (!(modifiers & AM_Modifier::secondary))
        return pressPoints(point, modifiers);
    pressPointsSecondary(point, modifiers);
    return false;
}

void AM_View_Multipoint::mouseDoubleClick(vec2 point, unsigned modifiers) {
    clickAgain(*this, point, modifiers);
}

bool AM_View_Multipoint::pressPoints(vec2 point, unsigned modifiers) {
    const bool extends = modifiers & AM_Modifier::shift;
    const std::optional<int> index = findPointAt(point);
    if (!index) {
        // With Shift the old selection stays, and the band adds to it on release.
        if (!extends)
            selection_.reset();
        drag_.gesture = Gesture::rubberBand;
        return true;
    }
    if (extends) {
        selection_.flip(*index);
        return false;
    }
    // Pressing a point that is already selected keeps the selection, so that a group can be
    // dragged by any of its points.
    if (!selection_[*index])
        selection_.reset().set(*index);

    // The room is how far the selection may move, as offsets in curve units. It becomes a
    // rectangle of allowed pointer positions around the press: if 1.0 is 400 pixels wide, offsets
    // from -0.1 to 0.2 let the pointer go 40 pixels left and 80 right.
    const AM_Rect room = getCurve().findRoom(selection_);
    drag_.area =
        makeRectFromPoints(toScreen(room.position()), toScreen(room.position() + room.size()))
            .translated(point - toScreen({}));
    const bool shapes = modifiers & (AM_Modifier::control | AM_Modifier::alt);
    drag_.gesture = shapes ? Gesture::shape : Gesture::move;
    return true;
}

void AM_View_Multipoint::pressPointsSecondary(vec2 point, unsigned modifiers) {
    // Alt skips the menu, but the menu still opens when the point cannot be inserted or removed.
    const bool editsAtOnce = modifiers & AM_Modifier::alt;
    const std::optional<int> index = findPointAt(point);
    if (editsAtOnce && !index && curves_.canInsertPoint())
        addPoint(fromScreen(point));
    else if (editsAtOnce && index && curves_.canRemovePoint(*index))
        dropPoint(*index);
    else
        showCurveMenu(point, index);
}

bool AM_View_Multipoint::pressSamples(vec2 point, unsigned modifiers) {
    if (modifiers & AM_Modifier::secondary) {
        showSampleMenu(point);
        return false;
    }
    drag_.gesture = Gesture::paint;
    // A press outside the graph paints nothing yet, but the gesture is set, so dragging on can
    // still paint.
    if (getGraphRect().contains(point))
        dragTo(point, true);
    return true;
}

void AM_View_Multipoint::addPoint(vec2 position) {
    // The menu made this test when it opened; the choice comes later, so it is made again here.
    if (!curves_.canInsertPoint())
        return;
    selection_.reset().set(curves_.insertPoint(currentWave_, position, getEnding()));
    // The number of points is shared by the waves, so a change to it concerns all of them.
    sendRecord(curvePort, Changed::allWaves);
}

void AM_View_Multipoint::dropPoint(int point) {
    if (!curves_.canRemovePoint(point))
        return;
    // Selected points behind the removed one move down by one. Removing point 2 from the selection
    // {1, 2, 4} keeps 1 from below, drops 2 and turns 4 into 3, giving {1, 3}.
    const WaveSet::Selection following = ~WaveSet::Selection() << point;
    selection_ = (selection_ & ~following) | (selection_ >> 1 & following);
    curves_.removePoint(point);
    sendRecord(curvePort, Changed::allWaves);
}

// ---- Drags ----

void AM_View_Multipoint::mouseDrag(vec2 point) {
    // A repeated position is skipped, except for the rubber band: a release without movement must
    // still set the band's area before selectInBand reads it.
    if (std::exchange(drag_.last, point) != point || drag_.gesture == Gesture::rubberBand)
        dragTo(point, true);
}

void AM_View_Multipoint::dragTo(vec2 point, bool sends) {
    switch (drag_.gesture) {
        case Gesture::none:
            return;
        case Gesture::rubberBand:
            // Growing the band by a pixel on each side gives it an area even when the pointer
            // moved along one axis only or not at all.
            drag_.area = makeRectFromPoints(drag_.anchor, point).inset(-1.0f);
            invalidate();
            return;
        case Gesture::move:
            moveSelection(point);
            break;
        case Gesture::shape:
            shapeSelection(point);
            break;
        case Gesture::paint:
            paintSamples(point);
            break;
    }
    if (sends)
        sendRecord(drag_.gesture == Gesture::paint ? valuesPort : curvePort, Changed::currentWave);
}

void AM_View_Multipoint::moveSelection(vec2 point) {
    const AM_Rect& room = drag_.area;
    const vec2 limited{std::clamp(point.x, room.x, room.right()),
                       std::clamp(point.y, room.y, room.bottom())};
    WaveSet::Curve curve = getCurve();
    // The anchor becomes the limited position, not the pointer's. Overshoot beyond the room is
    // thus not added up, and the points move again only once the pointer is back inside.
    curve.move(selection_, fromScreen(limited) - fromScreen(std::exchange(drag_.anchor, limited)));
    curves_.setWave(currentWave_, curve);
}

void AM_View_Multipoint::shapeSelection(vec2 point) {
    constexpr float smoothnessPerPixel = 0.01f;
    // Each call applies only the change since the last one: a y that grows by 50 pixels adds 0.5.
    const float change = (point.y - std::exchange(drag_.anchor, point).y) * smoothnessPerPixel;
    const auto shape = [&](unsigned modifier, float& smoothness) {
        // The modifiers are read during the drag, so changing keys switches sides without a new
        // press, and holding both shapes both sides.
        if (getMouseModifiers() & modifier)
            smoothness = std::clamp(smoothness + change, -1.0f, 1.0f);
    };
    for (int index = 0; index < curves_.numPoints; ++index) {
        if (selection_[index]) {
            shape(AM_Modifier::control, curves_.smoothIn[currentWave_][index]);
            shape(AM_Modifier::alt, curves_.smoothOut[currentWave_][index]);
        }
    }
}

// Alt paints zeros; with Ctrl every stroke starts at the first sample.
void AM_View_Multipoint::paintSamples(vec2 point) {
    const bool erases = getMouseModifiers() & AM_Modifier::alt;
    const bool keepsStart = !erases && getMouseModifiers() & AM_Modifier::control;
    const vec2 position = fromScreen(point);
    const int sample = AM_PixelRect::truncate(position.x * (WaveSet::numSamples - 1));
    // Leaving the range keeps drag_.sample, so a stroke that comes back is joined to the last
    // sample painted.
    if (sample < 0 || sample >= WaveSet::numSamples)
        return;

    WaveSet::Samples& samples = values_.waves[currentWave_];
    // The sign is turned: a position of -0.5 stores 0.5.
    samples[sample] = erases ? 0.0f : AM_EditedRecord::limit(-position.y, -1, 1);
    const int start = drag_.sample.value_or(sample);
    // Fast drags skip samples, so those between the two ends are interpolated. From 10 to 14,
    // samples 11, 12 and 13 get a quarter, half and three quarters of the way; leftwards both
    // differences are negative and the fraction stays positive. When start equals sample the loop
    // is empty, so nothing is divided by zero.
    for (int between = std::min(start, sample) + 1; between < std::max(start, sample); ++between) {
        samples[between] = std::lerp(samples[start], samples[sample],
                                     static_cast<float>(between - start) / (sample - start));
    }
    drag_.sample = keepsStart ? start : sample;
}

// ---- Releases ----

void AM_View_Multipoint::mouseUp(vec2 point) {
    // The release position is applied first, because cancelTracking discards the gesture and the
    // band.
    mouseDrag(point);
    if (drag_.gesture == Gesture::rubberBand)
        selectInBand();
    cancelTracking();
}

void AM_View_Multipoint::selectInBand() {
    const WaveSet::Curve curve = getCurve();
    // The closing dot is tested too, and the remainder turns its index into 0. Points are only
    // added here; clearing was up to the press.
    for (int index = 0; index <= curve.count; ++index) {
        if (drag_.area.contains(toScreen(curve.position(index, getEnding()))))
            selection_.set(index % curve.count);
    }
}

void AM_View_Multipoint::cancelTracking() {
    // This ends the gesture but takes nothing back: edits already made by the drag stay.
    drag_ = {};
    invalidate();
}

/*
 * Edits a row of step values in the range -1 to 1, where the selection decides which steps an edit
 * may change. beginEdit() copies the values to backup_, an operation or a drag tool then writes
 * new ones, and finishEdit() limits them and puts back the steps that aren't editable. Because of
 * that last step, several operations simply write to the whole array. Those that treat the
 * editable steps as one closed-up sequence collect them from backup_ with prepareWorkbench() and
 * write them back with commitWorkbench().
 */
#include "AM_View/ControlsForThemes/steps/StepRow.h"

#include "AM_View/Controls/common/AM_EditedRecord.h"
#include "AM_View/Controls/common/AM_ValueMapping.h"
#include "AM_View/drawing/AM_NoiseGenerator.h"

#include <numbers>

namespace {

// By whole turns of 2.
float wrapStepValue(float value) {
    // 1.3 has an excess of 0.3, which takes one turn and gives -0.7; -3.5 takes two turns and
    // gives 0.5. Exactly 1 and -1 stay.
    const float excess = std::abs(value) - 1.0f;
    return excess > 0.0f ? value - std::copysign(2.0f * std::ceil(excess / 2.0f), value) : value;
}

// The power that takes one share to another.
double findWarpExponent(double from, double to) {
    // The margin keeps both logarithms finite and the divisor away from log(1) = 0. From 0.25 to
    // 0.5 the power is 0.5.
    constexpr double margin = 0.0001;
    return std::log(std::clamp(to, margin, 1 - margin)) /
           std::log(std::clamp(from, margin, 1 - margin));
}

}  // namespace

StepRow::Values StepRow::read(const AM_PortValue& value) {
    Values steps = AM_EditedRecord::overlay(Values{}, value);
    for (float& step : steps)
        step = AM_EditedRecord::limit(step, -1, 1);
    return steps;
}

// ---- The selection ----

void StepRow::select(int first, int second, bool isSelected) {
    // This also holds when steps are taken out: if none remain, the selection is active but empty
    // and no step is editable, until deselectIfEmpty() ends it.
    isSelectionActive_ = true;
    const int last = limitStep(std::max(first, second));
    for (int step = limitStep(std::min(first, second)); step <= last; ++step)
        selected_[step] = isSelected;
}

void StepRow::selectEvery(int interval) {
    // The interval must not be 0. An interval of 4 selects steps 0, 4, 8 and so on.
    isSelectionActive_ = true;
    for (int step = 0; step < count_; ++step)
        selected_[step] = step % interval == 0;
}

void StepRow::deselect() {
    isSelectionActive_ = false;
    selected_.reset();
}

void StepRow::deselectIfEmpty() {
    isSelectionActive_ = selected_.any();
}

void StepRow::invertSelection() {
    // The active flag stays as it was, so inverting a full selection leaves an active one without
    // steps.
    for (int step = 0; step < count_; ++step)
        selected_.flip(step);
}

void StepRow::rotateSelection(int direction) {
    const auto before = selected_;
    // Adding count_ keeps the index from going negative: in a row of 16, direction -1 moves step 0
    // to 15. The copy is needed because the loop overwrites bits it has yet to read.
    for (int step = 0; step < count_; ++step)
        selected_[(step + direction + count_) % count_] = before[step];
}

void StepRow::finishEdit() {
    // Runs beyond the row as well, since operations such as invertSteps() change all of the array.
    // Without a beginEdit() before the edit, the steps outside the selection would get outdated
    // values.
    for (int step = 0; step < maximumSteps; ++step)
        values[step] =
            isEditable(step) ? AM_EditedRecord::limit(values[step], -1, 1) : backup_[step];
}

StepRow::Workbench StepRow::prepareWorkbench() const {
    // Only the first count entries are set; the rest must not be read. With steps 2, 5 and 7
    // selected, their values lie at places 0, 1 and 2.
    Workbench bench;
    for (int step = 0; step < count_; ++step) {
        if (isEditable(step))
            bench.steps[bench.count++] = backup_[step];
    }
    return bench;
}

template <typename ValueAt>
void StepRow::commitWorkbench(const ValueAt& valueAt) {
    // Walks the steps in the same order as prepareWorkbench(), so the selection and the count must
    // not change in between. With no editable step the function isn't called at all.
    for (int step = 0, place = 0; step < count_; ++step) {
        if (isEditable(step))
            values[step] = valueAt(place++);
    }
}

// ---- Drags ----

void StepRow::drawLine(Spot from, Spot to) {
    const int last = std::min(std::max(from.step, to.step), count_ - 1);
    // Only the loop is cut to the row; the slope still comes from the whole line. From step -4 at
    // 0 to step 4 at 1, step 0 gets 0.5. Taking the end step's value directly also avoids 0 / 0
    // when both spots share a step.
    for (int step = std::max(std::min(from.step, to.step), 0); step <= last; ++step) {
        values[step] =
            step == to.step
                ? to.value
                : std::lerp(from.value, to.value,
                            static_cast<float>(step - from.step) / (to.step - from.step));
    }
}

void StepRow::applyTool(Tool tool, Spot from, Spot to) {
    constexpr float hundred = 100.0f;
    const int first = std::min(from.step, to.step);
    const int last = std::max(from.step, to.step);
    const float rise = to.value - from.value;
    // Each call starts again from the backup; otherwise a drag would add up the effect of every
    // move.
    restore();
    switch (tool) {
        case Tool::scale:
            for (int step = 0; step < count_; ++step)
                values[step] *= 1.0f + rise;
            break;
        case Tool::shift:
            shift(from, to);
            break;
        case Tool::warp:
            warp(from, to);
            break;
        case Tool::fine:
            // A rise of 1 moves the steps by only 0.01: 0.25 becomes 25 + 1 = 26 and then 0.26.
            // Fractions of a hundredth are cut off.
            for (int step = 0; step < count_; ++step)
                values[step] = std::trunc(values[step] * hundred + rise) / hundred;
            break;
        case Tool::mirror:
            // Reverses the range in time and value at once: between steps 2 and 6, step 3 gets the
            // start value minus the old step 5.
            for (int step = first; step <= last; ++step)
                values[step] = from.value - backup_[first + last - step];
            break;
        default:
            drawLine({first, 0.0f}, {last, 0.0f});
    }
}

// The pattern goes round in both directions.
void StepRow::shift(Spot from, Spot to) {
    const Workbench bench = prepareWorkbench();
    commitWorkbench([&](int place) {
        // Dragging from step 2 to 5 makes place 5 read place 2. The remainder can be negative,
        // hence the correction below. An empty workbench doesn't divide by 0, as the function is
        // then not called.
        const int source = (place + from.step - to.step) % bench.count;
        return wrapStepValue(bench.steps[source < 0 ? source + bench.count : source] + to.value -
                             from.value);
    });
}

// Bends time and value so that the first spot comes to lie on the second, and the limits stay.
void StepRow::warp(Spot from, Spot to) {
    const Workbench bench = prepareWorkbench();
    const int last = bench.count - 1;
    if (last < 1)
        return;
    const double valuePower = findWarpExponent(from.value / 2.0 + 0.5, to.value / 2.0 + 0.5);
    // The steps are swapped because the power leads from a new place back to its source. Dragging
    // step 4 to 8 in a row of 16 gives a power of 2, so the middle reads from a quarter of the
    // way.
    const double timePower = findWarpExponent(static_cast<double>(to.step) / count_,
                                              static_cast<double>(from.step) / count_);
    commitWorkbench([&](int place) {
        const double source = std::pow(static_cast<double>(place) / last, timePower) * last;
        // The last place must still have a neighbour above it, so it is read as the far end of the
        // last pair.
        const int below = std::min(static_cast<int>(source), last - 1);
        const double value =
            std::lerp(double{bench.steps[below]}, double{bench.steps[below + 1]}, source - below);
        return static_cast<float>(2.0 * std::pow((value + 1.0) / 2.0, valuePower) - 1.0);
    });
}

// ---- Operations ----

void StepRow::applyShape(const Shape& shape) {
    if (count_ < 2)
        return;
    // In a row of 16, step 15 gets x = 1, but 15/16 for a period, whose next round then begins at
    // 0 without a doubled point.
    const auto length = static_cast<float>(shape.isPeriod ? count_ : count_ - 1);
    for (int step = 0; step < maximumSteps; ++step)
        values[step] = shape.function(static_cast<float>(step % count_) / length);
}

void StepRow::spectralize() {
    constexpr float silence = 0.001f;
    constexpr float radiansPerStep = 2.0f * std::numbers::pi_v<float> / maximumSteps;
    count_ = maximumSteps;
    values.fill(0.0f);
    // Only the first 64 steps of the backup serve as amplitudes, each harmonic with a random
    // phase.
    for (int harmonic = 1; harmonic <= maximumSteps / 2; ++harmonic) {
        const int phase = static_cast<int>(AM_NoiseGenerator::running().next() * maximumSteps);
        for (int step = 0; step < maximumSteps; ++step) {
            const auto angle = static_cast<float>((step * harmonic + phase) % maximumSteps);
            values[step] += backup_[harmonic - 1] * std::sin(angle * radiansPerStep);
        }
    }
    const auto [lowest, highest] = std::ranges::minmax(values);
    // A nearly silent wave stays as it is, because dividing by its tiny peak would blow it up.
    if (const float peak = std::max(-lowest, highest); peak > silence) {
        for (float& value : values)
            value /= peak;
    }
}

void StepRow::reverseSteps() {
    const Workbench bench = prepareWorkbench();
    commitWorkbench([&](int place) { return bench.steps[bench.count - 1 - place]; });
}

void StepRow::invertSteps() {
    for (float& value : values)
        value = -value;
}

void StepRow::randomizeSteps() {
    for (float& value : values)
        value += AM_NoiseGenerator::running().next() - 0.5f;
}

void StepRow::softenSteps() {
    constexpr float side = 0.2f;
    constexpr float middle = 0.6f;
    // Reads the backup, so that a step already softened doesn't affect the next. The weights add
    // up to 1: a lone 1 among zeros becomes 0.6 with 0.2 on either side.
    for (int step = 1; step < maximumSteps - 1; ++step)
        values[step] = side * (backup_[step - 1] + backup_[step + 1]) + middle * backup_[step];
}

// The editable steps then reach from that value to 1, unless they are all alike.
void StepRow::stretchTo(float lowest) {
    const Workbench bench = prepareWorkbench();
    // There is no minimum or maximum to take from an empty range.
    if (bench.count == 0)
        return;
    const auto [low, high] = std::ranges::minmax(std::span(bench.steps).first(bench.count));
    const AM_ValueRange used{low, high};
    if (used.span() > 0.0f)
        commitWorkbench(
            [&](int place) { return std::lerp(lowest, 1.0f, used.shareOf(bench.steps[place])); });
}

void StepRow::straightenSteps() {
    const Workbench bench = prepareWorkbench();
    const int last = bench.count - 1;
    if (last < 1)
        return;
    commitWorkbench([&](int place) {
        return std::lerp(bench.steps[0], bench.steps[last], static_cast<float>(place) / last);
    });
}

void StepRow::quantiseSteps(int divisions) {
    const auto count = static_cast<float>(divisions);
    // Adding 1 makes values within the limits positive, so that cutting off after adding 0.5
    // rounds to the nearest. With 4 divisions, 0.3 becomes 5.7, then 5, and ends as 0.25.
    for (float& value : values)
        value = std::trunc((value + 1.0f) * count + 0.5f) / count - 1.0f;
}

// A row of steps with its selection, and all that the step editor can do to it.
#pragma once

#include "AM_View/core/AM_Port.h"

#include <algorithm>
#include <array>
#include <bitset>

// Values run from -1 to 1. An edit starts with beginEdit() and ends with finishEdit(); the tools of
// a drag work from the values of before, so that moving back undoes what they did.
class StepRow {
public:
    static constexpr int maximumSteps = 128;
    using Values = std::array<float, maximumSteps>;

    // A place under the pointer. Its value may lie beyond the limits.
    struct Spot {
        int step = 0;
        float value = 0.0f;
    };

    // Its function runs over x from 0 to 1; a period stops one step short of that.
    struct Shape {
        float (*function)(float x);
        bool isPeriod;
    };

    enum class Tool { erase, scale, shift, warp, fine, mirror };

    // The steps that the bytes don't reach are 0.
    static Values read(const AM_PortValue& value);

    int getCount() const { return count_; }
    void setCount(int count) { count_ = std::clamp(count, 1, maximumSteps); }
    int limitStep(int step) const { return std::clamp(step, 0, count_ - 1); }

    // ---- The selection: while it is active, edits change only the selected steps ----

    bool isSelectionActive() const { return isSelectionActive_; }
    bool isSelected(int step) const { return isSelectionActive_ && selected_[step]; }
    bool isEditable(int step) const { return !isSelectionActive_ || selected_[step]; }
    // Between two steps in any order.
    void select(int first, int second, bool isSelected);
    void selectEvery(int interval);
    void deselect();
    void deselectIfEmpty();
    void invertSelection();
    // Round the row, for a direction of -1 or +1.
    void rotateSelection(int direction);

    // ---- Edits ----

    void beginEdit() { backup_ = values; }
    void restore() { values = backup_; }
    // Limits the values, and gives the steps outside an active selection theirs back.
    void finishEdit();

    // The steps of the line that lie outside the row are left out.
    void drawLine(Spot from, Spot to);
    // Both spots are steps of the row.
    void applyTool(Tool tool, Spot from, Spot to);

    // The steps behind the row repeat it.
    void applyShape(const Shape& shape);
    // Takes the steps as the amplitudes of harmonics, and makes the row the longest for their wave.
    void spectralize();
    void reverseSteps();
    void invertSteps();
    void randomizeSteps();
    void softenSteps();
    void normalizeSteps() { stretchTo(-1.0f); }
    void makeUnipolar() { stretchTo(0.0f); }
    void straightenSteps();
    void resetSteps() { values.fill(0.0f); }
    // To a grid of 1/divisions. It is meant for all steps, and needs no finishEdit().
    void quantiseSteps(int divisions);

    Values values{};

private:
    // The editable steps as they were, side by side.
    struct Workbench {
        Values steps;
        int count = 0;
    };

    Workbench prepareWorkbench() const;
    // The editable steps get what the function answers for their places on the workbench.
    template <typename ValueAt>
    void commitWorkbench(const ValueAt& valueAt);
    void stretchTo(float lowest);
    void shift(Spot from, Spot to);
    void warp(Spot from, Spot to);

    Values backup_{};
    std::bitset<maximumSteps> selected_;
    bool isSelectionActive_ = false;
    int count_ = 16;
};

// The curves of a module on their morph axis: which are in use, where, and which one is selected.
#pragma once

#include "AM_View/ControlsForThemes/curves/AM_CurveModule.h"

#include <bitset>

class CurveAxis {
public:
    static constexpr int capacity = Positions::capacity;
    static constexpr float length = CurvePosition::maximum;
    static constexpr int none = -1;

    void setCountFrom(const ParamInfo& parameter) { slots_.setCountFrom(parameter); }
    int getCount() const { return slots_.size(); }
    // Any bytes give a sound table with two curves or more.
    void read(std::span<const std::byte> bytes);
    AM_PortValue toValue() const { return slots_.toValue(); }

    bool isUsed(int curve) const {
        return curve >= 0 && curve < getCount() && slots_[curve].has(CurvePosition::inUse);
    }
    float getPosition(int curve) const { return slots_[curve].position; }
    // The curves in use, from left to right.
    std::span<const int> getOrder() const { return order_; }
    bool canDelete() const { return std::ssize(order_) > fewestCurves; }
    int findFreeSlot() const;
    // The nearest curves below and above a position; either may be none.
    std::pair<int, int> findNeighbours(float position) const;

    int getSelected() const { return selected_; }
    void select(int curve);

    void add(int curve, float position);
    void remove(int curve);
    // Curves that are in the way go one step further, and push the next.
    void placeCurve(int curve, float position, float step);
    // Curves that are in the way move as far, each of them once.
    void moveCurve(int curve, float distance);
    void distributeEvenly();
    void reverseOrder();

private:
    static constexpr int fewestCurves = 2;
    using Moved = std::bitset<capacity>;

    void sort() { order_ = slots_.sortIndicesByKey(); }
    // `goal` tells where a curve goes when one has arrived at a position beside it.
    template <typename Goal>
    void push(int curve, float position, Moved& moved, const Goal& goal);

    Positions slots_{capacity};
    int selected_ = none;
    std::vector<int> order_;
};

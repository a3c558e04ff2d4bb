// The curve that lies part of the way from one curve to another, by five ways of pairing points.
#pragma once

#include "AM_View/geometry/UnoSpline.h"

#include <vector>

namespace UnoSpline {

// A source point and the target point to which it travels.
struct MorphMatch {
    // The match's place among all those that name the same point.
    enum class Kind { only, first, middle, last };

    int source = 0;
    int target = 0;
    Kind sourceKind = Kind::only;
    Kind targetKind = Kind::only;
};

// The point that follows in the order of x, in a curve whose inner points may be in any order.
int nextIndexInX(const Array& curve, int index);

class UNO_MorphLogic {
public:
    // What the logics work on; they keep nothing of their own.
    struct morphData {
        void setCurves(const Array& from, const Array& to);

        Array source;
        Array target;
        Array crossSource;  // for the crossfade: both with points at the same places
        Array crossTarget;
        Array morphTargetCurve;  // the source, its points moved to their own morph targets
        std::vector<MorphMatch> matches;
    };

    explicit UNO_MorphLogic(morphData& workingData) : data(workingData) {}
    virtual ~UNO_MorphLogic() = default;

    const Array& getSource() const { return data.source; }
    const Array& getTarget() const { return data.target; }
    bool isReady() const { return data.source.numPoints > 0 && data.target.numPoints > 0; }

    // Pairs the points, once for any number of positions.
    void prepareMorph();
    // t runs from 0 to 1. The caller sets its options on `out` and sanitizes it.
    void morph(float t, Array& out) const { morphAt(ease(t), out); }
    void morphLoop(float t, float& loopStart, float& loopEnd) const;
    float ease(float t) const;
    virtual void morphAt(float eased, Array& out) const;

    void buildMorphTarget();

protected:
    virtual void pairPoints() = 0;

    morphData& data;

private:
    void createMatches();
};

// Both curves get points at each other's x; handles turn rather than slide.
class Crossfade_Morph final : public UNO_MorphLogic {
public:
    using UNO_MorphLogic::UNO_MorphLogic;
    void morphAt(float eased, Array& out) const override;

private:
    void pairPoints() override;
};

class PointByPoint_Morph final : public UNO_MorphLogic {
public:
    using UNO_MorphLogic::UNO_MorphLogic;

private:
    void pairPoints() override;
};

class ClosestX_Morph final : public UNO_MorphLogic {
public:
    using UNO_MorphLogic::UNO_MorphLogic;

private:
    void pairPoints() override;
};

class ClosestXY_Morph final : public UNO_MorphLogic {
public:
    using UNO_MorphLogic::UNO_MorphLogic;

private:
    void pairPoints() override;
};

// Peaks travel to peaks and valleys to valleys.
class PeaksAndValleys_Morph final : public UNO_MorphLogic {
public:
    using UNO_MorphLogic::UNO_MorphLogic;

private:
    void pairPoints() override;
};

// One logic of each kind on one working record. Some 47 kB.
class MorphLogicSet {
public:
    MorphLogicSet() = default;
    MorphLogicSet(const MorphLogicSet&) = delete;
    MorphLogicSet& operator=(const MorphLogicSet&) = delete;

    // Copies the curves and prepares the logic that the source names; an unknown mode keeps the
    // logic that was chosen before.
    UNO_MorphLogic& prepare(const Array& source, const Array& target);
    UNO_MorphLogic& logic() const { return *chosen; }
    // The sanitized curve at t with its loop, and with the options of the source.
    Array curveAt(float t) const;

    UNO_MorphLogic::morphData data;

private:
    Crossfade_Morph crossfade{data};
    PointByPoint_Morph pointByPoint{data};
    ClosestX_Morph closestX{data};
    ClosestXY_Morph closestXY{data};
    PeaksAndValleys_Morph peaksAndValleys{data};
    UNO_MorphLogic* chosen = &crossfade;
};

// For a single position between two curves.
Array morphCurves(const Array& source, const Array& target, float t);

}  // namespace UnoSpline

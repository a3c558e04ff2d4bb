// What a module with a set of curves publishes: its description, and the places of its curves.
#pragma once

#include "AM_View/core/AM_Port.h"
#include "AM_View/geometry/UnoSpline.h"

#include <string>

class AM_View_Interface;

inline constexpr ComplexType curveComplexType{2};
inline constexpr ComplexType positionsComplexType{10};

namespace PortKind {
inline constexpr AM_PortKinds curve = of(ParamKind::complex, curveComplexType);
inline constexpr AM_PortKinds positions = of(ParamKind::complex, positionsComplexType);
}  // namespace PortKind

// The value of the parameter "CurveMD". All names are short names.
struct ModuleDescriptor {
    enum class CurveKind : int32_t { waveform, envelope };
    static constexpr std::string_view parameterName = "CurveMD";
    static constexpr int numGuides = 3;

    // The one way in: every name ends, and the numbers are within bounds.
    static std::optional<ModuleDescriptor> fromBytes(std::span<const std::byte> bytes);

    // The parameter of a curve, counted from 0; null when there is none.
    const ParamInfo* findCurveParameter(const AM_View_Interface& engine, int index) const;
    // What the engine holds there; nothing when that is no curve.
    std::optional<UnoSpline::Array> readCurve(const AM_View_Interface& engine, int index) const;
    bool isEnvelope() const { return curveKind == CurveKind::envelope; }

    std::array<char, 4> magic{'d', 'M', ':', 'U'};
    uint32_t version = 1;
    int32_t numCurves = 2;
    char switchModule[8] = {};
    char switchParameter[8] = {};
    char curveModule[8] = {};
    char curvePattern[32] = {};  // with one conversion, for the curve's index + 1
    char positionsParameter[8] = {};
    char preListenParameter[64] = {};
    char guideModule[8] = {};
    char guideParameters[numGuides][8] = {};
    int32_t gridMinimum = 4;
    int32_t gridMaximum = 32;
    int32_t gridStart = 16;
    CurveKind curveKind = CurveKind::waveform;
};
static_assert(sizeof(ModuleDescriptor) == 188);

struct CurvePosition {
    enum State : uint32_t { inUse = 1, editSelected = 2 };
    static constexpr float maximum = 100.0f;

    bool has(State bit) const { return (state & bit) != 0; }
    bool isUsed() const { return has(inUse); }
    void set(State bit, bool isOn) { state = isOn ? state | bit : state & ~uint32_t{bit}; }

    float position = 0.0f;
    uint32_t state = 0;
};
static_assert(sizeof(CurvePosition) == 8);

// The table of a module's curves. The parameter's size says how many entries it has.
class Positions {
public:
    static constexpr int capacity = 32;

    explicit Positions(int count) : count_(count) {}

    void setCountFrom(const ParamInfo& parameter);
    // Positions are limited to 0..100; entries beyond the bytes stay.
    void read(std::span<const std::byte> bytes);
    AM_PortValue toValue() const { return AM_PortValue::block(std::as_bytes(entries())); }

    int size() const { return count_; }
    std::span<CurvePosition> entries() { return std::span(entries_).first(count_); }
    std::span<const CurvePosition> entries() const { return std::span(entries_).first(count_); }
    CurvePosition& operator[](int index) { return entries_[index]; }
    const CurvePosition& operator[](int index) const { return entries_[index]; }

    // Marks that entry alone as the edited one; -1 for none.
    void select(int index);
    // The entries in use, by position; equal ones by index.
    std::vector<int> sortIndicesByKey() const;
    // The entry in use that many places behind another in that order; -1 when there is none.
    int findNeighbour(int index, int step) const;

private:
    std::array<CurvePosition, capacity> entries_{};
    int count_;
};

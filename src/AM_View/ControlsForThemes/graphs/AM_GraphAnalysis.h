// Measuring on a graph's frequency curves: the point under the pointer, pins, and a list of peaks.
#pragma once

#include "AM_View/ControlsForThemes/graphs/AM_GraphPaths.h"

#include <string>

class AM_Context;

// Points are in the graph's own coordinates. A part of its graph, whose curves it looks at.
class AM_GraphAnalysis {
public:
    enum class HoverMode { peaks, closest };
    struct Reading {
        float frequency;
        float value;
    };

    AM_GraphAnalysis(const AM_GraphCurves& curves, const AM_GraphPaths& paths,
                     const AM_Rect& bounds)
        : curves_(curves), paths_(paths), bounds_(bounds) {}

    // Nothing for a frequency outside the axis.
    std::optional<vec2> curveToScreen(Reading reading, int curve) const;
    Reading screenToCurve(vec2 point, int curve) const;

    void findHoverPoint(vec2 pointer);
    void clearHoverPoint() { hoverPoint_.reset(); }
    std::optional<vec2> getHoverPoint() const { return hoverPoint_; }
    const std::array<std::string, 4>& getHoverTexts() const { return hoverTexts_; }

    // At the hover point, if there is one.
    void addPin();
    // True when there were any.
    bool removePinsAt(vec2 point);
    // They follow the level of their curves.
    void updatePins();
    std::span<const Reading> getPins(int curve) const { return pins_[curve]; }

    // The pins, or without any the peaks, relative to their fundamental; empty without either.
    std::string describePeaks() const;

    void drawPins(AM_Context& context) const;
    void drawHoverInfo(AM_Context& context) const;

    HoverMode hoverMode = HoverMode::peaks;

private:
    using Readings = std::array<std::vector<Reading>, AM_GraphPaths::maximumCurves>;

    bool isExported(int curve) const { return !hoveredCurve_ || hoveredCurve_ == curve; }
    void describeHoverPoint();
    Readings collectPeaks() const;
    float findFundamental(const Readings& peaks) const;

    const AM_GraphCurves& curves_;
    const AM_GraphPaths& paths_;
    const AM_Rect& bounds_;

    Readings pins_;
    std::optional<vec2> hoverPoint_;
    std::optional<int> hoveredCurve_;  // outlasts the point: the pointer leaves it for the menu
    std::array<std::string, 4> hoverTexts_;
};

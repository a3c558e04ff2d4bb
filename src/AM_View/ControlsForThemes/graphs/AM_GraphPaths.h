// A data graph's records as paths in its own coordinates.
#pragma once

#include "AM_View/ControlsForThemes/graphs/AM_GraphRecords.h"
#include "AM_View/geometry/AM_Path.h"

// How the values of curves become paths; any other number is a line.
enum class AM_PolygonLine { line, averaged, penned, roundPenned, outlined, vectors = 10 };

struct AM_GraphPathStyle {
    AM_PolygonLine form;
    float lineWidth;
    float penSize;
    int offsetFunction;
    float offsetDepth;  // percent
    vec2 edgeOffset;
    float averageFactor;
    float columnWidth;
    float pointThreshold;  // points that lie further apart get dots
};

// Keeps its storage from one calculation to the next.
class AM_GraphPaths {
public:
    enum class Form { pixels, polylines, polygons };
    static constexpr int maximumCurves = DataGraphValueRecord::maximumCurves;

    // Before each of the calculations.
    void reset(vec2 size);
    void calculateHorizontalPath(const AM_GraphCurves& curves, const AM_GraphPathStyle& style);
    void calculateScopePath(const ScopeRecord& scope);
    void calculatePointCloud(AM_GraphBytes record);

    Form form = Form::polylines;
    std::array<AM_Path, maximumCurves> paths;
    // The outlined curves before they were widened, except for bands.
    std::array<AM_Path, maximumCurves> lines;
    bool hasFrequencyCurves = false;

private:
    float heightToY(float height) const { return (1.0f - height) * inner_.y + 0.5f; }
    void spreadValues(std::span<const float> values, AM_Path& points) const;
    void makeAveraged(std::span<const float> values, const AM_GraphPathStyle& style, AM_Path& path);
    void makePenned(std::span<const float> values, const AM_GraphPathStyle& style, AM_Path& path);
    void makeOutlined(const AM_GraphCurves& curves, int curve, const AM_GraphPathStyle& style);
    void makeVectors(const AM_GraphCurves& curves);

    vec2 size_;
    vec2 inner_;  // from the middle of the first pixel to that of the last
    AM_Path scratch_;
};

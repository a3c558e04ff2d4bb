// The records that the gallery's graphs show, for tests to make others like them.
#pragma once

#include "AM_View/ControlsForThemes/graphs/AM_GraphRecords.h"

#include <functional>
#include <string>

namespace GraphData {

using Bytes = std::vector<std::byte>;
// The height of a curve at a place from 0 to 1.
using Formula = std::function<float(int curve, float place)>;

Bytes makeCurves(const DataGraphValueRecord& record, const Formula& formula);
// One curve from 20 Hz to 20 kHz: 0 dB near the top, and below the graph between these peaks.
struct Peak {
    float hertz;
    float decibels;
};
Bytes makePeaks(const std::vector<Peak>& peaks);
// Of 2,048 samples at 48 kHz.
Bytes makeSpectrum(const std::function<double(double seconds)>& signal);

struct Curve {
    uint32_t colour;
    MultiGraphCurve::Style style;
    std::vector<vec2> points;
};
Bytes makeMultiGraph(MultiGraphRecord record, const std::vector<Curve>& curves);

// Skin text for a graph on a parameter of the module "Graphs".
std::string dataGraph(const std::string& name, const AM_Rect& bounds, const std::string& port,
                      const std::string& parameter);

}  // namespace GraphData

// An analyser's spectrum as one line over a logarithmic axis, and its two scales.
#pragma once

#include "AM_View/ControlsForThemes/graphs/AM_GraphRecords.h"
#include "AM_View/geometry/AM_Path.h"

#include <string_view>

class AM_Colour;
class AM_Context;

class AM_GraphSpectrum {
public:
    struct Mark {
        int column;
        float frequency;
    };

    void read(AM_GraphBytes bytes);
    // One point for each column; the range is in dB, with 0 dB in its middle.
    void calculateSpectrumPath(vec2 size, float range, AM_Path& path);
    // In the context's font.
    void drawScales(AM_Context& context, const AM_Rect& bounds, float range, const AM_Colour& marks,
                    const AM_Colour& grid) const;

    std::string_view getLabel() const { return record_.label; }

private:
    static constexpr float lowestFrequency = 50.0f;

    float interpolateLevel(float bin, int lowestBin) const;
    float gatherLevel(float fromBin, float toBin) const;
    void drawFrequencyScale(AM_Context& context, const AM_Rect& bounds, const AM_Colour& marks,
                            const AM_Colour& grid) const;

    SpectrumRecord record_{};  // its first half holds the magnitudes
    float highestFrequency_ = 21000.0f;
    std::vector<Mark> marks_;
};

// The curves of the generic EQ's bands: a skin's drawings stretched into place, or formulas.
#pragma once

#include "AM_View/geometry/AM_SplineArray.h"

#include <array>

class AM_Graphic;

namespace AM_GenericEQ {

enum class FilterType { peak, bandPass, lowShelf, lowPass, highShelf, highPass };

struct Band {
    float frequency = 0.0f;  // 0..100, semitones above 55 Hz
    float gain = 0.0f;       // dB
    float q = 0.0f;          // 0..100

    bool operator==(const Band&) const = default;
};

// Where frequencies and gains lie in a control's bounds.
struct Plot {
    static constexpr vec2 referenceSize{221.0f, 117.0f};
    static constexpr float margin = 10.0f;
    static constexpr float pixelsPerUnit = 2.0f;  // of frequency and of gain, at the reference size
    static constexpr float topFrequency = 100.0f;

    AM_Rect bounds;

    bool operator==(const Plot&) const = default;
    vec2 scale() const { return {bounds.width / referenceSize.x, bounds.height / referenceSize.y}; }
    float xOf(float frequency) const {
        return bounds.x + (margin + pixelsPerUnit * frequency) * scale().x;
    }
    float yOf(float gain) const {
        return bounds.y + (bounds.height - 1.0f) * 0.5f - pixelsPerUnit * gain * scale().y;
    }
    float left() const { return xOf(0.0f); }
    float right() const { return xOf(topFrequency); }
    // What filters rise from.
    float floor() const { return bounds.bottom() - margin * scale().y; }
};

// A line from the plot's left edge to its right one, and the level down or up to which it is
// filled.
struct Curve {
    AM_Path line;
    float baseline = 0.0f;
    bool isDrawing = false;  // else it comes from a formula
};

// Each graphic is a strip of SVG frames that show one response at growing Q.
class Shapes {
public:
    enum Family { peaking, shelving, bandPass, highPass, numFamilies };

    // What is no strip of curves leaves the family without frames.
    void loadShapeFrames(Family family, AM_Graphic* graphic);
    // False when the type's family has no frames, or none that can be stretched.
    bool makeSpline(FilterType type, const Band& band, const Plot& plot, float pixelScale,
                    Curve& curve);

private:
    // Within about the unit square, y upwards.
    struct Frame {
        AM_SplineArray segments;
        float restLevel = 0.0f;  // lands on 0 dB; of a filter, on the band's gain
        float fullLevel = 0.0f;  // lands on the band's gain
    };

    void blendFrames(const std::vector<Frame>& frames, float q);

    std::array<std::vector<Frame>, numFamilies> frames_;
    Frame blend_;
    AM_Path flattened_;
};

// What stands in for a missing drawing.
void makeFilterResponse(FilterType type, const Band& band, const Plot& plot, Curve& curve);

// Adds the curve's distance from a level to the points of the sum, which run from left to right.
void addToSum(AM_Path& sum, const Curve& curve, float level);

}  // namespace AM_GenericEQ

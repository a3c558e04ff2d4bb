// The curves and bars of the illustrations.
#include "drawing/Illustrations.h"

#include <algorithm>
#include <cmath>
#include <fmt/format.h>
#include <numbers>

namespace {

using Curve = std::function<std::vector<Point>(double position)>;

// Also the distance that the shaped sines keep from the left and right edges, so they begin and
// end where the level line of a well does.
constexpr double wellMargin = 6;
constexpr double curveWidth = 2;

// A line, and a shade between it and the level `base`.
Picture shadedCurve(std::string name, const Box& size, const Hue& hue, double base, int numSteps,
                    const Curve& curve) {
    // Adds the base below the last point and then below the first, so the edge runs back without
    // crossing itself. Filling closes the path. The curve must give at least one point, and
    // equally many at each position, or the outlines can't morph.
    const auto area = [&](double position) {
        std::vector<Point> points = curve(position);
        points.push_back({points.back().x, base});
        points.push_back({points.front().x, base});
        return Outline::through(points);
    };
    const auto line = [&](double position) { return Outline::through(curve(position)); };
    // Both morphs take the same curve in the same number of steps, so the edge of the shade stays
    // with the line.
    return Picture(std::move(name), size)
        .morph(area, {hue.shade}, numSteps)
        .morph(line, {.stroke = hue.full, .strokeWidth = curveWidth}, numSteps);
}

// Two periods of a sine that has passed through the shaper.
Picture shapedSine(std::string name, const Box& size, const Hue& hue, double periods,
                   double (*shaper)(double sample, double position)) {
    // 96 intervals put a point on each crest and zero crossing: a quarter period is 12 of them
    // with 2 periods and 16 with 1.5.
    constexpr int numPoints = 97;
    constexpr double amplitude = 32;
    const double middle = size.height / 2;
    return shadedCurve(std::move(name), size, hue, middle, 9, [&](double position) {
        std::vector<Point> points;
        for (int index = 0; index < numPoints; ++index) {
            const double time = index / (numPoints - 1.0);
            const double sample = std::sin(2 * std::numbers::pi * periods * time);
            points.push_back({std::lerp(wellMargin, size.width - wellMargin, time),
                              middle - amplitude * shaper(sample, position)});
        }
        return points;
    });
}

constexpr double filterMargin = 4;
constexpr int numCutoffSteps = 21;

// A two-pole low-pass without resonance. The points travel with the cutoff, so the curve slides and
// doesn't fade.
std::vector<Point> lowPassLine(const Box& size, double position) {
    constexpr double octaveWidth = 42;
    constexpr double decibelHeight = 1.75;
    constexpr double octaves[] = {-8, -3,  -2,  -1.5, -1, -0.7, -0.4, -0.2,
                                  0,  0.2, 0.4, 0.7,  1,  1.5,  2.3};
    // Keeps the cutoff so far from both sides that a handle centred on it stays within the
    // picture.
    constexpr double travelMargin = Illustration::filterHandleRadius;
    const double cutoff = std::lerp(travelMargin, size.width - travelMargin, position);
    std::vector<Point> points;
    for (const double octave : octaves) {
        // Points beyond the margins gather there instead of being dropped, so their number stays
        // at 15. The leftmost lies 336 before the cutoff and thus reaches the left margin at any
        // position if the picture is no wider than 349.
        const double x =
            std::clamp(cutoff + octave * octaveWidth, filterMargin, size.width - filterMargin);
        // Taken from the clamped x, so that gathered points still lie on the curve. The loss is 3
        // dB at the cutoff, 5.3 below the middle of the picture, and 12.3 dB an octave above it,
        // 21.5 below.
        const double loss = 10 * std::log10(1 + std::exp2(4 * (x - cutoff) / octaveWidth));
        points.push_back({x, size.height / 2 + decibelHeight * loss});
    }
    return points;
}

}  // namespace

Picture Illustration::well(const Box& size, int numColumns, bool hasZeroLine) {
    Picture well(pictureName("well", size), size);
    well.fill(Outline::rounded(size.local(), wellMargin), Palette::well);
    const Box inner = size.local().inset(wellMargin);
    for (int column = 1; column < numColumns; ++column) {
        // Whole numbers keep a line of width 1 sharp: with 3 columns in a width of 100 the lines
        // are at 33 and 67.
        const double x = std::round(size.width * column / numColumns);
        well.fill(Outline::rectangle({x, inner.y, 1, inner.height}), Palette::panelTop);
    }
    if (hasZeroLine)
        well.fill(Outline::rectangle({inner.x, size.height / 2, inner.width, 1}), Palette::line);
    return well;
}

Picture Illustration::lowPass(const Box& size, const Hue& hue) {
    return shadedCurve("low-pass", size, hue, size.height - filterMargin, numCutoffSteps,
                       [&](double position) { return lowPassLine(size, position); });
}

Picture Illustration::lowPassInside(const Box& size, const Hue& hue) {
    const auto area = [&](double position) {
        std::vector<Point> points = lowPassLine(size, position);
        // Lowers the edge by half the width of the line, to where the stroke of the full picture
        // ends on its level part.
        for (Point& point : points)
            point.y += curveWidth / 2;
        points.push_back({points.back().x, size.height});
        points.push_back({points.front().x, size.height});
        return Outline::through(points);
    };
    return Picture("inside low-pass", size).morph(area, {hue.shade}, numCutoffSteps);
}

Picture Illustration::resonancePeak(const Box& size, const Hue& hue) {
    constexpr int numPoints = 41;
    constexpr double tipWidth = 22;
    constexpr double steepness = 38;
    constexpr double rollOff = 0.6;  // the right flank must catch up with the falling slope
    std::vector<Point> points;
    for (int index = 0; index < numPoints; ++index) {
        const double x = size.width * (index / (numPoints - 1.0) - 0.5);
        // Is 1 at the tip, which makes the fall 0 there, and grows almost evenly far out, which
        // rounds the tip. At 22 to the left the fall is 38 * ln 1.414, about 13.2; at 22 to the
        // right another 5.5 are added.
        const double spread = std::hypot(1, x / tipWidth);
        const double fall =
            steepness * std::log(spread) + (x > 0 ? rollOff * tipWidth * (spread - 1) : 0);
        points.push_back({size.width / 2 + x, std::min(curveWidth + fall, size.height)});
    }
    return Picture("resonance peak", size)
        .fill(Outline::through(points), hue.shade)
        .stroke(Outline::through(points), hue.full, curveWidth);
}

Picture Illustration::foldedWave(const Box& size, const Hue& hue) {
    // Without folds the sine is only rounded a little, up to sin 1 = 0.84. With folds at 1 the
    // argument reaches 4.1, so the wave turns back at 1 and dips to -0.82 where its crest was.
    return shapedSine("folded wave", size, hue, 1.5, [](double sample, double folds) {
        return std::sin((1 + 3.1 * folds) * sample);
    });
}

Picture Illustration::clippedWave(const Box& size, const Hue& hue) {
    return shapedSine("clipped wave", size, hue, 2, [](double sample, double amount) {
        // Starts above 0 because the next line divides by its tanh, which keeps the crests at 1. A
        // sample of 0.5 becomes 0.53 at amount 0 and 0.997 at amount 1.
        const double drive = 0.5 + 6 * amount;
        return std::tanh(drive * sample) / std::tanh(drive);
    });
}

Picture Illustration::echoes(const Box& size, const Hue& hue) {
    constexpr int numBars = 10;
    constexpr double tallest = 36;
    const double middle = size.height / 2;
    Picture picture("echoes", size);
    for (int index = 0; index < numBars; ++index) {
        // The bars alternate between above and below the middle, and each lasts half a step of the
        // exponent, so either side shrinks by the feedback from bar to bar. At 0.5 the bars after
        // the first are 28.8, 20.4 and 14.4 high. At 0 the second keeps its 28.8, since pow(0, 0)
        // is 1.
        const auto bar = [&](double feedback) {
            // The first echo sounds without any feedback.
            const double level = index == 0 ? 1 : 0.8 * std::pow(feedback, (index - 1) / 2.0);
            const double height = std::max(tallest * level, 1.0);
            return Outline::rounded(
                {12.0 + 20 * index, index % 2 ? middle + 1 : middle - height, 5, height}, 2);
        };
        picture.morph(bar, {index == 0 ? Palette::text : hue.full}, 9);
    }
    return picture;
}

Picture Illustration::reverbTail(const Box& size, const Hue& hue) {
    constexpr int numBars = 43;
    constexpr double tallest = 56;
    Picture picture("reverb tail", size);
    for (int index = 0; index < numBars; ++index) {
        // Rises over the first three bars, from 0.55 to 1 at index 3, where the roughness peaks
        // too.
        const double onset = std::min(0.55 + 0.15 * index, 1.0);
        const double roughness = 0.8 + 0.2 * std::cos(2.4 * (index - 3));
        const auto bar = [&](double decay) {
            // The tail fades by a factor of e over 3 bars at decay 0 and over 31 at decay 1; the
            // square makes short tails change slowly. The bar at index 3 grows from 20.6 to 50.8.
            const double level = onset * roughness * std::exp(-index / (3 + 28 * decay * decay));
            const double height = std::max(tallest * level, 2.0);
            return Outline::rounded({8.0 + 6 * index, (size.height - height) / 2, 3, height}, 1.5);
        };
        picture.morph(bar, {hue.full}, 5);
    }
    return picture;
}

Picture Illustration::stereoField(const Box& size, const Hue& hue) {
    const Point centre = size.local().centre();
    const double radiusY = size.height / 2 - 12;
    const auto ring = [&](double share) {
        // Copies what it uses, since it outlives the call of ring and a reference to share would
        // dangle.
        return [=](double width) {
            // Starts at 2 instead of 0, so the closed field is still a narrow ellipse. The height
            // stays, so all rings meet at the top and bottom.
            return Outline::ellipse(centre, share * std::lerp(2, centre.x - 12, width), radiusY);
        };
    };
    const Paint innerRing{.stroke = hue.tint, .strokeWidth = 1.5};
    return Picture("stereo field", size)
        .morph(ring(1), {hue.shade})
        .morph(ring(0.66), innerRing)
        .morph(ring(0.33), innerRing)
        .morph(ring(1), {.stroke = hue.full, .strokeWidth = 2})
        .fill(Outline::rectangle({centre.x - 0.5, centre.y - radiusY, 1, 2 * radiusY}), hue.full);
}

// The radius must exceed 4, the width of the rim around the inner disc.
Picture Illustration::handle(double radius, const Hue& hue) {
    const Box box{0, 0, 2 * radius, 2 * radius};
    return Picture(pictureName("handle", box, hue.full.name), box)
        .fill(Outline::circle(box.centre(), radius), hue.tint)
        .fill(Outline::circle(box.centre(), radius - 4), Palette::text);
}

/*
 * Draws an analyser's spectrum over a logarithmic frequency axis, with lines and labels for both
 * axes. read leaves magnitudes in the record, calculateSpectrumPath turns them into one point per
 * column and notes where the frequency marks belong, and drawScales draws these marks later. So
 * the path has to be calculated before the scales are drawn, and both need the same size and range
 * if the lines are to fit the curve.
 */
#include "AM_View/ControlsForThemes/graphs/AM_GraphSpectrum.h"

#include "AM_STD/AM_Text.h"
#include "AM_View/Controls/common/AM_ValueMapping.h"
#include "AM_View/drawing/AM_Context.h"
#include "AudioModulesFrame/dsp/AM_Math.h"

namespace {

constexpr float spectrumMarkDistance = 23.0f;  // pixels
constexpr int numLevelRows = 8;

class LevelAxis {
public:
    // Spreads the range over the height without the foot and puts 0 dB on a whole pixel. A height
    // of 129 and a range of 60 give 2 pixels per dB: +30 dB lies at y = 0, 0 dB at 60 and -30 dB
    // at 120.
    LevelAxis(float height, float range)
        : pixelsPerDecibel_(safeDivide(height - footHeight, range)),
          zero_(std::round(range * 0.5f * pixelsPerDecibel_)) {}

    float yOf(float decibels) const { return zero_ - pixelsPerDecibel_ * decibels; }

private:
    static constexpr float footHeight = 9.0f;

    float pixelsPerDecibel_;
    float zero_;
};

void drawLevelScale(AM_Context& context, const AM_Rect& bounds, float range, const AM_Colour& marks,
                    const AM_Colour& grid) {
    constexpr float margin = 2.0f;
    const LevelAxis axis(bounds.height, range);
    const float fontSize = context.getFontSize();
    float lastLabelBottom = -1.0f;
    for (int row = 0; row < numLevelRows; ++row) {
        // A range of 80 gives rows from 40 down to -30 in steps of 10; the lower end of the range
        // gets no row.
        const float level = range * (0.5f - static_cast<float>(row) / numLevelRows);
        const float y = std::round(axis.yOf(level) + bounds.y);
        context.setColourObject(&grid);
        context.drawLine({bounds.x + margin, y}, {bounds.right() - margin, y}, 1.0f);
        // In a low graph the rows move closer than the text is high. Each keeps its line, but a
        // label that would touch the one above is left out.
        if (y <= lastLabelBottom)
            continue;
        char text[16];
        AM_STD::sprintf(text, level > 0.0f ? "+%d" : "%d", AM_PixelRect::truncate(level));
        context.setColourObject(&marks);
        context.drawText(
            text,
            AM_Rect::fromEdges(bounds.x, y, std::trunc(bounds.right()) - margin, y + fontSize),
            AM_TextAlignment::right);
        lastLabelBottom = std::trunc(y + fontSize);
    }
}

}  // namespace

void AM_GraphSpectrum::read(AM_GraphBytes bytes) {
    readSpectrumRecord(bytes, record_);
    highestFrequency_ = std::min(highestFrequency_, static_cast<float>(record_.sampleRate) * 0.5f);
    AM_math::magnitudeSpectrum(record_.spectrum, record_.numSamples);
}

// Where a column is narrower than a bin: a Catmull-Rom curve through the bins' levels.
float AM_GraphSpectrum::interpolateLevel(float bin, int lowestBin) const {
    const int whole = AM_PixelRect::truncate(bin);
    // Neighbours beyond the first or last usable bin repeat that bin, so the curve can be formed
    // at both ends.
    const auto level = [&](int offset) {
        const int index = std::clamp(whole + offset, lowestBin, record_.numSamples / 2 - 1);
        return AM_math::ampToDbFast(record_.spectrum[index]);
    };
    const float from = level(0);
    const float to = level(1);
    const float startSlope = (to - level(-1)) * 0.5f;
    const float endSlope = (level(2) - from) * 0.5f;
    // The cubic starts at from and ends at to, with slopes taken from the bins on either side.
    // Levels of -20, -10, -10 and -20 dB give -8.75 dB halfway between the middle two.
    const float cube = 2.0f * (from - to) + startSlope + endSlope;
    const float t = bin - static_cast<float>(whole);
    return ((cube * t - (from - to + startSlope + cube)) * t + startSlope) * t + from;
}

// Where it is wider: the loudest of its bins.
float AM_GraphSpectrum::gatherLevel(float fromBin, float toBin) const {
    const int numBins = record_.numSamples / 2;
    const int first = std::min(AM_PixelRect::truncate(fromBin), numBins - 1);
    // The end is at least one past the first, so max_element always has a bin to return. Bins 10.4
    // to 13.2 cover 10, 11 and 12; the next column begins with 13.
    const int end = std::clamp(AM_PixelRect::truncate(toBin), first + 1, numBins);
    return AM_math::ampToDbFast(
        *std::max_element(record_.spectrum + first, record_.spectrum + end));
}

void AM_GraphSpectrum::calculateSpectrumPath(vec2 size, float range, AM_Path& path) {
    const float binWidth =
        static_cast<float>(record_.sampleRate) / static_cast<float>(record_.numSamples);
    // Equal steps in x multiply the frequency by equal factors: from 50 to 21000 Hz, the middle
    // column is near 1025 Hz.
    const auto frequencyAt = [&](int column) {
        return lowestFrequency *
               std::pow(highestFrequency_ / lowestFrequency, static_cast<float>(column) / size.x);
    };

    const LevelAxis axis(size.y, range);
    // With bins wider than 50 Hz the first columns fall below bin 1. They use bin 1 then, so the
    // constant part in bin 0 does not show.
    const int lowestBin = lowestFrequency < binWidth ? 1 : 0;
    float bin = lowestFrequency / binWidth;
    for (int column = 0; column < AM_PixelRect::truncate(size.x); ++column) {
        const float next = frequencyAt(column + 1) / binWidth;
        const float level =
            next - bin < 1.0f ? interpolateLevel(bin, lowestBin) : gatherLevel(bin, next);
        path.push_back({static_cast<float>(column), axis.yOf(level)});
        // One column's end is the next one's start, so no bin is lost between them.
        bin = next;
    }

    marks_.clear();
    // 470 pixels give 20 marks, 23.5 apart, each in the middle of its share. With no room for one
    // the loop is skipped, and with it the division by their number.
    const int numMarks = AM_PixelRect::truncate(size.x / spectrumMarkDistance);
    for (int mark = 0; mark < numMarks; ++mark) {
        const int column =
            roundToInt((static_cast<float>(mark) + 0.5f) * size.x / static_cast<float>(numMarks));
        marks_.push_back({column, frequencyAt(column)});
    }
}

void AM_GraphSpectrum::drawFrequencyScale(AM_Context& context, const AM_Rect& bounds,
                                          const AM_Colour& marks, const AM_Colour& grid) const {
    constexpr int highestLabelled = 19999;
    constexpr float gap = 2.0f;
    const float fontSize = context.getFontSize();
    // Keeps one and a half font heights free below the lines: with a font of 10 and a bottom of
    // 100, lines end at 85 and labels fill 87 to 97.
    const float lineEnd = bounds.bottom() - std::trunc(fontSize * 0.5f) - fontSize;
    for (const Mark& mark : marks_) {
        const int hertz = AM_PixelRect::truncate(mark.frequency);
        // The marks rise in frequency, so once one is too high the rest are too.
        if (hertz > highestLabelled)
            return;
        char text[16];
        // 1250 Hz becomes 1.2k: the hundreds are cut off, not rounded.
        if (hertz < 1000)
            AM_STD::sprintf(text, "%d", hertz);
        else
            AM_STD::sprintf(text, "%d.%dk", hertz / 1000, hertz % 1000 / 100);
        const float x = bounds.x + static_cast<float>(mark.column);
        const float width = context.measureString(text);
        context.setColourObject(&marks);
        context.drawText(text, {x - width * 0.5f, lineEnd + gap, width, fontSize},
                         AM_TextAlignment::left);

        // Half a pixel off the whole number, so a line one pixel wide covers one column instead of
        // two halves.
        const float lineX = std::floor(x + 0.5f) + 0.5f;
        context.setColourObject(&grid);
        if (lineEnd > bounds.y)
            context.drawLine({lineX, bounds.y}, {lineX, lineEnd}, 1.0f);
    }
}

void AM_GraphSpectrum::drawScales(AM_Context& context, const AM_Rect& bounds, float range,
                                  const AM_Colour& marks, const AM_Colour& grid) const {
    drawFrequencyScale(context, bounds, marks, grid);
    drawLevelScale(context, bounds, range, marks, grid);
}

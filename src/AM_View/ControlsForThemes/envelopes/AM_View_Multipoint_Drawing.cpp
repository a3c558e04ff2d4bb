// The multipoint editor's picture: the current wave, and behind it the morph between two waves.
#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/ControlsForThemes/envelopes/AM_View_Multipoint.h"
#include "AM_View/drawing/AM_Context.h"

namespace {

constexpr int linesOfSegment = 31;
constexpr int linesOfMorphedSegment = 10;
// Applied to curves and sample lines alike, so that they stay aligned with each other.
constexpr vec2 curveShift{0.5f, 0.0f};

constexpr std::string_view waveLabels[WaveSet::numWaves] = {
    "Wave 1", "Wave 2",  "Wave 3",  "Wave 4",  "Wave 5",  "Wave 6",  "Wave 7",  "Wave 8",
    "Wave 9", "Wave 10", "Wave 11", "Wave 12", "Wave 13", "Wave 14", "Wave 15", "Wave 16"};

// The position may reach numWaves itself. It then gives the last wave, with a whole 1 left over as
// the blend.
int waveBelow(float morphPosition) {
    return std::min(static_cast<int>(morphPosition), WaveSet::numWaves - 1);
}

}  // namespace

void AM_View_Multipoint::draw(AM_Context& context) {
    constexpr float borderWidth = 0.8f;
    constexpr float labelSize = 32.0f;
    const AM_ClipScope clip(context, getBounds());
    if (getGraphic(backgroundGraphic))
        drawGraphicSlot(context, getGraphic(backgroundGraphic), getBounds());
    else
        drawPlainFace(context, *this, borderWidth);

    // The label comes before the curves, which are therefore drawn over it. If useColour refuses
    // the colour, there is no label.
    if (useColour(context, textColour)) {
        context.setFont(nullptr);
        context.setFontSize(labelSize);
        context.drawText(waveLabels[currentWave_], getGraphRect(), AM_TextAlignment::centre, true);
    }
    if (mode_ == Mode::samples)
        drawSamples(context);
    else
        drawCurves(context);
    // Drawn last, so that the band lies over everything else.
    if (drag_.gesture == Gesture::rubberBand && !drag_.area.isEmpty()) {
        useColour(context, selectDotColour);
        context.frameRect(drag_.area, 1.0f);
    }
}

// Nothing for a segment whose ends coincide on the screen. The context thins the points out.
void AM_View_Multipoint::appendSegment(AM_Path& path, const WaveSet::Segment& segment,
                                       int numLines) const {
    constexpr float leastSquaredLength = 0.1f;
    if ((toScreen(segment.end) - toScreen(segment.start)).lengthSquared() < leastSquaredLength)
        return;
    // Only the first segment in a path adds its starting point; for the others that is the end of
    // the one before. A first segment of 31 lines thus adds 32 points, a later one 31.
    for (int line = path.empty() ? 0 : 1; line <= numLines; ++line)
        path.push_back(toScreen(segment.at(static_cast<float>(line) / numLines)) + curveShift);
}

void AM_View_Multipoint::drawCurves(AM_Context& context) const {
    const WaveSet::Curve curve = getCurve();
    if (useColour(context, fillColour)) {
        AM_Path& area = context.getPointBuffer();
        for (int index = 0; index < curve.count; ++index)
            appendSegment(area, curve.segment(index, getEnding()), linesOfSegment);
        // The area is closed along the middle line: from the right edge back to below or above the
        // first point.
        area.push_back(toScreen({1.0f, 0.0f}) + curveShift);
        area.push_back(toScreen({curve.points[0].x, 0.0f}) + curveShift);
        context.fillPolygon(area);
    }
    // Drawn between the fill and the current wave, so that the fill doesn't hide it and the wave's
    // own line stays on top.
    drawMorphedCurve(context);

    useColour(context, lineColour);
    for (int index = 0; index < curve.count; ++index) {
        // The path is fetched anew for each segment, so each is stroked by itself, unlike the
        // morph, which is one line.
        AM_Path& line = context.getPointBuffer();
        appendSegment(line, curve.segment(index, getEnding()), linesOfSegment);
        context.strokePath(line, style_.lineWidth, false);
    }
    drawDots(context, curve);
}

void AM_View_Multipoint::drawMorphedCurve(AM_Context& context) const {
    const int wave = waveBelow(morphPosition_);
    // After the last wave comes the first again: position 15.5 blends waves 15 and 0 in equal
    // parts.
    const WaveSet::Curve morph =
        curves_.blend(wave, (wave + 1) % WaveSet::numWaves, morphPosition_ - wave);
    AM_Path& line = context.getPointBuffer();
    for (int index = 0; index < morph.count; ++index)
        appendSegment(line, morph.segment(index, getEnding()), linesOfMorphedSegment);
    useColour(context, morphColour);
    context.strokePath(line, 1.0f, false);
}

void AM_View_Multipoint::drawDots(AM_Context& context, const WaveSet::Curve& curve) const {
    // There is one dot more than there are points. The last stands at the end of the closing
    // segment and shares the selection of point 0, as the remainder leads back to it.
    for (int point = 0; point <= curve.count; ++point) {
        // A selected dot falls back on the ordinary colour if its own can't be used.
        if (!selection_[point % curve.count] || !useColour(context, selectDotColour))
            useColour(context, dotColour);
        style_.drawDot(context, toScreen(curve.position(point, getEnding())));
    }
}

void AM_View_Multipoint::drawSamples(AM_Context& context) const {
    const auto place = [this](int sample, float value) {
        // The value is negated because toScreen counts downwards, while a positive sample should
        // rise. Dividing by numSamples - 1 puts the last sample on the right edge.
        return toScreen({static_cast<float>(sample) / (WaveSet::numSamples - 1), -value}) +
               curveShift;
    };
    const int wave = waveBelow(morphPosition_);
    // Unlike the curves, samples don't wrap round: past the last wave it is blended with itself
    // and so stays unchanged.
    const WaveSet::Samples morph =
        values_.blend(wave, std::min(wave + 1, WaveSet::numWaves - 1), morphPosition_ - wave);
    AM_Path& line = context.getPointBuffer();
    for (int sample = 0; sample < WaveSet::numSamples; ++sample)
        line.push_back(place(sample, morph[sample]) + vec2{0.0f, 0.5f});
    useColour(context, morphColour);
    context.strokePath(line, 1.0f, false);

    useColour(context, lineColour);
    // Each sample is a line from the middle to its value, drawn over the morph.
    for (int sample = 0; sample < WaveSet::numSamples; ++sample)
        context.drawLine(place(sample, 0.0f), place(sample, values_.waves[currentWave_][sample]),
                         1.0f);
}

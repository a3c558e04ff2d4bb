/*
 * Packs the data of graphs into blocks of bytes, each with a record at its start. makeCurves
 * appends the values of a formula to its record, and makePeaks builds on it. makeMultiGraph puts
 * the heads of all curves before all points, and makeSpectrum keeps everything in one record.
 */
#include "support/gallery/GraphData.h"

#include "AudioModulesFrame/dsp/AM_FFT.h"
#include "AudioModulesFrame/dsp/AM_Math.h"
#include "support/editor/SkinText.h"
#include "support/gallery/Gallery.h"

namespace GraphData {

namespace {

template <typename Record>
void append(Bytes& bytes, const Record& record) {
    const Bytes more = bytesOf(record);
    bytes.insert(bytes.end(), more.begin(), more.end());
}

}  // namespace

Bytes makeCurves(const DataGraphValueRecord& record, const Formula& formula) {
    Bytes bytes = bytesOf(record);
    // The formula is called once for each value, curve by curve and from left to right;
    // makeGraphEnvelope relies on this order. The last place is exactly 1, which takes at least
    // two values.
    for (int curve = 0; curve < record.numCurves; ++curve) {
        for (int index = 0; index < record.numValues; ++index)
            append(bytes, formula(curve, float(index) / float(record.numValues - 1)));
    }
    return bytes;
}

Bytes makePeaks(const std::vector<Peak>& peaks) {
    DataGraphValueRecord record{};
    record.numCurves = 1;
    record.numValues = 1000;
    std::ranges::copy("Partials", record.names[0]);
    record.zeroLevels[0] = 0.9f;
    record.scales[0] = 0.01f;
    record.axisFirst = 20000;
    record.axisSecond = 20;
    record.kinds[0] = DataGraphValueRecord::frequencies;
    return makeCurves(record, [&](int, float place) {
        float level = -100;
        for (const Peak& peak : peaks) {
            // Place 0 is 20 Hz and place 1 is 20 kHz. A tenth of an octave away from a peak, the
            // level is 60 dB lower.
            const float octaves = std::log2(20 * std::pow(1000.0f, place) / peak.hertz);
            level = std::max(level, peak.decibels - 6000 * octaves * octaves);
        }
        // These numbers must match the zero level and scale in the record: -12 dB comes to 0.78.
        return 0.9f + 0.01f * level;
    });
}

Bytes makeSpectrum(const std::function<double(double)>& signal) {
    constexpr int order = 11;
    SpectrumRecord record{1 << order, 48000, {}, {}};
    // A Hann window halves the level on average, and the factor 2 makes up for it.
    for (int index = 0; index < record.numSamples; ++index)
        record.spectrum[index] = float(signal(double(index) / record.sampleRate) * 2 *
                                       AM_math::window_hann(double(index) / record.numSamples));
    AM_FFT().forward(order, record.spectrum);
    return bytesOf(record);
}

Bytes makeMultiGraph(MultiGraphRecord record, const std::vector<Curve>& curves) {
    record.numCurves = uint32_t(curves.size());
    record.firstCurve = sizeof(record);
    record.curveDistance = sizeof(MultiGraphCurve);
    Bytes bytes = bytesOf(record);
    const std::size_t firstPoint = sizeof(record) + curves.size() * sizeof(MultiGraphCurve);
    Bytes points;
    for (const Curve& curve : curves) {
        MultiGraphCurve head{};
        // The offset counts from this head, so it must be taken before the head is appended. With
        // two curves, the first gets the size of two heads, and the second that of one head plus
        // the first curve's points.
        head.firstPoint = int64_t(firstPoint + points.size() - bytes.size());
        head.numPoints = uint32_t(curve.points.size());
        head.isShown = true;
        head.colour = curve.colour;
        head.style = curve.style;
        append(bytes, head);
        for (const vec2 point : curve.points)
            append(points, point);
    }
    bytes.insert(bytes.end(), points.begin(), points.end());
    return bytes;
}

std::string dataGraph(const std::string& name, const AM_Rect& bounds, const std::string& port,
                      const std::string& parameter) {
    std::string text = Skin::control("DataGraph", name, bounds) +
                       Skin::parameter(name, port, "Graphs:" + parameter);
    int slot = 0;
    for (const uint32_t colour : {0x101214FFu, 0x50565CFFu, 0xFFB040FFu, 0x50B0FFFFu, 0xA0A8B0A0u,
                                  0xFFFFFF20u, 0x70E080FFu, 0xFF70B0FFu})
        text += Skin::slotColour(name, slot++, colour);
    return text;
}

}  // namespace GraphData

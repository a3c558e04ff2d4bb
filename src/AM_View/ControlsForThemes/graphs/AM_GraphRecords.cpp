/*
 * Copies records out of raw bytes and limits their counts, offsets and numbers before anything
 * else uses them. A data graph's values lie directly behind its record, while a multi graph is a
 * chain of curves reached by byte offsets, each with an offset to its own points. Input that is
 * too short gives an empty optional, an empty set of curves or, for the spectrum, a flat one. The
 * limits set here are what lets the path makers index without tests of their own.
 */
#include "AM_View/ControlsForThemes/graphs/AM_GraphRecords.h"

#include "AM_View/Controls/common/AM_ValueMapping.h"
#include "AM_View/core/AM_Port.h"

namespace {

// Must not fall below the size of DataGraphValueRecord::absent: that marker is -10000 and has to
// pass the clamp unchanged for getValues to recognise it.
constexpr float farthestHeight = 10000.0f;  // times the graph's own

// The number is made finite first, because std::clamp would hand a NaN straight through.
void limitHeights(std::span<float> heights) {
    for (float& height : heights)
        height = std::clamp(finiteOrZero(height), -farthestHeight, farthestHeight);
}

// The last four bytes of these records only pad them, and a parameter may end without them.
template <typename Record>
std::optional<Record> readPaddedRecord(AM_GraphBytes bytes) {
    // A MultiGraphRecord of 72 bytes is accepted from 68 on, and a MultiGraphCurve of 40 from 36
    // on. The missing end reads as zeros, and bytes beyond the record are ignored.
    if (bytes.size() < sizeof(Record) - sizeof(uint32_t))
        return std::nullopt;
    std::array<std::byte, sizeof(Record)> whole{};
    std::copy_n(bytes.begin(), std::min(bytes.size(), whole.size()), whole.begin());
    return AM_PortValue::block(whole).template as<Record>();
}

// Where so many bytes from a place within them lead; their end when that lies outside.
std::size_t followOffset(AM_GraphBytes bytes, std::size_t from, int64_t distance) {
    const auto start = static_cast<int64_t>(from);
    // Compares the distance instead of adding it first, as a huge one could overflow the sum. From
    // place 72 in 200 bytes, -72 leads to 0 and 127 to 199, but 128 gives the end, where a reader
    // finds nothing.
    const bool isInside = distance >= -start && distance < std::ssize(bytes) - start;
    return isInside ? static_cast<std::size_t>(start + distance) : bytes.size();
}

void appendGraphPoints(AM_GraphBytes bytes, std::size_t wanted, std::vector<vec2>& points) {
    const std::size_t count = std::min(wanted, bytes.size() / sizeof(vec2));
    for (std::size_t index = 0; index < count; ++index) {
        vec2 point;
        // Copied bytewise, since an offset may lead to a place that is not aligned for a vec2.
        std::memcpy(&point, bytes.data() + index * sizeof(vec2), sizeof(vec2));
        points.push_back({finiteOrZero(point.x), finiteOrZero(point.y)});
    }
}

RenderConfigRecord withFiniteRanges(RenderConfigRecord config) {
    for (float* limit : {&config.yMinimum, &config.yMaximum, &config.xMinimum, &config.xMaximum})
        *limit = finiteOrZero(*limit);
    return config;
}

}  // namespace

void AM_GraphCurves::read(AM_GraphBytes bytes) {
    using Record = DataGraphValueRecord;
    constexpr int numVectorRows = 3;
    constexpr std::size_t longestText = 63;
    record_ = AM_PortValue::block(bytes).as<Record>().value_or(Record{});
    const AM_GraphBytes stored = bytes.subspan(std::min(bytes.size(), sizeof(Record)));

    // makeVectors takes rows 0 to 2 as positions, magnitudes and depths, so such a record has at
    // least three curves.
    const int fewestCurves = record_.kinds[0] == Record::vectors ? numVectorRows : 1;
    record_.numCurves = std::clamp(record_.numCurves, fewestCurves, Record::maximumCurves);
    const auto numCurves = static_cast<std::size_t>(record_.numCurves);
    const std::size_t stride = std::min(static_cast<std::size_t>(std::max(record_.numValues, 0)),
                                        stored.size() / sizeof(float) / numCurves);
    // stride is the distance between curves in the bytes, count what is kept of each. Four curves
    // of 10000 values keep 8192 each: curve 2 is read from value 20000 and stored at 16384. A
    // single value makes no line, so it counts as none.
    const std::size_t count = stride < 2 ? 0 : std::min(stride, mostGraphPoints / numCurves);
    record_.numValues = static_cast<int32_t>(count);

    values_.resize(numCurves * count);
    for (std::size_t curve = 0; curve < numCurves && count > 0; ++curve)
        std::memcpy(&values_[curve * count], &stored[curve * stride * sizeof(float)],
                    count * sizeof(float));
    limitHeights(values_);
    limitHeights(record_.zeroLevels);
    limitHeights(record_.scales);
    record_.axisFirst = finiteOrZero(record_.axisFirst);
    record_.axisSecond = finiteOrZero(record_.axisSecond);
    // Lets makeOutlined take this many values from the front of a curve that is present.
    for (uint64_t& samples : record_.sampleCounts)
        samples = std::min<uint64_t>(samples, count);
    for (auto& name : record_.names)
        name[sizeof(name) - 1] = '\0';
    record_.text[longestText] = '\0';
}

std::span<const float> AM_GraphCurves::getValues(int curve) const {
    const auto count = static_cast<std::size_t>(record_.numValues);
    if (curve >= record_.numCurves || count == 0)
        return {};
    const auto values = std::span(values_).subspan(static_cast<std::size_t>(curve) * count, count);
    // The exact comparison works because the marker is neither rounded nor moved by limitHeights.
    return values.front() == DataGraphValueRecord::absent ? values.first(0) : values;
}

std::optional<ScopeRecord> readScopeRecord(AM_GraphBytes bytes) {
    return AM_PortValue::block(bytes).as<ScopeRecord>();
}

void readSpectrumRecord(AM_GraphBytes bytes, SpectrumRecord& record) {
    constexpr int32_t usualRate = 44100, lowestRate = 10000, highestRate = 300000;
    constexpr int32_t usualSamples = 2048, fewestSamples = 128;
    constexpr float loudest = 1e15f;  // its square is still a number
    if (bytes.size() < sizeof(record)) {
        record = {SpectrumRecord::mostSamples, usualRate, {}, {}};
        // Real parts of 1 with imaginary parts of 0 give a magnitude of 1, which is 0 dB.
        std::fill_n(record.spectrum, SpectrumRecord::mostSamples / 2, 1.0f);
        return;
    }
    std::memcpy(&record, bytes.data(), sizeof(record));
    if (record.sampleRate < lowestRate || record.sampleRate > highestRate)
        record.sampleRate = usualRate;
    // 64 samples become 2048 and 10000 become 8192, while 1000 stay as they are. The bins are half
    // as many, so this also keeps their index inside the array.
    record.numSamples = record.numSamples < fewestSamples
                            ? usualSamples
                            : std::min(record.numSamples, SpectrumRecord::mostSamples);
    for (float& part : record.spectrum)
        part = std::clamp(finiteOrZero(part), -loudest, loudest);
    record.label[sizeof(record.label) - 1] = '\0';
}

void readPointCloudRecord(AM_GraphBytes bytes, std::vector<vec2>& points) {
    points.clear();
    appendGraphPoints(bytes, mostGraphPoints, points);
}

std::optional<RenderConfigRecord> readRenderConfigRecord(AM_GraphBytes bytes) {
    const auto config = AM_PortValue::block(bytes).as<RenderConfigRecord>();
    return config ? std::optional(withFiniteRanges(*config)) : std::nullopt;
}

void AM_MultiGraphCurves::read(AM_GraphBytes bytes) {
    const auto record = readPaddedRecord<MultiGraphRecord>(bytes).value_or(MultiGraphRecord{});
    config = record.hasConfig ? std::optional(withFiniteRanges(record.config)) : std::nullopt;
    changeCount = record.hasChangeCount ? std::optional(record.changeCount) : std::nullopt;
    curves.clear();
    points.clear();

    // Curves may share their points, or all be one and the same.
    const std::size_t mostPoints = std::max(mostGraphPoints, bytes.size() / sizeof(vec2));
    // Bounds the loop even if curveDistance is 0 and each step finds the same curve again: 1000
    // bytes allow 25 curves at most.
    const std::size_t numCurves =
        std::min<std::size_t>(record.numCurves, bytes.size() / sizeof(MultiGraphCurve));
    std::size_t place = followOffset(bytes, 0, record.firstCurve);
    for (std::size_t index = 0; index < numCurves; ++index) {
        // An offset that led outside leaves no bytes here, which ends the chain; the curves found
        // before are kept.
        const auto curve = readPaddedRecord<MultiGraphCurve>(bytes.subspan(place));
        if (!curve)
            return;
        if (curve->isShown) {
            const std::size_t first = points.size();
            // Points are counted from their curve's start, not the record's. Curves note an index
            // into points and not an address, as the vector may move while it grows.
            appendGraphPoints(bytes.subspan(followOffset(bytes, place, curve->firstPoint)),
                              std::min<std::size_t>(curve->numPoints, mostPoints - first), points);
            curves.push_back({curve->colour, curve->style, first, points.size() - first});
        }
        // Also done for hidden curves, since the next one is found from this one's place.
        place = followOffset(bytes, place, record.curveDistance);
    }
}

/*
 * Turns published graph values into paths in a graph's own pixels: lines, closed polygons or
 * single points. Several of the makers append to a path and take its size as the number of the
 * next column, so reset has to come before each calculation; it also sets the sizes from which
 * heights become y. calculateHorizontalPath chooses one way for all curves, and form tells whoever
 * draws them what the paths hold. scratch_ is shared by lower edges, bands and point clouds, so
 * its content lasts only for the step that filled it.
 */
#include "AM_View/ControlsForThemes/graphs/AM_GraphPaths.h"

#include "AM_View/Controls/common/AM_ValueMapping.h"
#include "AM_View/ControlsForThemes/graphs/AM_GraphOutlines.h"
#include "AM_View/geometry/AM_PathThinning.h"

#include <utility>

namespace {

// Heights. As it is made it is empty: whatever is added lies outside.
struct HeightRange {
    // The lowest starts above the highest, so the first range added sets both, and adding an empty
    // range to a filled one changes nothing. EnvelopePen counts on this while its history is still
    // filling. It holds for heights well within -100 to 100.
    float lowest = 100.0f;
    float highest = -100.0f;

    bool isEmpty() const { return *this == HeightRange{}; }
    bool operator==(const HeightRange&) const = default;
    void add(const HeightRange& other, float margin = 0.0f) {
        lowest = std::min(lowest, other.lowest - margin);
        highest = std::max(highest, other.highest + margin);
    }
};

// A nib that is several columns wide, and still touches the columns that it has passed.
class EnvelopePen {
public:
    EnvelopePen(AM_PolygonLine form, float size, float height) {
        const bool isRound = form == AM_PolygonLine::roundPenned;
        // Half heights in pixels, divided below by the graph's height so that they can be added to
        // heights from 0 to 1. The fifth entry of the second nib is filler that width_ keeps out
        // of use.
        nib_ = isRound ? std::array{0.3f, 0.75f * size, size, 0.75f * size, 0.3f}
                       : std::array{0.5f * size, size, size, 0.5f * size, 0.0f};
        width_ = isRound ? 5 : 4;
        for (float& half : nib_)
            half = safeDivide(half, height);
    }

    HeightRange sweep(const HeightRange& column) {
        HeightRange edges;
        // A new column first meets the nib's last entry and moves towards the first as history_
        // shifts. The round nib is at its full size over a column three sweeps later, so the
        // outline trails the values slightly.
        edges.add(column, nib_[width_ - 1]);
        for (std::size_t index = 0; index < width_; ++index)
            edges.add(history_[index], nib_[index]);
        std::shift_left(history_.begin(), history_.end(), 1);
        history_[width_ - 1] = column;
        return edges;
    }

private:
    std::array<float, 5> nib_;            // half heights
    std::array<HeightRange, 5> history_;  // the oldest first
    std::size_t width_;
};

// A decay of 60 dB, over steps that grow by one each.
void appendVectorDecay(AM_Path& path, vec2 base, vec2 stick, vec2 depth) {
    constexpr int numSteps = 10;
    for (int step = 0; step < numSteps; ++step) {
        // Times run 0, 1, 3, 6 and so on to 45, closest where the decay is steepest. Step 5 lies
        // at 15: about 0.095 of the stick's height is left, a third of the way into the depth.
        const auto time = static_cast<float>(step * (step + 1) / 2);
        path.push_back(base + stick * std::pow(0.001f, time / 44.0f) + depth * (time / 45.0f));
    }
    // Several decays share one path; without the separator the next one would be joined to this.
    path.push_back(pathSeparator);
}

}  // namespace

void AM_GraphPaths::reset(vec2 size) {
    size_ = size;
    inner_ = size - vec2{1.0f, 1.0f};
    // The scope and the vectors rely on this value, as they do not set a form themselves.
    form = Form::polylines;
    hasFrequencyCurves = false;
    for (int curve = 0; curve < maximumCurves; ++curve) {
        paths[curve].clear();
        lines[curve].clear();
    }
}

void AM_GraphPaths::calculateScopePath(const ScopeRecord& scope) {
    constexpr float margin = 2.0f;
    // 512 levels have 511 steps between them: at a width of 515 the step is 1 and x runs from 2 to
    // 513.
    const float step = (size_.x - 2.0f * margin) / static_cast<float>(scope.size() - 1);
    for (const uint8_t level : scope)
        paths[0].push_back({margin + static_cast<float>(paths[0].size()) * step,
                            size_.y * (1.0f - static_cast<float>(level) / 255.0f)});
}

void AM_GraphPaths::calculatePointCloud(AM_GraphBytes record) {
    constexpr float limit = 100.0f;
    form = Form::pixels;
    readPointCloudRecord(record, scratch_);
    for (const vec2 point : scratch_) {
        // Points on or beyond the limit are dropped, not moved to the edge. In a graph of 200 by
        // 100 the point (50, -50) lands at (150, 25): the origin is the centre and y grows
        // downwards.
        if (std::abs(point.x) < limit && std::abs(point.y) < limit)
            paths[0].push_back(size_ * 0.5f +
                               vec2{size_.x * point.x, size_.y * point.y} / (2.0f * limit));
    }
}

void AM_GraphPaths::calculateHorizontalPath(const AM_GraphCurves& curves,
                                            const AM_GraphPathStyle& style) {
    using enum AM_PolygonLine;
    // The negated comparison also refuses a width that is not a number. The makers below divide by
    // it.
    if (!(inner_.x > 0.0f))
        return;
    if (style.form == vectors || curves.record().kinds[0] == DataGraphValueRecord::vectors)
        return makeVectors(curves);

    // Depends on the order of AM_PolygonLine: the forms from averaged to outlined are the ones
    // that make closed shapes.
    form = style.form >= averaged && style.form <= outlined ? Form::polygons : Form::polylines;
    for (int curve = 0; curve < curves.record().numCurves; ++curve) {
        const std::span<const float> values = curves.getValues(curve);
        // Comes before the test for empty values, so a frequency curve without values still sets
        // hasFrequencyCurves.
        if (style.form == outlined)
            makeOutlined(curves, curve, style);
        else if (values.empty())
            continue;
        else if (style.form == averaged)
            makeAveraged(values, style, paths[curve]);
        else if (style.form == penned || style.form == roundPenned)
            makePenned(values, style, paths[curve]);
        else
            spreadValues(values, paths[curve]);
        if (form == Form::polygons)
            optimizePath(paths[curve], 0.3f, 0.005f);
    }
}

void AM_GraphPaths::spreadValues(std::span<const float> values, AM_Path& points) const {
    // Five values over an inner width of 100 are 25 apart, from x = 0.5 to 100.5.
    const float step = safeDivide(inner_.x, static_cast<float>(values.size()) - 1.0f);
    points.clear();
    for (const float value : values)
        points.push_back({0.5f + static_cast<float>(points.size()) * step, heightToY(value)});
}

// Each column spans the values of a window around it, and those of the column before.
void AM_GraphPaths::makeAveraged(std::span<const float> values, const AM_GraphPathStyle& style,
                                 AM_Path& path) {
    constexpr float mostColumns = 2000.0f;
    const float width = std::max(inner_.x / mostColumns, style.columnWidth);
    const int numColumns = AM_PixelRect::truncate(inner_.x / width);
    const auto count = static_cast<int>(values.size());
    // With 1000 values, an inner width of 500, columns of 1 and a factor of 2, the window is 4
    // values. Its start moves from 0 to 994 in the last column, so it never runs past the values.
    const int window = std::clamp(
        AM_PixelRect::truncate(static_cast<float>(count) * width / inner_.x * style.averageFactor),
        1, count);

    scratch_.clear();
    HeightRange previous{values[0], values[0]};
    for (int column = 0; column < numColumns; ++column) {
        const auto [lowest, highest] = std::ranges::minmax(
            values.subspan(static_cast<std::size_t>(column * (count - window) / numColumns),
                           static_cast<std::size_t>(window)));
        HeightRange range = std::exchange(previous, {lowest, highest});
        // Sharing the earlier column's range makes neighbours overlap, so a sudden jump does not
        // tear the band apart.
        range.add(previous);
        const float x = 0.5f + static_cast<float>(column) * width;
        path.push_back(vec2{x, heightToY(range.highest)} - style.edgeOffset);
        scratch_.push_back(vec2{x, heightToY(range.lowest)} + style.edgeOffset);
    }
    // The lower edge is added backwards, so the path runs right along the top and returns along
    // the bottom as one closed shape.
    path.insert(path.end(), scratch_.rbegin(), scratch_.rend());
}

// The values are pairs of minimum and maximum.
void AM_GraphPaths::makePenned(std::span<const float> values, const AM_GraphPathStyle& style,
                               AM_Path& path) {
    constexpr float mostColumnsPerPixel = 3.0f;
    const std::size_t numPairs = values.size() / 2;
    // 3000 pairs over 500 pixels would be 6 per pixel, so density stops at 3: columns are a third
    // of a pixel wide and gather about two pairs each.
    const float density = std::min(static_cast<float>(numPairs) / inner_.x, mostColumnsPerPixel);
    const float columnWidth = 1.0f / density;
    const float pairWidth = safeDivide(inner_.x, static_cast<float>(numPairs) - 1.0f);
    const auto numColumns = static_cast<std::size_t>(std::trunc(inner_.x) * density);

    scratch_.clear();
    EnvelopePen pen(style.form, style.penSize, inner_.y);
    HeightRange gathered;
    float distance = 0.0f;
    // Goes one step past the last pair: the empty range there can still push out what was
    // gathered.
    for (std::size_t step = 0; step <= numPairs && path.size() < numColumns; ++step) {
        const HeightRange pair =
            step < numPairs ? HeightRange{values[2 * step], values[2 * step + 1]} : HeightRange{};
        distance += pairWidth;
        if (distance < columnWidth) {
            gathered.add(pair);
            continue;
        }
        // The pair that fills up a column's distance belongs to the next column, unless nothing
        // has been gathered yet.
        const HeightRange edges = pen.sweep(gathered.isEmpty() ? pair : gathered);
        const float x = 0.5f + static_cast<float>(path.size()) * columnWidth;
        path.push_back({x, heightToY(edges.highest)});
        scratch_.push_back({x, heightToY(edges.lowest)});
        gathered = pair;
        distance -= columnWidth;
    }
    path.insert(path.end(), scratch_.rbegin(), scratch_.rend());
}

void AM_GraphPaths::makeOutlined(const AM_GraphCurves& curves, int curve,
                                 const AM_GraphPathStyle& style) {
    constexpr float lowestY = 5000.0f;
    constexpr float widthBetweenDots = 0.25f;
    const DataGraphValueRecord& record = curves.record();
    hasFrequencyCurves |= record.kinds[curve] == DataGraphValueRecord::frequencies;
    std::span<const float> values = curves.getValues(curve);
    // An absent curve has no values although its sample count may be above zero, so taking the
    // first samples of it would reach outside the span.
    if (record.kinds[curve] == DataGraphValueRecord::sampled && !values.empty())
        values = values.first(record.sampleCounts[curve]);

    AM_GraphPen pen{style.lineWidth, style.offsetFunction, style.offsetDepth * 0.01f};
    if (record.outlineForms[curve] == DataGraphValueRecord::bandForm) {
        spreadValues(values, scratch_);
        return strokeBandOutline(scratch_, paths[curve], pen);
    }
    spreadValues(values, lines[curve]);
    // Heights may go down to -10000 times the graph's; in one 100 pixels high that is a y of about
    // a million, which is cut to 5000.
    for (vec2& point : lines[curve])
        point.y = std::min(point.y, lowestY);
    // At a width of 400 and a threshold of 8, 40 values are 10 pixels apart, and the line gets a
    // quarter of its width.
    if (size_.x > style.pointThreshold * static_cast<float>(values.size()))
        pen.width *= widthBetweenDots;
    strokeWithOffsetFunction(lines[curve], paths[curve], pen);
}

// Sticks along an axis that runs towards the viewer, each with a decay into the depth.
void AM_GraphPaths::makeVectors(const AM_GraphCurves& curves) {
    const std::span<const float> positions = curves.getValues(0);
    const std::span<const float> magnitudes = curves.getValues(1);
    const std::span<const float> depths = curves.getValues(2);
    const std::size_t count = std::min({positions.size(), magnitudes.size(), depths.size()});

    // Starts above zero, so baseAt can divide by it even if no entry has a magnitude.
    float farthest = 0.1f;
    for (std::size_t entry = 0; entry < count; ++entry) {
        if (magnitudes[entry] > 0.0f)
            farthest = std::max(farthest, positions[entry]);
    }
    // The axis runs from the left edge at 0.6 of the height to the middle of the bottom. With an
    // inner size of 200 by 100, the farthest base is (100.5, 100.5); at magnitude 1 its stick ends
    // at y = 70.5.
    const auto baseAt = [&](float position) {
        return vec2{0.5f, 0.6f * inner_.y + 0.5f} +
               vec2{0.5f * inner_.x, 0.4f * inner_.y} * (position / farthest);
    };

    std::optional<vec2> base;
    for (std::size_t entry = 0; entry < count; ++entry) {
        if (!(magnitudes[entry] > 0.0f))
            continue;
        base = baseAt(positions[entry]);
        const vec2 stick{0.0f, -0.3f * inner_.y * magnitudes[entry]};
        const vec2 depth = vec2{inner_.x, -inner_.y} * (0.5f * depths[entry]);
        paths[0].insert(paths[0].end(), {*base, *base + stick, pathSeparator});
        appendVectorDecay(paths[1], *base, stick, depth);
        paths[2].insert(paths[2].end(), {*base, *base + depth, pathSeparator});
    }
    // base now holds the last entry shown, where the axis line ends. If there was none, the rows
    // may be empty and magnitudes[0] must not be read.
    if (base)
        paths[2].insert(paths[2].end(),
                        {baseAt(magnitudes[0] > 0.0f ? positions[0] : 0.0f), *base});
}

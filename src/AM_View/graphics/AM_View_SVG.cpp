// Records from parsed shapes, their place in a rectangle, morphing and painting.
#include "AM_View/graphics/AM_View_SVG.h"

#include "AM_Files/AM_FileView.h"
#include "AM_Files/AM_String.h"
#include "AM_STD/AM_Text.h"
#include "AM_STD/AM_Trace.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/geometry/AM_SplineArray.h"

namespace {

// Of gradients only the first stops count.
bool isSamePaint(const AM_SvgPaint& first, const AM_SvgPaint& second) {
    return first.empty() == second.empty() &&
           (first.empty() || first[0].colour == second[0].colour);
}

bool canShareRecord(const AM_SvgShape& first, const AM_SvgShape& second) {
    return first.name == second.name && first.strokeWidth == second.strokeWidth &&
           first.opacity == second.opacity && first.isEvenOdd == second.isEvenOdd &&
           isSamePaint(first.fill, second.fill) && isSamePaint(first.stroke, second.stroke);
}

std::vector<AM_SvgShape> buildShapeRecords(std::vector<AM_SvgShape> shapes) {
    std::vector<AM_SvgShape> records;
    for (AM_SvgShape& shape : shapes) {
        if (shape.name.empty()) {
            shape.name = AM_STD::toText("SVG Shape %d", records.size());
        }
        if (!records.empty() && canShareRecord(records.back(), shape)) {
            std::ranges::move(shape.paths, std::back_inserter(records.back().paths));
        } else {
            records.push_back(std::move(shape));
        }
    }
    return records;
}

bool isMorphRecord(const AM_SvgShape& record) {
    return record.paths.size() > 1 && record.name.find("morph") != std::string::npos;
}

std::size_t countCommonPoints(const AM_SvgShape& record) {
    std::size_t count = record.paths.front().points.size();
    for (const AM_SvgPath& path : record.paths) {
        count = std::min(count, path.points.size());
    }
    return count;
}

void checkMorphRecord(const AM_SvgShape& record) {
    const std::size_t common = countCommonPoints(record);
    if (std::ranges::any_of(record.paths,
                            [&](auto& path) { return path.points.size() != common; })) {
        AM_STD::trace(
            "WARNING: %s has morph layer with paths of different size - some poinst will be "
            "discarted",
            record.name);
    }
}

AM_SvgPath morphPaths(const AM_SvgShape& record, float value) {
    const std::size_t last = record.paths.size() - 1;
    const float position = static_cast<float>(last) * (value > 0.0f ? std::min(value, 1.0f) : 0.0f);
    const auto index = static_cast<std::size_t>(position);
    const AM_SvgPath& from = record.paths[index];
    const AM_SvgPath& to = record.paths[std::min(index + 1, last)];

    AM_SvgPath morphed{AM_Path(countCommonPoints(record)), from.isClosed && to.isClosed};
    for (std::size_t i = 0; i < morphed.points.size(); ++i) {
        morphed.points[i] = from.points[i].towards(to.points[i], position - std::floor(position));
    }
    return morphed;
}

// Answers whether all of the paths are closed.
bool appendPlacedPaths(AM_SplineArray& segments, std::span<const AM_SvgPath> paths, vec2 scale,
                       vec2 offset) {
    const auto place = [&](vec2 point) {
        return vec2{point.x * scale.x, point.y * scale.y} + offset;
    };
    for (const AM_SvgPath& path : paths) {
        const AM_Path& points = path.points;
        for (std::size_t i = 0; i + 3 < points.size(); i += 3) {
            const UnoSpline::Segment segment{points[i], points[i + 1], points[i + 2],
                                             points[i + 3]};
            segments.push_back(segment.mapped(place));
        }
        segments.push_back(splineSeparator);
    }
    return std::ranges::all_of(paths, &AM_SvgPath::isClosed);
}

}  // namespace

AM_View_SVG::AM_View_SVG(iView_Owner* owner, const std::filesystem::path& file, int themeIndex)
    : AM_Shape(owner, themeIndex) {
    setName(file.filename().native());
    loadText(AM_FileView::FileMap::open(file).text());
}

AM_View_SVG::AM_View_SVG(std::string_view text) : AM_Shape(nullptr, 0) {
    setName("tmp");
    loadText(text);
}

void AM_View_SVG::loadText(std::string_view text) {
    document_ = parseSvgText(text);
    document_.shapes = buildShapeRecords(std::move(document_.shapes));
    for (const AM_SvgShape& record : document_.shapes) {
        if (isMorphRecord(record)) {
            checkMorphRecord(record);
        }
    }
    if (document_.width > 0.0f && document_.height > 0.0f) {
        setWidth(document_.width);
        setHeight(document_.height);
    }
}

AM_Properties AM_View_SVG::getOwnParameters() {
    return {
        {"borderX", border_.x, 0, 1, 0, 0.01f},    {"borderY", border_.y, 0, 1, 0, 0.01f},
        {"shiftX", shift_.x, 0, 1, 0, 0.01f},      {"shiftY", shift_.y, 0, 1, 0, 0.01f},
        {"flexRatio", flexRatio_, 0, 1, 0, 0.01f},
    };
}

bool AM_View_SVG::rebuild() {
    announceChange();
    return true;
}

int AM_View_SVG::getNumColours() const {
    return static_cast<int>(std::min<std::size_t>(2 * document_.shapes.size(), maximumColours));
}

const AM_SvgShape* AM_View_SVG::findRecordOfSlot(int index) const {
    return index >= 0 && index < getNumColours() ? &document_.shapes[index / 2] : nullptr;
}

bool AM_View_SVG::isColourMarked(int index) const {
    const AM_SvgShape* record = findRecordOfSlot(index);
    return record && !(index % 2 == 0 ? record->stroke : record->fill).empty();
}

std::string AM_View_SVG::colourName(int index) const {
    constexpr std::size_t longestShownName = 22;
    const AM_SvgShape* record = findRecordOfSlot(index);
    if (!record) {
        return {};
    }
    return AM_STD::toText(isColourMarked(index) ? "%s %s*" : "%s %s",
                          AM_STD::cutAtCharacter(record->name, longestShownName),
                          index % 2 == 0 ? "stroke" : "fill");
}

AM_View_SVG::Placement AM_View_SVG::place(const AM_Rect& rect) const {
    const vec2 stretch{rect.width / ((border_.x + 1.0f) * document_.width),
                       rect.height / ((border_.y + 1.0f) * document_.height)};
    const float smaller = std::min(stretch.x, stretch.y);
    const vec2 scale = flexRatio_ == 0.0f ? vec2{smaller, smaller} : stretch;
    const vec2 size{document_.width, document_.height};

    const auto offsetAlong = [&](float vec2::*axis) {
        const float margin = stretch.*axis * border_.*axis;
        const float room = 2.0f * margin + rect.size().*axis - scale.*axis * size.*axis;
        return rect.position().*axis - margin + stretch.*axis * shift_.*axis +
               std::max(room, 0.0f) * 0.5f;
    };
    return {scale, {offsetAlong(&vec2::x), offsetAlong(&vec2::y)}, smaller};
}

bool AM_View_SVG::usePaint(AM_Context& context, int slot, const AM_SvgPaint& own,
                           float opacity) const {
    if (useColourAt(context, slot, 0.0f, {.opacity = opacity})) {
        return true;
    }
    if (own.empty()) {
        return false;
    }
    AM_SvgPaint stops = own;
    for (AM_GradientStop& stop : stops) {
        const AM_RGBA colour =
            hasAdjustments() ? stop.colour.adjusted(getAdjustments()) : stop.colour;
        stop.colour = colour.faded(opacity);
    }
    context.setGradient(stops);
    return true;
}

void AM_View_SVG::paint(AM_Context& context, const AM_Rect& rect, const AM_PaintOptions& options) {
    std::span<const AM_SvgShape> records = document_.shapes;
    if (onlyRecord_ >= std::ssize(records) ||
        !(document_.width > 0.0f && document_.height > 0.0f)) {
        return;
    }
    if (onlyRecord_ >= 0) {
        records = records.subspan(static_cast<std::size_t>(onlyRecord_), 1);
    }

    const auto [scale, offset, strokeScale] = place(rect);
    AM_SplineArray segments;
    int strokeSlot = 0;
    for (const AM_SvgShape& record : records) {
        segments.clear();
        const bool isClosed =
            isMorphRecord(record)
                ? appendPlacedPaths(segments, std::array{morphPaths(record, options.value)}, scale,
                                    offset)
                : appendPlacedPaths(segments, record.paths, scale, offset);
        if (usePaint(context, strokeSlot + 1, record.fill, options.opacity)) {
            context.fillSplineArray(segments);
        }
        if (usePaint(context, strokeSlot, record.stroke, options.opacity)) {
            context.strokeSplineArray(segments, strokeScale * record.strokeWidth, isClosed);
        }
        strokeSlot += 2;
    }
}

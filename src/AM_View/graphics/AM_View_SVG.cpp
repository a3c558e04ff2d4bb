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
    // The first half makes an empty and a filled paint differ, so the second half reads stop 0
    // only when both have one.
    return first.empty() == second.empty() &&
           (first.empty() || first[0].colour == second[0].colour);
}

// A joined record keeps the look of its first shape, so a shape that differs in one of these
// points must start a record of its own.
bool canShareRecord(const AM_SvgShape& first, const AM_SvgShape& second) {
    return first.name == second.name && first.strokeWidth == second.strokeWidth &&
           first.opacity == second.opacity && first.isEvenOdd == second.isEvenOdd &&
           isSamePaint(first.fill, second.fill) && isSamePaint(first.stroke, second.stroke);
}

// Compares only with the latest record, which keeps the drawing order: shapes A, A, B, A give
// three records, not two.
std::vector<AM_SvgShape> buildShapeRecords(std::vector<AM_SvgShape> shapes) {
    std::vector<AM_SvgShape> records;
    for (AM_SvgShape& shape : shapes) {
        if (shape.name.empty()) {
            // The number is the count of records so far, so two unnamed neighbours become "SVG
            // Shape 0" and "SVG Shape 1" and stay apart even if they look the same.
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

// The paths may come from several shapes, so this holds only after buildShapeRecords() has joined
// them. The search for "morph" minds upper and lower case.
bool isMorphRecord(const AM_SvgShape& record) {
    return record.paths.size() > 1 && record.name.find("morph") != std::string::npos;
}

std::size_t countCommonPoints(const AM_SvgShape& record) {
    // Needs at least one path; isMorphRecord() has made sure of two.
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

// `pointAt` gives the points of cubic segments that follow each other.
template <typename PointAt>
void appendCubics(AM_SplineArray& segments, std::size_t numPoints, PointAt pointAt) {
    // Neighbouring segments share an end point, hence steps of three: 7 points give segments 0 to
    // 3 and 3 to 6. Points left over at the end are dropped, and fewer than four give no segment.
    for (std::size_t i = 0; i + 3 < numPoints; i += 3) {
        segments.push_back({pointAt(i), pointAt(i + 1), pointAt(i + 2), pointAt(i + 3)});
    }
    segments.push_back(splineSeparator);
}

// Both answer whether all that they have appended is closed.
bool appendMorphedPath(AM_SplineArray& segments, const AM_SvgShape& record, float value) {
    // The value must lie in 0 to 1. With three paths, 0.75 gives position 1.5, halfway between
    // paths 1 and 2. At 1 the index is already the last path, so the next one is held at the last
    // as well.
    const std::size_t last = record.paths.size() - 1;
    const float position = static_cast<float>(last) * value;
    const auto index = static_cast<std::size_t>(position);
    const AM_SvgPath& from = record.paths[index];
    const AM_SvgPath& to = record.paths[std::min(index + 1, last)];
    appendCubics(segments, countCommonPoints(record), [&](std::size_t i) {
        return from.points[i].towards(to.points[i], position - std::floor(position));
    });
    return from.isClosed && to.isClosed;
}

bool appendPaths(AM_SplineArray& segments, const AM_SvgShape& record) {
    for (const AM_SvgPath& path : record.paths) {
        appendCubics(segments, path.points.size(), [&](std::size_t i) { return path.points[i]; });
    }
    // The record has a single flag for all its paths, so one open path makes the whole stroke
    // count as open.
    return std::ranges::all_of(record.paths, &AM_SvgPath::isClosed);
}

void finishRecord(AM_Context& context, const AM_SvgShape& record, const AM_PolygonCache::Key& key,
                  AM_Path& polygon) {
    AM_SplineArray& segments = context.getSegmentBuffer();
    const bool isClosed = isMorphRecord(record) ? appendMorphedPath(segments, record, key.value)
                                                : appendPaths(segments, record);
    // Separators are marks and not geometry, so they stay unmapped. The points are scaled first
    // and then shifted, within a rectangle that starts at 0, 0; paint() adds its position.
    for (UnoSpline::Segment& segment : segments) {
        if (!segment.isSeparator()) {
            segment = segment.mapped([&](vec2 point) {
                return vec2{point.x * key.scale.x, point.y * key.scale.y} + key.offset;
            });
        }
    }
    if (key.isStroke) {
        // A stroke has one width, so it takes the single strokeScale even where the axes stretch
        // differently.
        context.finishStroke(segments, key.strokeScale * record.strokeWidth, isClosed, polygon);
    } else {
        context.finishFill(segments, polygon);
    }
}

}  // namespace

AM_View_SVG::AM_View_SVG(iView_Owner* owner, const std::filesystem::path& file, int themeIndex)
    : AM_Shape(owner, themeIndex) {
    nameAfterFile(file.filename().native());
    loadText(AM_FileView::FileMap::open(file).text());
}

AM_View_SVG::AM_View_SVG(std::string_view text) : AM_Shape(nullptr, 0) {
    setName("tmp");
    loadText(text);
}

void AM_View_SVG::loadText(std::string_view text) {
    document_ = parseSvgText(text);
    document_.shapes = buildShapeRecords(std::move(document_.shapes));
    // Must follow the joining, since paint() uses one index for records and caches. Fresh caches
    // also drop the polygons of the former text.
    polygons_.assign(document_.shapes.size(), {});
    for (const AM_SvgShape& record : document_.shapes) {
        if (isMorphRecord(record)) {
            checkMorphRecord(record);
        }
    }
    takeDocumentSize();
}

void AM_View_SVG::takeDocumentSize() {
    // A document without a usable size leaves the graphic's width and height as they were.
    if (document_.width > 0.0f && document_.height > 0.0f) {
        setWidth(document_.width);
        setHeight(document_.height);
    }
}

void AM_View_SVG::restore() {
    takeDocumentSize();
    AM_Shape::restore();
}

AM_Properties AM_View_SVG::getOwnParameters() {
    return {
        {"borderX", border_.x, 0, 1, 0, 0.01f},    {"borderY", border_.y, 0, 1, 0, 0.01f},
        {"shiftX", shift_.x, 0, 1, 0, 0.01f},      {"shiftY", shift_.y, 0, 1, 0, 0.01f},
        {"flexRatio", flexRatio_, 0, 1, 0, 0.01f},
    };
}

bool AM_View_SVG::rebuild() {
    // No geometry is made here, because place() reads the parameters anew at each paint.
    announceChange();
    return true;
}

int AM_View_SVG::getNumColours() const {
    return static_cast<int>(std::min<std::size_t>(2 * document_.shapes.size(), maximumColours));
}

const AM_SvgShape* AM_View_SVG::findRecordOfSlot(int index) const {
    // Halving the index brings both slots of a pair to their record: 4 and 5 lead to record 2.
    return index >= 0 && index < getNumColours() ? &document_.shapes[index / 2] : nullptr;
}

bool AM_View_SVG::isColourMarked(int index) const {
    const AM_SvgShape* record = findRecordOfSlot(index);
    // A slot is marked if the document itself brings a paint for it; colourName() shows that as a
    // star.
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

// Divides by the document's size, so that must be above 0. A document of 100 by 50 in a square of
// 200, without border or shift, gets stretch 2 and 4. With flexRatio_ 0 both scales are 2, and the
// 100 left over in height are halved into an offset of 50, which centres the drawing. A border of
// 1 halves the stretch.
AM_PolygonCache::Key AM_View_SVG::place(vec2 size) const {
    const vec2 ownSize{document_.width, document_.height};
    const vec2 stretch{size.x / ((border_.x + 1.0f) * ownSize.x),
                       size.y / ((border_.y + 1.0f) * ownSize.y)};
    const float smaller = std::min(stretch.x, stretch.y);
    const vec2 scale = flexRatio_ == 0.0f ? vec2{smaller, smaller} : stretch;

    const auto offsetAlong = [&](float vec2::*axis) {
        const float margin = stretch.*axis * border_.*axis;
        const float room = 2.0f * margin + size.*axis - scale.*axis * ownSize.*axis;
        return stretch.*axis * shift_.*axis - margin + std::max(room, 0.0f) * 0.5f;
    };
    return {.scale = scale,
            .offset = {offsetAlong(&vec2::x), offsetAlong(&vec2::y)},
            .strokeScale = smaller};
}

bool AM_View_SVG::usePaint(AM_Context& context, int slot, const AM_SvgPaint& own, float opacity) {
    // A colour from the slot goes before the document's own paint. If there is neither, the answer
    // is false and the caller leaves that part out.
    if (useColourAt(context, slot, 0.0f, {.opacity = opacity})) {
        return true;
    }
    if (own.empty()) {
        return false;
    }
    // Works on a copy, since changing the document's stops would adjust and fade them again at
    // each paint.
    adjustedPaint_ = own;
    for (AM_GradientStop& stop : adjustedPaint_) {
        const AM_RGBA colour =
            hasAdjustments() ? stop.colour.adjusted(getAdjustments()) : stop.colour;
        stop.colour = colour.faded(opacity);
    }
    context.setGradient(adjustedPaint_);
    return true;
}

void AM_View_SVG::paint(AM_Context& context, const AM_Rect& rect, const AM_PaintOptions& options) {
    // Guards the divisions in place(); written as a negation, it also turns away sizes that are
    // not a number.
    if (!(document_.width > 0.0f && document_.height > 0.0f)) {
        return;
    }
    AM_PolygonCache::Key key = place(rect.size());
    key.pixelsPerUnit = context.getScale();
    key.tolerance = context.getTolerance();
    // Keeps the path index of a morph in range; a value that is not a number becomes 0.
    const float value = options.value > 0.0f ? std::min(options.value, 1.0f) : 0.0f;

    int strokeSlot = 0;
    for (int index = 0; index < std::ssize(document_.shapes); ++index) {
        // Skipping also passes over the step of strokeSlot, so a record drawn alone finds its
        // colours in slots 0 and 1.
        if (onlyRecord_ >= 0 && index != onlyRecord_) {
            continue;
        }
        const AM_SvgShape& record = document_.shapes[index];
        // Other records get a fixed 0, so their key stays the same while the control moves.
        key.value = isMorphRecord(record) ? value : 0.0f;
        const auto paintPart = [&](bool isStroke) {
            key.isStroke = isStroke;
            const auto finish = [&](AM_Path& made) { finishRecord(context, record, key, made); };
            context.fillFinished(polygons_[index].get(key, finish), rect.position());
        };
        // The fill comes first so that the stroke lies on top of it.
        if (usePaint(context, strokeSlot + 1, record.fill, options.opacity)) {
            paintPart(false);
        }
        if (usePaint(context, strokeSlot, record.stroke, options.opacity)) {
            paintPart(true);
        }
        strokeSlot += 2;
    }
}

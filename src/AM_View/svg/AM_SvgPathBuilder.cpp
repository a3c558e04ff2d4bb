// Path commands and basic shapes as cubic segments.
#include "AM_View/svg/AM_SvgPathBuilder.h"

#include "AM_Files/AM_String.h"
#include "AM_View/geometry/AM_SplineArray.h"
#include "AM_View/svg/AM_SvgValues.h"

#include <array>

namespace {

// -1 for a letter that is no command, and for the arc, whose flags are no numbers.
int countCommandNumbers(char upperCase) {
    // What one run of each command takes. Six is the most, and the array in addCommand() has just
    // that room. Z is missing because addPathData() deals with it first.
    constexpr std::pair<char, int> counts[] = {{'M', 2}, {'L', 2}, {'H', 1}, {'V', 1},
                                               {'C', 6}, {'S', 4}, {'Q', 4}, {'T', 2}};
    for (const auto& [command, count] : counts) {
        if (command == upperCase) {
            return count;
        }
    }
    return -1;
}

}  // namespace

// Each turn takes a letter if there is one and otherwise repeats the last command, so "L 1 2 3 4"
// draws two lines. Running out of numbers ends the loop, which makes the regular end of the data
// and a damaged command the same case; what was drawn before stays.
void AM_SvgPathBuilder::addPathData(std::string_view data) {
    AM_SvgScanner scanner(data);
    char command = '\0';
    for (;;) {
        command = scanner.takeLetter().value_or(command);
        if (command == 'Z' || command == 'z') {
            close();
            // A number right after Z must not repeat it: closing consumes nothing, so the loop
            // would never end. No command has this letter, so addCommand() fails instead.
            command = '\0';
        } else if (!addCommand(command, scanner)) {
            return;
        } else if (command == 'M' || command == 'm') {
            // Further pairs after a move are lines: "M 0 0 10 0" draws like "M 0 0 L 10 0". A
            // relative move goes on with relative lines.
            command = command == 'M' ? 'L' : 'l';
        }
    }
}

bool AM_SvgPathBuilder::addCommand(char command, AM_SvgScanner& scanner) {
    const char upperCase = AM_STD::toUpper(command);
    const vec2 base = command == upperCase ? vec2{} : position_;
    if (upperCase == 'A') {
        return addArcCommand(scanner, base);
    }
    const int count = countCommandNumbers(upperCase);
    std::array<float, 6> numbers{};
    // The count is tested first, since -1 cast to a size would reach far beyond the array.
    if (count < 0 ||
        !scanner.takeNumbers(std::span(numbers).first(static_cast<std::size_t>(count)))) {
        return false;
    }

    const auto point = [&](std::size_t i) {
        return base + vec2{numbers[2 * i], numbers[2 * i + 1]};
    };
    switch (upperCase) {
        case 'M':
            moveTo(point(0));
            break;
        case 'L':
            lineTo(point(0));
            break;
        case 'H':
            // Only x is given, so y comes from the position even when the command is absolute and
            // the base is zero.
            lineTo({base.x + numbers[0], position_.y});
            break;
        case 'V':
            lineTo({position_.x, base.y + numbers[0]});
            break;
        case 'C':
        case 'S': {
            // S leaves out the first control point and mirrors the last one at the position: with
            // the position at (10, 0) and the control at (8, 4), it becomes (12, -4).
            const std::size_t second = upperCase == 'C' ? 1 : 0;
            cubicTo(second ? point(0) : position_ * 2.0f - cubicControl_, point(second),
                    point(second + 1));
            // Has to follow cubicTo(), which sets both remembered controls to the end point.
            cubicControl_ = point(second);
            break;
        }
        case 'Q':
            quadraticTo(point(0), point(1));
            break;
        default:
            // Only T gets here. quadraticTo() remembers the mirrored control, so a row of T
            // commands keeps mirroring its own result.
            quadraticTo(position_ * 2.0f - quadraticControl_, point(0));
    }
    return true;
}

bool AM_SvgPathBuilder::addArcCommand(AM_SvgScanner& scanner, vec2 base) {
    std::array<float, 3> ellipse{};
    std::array<float, 2> end{};
    if (!scanner.takeNumbers(ellipse)) {
        return false;
    }
    // A flag is a single character and may touch what follows: "0110 10" holds the flags 0 and 1
    // and the point (10, 10).
    const std::optional<bool> isLarge = scanner.takeFlag();
    const std::optional<bool> isClockwise = scanner.takeFlag();
    if (!isLarge || !isClockwise || !scanner.takeNumbers(end)) {
        return false;
    }
    arcTo({std::abs(ellipse[0]), std::abs(ellipse[1])}, ellipse[2], *isLarge, *isClockwise,
          base + vec2{end[0], end[1]});
    return true;
}

// Points are taken in pairs, so a last coordinate without a partner is dropped. A single point
// gives a path without segments, which takePaths() removes.
void AM_SvgPathBuilder::addPolyline(std::string_view points, bool isClosed) {
    AM_SvgScanner scanner(points);
    std::array<float, 2> point{};
    if (!scanner.takeNumbers(point)) {
        return;
    }
    moveTo({point[0], point[1]});
    while (scanner.takeNumbers(point)) {
        lineTo({point[0], point[1]});
    }
    if (isClosed) {
        close();
    }
}

void AM_SvgPathBuilder::addLine(vec2 from, vec2 to) {
    moveTo(from);
    lineTo(to);
}

void AM_SvgPathBuilder::addRect(const AM_Rect& rect, vec2 radii) {
    if (rect.isEmpty()) {
        return;
    }
    // Corners can't take more than half a side: a radius of 8 on a width of 10 becomes 5.
    radii = {std::min(radii.x, rect.width * 0.5f), std::min(radii.y, rect.height * 0.5f)};
    // One missing radius makes all corners square. Each corner then ends where its side ends, and
    // arcTo() adds nothing.
    if (radii.x <= 0.0f || radii.y <= 0.0f) {
        radii = {};
    }
    const AM_Rect inner = rect.inset(radii.x, radii.y);
    // Where each side ends, and where the corner behind it does.
    const std::pair<vec2, vec2> sides[] = {
        {{inner.right(), rect.y}, {rect.right(), inner.y}},
        {{rect.right(), inner.bottom()}, {inner.right(), rect.bottom()}},
        {{inner.x, rect.bottom()}, {rect.x, inner.bottom()}},
        {{rect.x, inner.y}, {inner.x, rect.y}},
    };
    moveTo({inner.x, rect.y});
    for (const auto& [sideEnd, cornerEnd] : sides) {
        lineTo(sideEnd);
        arcTo(radii, 0.0f, false, true, cornerEnd);
    }
    close();
}

void AM_SvgPathBuilder::addEllipse(vec2 centre, vec2 radii) {
    if (radii.x <= 0.0f || radii.y <= 0.0f) {
        return;
    }
    moveTo(centre + vec2{radii.x, 0.0f});
    // Four quarters, because an arc that ends at its own start draws nothing. The last arm repeats
    // the first point exactly, so close() needs no extra line.
    for (const vec2 arm :
         {vec2{0.0f, radii.y}, vec2{-radii.x, 0.0f}, vec2{0.0f, -radii.y}, vec2{radii.x, 0.0f}}) {
        arcTo(radii, 0.0f, false, true, centre + arm);
    }
    close();
}

std::vector<AM_SvgPath> AM_SvgPathBuilder::takePaths() {
    std::erase_if(paths_, [](const AM_SvgPath& path) { return path.countSegments() == 0; });
    // Leaves the builder without paths, but the position stays.
    return std::move(paths_);
}

void AM_SvgPathBuilder::moveTo(vec2 point) {
    paths_.push_back({{point}});
    position_ = cubicControl_ = quadraticControl_ = point;
}

void AM_SvgPathBuilder::lineTo(vec2 point) {
    // Even lines are stored as cubics, so that every path is a start point followed by three
    // points per segment.
    const auto line = UnoSpline::Segment::straight(position_, point);
    cubicTo(line.control1, line.control2, point);
}

void AM_SvgPathBuilder::cubicTo(vec2 control1, vec2 control2, vec2 end) {
    // Drawing without a move, at the beginning or after a close, opens a new path at the position.
    // After a close that is the start of the closed path.
    if (paths_.empty() || paths_.back().isClosed) {
        moveTo(position_);
    }
    AM_Path& points = paths_.back().points;
    points.insert(points.end(), {control1, control2, end});
    position_ = cubicControl_ = quadraticControl_ = end;
}

void AM_SvgPathBuilder::quadraticTo(vec2 control, vec2 end) {
    constexpr float share = 2.0f / 3.0f;
    // The same curve as a cubic: from (0, 0) by (3, 6) to (6, 0), the controls are (2, 4) and (4,
    // 4).
    cubicTo(position_.towards(control, share), end.towards(control, share), end);
    quadraticControl_ = control;
}

// Worked out where the ellipse is the unit circle, with the chord's middle as the origin.
void AM_SvgPathBuilder::arcTo(vec2 radii, float degrees, bool isLarge, bool isClockwise, vec2 end) {
    if (end == position_) {
        return;
    }
    const vec2 axis = unitVector(degrees);
    const vec2 half = (end - position_) * 0.5f;
    // Turning by the axis and dividing by the radii takes half the chord to the unit circle.
    vec2 halfChord{axis.dot(half) / radii.x, axis.cross(half) / radii.y};
    const float reach = halfChord.length();
    // A zero radius gives infinity or NaN here; the negated test catches both, and the arc becomes
    // a line.
    if (!(reach > 0.0f && std::isfinite(reach))) {
        return lineTo(end);
    }
    // The ellipse is too small to span the chord and grows until it just does: radii of 5 for a
    // chord of 20 give a reach of 2 and become 10.
    if (reach > 1.0f) {
        radii *= reach;
        halfChord = halfChord / reach;
    }

    const float sine = std::min(reach, 1.0f);
    const float side = isLarge == isClockwise ? -1.0f : 1.0f;
    // The centre lies beside the chord's middle, at the cosine of half the sweep. The two flags
    // choose the side.
    const vec2 centre = normalOf(halfChord.normalized()) * (side * std::sqrt(1.0f - sine * sine));
    // A reach of 0.7071 gives 90 degrees, and the large arc is the remaining 270.
    const float shortSweep = 2.0f * std::asin(sine) / degreesToRadians(1.0f);
    const float sweep = (isLarge ? 360.0f - shortSweep : shortSweep) * (isClockwise ? 1.0f : -1.0f);

    // A quarter that is a rounding error too long must not become two segments: morphs count them.
    constexpr float longestPart = 90.01f;
    // 90 degrees make one part, 180 two and 270 three. At least one part is kept, so that the end
    // is always reached.
    const float parts = std::max(std::ceil(std::abs(sweep) / longestPart), 1.0f);
    // Leads back from the unit circle. It is built before the loop because cubicTo() moves the
    // position.
    const AM_SvgTransform place{axis * radii.x, normalOf(axis) * radii.y, position_ + half};
    vec2 start = -halfChord;
    for (float part = 1.0f; part <= parts; ++part) {
        const UnoSpline::Segment arc = makeShortArc(centre, start, sweep / parts);
        // The last part takes the given end itself, free of rounding, since close() compares
        // points exactly.
        cubicTo(place(arc.control1), place(arc.control2), part == parts ? end : place(arc.end));
        start = arc.end;
    }
}

void AM_SvgPathBuilder::close() {
    if (paths_.empty()) {
        return;
    }
    if (const vec2 start = paths_.back().points.front(); start != position_) {
        lineTo(start);
    }
    paths_.back().isClosed = true;
    // The path may have come back to its start by a curve, whose control must not be mirrored by
    // what follows.
    cubicControl_ = quadraticControl_ = position_;
}

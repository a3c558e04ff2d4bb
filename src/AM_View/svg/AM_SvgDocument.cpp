// Walks the elements of an SVG text, handing styles and transforms down to the shapes.
#include "AM_View/svg/AM_SvgDocument.h"

#include "AM_Files/AM_String.h"
#include "AM_STD/AM_Characters.h"
#include "AM_STD/AM_Trace.h"
#include "AM_View/svg/AM_SvgPathBuilder.h"
#include "AM_View/svg/AM_SvgValues.h"

#include <array>
#include <map>
#include <pugixml.hpp>

namespace {

constexpr int deepestSvgGroup = 64;
// The limit also ends a chain of gradients that refer to each other in a circle.
constexpr int longestGradientChain = 8;
constexpr std::size_t mostGradientStops = 256;
constexpr std::string_view svgContainers[] = {"svg", "g", "a", "switch"};

std::string_view attributeOf(pugi::xml_node element, const char* name) {
    return element.attribute(name).value();
}

// A declaration in the "style" attribute overrides the attribute of the same name.
std::string_view propertyOf(pugi::xml_node element, const char* name) {
    // The last matching declaration wins, because each one overwrites the value. With fill="red"
    // and style="fill: blue" the result is "blue". "inherit" comes back empty, which
    // SvgStyle::within takes as not given, so the outer value stays.
    std::string_view value = attributeOf(element, name);
    for (std::string_view rest = attributeOf(element, "style"); !rest.empty();) {
        const std::string_view declaration = AM_STD::takePart(rest, ";");
        const std::size_t colon = declaration.find(':');
        if (colon != std::string_view::npos && AM_STD::trim(declaration.substr(0, colon)) == name) {
            value = declaration.substr(colon + 1);
        }
    }
    value = AM_STD::trim(value);
    return value == "inherit" ? std::string_view() : value;
}

AM_SvgPaint readStops(pugi::xml_node gradient) {
    AM_SvgPaint stops;
    for (const pugi::xml_node stop : gradient.children("stop")) {
        const std::string_view colour = propertyOf(stop, "stop-color");
        // The offset is read as a share of 1 and limited to the range from 0 to 1. A missing or
        // unreadable one counts as 0, and 1.4 becomes 1.
        const float offset = parseSvgLength(attributeOf(stop, "offset"), 1.0f).value_or(0.0f);
        stops.push_back(
            {colour.empty() ? AM_RGBA{} : parseSvgColour(colour), std::clamp(offset, 0.0f, 1.0f)});
        // Further stops are dropped, which bounds the memory that each shape's copy of the paint
        // takes.
        if (stops.size() == mostGradientStops) {
            break;
        }
    }
    return stops;
}

// Read once, however many shapes have it.
struct SvgGradient {
    explicit SvgGradient(pugi::xml_node element)
        : stops(readStops(element)), reference(attributeOf(element, "xlink:href")) {
        reference = reference.empty() ? attributeOf(element, "href") : reference;
    }

    AM_SvgPaint stops;
    std::string_view reference;  // to the gradient that has the stops, where this one has none
};

// What an element inherits. The texts lie in the parsed document.
struct SvgStyle {
    std::string_view id;
    std::string_view fill = "black";
    std::string_view stroke = "none";
    std::string_view colour = "black";
    std::string_view strokeWidth = "1";
    std::string_view fillRule;
    std::string_view opacity;
    AM_SvgTransform transform;

    // Copies the outer style and replaces the properties that the element gives itself. The outer
    // style is left unchanged, so siblings don't affect each other.
    SvgStyle within(pugi::xml_node element) const {
        constexpr std::pair<const char*, std::string_view SvgStyle::*> properties[] = {
            {"id", &SvgStyle::id},
            {"fill", &SvgStyle::fill},
            {"stroke", &SvgStyle::stroke},
            {"color", &SvgStyle::colour},
            {"stroke-width", &SvgStyle::strokeWidth},
            {"fill-rule", &SvgStyle::fillRule},
            {"opacity", &SvgStyle::opacity},
        };
        SvgStyle inner = *this;
        for (const auto& [name, field] : properties) {
            if (const std::string_view value = propertyOf(element, name); !value.empty()) {
                inner.*field = value;
            }
        }
        // The element's own transform applies to a point first, then the outer one. With scale(2)
        // inside translate(10, 0), an x of 3 becomes 6 and then 16.
        inner.transform = transform * parseSvgTransform(attributeOf(element, "transform"));
        return inner;
    }
};

// Reads one document in a fixed order: it collects the gradients, takes the size and view box,
// walks the elements down to their shapes, then fills in a missing size. The document, the effort
// spent and the gradients are members that aren't reset, so each text needs a new reader. The
// reader's views point into the parsed XML, which has to outlive it.
class SvgReader : private pugi::xml_tree_walker {
public:
    AM_SvgDocument read(pugi::xml_node root) {
        root.traverse(*this);
        SvgStyle style;
        // Sets viewSize_, which percentages in the shapes refer to, so it must come before the
        // elements are read.
        style.transform = readViewport(root);
        readElement(root, style, 0);
        growToShapesIfUnsized();
        return std::move(document_);
    }

private:
    // Gradients may be defined anywhere, also behind their users.
    bool for_each(pugi::xml_node& node) override {
        if (std::string_view(node.name()).ends_with("Gradient")) {
            // Of several gradients with the same id, the first is kept, since try_emplace leaves
            // an existing entry alone.
            gradients_.try_emplace(attributeOf(node, "id"), node);
        }
        return true;
    }

    AM_SvgTransform readViewport(pugi::xml_node root) {
        std::array<float, 4> numbers{};
        AM_SvgScanner(attributeOf(root, "viewBox")).takeNumbers(numbers);
        const AM_Rect box{numbers[0], numbers[1], numbers[2], numbers[3]};
        const auto side = [&](const char* name, float ofBox) {
            // A missing width or height is taken from the view box, and a negative one becomes 0.
            // With viewBox "0 0 100 50" and just width="200", the size is 200 by 50.
            return std::max(parseSvgLength(attributeOf(root, name), ofBox).value_or(ofBox), 0.0f);
        };
        const vec2 size{side("width", box.width), side("height", box.height)};
        document_.width = size.x;
        document_.height = size.y;
        // Without a usable view box, coordinates are taken as pixels and percentages refer to the
        // document's own size.
        if (box.isEmpty()) {
            viewSize_ = size;
            return {};
        }
        viewSize_ = box.size();
        return fitSvgViewBox(box, size, attributeOf(root, "preserveAspectRatio"));
    }

    // Has to run after the shapes are read. Only a side that is 0 is filled in: a document of 0 by
    // 50 whose points reach (80, 120) becomes 80 by 50. Control points count too, so the result
    // can exceed the visible curve.
    void growToShapesIfUnsized() {
        vec2 reach;
        for (const AM_SvgShape& shape : document_.shapes) {
            for (const AM_SvgPath& path : shape.paths) {
                for (const vec2 point : path.points) {
                    reach = {std::max(reach.x, point.x), std::max(reach.y, point.y)};
                }
            }
        }
        document_.width = document_.width > 0.0f ? document_.width : reach.x;
        document_.height = document_.height > 0.0f ? document_.height : reach.y;
    }

    void readElement(pugi::xml_node element, const SvgStyle& outer, int depth) {
        SvgStyle style = outer.within(element);
        // The root's id names the document. Were it inherited, every shape without an id or a
        // named group would bear it.
        if (depth == 0) {
            style.id = {};
        }
        // Any element that isn't a container is treated as a shape, and its children aren't
        // visited. An element such as "defs" has no outline and is dropped by addShape, while
        // gradients inside it were already found by the first walk.
        if (std::ranges::count(svgContainers, std::string_view(element.name())) == 0) {
            return addShape(readOutline(element), style);
        }
        if (depth < deepestSvgGroup) {
            for (const pugi::xml_node child : element.children()) {
                readElement(child, style, depth + 1);
            }
        }
    }

    // The length that percentages of a radius or a stroke width refer to: the diagonal divided by
    // the root of 2. For a view of 300 by 400 it is 500 / 1.414, about 353.6.
    float viewDiagonal() const { return viewSize_.length() / std::numbers::sqrt2_v<float>; }

    std::vector<AM_SvgPath> readOutline(pugi::xml_node element) const {
        const auto length = [&](const char* name, float whole) {
            return parseSvgLength(attributeOf(element, name), whole);
        };
        const auto point = [&](const char* x, const char* y) {
            return vec2{length(x, viewSize_.x).value_or(0.0f),
                        length(y, viewSize_.y).value_or(0.0f)};
        };
        // Either radius stands in for the other.
        const auto radii = [&] {
            // With rx="10" alone, given is (10, 0), and the missing ry then takes given.x, so the
            // radii are (10, 10). With neither, both are 0.
            const vec2 given = point("rx", "ry");
            return vec2{length("rx", viewSize_.x).value_or(given.y),
                        length("ry", viewSize_.y).value_or(given.x)};
        };

        AM_SvgPathBuilder builder;
        const std::string_view name = element.name();
        if (name == "path") {
            builder.addPathData(attributeOf(element, "d"));
        } else if (name == "rect") {
            const vec2 corner = point("x", "y");
            const vec2 size = point("width", "height");
            builder.addRect({corner.x, corner.y, size.x, size.y}, radii());
        } else if (name == "circle") {
            const float radius = length("r", viewDiagonal()).value_or(0.0f);
            builder.addEllipse(point("cx", "cy"), {radius, radius});
        } else if (name == "ellipse") {
            builder.addEllipse(point("cx", "cy"), radii());
        } else if (name == "line") {
            builder.addLine(point("x1", "y1"), point("x2", "y2"));
        } else if (name == "polyline" || name == "polygon") {
            builder.addPolyline(attributeOf(element, "points"), name == "polygon");
        }
        // An element with none of these names leaves the builder empty, so it yields no paths.
        return builder.takePaths();
    }

    void addShape(std::vector<AM_SvgPath> paths, const SvgStyle& style) {
        for (AM_SvgPath& path : paths) {
            // Transforming comes before the check for finite points, because a large scale can
            // overflow coordinates that were finite as read.
            std::ranges::transform(path.points, path.points.begin(), style.transform);
        }
        std::erase_if(paths, [](const AM_SvgPath& path) {
            return !std::ranges::all_of(path.points, &vec2::isFinite);
        });
        // Once the limit has been passed, effort_ stays above it, as the rejected shape's share
        // isn't taken off again. All later shapes are therefore skipped here, and the result is an
        // unbroken first part of the picture.
        if (paths.empty() || effort_ > mostEffort) {
            return;
        }
        const float width = parseSvgLength(style.strokeWidth, viewDiagonal()).value_or(1.0f);
        document_.shapes.push_back(
            {.name = std::string(AM_STD::cutAtCharacter(style.id, longestName)),
             .fill = readPaint(style.fill, style),
             .stroke = readPaint(style.stroke, style),
             .strokeWidth = width * style.transform.getMeanScale(),
             .opacity = parseSvgLength(style.opacity, 1.0f).value_or(1.0f),
             .isEvenOdd = style.fillRule == "evenodd",
             .paths = std::move(paths)});
        effort_ += effortOf(document_.shapes.back());
        if (effort_ > mostEffort) {
            document_.shapes.pop_back();
            AM_STD::trace("An SVG takes too long to paint; only its first %d shapes are shown",
                          document_.shapes.size());
        }
    }

    // How long the shape takes to paint, in lines across the picture: an outline takes time for its
    // length, which also bounds its area, and a stroke at each corner for its width. Colours count
    // since long gradients take time and memory.
    float effortOf(const AM_SvgShape& shape) const {
        // sizeOfUnsized is the measure while the document has no size, since growToShapesIfUnsized
        // runs after all shapes are read. As an example, take a picture of 300 by 400, whose
        // diagonal is 500. A square outline with sides of 100 counts 400 / 500 = 0.8, a stroke of
        // width 5 adds 0.01 for each of its 4 segments, and two plain colours add 0.002, which
        // makes 0.842.
        constexpr float sizeOfUnsized = 300.0f, coloursPerLine = 1000.0f;
        const float size = vec2{document_.width, document_.height}.length();
        const auto inLines = [&](float length) {
            // Each length counts as one line at most. The order of the arguments matters: if the
            // division gives no number, std::min returns its first argument, 1, so the sum can
            // still be compared with the limit.
            return std::min(1.0f, length / (size > 0.0f ? size : sizeOfUnsized));
        };
        const float corner = shape.stroke.empty() ? 0.0f : inLines(shape.strokeWidth);
        float effort = static_cast<float>(shape.fill.size() + shape.stroke.size()) / coloursPerLine;
        for (const AM_SvgPath& path : shape.paths) {
            for (std::size_t i = 1; i < path.points.size(); ++i) {
                // Measures along the control points, which is never shorter than the curve itself.
                effort += inLines((path.points[i] - path.points[i - 1]).length());
            }
            effort += corner * static_cast<float>(path.countSegments());
        }
        return effort;
    }

    AM_SvgPaint readPaint(std::string_view text, const SvgStyle& style) const {
        // An empty paint means that nothing is drawn, and effortOf also reads an empty stroke as
        // no stroke.
        if (text == "none" || text == "transparent") {
            return {};
        }
        if (text.starts_with("url(")) {
            return readGradient(text);
        }
        return {{parseSvgColour(text == "currentColor" ? style.colour : text)}};
    }

    // A gradient without stops takes those of the one that it refers to.
    AM_SvgPaint readGradient(std::string_view reference) const {
        for (int step = 0; step < longestGradientChain; ++step) {
            // Handles both "url(#a)" and a plain "#a". Without a '#', find returns npos, and
            // adding 1 wraps to 0, so nothing is removed. The name then ends at the first bracket,
            // quote or space, or at the end of the text.
            reference.remove_prefix(reference.find('#') + 1);
            const auto entry =
                gradients_.find(reference.substr(0, reference.find_first_of(")'\" ")));
            if (entry == gradients_.end()) {
                break;
            }
            if (!entry->second.stops.empty()) {
                return entry->second.stops;
            }
            reference = entry->second.reference;
        }
        // An unknown gradient, or a chain that reaches no stops in time, gives no paint.
        return {};
    }

    static constexpr std::size_t longestName = 63;
    static constexpr float mostEffort = 3000.0f;  // about a second

    AM_SvgDocument document_;
    float effort_ = 0.0f;
    vec2 viewSize_;
    std::map<std::string_view, SvgGradient> gradients_;
};

}  // namespace

AM_SvgDocument parseSvgText(std::string_view text) {
    // Of a damaged text, the elements before the damage are there all the same.
    pugi::xml_document xml;
    // pugixml parses its own copy of the text. The views taken by the reader point into xml, which
    // lives until the return, while the finished document holds its own names and points. Without
    // an "svg" element the root is an empty node, and the result has no shapes and no size.
    xml.load_buffer(text.data(), text.size());
    return SvgReader().read(xml.child("svg"));
}

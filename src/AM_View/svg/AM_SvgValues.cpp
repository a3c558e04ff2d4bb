// Reading the values of SVG attributes, whatever the host's locale.
#include "AM_View/svg/AM_SvgValues.h"

#include "AM_Files/AM_String.h"
#include "AM_STD/AM_Characters.h"
#include "AM_View/geometry/AM_Path.h"

#include <array>
#include <charconv>

namespace {

// A point is 96 / 72 = 1.333 pixels.
constexpr float pixelsPerInch = 96.0f;
// No font is consulted: an em is always 16 pixels and an ex 8.
constexpr float pixelsPerEm = 16.0f;
constexpr std::pair<std::string_view, float> svgUnits[] = {
    {"pt", pixelsPerInch / 72.0f}, {"pc", pixelsPerInch / 6.0f}, {"mm", pixelsPerInch / 25.4f},
    {"cm", pixelsPerInch / 2.54f}, {"in", pixelsPerInch},        {"em", pixelsPerEm},
    {"ex", pixelsPerEm * 0.5f},
};

constexpr uint32_t svgGrey = 0x808080;
constexpr std::pair<std::string_view, uint32_t> svgColourNames[] = {
    {"aqua", 0x00FFFF},      {"black", 0x000000},     {"blue", 0x0000FF},     {"brown", 0xA52A2A},
    {"cyan", 0x00FFFF},      {"darkgray", 0xA9A9A9},  {"darkgrey", 0xA9A9A9}, {"fuchsia", 0xFF00FF},
    {"gold", 0xFFD700},      {"gray", svgGrey},       {"green", 0x008000},    {"grey", svgGrey},
    {"lightgray", 0xD3D3D3}, {"lightgrey", 0xD3D3D3}, {"lime", 0x00FF00},     {"magenta", 0xFF00FF},
    {"maroon", 0x800000},    {"navy", 0x000080},      {"olive", 0x808000},    {"orange", 0xFFA500},
    {"pink", 0xFFC0CB},      {"purple", 0x800080},    {"red", 0xFF0000},      {"silver", 0xC0C0C0},
    {"teal", 0x008080},      {"white", 0xFFFFFF},     {"yellow", 0xFFFF00},
};

AM_RGBA fromRgb(uint32_t rgb) {
    // The lowest byte is the alpha, here opaque: 0xFFA500 becomes 0xFFA500FF.
    return AM_RGBA::fromPacked(rgb << 8 | 0xFF);
}

// Three or six digits; those of an alpha behind them are dropped.
AM_RGBA parseHexColour(std::string_view digits) {
    uint32_t value = 0;
    // Counts the digits by where the reading stopped, so anything behind them is ignored. Any
    // count but 3, 4, 6 or 8 ends as grey, and so does a number too long for 32 bits.
    const auto count =
        std::from_chars(digits.data(), digits.data() + digits.size(), value, 16).ptr -
        digits.data();
    if (count == 6 || count == 8) {
        return fromRgb(count == 8 ? value >> 8 : value);
    }
    if (count == 3 || count == 4) {
        value >>= count == 4 ? 4 : 0;
        // Spreads the digits to one per byte and doubles each: 0xF80 becomes 0x0F0800, and times
        // 0x11 that is 0xFF8800.
        return fromRgb(((value & 0xF00) << 8 | (value & 0xF0) << 4 | (value & 0xF)) * 0x11);
    }
    return fromRgb(svgGrey);
}

AM_RGBA parseChannelList(std::string_view list) {
    // Each call cuts what it read off the list, so the next one finds the following channel. "50%"
    // gives 0.5 and "51" gives 0.2; a missing channel is 0.
    const auto takeChannel = [&list] {
        AM_SvgScanner scanner(list);
        const float number = scanner.takeNumber().value_or(0.0f);
        const bool isPercent = scanner.rest().starts_with('%');
        list = scanner.rest().substr(isPercent);
        return std::clamp(number / (isPercent ? 100.0f : 255.0f), 0.0f, 1.0f);
    };
    // Braces evaluate from left to right, which the calls rely on to take the channels in order.
    return {takeChannel(), takeChannel(), takeChannel(), 1.0f};
}

std::optional<AM_SvgTransform> makeTransform(std::string_view name, std::string_view arguments) {
    AM_SvgScanner scanner(arguments);
    std::array<std::optional<float>, 6> given;
    // After the first failure the scanner stays where it is and the other reads fail too, so the
    // numbers given are always the first ones, without gaps.
    std::ranges::generate(given, [&] { return scanner.takeNumber(); });
    if (!given[0]) {
        return std::nullopt;
    }
    const float first = *given[0];
    const auto at = [&](std::size_t index) { return given[index].value_or(0.0f); };

    // The last number being there means that all six are.
    if (name == "matrix" && given.back()) {
        return AM_SvgTransform{{first, at(1)}, {at(2), at(3)}, {at(4), at(5)}};
    }
    if (name == "translate") {
        return AM_SvgTransform{.origin = {first, at(1)}};
    }
    if (name == "scale") {
        return AM_SvgTransform{{first, 0.0f}, {0.0f, given[1].value_or(first)}};
    }
    if (name == "rotate") {
        const vec2 unit = unitVector(first);
        const vec2 pivot{at(1), at(2)};
        // The origin is chosen so that the pivot stays in place: with 90 degrees around (10, 0),
        // the pivot turns to (0, 10) and the origin (10, -10) brings it back.
        return AM_SvgTransform{unit, normalOf(unit), pivot - turnedBy(pivot, unit)};
    }
    if (name == "skewX") {
        return AM_SvgTransform{.yAxis = {std::tan(degreesToRadians(first)), 1.0f}};
    }
    if (name == "skewY") {
        return AM_SvgTransform{.xAxis = {1.0f, std::tan(degreesToRadians(first))}};
    }
    return std::nullopt;
}

}  // namespace

void AM_SvgScanner::skipDelimiters() {
    text_ = AM_STD::skipBlanks(text_, " ,\t\r\n");
}

std::optional<float> AM_SvgScanner::takeNumber() {
    skipDelimiters();
    // from_chars() accepts a minus but no plus, so a plus is stepped over here.
    const std::string_view digits = text_.substr(text_.starts_with('+'));
    double number = 0.0;
    const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), number);
    constexpr double largest = 1e15;
    // Written as a negation to refuse NaN too, which from_chars() can read, as it can infinity.
    // Nothing but delimiters has been taken by then.
    if (error != std::errc() || !(std::abs(number) < largest)) {
        return std::nullopt;
    }
    // Measured from the text and not from the digits, so that a plus is removed as well.
    text_.remove_prefix(static_cast<std::size_t>(end - text_.data()));
    return static_cast<float>(number);
}

bool AM_SvgScanner::takeNumbers(std::span<float> numbers) {
    // Stops at the first missing number, which is set to 0; the targets behind it keep their
    // values. The numbers before it are already gone from the text.
    return std::ranges::all_of(numbers, [this](float& target) {
        const std::optional<float> number = takeNumber();
        target = number.value_or(0.0f);
        return number.has_value();
    });
}

std::optional<char> AM_SvgScanner::takeLetter() {
    skipDelimiters();
    const char letter = text_.empty() ? '\0' : text_.front();
    if (AM_STD::toUpper(letter) < 'A' || AM_STD::toUpper(letter) > 'Z') {
        return std::nullopt;
    }
    text_.remove_prefix(1);
    return letter;
}

std::optional<bool> AM_SvgScanner::takeFlag() {
    skipDelimiters();
    const bool isSet = text_.starts_with('1');
    if (!isSet && !text_.starts_with('0')) {
        return std::nullopt;
    }
    // Just one character goes, so "01" is two flags and not a number.
    text_.remove_prefix(1);
    return isSet;
}

// A unit has to follow its number directly and in lower case. "2em" is read as 2 and "em", because
// an "e" without digits is no exponent, and gives 32 pixels.
std::optional<float> parseSvgLength(std::string_view text, float whole) {
    AM_SvgScanner scanner(text);
    const std::optional<float> number = scanner.takeNumber();
    if (number && scanner.rest().starts_with('%')) {
        return *number * whole * 0.01f;
    }
    for (const auto& [unit, pixels] : svgUnits) {
        if (number && scanner.rest().starts_with(unit)) {
            return *number * pixels;
        }
    }
    // Without a unit from the table, as with "px", the number counts as pixels.
    return number;
}

AM_RGBA parseSvgColour(std::string_view text) {
    if (text.starts_with('#')) {
        return parseHexColour(text.substr(1));
    }
    if (text.starts_with("rgb(") || text.starts_with("rgba(")) {
        // Serves both spellings; an alpha in the list is never read.
        return parseChannelList(text.substr(text.find('(') + 1));
    }
    for (const auto& [name, rgb] : svgColourNames) {
        if (AM_STD::equalsIgnoringCase(name, text)) {
            return fromRgb(rgb);
        }
    }
    return fromRgb(svgGrey);
}

// Each turn handles one "name(arguments)" and cuts it off. The last item acts first: "translate(10
// 0) scale(2)" takes (1, 0) to (2, 0) and then to (12, 0).
AM_SvgTransform parseSvgTransform(std::string_view text) {
    AM_SvgTransform transform;
    for (;;) {
        const std::size_t start = text.find_first_not_of(" ,\t\r\n");
        const std::size_t open = text.find('(');
        const std::size_t close = text.find(')', open);
        // Also the regular end: without an opening bracket the search for the closing one starts
        // at npos and finds nothing.
        if (close == std::string_view::npos) {
            return transform;
        }
        const std::optional<AM_SvgTransform> item =
            makeTransform(AM_STD::trim(text.substr(start, open - start)),
                          text.substr(open + 1, close - open - 1));
        if (!item) {
            return transform;
        }
        transform = transform * *item;
        text.remove_prefix(close + 1);
    }
}

// The words are searched anywhere in the text, and an empty one means centred and wholly visible.
// The view box needs a width and a height other than zero, as both are divisors.
AM_SvgTransform fitSvgViewBox(const AM_Rect& viewBox, vec2 size, std::string_view aspectRatio) {
    const auto says = [&](std::string_view word) {
        return aspectRatio.find(word) != std::string_view::npos;
    };
    vec2 scale{size.x / viewBox.width, size.y / viewBox.height};
    if (!says("none")) {
        // A box of 100 x 50 in 200 x 200 could grow by 2 or by 4. Normally it takes 2 and fits;
        // with "slice" it takes 4 and overflows.
        scale.x = scale.y = says("slice") ? std::max(scale.x, scale.y) : std::min(scale.x, scale.y);
    }
    const vec2 share{says("xMin")   ? 0.0f
                     : says("xMax") ? 1.0f
                                    : 0.5f,
                     says("YMin")   ? 0.0f
                     : says("YMax") ? 1.0f
                                    : 0.5f};
    // The room left over is shared out, then the box's own corner is moved to the origin. In the
    // example 100 pixels of height remain, and centring puts 50 above; an overflow makes this
    // negative.
    return {{scale.x, 0.0f},
            {0.0f, scale.y},
            {(size.x - viewBox.width * scale.x) * share.x - viewBox.x * scale.x,
             (size.y - viewBox.height * scale.y) * share.y - viewBox.y * scale.y}};
}

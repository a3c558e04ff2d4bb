// The small languages inside SVG attributes: numbers, lengths, colours and transforms.
#pragma once

#include "AM_View/drawing/AM_RGBA.h"

#include <optional>
#include <string_view>

// Reads an attribute from left to right; blanks and commas part its items.
class AM_SvgScanner {
public:
    explicit AM_SvgScanner(std::string_view text) : text_(text) {}

    // Each takes nothing when the text doesn't go on with such an item.
    std::optional<float> takeNumber();
    std::optional<char> takeLetter();
    std::optional<bool> takeFlag();
    // True when there was a number for each.
    bool takeNumbers(std::span<float> numbers);

    std::string_view rest() const { return text_; }

private:
    void skipDelimiters();

    std::string_view text_;
};

// Where the two unit vectors and the origin go.
struct AM_SvgTransform {
    vec2 xAxis{1.0f, 0.0f};
    vec2 yAxis{0.0f, 1.0f};
    vec2 origin{};

    vec2 turn(vec2 direction) const { return xAxis * direction.x + yAxis * direction.y; }
    vec2 operator()(vec2 point) const { return turn(point) + origin; }
    // The inner transform acts first.
    AM_SvgTransform operator*(const AM_SvgTransform& inner) const {
        return {turn(inner.xAxis), turn(inner.yAxis), (*this)(inner.origin)};
    }
    float getMeanScale() const { return (xAxis.length() + yAxis.length()) * 0.5f; }
};

// In pixels, with percentages of `whole`; nothing without a number.
std::optional<float> parseSvgLength(std::string_view text, float whole);
// Always opaque. A name that isn't known is grey.
AM_RGBA parseSvgColour(std::string_view text);
// Up to the first damaged item of the list.
AM_SvgTransform parseSvgTransform(std::string_view text);
// Fits a view box into a size by the text of "preserveAspectRatio".
AM_SvgTransform fitSvgViewBox(const AM_Rect& viewBox, vec2 size, std::string_view aspectRatio);

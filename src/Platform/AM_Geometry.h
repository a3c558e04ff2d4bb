// Points, rectangles and views of pixels: the values that windows, drawing and controls share.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdint>

// A point or a direction. On the screen y grows downwards.
struct vec2 {
    float x = 0.0f;
    float y = 0.0f;

    bool operator==(const vec2&) const = default;
    constexpr vec2 operator+(vec2 other) const { return {x + other.x, y + other.y}; }
    constexpr vec2 operator-(vec2 other) const { return {x - other.x, y - other.y}; }
    constexpr vec2 operator-() const { return {-x, -y}; }
    constexpr vec2 operator*(float factor) const { return {x * factor, y * factor}; }
    constexpr vec2 operator/(float divisor) const { return {x / divisor, y / divisor}; }
    constexpr vec2& operator+=(vec2 other) { return *this = *this + other; }
    constexpr vec2& operator-=(vec2 other) { return *this = *this - other; }
    constexpr vec2& operator*=(float factor) { return *this = *this * factor; }

    constexpr float dot(vec2 other) const { return x * other.x + y * other.y; }
    constexpr float cross(vec2 other) const { return x * other.y - y * other.x; }
    constexpr float lengthSquared() const { return dot(*this); }
    float length() const { return std::sqrt(lengthSquared()); }
    bool isFinite() const { return std::isfinite(x) && std::isfinite(y); }
    // Of length 1; the zero vector stays as it is.
    vec2 normalized() const { return lengthSquared() > 0.0f ? *this / length() : *this; }
    // The point at `share` (0..1) of the way to `target`.
    constexpr vec2 towards(vec2 target, float share) const {
        return *this + (target - *this) * share;
    }
};
static_assert(sizeof(vec2) == 8);

// A rectangle, in logical units unless its user says pixels.
struct AM_Rect {
    float x = 0.0f;
    float y = 0.0f;
    float width = 0.0f;
    float height = 0.0f;

    static constexpr AM_Rect fromEdges(float left, float top, float right, float bottom) {
        return {left, top, right - left, bottom - top};
    }

    bool operator==(const AM_Rect&) const = default;
    constexpr float right() const { return x + width; }
    constexpr float bottom() const { return y + height; }
    constexpr vec2 position() const { return {x, y}; }
    constexpr vec2 size() const { return {width, height}; }
    constexpr vec2 centre() const { return {x + width * 0.5f, y + height * 0.5f}; }
    constexpr bool isEmpty() const { return !(width > 0.0f && height > 0.0f); }

    // All four edges count as inside.
    constexpr bool contains(vec2 point) const {
        return point.x >= x && point.x <= right() && point.y >= y && point.y <= bottom();
    }
    constexpr bool contains(const AM_Rect& other) const {
        return contains(other.position()) && contains(vec2{other.right(), other.bottom()});
    }
    // Whether the two overlap or touch.
    constexpr bool meets(const AM_Rect& other) const {
        return right() >= other.x && other.right() >= x && bottom() >= other.y &&
               other.bottom() >= y;
    }
    // Whether the two share an area.
    constexpr bool overlaps(const AM_Rect& other) const { return !intersected(other).isEmpty(); }

    // Of rectangles that don't meet, this one's position with no size.
    constexpr AM_Rect intersected(const AM_Rect& other) const {
        if (!meets(other)) {
            return {x, y, 0.0f, 0.0f};
        }
        return fromEdges(std::max(x, other.x), std::max(y, other.y),
                         std::min(right(), other.right()), std::min(bottom(), other.bottom()));
    }
    // The smallest rectangle around both, also where one of them is empty.
    constexpr AM_Rect united(const AM_Rect& other) const {
        return fromEdges(std::min(x, other.x), std::min(y, other.y),
                         std::max(right(), other.right()), std::max(bottom(), other.bottom()));
    }
    constexpr AM_Rect translated(vec2 offset) const {
        return {x + offset.x, y + offset.y, width, height};
    }
    constexpr AM_Rect scaled(float factor) const {
        return {x * factor, y * factor, width * factor, height * factor};
    }
    // Smaller on every side; negative distances make it larger.
    constexpr AM_Rect inset(float horizontal, float vertical) const {
        return {x + horizontal, y + vertical, width - 2.0f * horizontal, height - 2.0f * vertical};
    }
    constexpr AM_Rect inset(float distance) const { return inset(distance, distance); }
};
static_assert(sizeof(AM_Rect) == 16);

// A rectangle of whole pixels.
struct AM_PixelRect {
    int x = 0;
    int y = 0;
    int width = 0;
    int height = 0;

    // Cuts off the fraction; safe for any float, also for infinities and NaN.
    static constexpr int truncate(float coordinate) {
        constexpr float limit = 1 << 28;
        return static_cast<int>(coordinate > -limit ? std::min(coordinate, limit) : -limit);
    }
    static constexpr AM_PixelRect fromEdges(int left, int top, int right, int bottom) {
        return {left, top, std::max(right - left, 0), std::max(bottom - top, 0)};
    }
    // All pixels that a rectangle given in pixels touches.
    static AM_PixelRect enclosing(const AM_Rect& rect) {
        return fromEdges(truncate(std::floor(rect.x)), truncate(std::floor(rect.y)),
                         truncate(std::ceil(rect.right())), truncate(std::ceil(rect.bottom())));
    }

    bool operator==(const AM_PixelRect&) const = default;
    // One past the last column and row.
    constexpr int right() const { return x + width; }
    constexpr int bottom() const { return y + height; }
    constexpr bool isEmpty() const { return width <= 0 || height <= 0; }
    constexpr AM_PixelRect intersected(const AM_PixelRect& other) const {
        return fromEdges(std::max(x, other.x), std::max(y, other.y),
                         std::min(right(), other.right()), std::min(bottom(), other.bottom()));
    }
    constexpr AM_Rect toRect() const {
        return {static_cast<float>(x), static_cast<float>(y), static_cast<float>(width),
                static_cast<float>(height)};
    }
};

// 0xAARRGGBB: in memory blue, green, red, alpha. The colour is premultiplied by alpha unless the
// pixels' owner says otherwise.
using AM_Pixel = uint32_t;

// Somebody else's pixels, top row first.
struct AM_PixelView {
    AM_Pixel* pixels = nullptr;
    int width = 0;
    int height = 0;
    int rowLength = 0;  // pixels from one row to the next

    constexpr bool isEmpty() const { return pixels == nullptr || width <= 0 || height <= 0; }
    constexpr AM_PixelRect bounds() const { return {0, 0, width, height}; }
    constexpr AM_Pixel* row(int y) const { return pixels + std::ptrdiff_t{y} * rowLength; }
    constexpr AM_Pixel& at(int x, int y) const { return row(y)[x]; }
};

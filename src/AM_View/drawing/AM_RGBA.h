// A colour as a plain value, and the arithmetic on it.
#pragma once

#include "Platform/AM_Geometry.h"

#include <span>

struct AM_HSV {
    float hue = 0.0f;         // degrees, 0 to below 360
    float saturation = 0.0f;  // 0..1
    float value = 0.0f;       // 0..1

    // The hue wraps around; saturation and value stay within 0..1.
    AM_HSV shifted(const AM_HSV& change) const;
};

// The six changes that a graphic can make to its colours.
struct AM_Adjustments {
    float exposure = 0.0f;  // thirds of a stop
    float offset = 0.0f;
    float gamma = 0.0f;       // added to the display's
    float hue = 0.0f;         // degrees
    float saturation = 0.0f;  // percent
    float brightness = 0.0f;  // percent

    bool operator==(const AM_Adjustments&) const = default;
    bool changesHsv() const { return hue != 0.0f || saturation != 0.0f || brightness != 0.0f; }
    AM_HSV hsvShift() const { return {hue, saturation * 0.01f, brightness * 0.01f}; }
};

// Channels run from 0 to 1 and are not premultiplied.
struct AM_RGBA {
    float red = 0.0f;
    float green = 0.0f;
    float blue = 0.0f;
    float alpha = 1.0f;

    static constexpr AM_RGBA fromBytes(uint8_t red, uint8_t green, uint8_t blue, uint8_t alpha) {
        return {red / 255.0f, green / 255.0f, blue / 255.0f, alpha / 255.0f};
    }
    // From 0xRRGGBBAA, as scripts spell colours.
    static constexpr AM_RGBA fromPacked(uint32_t rgba) {
        return fromBytes(static_cast<uint8_t>(rgba >> 24), static_cast<uint8_t>(rgba >> 16),
                         static_cast<uint8_t>(rgba >> 8), static_cast<uint8_t>(rgba));
    }
    // From a premultiplied pixel; a transparent one gives transparent black.
    static AM_RGBA fromPixel(AM_Pixel pixel);
    static AM_RGBA fromHsv(const AM_HSV& hsv, float alpha = 1.0f);

    uint32_t toPacked() const;
    AM_Pixel toPixel() const;
    AM_HSV toHsv() const;

    bool operator==(const AM_RGBA&) const = default;
    constexpr AM_RGBA faded(float opacity) const { return {red, green, blue, alpha * opacity}; }
    // All four channels at `share` (0..1) of the way to the other colour.
    constexpr AM_RGBA towards(const AM_RGBA& other, float share) const {
        return {red + (other.red - red) * share, green + (other.green - green) * share,
                blue + (other.blue - blue) * share, alpha + (other.alpha - alpha) * share};
    }
    AM_RGBA adjusted(const AM_Adjustments& adjustments) const;
    // The tint's hue at this colour's brightness, mixed in by the tint's alpha.
    AM_RGBA tinted(const AM_RGBA& tint) const;
};

struct AM_GradientStop {
    AM_RGBA colour;
    float location = 0.0f;
};

// The colour between the two stops around a location. There is at least one stop, in any order.
AM_RGBA interpolateStops(std::span<const AM_GradientStop> stops, float location);

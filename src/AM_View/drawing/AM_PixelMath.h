// Integer arithmetic on pixels, two channels at a time.
#pragma once

#include "Platform/AM_Geometry.h"

#include <span>

namespace AM_PixelMath {

inline constexpr uint32_t opaque = 255;
inline constexpr uint32_t alphaMask = 0xFF000000;
inline constexpr uint32_t evenChannels = 0x00FF00FF;

struct Channels {
    int blue;
    int green;
    int red;
    int alpha;
};

constexpr uint32_t alphaOf(AM_Pixel pixel) {
    return pixel >> 24;
}

inline bool anyTransparent(std::span<const AM_Pixel> pixels) {
    return std::ranges::any_of(pixels, [](AM_Pixel pixel) { return alphaOf(pixel) != opaque; });
}

constexpr Channels unpack(AM_Pixel pixel) {
    return {static_cast<int>(pixel & 0xFF), static_cast<int>(pixel >> 8 & 0xFF),
            static_cast<int>(pixel >> 16 & 0xFF), static_cast<int>(pixel >> 24)};
}

// Takes the low eight bits of each.
constexpr AM_Pixel pack(int blue, int green, int red, int alpha) {
    const auto byte = [](int channel) { return static_cast<uint32_t>(channel) & 0xFF; };
    return byte(blue) | byte(green) << 8 | byte(red) << 16 | byte(alpha) << 24;
}

// Cuts off the fraction and stays within 0..255; NaN gives 0.
constexpr int toByte(float channel) {
    return channel > 0.0f ? static_cast<int>(std::min(channel, 255.0f)) : 0;
}

// Blue, green and red through a function; alpha stays.
template <typename Map>
constexpr AM_Pixel mapColours(AM_Pixel pixel, Map&& map) {
    const Channels channels = unpack(pixel);
    return pack(map(channels.blue), map(channels.green), map(channels.red), channels.alpha);
}

// (channel * factor + rounding) / 256 for all four channels.
constexpr AM_Pixel scaleBy256ths(AM_Pixel pixel, uint32_t factor, uint32_t rounding = 127) {
    const uint32_t both = rounding * 0x00010001;
    return (((pixel & evenChannels) * factor + both) >> 8 & evenChannels) |
           (((pixel >> 8 & evenChannels) * factor + both) & ~evenChannels);
}

// channel * factor / 255 for all four channels, so that 255 changes nothing.
constexpr AM_Pixel scaleBy255ths(AM_Pixel pixel, uint32_t factor) {
    const uint32_t even = (pixel & evenChannels) * factor;
    const uint32_t odd = (pixel >> 8 & evenChannels) * factor;
    return ((even + 0x00010001 + (even >> 8 & evenChannels)) >> 8 & evenChannels) |
           ((odd + 0x00010001 + (odd >> 8 & evenChannels)) & ~evenChannels);
}

constexpr AM_Pixel premultiply(AM_Pixel straight) {
    return scaleBy255ths(straight | alphaMask, alphaOf(straight));
}

constexpr int unpremultiplyChannel(int channel, int alpha) {
    return alpha == 0 ? 0 : std::min((255 * channel + channel / 2) / alpha, 255);
}

// Each channel's sum, stopping at 255.
constexpr AM_Pixel addSaturated(AM_Pixel first, AM_Pixel second) {
    const auto saturate = [](uint32_t sums) {
        return (sums | (sums >> 8 & 0x00010001) * 0xFF) & evenChannels;
    };
    return saturate((first & evenChannels) + (second & evenChannels)) |
           saturate((first >> 8 & evenChannels) + (second >> 8 & evenChannels)) << 8;
}

// A soundly premultiplied source over a destination.
constexpr AM_Pixel over(AM_Pixel destination, AM_Pixel source) {
    return source + scaleBy255ths(destination, opaque - alphaOf(source));
}

// At `share` 256ths of the way from one pixel to the other.
constexpr AM_Pixel mix(AM_Pixel first, AM_Pixel second, uint32_t share) {
    const uint32_t rest = 256 - share;
    return (((first & evenChannels) * rest + (second & evenChannels) * share) >> 8 & evenChannels) |
           (((first >> 8 & evenChannels) * rest + (second >> 8 & evenChannels) * share) &
            ~evenChannels);
}

// The pixel at a position between those that fetch(x, y) gives for whole numbers.
template <typename Fetch>
AM_Pixel sampleBilinear(vec2 position, Fetch&& fetch) {
    const int x = AM_PixelRect::truncate(position.x * 256.0f + 256.5f) - 256;
    const int y = AM_PixelRect::truncate(position.y * 256.0f + 256.5f) - 256;
    const int column = x >> 8;
    const int row = y >> 8;
    const auto across = static_cast<uint32_t>(x & 0xFF);
    return mix(mix(fetch(column, row), fetch(column + 1, row), across),
               mix(fetch(column, row + 1), fetch(column + 1, row + 1), across),
               static_cast<uint32_t>(y & 0xFF));
}

}  // namespace AM_PixelMath

// Colour arithmetic: conversions, adjustments, tints and gradients.
#include "AM_View/drawing/AM_RGBA.h"

#include "AM_View/drawing/AM_PixelMath.h"

namespace {

// Converts colours between float channels, bytes, premultiplied pixels and HSV, and adjusts, tints
// and blends them. Floats become bytes through channelToByte, which also holds them in range.
// adjusted strings several steps together: gain, offset and gamma for each channel, and then, if
// asked for, a trip through toHsv, shifted and fromHsv. The methods return new colours and leave
// their own untouched.
constexpr float fullCircle = 360.0f;
constexpr float hueSector = 60.0f;

// NaN gives 0.
float withinUnit(float value) {
    return value > 0.0f ? std::min(value, 1.0f) : 0.0f;
}

// A channel that came from a byte gives that byte again, although the fraction is cut off.
int channelToByte(float channel, float fullScale = 255.0f) {
    // Lifts a product such as 6.9999995 over the 7 that it stands for; cut off as it is, it would
    // give 6.
    constexpr float roundingError = 0.001f;
    return AM_PixelMath::toByte(withinUnit(channel) * fullScale + roundingError);
}

}  // namespace

AM_HSV AM_HSV::shifted(const AM_HSV& change) const {
    float turned = std::fmod(hue + change.hue, fullCircle);
    // fmod keeps the sign of its first argument: 10 degrees turned by -30 gives -20, and so 340.
    if (turned < 0.0f) {
        turned += fullCircle;
    }
    return {turned, withinUnit(saturation + change.saturation), withinUnit(value + change.value)};
}

AM_RGBA AM_RGBA::fromPixel(AM_Pixel pixel) {
    const auto [blue, green, red, alpha] = AM_PixelMath::unpack(pixel);
    // Undoes the premultiplying: a red of 64 at alpha 128 gives 0.5.
    const float factor = alpha == 0 ? 0.0f : 1.0f / static_cast<float>(alpha);
    return {red * factor, green * factor, blue * factor, alpha / 255.0f};
}

AM_RGBA AM_RGBA::fromHsv(const AM_HSV& hsv, float alpha) {
    // Hues outside the circle, 360 included, count as 0. A hue of 90 gives 1.5: sector 1, halfway
    // from yellow to green.
    const float position = hsv.hue > 0.0f && hsv.hue < fullCircle ? hsv.hue / hueSector : 0.0f;
    const float fraction = position - std::floor(position);
    const float saturation = std::max(hsv.saturation, 0.0f);
    const float top = hsv.value;
    const float bottom = top * (1.0f - saturation);
    const float falling = top * (1.0f - saturation * fraction);
    const float rising = top * (1.0f - saturation * (1.0f - fraction));
    const AM_RGBA sectors[] = {{top, rising, bottom, alpha}, {falling, top, bottom, alpha},
                               {bottom, top, rising, alpha}, {bottom, falling, top, alpha},
                               {rising, bottom, top, alpha}, {top, bottom, falling, alpha}};
    // The limit holds the last sector should the division round up to 6.
    return sectors[std::min(static_cast<std::size_t>(position), std::size(sectors) - 1)];
}

uint32_t AM_RGBA::toPacked() const {
    return AM_PixelMath::pack(channelToByte(alpha), channelToByte(blue), channelToByte(green),
                              channelToByte(red));
}

AM_Pixel AM_RGBA::toPixel() const {
    // The channels are scaled by the alpha byte, not by the exact alpha, so that none can exceed
    // it. Full red at alpha 0.5 gives 127 for both.
    const int alphaByte = channelToByte(alpha);
    const auto fullScale = static_cast<float>(alphaByte);
    return AM_PixelMath::pack(channelToByte(blue, fullScale), channelToByte(green, fullScale),
                              channelToByte(red, fullScale), alphaByte);
}

AM_HSV AM_RGBA::toHsv() const {
    const float top = std::max({red, green, blue});
    const float range = top - std::min({red, green, blue});
    // Greys have no hue, and their range of 0 can't be divided by.
    if (!(range > 0.0f)) {
        return {0.0f, 0.0f, top};
    }
    // Only the sector around red can be negative: red 1, green 0 and blue 0.5 give -0.5, which
    // becomes 330 degrees.
    const float sector = top == red     ? (green - blue) / range
                         : top == green ? (blue - red) / range + 2.0f
                                        : (red - green) / range + 4.0f;
    return {sector * hueSector + (sector < 0.0f ? fullCircle : 0.0f),
            top > 0.0f ? range / top : 0.0f, top};
}

AM_RGBA AM_RGBA::adjusted(const AM_Adjustments& adjustments) const {
    constexpr double smallestGamma = 0.001;
    const double gain = std::exp2(adjustments.exposure / 3.0);
    const double exponent = 1.0 / std::max(smallestGamma, adjustments.gamma + 1.0);
    const auto adjust = [&](float channel) {
        // Clamped before the power, as a negative base would give NaN. An exposure of 3 doubles
        // the channel; a gamma of 1 takes its square root.
        const double lifted = std::clamp(gain * channel + adjustments.offset * 0.01, 0.0, 1.0);
        return withinUnit(static_cast<float>(std::pow(lifted, exponent)));
    };
    const AM_RGBA exposed{adjust(red), adjust(green), adjust(blue), alpha};
    return adjustments.changesHsv()
               ? fromHsv(exposed.toHsv().shifted(adjustments.hsvShift()), alpha)
               : exposed;
}

AM_RGBA AM_RGBA::tinted(const AM_RGBA& tint) const {
    const float tintLength = std::hypot(tint.red, tint.green, tint.blue);
    // Brings the tint to this colour's length: for (0.3, 0.4, 0) and an opaque red tint the gain
    // is 0.5, which gives (0.5, 0, 0).
    const float gain =
        tint.alpha * (tintLength > 0.0f ? std::hypot(red, green, blue) / tintLength : 1.0f);
    const auto mix = [&](float own, float theirs) {
        return std::min(theirs * gain + own * (1.0f - tint.alpha), 1.0f);
    };
    return {mix(red, tint.red), mix(green, tint.green), mix(blue, tint.blue), alpha};
}

AM_RGBA interpolateStops(std::span<const AM_GradientStop> stops, float location) {
    location = std::max(location, 0.0f);
    const AM_GradientStop* lower = nullptr;
    const AM_GradientStop* upper = nullptr;
    for (const AM_GradientStop& stop : stops) {
        if (stop.location <= location && (!lower || stop.location > lower->location)) {
            lower = &stop;
        }
        if (stop.location >= location && (!upper || stop.location <= upper->location)) {
            upper = &stop;
        }
    }
    // At 0.3 between stops at 0.2 and 0.6 the share is 0.25. Right on a stop both pointers have
    // one location, and its colour is taken without dividing by zero; beyond the outer stops one
    // pointer is null and the other's colour holds.
    if (lower && upper && upper->location > lower->location) {
        const float share = (location - lower->location) / (upper->location - lower->location);
        return lower->colour.towards(upper->colour, share);
    }
    return upper ? upper->colour : lower ? lower->colour : stops.front().colour;
}

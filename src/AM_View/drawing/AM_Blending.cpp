// The blend modes, in eight-bit integer arithmetic on premultiplied channels.
#include "AM_View/drawing/AM_Blending.h"

#include "AM_View/drawing/AM_PixelMath.h"

namespace {

// One channel of the destination and of the source, with their alphas.
struct BlendInput {
    int d;
    int s;
    int da;
    int sa;

    // What each of the two shows where the other is transparent.
    int uncovered() const { return d * (255 - sa) + s * (255 - da); }
    int unitedAlpha() const { return da - ((da * sa + 127) >> 8) + sa; }
};

int multiplyChannel(BlendInput in) {
    return ((in.s + 255 - in.sa) * in.d + 127) >> 8;
}

int screenChannel(BlendInput in) {
    return ((255 - in.sa) * in.d - (in.sa - in.s) * (in.da - in.d) + in.sa * in.da + 127) >> 8;
}

int overlayChannel(BlendInput in) {
    if (2 * in.d < in.da) {
        return (2 * in.s * in.d + in.uncovered()) >> 8;
    }
    return (2 * (in.da - in.d) * (in.s - in.sa) + in.da * in.sa + in.uncovered() + 127) >> 8;
}

int darkenChannel(BlendInput in) {
    return (std::min(in.da * in.s, in.sa * in.d) + in.uncovered() + 127) >> 8;
}

int lightenChannel(BlendInput in) {
    return (std::max(in.da * in.s, in.sa * in.d) + in.uncovered() + 127) >> 8;
}

int colourDodgeChannel(BlendInput in) {
    if (in.da * in.s + in.sa * in.d < in.da * in.sa) {
        const int divisor = std::max(255 - in.s * 256 / in.sa, 1);
        return in.sa * in.d / divisor + ((in.uncovered() + 127) >> 8);
    }
    return (in.da * in.sa + in.uncovered() + 127) >> 8;
}

int colourBurnChannel(BlendInput in) {
    const int excess = in.da * in.s + in.sa * in.d - in.da * in.sa;
    if (excess > 0) {
        return (excess * in.sa / std::max(in.s, 1) + in.uncovered() + 127) >> 8;
    }
    return in.uncovered() >> 8;
}

int differenceChannel(BlendInput in) {
    return in.d + in.s - ((2 * std::min(in.s * in.da, in.d * in.sa) + 127) >> 8);
}

enum class BlendedAlpha { likeColours, united, unchanged };

template <typename Formula>
AM_Pixel blendChannels(AM_Pixel destination, AM_Pixel source, BlendedAlpha rule, Formula formula) {
    const AM_PixelMath::Channels d = AM_PixelMath::unpack(destination);
    const AM_PixelMath::Channels s = AM_PixelMath::unpack(source);
    if (rule != BlendedAlpha::likeColours && s.alpha == 0) {
        return destination;
    }
    const BlendInput alphas{d.alpha, s.alpha, d.alpha, s.alpha};
    const int alpha = std::min(rule == BlendedAlpha::likeColours ? formula(alphas)
                               : rule == BlendedAlpha::united    ? alphas.unitedAlpha()
                                                                 : d.alpha,
                               255);
    const auto channel = [&](int ofDestination, int ofSource) {
        return std::clamp(formula(BlendInput{ofDestination, ofSource, d.alpha, s.alpha}), 0, 255);
    };
    return AM_PixelMath::pack(channel(d.blue, s.blue), channel(d.green, s.green),
                              channel(d.red, s.red), alpha);
}

AM_Pixel blendColourMode(AM_Pixel destination, AM_Pixel source) {
    const AM_PixelMath::Channels d = AM_PixelMath::unpack(destination);
    const int luminance = (d.blue + 2 * d.green + d.red) >> 2;
    return blendChannels(destination, source, BlendedAlpha::unchanged, [luminance](BlendInput in) {
        return (in.s * luminance + in.d * (255 - in.sa)) >> 8;
    });
}

AM_Pixel blended(AM_Pixel destination, AM_Pixel source, AM_BlendMode mode) {
    using enum AM_BlendMode;
    const uint32_t sourceAlpha = AM_PixelMath::alphaOf(source);
    switch (mode) {
        case selected:
        case normal:
            return AM_PixelMath::addSaturated(
                AM_PixelMath::scaleBy256ths(destination, 255 - sourceAlpha), source);
        case multiply:
            return blendChannels(destination, source, BlendedAlpha::likeColours, multiplyChannel);
        case screen:
            return blendChannels(destination, source, BlendedAlpha::likeColours, screenChannel);
        case overlay:
            return blendChannels(destination, source, BlendedAlpha::united, overlayChannel);
        case darken:
            return blendChannels(destination, source, BlendedAlpha::united, darkenChannel);
        case lighten:
            return blendChannels(destination, source, BlendedAlpha::united, lightenChannel);
        case colourDodge:
            return blendChannels(destination, source, BlendedAlpha::united, colourDodgeChannel);
        case colourBurn:
            return blendChannels(destination, source, BlendedAlpha::united, colourBurnChannel);
        case difference:
            return blendChannels(destination, source, BlendedAlpha::united, differenceChannel);
        case colour:
            return blendColourMode(destination, source);
        case alpha:
            return AM_PixelMath::scaleBy256ths(destination, sourceAlpha);
        case erase:
            return AM_PixelMath::scaleBy256ths(destination, 255 - sourceAlpha);
    }
    return destination;
}

}  // namespace

void blendPixel(AM_Pixel& destination, AM_Pixel source, AM_BlendMode mode) {
    destination = blended(destination, source, mode);
}

// Laying one context over another, fading and masking.
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/drawing/AM_PixelMath.h"

namespace {

// Opaque pixels are copied and zero pixels skipped, so only partly transparent ones pay for
// blending. The result is that of normal blending alone, so compositeInto takes this path for no
// other mode.
void layRowOver(AM_Pixel* destination, const AM_Pixel* source, int count) {
    for (int i = 0; i < count; ++i) {
        if (AM_PixelMath::alphaOf(source[i]) == AM_PixelMath::opaque) {
            destination[i] = source[i];
        } else if (source[i] != 0) {
            blendPixel(destination[i], source[i], AM_BlendMode::normal);
        }
    }
}

// Replaces each pixel that both contexts have by change(pixel, the other's alpha there).
template <typename Change>
void combineWithAlphaOf(const AM_Context& other, const AM_PixelView& pixels, Change&& change) {
    // Only the overlap, measured from both top left corners, is changed. Pixels beyond the other
    // context keep their values, so a small mask leaves the rest of the picture as it was.
    for (int y = 0; y < std::min(pixels.height, other.getHeight()); ++y) {
        for (int x = 0; x < std::min(pixels.width, other.getWidth()); ++x) {
            pixels.at(x, y) = change(pixels.at(x, y), AM_PixelMath::alphaOf(other.getPixel(x, y)));
        }
    }
}

}  // namespace

// Coordinates outside the surface give a transparent pixel, so compositeInto may sample past the
// edges without testing first.
AM_Pixel AM_Context::getPixel(int x, int y) const {
    const bool isInside = x >= 0 && y >= 0 && x < width_ && y < height_;
    return isInside ? pixels_[static_cast<std::size_t>(y * width_ + x)] : 0;
}

void AM_Context::setBlendMode(AM_BlendMode mode) {
    // The value selected means "use the destination's mode". Stored here, it would leave
    // compositeInto with nothing to resolve it to.
    if (mode != AM_BlendMode::selected) {
        blendMode_ = mode;
    }
}

void AM_Context::drawInto(AM_Context& destination, const AM_Rect& rect, AM_BlendMode mode) const {
    AM_Rect deviceRect = destination.toDevice(rect);
    // Pixels that were drawn for this very rectangle stay sharp at any scale.
    const AM_Rect own = AM_PixelRect{0, 0, width_, height_}.toRect();
    if (std::abs(deviceRect.width - own.width) < 1.0f &&
        std::abs(deviceRect.height - own.height) < 1.0f) {
        // A 100 by 40 context drawn into 100.6 by 39.5 at x 10.4 is placed as exactly 100 by 40 at
        // x 10, so compositeInto need not resample it.
        deviceRect = own.translated({std::round(deviceRect.x), std::round(deviceRect.y)});
    }
    compositeInto(destination, deviceRect, mode);
}

void AM_Context::compositeInto(AM_Context& destination, const AM_Rect& deviceRect,
                               AM_BlendMode mode) const {
    constexpr float sameSizeTolerance = 0.2f;
    const AM_PixelRect placed = AM_PixelRect::enclosing(deviceRect);
    const AM_PixelRect area = placed.intersected(destination.getDeviceClip());
    // An empty device rectangle must leave here, since its width and height are divisors below.
    if (pixels_.empty() || deviceRect.isEmpty() || area.isEmpty()) {
        return;
    }
    if (mode == AM_BlendMode::selected) {
        mode = destination.getBlendMode();
    }
    const AM_PixelView target = destination.getPixels();
    const vec2 size{static_cast<float>(width_), static_cast<float>(height_)};
    const bool isResampled = std::abs(deviceRect.width - size.x) > sameSizeTolerance ||
                             std::abs(deviceRect.height - size.y) > sameSizeTolerance;

    if (!isResampled && mode == AM_BlendMode::normal) {
        // The enclosing rectangle can be larger than the context when deviceRect starts between
        // pixels. Cutting it to the context's size keeps the row pointers inside pixels_.
        const AM_PixelRect shared = area.intersected({placed.x, placed.y, width_, height_});
        for (int y = shared.y; y < shared.bottom() && shared.width > 0; ++y) {
            const AM_Pixel* row = pixels_.data() + (y - placed.y) * width_;
            layRowOver(&target.at(shared.x, y), row + (shared.x - placed.x), shared.width);
        }
        return;
    }

    // Context pixels per device pixel: 100 pixels drawn 50 wide give a step of 2, so device column
    // 10 samples column 20.
    const vec2 step{size.x / deviceRect.width, size.y / deviceRect.height};
    const auto fetch = [this](int x, int y) { return getPixel(x, y); };
    const auto sample = [&](int x, int y) {
        const vec2 position{static_cast<float>(x) * step.x, static_cast<float>(y) * step.y};
        return isResampled ? AM_PixelMath::sampleBilinear(position, fetch) : fetch(x, y);
    };
    for (int y = area.y; y < area.bottom(); ++y) {
        for (int x = area.x; x < area.right(); ++x) {
            blendPixel(target.at(x, y), sample(x - placed.x, y - placed.y), mode);
        }
    }
}

void AM_Context::clearPixels() {
    std::ranges::fill(pixels_, 0);
}

void AM_Context::applyOpacity(float opacity) {
    const auto factor = static_cast<uint32_t>(AM_PixelMath::toByte(opacity * 255.0f));
    // Full opacity leaves the pixels exactly as they are, with no rounding.
    if (factor < AM_PixelMath::opaque) {
        for (AM_Pixel& pixel : pixels_) {
            pixel = AM_PixelMath::scaleBy256ths(pixel, factor, 0);
        }
    }
}

// The amount scales the mask instead of fading it out: at a strength of 0 the shared pixels become
// transparent, whether inverted or not.
void AM_Context::maskWithAlpha(const AM_Context& mask, float amount, bool invert) {
    const auto strength = static_cast<uint32_t>(AM_PixelMath::toByte(amount * 255.0f));
    combineWithAlphaOf(mask, getPixels(), [&](AM_Pixel pixel, uint32_t alpha) {
        if (!invert && strength == AM_PixelMath::opaque) {
            return AM_PixelMath::scaleBy256ths(pixel, alpha, 255);
        }
        // The product of two bytes is at most 65025, so channel times factor fits an int. With
        // alpha 128 and strength 128 the factor is 16639, and a channel of 200 becomes 50, about a
        // quarter.
        const auto factor = static_cast<int>((invert ? 255 - alpha : alpha) * strength + 255);
        const auto scale = [factor](int channel) { return (channel * factor + 255) >> 16; };
        const AM_PixelMath::Channels own = AM_PixelMath::unpack(pixel);
        // All four channels share one factor, so no colour can rise above its alpha.
        return AM_PixelMath::pack(scale(own.blue), scale(own.green), scale(own.red),
                                  scale(own.alpha));
    });
}

void AM_Context::alphaToGrey(const AM_Context& source) {
    // The multiplication repeats alpha in all four bytes: 0x80 becomes 0x80808080, a grey whose
    // colours equal its alpha.
    combineWithAlphaOf(source, getPixels(),
                       [](AM_Pixel, uint32_t alpha) { return alpha * 0x01010101; });
}

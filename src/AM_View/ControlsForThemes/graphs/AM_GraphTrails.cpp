/*
 * Ages a graph's last picture in place, so that the next curve is painted over a fading trail. Two
 * of the fades treat the whole picture through the context's own opacity and blur; the others go
 * through leaveTrail, which may first shift the pixels, then recolours those that aren't empty and
 * blurs last. The mode picks the strengths and whether the picture drifts, while the caller's
 * lambda decides the colours. Nothing is kept between calls: the picture itself carries the trail
 * on from frame to frame.
 */
#include "AM_View/ControlsForThemes/graphs/AM_GraphTrails.h"

#include "AM_View/drawing/AM_Context.h"
#include "AM_View/drawing/AM_PixelMath.h"

namespace AM_GraphTrails {

namespace {

struct Smear {
    AM_Context::BlurStrengths start;
    AM_Context::BlurStrengths end;
};

struct Trail {
    Smear smear;
    // What stays of a scope's channels, in 256ths.
    int alpha;
    int green;
    int phosphorAlpha;
};

// A share of 225 takes an alpha of 255 to 224 and then to 196; the shift rounds down, so a trail
// can't get stuck at a low value.
constexpr Trail glowTrail{{{0.2f, 0.2f, 0.8f, 0.8f}, {0.2f, 0.2f, 0.1f, 0.1f}}, 225, 160, 220};
constexpr Trail fireTrail{{{0.1f, 0.1f, 0.2f, 0.2f}, {0.2f, 0.2f, 0.8f, 0.8f}}, 230, 180, 240};
constexpr Trail windTrail{{{0.4f, 0.4f, 0.4f, 0.4f}, {0.4f, 0.4f, 0.4f, 0.4f}}, 230, 200, 220};
// Its last share is 0 because leaveEmbers, which alone receives this trail, never reads
// phosphorAlpha.
constexpr Trail smoulderTrail{{{0.1f, 0.1f, 0.1f, 0.1f}, {0.2f, 0.2f, 0.8f, 0.8f}}, 225, 170, 0};
constexpr int windSpeed = 2;  // pixels a frame, on both axes

enum class Drift { none, upwards, downwards };

const Trail& trailOf(AM_GraphMode mode) {
    return mode == AM_GraphMode::glow   ? glowTrail
           : mode == AM_GraphMode::fire ? fireTrail
                                        : windTrail;
}

// To the right, and up or down.
void blowPixels(const AM_PixelView& pixels, Drift drift) {
    // Keeps the copied width from going negative in a picture narrower than the drift.
    const int gap = std::min(windSpeed, pixels.width);
    for (int step = 0; step < pixels.height; ++step) {
        // The rows are visited so that a source is read before it is overwritten: from the top
        // when row y takes row y + 2, from the bottom when it takes y - 2.
        const int y = drift == Drift::upwards ? step : pixels.height - 1 - step;
        const int from = drift == Drift::upwards ? y + windSpeed : y - windSpeed;
        const bool hasSource = from >= 0 && from < pixels.height && y < pixels.height - 1;
        if (hasSource)
            std::copy_n(pixels.row(from), pixels.width - gap, pixels.row(y) + gap);
        // Clears what nothing has moved into: the left columns of a copied row, or a whole row
        // without a source.
        std::fill_n(pixels.row(y), hasSource ? gap : pixels.width, 0);
    }
}

template <typename Recolour>
void leaveTrail(AM_Context& picture, const Trail& trail, Drift drift, const Recolour& recolour) {
    const AM_PixelView pixels = picture.getPixels();
    if (drift != Drift::none)
        blowPixels(pixels, drift);
    for (AM_Pixel& pixel : std::span(pixels.pixels, pixels.row(pixels.height))) {
        if (pixel != 0)
            pixel = recolour(AM_PixelMath::unpack(pixel));
    }
    picture.directionalBlurRamp(trail.smear.start, trail.smear.end);
}

void leaveEmbers(AM_Context& picture, const Trail& trail) {
    leaveTrail(picture, trail, Drift::none, [&](AM_PixelMath::Channels old) {
        // Green keeps a smaller share than alpha in the trails passed here, so it fades first and
        // the colour turns to red. With the glow trail, alpha 255 and green 200 become red 224,
        // green 125 and blue 28.
        const int alpha = old.alpha * trail.alpha >> 8;
        return AM_PixelMath::pack(alpha / 8, old.green * trail.green >> 8, alpha, alpha);
    });
}

}  // namespace

void fadeEvenly(AM_Context& picture) {
    picture.applyOpacity(0.75f);
    picture.directionalBlur({0.5f, 0.5f, 0.5f, 0.5f});
}

void fadeByPersistence(AM_Context& picture, float percent) {
    // Squaring the loss gives fine control near the top: 90 percent leaves an opacity of 0.99, 50
    // percent 0.75. Values outside 0 to 100 are clamped.
    const float loss = std::clamp(1.0f - percent * 0.01f, 0.0f, 1.0f);
    picture.applyOpacity(1.0f - loss * loss);
}

void fadeScope(AM_Context& picture, AM_GraphMode mode, Palette palette) {
    const Trail& trail = trailOf(mode);
    const Drift drift = mode == AM_GraphMode::wind ? Drift::upwards : Drift::none;
    if (palette == Palette::phosphor) {
        leaveTrail(picture, trail, drift, [&](AM_PixelMath::Channels old) {
            const int alpha = old.alpha * trail.phosphorAlpha >> 8;
            return AM_PixelMath::pack(alpha / 2, alpha, alpha / 2, alpha);
        });
    } else if (mode == AM_GraphMode::wind) {
        leaveTrail(picture, trail, drift, [&](AM_PixelMath::Channels old) {
            return AM_PixelMath::pack(0, old.green * trail.green >> 8, old.red * trail.alpha >> 8,
                                      old.alpha * trail.alpha >> 8);
        });
    } else {
        leaveEmbers(picture, trail);
    }
}

void fadeScopeSmouldering(AM_Context& picture) {
    leaveEmbers(picture, smoulderTrail);
}

void fadeTinted(AM_Context& picture, AM_GraphMode mode, const AM_RGBA& tint) {
    const Drift drift = mode == AM_GraphMode::wind ? Drift::downwards : Drift::none;
    leaveTrail(picture, trailOf(mode), drift, [&](AM_PixelMath::Channels old) {
        const int alpha = AM_PixelMath::toByte(static_cast<float>(old.alpha) * tint.alpha);
        const auto fade = [alpha](int channel, float share) {
            // A share of 0.5 keeps a channel as it is. The result is held to the new alpha, so
            // that a bright tint can't make a colour exceed its own alpha.
            return std::min(AM_PixelMath::toByte(static_cast<float>(2 * channel) * share), alpha);
        };
        return AM_PixelMath::pack(fade(old.blue, tint.blue), fade(old.green, tint.green),
                                  fade(old.red, tint.red), alpha);
    });
}

}  // namespace AM_GraphTrails

// Filters over a context's whole surface: smoothing, sharpening, noise and colour changes.
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/drawing/AM_NoiseGenerator.h"
#include "AM_View/drawing/AM_PixelMath.h"

#include <array>
#include <emmintrin.h>

namespace {

// Blue, green, red and alpha, each 0..255.
using FloatChannels = std::array<float, 4>;

FloatChannels toFloatChannels(AM_Pixel pixel) {
    const auto [blue, green, red, alpha] = AM_PixelMath::unpack(pixel);
    return {static_cast<float>(blue), static_cast<float>(green), static_cast<float>(red),
            static_cast<float>(alpha)};
}

// No colour exceeds alpha.
AM_Pixel fromFloatChannels(const FloatChannels& channels) {
    // Alpha is converted first, so that colours are held to the byte that is really stored. A blue
    // of 120 with an alpha of 100 is stored as 100.
    const int alpha = AM_PixelMath::toByte(channels[3]);
    const auto colour = [&](float value) { return std::min(AM_PixelMath::toByte(value), alpha); };
    return AM_PixelMath::pack(colour(channels[0]), colour(channels[1]), colour(channels[2]), alpha);
}

enum class PassDirection { leftToRight, rightToLeft, topToBottom, bottomToTop };
// Ties each direction to the strength that controls it. The passes run in this order, each on the
// result of the one before.
constexpr std::pair<PassDirection, float AM_Context::BlurStrengths::*> filterPasses[] = {
    {PassDirection::leftToRight, &AM_Context::BlurStrengths::leftToRight},
    {PassDirection::rightToLeft, &AM_Context::BlurStrengths::rightToLeft},
    {PassDirection::topToBottom, &AM_Context::BlurStrengths::topToBottom},
    {PassDirection::bottomToTop, &AM_Context::BlurStrengths::bottomToTop},
};

// A row or a column, in the order of a pass.
struct PixelLine {
    AM_Pixel* first;
    // Distance in pixels from one element to the next, negative when the line is walked backwards.
    std::ptrdiff_t step;
    int count;

    // The line only refers to the view's pixels, so writing through it changes the surface, even
    // through a const line. The index is not checked.
    AM_Pixel& operator[](int index) const { return first[index * step]; }
};

bool isAlongRows(PassDirection direction) {
    return direction == PassDirection::leftToRight || direction == PassDirection::rightToLeft;
}

PixelLine getPixelLine(const AM_PixelView& view, PassDirection direction, int index) {
    const PixelLine line = isAlongRows(direction)
                               ? PixelLine{view.row(index), 1, view.width}
                               : PixelLine{view.pixels + index, view.rowLength, view.height};
    const bool isBackwards =
        direction == PassDirection::rightToLeft || direction == PassDirection::bottomToTop;
    // A backward line starts at its last pixel and negates the step: with 5 pixels, index 0 is the
    // fifth and index 4 the first. The line must hold at least one pixel, which the callers ensure
    // by testing for an empty view.
    return isBackwards ? PixelLine{&line[line.count - 1], -line.step, line.count} : line;
}

template <typename Visit>
void forEachPixelLine(const AM_PixelView& view, PassDirection direction, Visit&& visit) {
    const int numLines = isAlongRows(direction) ? view.height : view.width;
    for (int i = 0; i < numLines && !view.isEmpty(); ++i) {
        visit(getPixelLine(view, direction, i));
    }
}

// One step of a smoothing filter, on all four channels at once. No colour exceeds alpha.
inline void smoothPixel(AM_Pixel& pixel, __m128& state, __m128 coefficient) {
    const __m128i zero = _mm_setzero_si128();
    const __m128i bytes = _mm_cvtsi32_si128(static_cast<int>(pixel));
    // The tiny offset keeps the state off the denormal numbers, which are a hundred times slower.
    const __m128 input =
        _mm_cvtepi32_ps(_mm_unpacklo_epi16(_mm_unpacklo_epi8(bytes, zero), zero)) + 1e-20f;
    // The state moves towards the input by the given share. From 0 with inputs of 200 and a
    // coefficient of 0.25 it goes to 50, then 87.5. It stays in floating point between pixels, so
    // the rounding of stored bytes does not build up along the line.
    state += (input - state) * coefficient;
    const __m128 alpha = _mm_shuffle_ps(state, state, _MM_SHUFFLE(3, 3, 3, 3));
    // Taking the smaller of each channel and alpha caps the colours before the fraction is cut
    // off. The two packing steps then narrow the four values to one pixel.
    const __m128i words = _mm_packs_epi32(_mm_cvttps_epi32(_mm_min_ps(state, alpha)), zero);
    pixel = static_cast<AM_Pixel>(_mm_cvtsi128_si32(_mm_packus_epi16(words, zero)));
}

// Neighbouring lines advance together: columns are so walked row by row, and no row's filter waits
// for its own last result.
void smoothLines(const AM_PixelView& view, PassDirection direction, float startStrength,
                 float endStrength) {
    constexpr int rowsAtOnce = 4, columnsAtOnce = 256;
    const bool isRow = isAlongRows(direction);
    const int numLines = isRow ? view.height : view.width;
    const int linesAtOnce = isRow ? rowsAtOnce : columnsAtOnce;
    // Distance between the same position in two neighbouring lines. It does not depend on the
    // direction, because backward lines all start at the same end.
    const std::ptrdiff_t lineDistance = isRow ? view.rowLength : 1;
    for (int first = 0; first < numLines && !view.isEmpty(); first += linesAtOnce) {
        const PixelLine line = getPixelLine(view, direction, first);
        const int count = std::min(linesAtOnce, numLines - first);
        // The coefficient is one minus the strength and changes evenly along the line. From
        // strength 0.8 to 0.4 over 100 pixels it starts at 0.2 and grows by 0.004, reaching 0.596
        // at the last pixel.
        const float change = (startStrength - endStrength) / static_cast<float>(line.count);
        float coefficient = 1.0f - startStrength;
        __m128 states[columnsAtOnce];
        // Each batch starts from transparent, so lines do not influence one another and the
        // picture fades in from the edge where the pass begins. Only the states in use are set, as
        // the last batch may be smaller.
        std::fill_n(states, count, _mm_setzero_ps());
        for (int i = 0; i < line.count; ++i, coefficient += change) {
            AM_Pixel* const pixels = &line[i];
            for (int neighbour = 0; neighbour < count; ++neighbour) {
                smoothPixel(pixels[neighbour * lineDistance], states[neighbour],
                            _mm_set1_ps(coefficient));
            }
        }
    }
}

void sharpenLine(const PixelLine& line, float strength) {
    FloatChannels state{};
    for (int i = 0; i < line.count; ++i) {
        const FloatChannels input = toFloatChannels(line[i]);
        for (std::size_t channel = 0; channel < 3; ++channel) {
            // Subtracting part of the previous output exaggerates changes along the line. With
            // strength 0.2, an even level of 100 gives 80, 64, 67.2 and so on, settling near 66.7.
            // A strength of 0 changes nothing.
            state[channel] = input[channel] * (1.0f - strength) - state[channel] * strength;
        }
        // Alpha passes through unfiltered, so the colours are capped by the pixel's own alpha.
        state[3] = input[3];
        line[i] = fromFloatChannels(state);
    }
}

// Returns 2 * reach + 1 weights, with the centre in the middle. The radius must be above zero
// because sigma is a divisor; applyGaussianBlur passes at least 1. For radius 1 the weights are
// about 0.011, 0.978 and 0.011.
std::vector<float> makeGaussianKernel(float radius) {
    const int reach = static_cast<int>(radius + 0.5f);
    const float sigma = radius / 3.0f;
    std::vector<float> kernel;
    float sum = 0.0f;
    for (int x = -reach; x <= reach; ++x) {
        sum += kernel.emplace_back(std::exp(static_cast<float>(-x * x) / (2.0f * sigma * sigma)));
    }
    for (float& weight : kernel) {
        // Weights that add up to 1 keep the overall level, whatever the radius.
        weight /= sum;
    }
    return kernel;
}

void convolveLine(const PixelLine& line, std::span<const float> kernel,
                  std::vector<FloatChannels>& padded) {
    constexpr float roundingError = 0.001f;  // so that an even area keeps its level
    // Refilling with zeros removes the previous line and makes everything past the ends
    // transparent. The caller keeps the buffer between lines, so its memory can be used again.
    padded.assign(static_cast<std::size_t>(line.count) + kernel.size(), {});
    for (int i = 0; i < line.count; ++i) {
        // Shifting by half the kernel puts pixel i under the middle tap when the sum starts at
        // padded[i]. Reading from this copy also lets the line be overwritten while later sums
        // still need the old values.
        padded[static_cast<std::size_t>(i) + kernel.size() / 2] = toFloatChannels(line[i]);
    }
    for (int i = 0; i < line.count; ++i) {
        FloatChannels sum{roundingError, roundingError, roundingError, roundingError};
        for (std::size_t tap = 0; tap < kernel.size(); ++tap) {
            for (std::size_t channel = 0; channel < sum.size(); ++channel) {
                sum[channel] += kernel[tap] * padded[static_cast<std::size_t>(i) + tap][channel];
            }
        }
        line[i] = fromFloatChannels(sum);
    }
}

// The noise runs from -amount to amount times each pixel's alpha.
void sprinkleNoise(std::span<AM_Pixel> pixels, AM_NoiseGenerator& generator, float amount) {
    for (AM_Pixel& pixel : pixels) {
        const auto [blue, green, red, alpha] = toFloatChannels(pixel);
        // One random value serves all three colours, so the noise changes brightness and not tint.
        // Scaling by alpha leaves fully transparent pixels without noise.
        const float noise = (generator.next() * 2.0f - 1.0f) * amount * alpha;
        pixel = fromFloatChannels({blue + noise, green + noise, red + noise, alpha});
    }
}

template <typename Change>
void changeStraightColours(std::span<AM_Pixel> pixels, Change&& change) {
    for (AM_Pixel& pixel : pixels) {
        // The change works on colours that are not multiplied by alpha, and it must hand alpha on
        // itself, since its whole result is stored.
        pixel = change(AM_RGBA::fromPixel(pixel)).toPixel();
    }
}

}  // namespace

void AM_Context::normalizePixels() {
    for (AM_Pixel& pixel : pixels_) {
        if (const auto [blue, green, red, alpha] = toFloatChannels(pixel); alpha != 0.0f) {
            // The length of the colour vector replaces all three colours: blue 30, green 40 and
            // red 0 become a grey of 50.
            const int length =
                AM_PixelMath::toByte(std::sqrt(blue * blue + green * green + red * red));
            pixel = AM_PixelMath::mapColours(pixel, [length](int) { return length; });
        }
    }
}

void AM_Context::alphaFromBlue() {
    for (AM_Pixel& pixel : pixels_) {
        if (AM_PixelMath::alphaOf(pixel) != 0) {
            // Blue is the lowest byte, so the shift moves it into alpha's place and drops the
            // rest: 0xFF808080 becomes 0x80808080. Fully transparent pixels are skipped and stay
            // transparent.
            pixel = (pixel & ~AM_PixelMath::alphaMask) | pixel << 24;
        }
    }
}

void AM_Context::directionalBlur(const BlurStrengths& strengths) {
    directionalBlurRamp(strengths, strengths);
}

void AM_Context::directionalBlurRamp(const BlurStrengths& start, const BlurStrengths& end) {
    for (const auto& [direction, strength] : filterPasses) {
        const float from = start.*strength;
        const float to = end.*strength;
        // With both strengths at zero the coefficient would be 1 all along the line and the pass
        // would only copy, so it is skipped.
        if (from > 0.0f || to > 0.0f) {
            smoothLines(getPixels(), direction, from, to);
        }
    }
}

void AM_Context::recursiveBlur(float strength, float axes) {
    // The range of axes is split into thirds: both axes, vertical only, horizontal only. An axes
    // of 0.5 gives 1, which turns the horizontal passes off. The clamp keeps an axes of 1.0 in the
    // last third.
    const int third = std::clamp(AM_PixelRect::truncate(axes * 3.0f), 0, 2);
    const float horizontal = third == 1 ? 0.0f : strength;
    const float vertical = third == 2 ? 0.0f : strength;
    // Opposite passes get equal strength, so the drag of one is balanced by the other.
    directionalBlur({horizontal, horizontal, vertical, vertical});
}

void AM_Context::applyGaussianBlur(float radius) {
    constexpr float largestRadius = 256.0f;
    const std::vector<float> kernel =
        makeGaussianKernel(radius > 1.0f ? std::min(radius, largestRadius) : 1.0f);
    std::vector<FloatChannels> padded;
    // A Gaussian can be split into a row pass and a column pass, which costs two kernel lengths
    // per pixel instead of their product. The kernel is symmetric, so the backward directions are
    // not needed.
    for (const PassDirection direction : {PassDirection::leftToRight, PassDirection::topToBottom}) {
        forEachPixelLine(getPixels(), direction,
                         [&](const PixelLine& line) { convolveLine(line, kernel, padded); });
    }
}

void AM_Context::recursiveSharpen(float strength) {
    for (const auto& pass : filterPasses) {
        forEachPixelLine(getPixels(), pass.first,
                         [strength](const PixelLine& line) { sharpenLine(line, strength); });
    }
}

void AM_Context::adjustBrightnessContrast(float brightness, float contrast) {
    const auto adjust = [&](float channel) {
        // Contrast stretches around the middle level, which it leaves in place. With contrast 1
        // and brightness 0.1, a channel of 0.6 becomes 0.1 * 2 + 0.1 + 0.5 = 0.8.
        return (channel - 0.5f) * (contrast + 1.0f) + brightness + 0.5f;
    };
    changeStraightColours(pixels_, [&](const AM_RGBA& colour) {
        return AM_RGBA{adjust(colour.red), adjust(colour.green), adjust(colour.blue), colour.alpha};
    });
}

void AM_Context::applyGamma(float gamma) {
    std::array<int, 256> table;
    for (std::size_t i = 0; i < table.size(); ++i) {
        // A gamma above 1 lifts the middle levels while 0 and 255 stay: with gamma 2, level 64
        // becomes about 128. The table saves a power per channel of each pixel.
        const float level = std::pow(static_cast<float>(i) / 255.0f, 1.0f / gamma);
        table[i] = AM_PixelMath::toByte(level * 255.0f + 0.5f);
    }
    for (AM_Pixel& pixel : pixels_) {
        const int alpha = AM_PixelMath::unpack(pixel).alpha;
        pixel = AM_PixelMath::mapColours(pixel, [&](int channel) {
            const int straight = AM_PixelMath::unpremultiplyChannel(channel, alpha);
            // The table holds straight levels, so the channel is divided by alpha before the
            // lookup and multiplied again after it. A table value of 128 at alpha 128 gives 16511
            // >> 8 = 64, and the result cannot exceed alpha.
            return (table[static_cast<std::size_t>(straight)] * alpha + 127) >> 8;
        });
    }
}

void AM_Context::addNoise(float amount, float seed) {
    constexpr float amountScale = 0.6f;
    AM_NoiseGenerator generator(AM_PixelRect::truncate(seed));
    // Squaring gives finer control at the low end: an amount of 1 yields 0.18, and 0.5 only 0.045.
    // The generator is made anew from the seed, so a seed repeats its pattern.
    sprinkleNoise(pixels_, generator, 0.5f * (amount * amountScale) * (amount * amountScale));
}

void AM_Context::addRandomNoise(float amount) {
    // This generator lives on between calls, so its sequence continues instead of restarting from
    // a seed. The amount is used directly, without the squaring in addNoise.
    sprinkleNoise(pixels_, AM_NoiseGenerator::running(), amount);
}

void AM_Context::colourize(float hue, float saturation) {
    changeStraightColours(pixels_, [&](const AM_RGBA& colour) {
        // Only the value of the old colour survives, so greys are tinted as well.
        return AM_RGBA::fromHsv({hue, saturation, colour.toHsv().value}, colour.alpha);
    });
}

void AM_Context::adjustHueSaturationValue(float hue, float saturation, float value) {
    changeStraightColours(pixels_, [&](const AM_RGBA& colour) {
        return AM_RGBA::fromHsv(colour.toHsv().shifted({hue, saturation, value}), colour.alpha);
    });
}

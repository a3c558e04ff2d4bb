// When a filter works, and the three filters that need no mask.
#include "AM_View/ControlsForThemes/filters/AM_View_Filter.h"

#include "AM_View/drawing/AM_Colour.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/drawing/AM_PixelMath.h"
#include "AM_View/geometry/vec3.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/panes/AM_OffscreenPicture.h"

#include <numbers>

namespace {

constexpr vec2 filterSize{128, 32};
constexpr std::string_view overlayColours[] = {"Overlay"};
constexpr std::string_view noiseColours[] = {"NoiseGradient"};

// The mean direction of the eight triangles around a pixel.
vec3 findReliefNormal(const AM_Context& picture, int x, int y) {
    // The points form a 3 by 3 grid, numbered row by row, with 4 as the pixel itself. All eight
    // triangles list their corners in the same turning sense, so on a flat picture each cross
    // product points along +z; a triangle with two corners swapped would cancel a neighbour
    // instead of adding to it.
    constexpr int triangles[8][3] = {{0, 3, 4}, {0, 4, 1}, {1, 4, 5}, {1, 5, 2},
                                     {3, 6, 7}, {3, 7, 4}, {4, 7, 8}, {4, 8, 5}};
    vec3 points[9];
    for (int i = 0; i < 9; ++i) {
        const int right = i % 3 - 1, down = i / 3 - 1;
        // For pixels on the border this asks for places one step outside the picture, so it relies
        // on getPixel to answer there.
        const uint32_t alpha = AM_PixelMath::alphaOf(picture.getPixel(x + right, y + down));
        points[i] = {static_cast<float>(right), static_cast<float>(down),
                     static_cast<float>(alpha) / 255.0f};
    }
    vec3 sum;
    // Each triangle is normalized before it is added, so a steep one counts no more than a flat
    // one. Where alpha rises to the right the sum tilts to the left, away from the higher side.
    for (const auto& [a, b, c] : triangles)
        sum += (points[b] - points[c]).cross(points[a] - points[b]).normalized();
    return sum.normalized();
}

// Gradient noise whose gradients all point to the upper left, so that it needs no lattice.
double perlinNoise(double x, double y) {
    // A smooth step minus the straight line, repeated in each unit: 0 at 0, 0.5 and 1, about
    // -0.094 at 0.25 and +0.094 at 0.75. Because of floor, the remainder lies between 0 and 1 for
    // negative positions too.
    const auto along = [](double position) {
        const double rest = position - std::floor(position);
        return rest * rest * (3.0 - 2.0 * rest) - rest;
    };
    return (along(x) + along(y)) / std::numbers::sqrt2;
}

}  // namespace

AM_View_Filter::AM_View_Filter(AM_ViewMan& viewMan, const AM_Rect& bounds,
                               const AM_ControlType& type, Reach reach,
                               std::span<const std::string_view> colours)
    : AM_ViewControl(viewMan, bounds, type), reach_(reach) {
    setupPortsAndResources({.colours = colours, .flags = ControlFlag::filter});
}

// While the parent's bounds are claimed, a change anywhere in the parent meets the clip in
// drawRecursive, even far from the filter's own small rectangle.
AM_Rect AM_View_Filter::getPaintBounds() const {
    return claimsParentBounds_ && getParentControl() ? getParentControl()->getBounds()
                                                     : getBounds();
}

// Never the editor's own pixels: they are repainted in parts, and would be filtered again and
// again.
AM_Context* AM_View_Filter::findPicture(AM_Context& context) const {
    const AM_ViewControl* parent = getParentControl();
    if (!parent || &context == viewMan().getContext())
        return nullptr;
    // The size is the only sign that the context holds just the parent: it must equal the size
    // that an off-screen picture of the parent would have at this scale.
    const vec2 size = AM_OffscreenPicture::sizeOf(parent->getBounds(), context.getScale());
    const bool isFilled = size == vec2{static_cast<float>(context.getWidth()),
                                       static_cast<float>(context.getHeight())};
    // A pane filter, or a surface filter whose parent does not fill the context, gets the parent's
    // own off-screen context. That may be null, so the caller tests the result.
    return reach_ == Reach::surface && isFilled ? &context : parent->getOffScreenContext();
}

// The filter runs before the base class draws, so it changes what is in the picture by then and
// not what the base call adds. The clip only decides whether it runs; apply gets the whole
// picture.
void AM_View_Filter::drawRecursive(AM_Context& context, const AM_Rect& clip, AM_DrawPasses passes) {
    if (isVisible() && !isEditMode() && getPaintBounds().meets(clip)) {
        if (AM_Context* picture = findPicture(context))
            apply(*picture);
    }
    AM_ViewControl::drawRecursive(context, clip, passes);
}

// ---- The standard filter ----

const AM_ControlType AM_View_StandardFilter::type =
    AM_ControlType::of<AM_View_StandardFilter>("StandardFilter", filterSize);

AM_View_StandardFilter::AM_View_StandardFilter(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_View_Filter(viewMan, bounds, type, Reach::surface, overlayColours) {
    // The property fields have no initialisers, so they hold no usable values until this reset has
    // written the defaults of the descriptions.
    getPropertyDescriptions().reset();
}

// After each field come its lowest, highest and default value and its step. With these defaults
// apply skips each step but the colour overlay, so a new default must stay in line with the tests
// there.
AM_Properties AM_View_StandardFilter::getPropertyDescriptions() {
    return {
        {"alpha", alpha_, 0, 1, 1, 0.01f},
        {"brightness", brightness_, -1, 1, 0, 0.01f},
        {"contrast", contrast_, -1, 1, 0, 0.01f},
        {"gamma", gamma_, 0, 2, 1, 0.01f},
        {"noise", noise_, 0, 1, 0, 0.01f},
        {"gauss", gauss_, 1, 10, 1, 0.05f},
        {"hue", hue_, -1, 1, 0, 0.01f},
        {"saturation", saturation_, -1, 1, 0, 0.01f},
        {"value", value_, -1, 1, 0, 0.01f},
        {"Colour BlendMode", colourMode_, blendModeNames, AM_BlendMode::overlay},
    };
}

// The order matters: noise comes after the blur, which would otherwise smooth it away, and opacity
// comes last, so that it also weakens the noise and the overlay.
void AM_View_StandardFilter::apply(AM_Context& picture) {
    constexpr float widestBlur = 10.0f;
    if (brightness_ != 0.0f || contrast_ != 0.0f)
        picture.adjustBrightnessContrast(brightness_, contrast_);
    if (gamma_ != 1.0f)
        picture.applyGamma(gamma_);
    // A width of 1 means no blur. Wider ones are capped at 10 and then follow the scale of the
    // picture: 4 at scale 2 gives 8.
    if (gauss_ > 1.0f)
        picture.applyGaussianBlur(std::min(gauss_, widestBlur) * picture.getScale());
    // The second argument depends on the position alone, so it is the same at each redraw but
    // differs between filters in different places: x 12 and y 5 give 5012.
    if (noise_ > 0.0f)
        picture.addNoise(noise_, getBounds().x + 1000.0f * getBounds().y);
    // Hue is stored in turns and passed in degrees, so 0.5 becomes 180.
    if (hue_ != 0.0f || saturation_ != 0.0f || value_ != 0.0f)
        picture.adjustHueSaturationValue(hue_ * 360.0f, saturation_, value_);
    layColourOver(picture);
    if (alpha_ < 1.0f)
        picture.applyOpacity(alpha_);
}

// A gradient runs from the top to the bottom.
void AM_View_StandardFilter::layColourOver(AM_Context& picture) const {
    const AM_Colour* colour = getColour(0);
    if (!colour)
        return;
    const AM_BlendMode mode =
        colourMode_ == AM_BlendMode::selected ? picture.getBlendMode() : colourMode_;
    const AM_PixelView pixels = picture.getPixels();
    for (int y = 0; y < pixels.height; ++y) {
        // The gradient is read at the middle of the row, once per row: with 4 rows at 0.125,
        // 0.375, 0.625 and 0.875. The height cannot be 0 here, as the loop would not run.
        const AM_Pixel source = colour->getPixelAtLocation((static_cast<float>(y) + 0.5f) /
                                                           static_cast<float>(pixels.height));
        for (int x = 0; x < pixels.width; ++x)
            blendPixel(pixels.at(x, y), source, mode);
    }
}

// ---- The relief ----

const AM_ControlType AM_View_BumpFilter::type =
    AM_ControlType::of<AM_View_BumpFilter>("BumpFilter", filterSize);

AM_View_BumpFilter::AM_View_BumpFilter(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_View_Filter(viewMan, bounds, type, Reach::pane) {
    getPropertyDescriptions().reset();
}

AM_Properties AM_View_BumpFilter::getPropertyDescriptions() {
    return {{"highLight", highlight_, 0, 10, 1, 0.01f}, {"shade", shade_, 0, 10, 1, 0.01f}};
}

void AM_View_BumpFilter::apply(AM_Context& picture) {
    constexpr float diagonal = std::numbers::sqrt2_v<float> / 2;
    // Rows count downwards, so two negative parts point to the upper left. With no z part, a flat
    // area gives a light of 0 and keeps its pixels.
    constexpr vec3 toLight{-diagonal, -diagonal, 0.0f};
    const AM_PixelView pixels = picture.getPixels();
    for (int y = 0; y < pixels.height; ++y) {
        for (int x = 0; x < pixels.width; ++x) {
            const float light = findReliefNormal(picture, x, y).dot(toLight);
            // The sign picks the strength and the colour. With both strengths at 1, a light of 0.2
            // packs 51 in all four channels, a white of one fifth; -0.2 packs black with an alpha
            // of 51.
            const int cover = AM_PixelMath::toByte(
                255.0f * (light < 0.0f ? -light * shade_ : light * highlight_));
            const int grey = light < 0.0f ? 0 : cover;
            pixels.at(x, y) =
                AM_PixelMath::over(pixels.at(x, y), AM_PixelMath::pack(grey, grey, grey, cover));
        }
    }
}

// ---- The texture ----

const AM_ControlType AM_View_PNoise::type =
    AM_ControlType::of<AM_View_PNoise>("PNoise", filterSize);

AM_View_PNoise::AM_View_PNoise(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_View_Filter(viewMan, bounds, type, Reach::pane, noiseColours) {
    getPropertyDescriptions().reset();
}

AM_Properties AM_View_PNoise::getPropertyDescriptions() {
    return {
        {"Octaves", octaves_, 1, 9, 8},      {"Alpha", fading_, 0, 9, 2, 0.1f},
        {"Beta", spacing_, 0, 9, 2, 0.1f},   {"zoomX", zoom_.x, 0, 100, 1, 0.1f},
        {"zoomY", zoom_.y, 0, 100, 1, 0.1f}, {"ParentBounds", claimsParentBounds_, true},
    };
}

// Sums the noise at ever other scales. With both factors at 2 this is n(x, y) + n(2x, 2y) / 2 +
// n(4x, 4y) / 4 and so on. A fading below 1 makes later octaves stronger.
double AM_View_PNoise::perlinOctaves(double x, double y) const {
    constexpr int mostOctaves = 9;
    double sum = 0.0, divisor = 1.0;
    // A fading of 0 makes the divisor 0 after the first octave; the loop then ends instead of
    // dividing by it.
    for (int octave = 0; octave < std::min(octaves_, mostOctaves) && divisor != 0.0; ++octave) {
        sum += perlinNoise(x, y) / divisor;
        divisor *= fading_;
        x *= spacing_;
        y *= spacing_;
    }
    return sum;
}

void AM_View_PNoise::apply(AM_Context& picture) {
    const AM_PixelView pixels = picture.getPixels();
    // One step serves both axes, so the texture is not stretched: at zoom 1, a picture of 200 by
    // 100 spans one unit across and half a unit down. The 1 prevents a division by 0 for an empty
    // picture.
    const double step = 1.0 / std::max({pixels.width, pixels.height, 1});
    // The first pixel lies at the origin, where the noise is 0 in each octave. So the lowest value
    // ends at or below 0 and the highest at or above it, whatever these starts are.
    float lowest = 1.0f, highest = 0.0f;
    texture_.clear();
    for (int y = 0; y < pixels.height; ++y) {
        for (int x = 0; x < pixels.width; ++x) {
            texture_.push_back(
                static_cast<float>(perlinOctaves(x * step * zoom_.x, y * step * zoom_.y)));
            lowest = std::min(lowest, texture_.back());
            highest = std::max(highest, texture_.back());
        }
    }

    // The gradient is asked 256 times, however many pixels there are.
    std::array<AM_Pixel, 256> palette;
    for (int level = 0; level < 256; ++level) {
        palette[level] = getColour(0)
                             ? getColour(0)->getPixelAtLocation(static_cast<float>(level) / 255.0f)
                             : AM_PixelMath::pack(level, level, level, 255);
    }
    // Spreads the values found over the whole palette: from -0.1 to 0.3, the value 0.3 lands on
    // level 255. A flat texture gets the factor 0 and thus level 0, with no division by 0.
    const float toLevel = highest > lowest ? 255.0f / (highest - lowest) : 0.0f;
    for (std::size_t i = 0; i < texture_.size(); ++i) {
        const AM_Pixel colour = palette[AM_PixelMath::toByte((texture_[i] - lowest) * toLevel)];
        // The old colour is dropped and only its alpha is kept as a weight, so an empty pixel
        // stays empty. The shared index needs pixels stored row after row without gaps, as
        // texture_ is.
        pixels.pixels[i] =
            AM_PixelMath::scaleBy255ths(colour, AM_PixelMath::alphaOf(pixels.pixels[i]));
    }
}

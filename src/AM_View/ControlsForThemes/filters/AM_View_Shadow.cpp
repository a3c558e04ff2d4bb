// Highlight, shade and shadow, each from a mask of the picture's alpha.
#include "AM_View/ControlsForThemes/filters/AM_View_Shadow.h"

#include "AM_View/drawing/AM_Colour.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/drawing/AM_PixelMath.h"

#include <numbers>

namespace {

constexpr std::string_view shadowColours[] = {"Highlight"};
constexpr float radiansPerTurn = 2.0f * std::numbers::pi_v<float>;

}  // namespace

const AM_ControlType AM_View_Shadow::type = AM_ControlType::of<AM_View_Shadow>("Shadow", {128, 32});

AM_View_Shadow::AM_View_Shadow(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_View_Filter(viewMan, bounds, type, Reach::surface, shadowColours) {
    getPropertyDescriptions().reset();
}

AM_Properties AM_View_Shadow::getPropertyDescriptions() {
    return {
        {"angle", angle_, 0, 360, 45, 5},
        {"distance", distance_, 0, 20, 3, 1},
        {"blur", blur_, 0, 1, 0.5f, 0.01f},
        {"alpha", alpha_, 0, 1, 0.8f, 0.01f},
        {"inside", isInside_, false},
        {"ParentBounds", claimsParentBounds_, true},
        {"highLight", highlight_, 0, 4, 0, 0.01f},
        {"shade", shade_, 0, 4, 0, 0.01f},
        {"depth", depth_, 0, 1, 0, 0.01f},
        {"softness", softness_, 0, 1, 0, 0.01f},
    };
}

// The shadow comes last because it fills in alpha around the shape. Highlight and shade take their
// masks from alpha and would otherwise find the edges of the shadow.
void AM_View_Shadow::apply(AM_Context& picture) {
    if (highlight_ > 0.0f)
        paintHighlight(picture);
    if (shade_ > 0.0f)
        paintShade(picture);
    if (alpha_ > 0.0f)
        paintShadow(picture);
}

// ---- The mask ----

void AM_View_Shadow::fillMask(const AM_Context& picture, int offsetX, int offsetY) {
    // The size is kept with the mask, since sweepMask finds rows and columns by it.
    maskWidth_ = picture.getWidth();
    maskHeight_ = picture.getHeight();
    mask_.clear();
    for (int y = 0; y < maskHeight_; ++y) {
        for (int x = 0; x < maskWidth_; ++x)
            mask_.push_back(static_cast<uint8_t>(
                AM_PixelMath::alphaOf(picture.getPixel(x + offsetX, y + offsetY))));
    }
}

// Works in place, so each sweep continues from the result of the one before.
template <typename Step>
void AM_View_Shadow::sweepMask(Direction direction, Step step) {
    const bool isAcross = direction == Direction::right || direction == Direction::left;
    const bool isBackwards = direction == Direction::left || direction == Direction::up;
    const int length = isAcross ? maskWidth_ : maskHeight_;
    for (int line = 0; line < (isAcross ? maskHeight_ : maskWidth_); ++line) {
        float state = 0.0f;
        for (int i = 0; i < length; ++i) {
            const int place = isBackwards ? length - 1 - i : i;
            uint8_t& byte = mask_[isAcross ? line * maskWidth_ + place : place * maskWidth_ + line];
            byte = static_cast<uint8_t>(AM_PixelMath::toByte(step(state, byte)));
        }
    }
}

void AM_View_Shadow::smearMask(const AM_Context& picture, float turns) {
    fillMask(picture, 0, 0);
    const auto smear = [this](float amount, Direction forwards, Direction backwards) {
        if (amount == 0.0f)
            return;
        // A depth of 0 gives a rise of 1, and the mask follows alpha at once. A depth of 0.75 at
        // full amount gives 0.25, so behind an edge the mask climbs from 0 to about 64, then 112,
        // towards 255.
        const float rise = 1.0f - std::min(1.0f, std::abs(amount)) * depth_;
        sweepMask(amount > 0.0f ? forwards : backwards, [&](float& state, float byte) {
            // With a softness of 0 the state does not sink at all while alpha falls. Only a fully
            // empty pixel resets it, so that the next shape on the line starts with an edge of its
            // own.
            state += (byte - state) * (byte >= state ? rise : rise * softness_);
            return state = byte == 0.0f ? 0.0f : state;
        });
    };
    // Doubled and capped at 1, both parts reach the full depth at a diagonal. An angle of 45
    // degrees sweeps right and down, so the mask stays low at left and upper edges.
    smear(2.0f * std::sin(turns * radiansPerTurn), Direction::right, Direction::left);
    smear(2.0f * std::cos(turns * radiansPerTurn), Direction::down, Direction::up);
}

// Each axis is swept both ways, so that the lag of one sweep is balanced by the other. The gain
// applies in all four sweeps: 0.8 leaves about 0.41 of a wide area. A coefficient of 0 leaves an
// empty mask.
void AM_View_Shadow::blurMask(float coefficient, float gain) {
    for (const Direction direction :
         {Direction::right, Direction::left, Direction::down, Direction::up})
        sweepMask(direction, [=](float& state, float byte) {
            return (state += (byte - state) * coefficient) * gain;
        });
}

// Only the whole part of a strength counts.
int AM_View_Shadow::getEdgeCover(std::size_t index, AM_Pixel pixel, float strength) const {
    // The edge is strong where the pixel is opaque but the mask still low: alpha 255 over mask 0
    // gives 254. Strength 1 then yields 253, and strength 4 would yield 1012 but for the cap at
    // 255.
    const int edge = static_cast<int>(AM_PixelMath::alphaOf(pixel)) * (255 - mask_[index]) >> 8;
    return std::min(edge * 255 * AM_PixelMath::toByte(strength) >> 8, 255);
}

// ---- The three passes ----

// Screens the colour onto what the pixel covers.
void AM_View_Shadow::paintHighlight(AM_Context& picture) {
    smearMask(picture, angle_ / 360.0f);
    AM_Pixel* pixels = picture.getPixels().pixels;
    for (std::size_t i = 0; i < mask_.size(); ++i) {
        const int cover = getEdgeCover(i, pixels[i], highlight_);
        if (cover == 0)
            continue;
        const AM_Pixel colour =
            getColour(0) ? getColour(0)->getPixelAtLocation(static_cast<float>(cover) / 255.0f)
                         : 0xFFFFFFFF;
        const auto light = AM_PixelMath::unpack(AM_PixelMath::scaleBy255ths(colour, cover));
        const auto [blue, green, red, alpha] = AM_PixelMath::unpack(pixels[i]);
        // Colours are limited by the pixel's alpha, not by 255, so the result cannot exceed it: at
        // alpha 200, an old 100 with 51 added becomes 120.
        const auto screen = [top = alpha](int old, int added) {
            return old + added * (top - old) / 255;
        };
        pixels[i] = AM_PixelMath::pack(screen(blue, light.blue), screen(green, light.green),
                                       screen(red, light.red), alpha);
    }
}

void AM_View_Shadow::paintShade(AM_Context& picture) {
    // Half a turn more reverses both sweeps, so the shade falls on the edges opposite to the
    // highlight.
    smearMask(picture, angle_ / 360.0f + 0.5f);
    AM_Pixel* pixels = picture.getPixels().pixels;
    for (std::size_t i = 0; i < mask_.size(); ++i) {
        // The share of the colour that remains: a cover of 51 leaves 204, which turns 100 into 80.
        const int left = 255 - getEdgeCover(i, pixels[i], shade_);
        pixels[i] = AM_PixelMath::mapColours(pixels[i], [=](int old) { return old * left / 255; });
    }
}

void AM_View_Shadow::paintShadow(AM_Context& picture) {
    const float angle = angle_ / 360.0f * radiansPerTurn;
    // Negative, because fillMask looks alpha up at the offset: to move the shadow right and down,
    // each pixel must look left and up. At 45 degrees, distance 3 and scale 1, both offsets are
    // -2.
    const float reach = -distance_ * picture.getScale();
    fillMask(picture, AM_PixelRect::truncate(std::sin(angle) * reach),
             AM_PixelRect::truncate(std::cos(angle) * reach));
    blurMask(1.0f - std::clamp(blur_, 0.0f, 1.0f), alpha_);
    AM_Pixel* pixels = picture.getPixels().pixels;
    // The shadow is the lower layer here, so it shows only as far as the pixel above lets it
    // through.
    for (std::size_t i = 0; i < mask_.size(); ++i)
        pixels[i] = AM_PixelMath::over(AM_PixelMath::pack(0, 0, 0, mask_[i]), pixels[i]);
}

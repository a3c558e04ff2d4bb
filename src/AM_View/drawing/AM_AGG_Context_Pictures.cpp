// Putting decoded pictures into a context: pixel for pixel, enlarged, or resampled.
#include "AM_View/drawing/AM_AGG_Context.h"
#include "AM_View/drawing/AM_PixelMap.h"
#include "AM_View/drawing/AM_PixelMath.h"

namespace {

// Calls put(destination, source, count) for the visible part of each of the picture's rows.
template <typename PutRow>
void putPictureRows(const AM_PixelMap& picture, const AM_PixelRect& place, const AM_PixelRect& clip,
                    const AM_PixelView& target, PutRow&& put) {
    const AM_PixelRect area =
        place.intersected({place.x, place.y, picture.width, picture.height}).intersected(clip);
    for (int y = area.y; y < area.bottom() && area.width > 0; ++y) {
        put(&target.at(area.x, y), picture.row(y - place.y) + (area.x - place.x), area.width);
    }
}

// Which pixel of a 2 x 2 block each pixel of its enlargement takes: 0 and 1 from the block's first
// row, 2 and 3 from its second.
constexpr std::string_view doubledBlock[] = {"0011", "0011", "2233", "2233"};
constexpr std::string_view enlargedBlock[] = {"00011", "00111", "02031", "22333", "22233"};

void copyBlocks(const AM_PixelMap& picture, const AM_Rect& rect,
                std::span<const std::string_view> block, const AM_PixelRect& clip,
                const AM_PixelView& target) {
    const int side = static_cast<int>(block.size());
    const AM_Rect source{0.0f, 0.0f, std::min(rect.width, static_cast<float>(picture.width)),
                         std::min(rect.height, static_cast<float>(picture.height))};
    const AM_Rect enlarged = source.translated(rect.position()).scaled(0.5f * side);
    const AM_PixelRect place = AM_PixelRect::enclosing(enlarged);
    const AM_PixelRect area = place.intersected(clip);
    for (int y = area.y; y < area.bottom(); ++y) {
        for (int x = area.x; x < area.right(); ++x) {
            const auto [blockX, column] = std::div(x - place.x, side);
            const auto [blockY, row] = std::div(y - place.y, side);
            const int corner = block[row][column] - '0';
            target.at(x, y) =
                picture.getPremultiplied(2 * blockX + corner % 2, 2 * blockY + corner / 2);
        }
    }
}

}  // namespace

void AM_AGG_Context::drawGraphic(const AM_PixelMap& picture, const AM_Rect& rect, float angle,
                                 float opacity) {
    drawResampled(picture, toDevice(rect), angle, opacity);
}

void AM_AGG_Context::drawGraphicAt(const AM_PixelMap& picture, const AM_Rect& rect) {
    drawGraphic(picture, rect, 0.0f, 1.0f);
}

void AM_AGG_Context::drawGraphicFitted(const AM_PixelMap& picture, const AM_Rect& rect) {
    const AM_PixelRect place = toWholePixels(rect);
    if (std::abs(place.width - picture.width) > 1 || std::abs(place.height - picture.height) > 1) {
        drawResampled(picture, place.toRect(), 0.0f, 1.0f);
    } else if (picture.hasAlpha) {
        blendGraphic(picture, rect);
    } else {
        copyGraphic(picture, rect);
    }
}

void AM_AGG_Context::drawResampled(const AM_PixelMap& picture, const AM_Rect& deviceRect,
                                   float angle, float opacity) {
    const auto strength = static_cast<uint32_t>(AM_PixelMath::toByte(opacity * 255.0f + 0.5f));
    if (deviceRect.isEmpty() || strength == 0) {
        return;
    }
    const AM_PixelRect area = AM_PixelRect::enclosing(deviceRect).intersected(getDeviceClip());
    const vec2 size{static_cast<float>(picture.width), static_cast<float>(picture.height)};
    const vec2 turn = unitVector(angle);
    // How the position in the picture moves with each pixel to the right, and downwards.
    const vec2 across = turn * (size.x / deviceRect.width);
    const vec2 down = normalOf(turn) * (size.y / deviceRect.height);
    const vec2 halfPixel{0.5f, 0.5f};
    const vec2 centre = deviceRect.centre() - halfPixel;

    const AM_PixelView target = getPixels();
    const auto fetch = [&](int x, int y) { return picture.getPremultiplied(x, y); };
    for (int y = area.y; y < area.bottom(); ++y) {
        const vec2 rowMiddle = size * 0.5f - halfPixel + down * (static_cast<float>(y) - centre.y);
        for (int x = area.x; x < area.right(); ++x) {
            const vec2 position = rowMiddle + across * (static_cast<float>(x) - centre.x);
            const AM_Pixel sample = AM_PixelMath::sampleBilinear(position, fetch);
            target.at(x, y) =
                AM_PixelMath::over(target.at(x, y), AM_PixelMath::scaleBy255ths(sample, strength));
        }
    }
}

void AM_AGG_Context::blendGraphic(const AM_PixelMap& picture, const AM_Rect& rect) {
    const auto blendRow = [](AM_Pixel* destination, const AM_Pixel* source, int count) {
        for (int i = 0; i < count; ++i) {
            const uint32_t alpha = AM_PixelMath::alphaOf(source[i]);
            if (alpha == AM_PixelMath::opaque) {
                destination[i] = source[i];
            } else if (alpha != 0) {
                destination[i] =
                    AM_PixelMath::over(destination[i], AM_PixelMath::premultiply(source[i]));
            }
        }
    };
    putPictureRows(picture, toWholePixels(rect), getDeviceClip(), getPixels(), blendRow);
}

void AM_AGG_Context::copyGraphic(const AM_PixelMap& picture, const AM_Rect& rect) {
    const auto copyRow = [&](AM_Pixel* destination, const AM_Pixel* source, int count) {
        if (picture.hasAlpha) {
            std::transform(source, source + count, destination, AM_PixelMath::premultiply);
        } else {
            std::copy_n(source, count, destination);
        }
    };
    putPictureRows(picture, toWholePixels(rect), getDeviceClip(), getPixels(), copyRow);
}

void AM_AGG_Context::copyGraphicDoubled(const AM_PixelMap& picture, const AM_Rect& rect) {
    copyBlocks(picture, rect, doubledBlock, getDeviceClip(), getPixels());
}

void AM_AGG_Context::copyGraphicEnlarged(const AM_PixelMap& picture, const AM_Rect& rect) {
    copyBlocks(picture, rect, enlargedBlock, getDeviceClip(), getPixels());
}

// A bitmap's name, and its adjustments applied to pixels.
#include "AM_View/graphics/AM_PngGraphic.h"

#include "AM_View/drawing/AM_PixelMath.h"
#include "AM_View/drawing/AM_ScriptOutput.h"

#include <array>

namespace {

// Long ones keep their extension: older skins hold its first letters.
std::string_view graphicNameOf(std::string_view fileName) {
    constexpr std::size_t extensionLength = 4;
    constexpr std::size_t longestShortened = 30;
    const std::string_view stem = fileName.substr(0, fileName.size() - extensionLength);
    const bool isShortened = fileName.size() > extensionLength &&
                             fileName.size() <= longestShortened && stem != emptySlotName;
    return isShortened ? stem : fileName;
}

std::array<int, 256> makeLevelTable(const AM_Adjustments& adjustments, float displayGamma) {
    constexpr double smallestGamma = 0.001;
    const double gain = std::exp2(adjustments.exposure / 3.0);
    const double exponent = 1.0 / std::max<double>(smallestGamma, adjustments.gamma + displayGamma);
    std::array<int, 256> table;
    for (std::size_t i = 0; i < table.size(); ++i) {
        const double level = (static_cast<double>(i) * gain + adjustments.offset) / 255.0;
        const double curved = std::pow(std::clamp(level, 0.0, 1.0), exponent);
        table[i] = AM_PixelMath::toByte(static_cast<float>(curved * 255.0 + 0.5));
    }
    return table;
}

AM_Pixel shiftStraightPixel(AM_Pixel pixel, const AM_HSV& shift) {
    const AM_HSV hsv = AM_RGBA::fromPixel(pixel | AM_PixelMath::alphaMask).toHsv();
    const AM_RGBA colour = AM_RGBA::fromHsv(hsv.shifted(shift));
    const auto byte = [](float channel) { return AM_PixelMath::toByte(channel * 255.0f + 0.5f); };
    return AM_PixelMath::pack(byte(colour.blue), byte(colour.green), byte(colour.red),
                              AM_PixelMath::unpack(pixel).alpha);
}

}  // namespace

AM_PngGraphic::AM_PngGraphic(iView_Owner* owner, std::string_view fileName, int id)
    : AM_Graphic(owner, id), fileName_(fileName) {
    nameAfterFile(graphicNameOf(fileName));
}

AM_PngGraphic* AM_PngGraphic::findByFileName(std::string_view fileName) {
    for (AM_Graphic& graphic : AM_Siblings<AM_Graphic>(this)) {
        auto* bitmap = dynamic_cast<AM_PngGraphic*>(&graphic);
        if (bitmap && bitmap->fileName_ == fileName) {
            return bitmap;
        }
    }
    return nullptr;
}

bool AM_PngGraphic::adjustPixels(std::span<AM_Pixel> pixels, float displayGamma) const {
    constexpr float gammaTolerance = 0.001f;
    const bool hasAlpha = AM_PixelMath::anyTransparent(pixels);
    if (std::abs(displayGamma - 1.0f) <= gammaTolerance && !hasAdjustments()) {
        return hasAlpha;
    }

    const AM_Adjustments adjustments = getAdjustments();
    const std::array<int, 256> levels = makeLevelTable(adjustments, displayGamma);
    for (AM_Pixel& pixel : pixels) {
        const int alpha = AM_PixelMath::unpack(pixel).alpha;
        AM_Pixel straight = AM_PixelMath::mapColours(pixel, [&](int channel) {
            return levels[static_cast<std::size_t>(
                AM_PixelMath::unpremultiplyChannel(channel, alpha))];
        });
        if (adjustments.changesHsv()) {
            straight = shiftStraightPixel(straight, adjustments.hsvShift());
        }
        pixel = AM_PixelMath::premultiply(straight);
    }
    return hasAlpha;
}

// PNG files and measurements of drawn pixels.
#include "support/editor/Picture.h"

#include "AM_View/drawing/AM_PixelMath.h"

#include <cstdlib>
#include <png.h>

bool writePng(const AM_PixelView& pixels, const std::filesystem::path& file) {
    std::vector<AM_Pixel> straight;
    for (int y = 0; y < pixels.height; ++y) {
        for (const AM_Pixel pixel : std::span(pixels.row(y), pixels.width)) {
            straight.push_back(AM_PixelMath::mapColours(pixel, [pixel](int channel) {
                return AM_PixelMath::unpremultiplyChannel(channel, AM_PixelMath::alphaOf(pixel));
            }));
        }
    }
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    image.width = pixels.width;
    image.height = pixels.height;
    image.format = PNG_FORMAT_BGRA;
    return png_image_write_to_file(&image, file.c_str(), 0, straight.data(), 0, nullptr) != 0;
}

void showPicture(AM_Context& context, std::string_view name) {
    if (const char* folder = std::getenv("VANTOR_PICTURES")) {
        writePng(context, std::filesystem::path(folder) / (std::string(name) + ".png"));
    }
}

double coveredArea(const AM_Context& context) {
    double sum = 0.0;
    for (int y = 0; y < context.getHeight(); ++y) {
        for (int x = 0; x < context.getWidth(); ++x) {
            sum += AM_PixelMath::alphaOf(context.getPixel(x, y));
        }
    }
    return sum / AM_PixelMath::opaque;
}

AM_PixelRect paintedBounds(const AM_Context& context) {
    int left = context.getWidth(), top = context.getHeight(), right = 0, bottom = 0;
    for (int y = 0; y < context.getHeight(); ++y) {
        for (int x = 0; x < context.getWidth(); ++x) {
            if (context.getPixel(x, y) != 0) {
                left = std::min(left, x);
                top = std::min(top, y);
                right = std::max(right, x + 1);
                bottom = std::max(bottom, y + 1);
            }
        }
    }
    return right == 0 ? AM_PixelRect{} : AM_PixelRect::fromEdges(left, top, right, bottom);
}

int largestDifference(const AM_Context& first, const AM_Context& second) {
    int largest = 0;
    for (int y = 0; y < std::max(first.getHeight(), second.getHeight()); ++y) {
        for (int x = 0; x < std::max(first.getWidth(), second.getWidth()); ++x) {
            const AM_PixelMath::Channels a = AM_PixelMath::unpack(first.getPixel(x, y));
            const AM_PixelMath::Channels b = AM_PixelMath::unpack(second.getPixel(x, y));
            largest = std::max({largest, std::abs(a.blue - b.blue), std::abs(a.green - b.green),
                                std::abs(a.red - b.red), std::abs(a.alpha - b.alpha)});
        }
    }
    return largest;
}

// Decoding PNG files through libpng, and sharing the results.
#include "AM_View/graphics/AM_PixelMapCache.h"

#include "AM_STD/AM_Trace.h"

#include <cstdio>
#include <map>
#include <mutex>
#include <png.h>

namespace {

// libpng leaves a failed call by longjmp: no object with a destructor may be alive in a function
// that calls it, so all that needs freeing lives here.
class PngDecoder {
public:
    PngDecoder(std::FILE* file, std::uintmax_t length) : file_(file), length_(length) {}
    ~PngDecoder() {
        png_destroy_read_struct(&png_, &info_, nullptr);
        std::fclose(file_);
    }
    PngDecoder(const PngDecoder&) = delete;
    PngDecoder& operator=(const PngDecoder&) = delete;

    bool decode(AM_PixelMap& picture, double displayGamma) {
        if (!info_) {
            return false;
        }
        if (setjmp(png_jmpbuf(png_))) {
            return false;
        }
        leaveOutTexts();
        png_init_io(png_, file_);
        png_read_info(png_, info_);
        askForEightBitPixels();
        askForGamma(displayGamma);
        return readRows(picture);
    }

private:
    static constexpr double usualFileGamma = 0.45455;
    static constexpr std::size_t mostPixels = std::size_t{1} << 26;

    // And all else that only says something about the picture: libpng would make room for as much
    // as the file announces.
    void leaveOutTexts() {
        constexpr int allButPixels = -1;
        constexpr png_byte gammas[] = "gAMA\0sRGB";
        png_set_keep_unknown_chunks(png_, PNG_HANDLE_CHUNK_NEVER, nullptr, allButPixels);
        png_set_keep_unknown_chunks(png_, PNG_HANDLE_CHUNK_AS_DEFAULT, gammas, 2);
    }

    void askForEightBitPixels() {
        png_set_expand(png_);
        png_set_strip_16(png_);
        png_set_gray_to_rgb(png_);
        png_set_bgr(png_);
        png_set_add_alpha(png_, AM_PixelMath::opaque, PNG_FILLER_AFTER);
    }

    void askForGamma(double displayGamma) {
        double fileGamma = usualFileGamma;
        if (!png_get_valid(png_, info_, PNG_INFO_sRGB)) {
            png_get_gAMA(png_, info_, &fileGamma);
        }
        png_set_gamma(png_, displayGamma, fileGamma);
    }

    bool readRows(AM_PixelMap& picture) {
        const std::size_t width = png_get_image_width(png_, info_);
        const std::size_t height = png_get_image_height(png_, info_);
        // A cut file announces its pixels too, but no file packs more into a byte.
        constexpr std::uintmax_t mostPerPackedByte = 1032;
        if (width * height > mostPixels ||
            png_get_rowbytes(png_, info_) * height > length_ * mostPerPackedByte) {
            return false;
        }
        const int passes = png_set_interlace_handling(png_);
        png_read_update_info(png_, info_);
        if (png_get_rowbytes(png_, info_) != width * sizeof(AM_Pixel)) {
            return false;
        }

        picture.width = static_cast<int>(width);
        picture.height = static_cast<int>(height);
        picture.pixels.resize(width * height);
        for (int pass = 0; pass < passes; ++pass) {
            for (std::size_t y = 0; y < height; ++y) {
                png_read_row(png_, reinterpret_cast<png_bytep>(&picture.pixels[y * width]),
                             nullptr);
            }
        }
        picture.hasAlpha = AM_PixelMath::anyTransparent(picture.pixels);
        return true;
    }

    std::FILE* file_;
    std::uintmax_t length_;
    // The library's own handlers would print to the host's output.
    png_structp png_ = png_create_read_struct(
        PNG_LIBPNG_VER_STRING, nullptr,
        [](png_structp png, png_const_charp) { png_longjmp(png, 1); },
        [](png_structp, png_const_charp) {});
    png_infop info_ = png_create_info_struct(png_);
};

std::shared_ptr<const AM_PixelMap> decodePngFile(const AM_ImageRequest& request) {
    std::error_code error;
    std::FILE* file = std::filesystem::is_regular_file(request.file, error)
                          ? std::fopen(request.file.c_str(), "rbe")
                          : nullptr;
    if (!file) {
        AM_STD::trace("Can't open '%s'", request.file);
        return nullptr;
    }
    auto picture = std::make_shared<AM_PixelMap>();
    if (!PngDecoder(file, std::filesystem::file_size(request.file, error))
             .decode(*picture, request.displayGamma)) {
        AM_STD::trace("problem reading '%s'", request.file);
        return nullptr;
    }
    return picture;
}

// Never held while a file is decoded, so that a worker can't hold up the painting.
std::mutex cachedPicturesMutex;
std::map<std::pair<std::string, float>, std::weak_ptr<const AM_PixelMap>> cachedPictures;

}  // namespace

namespace AM_PixelMapCache {

std::shared_ptr<const AM_PixelMap> find(const AM_ImageRequest& request) {
    const std::lock_guard lock(cachedPicturesMutex);
    const auto entry = cachedPictures.find({request.file.native(), request.displayGamma});
    return entry == cachedPictures.end() ? nullptr : entry->second.lock();
}

std::shared_ptr<const AM_PixelMap> load(const AM_ImageRequest& request) {
    if (auto known = find(request)) {
        return known;
    }
    std::shared_ptr<const AM_PixelMap> picture = decodePngFile(request);
    if (!picture) {
        return nullptr;
    }

    const std::lock_guard lock(cachedPicturesMutex);
    std::erase_if(cachedPictures, [](const auto& entry) { return entry.second.expired(); });
    auto& entry = cachedPictures[{request.file.native(), request.displayGamma}];
    if (auto decodedMeanwhile = entry.lock()) {
        return decodedMeanwhile;
    }
    entry = picture;
    return picture;
}

}  // namespace AM_PixelMapCache

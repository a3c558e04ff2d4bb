// Laying out a line of text, and painting it from kept coverage.
#include "AM_View/drawing/AM_GlyphCache.h"

#include "AM_STD/AM_Trace.h"
#include "AM_View/drawing/AM_PixelMath.h"

#include <atomic>
#include <utf8.h>

namespace {

constexpr std::size_t mostFaces = 32;
constexpr std::size_t mostGlyphBytes = 8 << 20;
constexpr float smallestEm = 0.25f;  // pixels
constexpr float largestEm = 2048.0f;

constexpr const char* systemFace = "/usr/share/fonts/truetype/l_10646.ttf";
constexpr const char* shippedFace = "Vera.ttf";
// So that an editor without its data folder can still say so.
constexpr const char* lastResortFaces[] = {
    "/usr/share/fonts/truetype/ttf-bitstream-vera/Vera.ttf",
    "/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf",
    "/usr/share/fonts/dejavu-sans-fonts/DejaVuSans.ttf",
    "/usr/share/fonts/TTF/DejaVuSans.ttf",
};

struct SharedFontState {
    std::mutex mutex;
    std::weak_ptr<AM_GlyphCache> cache;
    std::filesystem::path folder;
    std::atomic<int> folderRevision = 0;
};
SharedFontState sharedFontState;

std::unique_ptr<AM_Typeface> openDefaultFace() {
    std::vector<std::string> files = {systemFace};
    if (const std::lock_guard lock(sharedFontState.mutex); !sharedFontState.folder.empty()) {
        files.push_back(sharedFontState.folder / shippedFace);
    }
    files.insert(files.end(), std::begin(lastResortFaces), std::end(lastResortFaces));
    for (const std::string& file : files) {
        std::error_code error;
        if (auto typeface =
                std::filesystem::exists(file, error) ? AM_Typeface::open(file) : nullptr) {
            if (file.ends_with(shippedFace)) {
                AM_STD::trace("using VERA!");
            }
            return typeface;
        }
    }
    return nullptr;
}

void paintCoverage(const AM_Typeface::Coverage& coverage, int x, int y, AM_Pixel colour,
                   const AM_PixelView& target, const AM_PixelRect& clip) {
    const AM_PixelRect placed{x + coverage.bounds.x, y + coverage.bounds.y, coverage.bounds.width,
                              coverage.bounds.height};
    const AM_PixelRect area = placed.intersected(clip);
    for (int row = area.y; row < area.bottom(); ++row) {
        const uint8_t* values = coverage.values.data() + (row - placed.y) * placed.width;
        AM_Pixel* pixels = target.row(row);
        for (int column = area.x; column < area.right(); ++column) {
            if (const uint8_t value = values[column - placed.x]) {
                pixels[column] =
                    AM_PixelMath::over(pixels[column], AM_PixelMath::scaleBy255ths(colour, value));
            }
        }
    }
}

}  // namespace

std::shared_ptr<AM_GlyphCache> AM_GlyphCache::acquire() {
    const std::lock_guard lock(sharedFontState.mutex);
    std::shared_ptr<AM_GlyphCache> cache = sharedFontState.cache.lock();
    if (!cache) {
        sharedFontState.cache = cache = std::make_shared<AM_GlyphCache>();
    }
    return cache;
}

void AM_GlyphCache::setFontFolder(const std::filesystem::path& folder) {
    const std::lock_guard lock(sharedFontState.mutex);
    if (folder != sharedFontState.folder) {
        sharedFontState.folder = folder;
        ++sharedFontState.folderRevision;
    }
}

AM_GlyphCache::Face& AM_GlyphCache::findFace(std::string_view file) {
    const int revision = sharedFontState.folderRevision;
    if (revision != fontFolderRevision_ || faces_.size() > mostFaces ||
        bytesHeld_ > mostGlyphBytes) {
        faces_.clear();
        bytesHeld_ = 0;
        fontFolderRevision_ = revision;
    }
    if (const auto known = faces_.find(file); known != faces_.end()) {
        return known->second;
    }

    Face& face = faces_[std::string(file)];
    face.typeface = file.empty() ? openDefaultFace() : AM_Typeface::open(std::string(file));
    if (!face.typeface) {
        AM_STD::trace("No load font, arrrgh! %s", file);
    }
    return face;
}

// Calls visit(typeface, glyph, pen) for each glyph and answers where the pen ends, in quarters.
template <typename Visit>
int64_t AM_GlyphCache::layOut(const Style& style, std::string_view text, Visit&& visit) {
    if (text.empty() || !(style.size.pixels >= smallestEm && style.size.pixels <= largestEm)) {
        return 0;
    }
    std::string mended;
    if (!utf8::is_valid(text.begin(), text.end())) {
        text = mended = utf8::replace_invalid(std::string(text));
    }
    const std::lock_guard lock(mutex_);
    Face& face = findFace(style.file);
    if (!face.typeface) {
        return 0;
    }

    auto& glyphs = face.sizes[style.size];
    int64_t pen = 0;
    unsigned previous = 0;
    for (auto position = text.begin(); position != text.end();) {
        const auto [entry, isNew] = glyphs.try_emplace(utf8::unchecked::next(position));
        Glyph& glyph = entry->second;
        if (isNew) {
            glyph.index = face.typeface->findGlyph(entry->first);
            glyph.advance = face.typeface->getAdvance(glyph.index, style.size);
            bytesHeld_ += sizeof(Glyph);
        }
        if (glyph.index != 0) {
            pen += previous ? face.typeface->getKerning(previous, glyph.index, style.size) : 0;
            visit(*face.typeface, glyph, pen);
            pen += glyph.advance;
            previous = glyph.index;
        }
    }
    return pen;
}

float AM_GlyphCache::measure(const Style& style, std::string_view text) {
    const int64_t quarters = layOut(style, text, [](AM_Typeface&, Glyph&, int64_t) {});
    return static_cast<float>(quarters) / AM_Typeface::quartersPerPixel;
}

void AM_GlyphCache::draw(const Style& style, std::string_view text, int x, int y, AM_Pixel colour,
                         const AM_PixelView& target, const AM_PixelRect& clip) {
    const auto reach = static_cast<int64_t>(2.0f * std::fmin(style.size.pixels, largestEm));
    layOut(style, text, [&](AM_Typeface& typeface, Glyph& glyph, int64_t pen) {
        const int64_t quarters = pen & (AM_Typeface::quartersPerPixel - 1);
        const int64_t column = x + (pen - quarters) / AM_Typeface::quartersPerPixel;
        if (column + reach < clip.x || column - reach > clip.right()) {
            return;
        }
        auto& coverage = glyph.coverage[static_cast<std::size_t>(quarters)];
        if (!coverage) {
            coverage = typeface.render(glyph.index, style.size, static_cast<int>(quarters));
            bytesHeld_ += coverage->values.size();
        }
        paintCoverage(*coverage, static_cast<int>(column), y, colour, target, clip);
    });
}

// Laying out a line of text, and painting it from kept coverage.
#include "AM_View/drawing/AM_GlyphCache.h"

#include "AM_STD/AM_Trace.h"
#include "AM_View/drawing/AM_PixelMath.h"

#include <atomic>
#include <utf8.h>
#include <utf8proc.h>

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

// Of the box that stands for a character.
constexpr float boxWidth = 0.5f;  // times the em
constexpr float boxHeight = 0.7f;
constexpr float boxLine = 0.07f;

int toPixels(float length) {
    return std::max(static_cast<int>(std::lround(length)), 1);
}

AM_Typeface::Coverage drawBox(float em) {
    const int line = toPixels(em * boxLine);
    const int width = toPixels(em * boxWidth);
    const int height = toPixels(em * boxHeight);
    AM_Typeface::Coverage box{{line, -height, width, height}, {}};
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
            const int toEdge = std::min({x, y, width - 1 - x, height - 1 - y});
            box.values.push_back(toEdge < line ? 255 : 0);
        }
    }
    return box;
}

// Marks of direction, joiners, line ends: a box for them would be wrong.
bool isInvisible(char32_t character) {
    const auto code = static_cast<utf8proc_int32_t>(character);
    return utf8proc_get_property(code)->ignorable ||
           utf8proc_category(code) == UTF8PROC_CATEGORY_CC;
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

int AM_GlyphCache::getFontRevision() {
    std::shared_ptr<AM_GlyphCache> cache;
    if (const std::lock_guard lock(sharedFontState.mutex); true) {
        cache = sharedFontState.cache.lock();
    }
    if (!cache) {
        return 0;
    }
    const std::lock_guard lock(cache->mutex_);
    return cache->systemFonts_.getRevision();
}

void AM_GlyphCache::identify(Glyph& glyph, char32_t character, const Face& face,
                             const AM_Typeface::Size& size) {
    glyph = {.typeface = face.typeface.get(), .isFinal = true};
    if (glyph.typeface->findGlyph(character) == 0) {
        glyph.typeface = nullptr;
        if (isInvisible(character)) {
            return;
        }
        const std::optional<AM_Typeface*> found = systemFonts_.find(character);
        glyph.isFinal = found.has_value();
        glyph.typeface = found.value_or(nullptr);
    }
    if (glyph.typeface) {
        glyph.index = glyph.typeface->findGlyph(character);
        glyph.advance = glyph.typeface->getAdvance(glyph.index, size);
    } else {
        glyph.advance = (toPixels(size.pixels * boxWidth) + 2 * toPixels(size.pixels * boxLine)) *
                        AM_Typeface::quartersPerPixel;
    }
}

// Calls visit(character, glyph, pen) for each glyph from the left, and answers where the pen ends,
// in quarters.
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
    line_.clear();
    for (auto position = text.begin(); position != text.end();) {
        const auto offset = static_cast<std::size_t>(position - text.begin());
        line_.push_back({utf8::unchecked::next(position), offset});
    }
    orderForScreen(line_);

    int64_t pen = 0;
    const Glyph* previous = nullptr;
    for (const AM_TextCharacter& character : line_) {
        const auto [entry, isNew] = glyphs.try_emplace(character.code);
        Glyph& glyph = entry->second;
        bytesHeld_ += isNew ? sizeof(Glyph) : 0;
        if (!glyph.isFinal) {
            identify(glyph, character.code, face, style.size);
        }
        if (previous && glyph.typeface == previous->typeface && glyph.typeface) {
            pen += glyph.typeface->getKerning(previous->index, glyph.index, style.size);
        }
        visit(character, glyph, pen);
        pen += glyph.advance;
        previous = glyph.advance != 0 || glyph.typeface ? &glyph : previous;
    }
    return pen;
}

float AM_GlyphCache::measure(const Style& style, std::string_view text) {
    const int64_t quarters = layOut(style, text, [](auto&, Glyph&, int64_t) {});
    return static_cast<float>(quarters) / AM_Typeface::quartersPerPixel;
}

std::vector<float> AM_GlyphCache::findCarets(const Style& style, std::string_view text) {
    std::vector<float> carets(text.size() + 1);
    std::size_t last = 0;
    layOut(style, text, [&](const AM_TextCharacter& character, Glyph& glyph, int64_t pen) {
        const float left = static_cast<float>(pen) / AM_Typeface::quartersPerPixel;
        const float right = static_cast<float>(pen + glyph.advance) / AM_Typeface::quartersPerPixel;
        if (character.offset < text.size()) {
            carets[character.offset] = character.runsLeft ? right : left;
        }
        if (character.offset >= last) {
            last = character.offset;
            carets.back() = character.runsLeft ? left : right;
        }
    });
    return carets;
}

void AM_GlyphCache::draw(const Style& style, std::string_view text, int x, int y, AM_Pixel colour,
                         const AM_PixelView& target, const AM_PixelRect& clip) {
    const auto reach = static_cast<int64_t>(2.0f * std::fmin(style.size.pixels, largestEm));
    layOut(style, text, [&](auto&, Glyph& glyph, int64_t pen) {
        const int64_t quarters = pen & (AM_Typeface::quartersPerPixel - 1);
        const int64_t column = x + (pen - quarters) / AM_Typeface::quartersPerPixel;
        if (column + reach < clip.x || column - reach > clip.right()) {
            return;
        }
        auto& coverage = glyph.coverage[static_cast<std::size_t>(quarters)];
        if (!coverage) {
            coverage = glyph.typeface       ? glyph.typeface->render(glyph.index, style.size,
                                                                     static_cast<int>(quarters))
                       : glyph.advance != 0 ? drawBox(style.size.pixels)
                                            : AM_Typeface::Coverage{};
            bytesHeld_ += coverage->values.size();
        }
        paintCoverage(*coverage, static_cast<int>(column), y, colour, target, clip);
    });
}

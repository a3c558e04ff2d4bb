// FreeType gives the outlines; AGG boldens and rasterizes them.
#include "AM_View/drawing/AM_Typeface.h"

#include <agg_conv_contour.h>
#include <agg_conv_curve.h>
#include <agg_path_storage.h>
#include <agg_rasterizer_scanline_aa.h>
#include <agg_scanline_u.h>
#include <freetype/freetype.h>
#include <freetype/ftoutln.h>
#include <span>

namespace {

// Opens font faces, measures their glyphs and renders them as coverage, one byte per pixel.
// getAdvance and render first call load, which sets the face's size and leaves the glyph in the
// face's only slot, so the result has to be used before the next load. Smooth glyphs are loaded
// enlarged, and their outline passes through GlyphPath and AGG's converters to sweepCoverage; the
// others are rendered by FreeType with one bit per pixel. Advances and kerning are counted in
// steps of 1 / quartersPerPixel either way.
constexpr int unitsPerFreeTypePixel = 64;
// Also keeps width * height within an int: 4096 * 4096 is 16,777,216.
constexpr int largestGlyphSide = 4096;

int oversamplingOf(const AM_Typeface::Size& size) {
    return size.isSmooth ? AM_Typeface::quartersPerPixel : 1;
}

// Collects an oversampled outline in pixels, with y downwards.
struct GlyphPath {
    agg::path_storage path;
    double shift = 0.0;

    static constexpr double pixelsPerUnit =
        1.0 / (unitsPerFreeTypePixel * AM_Typeface::quartersPerPixel);

    // Static, as FreeType calls plain functions and hands the object back as a pointer. AGG wants
    // a curve's command on its control points as well as its end, so each point gets the same one.
    // Returning 0 lets FreeType go on.
    static int add(void* self, unsigned command, std::initializer_list<const FT_Vector*> points) {
        auto& glyph = *static_cast<GlyphPath*>(self);
        // FreeType doesn't announce the end of a contour, so the next one's start closes it, and
        // read closes the last.
        if (command == agg::path_cmd_move_to) {
            glyph.path.close_polygon();
        }
        for (const FT_Vector* point : points) {
            glyph.path.vertices().add_vertex(
                static_cast<double>(point->x) * pixelsPerUnit + glyph.shift,
                static_cast<double>(-point->y) * pixelsPerUnit, command);
        }
        return 0;
    }

    void read(FT_Outline& outline) {
        using At = const FT_Vector*;
        const FT_Outline_Funcs steps = {
            [](At to, void* self) { return add(self, agg::path_cmd_move_to, {to}); },
            [](At to, void* self) { return add(self, agg::path_cmd_line_to, {to}); },
            [](At control, At to, void* self) {
                return add(self, agg::path_cmd_curve3, {control, to});
            },
            [](At control1, At control2, At to, void* self) {
                return add(self, agg::path_cmd_curve4, {control1, control2, to});
            },
            0,
            0};
        FT_Outline_Decompose(&outline, &steps, this);
        path.close_polygon();
    }
};

AM_Typeface::Coverage makeEmptyCoverage(const AM_PixelRect& bounds) {
    if (bounds.width > largestGlyphSide || bounds.height > largestGlyphSide) {
        return {};
    }
    return {bounds, std::vector<uint8_t>(static_cast<std::size_t>(bounds.width * bounds.height))};
}

AM_Typeface::Coverage sweepCoverage(agg::rasterizer_scanline_aa<>& rasterizer) {
    if (!rasterizer.rewind_scanlines()) {
        return {};
    }
    // The rasterizer's largest x and y still belong to the glyph, hence the 1.
    AM_Typeface::Coverage coverage = makeEmptyCoverage(AM_PixelRect::fromEdges(
        rasterizer.min_x(), rasterizer.min_y(), rasterizer.max_x() + 1, rasterizer.max_y() + 1));
    const AM_PixelRect& bounds = coverage.bounds;
    agg::scanline_u8 scanline;
    scanline.reset(rasterizer.min_x(), rasterizer.max_x());
    // A glyph that was too large has empty bounds and no bytes to copy into, so this is tested
    // first.
    while (!bounds.isEmpty() && rasterizer.sweep_scanline(scanline)) {
        uint8_t* row = coverage.values.data() + (scanline.y() - bounds.y) * bounds.width;
        // Pixels outside the spans keep the 0 that they were made with.
        for (const auto& span : std::span(scanline.begin(), scanline.num_spans())) {
            std::copy_n(span.covers, span.len, row + (span.x - bounds.x));
        }
    }
    return coverage;
}

AM_Typeface::Coverage renderOutline(FT_Outline& outline, double shift, double boldening) {
    constexpr double curveFineness = 4.0;
    GlyphPath glyph{.path = {}, .shift = shift};
    glyph.read(outline);

    // Curves become lines before the contour is moved, or their control points would be moved like
    // corners.
    agg::conv_curve curves(glyph.path);
    curves.approximation_scale(curveFineness);
    // TrueType and PostScript outlines run in opposite directions.
    const bool isTrueType = FT_Outline_Get_Orientation(&outline) == FT_ORIENTATION_TRUETYPE;
    agg::conv_contour contour(curves);
    // AGG would detect the direction contour by contour and widen holes too. With one sign for the
    // whole glyph, holes shrink as the strokes grow.
    contour.auto_detect_orientation(false);
    // AGG moves an outline by half of the width, so doubling it moves the edge by the boldening
    // itself.
    contour.width((isTrueType ? 2.0 : -2.0) * boldening);

    agg::rasterizer_scanline_aa<> rasterizer;
    rasterizer.clip_box(-largestGlyphSide, -largestGlyphSide, largestGlyphSide, largestGlyphSide);
    rasterizer.add_path(contour);
    return sweepCoverage(rasterizer);
}

AM_Typeface::Coverage renderOneBit(FT_GlyphSlot slot) {
    // A reference, so that it shows what FT_Render_Glyph puts into the slot on the next line.
    const FT_Bitmap& bitmap = slot->bitmap;
    if (FT_Render_Glyph(slot, FT_RENDER_MODE_MONO) != 0 ||
        bitmap.pixel_mode != FT_PIXEL_MODE_MONO) {
        return {};
    }
    AM_Typeface::Coverage coverage =
        makeEmptyCoverage({slot->bitmap_left, -slot->bitmap_top, static_cast<int>(bitmap.width),
                           static_cast<int>(bitmap.rows)});
    uint8_t* value = coverage.values.data();
    for (int y = 0; y < coverage.bounds.height; ++y) {
        // The highest bit is the leftmost pixel: x 10 is in byte 1 under the mask 0x20. Rows are
        // pitch bytes apart, which can be more than their pixels need.
        for (int x = 0; x < coverage.bounds.width; ++x) {
            *value++ = bitmap.buffer[y * bitmap.pitch + x / 8] & (0x80 >> x % 8) ? 255 : 0;
        }
    }
    return coverage;
}

}  // namespace

std::unique_ptr<AM_Typeface> AM_Typeface::open(const std::string& file) {
    constexpr std::uint64_t longestFont = 256 << 20;
    std::unique_ptr<AM_Typeface> typeface(new AM_Typeface);
    // FreeType reads from these bytes as long as the face exists, without copying them, so the
    // typeface has to keep them.
    const AM_FileView::Buffer& bytes = typeface->bytes_ =
        AM_FileView::FileMap::open(file, longestFont);
    if (!bytes || FT_Init_FreeType(&typeface->library_) != 0 ||
        FT_New_Memory_Face(typeface->library_, reinterpret_cast<const FT_Byte*>(bytes.data()),
                           static_cast<FT_Long>(bytes.size()), 0, &typeface->face_) != 0 ||
        !FT_IS_SCALABLE(typeface->face_)) {
        return nullptr;
    }
    return typeface;
}

std::unique_ptr<AM_Typeface> AM_Typeface::openInstalled(const std::string& file, int face) {
    // Each typeface has a library of its own, so that one can be opened on a thread while others
    // are in use.
    std::unique_ptr<AM_Typeface> typeface(new AM_Typeface);
    if (FT_Init_FreeType(&typeface->library_) != 0 ||
        FT_New_Face(typeface->library_, file.c_str(), face, &typeface->face_) != 0 ||
        !FT_IS_SCALABLE(typeface->face_)) {
        return nullptr;
    }
    return typeface;
}

// The face goes with its library.
AM_Typeface::~AM_Typeface() {
    FT_Done_FreeType(library_);
}

unsigned AM_Typeface::findGlyph(char32_t character) const {
    return FT_Get_Char_Index(face_, character);
}

bool AM_Typeface::load(unsigned glyph, const Size& size) {
    // In 64ths of an enlarged pixel: 12 pixels without smoothing give 768. With a resolution of 0
    // FreeType takes 72 dpi, where a point is a pixel.
    const long characterSize =
        std::lround(size.pixels * static_cast<float>(oversamplingOf(size) * unitsPerFreeTypePixel));
    if (characterSize != characterSize_) {
        if (FT_Set_Char_Size(face_, 0, characterSize, 0, 0) != 0) {
            return false;
        }
        // Noted only after success, so that a size that failed is tried again.
        characterSize_ = characterSize;
    }
    const int target = size.isSmooth ? FT_LOAD_TARGET_NORMAL : FT_LOAD_TARGET_MONO;
    return FT_Load_Glyph(face_, glyph, FT_LOAD_NO_BITMAP | target) == 0;
}

int AM_Typeface::getAdvance(unsigned glyph, const Size& size) {
    if (!load(glyph, size)) {
        return 0;
    }
    // Rounds to whole enlarged pixels: 800 / 64 is 12.5 and gives 13. Smooth ones are steps
    // already; the others are multiplied up to them.
    const long steps =
        (face_->glyph->advance.x + unitsPerFreeTypePixel / 2) / unitsPerFreeTypePixel;
    return static_cast<int>(steps) * (quartersPerPixel / oversamplingOf(size));
}

int AM_Typeface::getKerning(unsigned left, unsigned right, const Size& size) const {
    FT_Vector kerning;
    if (!FT_HAS_KERNING(face_) ||
        FT_Get_Kerning(face_, left, right, FT_KERNING_UNSCALED, &kerning) != 0) {
        return 0;
    }
    const float pixels = static_cast<float>(kerning.x) * size.pixels / face_->units_per_EM;
    const long steps = std::lround(pixels * static_cast<float>(oversamplingOf(size)));
    return static_cast<int>(steps) * (quartersPerPixel / oversamplingOf(size));
}

// The shift by quarters applies to smooth glyphs only; one-bit glyphs stay on whole pixels.
AM_Typeface::Coverage AM_Typeface::render(unsigned glyph, const Size& size, int quarters) {
    if (!load(glyph, size) || face_->glyph->format != FT_GLYPH_FORMAT_OUTLINE) {
        return {};
    }
    if (!size.isSmooth) {
        return renderOneBit(face_->glyph);
    }
    return renderOutline(face_->glyph->outline, static_cast<double>(quarters) / quartersPerPixel,
                         size.boldening);
}

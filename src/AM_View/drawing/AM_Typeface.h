// One font file: the advances, kerning and coverage of its glyphs, straight from FreeType.
#pragma once

#include "AM_Files/AM_FileView.h"
#include "Platform/AM_Geometry.h"

#include <memory>
#include <string>
#include <vector>

struct FT_FaceRec_;
struct FT_LibraryRec_;

// Smooth glyphs are hinted at four times their size, so they keep their shapes and stand on
// quarters of pixels. The others are FreeType's own one-bit pictures. One thread at a time.
class AM_Typeface {
public:
    static constexpr int quartersPerPixel = 4;

    struct Size {
        float pixels = 0.0f;     // of an em
        float boldening = 0.0f;  // how far smooth outlines are pushed outwards, in pixels
        bool isSmooth = true;

        auto operator<=>(const Size&) const = default;
    };
    struct Coverage {
        AM_PixelRect bounds;  // from the pen, which stands on the baseline
        std::vector<uint8_t> values;
    };

    // Null when the file is no font.
    static std::unique_ptr<AM_Typeface> open(const std::string& file);
    // One of the faces of a file that the system looks after: only what is drawn is read from it.
    static std::unique_ptr<AM_Typeface> openInstalled(const std::string& file, int face);
    ~AM_Typeface();
    AM_Typeface(const AM_Typeface&) = delete;
    AM_Typeface& operator=(const AM_Typeface&) = delete;

    // 0 when the face lacks the character.
    unsigned findGlyph(char32_t character) const;
    // Both in quarters of pixels.
    int getAdvance(unsigned glyph, const Size& size);
    int getKerning(unsigned left, unsigned right, const Size& size) const;
    // With the pen so many quarters right of a pixel's edge.
    Coverage render(unsigned glyph, const Size& size, int quarters);

private:
    AM_Typeface() = default;
    bool load(unsigned glyph, const Size& size);

    AM_FileView::Buffer bytes_;
    FT_LibraryRec_* library_ = nullptr;
    FT_FaceRec_* face_ = nullptr;
    long characterSize_ = 0;
};

// Walks FreeType's outlines of the letters.
#include "drawing/Lettering.h"

#include <fmt/format.h>
#include <ft2build.h>
#include <memory>
#include <stdexcept>
#include FT_FREETYPE_H
#include FT_OUTLINE_H

namespace {

// Turns a word into SVG path data: FreeType walks the outline of each letter and calls the pen,
// which appends to one string. Letters are loaded in font units, and the pen scales and places
// them and turns them over, as y points up in a font. The word is gone through twice, first to
// find where it starts and then to draw it.
struct LetteringPen {
    Point origin;
    double scale = 1;
    std::string path = {};

    template <char command, typename... Vectors>
    static int add(void* self, Vectors... vectors) {
        // FreeType hands back the pointer given to FT_Outline_Decompose. Returning anything but 0
        // would end the walk.
        auto& pen = *static_cast<LetteringPen*>(self);
        pen.path += command;
        for (const FT_Vector* vector : {vectors...}) {
            pen.path += fmt::format("{:.2f} {:.2f} ", pen.origin.x + pen.scale * double(vector->x),
                                    pen.origin.y - pen.scale * double(vector->y));
        }
        return 0;
    }
};

constexpr FT_Outline_Funcs penStrokes{
    [](auto to, void* pen) { return LetteringPen::add<'M'>(pen, to); },
    [](auto to, void* pen) { return LetteringPen::add<'L'>(pen, to); },
    [](auto handle, auto to, void* pen) { return LetteringPen::add<'Q'>(pen, handle, to); },
    [](auto first, auto second, auto to, void* pen) {
        return LetteringPen::add<'C'>(pen, first, second, to);
    },
    0,
    0};

void checkFont(FT_Error error) {
    if (error)
        throw std::runtime_error("can't read " LETTERING_FONT);
}

}  // namespace

std::string letteringOutline(std::string_view text, Point middle, double size) {
    FT_Library library = nullptr;
    checkFont(FT_Init_FreeType(&library));
    // Frees the library on every way out, also when a later check throws. The face goes with it
    // and needs no release of its own.
    const std::unique_ptr<FT_LibraryRec_, decltype(&FT_Done_FreeType)> owner(library,
                                                                             FT_Done_FreeType);
    FT_Face face = nullptr;
    checkFont(FT_New_Face(library, LETTERING_FONT, 0, &face));

    LetteringPen pen{middle, size / face->units_per_EM};
    const auto loadAndMeasure = [&](char letter) {
        // Each load replaces the glyph in the face, so its advance and outline must be used before
        // the next.
        checkFont(FT_Load_Char(face, FT_ULong(letter), FT_LOAD_NO_SCALE));
        return pen.scale * double(face->glyph->advance.x);
    };
    // Goes back by half of each advance: letters 6 and 8 wide around 50 start at 43 and end at 57.
    for (const char letter : text)
        pen.origin.x -= loadAndMeasure(letter) / 2;
    for (const char letter : text) {
        const double advance = loadAndMeasure(letter);
        checkFont(FT_Outline_Decompose(&face->glyph->outline, &penStrokes, &pen));
        pen.origin.x += advance;
    }
    return pen.path;
}

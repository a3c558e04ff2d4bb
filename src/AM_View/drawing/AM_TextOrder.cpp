// FriBidi reorders and joins; it is loaded when the first line needs it.
#include "AM_View/drawing/AM_TextOrder.h"

#include "Platform/AM_Platform.h"

#include <algorithm>
#include <cstdint>
#include <utf8proc.h>

namespace {

// fribidi_log2vis. The lists have the line's length.
using OrderFunction = signed char (*)(const char32_t* characters, int length,
                                      std::uint32_t* direction, char32_t* onScreen,
                                      int* placesOnScreen, int* placesInLine, signed char* levels);

constexpr std::uint32_t directionOfFirstLetter = 0x40;

bool runsLeft(char32_t character) {
    constexpr char32_t firstHebrew = 0x590;
    // No letters that run to the left come before the Hebrew block, so most Western text is spared
    // the table.
    if (character < firstHebrew)
        return false;
    const auto direction = static_cast<utf8proc_bidi_class_t>(
        utf8proc_get_property(static_cast<utf8proc_int32_t>(character))->bidi_class);
    return direction == UTF8PROC_BIDI_CLASS_R || direction == UTF8PROC_BIDI_CLASS_AL;
}

}  // namespace

void orderForScreen(std::vector<AM_TextCharacter>& line) {
    if (std::ranges::none_of(line, runsLeft, &AM_TextCharacter::code))
        return;
    // Looked up once. If it isn't installed, lines keep their order of reading.
    static const auto order = reinterpret_cast<OrderFunction>(
        AM_Platform::installedFunction("libfribidi.so.0", "fribidi_log2vis"));
    std::vector<char32_t> characters;
    for (const AM_TextCharacter& character : line)
        characters.push_back(character.code);
    std::vector<char32_t> onScreen(line.size());
    // For each place on the screen, the index in the line as it is read.
    std::vector<int> places(line.size());
    std::vector<signed char> levels(line.size());
    std::uint32_t direction = directionOfFirstLetter;
    if (!order || order(characters.data(), static_cast<int>(line.size()), &direction,
                        onScreen.data(), nullptr, places.data(), levels.data()) == 0)
        return;

    // A copy, because the loop overwrites characters whose offsets it needs later. Two Hebrew
    // letters at offsets 0 and 2 have the places 1 and 0, so the first on the screen gets offset
    // 2.
    const std::vector<AM_TextCharacter> read = line;
    for (std::size_t index = 0; index < line.size(); ++index) {
        const auto place = static_cast<std::size_t>(places[index]);
        // The code may be a joined form, so it comes from the screen's list. The levels go by the
        // order of reading; odd ones run to the left.
        line[index] = {onScreen[index], read[place].offset, levels[place] % 2 != 0};
    }
}

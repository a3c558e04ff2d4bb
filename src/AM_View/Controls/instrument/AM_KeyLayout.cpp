/*
 * Turns notes into key rectangles and points back into notes, both by counting whole octaves from
 * the lowest note.
 */
#include "AM_View/Controls/instrument/AM_KeyLayout.h"

AM_Rect AM_KeyLayout::getKeyRect(int note) const {
    // Needs a note from 36 up. Note 64 lies in octave 2 as semitone 4, the third white key, so its
    // left edge is at 16 white widths.
    const int octave = (note - lowestNote) / numSemitones;
    const float octaveLeft = static_cast<float>(octave) * octaveWidth();
    const auto placeAmong = [note](const auto& semitones) {
        return static_cast<std::size_t>(std::ranges::find(semitones, note % numSemitones) -
                                        semitones.begin());
    };
    if (isBlack(note))
        return {octaveLeft + blackLefts[placeAmong(blackSemitones)], 0.0f, blackWidth, blackHeight};
    return {octaveLeft + static_cast<float>(placeAmong(whiteSemitones)) * whiteWidth, 0.0f,
            whiteWidth, whiteHeight};
}

std::optional<int> AM_KeyLayout::getNoteAtPoint(vec2 point) const {
    // Rounded down, so a point just left of the keyboard gives -1 and not key 0.
    const int whiteKey = AM_PixelRect::truncate(std::floor(point.x / whiteWidth));
    // The key equal to the limit is the extra C on top.
    if (whiteKey < 0 || whiteKey > numOctaves * whiteKeysPerOctave)
        return std::nullopt;
    const int octaveStart = lowestNote + whiteKey / whiteKeysPerOctave * numSemitones;
    // Black keys overlap the white ones, so they are tried first; the top C has none above it.
    if (octaveStart < topNote() && point.y <= blackHeight) {
        for (const int semitone : blackSemitones) {
            const AM_Rect key = getKeyRect(octaveStart + semitone);
            if (point.x >= key.x && point.x <= key.right())
                return octaveStart + semitone;
        }
    }
    return octaveStart + whiteSemitones[static_cast<std::size_t>(whiteKey % whiteKeysPerOctave)];
}

// Where the keys of an on-screen keyboard lie, measured from its top left corner.
#pragma once

#include "Platform/AM_Geometry.h"

#include <array>
#include <optional>

// Whole octaves from the lowest note, and one more C.
struct AM_KeyLayout {
    static constexpr int lowestNote = 36;
    static constexpr int numSemitones = 12;
    static constexpr int whiteKeysPerOctave = 7;
    static constexpr int maximumOctaves = 7;  // one more would pass note 127
    static constexpr float usualBlackHeight = 0.65f;
    static constexpr std::array<int, whiteKeysPerOctave> whiteSemitones{0, 2, 4, 5, 7, 9, 11};
    static constexpr std::array<int, 5> blackSemitones{1, 3, 6, 8, 10};

    static bool isBlack(int note) {
        return std::ranges::count(blackSemitones, note % numSemitones) > 0;
    }

    float octaveWidth() const { return whiteKeysPerOctave * whiteWidth; }
    int topNote() const { return lowestNote + numOctaves * numSemitones; }
    AM_Rect getKeyRect(int note) const;
    // The key in that column, also for a point above or below the keys. None to the left or right.
    std::optional<int> getNoteAtPoint(vec2 point) const;

    int numOctaves = 0;
    float whiteWidth = 0.0f;
    float whiteHeight = 0.0f;
    float blackWidth = 0.0f;
    float blackHeight = 0.0f;
    std::array<float, blackSemitones.size()> blackLefts{};  // within their octave
};

// Plays a factory sound as a musician would, and measures what would disturb one.
#pragma once

#include "Projects/Vantor/editions/Vantor1_AudioMan.h"

#include <filesystem>
#include <string>
#include <vector>

struct SoundReport {
    double idle = 0.0;      // dBFS before the first key, of the loudest output
    double loudness = 0.0;  // LUFS, of a phrase that fits the sound
    double truePeak = 0.0;  // dBFS, with four notes held
    // For each of `pitchKeys`, how far the loudest partial is from the key's nearest harmonic,
    // those of the octave below included. Empty for what has no pitch, and for patterns.
    std::vector<double> cents;
    double lowestPitch = 0.0;  // Hz, of the loudest partial with the lowest of these keys
};

inline constexpr int pitchKeys[] = {36, 48, 60, 72};

SoundReport measureSound(Edition edition, const std::filesystem::path& preset);

// The presets of a factory folder, by their names within it.
std::vector<std::string> listSounds(const std::filesystem::path& folder);

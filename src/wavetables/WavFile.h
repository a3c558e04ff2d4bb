// Reads WAV files of every PCM and float depth, and writes wavetables as WAV files.
#pragma once

#include "AudioModulesFrame/dsp/AM_AudioBuffer.h"

#include <filesystem>
#include <span>
#include <string_view>

// Fills the record's name and buffer. Integer samples arrive at half level: full scale is 0.5.
// False, with a trace line and the buffer untouched, for a file that can't be read or decoded.
bool loadWav(WaveRecord& record, const std::filesystem::path& file);

// Writes `frameCount` frames of `samplesPerFrame` samples, as the description has them, as mono
// floats. The name is cut to 255 bytes. False when no file was written; an old one then stays.
[[nodiscard]] bool saveWavetable(const FileReference& description,
                                 const std::filesystem::path& file, std::string_view name,
                                 std::span<const float> samples);

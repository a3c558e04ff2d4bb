// Writes sound to a WAV file of 32-bit floats, one vector of samples a channel.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

// False when the file can't be written.
bool writeWav(const std::string& path, const std::vector<std::vector<float>>& channels,
              int sampleRate);

// Writes sound to a WAV file of 32-bit floats, one vector of samples a channel.
#pragma once

#include <cstdint>
#include <fstream>
#include <string>
#include <vector>

// Piece by piece; every piece has the same channels.
class WavWriter {
public:
    WavWriter(const std::string& path, int sampleRate)
        : file_(path, std::ios::binary), sampleRate_(uint32_t(sampleRate)) {}

    // False when the file can't be written or is as long as its format allows.
    bool write(const std::vector<std::vector<float>>& channels);
    // Completes the file; false when anything is missing from it.
    bool finish();

private:
    void writeHeader();

    std::ofstream file_;
    const uint32_t sampleRate_;
    uint32_t numChannels_ = 0;
    uint32_t numFrames_ = 0;
    bool isFull_ = false;
};

// False when the file can't be written.
bool writeWav(const std::string& path, const std::vector<std::vector<float>>& channels,
              int sampleRate);

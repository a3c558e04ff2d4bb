// Writes sound to a WAV file of 32-bit floats, one vector of samples a channel.
#include "hosts/WavFile.h"

#include <cstring>
#include <fstream>

bool writeWav(const std::string& path, const std::vector<std::vector<float>>& channels,
              int sampleRate) {
    const auto frames = uint32_t(channels.empty() ? 0 : channels.front().size());
    const auto channelCount = uint32_t(channels.size());
    const uint32_t frameBytes = channelCount * sizeof(float);
    const uint32_t dataBytes = frames * frameBytes;

    std::string bytes;
    bytes.reserve(58 + dataBytes);
    const auto add = [&bytes](auto value) {
        bytes.append(reinterpret_cast<const char*>(&value), sizeof value);
    };
    bytes += "RIFF";
    add(uint32_t(50 + dataBytes));
    bytes += "WAVEfmt ";
    add(uint32_t(18));
    add(uint16_t(3));  // 32-bit floats
    add(uint16_t(channelCount));
    add(uint32_t(sampleRate));
    add(uint32_t(uint32_t(sampleRate) * frameBytes));
    add(uint16_t(frameBytes));
    add(uint16_t(32));
    add(uint16_t(0));  // no further fields
    bytes += "fact";
    add(uint32_t(4));
    add(frames);
    bytes += "data";
    add(dataBytes);
    for (uint32_t frame = 0; frame < frames; ++frame) {
        for (const auto& channel : channels) {
            add(channel[frame]);
        }
    }
    std::ofstream file(path, std::ios::binary);
    file.write(bytes.data(), std::streamsize(bytes.size()));
    file.close();
    return bool(file);
}

// Random numbers that a text decides: the same in every instance and after every reset.
#pragma once

#include <cstdint>
#include <string_view>

class NameSeededRandom {
public:
    NameSeededRandom() = default;
    NameSeededRandom(std::string_view name, uint32_t start) : state_(start) {
        for (size_t i = name.size(); i > 0; --i) {
            state_ ^= static_cast<uint64_t>(static_cast<unsigned char>(name[i - 1])) << 56;
            advance();
        }
    }

    // From 0 to 1.
    float next() {
        advance();
        return static_cast<float>(state_) * 0x1p-64f;
    }

private:
    void advance() {
        state_ ^= state_ << 13;
        state_ ^= state_ >> 7;
        state_ ^= state_ << 17;
    }

    uint64_t state_ = 1;
};

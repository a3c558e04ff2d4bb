// Numbers of up to eight bytes in files, whatever the processor's own order.
#pragma once

#include <cstdint>
#include <string_view>

namespace AM_STD {

constexpr std::uint64_t readBigEndian(std::string_view bytes) {
    std::uint64_t number = 0;
    for (const char byte : bytes)
        number = number << 8 | static_cast<std::uint8_t>(byte);
    return number;
}

constexpr std::uint64_t readLittleEndian(std::string_view bytes) {
    std::uint64_t number = 0;
    for (std::size_t i = bytes.size(); i-- > 0;)
        number = number << 8 | static_cast<std::uint8_t>(bytes[i]);
    return number;
}

}  // namespace AM_STD

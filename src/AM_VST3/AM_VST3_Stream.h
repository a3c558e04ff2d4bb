// Writing to a VST 3 host's streams.
#pragma once

#include <algorithm>
#include <pluginterfaces/base/ibstream.h>
#include <string_view>

// A stream may take less than it is offered. False when it fails.
inline bool AM_VST3_writeAll(Steinberg::IBStream& stream, std::string_view text) {
    constexpr size_t largestPiece = 1 << 20;
    while (!text.empty()) {
        const auto size = static_cast<Steinberg::int32>(std::min(text.size(), largestPiece));
        Steinberg::int32 written = 0;
        if (stream.write(const_cast<char*>(text.data()), size, &written) != Steinberg::kResultOk ||
            written <= 0 || written > size)
            return false;
        text.remove_prefix(static_cast<size_t>(written));
    }
    return true;
}

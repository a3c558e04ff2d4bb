/*
 * Carries an engine's state through host streams that may move fewer bytes than asked: save passes
 * the block that HostState makes to write, and load gathers pieces from read until the stream
 * ends.
 */
#include "AM_CLAP/AM_CLAP_State.h"

#include "AudioModulesFrame/engine/AM_AudioManager.h"
#include "AudioModulesFrame/hosts/HostState.h"

#include <array>

bool AM_CLAP_State::save(AM_AudioMan& engine, const Clap::OutputStream& stream) {
    const AM_AudioMan::MainThreadScope scope(engine);  // a program may write its own state over it
    return write(stream, HostState::write(engine));
}

// A stream that fails midway never reaches HostState::read, so no partial state is applied.
bool AM_CLAP_State::load(AM_AudioMan& engine, const Clap::InputStream& stream, bool isOfProject) {
    std::string block;
    std::array<char, 4096> buffer;
    for (;;) {
        const std::optional<std::string_view> piece = read(stream, buffer);
        if (!piece)
            return false;
        if (piece->empty())
            break;
        // The piece is a view of buffer, so it is copied before the next read overwrites it.
        block += *piece;
    }
    return HostState::read(engine, block, isOfProject);
}

std::optional<std::string_view> AM_CLAP_State::read(const Clap::InputStream& stream,
                                                    std::span<char> buffer) {
    const int64_t count = stream.read(&stream, buffer.data(), buffer.size());
    // A count above the buffer's size fails too, as the view would run past the end.
    if (count < 0 || static_cast<uint64_t>(count) > buffer.size())
        return std::nullopt;
    return std::string_view(buffer.data(), static_cast<size_t>(count));
}

bool AM_CLAP_State::write(const Clap::OutputStream& stream, std::string_view bytes) {
    while (!bytes.empty()) {
        const int64_t count = stream.write(&stream, bytes.data(), bytes.size());
        // A count of 0 has to fail, or the loop might never end.
        if (count < 1 || static_cast<uint64_t>(count) > bytes.size())
            return false;
        bytes.remove_prefix(static_cast<size_t>(count));
    }
    return true;
}

// Whole states on their way through the host's streams.
#pragma once

#include "PluginABI/clap_abi.h"

#include <optional>
#include <span>
#include <string_view>

class AM_AudioMan;

// Main thread.
namespace AM_CLAP_State {

bool save(AM_AudioMan& engine, const Clap::OutputStream& stream);
bool load(AM_AudioMan& engine, const Clap::InputStream& stream, bool isOfProject);

// Fills at most the buffer; the result is empty at the end of the stream. Nothing when it failed.
std::optional<std::string_view> read(const Clap::InputStream& stream, std::span<char> buffer);
// Streams may take less than they are offered; false when one takes nothing more.
bool write(const Clap::OutputStream& stream, std::string_view bytes);

}  // namespace AM_CLAP_State

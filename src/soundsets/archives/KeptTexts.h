// What a customer has written about a sound outlives the sound's update.
#pragma once

#include "presets/tags/AM_Tags_Description.h"

#include <filesystem>

namespace AM_FileArchive {

// Adds the tags of the customer's file to those of the new one, and takes over his bank, and his
// notes where the new one has none. A file to which that adds nothing stays byte for byte. False
// when the new file can't be written.
bool keepTexts(const std::filesystem::path& customers, const std::filesystem::path& update,
               const AM_Tags::Description& tags);

}  // namespace AM_FileArchive

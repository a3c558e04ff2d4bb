// Keeps a user who chooses files and commands at random from doing harm to the machine.
#pragma once

#include <filesystem>

// From now on the calling thread, and those that it starts, write only below that folder and start
// no program. False when the kernel can't see to that.
bool confineThreadTo(const std::filesystem::path& folder);

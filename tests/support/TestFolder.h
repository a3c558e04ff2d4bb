// Every test case has a folder of its own, so that cases and whole runs can go side by side.
#pragma once

#include <filesystem>

// The running case's folder: empty when the case begins, removed when it ends. Beside it lie the
// case's HOME and temporary folder; the environment names them, and no XDG folder.
const std::filesystem::path& testFolder();

// Called by the test programs' main function around each case.
void makeTestFolders();
void removeTestFolders();

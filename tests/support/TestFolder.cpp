// Makes and removes the folders of a test case.
#include "support/TestFolder.h"

#include <cstdlib>
#include <string>
#include <system_error>

namespace {

const std::filesystem::path machineTemporaryFolder = std::filesystem::temp_directory_path();
std::filesystem::path caseFolder;

void nameInEnvironment(const char* variable, const std::filesystem::path& folder) {
    std::filesystem::create_directory(folder);
    setenv(variable, folder.c_str(), 1);
}

}  // namespace

const std::filesystem::path& testFolder() {
    return caseFolder;
}

void makeTestFolders() {
    std::string name = machineTemporaryFolder / "vantor-test-XXXXXX";
    if (!mkdtemp(name.data()))
        throw std::system_error(errno, std::generic_category(), name);
    const std::filesystem::path root = std::filesystem::canonical(name);
    caseFolder = root / "files";
    std::filesystem::create_directory(caseFolder);
    nameInEnvironment("HOME", root / "home");
    nameInEnvironment("TMPDIR", root / "tmp");
    for (const char* variable : {"XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_CACHE_HOME"})
        unsetenv(variable);
}

void removeTestFolders() {
    std::error_code ignored;
    std::filesystem::remove_all(caseFolder.parent_path(), ignored);
}

// A host may hold the library several times: every plug-in format has a file of its own.
#include "hosts/ClapHost.h"

#include <filesystem>
#include <gtest/gtest.h>

namespace AM_CLAP_Copies_test {

namespace fs = std::filesystem;

// The system gives all libraries together little memory of the kind that the audio thread's marks
// need. When one copy takes too much of it, the next ones don't load.
TEST(Copies, LoadSideBySide) {
    const fs::path folder = fs::temp_directory_path() / "clap-copies-test";
    fs::remove_all(folder);
    fs::create_directories(folder);
    std::vector<std::unique_ptr<ClapLibrary>> copies;
    for (int i = 0; i < 10; ++i) {
        const fs::path copy = folder / ("Copy" + std::to_string(i) + ".clap");
        fs::copy_file(VANTOR_CLAP, copy);
        EXPECT_NO_THROW(copies.push_back(std::make_unique<ClapLibrary>(copy.string()))) << i;
    }
    copies.clear();
    fs::remove_all(folder);
}

}  // namespace AM_CLAP_Copies_test

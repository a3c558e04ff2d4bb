// Writes the skins of all editions and their pictures: WriteSkins DATA_FOLDER
#include "pages/Pages.h"

#include <filesystem>
#include <fstream>
#include <iostream>

namespace {

void storeFiles(const Files& files, const std::filesystem::path& folder) {
    // What an earlier run has left may no longer ship.
    std::filesystem::remove_all(folder / "Images");
    std::filesystem::remove_all(folder / "Scripts");
    for (const auto& [name, text] : files) {
        std::filesystem::create_directories((folder / name).parent_path());
        if (!(std::ofstream(folder / name) << text << std::flush))
            throw std::runtime_error("can't write " + name);
    }
}

}  // namespace

int main(int count, char** arguments) try {
    if (count != 2)
        throw std::runtime_error("name the folder that is to get Scripts and Images anew");
    Files files;
    for (const Design& design : designs())
        writeSkin(files, design);
    writePreferencesMenu(files);
    writeWorkshop(files);
    storeFiles(files, arguments[1]);
    return 0;
} catch (const std::exception& error) {
    std::cerr << "WriteSkins: " << error.what() << "\n";
    return 1;
}

// MakeSounds TABLES DATA: writes the factory sounds of the folder TABLES into the data folder DATA.
#include "sounds/SoundDesk.h"

#include <fstream>
#include <iostream>

namespace {

namespace fs = std::filesystem;

struct Table {
    const char* file;
    Edition edition;
    const char* folder;
    bool holdsModules = false;
};
constexpr Table tables[] = {
    {"Vantor-1.txt", Edition::vantor1, "Presets/Vantor-1"},
    {"Vantor-5.txt", Edition::vantor5, "Presets/Vantor-5"},
    {"Vantor-1M.txt", Edition::vantor1M, "Presets/Vantor-1M"},
    {"Vantor-1-modules.txt", Edition::vantor1, "Modules", true},
    {"Vantor-5-modules.txt", Edition::vantor5, "Modules", true},
};

// Both patterns of the sequencer share a folder.
std::string moduleOf(const Sound& sound) {
    const std::string folder = fs::path(sound.path).parent_path();
    return folder == "Pattern" ? "Seq1" : folder;
}

// New instances start with the sound "default". It describes nothing, since what the musician makes
// of it is his own.
std::string save(const Table& table, const Sound& sound, SoundDesk& desk) {
    if (table.holdsModules)
        return desk.saveModule(moduleOf(sound));
    return sound.path == "default" ? desk.saveState() : desk.savePreset();
}

void write(const Table& table, const Sound& sound, const fs::path& data) {
    SoundDesk desk(table.edition, sound);
    const fs::path path =
        table.holdsModules ? desk.placeOfModule(moduleOf(sound), sound.path) : fs::path(sound.path);
    const fs::path file = data / table.folder / (path.string() + ".qpf");
    fs::create_directories(file.parent_path());
    std::ofstream stream(file, std::ios::binary);
    stream << save(table, sound, desk);
    if (!stream.flush())
        throw std::runtime_error("can't write " + file.string());
}

}  // namespace

int main(int count, char** arguments) {
    if (count != 3)
        return 2;
    const fs::path source = arguments[1], data = arguments[2];
    std::string place;
    try {
        for (const Table& table : tables)
            fs::remove_all(data / table.folder);
        for (const Table& table : tables) {
            place = table.file;
            for (const Sound& sound : readSoundTable(source / table.file)) {
                place = table.file + (", " + sound.path);
                write(table, sound, data);
            }
        }
    } catch (const std::exception& error) {
        std::cerr << place << ": error: " << error.what() << "\n";
        return 1;
    }
}

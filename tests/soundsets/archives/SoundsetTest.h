// What the soundsets' tests share: a small soundset in a folder, and trees of files as values.
#pragma once

#include "soundsets/archives/ThreadContext.h"
#include "support/PresetLibrary.h"
#include "support/TestFolder.h"

#include <cstdlib>
#include <fstream>
#include <gmock/gmock.h>
#include <nlohmann/json.hpp>

class SoundsetTest : public testing::Test {
protected:
    using Path = std::filesystem::path;
    using Texts = std::vector<std::string>;
    using Tree = std::map<std::string, std::string>;

    SoundsetTest() {
        configure({});
        writeText(source / "Presets/Vantor-1/Pads/Warm.qpf", preset("warm"));
        writeText(source / "Presets/Vantor-1/Pads/Cold.qpf", preset("cold"));
        writeText(source / "Documentation/Pads.txt", "read me");
    }

    static std::string preset(const std::string& description,
                              const std::string& product = "Vantor-1",
                              const std::string& module = "main") {
        return PresetTexts{"Pads", "Ann", description}.metaBlock() + "#AM=" + product +
               "\n#cm=" + module + "\n";
    }
    // A null value removes its key.
    void configure(const nlohmann::json& changes) {
        if (!changes.is_null())
            config_.merge_patch(changes);
        writeText(source / "config.json", config_.dump());
    }
    // Packs the folder with another program than ours.
    Path zip() {
        remove(archive);
        const std::string command =
            "cd '" + source.string() + "' && zip -qr ../" + archive.filename().string() + " .";
        EXPECT_EQ(std::system(command.c_str()), 0);
        return archive;
    }
    // Blanks behind a file's text; they pack to a thousandth.
    static void inflate(const Path& file, std::uintmax_t numMegabytes) {
        const std::string blanks(1 << 20, ' ');
        create_directories(file.parent_path());
        std::ofstream stream(file, std::ios::app);
        while (numMegabytes-- > 0)
            stream << blanks;
    }
    // The soundset's configuration, and files under any names.
    Path zipOf(const Tree& files) {
        remove(archive);
        AM_FileArchive::ZIP::Writer writer(".zip");
        EXPECT_TRUE(writer.create(archive));
        writer.addFile("config.json", source / "config.json", false);
        for (const auto& [name, text] : files)
            writer.addBytes(name, {text.begin(), text.end()}, false);
        return archive;
    }
    // Hidden files too.
    static Tree filesBelow(const Path& folder) {
        Tree files;
        if (exists(folder))
            for (const auto& entry : std::filesystem::recursive_directory_iterator(folder))
                if (!entry.is_directory())
                    files[entry.path().lexically_relative(folder)] = readText(entry);
        return files;
    }

    const Path source = testFolder() / "Work/Pads";
    const Path archive = testFolder() / "Work/Pads.tolvane-soundset";
    const Path report = testFolder() / "Work/Pads.tolvane-soundset-log.txt";

private:
    nlohmann::json config_ = {{"type", "tolvane-soundset"},
                              {"manufacturer", "Tolvane"},
                              {"main_product", "Vantor-1"},
                              {"sub_product", "Vantor-1"},
                              {"min_product_version", "1"},
                              {"title", "Pads"},
                              {"revision", 1}};
};

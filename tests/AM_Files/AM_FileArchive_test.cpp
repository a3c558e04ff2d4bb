// Folders and zips are written, read and unpacked, hostile ones too.
#include "AM_Files/AM_FileArchive.h"

#include "AM_Files/FolderMap.h"
#include "Platform/AM_Platform.h"

#include <algorithm>
#include <cstdlib>
#include <fstream>
#include <gtest/gtest.h>
#include <iterator>
#include <nlohmann/json.hpp>
#include <random>
#include <sstream>
#include <zlib.h>

namespace AM_FileArchive_test {

namespace fs = std::filesystem;

using Strings = std::vector<std::string>;

// A zip file written by hand, so that its names and sizes can lie.
class HandmadeZip {
public:
    // Appends one entry twice: local header plus data to files_, and a directory record to
    // directory_. Both records take the true length as packed size and claimedSize as unpacked
    // size, so a caller lies by passing a claimedSize other than bytes.size(). The name is written
    // as given, unchecked.
    void add(const std::string& name, const std::string& bytes, std::uint32_t claimedSize) {
        // The sum covers the real bytes, so an entry with a false size still has a matching
        // checksum and the size alone is wrong.
        const auto checksum = static_cast<std::uint32_t>(
            ::crc32_z(0, reinterpret_cast<const Bytef*>(bytes.data()), bytes.size()));
        // These 26 bytes are the run of fields that a local header and a directory record share.
        // Building them once keeps both places in agreement.
        std::string common;
        put(common, 0x0000000A, 4);  // version, flags
        put(common, 0, 2);           // stored
        put(common, 0x58210000, 4);  // time and date
        put(common, checksum, 4);
        put(common, static_cast<std::uint32_t>(bytes.size()), 4);
        put(common, claimedSize, 4);
        put(common, static_cast<std::uint32_t>(name.size()), 2);
        put(common, 0, 2);
        // Must be taken before files_ grows, because the directory record points to the start of
        // this local header. After a first entry with a 13-byte name and 4 bytes of data, the
        // second offset is 30 + 13 + 4 = 47.
        const auto offset = static_cast<std::uint32_t>(files_.size());
        files_ += "PK\3\4" + common + name + bytes;
        directory_ += "PK\1\2";
        put(directory_, 10, 2);
        directory_ += common;
        put(directory_, 0, 4);
        put(directory_, 0, 4);
        put(directory_, 0, 2);
        put(directory_, offset, 4);
        directory_ += name;
        ++count_;
    }
    // Joins the parts in the order a zip needs: entries, directory, end record. The literal
    // contains null bytes, so its length of 8 is given explicitly; otherwise the string would stop
    // after the signature.
    std::string bytes() const {
        std::string result = files_ + directory_ + std::string("PK\5\6\0\0\0\0", 8);
        put(result, count_, 2);
        put(result, count_, 2);
        put(result, static_cast<std::uint32_t>(directory_.size()), 4);
        // The directory follows the entries directly, so the size of files_ is also the offset at
        // which the directory starts.
        put(result, static_cast<std::uint32_t>(files_.size()), 4);
        put(result, 0, 2);
        return result;
    }

private:
    // Writes the lowest byte first, as zip fields require, and drops whatever does not fit: the
    // value 10 in two bytes becomes 0A 00.
    static void put(std::string& text, std::uint32_t value, int bytes) {
        for (; bytes > 0; --bytes, value >>= 8)
            text += static_cast<char>(value);
    }
    std::string files_;
    std::string directory_;
    std::uint32_t count_ = 0;
};

// Gives each test a fresh tree under root_: the folder Set with a preset, a configuration and an
// empty folder. Tests name their files relative to root_ through write and read.
class FileArchive : public testing::Test {
protected:
    // Removing the tree first clears what an aborted run left behind, since TearDown would not
    // have run then. The folders must exist before write is called, because an ofstream does not
    // create them.
    void SetUp() override {
        root_ = fs::canonical(fs::temp_directory_path()) / "file-archive-test";
        fs::remove_all(root_);
        fs::create_directories(root_ / "Set/Presets/Empty");
        write("Set/Presets/a.qpf", "preset a");
        write("Set/config.json", config_);
    }
    void TearDown() override { fs::remove_all(root_); }

    // The stream is a temporary, so it is flushed and closed at the end of the statement and the
    // next line can already read the file. An existing file is replaced.
    void write(const fs::path& name, const std::string& bytes) const {
        std::ofstream(root_ / name, std::ios::binary) << bytes;
    }
    // A missing file gives an empty string, not an error, so comparisons against non-empty text
    // also prove that the file exists.
    std::string read(const fs::path& name) const {
        std::ifstream file(root_ / name, std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }
    // Sorted, so that tests compare which entries there are and do not depend on the order in
    // which a reader lists them.
    static Strings namesOf(const AM_FileArchive::Reader& reader) {
        Strings names;
        for (const auto& entry : reader.getEntries())
            names.push_back(entry.name.string());
        std::sort(names.begin(), names.end());
        return names;
    }

    // Several tests rely on details here: the spaces around the title cause the one complaint of
    // the configuration check, and sub_product is a single text that is read back as a list.
    const std::string config_ =
        R"({"type":"tolvane-soundset","manufacturer":"Tolvane","main_product":"Vantor-1",)"
        R"("sub_product":"Vantor-5","min_product_version":"2.8","title":" Pads ","revision":7})";
    fs::path root_;
};

// Sends the fixture folder through a reader into a writer, then reads the finished archive back.
// The writer must be closed before the zip is opened.
TEST_F(FileArchive, WritesWhatItReadsFromFoldersAndZips) {
    const fs::path archive = root_ / "Pads.tolvane-soundset";
    auto folder = AM_FileArchive::createReader(root_ / "Set");
    ASSERT_TRUE(folder->open(root_ / "Set"));
    auto writer = AM_FileArchive::createWriter(AM_FileArchive::Kind::soundset);
    ASSERT_TRUE(writer->create(archive));
    EXPECT_FALSE(writer->create(root_ / "other")) << "already open";
    for (const auto& entry : folder->getEntries()) {
        // Size 0 stands for a folder here. That holds because both files of the fixture have
        // content; an empty file added to it would be written as a folder.
        if (entry.size == 0)
            EXPECT_TRUE(writer->addDirectory(entry.name));
        else
            EXPECT_TRUE(writer->addView(entry.name, *folder->loadFile(entry.name), false));
    }
    // A commit does not end the writing: more entries are accepted after it, and a name added
    // before it still counts as taken.
    EXPECT_TRUE(writer->commit());
    // The backslash is turned into a slash, as the listing below shows with Presets/b.qpf.
    EXPECT_TRUE(writer->addBytes("Presets\\b.qpf", {'b'}, false));
    EXPECT_FALSE(writer->addBytes("Presets/a.qpf", {'x'}, false));
    // Adding a file does not create an entry for its parent, so the listing below has
    // Modules/c.qpf but no Modules.
    EXPECT_TRUE(writer->addFile("Modules/c.qpf", root_ / "Set/Presets/a.qpf", false));
    EXPECT_TRUE(writer->close());
    EXPECT_FALSE(writer->create(archive)) << "exists";

    auto zip = AM_FileArchive::createReader(archive);
    ASSERT_TRUE(zip->open(archive));
    EXPECT_EQ(namesOf(*zip), (Strings{"Modules/c.qpf", "Presets", "Presets/Empty", "Presets/a.qpf",
                                      "Presets/b.qpf", "config.json"}));
    EXPECT_EQ(zip->loadFile("Presets/a.qpf")->text(), "preset a");
    // The checksum stored in the zip and the one the folder reader gives for the same file must
    // agree, so that entries can be compared across both kinds.
    EXPECT_EQ(zip->findEntry("Presets/a.qpf")->checksum,
              folder->getChecksum(*folder->findEntry("Presets/a.qpf")));
    EXPECT_FALSE(zip->loadFile("missing"));
    EXPECT_TRUE(zip->extractFile("Presets/b.qpf", root_ / "out.qpf"));
    EXPECT_EQ(read("out.qpf"), "b");
    // The target was written two lines earlier. Extraction must refuse it, name it in the error
    // and leave its old content "b" in place.
    EXPECT_FALSE(zip->extractFile("Presets/a.qpf", root_ / "out.qpf"));
    EXPECT_EQ(zip->getLastError(),
              "Destination file '" + (root_ / "out.qpf").string() + "' already exists.");
    EXPECT_EQ(read("out.qpf"), "b");

    // With true as second argument, names start with the folder's own name. The filter drops the
    // paths for which it returns true, so Empty and config.json are missing from the result.
    AM_FileArchive::DIR::Reader withRoot;
    ASSERT_TRUE(withRoot.open(root_ / "Set", true, [](const fs::path& path) {
        return path.filename() == "Empty" || path.filename() == "config.json";
    }));
    EXPECT_EQ(namesOf(withRoot), (Strings{"Set", "Set/Presets", "Set/Presets/a.qpf"}));
}

// Checks PlainReader against the usual reader on a good archive, then gives it damaged copies of
// the same archive.
TEST_F(FileArchive, ReadsZipsWithoutLibzipAndRefusesDamagedOnes) {
    // Makes about 194,000 digits that do not simply repeat one short pattern. The largest product,
    // 49999 * 7919, is about 396 million and stays within an int.
    std::string text;
    for (int i = 0; i < 50000; ++i)
        text += std::to_string(i * 7919 % 10007);
    write("Set/Long.txt", text);
    const fs::path archive = root_ / "Set.zip";
    auto writer = AM_FileArchive::createWriter(AM_FileArchive::Kind::zip);
    ASSERT_TRUE(writer->create(archive));
    for (const char* name : {"Long.txt", "config.json", "Presets/a.qpf"})
        EXPECT_TRUE(writer->addFile(name, root_ / "Set" / name, false));
    // The archive is complete only after close, and close runs only if the folder could be added.
    ASSERT_TRUE(writer->addDirectory("Presets/Empty") && writer->close());

    AM_FileArchive::ZIP::Reader usual;
    AM_FileArchive::ZIP::PlainReader plain;
    ASSERT_TRUE(usual.open(archive, false, {}) && plain.open(archive, false, {}));
    EXPECT_EQ(namesOf(plain), namesOf(usual));
    EXPECT_EQ(AM_FileArchive::getTitle(plain), AM_FileArchive::getTitle(usual));
    EXPECT_EQ(plain.loadFile("Long.txt")->text(), text);
    EXPECT_EQ(plain.loadFile("Presets/a.qpf")->text(), "preset a");
    EXPECT_FALSE(plain.loadFile("missing"));

    const std::string whole = read("Set.zip");
    // A fixed seed gives the same sequence of numbers in each run, which helps to repeat a
    // failure.
    std::mt19937 random(1);
    // The first changed byte may lie anywhere, the other two within the last 350 bytes. The
    // archive must therefore have at least 350 bytes, or the unsigned index would wrap around.
    for (int i = 0; i < 300; ++i) {
        std::string damaged = whole;
        for (int j = 0; j < 3; ++j)  // the lists stand at the end
            damaged[damaged.size() - 1 - random() % (j == 0 ? damaged.size() : 350)] =
                static_cast<char>(random());
        // Every tenth round uses a shortened copy of the good archive, possibly empty, in place of
        // the one with changed bytes.
        write("Damaged.zip", i % 10 == 0 ? whole.substr(0, random() % whole.size()) : damaged);
        AM_FileArchive::ZIP::PlainReader reader;
        const bool isOpen = reader.open(root_ / "Damaged.zip", false, {});
        const auto file = isOpen ? reader.loadFile("Long.txt") : std::nullopt;
        // Refusing to open or to load is fine, and so is loading the right text. The one forbidden
        // outcome is a wrong text reported as success.
        EXPECT_TRUE(!file || file->text() == text);
    }
}

// Unpacking succeeds as a whole while unwanted entries are left out: of the five, just Bank and
// Empty reach the new folder.
TEST_F(FileArchive, UnpacksAHostileZipOnlyIntoANewFolder) {
    HandmadeZip zip;
    for (const char* const name : {"Bank/Deep/a.qpf", "../out.txt", ".hidden", "__MACOSX/a"})
        zip.add(name, "text", 4);
    // The trailing slash marks a folder, which must be created although no file lies in it.
    zip.add("Empty/", "", 0);
    write("packed.zip", zip.bytes());

    ASSERT_TRUE(AM_FileArchive::unpackSynced(root_ / "packed.zip", root_ / "New"));
    EXPECT_EQ(read("New/Bank/Deep/a.qpf"), "text");
    EXPECT_TRUE(fs::is_directory(root_ / "New/Empty"));
    // Counts direct children, so a .hidden file or a __MACOSX folder would raise the number above
    // 2.
    EXPECT_EQ(std::distance(fs::directory_iterator(root_ / "New"), {}), 2);
    // The name ../out.txt, taken from New, would end up exactly here.
    EXPECT_FALSE(fs::exists(root_ / "out.txt"));
    // Set exists from SetUp, and an existing target is refused before anything is written into it.
    EXPECT_FALSE(AM_FileArchive::unpackSynced(root_ / "packed.zip", root_ / "Set"));
    EXPECT_FALSE(fs::exists(root_ / "Set/Bank"));
}

TEST_F(FileArchive, KindFollowsFoldersThenExtensions) {
    using AM_FileArchive::Kind;
    // A folder with a zip extension shows that the disk is asked before the name. The y names
    // below are classified by extension, where upper case does not match.
    fs::create_directories(root_ / "x.zip");
    EXPECT_EQ(AM_FileArchive::classify(root_ / "x.zip"), Kind::folder);
    EXPECT_EQ(AM_FileArchive::classify("y.zip"), Kind::zip);
    EXPECT_EQ(AM_FileArchive::classify("y.tolvane-locale"), Kind::locale);
    EXPECT_EQ(AM_FileArchive::classify("y.ZIP"), Kind::none);
    EXPECT_EQ(AM_FileArchive::createWriter(Kind::folder), nullptr);
}

// Two kinds of lies are treated differently: names that lead out of the archive are missing from
// the listing, while entries with false sizes are listed and fail when loaded.
TEST_F(FileArchive, LyingZipsDoNoHarm) {
    HandmadeZip zip;
    zip.add("good\\name.txt", "good", 4);
    zip.add("../evil.txt", "evil", 4);
    // With slashes this is a/../../evil.txt: into a, back out, and then one level above the root.
    // Checking the start of a name for .. would miss it.
    zip.add("a\\..\\..\\evil.txt", "evil", 4);
    zip.add("/etc/evil.txt", "evil", 4);
    // Claims almost 4 GiB for five bytes, and the next entry claims 3 for nineteen, so both
    // directions of a wrong size are covered.
    zip.add("huge.txt", "small", 0xFFFFFFF0);
    zip.add("tiny.txt", "longer than it says", 3);
    write("lying.zip", zip.bytes());
    // The reader receives a pointer to this stream, so the stream is declared first and outlives
    // it.
    std::ostringstream report;
    AM_FileArchive::ZIP::Reader reader(&report);
    ASSERT_TRUE(reader.open(root_ / "lying.zip", false, {}));
    EXPECT_EQ(namesOf(reader), (Strings{"good/name.txt", "huge.txt", "tiny.txt"}));
    EXPECT_EQ(reader.loadFile("good/name.txt")->text(), "good");
    EXPECT_FALSE(reader.loadFile("huge.txt"));
    EXPECT_FALSE(reader.loadFile("tiny.txt"));
    // The search text has to match the reader's message letter for letter, including its spelling.
    EXPECT_NE(report.str().find("Decompressed lenght"), std::string::npos);
}

// Flips bytes all over a good archive. What matters is that nothing crashes or hangs.
TEST_F(FileArchive, DamagedZipsDoNoHarm) {
    AM_FileArchive::ZIP::Writer writer(".zip");
    ASSERT_TRUE(writer.create(root_ / "good.zip"));
    writer.addBytes("a.txt", std::vector<char>(3000, 'a'), false);
    writer.addBytes("config.json", {config_.begin(), config_.end()}, false);
    ASSERT_TRUE(writer.close());
    const std::string good = read("good.zip");
    std::mt19937 random(1);
    int loaded = 0;
    for (int round = 0; round < 2000; ++round) {
        std::string bytes = good;
        // Up to three bytes change per round. Positions may coincide, and a new value may equal
        // the old one, so some rounds stay undamaged.
        for (int i = 0; i < 3; ++i)
            bytes[random() % bytes.size()] = static_cast<char>(random());
        // Rounds 0, 4, 8 and so on also lose their end, down to possibly nothing.
        if (round % 4 == 0)
            bytes.resize(random() % bytes.size());
        write("bad.zip", bytes);
        std::ostringstream report;
        AM_FileArchive::ZIP::Reader reader(&report);
        if (!reader.open(root_ / "bad.zip", false, {}))
            continue;
        for (const auto& entry : reader.getEntries())
            loaded += reader.loadFile(entry.name).has_value();
    }
    // Without this the test would pass even if each archive were refused at the door and no
    // loading code ever ran.
    EXPECT_GT(loaded, 0);
}

TEST_F(FileArchive, ReadsAndChecksItsConfiguration) {
    AM_FileArchive::DIR::Reader reader;
    ASSERT_TRUE(reader.open(root_ / "Set", false, {}));
    EXPECT_EQ(*reader.getUserData<Strings>("sub_product"), Strings{"Vantor-5"});
    // Major, minor and patch take one byte each: 2.8 becomes 2 * 0x10000 + 8 * 0x100 + 0 =
    // 0x20800.
    EXPECT_EQ(*reader.getUserData<std::uint32_t>("min_product_version"), 0x20800u);
    EXPECT_EQ(*reader.getUserData<std::int32_t>("revision"), 7);
    EXPECT_EQ(AM_FileArchive::getTitle(reader), " Pads ");

    struct Case {
        const char* version;
        std::uint32_t packed;  // 0: not stored
        // Just its being empty or not is compared below; the words tell the reader which complaint
        // belongs to the case.
        const char* complaint;
    };
    const Case cases[] = {{"1.0.12", 0x1000C, ""},       {"1.2.3.4", 0, "correct format"},
                          {"1..2", 0, "correct format"}, {"1.x", 0, "invalid string value"},
                          {"99999999999", 0, ""},        {"", 0, "correct format"}};
    for (const Case& test : cases) {
        // This configuration holds nothing but the version, so the title falls back to the
        // folder's name, Set.
        write("Set/config.json", nlohmann::json{{"min_product_version", test.version}}.dump());
        AM_FileArchive::DIR::Reader other;
        ASSERT_TRUE(other.open(root_ / "Set", false, {}));
        const auto* packed = other.getUserData<std::uint32_t>("min_product_version");
        // getUserData gives a null pointer for a value that was not stored, which is mapped to the
        // 0 of the table.
        EXPECT_EQ(packed ? *packed : 0, test.packed) << test.version;
        EXPECT_EQ(AM_FileArchive::getTitle(other), "Set");
        AM_FileArchive::VerifyReport report;
        AM_FileArchive::findConfigFile(other, report);
        // Other keys are absent as well, so the search is limited to lines that name
        // min_product_version.
        const bool complains = std::any_of(
            report.errors.begin(), report.errors.end(),
            [&](const std::string& line) { return line.find("min_product_version") != line.npos; });
        EXPECT_EQ(complains, *test.complaint != '\0') << test.version;
    }
    AM_FileArchive::VerifyReport report;
    // The loop left its last case on disk, so the full configuration is put back before the check.
    // The whole error list is compared, so any second complaint fails the test.
    write("Set/config.json", config_);
    AM_FileArchive::findConfigFile(reader, report);
    EXPECT_EQ(report.errors,
              Strings{"config: key 'title' has value ' Pads ' which should be trimmed to 'Pads'."});
}

// The environment variable set first stays set for the rest of the process. The data path must be
// registered before receipts are written or folders mapped, since both are found by product name.
TEST_F(FileArchive, ReceiptsAndContentStayInTheDataFolder) {
    ::setenv("XDG_CONFIG_HOME", (root_ / "config").c_str(), 1);
    const fs::path data = root_ / "ArchiveTest.data";
    fs::create_directories(data / "Data");
    ASSERT_TRUE(writeDataPathToRegistry("ArchiveTest", data));

    AM_FileArchive::InstallReceipt receipt;
    receipt.manufacturer = "Tolvane";
    receipt.mainProduct = "ArchiveTest";
    // Slashes in a title become spaces in the file name, so this one cannot climb out of Receipts.
    // The byte FF is not valid UTF-8 and is kept as it is.
    receipt.title = "../../Pads/2\xFF";
    receipt.started = 5;
    EXPECT_TRUE(AM_FileArchive::writeInstallReceipt(receipt));
    const auto stored = AM_FileArchive::readReceipt("Tolvane", "ArchiveTest", receipt.title);
    ASSERT_TRUE(stored);
    EXPECT_EQ((*stored)["LastInstallDateStarted"], 5);
    EXPECT_TRUE(fs::exists(data / "Receipts/.. .. Pads 2\xFF.json"));
    // An unfinished JSON text must give no receipt; the temporary stream has closed the file
    // before it is read.
    std::ofstream(data / "Receipts/Bad.json") << "{";
    EXPECT_FALSE(AM_FileArchive::readReceipt("Tolvane", "ArchiveTest", "Bad"));

    const Strings editions{"Vantor-1", "Vantor-5"};
    const auto rows = FolderMap::mapAll("Tolvane", "ArchiveTest", editions);
    ASSERT_EQ(rows.size(), 14u);
    struct Case {
        const char* entry;
        const char* target;
        const char* rest;
    };
    // Each entry splits into a target folder and the rest below it. For previews the rest gains a
    // .previews folder: Bank/Pad.nksf.ogg becomes Bank/.previews/Pad.nksf.ogg.
    const Case cases[] = {
        {"Presets/Vantor-5/Bank/A.qpf", "UserPresets/Vantor-5", "Bank/A.qpf"},
        {"Presets/Vantor-5", "UserPresets/Vantor-5", ""},
        {"Modules/Osc/A.qpf", "Modules", "Osc/A.qpf"},
        {"NKS Previews/Vantor-1/Bank/Pad.nksf.ogg", "NKS/Vantor-1", "Bank/.previews/Pad.nksf.ogg"},
        {"NKS Previews/Vantor-1/Bank", "NKS/Vantor-1", "Bank/.previews"},
    };
    for (const Case& test : cases) {
        const auto place = FolderMap::map(rows, test.entry, editions, true);
        ASSERT_TRUE(place) << test.entry;
        EXPECT_EQ(place->first, data / test.target);
        EXPECT_EQ(place->second, test.rest);
    }
    // None of these fits a row: Presets lacks an edition, Other is not among the editions, and the
    // last two belong to no mapped folder.
    for (const char* entry : {"Presets", "Presets/Other/A", "config.json", ""})
        EXPECT_FALSE(FolderMap::map(rows, entry, editions, true)) << entry;
    EXPECT_FALSE(FolderMap::map(rows, "NKS Presets/Vantor-1/A", editions, false));
}

}  // namespace AM_FileArchive_test

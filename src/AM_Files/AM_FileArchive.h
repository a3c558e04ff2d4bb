// Folders and zip files behind one pair of interfaces, with their configuration and receipts.
#pragma once

#include "AM_Files/AM_FileView.h"
#include "AM_Files/AM_UserData.h"

#include <cstddef>
#include <cstdint>
#include <filesystem>
#include <functional>
#include <map>
#include <memory>
#include <nlohmann/json_fwd.hpp>
#include <optional>
#include <ostream>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

struct zip;
struct zip_source;

// Failures are a false or absent result and a trace line; nothing throws.
namespace AM_FileArchive {

using path = std::filesystem::path;

enum class Kind : int { none = 0, folder = 1, zip = 2, soundset = 3, locale = 4 };
// An existing folder is a folder whatever its name; else the extension decides, letter case
// included.
Kind classify(const path& archive);

struct Entry {
    path name;               // relative to the archive's root, without a trailing separator
    std::uint64_t size = 0;  // 0 for folders
    std::uint64_t compressedSize = 0;                      // equal to the size in folders
    std::optional<std::uint32_t> checksum = std::nullopt;  // where the archive stores one
    bool isFolder = false;
};

// Opened once, then queried, by one thread. Opening reads "config.json" into the user data.
class Reader : public AM_UserDataMixIn {
public:
    // True for entries to leave out.
    using Filter = std::function<bool(const path&)>;
    // False stops the reading.
    using BlockSink = std::function<bool(std::string_view block)>;

    virtual ~Reader() = default;

    // With the root included, entry names begin with the folder's own name (folders only).
    virtual bool open(const path& archive, bool includeRoot = false, const Filter& filter = {}) = 0;
    // For the configuration alone: folders and soundset archives list no other entries.
    virtual bool openConfig(const path& archive);
    virtual bool close() = 0;
    // Has no value if the entry is longer than that.
    virtual std::optional<AM_FileView::Buffer> loadFile(
        const path& name, std::uint64_t longest = AM_FileView::longestText) = 0;
    // Hands the entry over piece by piece; true when all of it has come, undamaged.
    virtual bool readBlocks(const path& name, const BlockSink& sink) = 0;
    // Asked with every piece that is written or summed up; true ends that as a failure.
    void stopWhen(std::function<bool()> isStopped) { isStopped_ = std::move(isStopped); }
    // Writes the entry to a file that must not exist, in a folder that must. The file appears
    // whole or not at all, with the current time.
    bool extractFile(const path& name, const path& destination);
    // CRC-32 of the contents; worked out now where the archive stores none.
    std::optional<std::uint32_t> getChecksum(const Entry& entry);

    const path& getPath() const { return path_; }
    const std::vector<Entry>& getEntries() const { return entries_; }
    const Entry* findEntry(const path& name) const;
    const std::string& getLastError() const { return lastError_; }
    // Why entries were left out whose names lead out of the archive, a line for each.
    const std::vector<std::string>& getRefusals() const { return refusals_; }
    // Why "config.json" tells nothing; empty when it does, or is missing.
    const std::string& getConfigError() const { return configError_; }

protected:
    friend void readConfig(Reader& reader);

    void beginListing(const path& archive);
    void addEntry(Entry entry);

    path path_;
    std::vector<std::string> refusals_;
    std::string lastError_;  // of the last extraction, or why the archive wasn't opened
    std::string configError_;

private:
    std::vector<Entry> entries_;
    std::unordered_map<std::string, std::size_t> positions_;  // of the entries, by their names
    std::function<bool()> isStopped_ = [] { return false; };
};

// Writes a new archive. What was added reaches the file with commit() or close().
class Writer : public AM_UserDataMixIn {
public:
    virtual ~Writer() = default;

    virtual bool create(const path& archive) = 0;
    virtual bool close() = 0;
    // Writes what was added so far and stays open for more.
    virtual bool commit() = 0;

    // An entry of the same name is replaced only when told to overwrite. A file is read only
    // when the archive is written.
    virtual bool addFile(const path& name, const path& source, bool overwrite) = 0;
    // The writer keeps the bytes until it has written them.
    virtual bool addView(const path& name, AM_FileView::Buffer view, bool overwrite) = 0;
    virtual bool addBytes(const path& name, std::vector<char> bytes, bool overwrite) = 0;
    // The caller keeps the bytes alive and unchanged until the next commit() or close().
    virtual bool addBuffer(const path& name, const void* data, std::size_t size,
                           bool overwrite) = 0;
    virtual bool addDirectory(const path& name) = 0;

    // Hears how far commit() and close() have come, from 0 to 1.
    virtual void setProgressListener(std::function<void(float)> listener) = 0;
    // Asked by them again and again; true has them fail.
    virtual void stopWhen(std::function<bool()> isStopped) = 0;

    // The extension of the writer's kind, such as ".zip".
    virtual path getExtension() const = 0;
};

namespace DIR {

class Reader : public AM_FileArchive::Reader {
public:
    bool open(const path& archive, bool includeRoot, const Filter& filter) override;
    bool openConfig(const path& archive) override;
    bool close() override;
    std::optional<AM_FileView::Buffer> loadFile(
        const path& name, std::uint64_t longest = AM_FileView::longestText) override;
    bool readBlocks(const path& name, const BlockSink& sink) override;

private:
    path root_;
};

}  // namespace DIR

namespace ZIP {

// Messages go to the report stream when there is one, else to the trace.
class Reader : public AM_FileArchive::Reader {
public:
    explicit Reader(std::ostream* report = nullptr) : report_(report) {}
    ~Reader() override;

    bool open(const path& archive, bool includeRoot, const Filter& filter) override;
    bool close() override;
    std::optional<AM_FileView::Buffer> loadFile(
        const path& name, std::uint64_t longest = AM_FileView::longestText) override;
    bool readBlocks(const path& name, const BlockSink& sink) override;

protected:
    // The name is the archive's own. False for an entry that is left out.
    bool list(std::string name, Entry entry, const Filter& filter);

private:
    ::zip* archive_ = nullptr;
    std::vector<std::uint64_t> indices_;  // of each listed entry in the archive
    std::ostream* report_;
};

// Does without libzip, which the runtimes of sandboxed hosts lack. Reads stored and deflated
// entries of archives below 4 GB.
class PlainReader : public Reader {
public:
    bool open(const path& archive, bool includeRoot, const Filter& filter) override;
    bool close() override;
    bool readBlocks(const path& name, const BlockSink& sink) override;

private:
    struct Place {
        std::uint64_t position;
        std::uint64_t method;
    };
    std::vector<Place> places_;  // of each listed entry in the archive
};

class Writer : public AM_FileArchive::Writer {
public:
    explicit Writer(std::string extension, std::ostream* report = nullptr)
        : extension_(std::move(extension)), report_(report) {}
    ~Writer() override;

    bool create(const path& archive) override;
    bool close() override;
    bool commit() override;
    bool addFile(const path& name, const path& source, bool overwrite) override;
    bool addView(const path& name, AM_FileView::Buffer view, bool overwrite) override;
    bool addBytes(const path& name, std::vector<char> bytes, bool overwrite) override;
    bool addBuffer(const path& name, const void* data, std::size_t size, bool overwrite) override;
    bool addDirectory(const path& name) override;
    void setProgressListener(std::function<void(float)> listener) override {
        progressListener_ = std::move(listener);
    }
    void stopWhen(std::function<bool()> isStopped) override { isStopped_ = std::move(isStopped); }
    path getExtension() const override { return extension_; }

private:
    bool addSource(const path& name, ::zip_source* source, bool overwrite);

    std::function<void(float)> progressListener_;
    std::function<bool()> isStopped_;
    ::zip* archive_ = nullptr;
    path path_;
    std::string extension_;
    std::ostream* report_;
    std::vector<AM_FileView::Buffer> kept_;  // bytes that the archive hasn't written yet
};

}  // namespace ZIP

// How many bytes a zip file's list of entries has, which is read whole to open it; 0 for folders.
std::uint64_t measureListing(const path& archive);
inline constexpr std::uint64_t longestListing = 16 << 20;  // some hundred thousand entries
// CRC-32 of a file's contents; nothing when it can't be read.
std::optional<std::uint32_t> checksumOf(const path& file);
// True when any part of an entry's name begins with a dot.
bool isHidden(const path& name);
// A hidden name beside the file, under which it is written until it is whole.
path partialPath(const path& file);

// A new, unopened reader, or null when the path is no archive.
std::unique_ptr<Reader> createReader(const path& archive);
// A new, closed writer; null for folders.
std::unique_ptr<Writer> createWriter(Kind kind);

// What entries take when they are unpacked, as the archive has it.
std::uint64_t sumSizes(const std::vector<Entry>& entries);
// Why so many bytes of the archive can't be unpacked below the folder, which may not exist yet: the
// disk has less room, or they come out of next to nothing, as only a hostile archive has it.
std::optional<std::string> findLackOfRoom(const path& archive, std::uint64_t numBytes,
                                          const path& folder);

// Unpacks on the calling thread into a folder that must not exist, and stops at the first failure.
// Hidden entries, and those that other systems add to their archives, are left out.
bool unpackSynced(const path& archive, const path& destination);

// Configuration: an archive describes itself in "config.json" at its root.

inline constexpr std::string_view configFileName = "config.json";

// Stores the known keys in the reader's user data under their own names: texts, "sub_product" as a
// list of texts, "min_product_version" packed into 32 bits unsigned, "revision" as a signed
// integer.
void readConfig(Reader& reader);

// What a check of a soundset found; it passes when there are no errors.
struct VerifyReport {
    path source;
    std::vector<std::string> errors;
    std::vector<std::string> warnings;
    std::vector<std::string> notes;
};
void findConfigFile(Reader& reader, VerifyReport& report);

// True for an unpacked soundset.
bool hasConfigFile(const path& folder);
// The configured title, else the archive's file name.
std::string getTitle(const Reader& reader);

// Receipts: what was installed and when, one JSON file per title.

std::optional<path> receiptPath(std::string_view maker, std::string_view product,
                                std::string_view name);
// Nothing when there is no receipt that can be read.
std::optional<nlohmann::json> readReceipt(std::string_view maker, std::string_view product,
                                          std::string_view name);
bool writeReceipt(std::string_view maker, std::string_view product, std::string_view name,
                  const nlohmann::json& receipt);

using Checksums = std::map<std::string, std::uint32_t>;  // CRC-32 by the entries' names

struct InstallReceipt {
    std::string manufacturer;
    std::string mainProduct;
    std::string subProduct;
    std::uint32_t minimumProductVersion = 0;  // packed: major << 16 | minor << 8 | patch
    std::string title;
    std::int32_t revision = 0;
    std::int64_t started = 0;  // seconds since 1970-01-01 UTC
    std::int64_t finished = 0;
    Checksums checksums = {};  // of what the title has brought, also in earlier revisions
};
bool writeInstallReceipt(const InstallReceipt& receipt);

}  // namespace AM_FileArchive

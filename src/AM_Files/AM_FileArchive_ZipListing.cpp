// How much a zip file makes libzip read before it is open, and zip files read without libzip.
#include "AM_Files/AM_FileArchive.h"
#include "AM_STD/AM_ByteOrder.h"

#include <algorithm>
#include <fstream>
#include <optional>
#include <string>
#include <zlib.h>

namespace AM_FileArchive {

namespace {

// An end record says where the list of entries lies and how long it is. A file of more than 4 GB
// has a second, larger record, and between the two a locator that says where that begins.
constexpr std::string_view endMark = "PK\5\6", locatorMark = "PK\6\7", largeEndMark = "PK\6\6";
constexpr std::size_t endLength = 22, locatorLength = 20, largeEndLength = 56;
constexpr std::size_t shortestEntry = 46;
constexpr std::string_view entryMark = "PK\1\2", fileMark = "PK\3\4";
constexpr std::size_t fileHeaderLength = 30;
constexpr std::uint64_t stored = 0, deflated = 8;
constexpr std::size_t longestComment = 0x10000;  // behind the end record, as libzip has it

class Bytes {
public:
    // Opened at the end so that tellg() gives the length. A file that can't be opened has length
    // 0, and each read then returns nothing.
    explicit Bytes(const path& file) : file_(file, std::ios::binary | std::ios::ate) {
        length_ = file_ ? static_cast<std::uint64_t>(file_.tellg()) : 0;
    }
    std::uint64_t length() const { return length_; }
    // Fewer where the file ends.
    std::string read(std::uint64_t position, std::size_t count) {
        // In a file of 100 bytes, 30 bytes from position 90 become min(30, 100 - 90) = 10, and
        // position 500 gives none. The inner min keeps the unsigned subtraction from wrapping
        // round.
        std::string bytes(std::min<std::uint64_t>(count, length_ - std::min(position, length_)), 0);
        file_.clear();  // of an earlier read that has failed
        file_.seekg(static_cast<std::streamoff>(position));
        return file_.read(bytes.data(), std::ssize(bytes)) ? bytes : std::string();
    }

private:
    std::ifstream file_;
    std::uint64_t length_;
};

std::uint64_t numberAt(std::string_view record, std::size_t position, std::size_t numBytes) {
    return AM_STD::readLittleEndian(record.substr(position, numBytes));
}

// The position comes from the file and may point anywhere. A short read or a wrong mark gives
// nullopt, and the caller falls back on the ordinary end record.
std::optional<std::uint64_t> lengthInLargeRecord(Bytes& file, std::string_view locator) {
    if (!locator.starts_with(locatorMark))
        return std::nullopt;
    const std::string record = file.read(numberAt(locator, 8, 8), largeEndLength);
    if (record.size() < largeEndLength || !record.starts_with(largeEndMark))
        return std::nullopt;
    return numberAt(record, 40, 8);
}

// What may hold the end record.
std::string readTail(Bytes& file) {
    // At most 20 + 22 + 65536 = 65578 bytes; a shorter file is read whole from position 0. The
    // locator counts too, as it lies right before the end record.
    const std::size_t length = locatorLength + endLength + longestComment;
    return file.read(file.length() - std::min<std::uint64_t>(length, file.length()), length);
}

// Takes a deflated entry piece by piece and hands on what it holds.
class Inflater {
public:
    // Only a reference is kept, so the sink must outlive the inflater.
    explicit Inflater(const Reader::BlockSink& sink) : sink_(sink) {
        isSound_ = ::inflateInit2(&stream_, -MAX_WBITS) == Z_OK;  // without a header
    }
    ~Inflater() { ::inflateEnd(&stream_); }
    // A copy would share zlib's state, and both destructors would free it.
    Inflater(const Inflater&) = delete;
    Inflater& operator=(const Inflater&) = delete;

    // Once it has failed, it goes on failing. A stream that is cut short goes unnoticed here;
    // readBlocks() finds that by length and checksum.
    bool add(std::string& packed) {
        stream_.next_in = reinterpret_cast<Bytef*>(packed.data());
        stream_.avail_in = static_cast<uInt>(packed.size());
        // A full output block means that more may be waiting, so there is another round. If the
        // output ended just at the block's edge, that round yields no bytes and Z_BUF_ERROR, which
        // is no failure.
        do {
            stream_.next_out = reinterpret_cast<Bytef*>(block_);
            stream_.avail_out = sizeof(block_);
            const int result = isSound_ ? ::inflate(&stream_, Z_NO_FLUSH) : Z_STREAM_ERROR;
            isSound_ = (result == Z_OK || result == Z_STREAM_END || result == Z_BUF_ERROR) &&
                       sink_({block_, sizeof(block_) - stream_.avail_out});
        } while (isSound_ && stream_.avail_out == 0);
        return isSound_;
    }

private:
    const Reader::BlockSink& sink_;
    z_stream stream_{};
    bool isSound_;
    char block_[32768];
};

}  // namespace

// libzip tries every end record that it finds, and a hostile file may have thousands. For each it
// first makes room for as many entries as the record announces.
std::uint64_t measureListing(const path& archive) {
    std::error_code error;
    if (!std::filesystem::is_regular_file(archive, error))
        return 0;
    Bytes file(archive);
    const std::string bytes = readTail(file);
    const std::string_view tail = bytes;
    std::uint64_t sum = 0;
    for (std::size_t at = tail.find(endMark); at != tail.npos && at + endLength <= tail.size();
         at = tail.find(endMark, at + 1)) {
        // The larger claim counts, as room is made by the number of entries: a record that
        // announces 100 bytes but 1000 entries is taken as 1000 * 46 = 46000.
        const std::uint64_t announced =
            std::max(numberAt(tail, at + 12, 4), numberAt(tail, at + 10, 2) * shortestEntry);
        const std::string_view locator =
            at < locatorLength ? "" : tail.substr(at - locatorLength, locatorLength);
        const std::uint64_t length = lengthInLargeRecord(file, locator).value_or(announced);
        sum += std::min(length, file.length());  // a longer one is refused unread
    }
    return sum;
}

bool ZIP::PlainReader::open(const path& archive, bool /*includeRoot*/, const Filter& filter) {
    // Set ahead for the early returns below.
    lastError_ = "It is damaged or no zip file.";
    Bytes file(archive);
    const std::string tail = readTail(file);
    const std::size_t end = tail.rfind(endMark);
    if (end == tail.npos || end + endLength > tail.size())
        return false;
    const std::uint64_t length = numberAt(tail, end + 12, 4);
    if (length > longestListing) {
        lastError_ = "It holds too many files.";
        return false;
    }
    beginListing(archive);
    places_.clear();
    const std::string listing = file.read(numberAt(tail, end + 16, 4), length);
    std::string_view rest = listing;
    for (std::uint64_t count = numberAt(tail, end + 10, 2); count > 0; --count) {
        if (rest.size() < shortestEntry || !rest.starts_with(entryMark))
            return false;
        const std::size_t nameLength = numberAt(rest, 28, 2);
        const std::size_t entryLength =
            shortestEntry + nameLength + numberAt(rest, 30, 2) + numberAt(rest, 32, 2);
        // A name of 8 bytes without extra field or comment makes 46 + 8 = 54, where the next entry
        // begins. Checked first, because remove_prefix must not go beyond the end.
        if (entryLength > rest.size())
            return false;
        const auto checksum = static_cast<std::uint32_t>(numberAt(rest, 16, 4));
        // places_ runs parallel to the listed entries, so an entry that list() turns down gets no
        // place.
        if (list(std::string(rest.substr(shortestEntry, nameLength)),
                 {{}, numberAt(rest, 24, 4), numberAt(rest, 20, 4), checksum}, filter))
            places_.push_back({numberAt(rest, 42, 4), numberAt(rest, 10, 2)});
        rest.remove_prefix(entryLength);
    }
    readConfig(*this);
    return true;
}

// No file stays open between calls. With path_ cleared, a later readBlocks() gets no header and
// returns false.
bool ZIP::PlainReader::close() {
    path_.clear();
    return true;
}

bool ZIP::PlainReader::readBlocks(const path& name, const BlockSink& sink) {
    const Entry* entry = findEntry(name);
    if (!entry)
        return false;
    const Place& place = places_[static_cast<std::size_t>(entry - getEntries().data())];
    Bytes file(path_);
    const std::string header = file.read(place.position, fileHeaderLength);
    if (header.size() < fileHeaderLength || !header.starts_with(fileMark) ||
        (place.method != stored && place.method != deflated))
        return false;
    std::uint64_t length = 0;
    uLong checksum = 0;
    // Each block is counted and added to the checksum before the sink gets it. The first one that
    // goes beyond the announced size isn't handed on.
    const BlockSink check = [&](std::string_view block) {
        length += block.size();
        checksum = ::crc32_z(checksum, reinterpret_cast<const Bytef*>(block.data()), block.size());
        return length <= entry->size && sink(block);
    };
    Inflater inflater(check);
    // The header before the data has its own name and extra lengths, which may differ from those
    // in the listing. At position 100 with lengths 8 and 28, the data begins at 100 + 30 + 8 + 28
    // = 166.
    std::uint64_t position =
        place.position + fileHeaderLength + numberAt(header, 26, 2) + numberAt(header, 28, 2);
    constexpr std::uint64_t blockLength = 32768;
    // 70000 packed bytes come as 32768, 32768 and 4464. If the file ends too soon, the next block
    // is empty and the reading fails.
    for (std::uint64_t left = entry->compressedSize; left > 0;) {
        std::string block = file.read(position, std::min(left, blockLength));
        if (block.empty() || !(place.method == stored ? check(block) : inflater.add(block)))
            return false;
        position += block.size();
        left -= block.size();
    }
    // Only now is the content known to be whole, though the sink has had it already; after false
    // the caller must drop it. An empty entry passes with length 0 and checksum 0.
    return length == entry->size && checksum == entry->checksum;
}

}  // namespace AM_FileArchive

// How much a zip file makes libzip read before it is open.
#include "AM_Files/AM_FileArchive.h"
#include "AM_STD/AM_ByteOrder.h"

#include <algorithm>
#include <fstream>
#include <optional>
#include <string>

namespace AM_FileArchive {

namespace {

// An end record says where the list of entries lies and how long it is. A file of more than 4 GB
// has a second, larger record, and between the two a locator that says where that begins.
constexpr std::string_view endMark = "PK\5\6", locatorMark = "PK\6\7", largeEndMark = "PK\6\6";
constexpr std::size_t endLength = 22, locatorLength = 20, largeEndLength = 56;
constexpr std::size_t shortestEntry = 46;
constexpr std::size_t longestComment = 0x10000;  // behind the end record, as libzip has it

class Bytes {
public:
    explicit Bytes(const path& file) : file_(file, std::ios::binary | std::ios::ate) {
        length_ = file_ ? static_cast<std::uint64_t>(file_.tellg()) : 0;
    }
    std::uint64_t length() const { return length_; }
    // Fewer where the file ends.
    std::string read(std::uint64_t position, std::size_t count) {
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

std::optional<std::uint64_t> lengthInLargeRecord(Bytes& file, std::string_view locator) {
    if (!locator.starts_with(locatorMark))
        return std::nullopt;
    const std::string record = file.read(numberAt(locator, 8, 8), largeEndLength);
    if (record.size() < largeEndLength || !record.starts_with(largeEndMark))
        return std::nullopt;
    return numberAt(record, 40, 8);
}

}  // namespace

// libzip tries every end record that it finds, and a hostile file may have thousands. For each it
// first makes room for as many entries as the record announces.
std::uint64_t measureListing(const path& archive) {
    std::error_code error;
    if (!std::filesystem::is_regular_file(archive, error))
        return 0;
    Bytes file(archive);
    const std::size_t tailLength = locatorLength + endLength + longestComment;
    const std::string bytes =
        file.read(file.length() - std::min<std::uint64_t>(tailLength, file.length()), tailLength);
    const std::string_view tail = bytes;
    std::uint64_t sum = 0;
    for (std::size_t at = tail.find(endMark); at != tail.npos && at + endLength <= tail.size();
         at = tail.find(endMark, at + 1)) {
        const std::uint64_t announced =
            std::max(numberAt(tail, at + 12, 4), numberAt(tail, at + 10, 2) * shortestEntry);
        const std::string_view locator =
            at < locatorLength ? "" : tail.substr(at - locatorLength, locatorLength);
        const std::uint64_t length = lengthInLargeRecord(file, locator).value_or(announced);
        sum += std::min(length, file.length());  // a longer one is refused unread
    }
    return sum;
}

}  // namespace AM_FileArchive

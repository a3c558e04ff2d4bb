// How much a zip file makes libzip read before it is open.
#include "AM_Files/AM_FileArchive.h"
#include "AM_STD/AM_ByteOrder.h"

#include <algorithm>
#include <fstream>
#include <string>

namespace AM_FileArchive {

namespace {

// An end record says where the list of entries lies and how long it is. A file of more than 4 GB
// has a second, larger record, and between the two a locator that says where that begins.
constexpr std::string_view endMark = "PK\5\6", locatorMark = "PK\6\7", largeEndMark = "PK\6\6";
constexpr std::size_t endLength = 22, locatorLength = 20, largeEndLength = 56;
constexpr std::size_t longestComment = 0xFFFF;  // behind the end record
constexpr std::uint64_t saidInLargeRecord = 0xFFFFFFFF;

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

std::uint64_t lengthInLargeRecord(Bytes& file, std::string_view locator) {
    const std::string record = file.read(numberAt(locator, 8, 8), largeEndLength);
    return record.size() == largeEndLength && record.starts_with(largeEndMark)
               ? numberAt(record, 40, 8)
               : 0;
}

// libzip tries every end record that it finds, and a hostile file may have thousands.
std::uint64_t listingLength(const path& archive) {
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
        std::uint64_t length = numberAt(tail, at + 12, 4);
        const std::string_view locator =
            at < locatorLength ? "" : tail.substr(at - locatorLength, locatorLength);
        if (locator.starts_with(locatorMark))
            length = std::max(length == saidInLargeRecord ? 0 : length,
                              lengthInLargeRecord(file, locator));
        sum += std::min(length, file.length());  // a longer one is refused unread
    }
    return sum;
}

}  // namespace

bool isSlowToOpen(const path& archive) {
    return listingLength(archive) > 1 << 20;
}

bool isTooLongToOpen(const path& archive) {
    return listingLength(archive) > 16 << 20;
}

}  // namespace AM_FileArchive

// The binary values of a preset: records one after the other, and their form as text.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

struct ParamInfo;

// One record for each complex parameter, in the byte order of the machine that wrote it.
struct BinaryRecordHeader {
    static constexpr uint32_t nativeMagic = 0x414D6263;

    uint32_t magic = nativeMagic;
    uint32_t size = 0;  // bytes of data behind the header
    float minValue = 0.0f;
    float defaultValue = 0.0f;
};
static_assert(sizeof(BinaryRecordHeader) == 16);

// Appends a record; a value that is missing or too short is filled up with zeros, so that the
// records behind it keep their numbers.
void appendBinaryRecord(std::vector<std::byte>& records, const ParamInfo& info,
                        std::span<const std::byte> value);

// The records of a preset that is being read.
class BinaryRecords {
public:
    BinaryRecords() = default;
    explicit BinaryRecords(std::vector<std::byte> bytes);

    // The data of record `index`; empty if there is no valid one. Data from a machine of the other
    // byte order are converted at the first call, word by word, unless they are bytes.
    std::span<const std::byte> findBinaryChunk(int32_t index, bool bytesOnly);

private:
    struct Place {
        size_t offset = 0;  // of the data
        uint32_t size = 0;
        bool isForeign = false;
    };

    std::vector<std::byte> bytes_;
    std::vector<Place> places_;
};

// Letters and digits in lines of 64 characters. The same data always give the same text.
std::string encodeBinaryChunk(std::span<const std::byte> data);

// Decodes the first encoded form in the text; nothing on any error or beyond `limit` bytes.
std::optional<std::vector<std::byte>> decodeBinaryChunk(std::string_view text, size_t limit);

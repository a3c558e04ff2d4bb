// The records of complex parameters, written and found again by their numbers.
#include "AM_STD/AM_Trace.h"
#include "AudioModulesFrame/basics/AM_Types.h"
#include "AudioModulesFrame/formats/AM_StateCodec.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace {

constexpr uint32_t swapBytes(uint32_t word) {
    return word << 24 | (word & 0xFF00) << 8 | (word >> 8 & 0xFF00) | word >> 24;
}
constexpr uint32_t foreignMagic = swapBytes(BinaryRecordHeader::nativeMagic);

void swapWords(std::span<std::byte> data) {
    for (; data.size() >= sizeof(uint32_t); data = data.subspan(sizeof(uint32_t)))
        std::reverse(data.begin(), data.begin() + sizeof(uint32_t));
}

}  // namespace

void appendBinaryRecord(std::vector<std::byte>& records, const ParamInfo& info,
                        std::span<const std::byte> value) {
    const BinaryRecordHeader header{.size = static_cast<uint32_t>(info.maxValue),
                                    .minValue = info.minValue,
                                    .defaultValue = info.defaultValue};
    const size_t start = records.size();
    records.resize(start + sizeof(header) + header.size);
    std::memcpy(&records[start], &header, sizeof(header));
    const size_t length = std::min<size_t>(value.size(), header.size);
    std::copy_n(value.begin(), length, records.begin() + start + sizeof(header));
}

BinaryRecords::BinaryRecords(std::vector<std::byte> bytes) : bytes_(std::move(bytes)) {
    size_t position = 0;
    while (bytes_.size() - position >= sizeof(BinaryRecordHeader)) {
        BinaryRecordHeader header;
        std::memcpy(&header, &bytes_[position], sizeof(header));
        const bool isForeign = header.magic == foreignMagic;
        if (!isForeign && header.magic != BinaryRecordHeader::nativeMagic)
            break;
        const uint32_t size = isForeign ? swapBytes(header.size) : header.size;
        position += sizeof(header);
        if (size > bytes_.size() - position)
            break;
        places_.push_back({position, size, isForeign});
        position += size;
    }
}

std::span<const std::byte> BinaryRecords::findBinaryChunk(int32_t index, bool bytesOnly) {
    if (bytes_.empty()) {
        AM_STD::trace("Binary Chunks are NULL!\n");
        return {};
    }
    if (index < 0 || static_cast<size_t>(index) >= places_.size()) {
        AM_STD::trace("FOUND INVALID BINARY CHUNK #%d\n", index);
        return {};
    }
    Place& place = places_[index];
    const std::span<std::byte> data(bytes_.data() + place.offset, place.size);
    if (std::exchange(place.isForeign, false) && !bytesOnly)
        swapWords(data);
    return data;
}

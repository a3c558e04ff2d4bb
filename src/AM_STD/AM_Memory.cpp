// Blocks carry a label and a header in front of the caller's bytes; the record keeps their
// addresses.
#include "AM_STD/AM_Memory.h"

#include "AM_STD/AM_Trace.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <cstring>
#include <mutex>
#include <string_view>

namespace {

// Hands out heap blocks with a source label and a header in front, and keeps a process-wide
// account of them. Allocation enters the caller's address in the record and stores the slot it got
// in the header; freeing reads that header back to find the slot and the start of the block.
// Counters, address table and free slots are shared by all threads and change under the record's
// mutex. The first allocation opens the record; destroying an AM_MemoryRecord closes it for good,
// and later frees are traced as late.
constexpr std::int32_t slotCount = 10'000;

// Directly before the caller's bytes. The label lies at the start of the whole block.
struct Header {
    void* block;
    std::uint64_t size;
    std::int32_t slot;  // in the record, -1 when it was full
    std::uint32_t mark;
};
// Addresses are multiples of 16 at least, so a header 24 bytes before one lies on a multiple of 8,
// as its pointer and 64-bit size need.
static_assert(sizeof(Header) == 24);

// Static objects free blocks after the record closed, so the record itself never goes away.
struct Record {
    std::mutex mutex;
    std::array<const void*, slotCount> addresses{};
    std::array<std::int32_t, slotCount> freeSlots{};
    std::int32_t freeCount = 0;
    std::int32_t live = 0;
    std::int32_t allocated = 0;
    std::int32_t freed = 0;
    bool isOpen = false;
    bool wasClosed = false;

    void open() {
        isOpen = true;
        freeCount = slotCount;
        // Filled backwards because slots are taken from the end: the first block gets
        // freeSlots[9999], which is slot 0.
        for (std::int32_t i = 0; i < slotCount; ++i)
            freeSlots[i] = slotCount - 1 - i;
    }

    std::int32_t add(const void* address) {
        ++live;
        if (!isOpen && !wasClosed)
            open();
        ++allocated;
        if (freeCount == 0)
            return -1;
        const std::int32_t slot = freeSlots[--freeCount];
        addresses[slot] = address;
        return slot;
    }

    bool remove(const void* address, std::int32_t slot) {
        // The slot was read from memory in front of the caller's address, so it counts only when
        // the table holds that very address.
        if (slot < 0 || slot >= slotCount || addresses[slot] != address)
            return false;
        addresses[slot] = nullptr;
        freeSlots[freeCount++] = slot;
        return true;
    }
};
constinit Record record;

// Declared after the record and closed by its destruction, when the library unloads.
AM_MemoryRecord memoryRecord;

std::string_view baseName(std::string_view file) {
    if (file.size() < 3)
        return file;
    // The last character is left out of the search: "src/AM_Text.cpp" gives "AM_Text.cpp", but
    // "src/" stays whole.
    const std::size_t separator = file.substr(0, file.size() - 1).find_last_of("/\\");
    return separator == file.npos || separator == 0 ? file : file.substr(separator + 1);
}

Header* headerOf(void* address) {
    return reinterpret_cast<Header*>(static_cast<char*>(address) - sizeof(Header));
}

void traceLateFree(std::int32_t live, const void* address, const char* label) {
    if (live == 0)
        AM_STD::trace("0 allocations left, all memory purged.");
    else if (live < 5 || live % 100 == 0 || (live < 100 && live % 10 == 0))
        AM_STD::trace("%d late free %X - %s", live,
                      static_cast<std::uint32_t>(reinterpret_cast<std::uintptr_t>(address)), label);
}

}  // namespace

namespace AM_STD {

void* mallocRecorded(std::size_t size, std::size_t alignment, const char* sourceFile, int line) {
    if (size == 0) {
        trace("Allocating 0 bytes in %s - %d", sourceFile, line);
        return nullptr;
    }
    const std::string_view name = baseName(sourceFile);
    const NumberText number = ItoA(line);
    const std::size_t labelSize = name.size() + 1 + number.view().size() + 1;
    alignment = std::max<std::size_t>(alignment, 16);
    const std::size_t front = (labelSize + sizeof(Header) + alignment - 1) / alignment * alignment;
    const std::size_t whole = (front + size + alignment - 1) / alignment * alignment;
    // If the sum overflowed, whole is no larger than size, and the request ends as out of memory
    // instead of yielding a block that is too small.
    char* block = whole > size ? static_cast<char*>(std::aligned_alloc(alignment, whole)) : nullptr;
    require(block != nullptr, "Out of Memory?");

    char* label = std::copy(name.begin(), name.end(), block);
    *label++ = '-';
    label = std::copy(number.view().begin(), number.view().end(), label);
    *label = '\0';
    char* address = block + front;
    std::lock_guard lock(record.mutex);
    const Header header{block, size, record.add(address), 0};
    std::memcpy(address - sizeof(Header), &header, sizeof(Header));
    return address;
}

void freeRecorded(void* address, const char* sourceFile, int line) {
    if (!address) {
        trace("freeing NULL in %s %d", sourceFile, line);
        return;
    }
    const Header header = *headerOf(address);
    std::int32_t live = 0;
    bool isOpen = false;
    bool isKnown = false;
    {
        std::lock_guard lock(record.mutex);
        live = --record.live;
        isOpen = record.isOpen;
        if (isOpen) {
            ++record.freed;
            isKnown = record.remove(address, header.slot);
        }
    }
    // The label lies inside the block, so the trace must come before the free.
    if (!isOpen)
        traceLateFree(live, address, static_cast<const char*>(header.block));
    else if (!isKnown)
        trace("free on non-existant memory block %s", sourceFile);
    std::free(header.block);
}

}  // namespace AM_STD

AM_MemoryRecord::Counts AM_MemoryRecord::counts() {
    std::lock_guard lock(record.mutex);
    // freeCount is also 0 before opening and after closing, which would otherwise read as 10,000
    // recorded addresses.
    return {record.live, record.allocated, record.freed,
            record.isOpen ? slotCount - record.freeCount : 0};
}

AM_MemoryRecord::~AM_MemoryRecord() {
    std::int32_t allocated = 0;
    std::int32_t freed = 0;
    {
        std::lock_guard lock(record.mutex);
        // Nothing was ever allocated, or another instance has already closed the record.
        if (!record.isOpen)
            return;
        record.isOpen = false;
        record.wasClosed = true;
        record.freeCount = 0;
        allocated = record.allocated;
        freed = record.freed;
    }
    AM_STD::trace("AM_MemoryRecord closing down with %d allocations vs %d freed", allocated, freed);
}

// The recording allocator: long-lived blocks that remember which source line asked for them.
#pragma once

#include "AM_STD/AM_SourceLocation.h"

#include <cstddef>
#include <cstdint>
#include <memory>
#include <type_traits>

namespace AM_STD {

// Returns an uninitialised block, aligned to 16 bytes or to a larger power of two when asked. Size
// 0 gives null after a trace line; without memory the assertion "Out of Memory?" is thrown. Any
// thread but the audio thread.
void* mallocRecorded(std::size_t size, std::size_t alignment, const char* sourceFile, int line);

// Releases a block of mallocRecorded. The source location serves the messages only.
void freeRecorded(void* address, const char* sourceFile, int line);

// An owned array from the recording allocator, for plain data.
struct RecordedDelete {
    void operator()(void* address) const { freeRecorded(address, __FILE__, __LINE__); }
};
template <typename T>
using RecordedArray = std::unique_ptr<T[], RecordedDelete>;

// Every element starts as T(). An empty array owns nothing.
template <typename T>
RecordedArray<T> makeRecordedArray(std::size_t count,
                                   SourceLocation where = SourceLocation::current()) {
    static_assert(std::is_trivially_destructible_v<T>, "elements are released without destructors");
    if (count == 0)
        return {};
    void* block = mallocRecorded(count * sizeof(T), alignof(T), where.file_name(),
                                 static_cast<int>(where.line()));
    T* first = static_cast<T*>(block);
    std::uninitialized_value_construct_n(first, count);
    return RecordedArray<T>(first);
}

}  // namespace AM_STD

// The process-wide record of live blocks, shared by all instances. When the library unloads it
// traces how many blocks were allocated and freed, and then each late free until none is left.
class AM_MemoryRecord {
public:
    struct Counts {
        std::int32_t live;       // allocated and not yet freed since the library was loaded
        std::int32_t allocated;  // since the record opened
        std::int32_t freed;      // since the record opened
        std::int32_t recorded;   // of at most 10,000 addresses
    };
    static Counts counts();

    AM_MemoryRecord() = default;
    ~AM_MemoryRecord();
    AM_MemoryRecord(const AM_MemoryRecord&) = delete;
    AM_MemoryRecord& operator=(const AM_MemoryRecord&) = delete;
};

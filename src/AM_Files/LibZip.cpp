#include "AM_Files/LibZip.h"

#include "Platform/AM_Platform.h"

LibZip::Address LibZip::find(const char* name) {
    void* const address = AM_Platform::installedFunction(LIBZIP_FILE, name);
    isComplete_ = isComplete_ && address;
    return {address};
}

const LibZip& libZip() {
    static const LibZip library;
    return library;
}

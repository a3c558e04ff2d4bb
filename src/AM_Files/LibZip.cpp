#include "AM_Files/LibZip.h"

#include "Platform/AM_Platform.h"

// Each system numbers it in its own way; the functions stay the same.
std::string LibZip::findFile() {
    for (int number = 9; number >= 4; --number)
        if (std::string file = "libzip.so." + std::to_string(number);
            AM_Platform::installedFunction(file, "zip_open_from_source"))
            return file;
    return {};
}

LibZip::Address LibZip::find(const char* name) {
    void* const address = file_.empty() ? nullptr : AM_Platform::installedFunction(file_, name);
    isComplete_ = isComplete_ && address;
    return {address};
}

const LibZip& libZip() {
    static const LibZip library;
    return library;
}

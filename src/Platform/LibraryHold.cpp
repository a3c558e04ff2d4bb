#include "Platform/LibraryHold.h"

#include <dlfcn.h>

LibraryHold::LibraryHold() {
    static const char insideTheLibrary = 0;
    Dl_info info{};
    if (::dladdr(&insideTheLibrary, &info) != 0 && info.dli_fname)
        library_ = ::dlopen(info.dli_fname, RTLD_NOW | RTLD_NOLOAD);
}

LibraryHold::~LibraryHold() {
    if (library_)
        ::dlclose(library_);
}

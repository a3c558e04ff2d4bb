// The library's static objects go when the host unloads it, and stay when the process ends.
//
// A process ends with exit() while audio still plays, and hosts release plug-ins among their own
// static objects, after those of the libraries. So ours, which the linker has registered here in
// place of the C library (--wrap=__cxa_atexit), aren't destroyed then.
#include "Platform/LibraryHold.h"

#include <memory>

namespace {

struct StaticObject {
    void (*destroy)(void*);
    void* object;
};

constinit bool isUnloading = false;

// The C library calls it before the objects' destructors when it unloads us, and after them when
// the process ends.
[[gnu::destructor]] void noteUnloading() {
    isUnloading = true;
}

// What outlives the end of the process needs its code too, also when the host unloads us then.
void keepLibrary() {
    static const LibraryHold* const kept = new LibraryHold;
    static_cast<void>(kept);
}

void release(void* registered) {
    const std::unique_ptr<StaticObject> each(static_cast<StaticObject*>(registered));
    if (isUnloading)
        each->destroy(each->object);
    else
        keepLibrary();
}

}  // namespace

extern "C" {  // the linker's names
int __real___cxa_atexit(void (*destroy)(void*), void* object, void* library);

int __wrap___cxa_atexit(void (*destroy)(void*), void* object, void* library) {
    return __real___cxa_atexit(release, new StaticObject{destroy, object}, library);
}
}

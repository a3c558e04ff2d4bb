// Counts what the audio thread must not do. Include it in one source of a program only: it takes
// the place of the C library's functions in the whole process.
#pragma once

#include <atomic>
#include <cstdlib>
#include <dlfcn.h>
#include <gtest/gtest.h>
#include <pthread.h>

#if !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__)
#define COUNTS_CALLS 1

namespace {

std::atomic<bool> watches{false};
std::atomic<pthread_t> watchedThread{};
std::atomic<int> numAllocations{0};
std::atomic<int> numLocks{0};

void count(std::atomic<int>& calls) {
    if (watches.load(std::memory_order_relaxed) && watchedThread.load() == pthread_self())
        ++calls;
}

template <typename Function>
Function* findNext(const char* name) {
    return reinterpret_cast<Function*>(dlsym(RTLD_NEXT, name));
}

}  // namespace

extern "C" {
void* __libc_malloc(size_t size);
void __libc_free(void* block);

void* malloc(size_t size) {
    count(numAllocations);
    return __libc_malloc(size);
}
void free(void* block) {
    count(numAllocations);
    __libc_free(block);
}
int pthread_mutex_lock(pthread_mutex_t* mutex) {
    static auto* const lock = findNext<int(pthread_mutex_t*)>("pthread_mutex_lock");
    count(numLocks);
    return lock(mutex);
}
}
#endif

// Runs the function as an audio thread would.
template <typename Function>
void expectNoCalls(Function function) {
#ifdef COUNTS_CALLS
    numAllocations = numLocks = 0;
    watchedThread = pthread_self();
    watches = true;
    function();
    watches = false;
    EXPECT_EQ(numAllocations, 0);
    EXPECT_EQ(numLocks, 0);
#else
    function();
#endif
}

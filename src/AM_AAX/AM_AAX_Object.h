// Counts the objects that hosts hold: the library stays while there is one.
#pragma once

#include <atomic>

class AM_AAX_Object {
public:
    AM_AAX_Object(const AM_AAX_Object&) = delete;
    AM_AAX_Object& operator=(const AM_AAX_Object&) = delete;

    static bool areAllReleased() { return count_ == 0; }

protected:
    AM_AAX_Object() { ++count_; }
    ~AM_AAX_Object() { --count_; }

private:
    static inline std::atomic<int> count_{0};
};

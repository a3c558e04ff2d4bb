// The memory that the process holds.
#pragma once

#include <fstream>
#include <unistd.h>

inline double residentMegabytes() {
    long pages = 0;
    std::ifstream("/proc/self/statm") >> pages >> pages;
    return static_cast<double>(pages * sysconf(_SC_PAGESIZE)) / 1e6;
}

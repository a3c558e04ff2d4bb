// How much memory the process needs at most while something happens.
#pragma once

#include <fstream>
#include <string>

class PeakMemory {
public:
    PeakMemory() {
        std::ofstream("/proc/self/clear_refs") << 5;  // the peak starts anew
        before_ = peak();
    }
    long grownMegabytes() const { return (peak() - before_) / 1024; }

private:
    static long peak() {
        std::ifstream status("/proc/self/status");
        for (std::string word; status >> word;)
            if (long kilobytes = 0; word == "VmHWM:" && status >> kilobytes)
                return kilobytes;
        return 0;
    }

    long before_;
};

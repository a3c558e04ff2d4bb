// The timings and counts that a scan writes to the trace.
#pragma once

#include "presets/basics/AM_Sqlite.h"

#include <limits>

namespace AM_Presets {

// Times are seconds since the scan began. Unless verbose, only the roots and the end are traced.
class ScanProfile {
public:
    explicit ScanProfile(bool verbose);

    double now() const;

    void traceLibraryCounts(const AM_Sqlite::Connection& connection) const;
    void rootWalked(const std::filesystem::path& root, double start) const;
    void stepDone(std::string_view step, double start) const;
    void fileRead(const std::filesystem::path& file, double start, double loaded);
    void scanCompleted() const;

private:
    struct Times {
        double minimum = std::numeric_limits<double>::max();
        double maximum = 0.0;
        double sum = 0.0;

        void add(double seconds);
        std::string describe(int count) const;
    };

    bool verbose_;
    std::int64_t startNanoseconds_;
    int fileCount_ = 0;
    Times scan_;
    Times load_;
    Times parse_;
};

}  // namespace AM_Presets

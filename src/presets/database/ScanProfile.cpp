// The lines of a scan's profile.
#include "presets/database/ScanProfile.h"

#include "AM_STD/AM_TraceFormat.h"
#include "Platform/AM_Platform.h"

#include <algorithm>

namespace AM_Presets {

namespace {

// Measures a scan and writes timings and library counts to the trace. Callers take now() when a
// step begins and hand that value back when it ends. fileRead sums up the times for whole files,
// loading and parsing, from which scanCompleted derives averages and shares. These sums grow only
// when verbose, so a quiet scan ends with its total time alone.
struct LibraryCount {
    std::string_view label;
    std::string_view statement;
};
// The three tag ranges meet without overlap: 0, then 1 to 9999, then 10000 and up. In SQLite NOT
// binds more loosely than =, so the second format count is the exact rest of the first.
constexpr LibraryCount libraryCounts[] = {
    {"  presets", "SELECT COUNT(*) FROM main.presets;"},
    {"    qpf", "SELECT COUNT(*) FROM main.presets WHERE format=1;"},
    {"    other", "SELECT COUNT(*) FROM main.presets WHERE NOT format=1;"},
    {"  tags in presets", "SELECT COUNT(*) FROM main.tagMap;"},
    {"    fav", "SELECT COUNT(*) FROM main.tagMap WHERE tagID > 0 AND tagID < 10000;"},
    {"    junk", "SELECT COUNT(*) FROM main.tagMap WHERE tagID = 0;"},
    {"    other", "SELECT COUNT(*) FROM main.tagMap WHERE tagID >= 10000;"},
    {"  search entries", "SELECT COUNT(*) FROM main.searchHistory;"},
    {"  saved searches", "SELECT COUNT(*) FROM main.savedSearches;"},
    {"  fav dump cache", "SELECT COUNT(*) FROM main.favDump;"},
    {"  soundbanks cnt", "SELECT COUNT(DISTINCT bank) FROM main.presets;"},
};

}  // namespace

ScanProfile::ScanProfile(bool verbose)
    : verbose_(verbose), startNanoseconds_(AM_Platform::nowNanoseconds()) {}

double ScanProfile::now() const {
    // Subtracted as integers first, since a large clock value would lose its last digits in a
    // double.
    return static_cast<double>(AM_Platform::nowNanoseconds() - startNanoseconds_) * 1e-9;
}

void ScanProfile::traceLibraryCounts(const AM_Sqlite::Connection& connection) const {
    if (!verbose_)
        return;
    AM_STD::traceText("preset library stats");
    for (const auto& [label, statement] : libraryCounts) {
        // Each statement has its own handler, so a table that is missing costs one line and not
        // the other counts.
        try {
            AM_STD::traceFormat("{}:{}", label, queryInt64(connection, statement));
        } catch (const AM_Sqlite::sqlite_exception& error) {
            AM_STD::traceFormat("counting {} failed with error:{}.", label, error.what());
        }
    }
    AM_STD::traceText("scanning presets:");
}

void ScanProfile::rootWalked(const std::filesystem::path& root, double start) const {
    AM_STD::traceFormat("{:.2f}:scan directory '{}' in {:.4f} sec.", now(), root, now() - start);
}

void ScanProfile::stepDone(std::string_view step, double start) const {
    if (verbose_)
        AM_STD::traceFormat("{:.2f}:{} in {:.4f} sec.", now(), step, now() - start);
}

void ScanProfile::fileRead(const std::filesystem::path& file, double start, double loaded) {
    if (!verbose_)
        return;
    // One reading of the clock closes both the file and its parsing, so the parts add up: start
    // 2.0, loaded 2.3 and end 2.4 give 0.4 as 0.3 and 0.1.
    const double end = now();
    AM_STD::traceFormat("{:.2f}:scan qpf preset '{}' in {:.4f} sec. l:{:.6f} p:{:.6f}", end, file,
                        end - start, loaded - start, end - loaded);
    ++fileCount_;
    scan_.add(end - start);
    load_.add(loaded - start);
    parse_.add(end - loaded);
}

void ScanProfile::scanCompleted() const {
    AM_STD::traceFormat("preset scan completed in {:.3f} seconds.", now());
    // Without files the averages would divide by zero, and the minimum would still be the largest
    // double.
    if (fileCount_ == 0)
        return;
    // Loading that took 3 of 4 seconds gives 75.
    const auto percentOfScan = [&](const Times& part) { return 100.0 * part.sum / scan_.sum; };
    AM_STD::traceFormat("  scan   {}", scan_.describe(fileCount_));
    AM_STD::traceFormat("  load   {}({:.1f})", load_.describe(fileCount_), percentOfScan(load_));
    AM_STD::traceFormat("  parse  {}({:.1f})", parse_.describe(fileCount_), percentOfScan(parse_));
}

void ScanProfile::Times::add(double seconds) {
    minimum = std::min(minimum, seconds);
    maximum = std::max(maximum, seconds);
    sum += seconds;
}

// Times keeps no count of its own; the caller passes the number of add calls, which must not be 0.
std::string ScanProfile::Times::describe(int count) const {
    return fmt::format("time min {:.6f} avg {:.6f} max {:.6f} total {:.4f}", minimum, sum / count,
                       maximum, sum);
}

}  // namespace AM_Presets

// Which of the deferred tasks run on a tick, which wait and which are dropped.
#include "AM_View/manager/AM_DeferredTasks.h"

#include <algorithm>
#include <iterator>
#include <map>
#include <set>
#include <utility>

namespace {

bool isCoalesced(AM_Exec::Mode mode) {
    return mode == AM_Exec::Mode::coalesced || mode == AM_Exec::Mode::coalescedAfterMarker;
}

bool waitsForMarker(AM_Exec::Mode mode) {
    return mode == AM_Exec::Mode::afterMarker || mode == AM_Exec::Mode::coalescedAfterMarker;
}

}  // namespace

void AM_DeferredTasks::run(const Runner& runner) {
    // Emptying the list first lets tasks post others while this loop runs without disturbing it.
    std::vector<AM_Exec::Task> taken = std::exchange(tasks_, {});
    std::map<uint64_t, int> numCoalesced;
    std::set<uint64_t> markers;
    // Counted before anything runs, so a marker also releases tasks posted ahead of it.
    for (const AM_Exec::Task& task : taken) {
        if (isCoalesced(task.mode))
            ++numCoalesced[task.key];
        else if (task.mode == AM_Exec::Mode::marker)
            markers.insert(task.key);
    }

    std::vector<AM_Exec::Task> kept;
    for (AM_Exec::Task& task : taken) {
        // Counts down to the last task of the key: of three, the first two leave 2 and 1 and are
        // dropped, the third leaves 0.
        const bool superseded = isCoalesced(task.mode) && --numCoalesced[task.key] > 0;
        // Markers go too, so each holds for one tick.
        if (superseded || task.mode == AM_Exec::Mode::marker || !task.function)
            continue;
        const bool waits = waitsForMarker(task.mode) && !markers.contains(task.key);
        // A waiting task is kept without calling the runner.
        if (waits || runner(task) == AM_Exec::Repeat::again)
            kept.push_back(std::move(task));
    }
    std::ranges::move(kept, std::back_inserter(tasks_));
}

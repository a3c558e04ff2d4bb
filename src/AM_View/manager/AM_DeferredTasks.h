// The list of the tasks that wait for a tick.
#pragma once

#include <cstdint>
#include <functional>
#include <vector>

class AM_ViewMan;

// Work that must not run inside the call that asks for it.
namespace AM_Exec {

enum class Repeat { again, finished };

enum class Mode {
    always,       // runs on every tick until it has finished
    coalesced,    // of the waiting tasks with its key only the last one runs
    afterMarker,  // runs only on a tick for which a marker with its key was posted
    coalescedAfterMarker,
    marker,
};

struct Task {
    std::function<Repeat(AM_ViewMan&)> function;
    uint64_t key = 0;
    Mode mode = Mode::always;
};

}  // namespace AM_Exec

class AM_DeferredTasks {
public:
    using Runner = std::function<AM_Exec::Repeat(const AM_Exec::Task&)>;

    void post(AM_Exec::Task task) { tasks_.push_back(std::move(task)); }
    bool isEmpty() const { return tasks_.empty(); }

    // Hands every task that is due to the runner. What is posted meanwhile waits for the next call,
    // ahead of the tasks that stay.
    void run(const Runner& runner);

private:
    std::vector<AM_Exec::Task> tasks_;
};

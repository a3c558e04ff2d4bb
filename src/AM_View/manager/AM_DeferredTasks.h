// The list of the tasks that wait for a tick.
#pragma once

#include "AM_View/core/AM_ViewMan_Types.h"

#include <functional>
#include <vector>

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

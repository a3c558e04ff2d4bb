// Work that must not run inside the call that asks for it.
#pragma once

#include "AM_View/manager/AM_DeferredTasks.h"

// Tasks run on a later tick, one after the other, and may wait for a dialog. Those behind a task
// that waits then wait too, while the ticks go on.
class AM_ViewTasks {
public:
    explicit AM_ViewTasks(AM_ViewMan& viewMan) : viewMan_(viewMan) {}

    void postTask(AM_Exec::Task task) { tasks_.post(std::move(task)); }
    // Runs once.
    void defer(std::function<void()> function);
    void dropTasks() { tasks_ = {}; }
    void tick();

private:
    AM_ViewMan& viewMan_;
    AM_DeferredTasks tasks_;
    bool isRunning_ = false;
};

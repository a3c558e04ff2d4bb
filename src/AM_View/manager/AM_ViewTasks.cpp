/*
 * Each tick hands the queue to a modal run, which passes each task through a guard that catches
 * standard exceptions and skips the call once the manager is being deleted. The running flag keeps
 * a later tick from starting a second run while a task still waits.
 */
#include "AM_View/manager/AM_ViewTasks.h"

#include "AM_STD/AM_Trace.h"
#include "AM_View/dialogs/AM_Modal.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "AM_View/manager/ScopedFlag.h"

namespace {

// A task that fails takes no other one with it.
AM_Exec::Repeat runContained(const AM_Exec::Task& task, AM_ViewMan& viewMan) {
    try {
        if (!viewMan.isBeingDeleted())
            return task.function(viewMan);
    } catch (const std::exception& error) {
        AM_STD::trace("ERROR: a deferred task failed: %s", error.what());
    }
    // Reached after a failure or a skipped call too, so such a task counts as done and isn't
    // repeated.
    return AM_Exec::Repeat::finished;
}

}  // namespace

void AM_ViewTasks::tick() {
    if (tasks_.isEmpty() || isRunning_)
        return;
    viewMan_.prompts().getModal().run([this] {
        const ScopedFlag running(isRunning_, true);
        tasks_.run([&](const AM_Exec::Task& task) { return runContained(task, viewMan_); });
    });
}

void AM_ViewTasks::defer(std::function<void()> function) {
    postTask({[function = std::move(function)](AM_ViewMan&) {
        function();
        return AM_Exec::Repeat::finished;
    }});
}

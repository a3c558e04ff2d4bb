// Runs handlers on fibers and keeps those that wait.
#include "AM_View/dialogs/AM_Modal.h"

#include "AM_STD/AM_Trace.h"
#include "AM_View/dialogs/AM_Prompter.h"
#include "Platform/AM_Fiber.h"

#include <algorithm>
#include <ranges>
#include <utility>

// Gives each handler a fiber and a Task, so that it can stop in the middle of waitUntil() while
// the thread that started it carries on. run() enters a new task; waitUntil() leaves its condition
// in the running one and suspends, which brings enter() back to its caller. Later resume() enters
// the tasks whose conditions have come true, and cancelAll() enters the waiting ones without
// asking their conditions. A task with a null condition isn't waiting, so findDueTask() passes it
// over.
struct AM_Modal::Task {
    AM_Fiber fiber;
    const std::function<bool()>* condition = nullptr;  // while it waits
};

namespace {

void runContained(const std::function<void()>& handler) {
    try {
        handler();
    } catch (const std::exception& error) {
        AM_STD::trace("ERROR: a handler of the editor failed: %s", error.what());
    } catch (...) {
        AM_STD::trace("ERROR: a handler of the editor failed.");
    }
}

}  // namespace

AM_Modal::AM_Modal() = default;

AM_Modal::~AM_Modal() {
    cancelAll();
}

bool AM_Modal::run(std::function<void()> handler) {
    tasks_.push_back(spare_ ? std::move(spare_) : std::make_unique<Task>());
    Task& task = *tasks_.back();
    task.fiber.assign([handler = std::move(handler)] { runContained(handler); });
    return enter(task);
}

bool AM_Modal::ask(std::function<bool()> handler, bool whileWaiting) {
    // Shared with the handler, which may end long after ask() has returned whileWaiting; its late
    // answer is then read by nobody. A handler that throws leaves this false.
    const auto answer = std::make_shared<bool>(false);
    const bool ended = run([answer, handler = std::move(handler)] { *answer = handler(); });
    return ended ? *answer : whileWaiting;
}

bool AM_Modal::enter(Task& task) {
    const AM_Prompter::Scope scope(getPrompter());
    Task* const outer = std::exchange(running_, &task);
    task.condition = nullptr;
    task.fiber.resume();
    running_ = outer;
    if (!task.fiber.isIdle())
        return false;
    // Looked up afresh, as handlers started or ended meanwhile may have shifted the vector.
    const auto place = std::ranges::find(tasks_, &task, &std::unique_ptr<Task>::get);
    spare_ = std::move(*place);
    tasks_.erase(place);
    return true;
}

bool AM_Modal::canWait() const {
    return running_ && !cancelling_;
}

bool AM_Modal::waitUntil(const std::function<bool()>& condition) {
    if (!canWait())
        return false;
    running_->condition = &condition;
    running_->fiber.suspend();
    return !cancelling_;
}

AM_Modal::Task* AM_Modal::findDueTask() const {
    for (const auto& task : tasks_ | std::views::reverse) {
        if (task->condition && (cancelling_ || (*task->condition)()))
            return task.get();
    }
    return nullptr;
}

void AM_Modal::enterDueTasks() {
    while (Task* task = findDueTask())
        enter(*task);
}

void AM_Modal::resume() {
    if (prompter_)
        prompter_->tick();
    enterDueTasks();
}

void AM_Modal::cancelAll() {
    const bool outer = std::exchange(cancelling_, true);
    // canWait() is false by now, so no handler entered here can suspend again, and the loop runs
    // out.
    enterDueTasks();
    cancelling_ = outer;
}

int AM_Modal::getNumWaiting() const {
    return static_cast<int>(
        std::ranges::count_if(tasks_, [](const auto& task) { return task->condition != nullptr; }));
}

void AM_Modal::setPrompter(AM_Prompter* prompter) {
    cancelAll();
    prompter_ = prompter;
}

AM_Prompter* AM_Modal::getPrompter() const {
    return prompter_ ? prompter_ : AM_Prompter::current();
}

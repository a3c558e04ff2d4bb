// A soundset task on a thread of its own, which runs to its end whatever becomes of its editor.
#pragma once

#include "soundsets/archives/ThreadContext.h"

#include <thread>

namespace AM_FileArchive {

// GUI thread.
class Task {
public:
    // However the body ends, the progress is then done. Throws when the system has no thread.
    Task(std::shared_ptr<ThreadContext> context, std::function<void()> body);
    ~Task();  // has the body end early, and waits for that

    // Serves the worker's questions. True, once, when the task has ended and is completed.
    bool poll(AM_ViewMan& viewMan);

    // Lets the task run on without an editor. When the library is unloaded at last, it is ended.
    static void abandon(std::unique_ptr<Task> task);

private:
    bool hasEnded() const { return context_->progress->isDone(); }

    const std::shared_ptr<ThreadContext> context_;
    std::thread thread_;
};

}  // namespace AM_FileArchive

// Starts, completes and keeps the threads of soundset tasks.
#include "soundsets/archives/ArchiveTask.h"

#include "AM_STD/AM_Trace.h"

namespace AM_FileArchive {

Task::Task(std::shared_ptr<ThreadContext> context, std::function<void()> body)
    : context_(std::move(context)), thread_([this, body = std::move(body)] {
          // No exception may leave: it would end the host.
          try {
              body();
          } catch (const std::exception& error) {
              AM_STD::traceText(error.what());
          } catch (...) {
              AM_STD::traceText("ERROR: a soundset task failed.");
          }
          context_->progress->markDone();
      }) {}

Task::~Task() {
    context_->progress->cancel();
    if (thread_.joinable())
        thread_.join();
}

bool Task::poll(AM_ViewMan& viewMan) {
    context_->serveJob(viewMan);
    if (!hasEnded() || !thread_.joinable())
        return false;
    thread_.join();
    context_->finish(viewMan);
    return true;
}

void Task::abandon(std::unique_ptr<Task> task) {
    // Made later than all that a task uses, so destroyed, and joined, earlier.
    static std::mutex mutex;
    static std::vector<std::unique_ptr<Task>> abandoned;

    task->context_->abandon();
    const std::lock_guard lock(mutex);
    abandoned.push_back(std::move(task));
    std::erase_if(abandoned, std::mem_fn(&Task::hasEnded));
}

}  // namespace AM_FileArchive

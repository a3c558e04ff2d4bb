// What a soundset task shares with the editor that has started it: progress, questions, results.
#pragma once

#include "AM_Files/AM_FileArchive.h"
#include "AM_View/core/SingleReporterProgress.h"

#include <condition_variable>

class AM_ViewMan;

namespace AM_FileArchive {

using Paths = std::vector<path>;

// The results that derived classes add belong to the worker until it has been joined.
class ThreadContext {
public:
    using GuiJob = std::function<void(AM_ViewMan&)>;

    virtual ~ThreadContext() = default;

    const std::shared_ptr<AM_DisplayInfo::Progress> progress =
        std::make_shared<AM_DisplayInfo::SingleReporterProgress>();

    // ---- The worker ----

    // Shows which of the task's items is in work, counted from 0.
    void beginItem(std::size_t index, std::size_t total);
    // Shows that so many steps of that item are done.
    void showSteps(std::size_t done, std::size_t total);
    // Returns when the job has run on the GUI thread; without it, when the editor has gone.
    void askGui(GuiJob job);
    bool isAbandoned() const { return isAbandoned_; }
    // By the user, or because the library is unloaded. What was begun is left whole or undone.
    bool isCancelled() const { return progress->isCancelled(); }

    // ---- The GUI thread ----

    // Runs the job that the worker waits for, if there is one. It may wait for the user.
    void serveJob(AM_ViewMan& viewMan);
    // After the worker has been joined. Never waits.
    virtual void finish(AM_ViewMan&) {}
    // In place of finish, when the editor goes; the worker may still run.
    virtual void abandon();

private:
    std::mutex mutex_;
    std::condition_variable answered_;
    GuiJob job_;  // set while the worker waits
    std::atomic<bool> isAbandoned_ = false;
};

enum class OverwriteMode { ask, replace, skip };

// Of the tasks that put a folder or an archive where one may be already.
class PackThreadContext : public ThreadContext {
public:
    OverwriteMode overwriteMode = OverwriteMode::ask;
    bool isQuiet = false;  // no trace lines about what went well

    // The worker. Asks once: the first answer holds for the whole task. Both texts are keys of the
    // locale, and the destination stands for "{filename}" in the question.
    bool mayReplace(const path& destination, std::string title, std::string question);
    void note(const std::string& line) const;
};

// True when the path is a folder, or could be made one.
bool ensureDestinationDir(const path& folder);

}  // namespace AM_FileArchive

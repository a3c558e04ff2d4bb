// A worker's questions to the editor, and what all soundset tasks do with paths.
#include "soundsets/archives/ThreadContext.h"

#include "AM_STD/AM_TraceFormat.h"
#include "presets/lists/PresetPrompts.h"

namespace AM_FileArchive {

void ThreadContext::beginItem(std::size_t index, std::size_t total) {
    progress->setTotal(static_cast<std::uint32_t>(total));
    progress->setIndex(static_cast<std::uint32_t>(index + 1));
    progress->setProgress(0.0f);
}

void ThreadContext::showSteps(std::size_t done, std::size_t total) {
    progress->setProgress(100.0f * static_cast<float>(done) / static_cast<float>(total));
}

void ThreadContext::askGui(GuiJob job) {
    std::unique_lock lock(mutex_);
    job_ = std::move(job);
    answered_.wait(lock, [this] { return !job_ || isAbandoned_; });
}

void ThreadContext::serveJob(AM_ViewMan& viewMan) {
    std::unique_lock lock(mutex_);
    const GuiJob job = job_;
    if (!job)
        return;
    // The host runs while the job waits for the user, so no lock is held meanwhile.
    lock.unlock();
    try {
        job(viewMan);
    } catch (const std::exception& error) {
        AM_STD::traceFormat("ERROR: a soundset's question failed - {}", error.what());
    }
    lock.lock();
    job_ = nullptr;
    answered_.notify_one();
}

void ThreadContext::abandon() {
    const std::lock_guard lock(mutex_);
    isAbandoned_ = true;
    answered_.notify_one();
}

bool PackThreadContext::mayReplace(const path& destination, std::string title,
                                   std::string question) {
    if (overwriteMode == OverwriteMode::ask) {
        overwriteMode = OverwriteMode::skip;  // unless an answer comes
        askGui([this, destination, title, question](AM_ViewMan& viewMan) {
            const PresetPrompts prompts(viewMan);
            const std::string text = prompts.text(question, {{"filename", destination.native()}});
            if (prompts.ask(prompts.text(title), text, {"Replace", "Skip"}) == "Replace")
                overwriteMode = OverwriteMode::replace;
        });
    }
    if (overwriteMode != OverwriteMode::replace) {
        AM_STD::traceFormat("ERROR: pack failed, destination archive '{}' already exists.",
                            destination);
        return false;
    }
    note(AM_STD::formatLogText("pack: '{}' already exists, will remove.", destination));
    return true;
}

void PackThreadContext::note(const std::string& line) const {
    if (!isQuiet)
        AM_STD::traceText(line);
}

bool ensureDestinationDir(const path& folder) {
    std::error_code error;
    std::filesystem::create_directories(folder, error);
    if (error)
        AM_STD::traceFormat("Error: exception for desintation dir {} - {}", folder, error);
    return !error;
}

}  // namespace AM_FileArchive

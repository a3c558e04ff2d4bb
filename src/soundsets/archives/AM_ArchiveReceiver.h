// Takes soundsets that are dropped anywhere on the editor, and owns the task that they start.
#pragma once

#include "AM_View/core/AM_TimerClient.h"
#include "AM_View/core/iArchiveReceiver.h"

class AM_ViewMan;
namespace AM_FileArchive {
class Task;
class ThreadContext;
}  // namespace AM_FileArchive

// A drop installs; with Shift it unpacks archives, and verifies and packs folders. GUI thread. The
// GUI manager owns the receiver, which has itself deleted when its task is completed. Deleted
// earlier, it lets the task run on.
class AM_ArchiveReceiver : public iArchiveReceiver, public AM_TimerClient {
public:
    using Paths = std::vector<std::filesystem::path>;

    explicit AM_ArchiveReceiver(AM_ViewMan& viewMan);
    ~AM_ArchiveReceiver() override;

    // True for a drag with a soundset archive, or with soundset folders alone.
    static bool canReceive(AM_DragDrop::Session& session);

    void dragOver(AM_DragDrop::Session& session) override;
    AM_DragDrop::DropDescription getDropDescription(AM_DragDrop::Session& session) override;
    bool performDrop(AM_DragDrop::Session& session) override;
    bool isJobRunning() const override { return task_ != nullptr; }
    bool timerCallback() override;

    // False when one isn't made for this plug-in. Only what has passed here is ever worked on, and
    // what would take long to open passes.
    bool check(const Paths& archives, const Paths& folders);
    // Why it doesn't fit, where that is known.
    const std::string& getMisfit() const { return misfit_; }
    bool startInstall();

private:
    bool checkSoundset(const std::filesystem::path& source);
    bool startPacking();
    bool startUnpacking();
    bool start(std::shared_ptr<AM_FileArchive::ThreadContext> context, std::function<void()> body);

    AM_ViewMan& viewMan_;
    std::string label_;  // of the soundset that was checked last
    std::string misfit_;
    bool isAccepted_ = false;
    Paths archives_;
    Paths folders_;
    std::unique_ptr<AM_FileArchive::Task> task_;
};

// The command "Install Soundset...": lets the user pick an archive. For a handler that can wait.
void selectAndInstallSoundset(AM_ViewMan& viewMan);

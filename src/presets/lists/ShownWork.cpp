/*
 * Keeps one list of running works for the whole process and sends an editor's root control the
 * progress of that editor's newest entry. The constructor adds an entry and the destructor removes
 * it; both then send again, so an older work reappears, or a null progress when none is left.
 */
#include "presets/lists/ShownWork.h"

#include "AM_View/core/AM_ControlMessages.h"
#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewTree.h"

#include <algorithm>
#include <ranges>
#include <vector>

namespace {

struct ShownEntry {
    const AM_ViewMan* editor;
    std::shared_ptr<AM_DisplayInfo::Progress> progress;
};
std::vector<ShownEntry> shownWorks;  // of all editors, the oldest first

void showNewestWork(AM_ViewMan& viewMan) {
    const auto newestFirst = shownWorks | std::views::reverse;
    const auto found = std::ranges::find(newestFirst, &viewMan, &ShownEntry::editor);
    viewMan.tree().getRootControl()->sendMessage(
        0, AM_Message_InfoProgress{found == newestFirst.end() ? nullptr : found->progress});
}

}  // namespace

ShownWork::ShownWork(AM_ViewMan& viewMan, std::string text, float percent)
    : viewMan_(viewMan), progress_(std::make_shared<AM_DisplayInfo::SingleReporterProgress>()) {
    // Text and percentage are set before the entry is listed, so the first message already carries
    // both.
    progress_->report(std::move(text));
    progress_->setProgress(percent);
    shownWorks.push_back({&viewMan, progress_});
    showNewestWork(viewMan_);
}

ShownWork::~ShownWork() {
    // Found by its progress rather than by position, because works needn't end in the order they
    // began.
    std::erase_if(shownWorks, [&](const ShownEntry& each) { return each.progress == progress_; });
    showNewestWork(viewMan_);
}

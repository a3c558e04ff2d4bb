// What the info display says of a handler that takes its time.
#pragma once

#include "AM_View/core/SingleReporterProgress.h"

#include <memory>
#include <string>

class AM_ViewMan;

// Of several in one editor the newest is shown, and after it the one before. Used within an
// AM_EditorScope.
class ShownWork {
public:
    // As AM_DisplayInfo::Progress counts it.
    ShownWork(AM_ViewMan& viewMan, std::string text, float percent = 0.0f);
    ~ShownWork();
    ShownWork(const ShownWork&) = delete;
    ShownWork& operator=(const ShownWork&) = delete;

    void setProgress(float percent) { progress_->setProgress(percent); }

private:
    AM_ViewMan& viewMan_;
    const std::shared_ptr<AM_DisplayInfo::Progress> progress_;
};

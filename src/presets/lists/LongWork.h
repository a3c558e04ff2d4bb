// A handler's long work: in turns or on a thread, so that host and editor go on.
#pragma once

#include "AM_View/core/AM_ViewMan.h"
#include "AM_View/core/AM_ViewPrompts.h"
#include "AM_View/core/SingleReporterProgress.h"
#include "AM_View/dialogs/AM_Modal.h"
#include "presets/lists/ModulePresetList.h"

#include <chrono>
#include <functional>
#include <future>

// The info display shows how far it is. With few steps it is done at once.
class LongWork {
public:
    static constexpr std::size_t fewestSteps = 50;

    // The name is a key of the locale.
    LongWork(ModulePresetList& list, std::string_view name, std::size_t numSteps)
        : list_(list), name_(name), numSteps_(numSteps) {}
    ~LongWork();
    LongWork(const LongWork&) = delete;
    LongWork& operator=(const LongWork&) = delete;

    // Between two steps; waits if a pause is due. False once the host has stood still for long, as
    // it does while the editor closes: what can be left undone is to be left.
    bool goOn(std::size_t done);

    // Takes all steps, those of a turn in one transaction of the list's database, which undoes them
    // if one fails. That ends the work. Gives how many steps last.
    std::size_t changeDatabase(const std::function<bool(std::size_t)>& step);

    // Gives what the function gives, which a thread calls while the handler waits.
    template <typename Function>
    auto doAside(Function function) {
        if (numSteps_ < fewestSteps)
            return function();
        std::future result = std::async(std::move(function));
        modal().waitUntil([&] {
            return result.wait_for(std::chrono::seconds(0)) != std::future_status::timeout;
        });
        return result.get();
    }

private:
    using Clock = std::chrono::steady_clock;

    AM_Modal& modal() const { return list_.getViewMan().prompts().getModal(); }
    bool isPauseDue() const;
    void show(std::size_t done);

    ModulePresetList& list_;
    const std::string_view name_;
    const std::size_t numSteps_;
    Clock::time_point turn_ = Clock::now();
    std::shared_ptr<AM_DisplayInfo::Progress> progress_;  // once it is shown
};

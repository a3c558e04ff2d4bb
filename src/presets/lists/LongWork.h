// A handler's long work: in turns or on a thread, so that host and editor go on.
#pragma once

#include "AM_View/core/AM_ViewMan.h"
#include "AM_View/core/AM_ViewPrompts.h"
#include "AM_View/core/SingleReporterProgress.h"
#include "AM_View/dialogs/AM_Modal.h"

#include <chrono>
#include <functional>
#include <future>
#include <string>

// The info display shows how far it is. With few steps it is done at once.
class LongWork {
public:
    static constexpr std::size_t fewestSteps = 50;

    LongWork(AM_ViewMan& viewMan, std::string name, std::size_t numSteps)
        : viewMan_(viewMan), name_(std::move(name)), numSteps_(numSteps) {}
    ~LongWork();
    LongWork(const LongWork&) = delete;
    LongWork& operator=(const LongWork&) = delete;

    // Between two steps; waits if a pause is due.
    void goOn(std::size_t done);

    // Takes all steps, those of a turn in one transaction, which undoes them if one fails. That
    // ends the work. Gives how many steps last.
    using Turn = std::function<bool()>;
    std::size_t take(const std::function<bool(std::size_t)>& step,
                     const std::function<bool(const Turn&)>& transaction);

private:
    using Clock = std::chrono::steady_clock;

    bool isPauseDue() const;
    void show(std::size_t done);

    AM_ViewMan& viewMan_;
    const std::string name_;
    const std::size_t numSteps_;
    Clock::time_point turn_ = Clock::now();
    std::shared_ptr<AM_DisplayInfo::Progress> progress_;  // once it is shown
};

// Gives what the work gives, which a thread does if it has many steps. The handler then waits.
template <typename Work>
auto workAside(AM_ViewMan& viewMan, std::size_t numSteps, Work work) {
    if (numSteps < LongWork::fewestSteps)
        return work();
    std::future result = std::async(std::move(work));
    const auto isDone = [&] {
        return result.wait_for(std::chrono::seconds(0)) != std::future_status::timeout;
    };
    viewMan.prompts().getModal().waitUntil(isDone);
    return result.get();
}

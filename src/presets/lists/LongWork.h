// A handler's long work: in turns or on a thread, so that host and editor go on.
#pragma once

#include "AM_View/dialogs/AM_Modal.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "presets/lists/BackgroundJobs.h"
#include "presets/lists/ModulePresetList.h"
#include "presets/lists/ShownWork.h"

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
    LongWork(const LongWork&) = delete;
    LongWork& operator=(const LongWork&) = delete;

    // Between two steps; waits if a pause is due. False once the host has stood still for long, or
    // for a moment while the editor closes: what can be left undone is to be left. What is told of
    // it then waits for the next editor.
    bool goOn(std::size_t done);

    // Takes the steps, those of a turn in one transaction of the list's database, which undoes them
    // if one fails. That ends the work, as does a closing editor. Gives how many steps last.
    std::size_t changeDatabase(const std::function<bool(std::size_t)>& step);

    // Gives what the function gives, which a thread calls while the handler waits. One that takes a
    // std::stop_token owns what it uses and changes nothing after a stop: when the editor closes
    // and it takes longer, it is left behind, and the answer is an empty one.
    template <typename Function>
    auto doAside(Function function) {
        if constexpr (std::is_invocable_v<Function, std::stop_token>) {
            using Result = std::invoke_result_t<Function, std::stop_token>;
            return doOrLeave(std::packaged_task<Result(std::stop_token)>(std::move(function)));
        } else {
            if (numSteps_ < fewestSteps)
                return function();
            std::future result = std::async(std::move(function));
            waitFor(result);
            return result.get();
        }
    }

private:
    using Clock = std::chrono::steady_clock;
    static constexpr std::chrono::milliseconds moment{40};

    template <typename Result>
    Result doOrLeave(std::packaged_task<Result(std::stop_token)> task) {
        std::future result = task.get_future();
        if (numSteps_ < fewestSteps) {
            task({});
            return result.get();
        }
        BackgroundJobs thread;
        if (thread.run("preset files", std::move(task))) {
            waitFor(result);
            if (!modal().isCancelling() || result.wait_for(moment) == std::future_status::ready)
                return result.get();
            thread.leave();
        }
        tellUndone();
        return Result();
    }
    template <typename Result>
    void waitFor(const std::future<Result>& result) {
        modal().waitUntil([&] {
            return result.wait_for(std::chrono::seconds(0)) != std::future_status::timeout;
        });
    }
    AM_Modal& modal() const { return list_.getViewMan().prompts().getModal(); }
    bool hasTime() const;
    void tellUndone() const;
    bool isPauseDue() const;
    void show(std::size_t done);

    ModulePresetList& list_;
    const std::string_view name_;
    const std::size_t numSteps_;
    Clock::time_point turn_ = Clock::now();
    std::optional<ShownWork> shown_;
};

// Lets a handler wait for the user's answer while the host goes on.
#pragma once

#include <functional>
#include <memory>
#include <vector>

class AM_Prompter;

// Menus, boxes and dialogs are calls that return an answer, yet the host's thread must never stand
// still in one. So whatever may ask (an input handler, a deferred task) is started by run(), on a
// stack of its own. When it has to wait, run() returns early; a later resume() carries it on.
//
// One per editor. Call run(), resume() and cancelAll() with the editor's locks held, and take none
// inside a handler around a call that asks: it would stay locked while the host runs. Ticks go on
// during a wait, so whatever a waiting handler may still touch must not be deleted while
// isWaiting(), or only after cancelAll().
class AM_Modal {
public:
    AM_Modal();
    ~AM_Modal();  // cancels all
    AM_Modal(const AM_Modal&) = delete;
    AM_Modal& operator=(const AM_Modal&) = delete;

    // True when the handler has ended, false when it waits. As it may outlive this call, it
    // captures the caller's locals by value. May be called from inside a handler. An exception that
    // leaves the handler is traced.
    bool run(std::function<void()> handler);
    // For handlers with an answer; one that waits counts as having answered whileWaiting.
    bool ask(std::function<bool()> handler, bool whileWaiting);

    // Suspends the calling handler until a resume() finds the condition true. False when the wait
    // was cancelled, and at once when the caller is no handler of this editor.
    bool waitUntil(const std::function<bool()>& condition);
    bool canWait() const;
    // While cancelAll ends the waits, as it does when the editor closes.
    bool isCancelling() const { return cancelling_; }

    // Once a tick, outside any handler: lets open menus and dialogs move, and carries on the
    // handlers whose answers have come.
    void resume();

    // Ends every wait as cancelled, the newest first, and lets the handlers run to their end;
    // whatever they ask meanwhile is cancelled too.
    void cancelAll();

    int getNumWaiting() const;
    bool isWaiting() const { return getNumWaiting() > 0; }

    // Who asks the user. Not owned; waits are cancelled before it changes. Without one of its own
    // the editor has the thread's (AM_Prompter::current), which may be null.
    void setPrompter(AM_Prompter* prompter);
    AM_Prompter* getPrompter() const;

private:
    struct Task;

    bool enter(Task& task);
    Task* findDueTask() const;
    void enterDueTasks();

    std::vector<std::unique_ptr<Task>> tasks_;  // running or waiting, the oldest first
    std::unique_ptr<Task> spare_;               // keeps its stack for the next handler
    Task* running_ = nullptr;
    AM_Prompter* prompter_ = nullptr;
    bool cancelling_ = false;
};

// The locks that everything which enters an editor holds.
#pragma once

#include <functional>
#include <memory>

class AM_AudioMan;

// Held around every event, tick, opening and closing of an editor. Not every host has one main
// thread, and editors share their preferences, so it takes one lock of the process and then the
// instance's `MainThreadScope`; never take it while holding that one alone. Scopes nest. None is
// held while a menu or dialog waits for the user.
class AM_EditorScope {
public:
    // The engine outlives the scope; null where the editor runs apart from it.
    explicit AM_EditorScope(AM_AudioMan* engine);
    ~AM_EditorScope();
    AM_EditorScope(const AM_EditorScope&) = delete;
    AM_EditorScope& operator=(const AM_EditorScope&) = delete;

    // For calls into the host, which may wait for another thread that wants an editor: they run in
    // their order once this thread's outermost scope has let go, or at once without one. By then
    // the editor may be closed, so they use nothing of it.
    static void afterwards(std::function<void()> call);

private:
    struct Locks;
    std::unique_ptr<Locks> locks_;  // none within a scope that has them already
};

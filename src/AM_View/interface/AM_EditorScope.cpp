/*
 * Holds the process lock and an engine's lock for as long as a scope lives, and delays calls until
 * both are gone. Scopes of a thread form a chain, so they must end on that thread in reverse
 * order.
 */
#include "AM_View/interface/AM_EditorScope.h"

#include "AudioModulesFrame/basics/HostGuard.h"
#include "AudioModulesFrame/engine/AM_AudioManager.h"

#include <mutex>
#include <optional>
#include <vector>

struct AM_EditorScope::Locks {
    explicit Locks(AM_AudioMan* lockedEngine) : engine(lockedEngine) {
        static std::mutex ofProcess;
        // The mutex isn't recursive; a nested scope that locked it again would hang.
        if (!outer)
            processLock = std::unique_lock(ofProcess);
        if (engine)
            engineLock.emplace(*engine);
        innermost = this;
    }

    // The engine tells its host what has waited as its lock goes, so that goes second.
    ~Locks() {
        // First, so that the calls below may open scopes of their own.
        innermost = outer;
        processLock = {};
        engineLock.reset();
        for (const std::function<void()>& call : calls)
            AM_guardHostCall(call);
    }

    // Without an engine any lock of this thread will do.
    static bool areHeld(const AM_AudioMan* engine) {
        const Locks* locks = innermost;
        while (locks && engine && locks->engine != engine)
            locks = locks->outer;
        return locks != nullptr;
    }

    static inline thread_local Locks* innermost = nullptr;

    Locks* const outer = innermost;
    AM_AudioMan* const engine;
    std::unique_lock<std::mutex> processLock;
    std::optional<AM_AudioMan::MainThreadScope> engineLock;
    std::vector<std::function<void()>> calls;  // of the outermost
};

AM_EditorScope::AM_EditorScope(AM_AudioMan* engine) {
    if (!Locks::areHeld(engine))
        locks_ = std::make_unique<Locks>(engine);
}

AM_EditorScope::~AM_EditorScope() = default;

// Waits for the outermost scope, or runs at once when there is none.
void AM_EditorScope::afterwards(std::function<void()> call) {
    Locks* outermost = Locks::innermost;
    while (outermost && outermost->outer)
        outermost = outermost->outer;
    if (outermost)
        outermost->calls.push_back(std::move(call));
    else
        AM_guardHostCall(call);
}

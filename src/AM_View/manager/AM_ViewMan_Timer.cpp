// The tick: everything that must not happen inside an event, in a fixed order.
#include "AM_STD/AM_Trace.h"
#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/core/iPresetList.h"
#include "AM_View/dialogs/AM_Modal.h"
#include "AM_View/graphics/AM_Graphic.h"
#include "AM_View/manager/AM_ViewMan_State.h"
#include "AM_View/manager/ScopedFlag.h"

#include <utility>

namespace {

// A task that fails takes no other one with it.
AM_Exec::Repeat runContained(const AM_Exec::Task& task, AM_ViewMan& viewMan) {
    // Catches what derives from std::exception. A task that failed counts as finished, so it is
    // not repeated, and neither is one met while the manager is being deleted.
    try {
        if (!viewMan.isBeingDeleted())
            return task.function(viewMan);
    } catch (const std::exception& error) {
        AM_STD::trace("ERROR(AM_ViewMan::timer): a deferred task failed: %s", error.what());
    }
    return AM_Exec::Repeat::finished;
}

}  // namespace

void AM_ViewMan::timer() {
    Clock& clock = clock_.get();
    // isTicking turns away a tick that arrives inside another, for instance from a handler that
    // lets events through.
    if (isBeingDeleted() || clock.isTicking || !viewInterface_.isReady())
        return;
    // Comes before all the work, so prompts, tasks and timer clients rest as well, not just the
    // drawing.
    if (skins_->absolutelyNoDrawing) {
        AM_STD::trace("absolutelyNoDrawing");
        return;
    }
    const ScopedFlag ticking(clock.isTicking, true);
    tickPrompts();

    clock.followRequests(*this);
    viewInterface_.receiveComs();
    clock.runTasks(*this);
    viewInterface_.followEngine();
    clock.animations.update(getTime());
    clock.switchTheme(*this);
    // Both flags are cleared before the call, so a request made during the update is kept for the
    // next tick.
    if (std::exchange(clock.wantsModulatorUpdate, false))
        viewInterface_.updateModulatorsInUse(std::exchange(clock.wantsFullModulatorUpdate, false));
    // A capture set to 3 ticks ends in the third one, unless the count is renewed in between.
    if (pointer_->wheelCapture && --pointer_->wheelCaptureTicks <= 0)
        pointer_->endWheelCapture();

    clock.callTimerClients(*this);
    // Clients and tasks may have registered controls, which mark the chain stale; it has to be
    // rebuilt before it runs.
    if (clock.isChainStale)
        updateTimerChain();
    clock.chain.run();
    clock.layoutClients.forEach([](AM_LayoutClient& client) { client.layoutPass(); });
    // Drawn after tasks, clients and layout, so the picture shows what this tick has changed.
    draw();

    // By now the host has shown the window, and can follow its size.
    if (clock.startUpTicks > 0 && --clock.startUpTicks == 0)
        setScale(scale_);
    // After drawing, so that loading does not hold up this tick's picture.
    clock.loadImages(*this);
    viewInterface_.flushGestures();
}

void AM_ViewMan::Clock::followRequests(AM_ViewMan& viewMan) {
    AM_View_Interface& interface = viewMan.getViewInterface();
    if (std::exchange(wantsRefresh, false))
        interface.updateAllControls();
    // One step is taken per tick, and none while a handler waits for the user; the remaining steps
    // are kept.
    if (presetSteps == 0 || viewMan.getModal().isWaiting())
        return;
    const bool forwards = presetSteps > 0;
    // Moves towards zero from either side: 3 becomes 2, and -2 becomes -1. The step is used up
    // even if there is no preset list.
    presetSteps += forwards ? -1 : 1;
    if (iPresetList* list = interface.findModule(mainPresetListName)) {
        viewMan.getModal().run(
            [=] { forwards ? list->selectNextPreset() : list->selectPreviousPreset(); });
    }
}

// While a task waits for the user the others wait behind it, and ticks go on without them.
void AM_ViewMan::Clock::runTasks(AM_ViewMan& viewMan) {
    // isRunningTasks stays set while a task waits for the user, so later ticks leave the queue
    // alone.
    if (tasks.isEmpty() || isRunningTasks)
        return;
    viewMan.getModal().run([this, &viewMan] {
        const ScopedFlag running(isRunningTasks, true);
        tasks.run([&](const AM_Exec::Task& task) { return runContained(task, viewMan); });
    });
}

// Not while a control is in the middle of a press, or waits for an answer.
void AM_ViewMan::Clock::switchTheme(AM_ViewMan& viewMan) {
    if (pendingTheme && !viewMan.getModal().isWaiting() && !viewMan.isTracking())
        viewMan.loadTheme(*std::exchange(pendingTheme, std::nullopt));
}

void AM_ViewMan::Clock::callTimerClients(AM_ViewMan& viewMan) {
    timerClients.forEach([&](AM_TimerClient& client) {
        // A client whose earlier call still waits for an answer is not called again until that
        // call has ended.
        if (std::ranges::find(waitingClients, &client) != waitingClients.end())
            return;
        waitingClients.push_back(&client);
        const bool hasEnded = viewMan.getModal().run([this, called = &client] {
            // A client ends its own registration by returning false.
            if (!called->timerCallback())
                timerClients.remove(*called);
            // Needed when the call had to wait: run() has then long returned, and only the handler
            // can strike the client off.
            std::erase(waitingClients, called);
        });
        // Also after an exception.
        if (hasEnded)
            std::erase(waitingClients, &client);
    });
}

void AM_ViewMan::Clock::loadImages(AM_ViewMan& viewMan) {
    // A request that comes while the loader runs stays set and starts a new round once it is done.
    if (mayLoadImages && wantsImages && !imageLoader.isRunning()) {
        wantsImages = false;
        imageLoader.start(now());
    }
    imageLoader.tick(viewMan, now());
}

// Rebuilds at once from the first root, whereas invalidateTimerChain() only leaves a mark for the
// next tick.
void AM_ViewMan::updateTimerChain() {
    clock_->isChainStale = false;
    clock_->chain.rebuild(rootControl_);
}

void AM_ViewMan::invalidateTimerChain() {
    clock_->isChainStale = true;
}

// Several requests before a tick merge into one updateAllControls().
void AM_ViewMan::requestRefreshAll() {
    clock_->wantsRefresh = true;
}

bool AM_ViewMan::isRefreshAllRequested() const {
    return clock_->wantsRefresh;
}

void AM_ViewMan::scheduleModulatorActivityUpdate(bool full) {
    clock_->wantsModulatorUpdate = true;
    // A full update is not weakened by a later partial request: true followed by false stays full.
    clock_->wantsFullModulatorUpdate |= full;
}

AM::Animation::Manager& AM_ViewMan::getAnimations() {
    return clock_->animations;
}

int64_t AM_ViewMan::getTime() const {
    return clock_->now();
}

// Animations and image loading follow this clock too. It replaces one that counts nanoseconds, and
// it must not be empty, since calling an empty std::function throws.
void AM_ViewMan::setClock(std::function<int64_t()> clock) {
    clock_->now = std::move(clock);
}

void AM_ViewMan::addTimerClient(AM_TimerClient& client) {
    clock_->timerClients.add(client);
}

void AM_ViewMan::removeTimerClient(AM_TimerClient& client) {
    clock_->timerClients.remove(client);
}

// Layout clients are called in each full tick after the timer chain and before drawing.
void AM_ViewMan::addLayoutClient(AM_LayoutClient& client) {
    clock_->layoutClients.add(client);
}

void AM_ViewMan::removeLayoutClient(AM_LayoutClient& client) {
    clock_->layoutClients.remove(client);
}

void AM_ViewMan::postTask(AM_Exec::Task task) {
    clock_->tasks.post(std::move(task));
}

// Wraps the function as a task that runs once, from a tick rather than inside the current event.
void AM_ViewMan::defer(std::function<void()> function) {
    postTask({[function = std::move(function)](AM_ViewMan&) {
        function();
        return AM_Exec::Repeat::finished;
    }});
}

// Until this is called, loadImages() starts no loading, however often images are wanted.
void AM_ViewMan::allowImageLoading() {
    clock_->mayLoadImages = true;
}

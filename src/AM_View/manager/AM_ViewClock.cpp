#include "AM_View/manager/AM_ViewClock.h"

#include "AM_STD/AM_Trace.h"
#include "AM_View/core/AM_TimerClient.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/dialogs/AM_Modal.h"
#include "AM_View/manager/AM_ViewCommands.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewPainter.h"
#include "AM_View/manager/AM_ViewPointer.h"
#include "AM_View/manager/AM_ViewPreferences.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "AM_View/manager/AM_ViewSkins.h"
#include "AM_View/manager/AM_ViewTasks.h"
#include "AM_View/manager/AM_ViewThemes.h"
#include "AM_View/manager/AM_ViewTree.h"
#include "AM_View/manager/ScopedFlag.h"
#include "Platform/AM_Platform.h"

#include <utility>

AM_ViewClock::AM_ViewClock(AM_ViewMan& viewMan)
    : viewMan_(viewMan), now_(AM_Platform::nowNanoseconds) {}

void AM_ViewClock::timer() {
    AM_View_Interface& interface = viewMan_.getViewInterface();
    if (viewMan_.isBeingDeleted() || isTicking_ || !interface.isReady())
        return;
    if (viewMan_.skins().isReplacingSkin()) {
        AM_STD::trace("absolutelyNoDrawing");
        return;
    }
    const ScopedFlag ticking(isTicking_, true);
    viewMan_.prompts().tickPrompts();

    if (std::exchange(wantsRefresh_, false))
        interface.updateAllControls();
    viewMan_.commands().tick();
    viewMan_.preferences().followStoring();
    interface.receiveComs();
    viewMan_.tasks().tick();
    interface.followEngine();
    animations_.update(getTime());
    followPreferencesIfDue();
    viewMan_.themes().switchIfSelected();
    if (std::exchange(wantsModulatorUpdate_, false))
        interface.updateModulatorsInUse(std::exchange(wantsFullModulatorUpdate_, false));
    viewMan_.pointer().tick();

    callTimerClients();
    if (isChainStale_)
        updateTimerChain();
    chain_.run();
    layoutClients_.forEach([](AM_LayoutClient& client) { client.layoutPass(); });
    viewMan_.painter().draw();

    // By now the host has shown the window, and can follow its size.
    if (startUpTicks_ > 0 && --startUpTicks_ == 0)
        viewMan_.setScale(viewMan_.getScale());
    loadImages();
    interface.flushGestures();
}

void AM_ViewClock::followPreferencesIfDue() {
    constexpr int64_t second = 1'000'000'000;
    if (now_() < nextPreferenceCheck_)
        return;
    nextPreferenceCheck_ = now_() + second;
    viewMan_.preferences().followPreferences();
}

void AM_ViewClock::callTimerClients() {
    timerClients_.forEach([&](AM_TimerClient& client) {
        if (std::ranges::find(waitingClients_, &client) != waitingClients_.end())
            return;
        waitingClients_.push_back(&client);
        const bool hasEnded = viewMan_.prompts().getModal().run([this, called = &client] {
            if (!called->timerCallback())
                timerClients_.remove(*called);
            std::erase(waitingClients_, called);
        });
        // Also after an exception.
        if (hasEnded)
            std::erase(waitingClients_, &client);
    });
}

void AM_ViewClock::loadImages() {
    if (mayLoadImages_ && wantsImages_ && !imageLoader_.isRunning()) {
        wantsImages_ = false;
        imageLoader_.start(now_());
    }
    imageLoader_.tick(viewMan_, now_());
}

void AM_ViewClock::updateTimerChain() {
    isChainStale_ = false;
    chain_.rebuild(viewMan_.tree().getRootControl());
}

void AM_ViewClock::scheduleModulatorActivityUpdate(bool full) {
    wantsModulatorUpdate_ = true;
    wantsFullModulatorUpdate_ |= full;
}

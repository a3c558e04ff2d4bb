// The tick: everything that must not happen inside an event, in a fixed order.
#pragma once

#include "AM_View/core/AM_Animation.h"
#include "AM_View/core/AM_ControlChains.h"
#include "AM_View/core/AM_TimerClient.h"
#include "AM_View/manager/AM_ClientList.h"
#include "AM_View/manager/AM_ImageLoader.h"

class AM_ViewMan;

class AM_ViewClock {
public:
    explicit AM_ViewClock(AM_ViewMan& viewMan);

    // One tick, at the monitor's rate.
    // A control's timer() can't wait for an answer; its questions go to tasks().
    void timer();
    void updateTimerChain();
    // The next tick rebuilds the chain of the controls that want ticks.
    void invalidateTimerChain() { isChainStale_ = true; }
    // The next tick gives every control its parameter's value.
    void requestRefreshAll() { wantsRefresh_ = true; }
    bool isRefreshAllRequested() const { return wantsRefresh_; }
    // The next tick marks the modulators in use: those that changed, or all.
    void scheduleModulatorActivityUpdate(bool full);
    AM::Animation::Manager& getAnimations() { return animations_; }
    // In nanoseconds. Whatever a control times, it times by this clock, which tests set themselves.
    int64_t getTime() const { return now_(); }
    void setClock(std::function<int64_t()> clock) { now_ = std::move(clock); }

    // Clients may come and go at any time, also from inside their call.
    void addTimerClient(AM_TimerClient& client) { timerClients_.add(client); }
    void removeTimerClient(AM_TimerClient& client) { timerClients_.remove(client); }
    void addLayoutClient(AM_LayoutClient& client) { layoutClients_.add(client); }
    void removeLayoutClient(AM_LayoutClient& client) { layoutClients_.remove(client); }

    // Raised once the preset database is ready; from then on pictures are decoded ahead of use.
    void allowImageLoading() { mayLoadImages_ = true; }
    void requestImages() { wantsImages_ = true; }
    void stopImageLoading() { imageLoader_.stop(); }

private:
    void callTimerClients();
    void followPreferencesIfDue();
    void loadImages();

    AM_ViewMan& viewMan_;
    std::function<int64_t()> now_;
    AM_TimerChain chain_;
    AM_ClientList<AM_TimerClient> timerClients_;
    std::vector<AM_TimerClient*> waitingClients_;  // for the user's answer, inside their call
    AM_ClientList<AM_LayoutClient> layoutClients_;
    AM::Animation::Manager animations_;
    AM_ImageLoader imageLoader_;
    int64_t nextPreferenceCheck_ = 0;
    int startUpTicks_ = 5;
    bool isTicking_ = false;
    bool isChainStale_ = false;
    bool wantsRefresh_ = false;
    bool wantsModulatorUpdate_ = true;
    bool wantsFullModulatorUpdate_ = false;
    bool wantsImages_ = false;
    bool mayLoadImages_ = false;
};

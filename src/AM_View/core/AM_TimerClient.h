// Whoever is no control and wants the ticks of an editor.
#pragma once

// Called on the GUI thread, from AM_ViewClock::addTimerClient on.
class AM_TimerClient {
public:
    // False ends the calls.
    virtual bool timerCallback() = 0;
    virtual ~AM_TimerClient() = default;
};

// Called on every tick before anything is painted, from AM_ViewClock::addLayoutClient on.
class AM_LayoutClient {
public:
    virtual void layoutPass() = 0;
    virtual ~AM_LayoutClient() = default;
};

// Whoever is no control and wants the ticks of an editor.
#pragma once

// Called on the GUI thread, from AM_ViewMan::addTimerClient on.
class AM_TimerClient {
public:
    // False ends the calls.
    virtual bool timerCallback() = 0;
    virtual ~AM_TimerClient() = default;
};

// What the host doesn't know yet about the published parameters: new values, and which of them the
// user holds in the editor.
#pragma once

#include "AudioModulesFrame/basics/AM_ChangeMap.h"
#include "AudioModulesFrame/basics/AM_ParamIndex.h"
#include "PluginABI/clap_abi.h"

#include <cstdint>

class AM_AudioMan;

// Writers set bits, and whoever holds the host's list of events turns them into events with the
// values of that moment. So the host always gets the newest value, and nothing is lost while it
// takes no events or its list is full.
class AM_CLAP_ParameterChanges {
public:
    explicit AM_CLAP_ParameterChanges(const AM_AudioMan& engine) : engine_(engine) {}

    // Once, after the engine's `engage`, when the host's name is known.
    void prepare();

    // Any thread: the engine has changed a parameter by itself, which hosts shall not record.
    void changedByEngine(AM_HostIndex index) { mark(byEngine_, index); }

    // Main thread, for the editor: the user takes a control, moves it and lets go of it.
    void beginGesture(AM_HostIndex index);
    void changedByUser(AM_HostIndex index) { mark(byUser_, index); }
    void endGesture(AM_HostIndex index);

    // Any thread: whether the host should take events, with or without a block.
    bool isWaiting() const;

    // The thread that may use the host's lists: whether the host's own automation has to wait.
    bool isHeld(AM_HostIndex index) const;
    void send(const Clap::OutputEvents& events, uint32_t time);

private:
    // What one `send` finds in a word of each map, read in this order: so a gesture's begin is
    // never missed, and its last value never follows its end.
    struct Due {
        uint64_t touched, held, byUser, byEngine;
    };

    bool isPublished(AM_HostIndex index) const;
    void mark(AM_ChangeMap& map, AM_HostIndex index);
    bool sendParameter(const Clap::OutputEvents& events, uint32_t time, uint32_t index,
                       const Due& due);

    const AM_AudioMan& engine_;
    bool sendsGestures_ = true;
    AM_ChangeMap byEngine_;
    AM_ChangeMap byUser_;
    AM_ChangeMap held_;     // by the user
    AM_ChangeMap touched_;  // held since the last `send`, perhaps not any more
    AM_ChangeMap told_;     // held as far as the host knows; written by `send`
};

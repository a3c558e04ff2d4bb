// What the host doesn't know yet about the published parameters: new values, and which of them the
// user holds in the editor.
#pragma once

#include "PluginABI/clap_abi.h"

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <memory>

class AM_AudioMan;

// Writers set bits, and whoever holds the host's list of events turns them into events with the
// values of that moment. So the host always gets the newest value, and nothing is lost while it
// takes no events or its list is full. Parameters are addressed by their published index.
class AM_CLAP_ParameterChanges {
public:
    explicit AM_CLAP_ParameterChanges(const AM_AudioMan& engine) : engine_(engine) {}

    // Once, after the engine's `engage`.
    void prepare();

    // Any thread: the engine has changed a parameter by itself, which hosts shall not record.
    void changedByEngine(int32_t index) { mark(&Word::byEngine, index); }

    // Main thread, for the editor: the user takes a control, moves it and lets go of it.
    void beginGesture(int32_t index);
    void changedByUser(int32_t index) { mark(&Word::byUser, index); }
    void endGesture(int32_t index);
    // The editor closes, whatever the user holds.
    void endAllGestures();

    // Any thread: whether the host should take events, with or without a block.
    bool isWaiting() const;

    // The thread that may use the host's lists: whether the host's own automation has to wait.
    bool isHeld(int32_t index) const;
    void send(const Clap::OutputEvents& events, uint32_t time);

private:
    // One bit for each of 64 parameters.
    struct Word {
        std::atomic<uint64_t> byEngine{0};
        std::atomic<uint64_t> byUser{0};
        std::atomic<uint64_t> held{0};     // by the user
        std::atomic<uint64_t> touched{0};  // held since the last `send`, perhaps not any more
        std::atomic<uint64_t> told{0};     // held as far as the host knows; written by `send`

        bool isWaiting() const;
    };
    // What one `send` finds in a word, read in this order: so a gesture's begin is never missed,
    // and its last value never follows its end.
    struct Due {
        uint64_t touched, held, byUser, byEngine;
    };

    void mark(std::atomic<uint64_t> Word::*bits, int32_t index);
    bool sendParameter(const Clap::OutputEvents& events, uint32_t time, uint32_t index, Word& word,
                       const Due& due) const;

    const AM_AudioMan& engine_;
    std::unique_ptr<Word[]> words_;
    size_t numWords_ = 0;
};

// Has an instance's event loop run: by the host's own loop, or by a thread where the host has none.
#pragma once

#include "AudioModulesFrame/engine/AM_AudioManager.h"

#include <atomic>
#include <base/source/fobject.h>
#include <functional>
#include <pluginterfaces/gui/iplugview.h>

// Main thread, except where the host calls back.
class AM_VST3_RunLoop final : public Steinberg::FObject,
                              public Steinberg::Linux::IEventHandler,
                              public Steinberg::Linux::ITimerHandler {
public:
    explicit AM_VST3_RunLoop(AM_AudioMan& engine) : engine_(engine) {}

    // What is done each time the host has run the loop, on its thread and with no lock held.
    void onServed(std::function<void()> call) { served_ = std::move(call); }

    // Looks for the host's loop in what the host hands over, at one time or another.
    void start(Steinberg::FUnknown* host);
    // Most hosts give their loop only with an editor's frame, and may stop it when that closes.
    // Neither is called with a lock held: they wait for the thread of our own.
    void startForEditor(Steinberg::FUnknown* frame);
    void stopForEditor();
    // Before the engine goes.
    void stop();

    // Whether the host runs it; any thread.
    bool isOfHost() const { return isOfHost_; }

    void PLUGIN_API onFDIsSet(Steinberg::Linux::FileDescriptor descriptor) override;
    void PLUGIN_API onTimer() override;

    DEFINE_INTERFACES
    DEF_INTERFACE(Steinberg::Linux::IEventHandler)
    DEF_INTERFACE(Steinberg::Linux::ITimerHandler)
    END_DEFINE_INTERFACES(FObject)
    REFCOUNT_METHODS(FObject)

private:
    void serve();
    void stopTimer();

    AM_AudioMan& engine_;
    std::function<void()> served_ = [] {};
    Steinberg::IPtr<Steinberg::Linux::IRunLoop> hostLoop_;
    bool isOfEditor_ = false;
    bool hasTimer_ = false;  // until the host has first reported the descriptor, if it ever does
    std::atomic<bool> isOfHost_{false};
};

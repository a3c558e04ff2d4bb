// The host as one plug-in instance sees it: who it is, what it offers, and which thread is which.
#pragma once

#include "AM_STD/AM_SharedRing.h"
#include "PluginABI/clap_abi.h"

#include <atomic>
#include <string_view>
#include <thread>

class AM_CLAP_Host {
public:
    explicit AM_CLAP_Host(const Clap::Host& host) : host_(host) {}

    // Once, on the main thread: hosts answer from the plug-in's `init` on. One that leaves out some
    // functions of an extension is told, and the extension isn't used.
    void findExtensions();

    std::string_view getName() const { return host_.name ? host_.name : ""; }
    std::string_view getVersion() const { return host_.versionText ? host_.versionText : ""; }

    // Hosts that can't say it have shown both threads by their first calls.
    bool isMainThread() const;
    bool isAudioThread() const;
    // At the start of every block.
    void noteAudioThread() { audioThread_.store(std::this_thread::get_id()); }

    // What the host has done wrong, or misses. Any thread; the text is a constant, since it may
    // have to wait for the next call of `deliverReports`.
    void report(const char* complaint);
    void deliverReports();  // main thread

    // Main thread.
    void rescanParameters(uint32_t flags) const;
    void markStateDirty() const;
    void reportLatencyChange() const;  // while the plug-in is being activated
    void reportVoiceCount() const;
    void requestResize(uint32_t width, uint32_t height) const;
    void requestRestart() const { host_.requestRestart(&host_); }

    // Any thread but the audio thread.
    void requestFlush() const;
    void requestCallback() const { host_.requestCallback(&host_); }

    const Clap::Host& record() const { return host_; }
    // Null where the host lacks them.
    const Clap::HostThreadPool* threadPool() const { return threadPool_; }
    const Clap::HostDescriptors* descriptors() const { return descriptors_; }
    const Clap::HostTimer* timer() const { return timer_; }

private:
    template <class Extension>
    void find(const Extension*& extension, const char* id, const char* complaint);
    void write(const char* complaint) const;

    const Clap::Host& host_;
    const Clap::HostThreadCheck* threadCheck_ = nullptr;
    const Clap::HostLog* log_ = nullptr;
    const Clap::HostParameters* parameters_ = nullptr;
    const Clap::HostState* state_ = nullptr;
    const Clap::HostLatency* latency_ = nullptr;
    const Clap::HostVoiceInfo* voiceInfo_ = nullptr;
    const Clap::HostThreadPool* threadPool_ = nullptr;
    const Clap::HostDescriptors* descriptors_ = nullptr;
    const Clap::HostTimer* timer_ = nullptr;
    const Clap::HostGui* gui_ = nullptr;

    std::thread::id mainThread_ = std::this_thread::get_id();
    std::atomic<std::thread::id> audioThread_{};
    AM_SharedRing<const char*, 16> reports_;
};

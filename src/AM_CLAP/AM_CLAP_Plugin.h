// One plug-in instance as a CLAP host holds it.
#pragma once

#include "AM_CLAP/AM_CLAP_Calls.h"
#include "AM_CLAP/AM_CLAP_Dispatcher.h"
#include "AM_CLAP/AM_CLAP_EventQueue.h"
#include "AM_CLAP/AM_CLAP_Host.h"
#include "AM_CLAP/AM_CLAP_ParameterChanges.h"
#include "AM_CLAP/AM_CLAP_Params.h"
#include "AM_CLAP/AM_CLAP_Ports.h"
#include "AM_CLAP/AM_CLAP_RemoteControls.h"
#include "AM_CLAP/AM_CLAP_Transport.h"
#include "AM_CLAP/AM_CLAP_View_Interface.h"
#include "AudioModulesFrame/engine/AM_MainThread.h"
#include "PluginABI/clap_abi.h"
#include "Projects/Vantor/editions/Vantor1_AudioMan.h"

#include <atomic>
#include <chrono>
#include <cstdint>

// Owns the engine and translates the host's calls. They come on the threads that the standard
// names: `reset`, `process` and the thread pool's on audio threads, everything else on the main
// thread.
class AM_CLAP_Plugin {
public:
    AM_CLAP_Plugin(const PluginDefinition& definition, const Clap::PluginDescriptor& descriptor,
                   const Clap::Host& host);
    ~AM_CLAP_Plugin();
    AM_CLAP_Plugin(const AM_CLAP_Plugin&) = delete;
    AM_CLAP_Plugin& operator=(const AM_CLAP_Plugin&) = delete;

    // What the host calls; its `destroy` deletes the instance.
    const Clap::Plugin& record() const { return record_; }

    AM_View_Interface& getViewInterface() { return view_; }

private:
    using Clock = std::chrono::steady_clock;

    // What the host's tables hold: call<&AM_CLAP_Plugin::init>
    template <auto... path>
    static constexpr AM_CLAP_Call<AM_CLAP_Plugin, path...> call{};

    // The plug-in's own functions
    bool init();
    bool activate(double sampleRate, uint32_t minimumFrames, uint32_t maximumFrames);
    void deactivate() { isActive_ = false; }
    bool startProcessing() { return true; }
    void stopProcessing() {}
    void reset();
    int32_t process(const Clap::Process* block);

    // Extensions (AM_CLAP_Plugin_Extensions.cpp)
    static const void* getExtension(const Clap::Plugin*, const char* id);
    void flush(const Clap::InputEvents* input, const Clap::OutputEvents* output);
    bool saveState(const Clap::OutputStream* stream);
    bool loadState(const Clap::InputStream* stream);
    bool loadPreset(uint32_t locationKind, const char* location, const char* loadKey);
    uint32_t getLatency() { return engine_.getProcessDescription().latency; }
    bool hasHardRealtimeRequirement() { return false; }
    bool setRenderMode(int32_t mode);
    void runTask(uint32_t task);

    void introduceHost();
    void connectThreadPool();
    void connectChannels(const Clap::Process& block);

    // What the engine says, and what of it has to wait for the main thread
    void receive(AM_HostNotification code, int32_t value);
    void askHost(uint32_t errands);
    void runErrands();
    void tick();

    const Clap::Plugin record_;
    AM_CLAP_Host host_;
    AM_CLAP_Ports ports_;
    Vantor1_AudioMan engine_;
    AM_CLAP_Params params_{engine_};
    AM_CLAP_RemoteControls remoteControls_{engine_};
    AM_CLAP_ParameterChanges changes_{engine_};
    AM_CLAP_Transport transport_{engine_};
    AM_CLAP_EventQueue events_{engine_, host_, changes_, transport_};
    AM_CLAP_Dispatcher dispatcher_{engine_.mainThread().getEventLoop(), host_};
    AM_CLAP_View_Interface view_{engine_, host_, changes_, dispatcher_};

    Clock::time_point initTime_{};
    std::atomic<bool> isLoadingState_{false};  // of the host, which needn't be told of changes
    bool isActive_ = false;     // changes only while no audio thread is in the plug-in
    uint32_t toldLatency_ = 0;  // samples that the host counts with
    std::atomic<uint32_t> errands_{0};
    std::atomic<int32_t> numVoices_{0};
    int32_t toldNumVoices_ = 0;
};

// The host and the main thread: who the host is, what it is told, and the tick every 50 ms.
#include "AM_STD/AM_Characters.h"
#include "AM_STD/AM_Trace.h"
#include "AudioModulesFrame/basics/AM_Messages.h"
#include "AudioModulesFrame/engine/AM_AudioManager.h"
#include "AudioModulesFrame/engine/AM_ControllerInput.h"
#include "AudioModulesFrame/engine/AM_EnginePreferences.h"
#include "AudioModulesFrame/engine/AM_EngineStates.h"
#include "AudioModulesFrame/engine/AM_MainThread.h"
#include "AudioModulesFrame/modules/AM_Stopwatch.h"
#include "AudioModulesFrame/parameters/AM_ParaMan.h"
#include "AudioModulesFrame/preferences/AM_PreferencesView.h"
#include "Platform/AM_Platform.h"

namespace {

constexpr int32_t ticksPerSecond = 20;
constexpr int64_t hangNanoseconds = 2'000'000'000;

// When a host is told a new latency. Some stumble over it at other times.
enum LatencyReport : uint32_t {
    everyTick = 0x1,
    everySecond = 0x2,
    afterLoad = 0x8,
    afterFirstBlock = 0x10,
};

// A hanging render is reported once per process.
std::atomic<bool> watchesForHangs{true};

}  // namespace

// ---- the host -----------------------------------------------------------------------------------

void AM_AudioMan::setHostName(std::string_view name) {
    AM_STD::trace("Hostname: '%s'", name);
    hostName_ = name;
    if (name.starts_with("Cuba") || name.starts_with("Nuen")) {
        AM_STD::trace("Cubase/Nuendo safe reporting activated");
        latencyReports_ = afterLoad | afterFirstBlock;
    }
    isBitwig_ = name == "Bitwig Studio";
    // Qtractor does it whenever a track is renamed, moved or exported, Ardour right before each
    // Play. The first one's name differs from format to format.
    const auto isHost = [&](std::string_view host) {
        return AM_STD::equalsIgnoringCase(name.substr(0, host.size()), host);
    };
    isProgramRepeated_ = isHost("qtractor") || isHost("Ardour");
}

void AM_AudioMan::setPluginApi(std::string_view name) {
    AM_STD::trace("Plugin API: '%s'", name);
    pluginApi_ = name;
}

void AM_AudioMan::setRenderMode(AM_RenderMode mode) {
    if (renderMode_.exchange(mode) == mode)
        return;
    AM_STD::trace("AM_Message_RenderModeChanged! %d", static_cast<int32_t>(mode));
    sendMessage(AM_TYPE_AudioObject, AM_Message_RenderModeChanged{mode});
}

// ---- latency -----------------------------------------------------------------------------------

void AM_AudioMan::setLatency(uint32_t samples) {
    moduleLatency_ = samples;
    updateLatency();
}

// The audio thread reads the description's latency too.
void AM_AudioMan::updateLatency() {
    const uint32_t latency =
        moduleLatency_ +
        (preferences().getOverride(AM_Override_BaseLatency) ? AM_HostStream::latency : 0);
    if (std::atomic_ref(description_.latency).exchange(latency) != latency)
        latencyPending_ = true;
}

void AM_AudioMan::reportLatency() {
    if (latencyPending_.exchange(false))
        mainThread().sendHostNotification(
            AM_HostNotification::latencyChanged,
            static_cast<int32_t>(std::atomic_ref(description_.latency).load()));
}

void AM_AudioMan::reportLatencyIfDue() {
    uint32_t due = everyTick;
    if (--ticksToSecond_ <= 0) {
        ticksToSecond_ = ticksPerSecond;
        due |= everySecond;
        preferences().followPreferences();
    }
    if (presetLoaded_.exchange(false))
        due |= afterLoad;
    if (processingStarted_.exchange(false))
        due |= afterFirstBlock;
    if (latencyReports_ & due)
        reportLatency();
}

// ---- the tick ----------------------------------------------------------------------------------

void AM_AudioMan::renderWatchdog() {
    std::function<void()> timerCallback;
    {
        const MainThreadScope scope(*this);
        if (!isEngaged())
            return;
        AM_STD::flushAudioTrace();
        states().applyWaitingChanges();
        serveRequestsIfIdle();
        watchForStop();
        controllers().exchangeMidiSettings();
        AM_PreferencesView::saveLeftBehind();
        controllers().reportPage();
        preferences().reportForcedLatency();
        reportLatencyIfDue();
        watchForHang();

        const int64_t now = AM_Platform::nowNanoseconds();
        timerTick(static_cast<float>(now - std::exchange(lastTickTime_, now)) * 1e-6f);
        timerCallback = mainThread().getTimerCallback();
    }
    if (timerCallback)
        timerCallback();
    mainThread().sendHostNotification(AM_HostNotification::flush, 0);
}

// Nobody measures then, nor while the host bypasses the engine, and the last readings would stay.
void AM_AudioMan::watchForStop() {
    const uint32_t blocks = numBlocksEnded_;
    const bool isPlaying = std::exchange(blocksAtTick_, blocks) != blocks && !hardBypass_;
    ticksWithoutBlock_ = isPlaying ? 0 : std::min(ticksWithoutBlock_ + 1, ticksPerSecond);
    if (isStopped())
        parameterManager_->darkenMeters();
}

bool AM_AudioMan::isStopped() const {
    return ticksWithoutBlock_ == ticksPerSecond;
}

void AM_AudioMan::watchForHang() {
    if (!stopwatch_->isRunning() || stopwatch_->getElapsedNanoseconds() <= hangNanoseconds)
        return;
    if (watchesForHangs.exchange(false))
        AM_STD::trace("ALERT: Render longer than 2 sec. Crash?");
}

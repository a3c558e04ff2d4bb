// What the main thread does every 50 ms.
#include "AM_STD/AM_Trace.h"
#include "AudioModulesFrame/engine/AM_AudioManager.h"
#include "AudioModulesFrame/engine/AM_ControllerInput.h"
#include "AudioModulesFrame/engine/AM_EngineHost.h"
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

// A hanging render is reported once per process.
std::atomic<bool> watchesForHangs{true};

}  // namespace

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
        if (--ticksToSecond_ <= 0) {
            ticksToSecond_ = ticksPerSecond;
            preferences().followPreferences();
        }
        host().reportLatencyIfDue();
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

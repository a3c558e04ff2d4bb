// What the main thread does every 50 ms.
#include "AM_STD/AM_Trace.h"
#include "AudioModulesFrame/engine/AM_AudioManager.h"
#include "AudioModulesFrame/engine/AM_ControllerInput.h"
#include "AudioModulesFrame/engine/AM_EngineHost.h"
#include "AudioModulesFrame/engine/AM_EnginePreferences.h"
#include "AudioModulesFrame/engine/AM_EngineStates.h"
#include "AudioModulesFrame/engine/AM_MainThread.h"
#include "AudioModulesFrame/preferences/AM_PreferencesView.h"
#include "Platform/AM_Platform.h"

#include <utility>

namespace {

constexpr int32_t ticksPerSecond = 20;

}  // namespace

void AM_AudioMan::renderWatchdog() {
    std::function<void()> timerCallback;
    {
        const MainThreadScope scope(*this);
        if (!isEngaged())
            return;
        AM_STD::flushAudioTrace();
        states().applyWaitingChanges();
        gate_.serveRequestsIfIdle();
        output_.watchBlocks();
        controllers().exchangeMidiSettings();
        AM_PreferencesView::saveLeftBehind();
        controllers().reportPage();
        controllers().reportTurnedKnobs();
        preferences().reportForcedLatency();
        if (--ticksToSecond_ <= 0) {
            ticksToSecond_ = ticksPerSecond;
            preferences().followPreferences();
        }
        host().reportLatencyIfDue();

        const int64_t now = AM_Platform::nowNanoseconds();
        timerTick(static_cast<float>(now - std::exchange(lastTickTime_, now)) * 1e-6f);
        timerCallback = mainThread().getTimerCallback();
    }
    if (timerCallback)
        timerCallback();
    mainThread().sendHostNotification(AM_HostNotification::flush, 0);
}

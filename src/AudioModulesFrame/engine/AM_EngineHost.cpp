#include "AudioModulesFrame/engine/AM_EngineHost.h"

#include "AM_STD/AM_Trace.h"
#include "AudioModulesFrame/basics/AM_Messages.h"
#include "AudioModulesFrame/engine/AM_AudioManager.h"
#include "AudioModulesFrame/engine/AM_EnginePreferences.h"
#include "AudioModulesFrame/engine/AM_MainThread.h"

void AM_EngineHost::setHostName(std::string_view name) {
    AM_STD::trace("Hostname: '%s'", name);
    hostName_ = name;
    traits_ = &findHostTraits(name);
    if (traits_->takesLatencyLate)
        AM_STD::trace("Cubase/Nuendo safe reporting activated");
}

void AM_EngineHost::setPluginApi(std::string_view name) {
    AM_STD::trace("Plugin API: '%s'", name);
    pluginApi_ = name;
}

void AM_EngineHost::setRenderMode(AM_RenderMode mode) {
    if (renderMode_.exchange(mode) == mode)
        return;
    AM_STD::trace("AM_Message_RenderModeChanged! %d", static_cast<int32_t>(mode));
    manager_.sendMessage(AM_TYPE_AudioObject, AM_Message_RenderModeChanged{mode});
}

void AM_EngineHost::setLatency(uint32_t samples) {
    moduleLatency_ = samples;
    updateLatency();
}

// The audio thread reads the description's latency too.
void AM_EngineHost::updateLatency() {
    const bool hasBaseLatency = manager_.preferences().getOverride(AM_Override_BaseLatency) != 0;
    const uint32_t latency = moduleLatency_ + (hasBaseLatency ? AM_HostStream::latency : 0);
    if (std::atomic_ref(manager_.getProcessDescription().latency).exchange(latency) != latency)
        latencyPending_ = true;
}

void AM_EngineHost::reportLatency() {
    if (latencyPending_.exchange(false))
        manager_.mainThread().sendHostNotification(
            AM_HostNotification::latencyChanged,
            static_cast<int32_t>(std::atomic_ref(manager_.getProcessDescription().latency).load()));
}

void AM_EngineHost::reportLatencyIfDue() {
    const bool isLoaded = presetLoaded_.exchange(false);
    const bool hasStarted = processingStarted_.exchange(false);
    if (!traits_->takesLatencyLate || isLoaded || hasStarted)
        reportLatency();
}

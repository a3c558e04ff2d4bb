#include "AM_CLAP/AM_CLAP_Host.h"

#include "AM_STD/AM_TraceFormat.h"

#include <algorithm>
#include <array>
#include <bit>

// An extension is a table of functions, all of which the standard asks for.
template <class Extension>
void AM_CLAP_Host::find(const Extension*& extension, const char* id, const char* complaint) {
    using Function = void (*)();
    using Functions = std::array<Function, sizeof(Extension) / sizeof(Function)>;
    extension = static_cast<const Extension*>(host_.getExtension(&host_, id));
    if (!extension)
        return;
    if (std::ranges::count(std::bit_cast<Functions>(*extension), nullptr) == 0)
        return;
    extension = nullptr;
    report(complaint);
}

void AM_CLAP_Host::findExtensions() {
    mainThread_ = std::this_thread::get_id();
    if (!host_.getExtension)
        return;
    find(log_, Clap::logId, "clap_host_log is partially implemented");
    find(threadCheck_, Clap::threadCheckId, "clap_host_thread_check is partially implemented");
    find(parameters_, Clap::parametersId, "clap_host_params is partially implemented");
    find(state_, Clap::stateId, "clap_host_state is partially implemented");
    find(latency_, Clap::latencyId, "clap_host_latency is partially implemented");
    find(voiceInfo_, Clap::voiceInfoId, "clap_host_voice_info is partially implemented");
    find(threadPool_, Clap::threadPoolId, "clap_host_thread_pool is partially implemented");
    find(descriptors_, Clap::descriptorSupportId,
         "clap_host_posix_fd_support is partially implemented");
    find(gui_, Clap::guiId, "clap_host_gui is partially implemented");
    find(timer_, Clap::timerSupportId, "clap_timer_support is partially implemented");
}

bool AM_CLAP_Host::isMainThread() const {
    return threadCheck_ ? threadCheck_->isMainThread(&host_)
                        : mainThread_ == std::this_thread::get_id();
}

bool AM_CLAP_Host::isAudioThread() const {
    return threadCheck_ ? threadCheck_->isAudioThread(&host_)
                        : audioThread_.load() == std::this_thread::get_id();
}

void AM_CLAP_Host::report(const char* complaint) {
    if (isMainThread())
        write(complaint);
    else
        reports_.push(complaint);
}

void AM_CLAP_Host::deliverReports() {
    for (const char* complaint = nullptr; reports_.pop(complaint);)
        write(complaint);
}

void AM_CLAP_Host::write(const char* complaint) const {
    AM_STD::traceFormat("[CLAP] {}", complaint);
    if (log_)
        log_->log(&host_, Clap::logHostMisbehaving, complaint);
}

void AM_CLAP_Host::rescanParameters(uint32_t flags) const {
    if (parameters_)
        parameters_->rescan(&host_, flags);
}

void AM_CLAP_Host::markStateDirty() const {
    if (state_)
        state_->markDirty(&host_);
}

void AM_CLAP_Host::reportLatencyChange() const {
    if (latency_)
        latency_->changed(&host_);
}

void AM_CLAP_Host::reportVoiceCount() const {
    if (voiceInfo_)
        voiceInfo_->changed(&host_);
}

void AM_CLAP_Host::requestResize(uint32_t width, uint32_t height) const {
    if (gui_)
        gui_->requestResize(&host_, width, height);
}

void AM_CLAP_Host::requestFlush() const {
    if (parameters_)
        parameters_->requestFlush(&host_);
}

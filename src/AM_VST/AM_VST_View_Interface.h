// The editor as a VST 2 host opens it, and the way of its edits to that host.
#pragma once

#include "AM_View/editor/AM_Hosted_View_Interface.h"
#include "PluginABI/vst2_abi.h"

#include <atomic>
#include <functional>
#include <mutex>
#include <optional>
#include <vector>

// The host's calls come on its own threads, the editor's events and ticks on the engine's.
class AM_VST_View_Interface final : public AM_Hosted_View_Interface {
public:
    using HostCall = std::function<intptr_t(Vst2::HostOpcode opcode, int32_t index, intptr_t value,
                                            void* data, float option)>;

    AM_VST_View_Interface(AM_AudioMan& engine, const HostCall& callHost);
    ~AM_VST_View_Interface() override;

    // One of the host's numbered calls; nothing when it isn't for the editor. No lock is held.
    std::optional<intptr_t> dispatch(int32_t opcode, int32_t index, intptr_t value, void* data,
                                     float option);

    void closeEditor();
    // Hosts record automation on the thread that reports it, and expect one of their own. So while
    // a host calls the open editor's idle, reports wait for that call.
    void report(Vst2::HostOpcode opcode, int32_t index = 0, float option = 0.0f);
    // Not at all while the host calls no idle: for what only its own thread may hear. Qtractor
    // makes a step of its "Undo" of each edit, in a list without a lock.
    void reportWhenIdle(Vst2::HostOpcode opcode, int32_t index, float option);

    const char* getPresetExtension() const override { return "fxp"; }
    bool supportsNKSFormats() const override { return true; }
    void nativePresetChanged(std::string_view name) override;

private:
    struct Report {
        Vst2::HostOpcode opcode;
        int32_t index;
        float option;
    };

    bool openIn(AM_NativeWindow parent);
    void showInitialName();
    bool tellRect(void* answer);
    bool onKeyDown(int32_t character, intptr_t virtualKey);
    bool onWheel(float distance);
    void idle();
    void sendWaitingReports();
    void prepareHostThread();
    void askHostForSize(AM_EditorSize size) override;
    void sizeWindow();

    const HostCall callHost_;
    Vst2::EditorRect rect_{};  // the host reads it after it has asked
    std::mutex reportsLock_;
    std::vector<Report> waitingReports_;
    std::atomic<bool> isOpen_{false};
    std::atomic<bool> hostIdles_{false};  // since the editor was opened
    std::atomic<bool> sizeIsDue_{false};
};

// Chooses which module's clock edges the keyboard logic follows.
#pragma once

#include "AudioModulesFrame/modules/AM_AudioObject.h"

#include <array>
#include <atomic>

// Passes no events itself: the keyboard logic asks whose edges count.
class AM_SourceModuleSelector : public AM_AudioObject {
public:
    static constexpr uint32_t maxSources = 16;

    AM_SourceModuleSelector(AM_AudioMan* owner, std::string_view name);

    // Before engage, in the order of the menu, which shows the module's long name or another text.
    void addSource(const AM_AudioObject* module, const char* shownName = nullptr);

    // Audio thread.
    uint32_t getSelectedSourceModuleId();
    // Whether the choice was made anew since the last call. Audio thread.
    bool takeSourceChanged() { return sourceChanged_.exchange(false, std::memory_order_relaxed); }

    void setParameter(uint32_t index, float value) override;
    ProcessFunction getProcessFunction(globalData&) override { return nullptr; }

private:
    ParamInfo parameter_;
    std::array<ValueName, maxSources> names_;
    std::array<const AM_AudioObject*, maxSources> sources_{};
    uint32_t numSources_ = 0;
    std::atomic<bool> sourceChanged_{false};
};

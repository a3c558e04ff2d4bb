// The VST 2 plug-in that hosts get: it also speaks with NKS keyboards.
#pragma once

#include "AM_VST/AM_VST_base.h"

#include <array>
#include <cstddef>

class AM_VST_Edit final : public AM_VST_base {
public:
    AM_VST_Edit(Vst2::HostCallback host, Edition edition);

private:
    bool canDo(std::string_view ability) const override;
    intptr_t vendorSpecific(int32_t index, intptr_t value, void* data, float option) override;
    void handleNotification(AM_HostNotification code, int32_t value) override;
    void sendKeyStates();

    using Keys = std::array<uint8_t, 16>;  // one bit for each key
    Keys readKeys();

    Keys sentKeys_{};
};

// The VST 2 plug-in that hosts get: it has the editor, and speaks with NKS keyboards.
#pragma once

#include "AM_VST/AM_VST_View_Interface.h"
#include "AM_VST/AM_VST_base.h"

#include <array>
#include <cstddef>
#include <string>

class AM_VST_Edit : public AM_VST_base {
public:
    AM_VST_Edit(Vst2::HostCallback host, Edition edition);

    AM_View_Interface& getViewInterface() { return view_; }

protected:
    bool close() override;
    // Has the keyboard show the engine's pages on its knobs.
    void sendControllerAssignments();

private:
    intptr_t dispatcher(int32_t opcode, int32_t index, intptr_t value, void* data,
                        float option) override;
    bool canDo(std::string_view ability) const override;
    intptr_t vendorSpecific(int32_t index, intptr_t value, void* data, float option) override;
    void handleNotification(AM_HostNotification code, int32_t value) override;
    void updateHostDisplay(bool isOwnChange) override;

    bool isNKSHost();
    void sendVendorMessage(uint32_t message, void* data, size_t size);
    void sendKeyColours(int32_t colour);
    void sendKeyStates();
    std::string packControllerAssignments();

    using Keys = std::array<uint8_t, 16>;  // one bit for each key
    Keys readKeys();

    AM_VST_View_Interface view_;
    Keys sentKeys_{};
    std::string sentAssignments_;  // the host may read them until the next ones come
};

#include "AM_VST/AM_VST_Edit.h"

#include "soundsets/NKS_HostProperties.h"

#include <cstring>

AM_VST_Edit::AM_VST_Edit(Vst2::HostCallback host, Edition edition) : AM_VST_base(host, edition) {
    start();
}

bool AM_VST_Edit::canDo(std::string_view ability) const {
    return ability == "NKSCallbacks" || AM_VST_base::canDo(ability);
}

intptr_t AM_VST_Edit::vendorSpecific(int32_t index, intptr_t value, void* data, float) {
    return NKS::answerHost(NKS::Format::vst2, static_cast<uint32_t>(index),
                           static_cast<uint64_t>(value), data);
}

void AM_VST_Edit::handleNotification(AM_HostNotification code, int32_t value) {
    if (code == AM_HostNotification::keyStates)
        sendKeyStates();
    else
        AM_VST_base::handleNotification(code, value);
}

AM_VST_Edit::Keys AM_VST_Edit::readKeys() {
    const AM_AudioMan::MainThreadScope scope(engine_);
    Keys keys{};
    if (const ParamInfo* info = engine_.findParameterByShortName("KeyP"))
        std::memcpy(keys.data(), engine_.getParameterValueComplex(static_cast<int>(info->ParamID)),
                    keys.size());
    return keys;
}

// With every tick: the keyboard lights the keys that sound.
void AM_VST_Edit::sendKeyStates() {
    const Keys keys = readKeys();
    if (keys == sentKeys_)
        return;
    const Keys before = std::exchange(sentKeys_, keys);
    if (!callHost(Vst2::HostCanDo, 0, 0, const_cast<char*>(NKS::hostAbility)))
        return;
    for (size_t key = 0; key < keys.size() * 8; ++key) {
        const auto isDown = [key](const Keys& states) { return (states[key / 8] >> key % 8) & 1; };
        if (isDown(keys) == isDown(before))
            continue;
        uint8_t state[] = {static_cast<uint8_t>(key), static_cast<uint8_t>(isDown(keys) ? 127 : 0)};
        callHost(Vst2::HostVendorSpecific, NKS::keyStateMessage, sizeof(state), state);
    }
}

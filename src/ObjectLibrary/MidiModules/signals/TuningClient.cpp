#include "ObjectLibrary/MidiModules/signals/TuningClient.h"

#include "Platform/AM_Platform.h"

#include <cmath>

TuningClient::TuningClient(const std::filesystem::path& library) {
    const auto find = [&]<typename Function>(Function*& function, const char* name) {
        function = reinterpret_cast<Function*>(AM_Platform::installedFunction(library, name));
        return function != nullptr;
    };
    void (*enroll)() = nullptr;
    const double* (*getFrequencies)() = nullptr;
    if (!find(enroll, "MTS_RegisterClient") || !find(deregister_, "MTS_DeregisterClient") ||
        !find(hasTuner_, "MTS_HasMaster") || !find(getFrequencies, "MTS_GetTuningTable"))
        return;
    enroll();
    frequencies_ = getFrequencies();
}

TuningClient::~TuningClient() {
    if (frequencies_)
        deregister_();
}

float TuningClient::getRetuning(uint32_t note) const {
    if (!frequencies_ || !hasTuner_())
        return 0.0f;
    const double pitch = 69.0 + 12.0 * std::log2(frequencies_[note] / 440.0);
    return std::isfinite(pitch) ? static_cast<float>(pitch - note) : 0.0f;
}

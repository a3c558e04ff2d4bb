// The library of a program that tunes every note to 432 Hz.
#include <array>

#define EXPORT extern "C" __attribute__((visibility("default")))

EXPORT void MTS_RegisterClient() {}
EXPORT void MTS_DeregisterClient() {}
EXPORT bool MTS_HasMaster() {
    return true;
}
EXPORT const double* MTS_GetTuningTable() {
    static const std::array<double, 128> frequencies = [] {
        std::array<double, 128> table{};
        table.fill(432.0);
        return table;
    }();
    return frequencies.data();
}

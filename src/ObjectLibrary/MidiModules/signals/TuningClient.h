// Follows the program on this machine that tunes all instruments together (MTS-ESP).
#pragma once

#include <cstdint>
#include <filesystem>

// The programs meet in a shared library that the tuning program installs. Without it, or while no
// tuning program runs, nothing is retuned. Created and deleted on the main thread.
class TuningClient {
public:
    explicit TuningClient(const std::filesystem::path& library = "/usr/local/lib/libMTS.so");
    ~TuningClient();
    TuningClient(const TuningClient&) = delete;
    TuningClient& operator=(const TuningClient&) = delete;

    // Semitones to add to a note from 0 to 127. Audio thread and voice workers.
    float getRetuning(uint32_t note) const;

private:
    void (*deregister_)() = nullptr;
    bool (*hasTuner_)() = nullptr;
    const double* frequencies_ = nullptr;  // in Hz, one per note; the tuning program writes them
};

// Remembers that a file of settings couldn't be written, until it can.
#pragma once

#include <atomic>
#include <cstdint>

// The disk may be full or read-only for a while. The owner of the settings notes each attempt, and
// makes another when one is due. Any thread but the audio thread.
class UnstoredSettings {
public:
    UnstoredSettings() = default;
    ~UnstoredSettings() { note(true); }
    UnstoredSettings(const UnstoredSettings&) = delete;
    UnstoredSettings& operator=(const UnstoredSettings&) = delete;

    void note(bool isStored);
    bool areThere() const { return lastAttempt_ != 0; }
    bool isAttemptDue() const;

    // True once when settings of this process can't be stored, for whoever tells the user; then
    // not before all were.
    static bool takeNews();

private:
    std::atomic<int64_t> lastAttempt_ = 0;  // in nanoseconds; 0 when all is stored
};

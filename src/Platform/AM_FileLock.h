// A lock that one holder on the machine has at a time, and that a crash gives back.
#pragma once

#include <chrono>
#include <filesystem>
#include <utility>

// Parts processes, and also two objects of one process. One thread at a time uses an object.
class AM_FileLock {
public:
    explicit AM_FileLock(std::filesystem::path file) : file_(std::move(file)) {}
    ~AM_FileLock() { unlock(); }
    AM_FileLock(const AM_FileLock&) = delete;
    AM_FileLock& operator=(const AM_FileLock&) = delete;

    // Creates the file and locks it; never waits. False when anybody holds it, this object too.
    bool tryLockFile();
    // Waits while anybody holds it, at most so long. False at once where no file can be locked.
    bool lockFile(std::chrono::milliseconds patience);
    // False where the file system has no locks; any other obstacle is for others to report.
    bool isPossible();
    // Deletes the file, if this object holds it.
    void unlock();
    bool isHeld() const { return descriptor_ >= 0; }

private:
    enum class Attempt { succeeded, isHeldElsewhere, cantOpen, hasNoLocks };
    Attempt attempt();

    std::filesystem::path file_;
    int descriptor_ = -1;
};

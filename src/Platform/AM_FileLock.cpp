// File locks by flock: those of fcntl belong to the whole process and go with any close of the
// file.
#include "Platform/AM_FileLock.h"

#include <cerrno>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <thread>
#include <unistd.h>

namespace {

bool isStillNamed(int descriptor, const std::filesystem::path& file) {
    struct stat opened {};
    struct stat named {};
    return ::fstat(descriptor, &opened) == 0 && ::stat(file.c_str(), &named) == 0 &&
           opened.st_dev == named.st_dev && opened.st_ino == named.st_ino;
}

}  // namespace

bool AM_FileLock::tryLockFile() {
    return attempt() == Attempt::succeeded;
}

bool AM_FileLock::lockFile(std::chrono::milliseconds patience) {
    constexpr std::chrono::milliseconds pause(1);
    const auto end = std::chrono::steady_clock::now() + patience;
    Attempt result = attempt();
    while (result == Attempt::isHeldElsewhere && std::chrono::steady_clock::now() < end) {
        std::this_thread::sleep_for(pause);
        result = attempt();
    }
    return result == Attempt::succeeded;
}

bool AM_FileLock::isPossible() {
    const bool wasHeld = isHeld();
    const bool hasNoLocks = attempt() == Attempt::hasNoLocks;
    if (hasNoLocks)
        ::unlink(file_.c_str());
    if (!wasHeld)
        unlock();
    return !hasNoLocks;
}

AM_FileLock::Attempt AM_FileLock::attempt() {
    constexpr int maximumTries = 8;
    constexpr mode_t permissions = 0666;
    for (int tries = 0; tries < maximumTries && !isHeld(); ++tries) {
        const int descriptor = ::open(file_.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, permissions);
        if (descriptor < 0)
            return Attempt::cantOpen;
        const bool isLocked = ::flock(descriptor, LOCK_EX | LOCK_NB) == 0;
        // The last holder may have deleted the file between our opening and our locking it.
        if (isLocked && isStillNamed(descriptor, file_)) {
            descriptor_ = descriptor;
            return Attempt::succeeded;
        }
        const bool isRefused = !isLocked && errno != EWOULDBLOCK && errno != EINTR;
        ::close(descriptor);
        if (isRefused)
            return Attempt::hasNoLocks;
        if (!isLocked)
            break;
    }
    return Attempt::isHeldElsewhere;
}

void AM_FileLock::unlock() {
    if (!isHeld())
        return;
    if (isStillNamed(descriptor_, file_))  // else its disk was away, and others hold the new one
        ::unlink(file_.c_str());
    ::close(std::exchange(descriptor_, -1));
}

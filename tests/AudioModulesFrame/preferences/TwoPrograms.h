// Two programs that edit the same settings at the same time.
#pragma once

#include <chrono>
#include <functional>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

// Each does its edits, numbered from 0: faster than any hand, yet it leaves the other a chance.
// False when one took so long that its program may have lost patience with the file's lock: then it
// went on without.
inline bool editInTwoPrograms(int numEdits, const std::function<void(int)>& ownEdit,
                              const std::function<void(int)>& othersEdit) {
    constexpr std::chrono::milliseconds patience(300);  // of SettingsFileLock
    constexpr std::chrono::milliseconds pause(2);
    constexpr int lostPatience = 2;
    const auto doAll = [&](const std::function<void(int)>& edit) {
        bool isPatient = true;
        for (int number = 0; number < numEdits; ++number) {
            const auto start = std::chrono::steady_clock::now();
            edit(number);
            isPatient &= std::chrono::steady_clock::now() - start < patience;
            std::this_thread::sleep_for(pause);
        }
        return isPatient;
    };
    const pid_t other = fork();
    if (other == 0)
        _exit(doAll(othersEdit) ? 0 : lostPatience);
    const bool isPatient = doAll(ownEdit);
    int status = 0;
    waitpid(other, &status, 0);
    return isPatient && !(WIFEXITED(status) && WEXITSTATUS(status) == lostPatience);
}

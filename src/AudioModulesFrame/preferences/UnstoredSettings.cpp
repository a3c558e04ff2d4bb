/*
 * Notes whether the last attempt to write failed and when, and counts the failing objects across
 * the process, so that the user is told once until all are stored.
 */
#include "AudioModulesFrame/preferences/UnstoredSettings.h"

#include "Platform/AM_Platform.h"

namespace {

std::atomic<int> numUnstoredFiles = 0;
std::atomic<bool> isNews = false;

}  // namespace

void UnstoredSettings::note(bool isStored) {
    // The exchange yields the previous state, so repeated failures count once.
    const bool wasStored = lastAttempt_.exchange(isStored ? 0 : AM_Platform::nowNanoseconds()) == 0;
    if (wasStored && !isStored && numUnstoredFiles++ == 0)
        isNews = true;
    else if (!wasStored && isStored && --numUnstoredFiles == 0)
        isNews = false;
}

bool UnstoredSettings::isAttemptDue() const {
    constexpr int64_t patience = 3'000'000'000;
    return areThere() && AM_Platform::nowNanoseconds() - lastAttempt_ >= patience;
}

bool UnstoredSettings::takeNews() {
    return isNews.exchange(false);
}

// Keeps the news of closed editors for the process.
#include "presets/lists/UntoldNews.h"

#include <mutex>
#include <utility>
#include <vector>

namespace UntoldNews {

namespace {

struct News {
    std::mutex mutex;
    std::vector<std::function<void(AM_ViewMan&)>> untold;
};

News& news() {
    // Built on the first call, which C++ guards against several threads, so add works however
    // early it is called.
    static News news;
    return news;
}

}  // namespace

void add(std::function<void(AM_ViewMan&)> telling) {
    const std::lock_guard lock(news().mutex);
    news().untold.push_back(std::move(telling));
}

void tellAll(AM_ViewMan& viewMan) {
    std::unique_lock lock(news().mutex);
    // The list is emptied under the lock but told after it is released: a telling may itself call
    // add without a deadlock, and what it adds waits for the next tellAll.
    const auto untold = std::exchange(news().untold, {});
    lock.unlock();
    for (const auto& telling : untold)
        telling(viewMan);
}

}  // namespace UntoldNews

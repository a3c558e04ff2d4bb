#include "presets/lists/LongWork.h"

#include "presets/lists/LibraryDatabase.h"

bool LongWork::isPauseDue() const {
    constexpr std::chrono::milliseconds longestTurn{3};
    return numSteps_ >= fewestSteps && Clock::now() - turn_ >= longestTurn && modal().canWait();
}

bool LongWork::hasTime() const {
    constexpr std::chrono::milliseconds longestStandstill{3000}, longestWhileClosing{200};
    return modal().canWait() || Clock::now() - turn_ < (modal().isCancelling() ? longestWhileClosing
                                                                               : longestStandstill);
}

bool LongWork::goOn(std::size_t done) {
    constexpr std::chrono::milliseconds pause{6};  // so that a tick has no second turn
    if (isPauseDue()) {
        show(done);
        modal().waitUntil([next = Clock::now() + pause] { return Clock::now() >= next; });
        turn_ = Clock::now();
    }
    return hasTime();
}

void LongWork::tellUndone() const {
    list_.prompts().tellUnchangedDatabase();
}

void LongWork::show(std::size_t done) {
    if (!shown_)
        shown_.emplace(list_.getViewMan(), list_.prompts().text(name_));
    shown_->setProgress(100.0f * static_cast<float>(done) / static_cast<float>(numSteps_));
}

std::size_t LongWork::changeDatabase(const std::function<bool(std::size_t)>& step) {
    std::size_t next = 0, lasting = 0;
    const auto stepUntilPause = [&] {
        do
            if (!step(next++))
                return false;
        while (next < numSteps_ && !isPauseDue() && hasTime());
        return true;
    };
    while (lasting < numSteps_ && goOn(lasting)) {
        if (!list_.library().changeTogether(stepUntilPause))
            break;
        lasting = next;
    }
    goOn(lasting);  // what follows has a turn of its own
    return lasting;
}

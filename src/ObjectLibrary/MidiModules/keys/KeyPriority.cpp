// The choice among held keys that remembers their order.
#include "ObjectLibrary/MidiModules/keys/KeyPriority.h"

#include <algorithm>

float AbstractKeyPriority::getVelocity(const AM_Keyboard& keyboard) const {
    return static_cast<float>(keyboard.getVelocityForKey(getNote(keyboard))) / 127.0f;
}

void LastNotePriority::noteOn(int note, float velocity) {
    if (historySize_ == static_cast<int>(history_.size())) {
        std::move(history_.begin() + 1, history_.end(), history_.begin());
        --historySize_;
    }
    history_[historySize_++] = {note, velocity};
    note_ = note;
    velocity_ = velocity;
}

void LastNotePriority::noteOff(int note) {
    note_ = AM_Keyboard::none;
    const auto end = history_.begin() + historySize_;
    const auto released =
        std::find_if(history_.begin(), end, [=](const HeldKey& key) { return key.note == note; });
    if (released == end)
        return;
    const bool wasLatest = released + 1 == end;
    std::move(released + 1, end, released);
    --historySize_;
    if (wasLatest && historySize_ > 0) {
        note_ = history_[historySize_ - 1].note;
        velocity_ = history_[historySize_ - 1].velocity;
    }
}

void LastNotePriority::reset() {
    historySize_ = 0;
    note_ = AM_Keyboard::none;
}

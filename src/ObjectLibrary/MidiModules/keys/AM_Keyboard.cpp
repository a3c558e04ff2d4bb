// The tables of held and latched keys.
#include "ObjectLibrary/MidiModules/keys/AM_Keyboard.h"

#include "AM_STD/AM_Trace.h"

#include <algorithm>
#include <limits>

namespace {

bool isNote(int note) {
    return note >= 0 && note < AM_Keyboard::numNotes;
}

// Of two keys of which one or both may be none.
int lower(int a, int b) {
    return a == AM_Keyboard::none || b == AM_Keyboard::none ? std::max(a, b) : std::min(a, b);
}

}  // namespace

void AM_Keyboard::subscribeForGateStateChanges(IGateSubscriber* subscriber) {
    publisher_.subscribeForGateStateChanges(subscriber);
}

void AM_Keyboard::unsubscribeFromGateStateChanges(IGateSubscriber* subscriber) {
    publisher_.unsubscribeFromGateStateChanges(subscriber);
}

void AM_Keyboard::onKeyDown(int note, int velocity) {
    if (isNote(note)) {
        if (presses_[note] == 0)
            ++numKeysDown_;
        if (presses_[note] < std::numeric_limits<uint16_t>::max())
            ++presses_[note];
        velocities_[note] = static_cast<uint8_t>(std::clamp(velocity, 1, 127));
    } else {
        AM_STD::trace(
            "Error: AM_Keyboard::onKeyDown -> you passed a note value outside of midi range!");
    }
    publish();
}

void AM_Keyboard::onKeyRelease(int note) {
    if (!isNote(note)) {
        AM_STD::trace(
            "Error: AM_Keyboard::onKeyRelease -> you passed a note value outside of midi range!");
    } else if (presses_[note] > 0 && --presses_[note] == 0) {
        velocities_[note] = 0;
        --numKeysDown_;
    }
    publish();
}

void AM_Keyboard::releaseAll() {
    clear();
}

void AM_Keyboard::clear() {
    velocities_.fill(0);
    presses_.fill(0);
    numKeysDown_ = 0;
    publisher_.publishGateState(false);
}

int AM_Keyboard::getLowestKey() const {
    return AM_Keyboard::getNextKeyAbove(-1);
}

int AM_Keyboard::getHighestKey() const {
    return AM_Keyboard::getNextKeyBelow(numNotes);
}

int AM_Keyboard::getNextKeyAbove(int note) const {
    for (int key = std::max(note + 1, 0); key < numNotes; ++key) {
        if (velocities_[key] != 0)
            return key;
    }
    return none;
}

int AM_Keyboard::getNextKeyBelow(int note) const {
    for (int key = std::min(note, numNotes) - 1; key >= 0; --key) {
        if (velocities_[key] != 0)
            return key;
    }
    return none;
}

int AM_Keyboard::getVelocityForKey(int note) const {
    if (isNote(note))
        return velocities_[note];
    AM_STD::trace(
        "Error: AM_Keyboard::getVelocityForKey -> you passed a note value outside of midi range! "
        "%d",
        note);
    return 0;
}

int AM_Keyboard::getNumKeysDown() const {
    return numKeysDown_;
}

bool AM_Keyboard::isKeyDown(int note) const {
    return getVelocityForKey(note) > 0;
}

void AM_LatchKeyboard::releaseAll() {
    latched_.clear();
    clear();
}

int AM_LatchKeyboard::getLowestKey() const {
    return lower(AM_Keyboard::getLowestKey(), latched_.getLowestKey());
}

int AM_LatchKeyboard::getHighestKey() const {
    return std::max(AM_Keyboard::getHighestKey(), latched_.getHighestKey());
}

int AM_LatchKeyboard::getNextKeyAbove(int note) const {
    return lower(AM_Keyboard::getNextKeyAbove(note), latched_.getNextKeyAbove(note));
}

int AM_LatchKeyboard::getNextKeyBelow(int note) const {
    return std::max(AM_Keyboard::getNextKeyBelow(note), latched_.getNextKeyBelow(note));
}

int AM_LatchKeyboard::getVelocityForKey(int note) const {
    const int velocity = latched_.getVelocityForKey(note);
    return velocity > 0 ? velocity : AM_Keyboard::getVelocityForKey(note);
}

int AM_LatchKeyboard::getNumKeysDown() const {
    int count = latched_.getNumKeysDown();
    for (int key = AM_Keyboard::getLowestKey(); key != none;
         key = AM_Keyboard::getNextKeyAbove(key))
        count += latched_.isKeyDown(key) ? 0 : 1;
    return count;
}

void AM_LatchKeyboard::latchKey(int note, int velocity) {
    if (latchMode_ && hold_)
        latched_.onKeyDown(note, velocity);
}

void AM_LatchKeyboard::setLatchMode(bool mode, bool hold) {
    AM_STD::trace("AM_LatchKeyboard::setLatchMode( %d )", mode);
    latchMode_ = mode;
    hold_ = mode && hold;
    if (!mode)
        latched_.clear();
    if (!hold_)
        return;
    for (int key = AM_Keyboard::getLowestKey(); key != none;
         key = AM_Keyboard::getNextKeyAbove(key))
        latched_.onKeyDown(key, AM_Keyboard::getVelocityForKey(key));
}

// What keys do: which one sounds, and what the others wait for.
#include "ObjectLibrary/MidiModules/mono/Vantor_Arpeggiator.h"
#include "ObjectLibrary/MidiModules/mono/Vantor_MIDI.h"
#include "ObjectLibrary/MidiModules/mono/Vantor_Sequencer.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

bool isClockEvent(int32_t type) {
    return type >= AMET_ClockReset && type <= AMET_ClockGateEnd;
}

int toMidiVelocity(float velocity) {
    return static_cast<int>(std::lround(velocity * 127.0f));
}

// The keys that a pattern can hold.
int toRecordableKey(int key) {
    return std::clamp(key, 12, 84);
}

}  // namespace

// Notes keep the order in which they come, which is that of their offsets unless several chunks
// were left out while a preset was loaded. Clocks send their events later, to be put between them.
// Of simultaneous notes, the lowest goes first.
void Vantor_MIDI::handleValues(int32_t type, int32_t id, float field1, float field2,
                               uint32_t offset) {
    if (!std::isfinite(field1) || !std::isfinite(field2))
        return;
    if (numEvents_ == events_.size())
        dispatchQueuedEvents(allEvents);
    Event event{type, id, field1, field2, offset};
    if (!isClockEvent(type))
        event.offset = lastNoteOffset_ = std::max(offset, lastNoteOffset_);

    const auto belongsBehind = [&event](const Event& other) {
        const bool isSameKind = event.type == AMET_Note && other.type == AMET_Note &&
                                (event.field2 > 0.0f) == (other.field2 > 0.0f);
        return other.offset > event.offset ||
               (other.offset == event.offset && isSameKind && other.field1 > event.field1);
    };
    size_t place = numEvents_++;
    for (; place > 0 && belongsBehind(events_[place - 1]); --place)
        events_[place] = events_[place - 1];
    events_[place] = event;
}

// Plays what comes before the sample of the chunk.
void Vantor_MIDI::dispatchQueuedEvents(uint32_t end) {
    size_t numPlayed = 0;
    while (numPlayed < numEvents_ && events_[numPlayed].offset < end) {
        const Event& event = events_[numPlayed++];
        playEvent(event);
        if (numPlayed == numEvents_ || events_[numPlayed].offset != event.offset)
            returnToHeldKey();
    }
    if (numPlayed == 0)
        return;
    std::move(events_.begin() + numPlayed, events_.begin() + numEvents_, events_.begin());
    numEvents_ -= numPlayed;
    updatePressedKeys();
}

void Vantor_MIDI::playEvent(const Event& event) {
    switch (event.type) {
        case AMET_Note: {
            if (event.field1 < 1.0f)
                return;
            const int note = static_cast<int>(std::lround(event.field1));
            if (event.field2 > 0.0f)
                noteOn({note, event.field2 / 127.0f});
            else
                noteOff(note);
            gatePublisher_.publishGateState(keyboard_.getNumLatchedKeys() != 0);
            break;
        }
        case AMET_Pressure:
            pressureTarget_ = event.field2;
            break;
        case AMET_AllNotesOff:
            hasKeyToRepeat_ = false;
            allNotesOff();
            break;
        case AMET_ClockReset:
            if (isSelectedClock(event.id))
                handleClockReset();
            break;
        case AMET_ClockFallingEdge:
            if (isSelectedClock(event.id))
                handleFallingEdge(false);
            break;
        case AMET_ClockGateEnd:
            if (isSelectedClock(event.id) || isSequencerPlaying())
                handleFallingEdge(true);
            break;
        case AMET_ClockRisingEdge:
            if (isSelectedClock(event.id))
                handleRisingEdge();
            break;
        default:
            break;
    }
}

void Vantor_MIDI::noteOn(const Note& note) {
    const bool isFirst = keyboard_.getNumKeysDown() == 0;
    const int velocity = toMidiVelocity(note.velocity);
    nextKey_ = {};
    isDroneSilenced_ = false;
    if (isFirst && arpeggiator_ && arpeggiator_->isLatching())
        keyboard_.setHold(true);
    keyboard_.onKeyDown(note.key, velocity);
    priority_->noteOn(note.key, note.velocity);
    heldKey_ = choosePriorityNote();
    hasKeyToRepeat_ = true;
    if (isFirst)
        startPatterns();

    if (isArpeggiating()) {
        keyboard_.latchKey(note.key, velocity);
        if (isFirst)
            startArpeggio(note);
    } else if (!isSequencerPlaying()) {
        record(note.key, velocity);
        setStepNote(heldKey_);
    }
    if (isSequencerPlaying())
        transposeKey_ = note.key;
}

// Its first note sounds at once, and the clock's next edge doesn't move it on.
void Vantor_MIDI::startArpeggio(const Note& note) {
    arpeggiator_->restart();
    arpeggiator_->onClockTick();
    firstStepPlayed_ = true;
    if (!isSequencerPlaying())
        setStepNote(note);
    record(note.key, toMidiVelocity(note.velocity));
}

// Until another key transposes the pattern, it plays as it was recorded.
void Vantor_MIDI::record(int key, int velocity) {
    if (!isSequencerRecording())
        return;
    sequencer_->onNoteOn(toRecordableKey(key), velocity, Vantor_Sequencer::StepType::noteOn);
    transposeKey_ = sequencer_->getRecordedRoot();
}

// A phrase begins: arpeggio, pattern and LFO begin with it.
void Vantor_MIDI::startPatterns() {
    const bool startsSequencer = sequencer_ && !sequencer_->isOff() && isOn(sequencerPlay);
    if (isKeyboardClockSelected() || !(startsSequencer || isArpeggiating()))
        return;
    if (isSequencerPlaying())
        sequencer_->requestRestart();
    if (arpeggiator_)
        arpeggiator_->restart();
    if (lfo_)
        lfo_->restart();
}

void Vantor_MIDI::noteOff(int note) {
    keyboard_.onKeyRelease(note);
    priority_->noteOff(note);
    const Note next = choosePriorityNote();
    if (next.key != AM_Keyboard::none)
        heldKey_ = next;
    const bool isLast = keyboard_.getNumKeysDown() == 0;
    if (isSequencerPlaying()) {
        if (isLast && sequencer_->isGated())
            endStep();
        else if (!isLast && !isArpeggiating())
            transposeKey_ = keyboard_.getHighestKey();
    } else if (isLast) {
        if (isArpeggiating() || !isRepeating())  // else the clock closes it
            voice_.closeGate();
    } else if (!isArpeggiating() && next.key != AM_Keyboard::none) {
        nextKey_ = next;
    }
    // The next keys join those that are latched, but aren't latched themselves.
    if (arpeggiator_ && arpeggiator_->isLatching() && keyboard_.getNumLatchedKeys() != 0 &&
        keyboard_.getNumHeldKeys() == 0)
        keyboard_.setHold(false);
}

// A hand or a pedal may let go of several keys at once: those between aren't heard.
void Vantor_MIDI::returnToHeldKey() {
    const Note next = std::exchange(nextKey_, {});
    if (next.key != AM_Keyboard::none && keyboard_.getNumKeysDown() != 0)
        setStepNote(next);
}

void Vantor_MIDI::allNotesOff() {
    priority_->reset();
    keyboard_.releaseAll();
    sequencerKeys_.releaseAll();
    voice_.silence();
    if (arpeggiator_) {
        arpeggiator_->restart();
        if (arpeggiator_->isLatching())
            keyboard_.setHold(true);
    }
    firstStepPlayed_ = false;
    nextKey_ = {};
    gatePublisher_.publishGateState(false);
    updatePressedKeys();
}

// None after the release of a key that didn't sound, unless the priority chooses by pitch.
Vantor_MIDI::Note Vantor_MIDI::choosePriorityNote() const {
    const int key = priority_->getNote(keyboard_);
    if (key == AM_Keyboard::none)
        return {};
    return {isSequencerRecording() ? toRecordableKey(key) : key, priority_->getVelocity(keyboard_)};
}

// Where the clock repeats notes, it opens the gate.
void Vantor_MIDI::setStepNote(const Note& note) {
    key_ = note.key;
    countsFromFirstKey_ = false;
    voice_.setVelocity(note.velocity);
    if (!isRepeating())
        voice_.openGate();
}

// The screen shows what sounds: of an arpeggio, the keys that wait.
void Vantor_MIDI::updatePressedKeys() {
    const AM_Keyboard& shown =
        isSequencerPlaying() ? sequencerKeys_ : static_cast<const AM_Keyboard&>(keyboard_);
    const bool blinks = isArpeggiating() && keyboard_.getNumKeysDown() > 1;
    screen_.showKeys(shown, blinks ? arpeggiator_->getCurrentKey() : AM_Keyboard::none);
}

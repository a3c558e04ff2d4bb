// The held keys of a polyphonic instrument, its voices, and the groups that play one note each.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

// Everything here runs on the audio thread, before the voices of a chunk are handed to threads.
// While they run, a handle belongs to the thread that runs its voice; the rest is only read.
// Times are sample offsets within the 64-sample chunk. Nothing allocates after setVoices.
namespace AM_VoiceManager {

constexpr uint32_t maxVoices = 8;
constexpr uint32_t maxHeldNotes = 2048;

// A key that is held down.
struct Note {
    uint64_t id = 0;  // unique, from 1 upward: a larger one is newer
    uint32_t channel = 0;
    uint32_t key = 0;
    uint32_t velocity = 0;  // 1 to 127
};

enum class VoiceState : uint32_t {
    sounding,  // its note is held
    idle,      // in a group, no note held; it may still ring out
    unbound,   // in no group: it gets no notes, but may still ring out
};

struct Group;

// One voice as the manager sees it. The subclass turns notes into control signals.
class AVoiceHandle {
public:
    explicit AVoiceHandle(uint32_t voiceIndex) : index(voiceIndex) {}
    virtual ~AVoiceHandle() = default;
    AVoiceHandle(const AVoiceHandle&) = delete;
    AVoiceHandle& operator=(const AVoiceHandle&) = delete;

    // Retrigger asks for a trigger besides the gate.
    virtual void noteOn(uint32_t time, const Note& note, bool retrigger) = 0;
    virtual void noteOff(uint32_t time) = 0;

    bool isSounding() const { return state == VoiceState::sounding; }

    const uint32_t index;
    Group* group = nullptr;
    uint32_t position = 0;  // within its group
    VoiceState state = VoiceState::unbound;
    Note note;  // that it plays, or played last
};

// The voices that play one note together: one in polyphonic play, all of them in unison.
struct Group {
    uint32_t index = 0;
    std::vector<AVoiceHandle*> voices;  // in binding order
    uint64_t noteId = 0;                // of the note that it plays; 0 for none
    uint64_t startOrder = 0;            // the larger, the later its last start
    bool hasLostKey = false;            // with an event of this sample

    bool isSounding() const { return noteId != 0; }
};

// What a voice logic may ask of the manager and have it do.
class IControlStateProvider {
public:
    virtual ~IControlStateProvider() = default;

    // The held keys in the order in which they were pressed.
    virtual const Note& getNote(size_t index) const = 0;
    virtual size_t getNumNotes() const = 0;

    // The groups in use; each has at least one voice.
    virtual Group& getGroup(uint32_t index) = 0;
    virtual uint32_t getNumGroups() const = 0;

    virtual uint32_t getNumVoices() const = 0;

    // Binds the voices into groups, as far as there are enough. A voice that changes its group lets
    // go of its note.
    virtual void configureGroups(uint32_t numGroups, uint32_t voicesPerGroup) = 0;

    // Plays a note on every voice of the group, which lets go of what it played.
    virtual void startGroup(const Note& note, Group& group, bool retrigger) = 0;
};

// Decides which group plays a note, and what a group plays when its key goes up.
class AVoiceLogic {
public:
    virtual ~AVoiceLogic() = default;

    virtual void noteOn(const Note& note) = 0;
    // The group's key went up. By now all events of that sample are in, so it may sound again.
    virtual void noteOff(Group& group) = 0;
    virtual void setNumVoices(uint32_t numVoices) = 0;
    virtual void activate() = 0;

    void attachTo(IControlStateProvider* provider) { control = provider; }

protected:
    IControlStateProvider* control = nullptr;  // none while another logic is in use
};

// Hears of every voice that starts or lets go of a note.
class IVoiceListener {
public:
    virtual ~IVoiceListener() = default;
    virtual void voiceStarted(const AVoiceHandle& voice) = 0;
    virtual void voiceReleased(const AVoiceHandle& voice) = 0;
};

class Control : public IControlStateProvider {
public:
    Control();

    const Note& getNote(size_t index) const override { return notes_[index]; }
    size_t getNumNotes() const override { return notes_.size(); }
    Group& getGroup(uint32_t index) override { return groups_[index]; }
    uint32_t getNumGroups() const override { return numGroups_; }
    uint32_t getNumVoices() const override { return static_cast<uint32_t>(voices_.size()); }
    void configureGroups(uint32_t numGroups, uint32_t voicesPerGroup) override;
    void startGroup(const Note& note, Group& group, bool retrigger) override;

    // Set-up: one group for each voice. The handles stay their creator's.
    void setVoices(const std::vector<AVoiceHandle*>& voices);
    void setListener(IVoiceListener* listener) { listener_ = listener; }

    // The previous logic is detached, the new one attached and activated.
    void setLogic(AVoiceLogic* logic);
    AVoiceLogic* getLogic() const { return logic_; }

    // A note beyond maxHeldNotes is dropped.
    void noteOn(uint32_t time, uint32_t channel, uint32_t key, uint32_t velocity);
    // Releases the oldest press of the key; with channel or key -1 all notes that match.
    void noteOff(uint32_t time, int32_t channel, int32_t key);
    void allNotesOff(uint32_t time);
    void reset();
    // Before the voices run. What is released together is thus one release to the logic.
    void finishSample();

    bool isHeld(int32_t channel, int32_t key) const;
    uint32_t getNumVoicesInUse() const { return numGroups_ * voicesPerGroup_; }
    int32_t getLastStartedVoice() const { return lastStartedVoice_; }  // -1: none since reset
    uint32_t getLastStartTime() const { return lastStartTime_; }

private:
    void startEvent(uint32_t time);
    void bind(AVoiceHandle& voice, Group* group);
    void releaseGroup(Group& group);
    void releaseVoice(AVoiceHandle& voice);
    bool isHeld(uint64_t noteId) const;

    IVoiceListener* listener_ = nullptr;
    AVoiceLogic* logic_ = nullptr;
    std::vector<Note> notes_;
    std::vector<Group> groups_;
    std::vector<AVoiceHandle*> voices_;
    uint32_t numGroups_ = 0;
    uint32_t voicesPerGroup_ = 0;
    uint64_t nextNoteId_ = 1;
    uint64_t startCounter_ = 0;
    uint32_t eventTime_ = 0;  // of the event being handled
    int32_t lastStartedVoice_ = -1;
    uint32_t lastStartTime_ = 0;
};

}  // namespace AM_VoiceManager

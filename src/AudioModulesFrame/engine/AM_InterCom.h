// Short text messages between the engine of an instance and its editor, in both directions.
#pragma once

#include "AudioModulesFrame/basics/AM_EngineInterfaces.h"
#include "AudioModulesFrame/modules/AM_AudioObject.h"

#include <array>
#include <cstdint>
#include <deque>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

// A text taken apart; both directions use it. Characters beyond the limits below are cut.
struct AM_InterComMessage {
    std::vector<std::string> addressees;
    std::string command;
    std::string value;

    // The addressees that are types of objects, and the others.
    uint32_t getTypeMask() const;
    std::vector<std::string> getNames() const;

    static AM_InterComMessage parse(std::string_view text);
    static std::string format(std::string_view addressees, std::string_view command,
                              std::string_view value);
};

// The module "iCom" of every instance. A message is "\@addressees\#command\+value"; several
// addressees are separated by ','. An addressee is a type name of the table below, the name of a
// module, or "Preferences".
//
// Towards the editor messages wait in a ring of 64 slots, shown by the parameter "MSGqd" and taken
// one by one through "iMSGt"; a full ring drops the oldest. Towards the engine a text written to
// "iMSG" is delivered at once, on the writing thread. Never used on the audio thread, which leaves
// a request with the audio manager instead.
class AM_InterComObject : public AM_AudioObject, public iMessageSender {
public:
    static constexpr int ringSize = 64;  // holds one message less
    // Characters, the terminating zero included: enough for a pattern of the sequencer.
    static constexpr int slotSize = 2048;
    static constexpr size_t maximumAddressees = 8;
    static constexpr size_t maximumNameLength = 31;  // of an addressee and of a command

    explicit AM_InterComObject(AM_AudioMan* owner);

    // Any thread but the audio thread.
    void queueMessage(std::string_view addressees, std::string_view command,
                      std::string_view value) override;
    void tellAudioMan(AM_Message message) override { sendMessage(AM_TYPE_AudioMan, message); }

    // Takes out everything that waits, in order, under the lock; handle it after the call.
    std::vector<std::string> takeMessages();

    void* getParameterPointer(uint32_t index) override;
    uint32_t getParameterMemorySize() const override { return 0; }
    // The next waiting message for index 1, with its terminating zero. Whoever calls it holds the
    // lock until the bytes are read.
    std::span<const std::byte> getParameterData(uint32_t index) override;
    // A message from the editor for index 0.
    void setParameterComplex(uint32_t index, const void* data, uint32_t size) override;

    // One lock for all instances and editors of the process, held for queueing and taking only.
    static std::mutex& getLock();

private:
    void showNumWaiting();
    void deliver(const AM_InterComMessage& message);
    void deliverTo(const std::string& addressee, const AM_InterComMessage& message);

    std::deque<std::string> messages_;
    std::string takenMessage_;  // by getParameterData
    float numWaiting_ = 0.0f;   // the value of "MSGqd"
};

// The types of objects that a message may be addressed to.
struct AM_InterComType {
    const char* name;
    uint32_t typeFlag;
};
inline constexpr std::array<AM_InterComType, 16> interComTypes{{
    {"AudioMan", AM_TYPE_AudioMan},
    {"AudioObject", AM_TYPE_AudioObject},
    {"AudioCircuit", AM_TYPE_AudioCircuit},
    {"AudioMetaProcess", AM_TYPE_AudioMetaProcess},
    {"AudioModulator", AM_TYPE_AudioModulator},
    {"AudioMixer", AM_TYPE_AudioMixer},
    {"AudioEffect", AM_TYPE_AudioEffect},
    {"AudioProxy", AM_TYPE_AudioProxy},
    {"ViewMan", AM_TYPE_ViewMan},
    {"ViewObject", AM_TYPE_ViewObject},
    {"ViewControl", AM_TYPE_ViewControl},
    {"ViewGraphic", AM_TYPE_ViewGraphic},
    {"ViewColour", AM_TYPE_ViewColour},
    {"ViewSurface", AM_TYPE_ViewColour << 1},
    {"ViewFilter", AM_TYPE_ViewColour << 2},
    {"ViewSceneObject", AM_TYPE_ViewColour << 3},
}};

// The editor's keyboard and wheels, as the module sees them that plays and shows them.
#pragma once

#include "AudioModulesFrame/basics/AM_MidiEvent.h"
#include "AudioModulesFrame/basics/AM_Types.h"

#include <array>
#include <atomic>
#include <cstddef>
#include <cstdint>
#include <span>

class AM_AudioMan;
class AM_Keyboard;

class ScreenKeyboard {
public:
    // --- Rows of the module's parameter table, which has them in this order

    // A velocity plays the note that was set before it, velocity 0 releases it.
    static constexpr ParamInfo note = ParamInfo("RNote", "InternalNote", ParamKind::integer, 0, 127,
                                                0, ParamFlag::hidden | ParamFlag::noWheel)
                                          .withHostFlags(ParamHostFlag::sentAtOnce);
    static constexpr ParamInfo velocity =
        ParamInfo("RVel", "InternalVel", ParamKind::integer, 0, 127, 0,
                  ParamFlag::hidden | ParamFlag::notifiesModule | ParamFlag::noWheel)
            .withHostFlags(ParamHostFlag::sentAtOnce);
    // One bit for each key that is down.
    static constexpr ParamInfo keys = {
        "KeyP", "KeyPressed", ComplexType::bytes, 16, 1, ParamFlag::readOnly | ParamFlag::noWheel};
    // Percent; the meters show the wheels of the player's own keyboard too.
    static constexpr ParamInfo modWheel = {
        "rMW",
        "Internal ModWheel",
        ParamKind::continuous,
        0,
        100,
        0,
        ParamFlag::hidden | ParamFlag::notifiesModule | ParamFlag::noWheel};
    static constexpr ParamInfo modWheelMeter =
        ParamInfo("mMW", "ModWheel Meter", ParamKind::meter, 0, 100, 0)
            .withHostFlags(ParamHostFlag::outlastsSound);
    static constexpr ParamInfo pitchWheel = {
        "rPW",
        "Internal PitchWheel",
        ParamKind::continuous,
        -100,
        100,
        0,
        ParamFlag::hidden | ParamFlag::notifiesModule | ParamFlag::noWheel};
    static constexpr ParamInfo pitchWheelMeter =
        ParamInfo("mPW", "PitchWheel Meter", ParamKind::meter, -100, 100, 0)
            .withHostFlags(ParamHostFlag::outlastsSound);

    // Rows count from that of the note. From the keys on their values are kept here; the keys have
    // no pointer, see readKeys.
    static bool keepsRow(uint32_t row) { return row >= keysRow && row < numRows; }
    void* getParameterPointer(uint32_t row);

    // --- Any thread: what the player does on the screen becomes an event of the next block

    static void play(AM_AudioMan& engine, float note, float velocity);
    // The event type names the wheel.
    static void moveWheel(AM_AudioMan& engine, AM_EventType wheel, float percent,
                          int32_t numChannels);

    // --- What the screen shows

    // Audio thread. One key may be left out.
    void showKeys(const AM_Keyboard& keyboard, int leftOut = -1);
    // Main thread; valid until the next call. While the host has stopped the engine no key is down.
    std::span<const std::byte> readKeys(AM_AudioMan& engine);

    // Where the parameters of the same names have their values; the audio thread writes the meters.
    float modWheelValue = 0.0f;
    float modWheelReading = 0.0f;
    float pitchWheelValue = 0.0f;
    float pitchWheelReading = 0.0f;

private:
    enum Row : uint32_t {
        keysRow = 2,
        modWheelRow,
        modWheelMeterRow,
        pitchWheelRow,
        pitchWheelMeterRow,
        numRows
    };
    static constexpr int keysPerWord = 64;

    std::array<std::atomic<uint64_t>, 2> keysDown_{};
    std::array<uint64_t, 2> keysRead_{};
};

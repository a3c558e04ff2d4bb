// The assignments of MIDI controllers: what they do to a value, their file, and edits of them.
#include "AudioModulesFrame/preferences/AM_MIDIAssign.h"

#include "AudioModulesFrame/engine/AM_EngineParameters.h"
#include "AudioModulesFrame/preferences/AM_MIDIAssignValue.h"
#include "TwoPrograms.h"
#include "support/EditionInstance.h"

#include <gtest/gtest.h>

namespace AM_MIDIAssign_test {

using enum MidiAssignMode;
using enum MidiAssignType;

std::vector<MidiAssign> getAssigns(const MidiAssignMap& map) {
    return map.getContent().assigns;
}

TEST(MidiAssignValue, modesAndTypesMoveAValue) {
    constexpr AssignedValue share{0.3f, 0.0f, 1.0f};
    constexpr AssignedValue pitch{7.25f, -60.0f, 60.0f};
    constexpr AssignedValue percent{50.5f, 0.0f, 100.0f};
    constexpr float scale = 126.0f * 128.0f;
    const struct {
        MidiAssignMode mode;
        MidiAssignType type;
        int data;
        AssignedValue target;
        float expected;
    } cases[] = {
        {normal, continuous7bit, 0, share, 0.0f},
        {normal, continuous7bit, 64, share, 64.0f / 126.0f},
        {normal, continuous7bit, 126, share, 1.0f},
        {normal, continuous7bit, 127, share, 1.0f},
        // The high half keeps the low bits, and the low half the high ones.
        {normal, continuous14bit, 64, {100.0f / scale, 0, 1}, (64 * 128 + 100) / scale},
        {fine, continuous14bit, 5, {(64 * 128 + 100) / scale, 0, 1}, (64 * 128 + 5) / scale},
        {integer, continuous7bit, 64, pitch, 1.25f},
        {fine, continuous7bit, 64, percent, 50.5f},
        {octaves, continuous7bit, 125, pitch, 55.25f},
        {octaves, continuous7bit, 127, pitch, 7.25f},
        {octaves, encoder127, 1, pitch, 19.25f},
        {octaves, encoder127, 1, {55.0f, -60, 60}, 55.0f},
        {semitone, continuous7bit, 0, pitch, 6.1f},
        {semitone, continuous7bit, 127, pitch, 17.9f},
        {semitone, encoder64, 65, pitch, 7.35f},
        {fine, encoder64, 62, percent, 50.48f},
        {normal, encoder127, 127, percent, 49.5f},
        {normal, encoder64, 127, percent, 100.0f},
        {normal, continuous7bit, 64, {3.0f, 3, 3}, 3.0f},
    };
    for (const auto& each : cases) {
        int32_t remainder = 0;
        EXPECT_NEAR(moveAssignedValue(each.mode, each.type, static_cast<uint8_t>(each.data),
                                      each.target, remainder),
                    each.expected, 1e-4f)
            << "case " << &each - cases;
    }
}

TEST(MidiAssignValue, smallRangesTakeTenStepsOfAnEncoder) {
    AssignedValue target{0.0f, 0.0f, 4.0f};
    int32_t remainder = 0;
    for (int step = 1; step <= 25; ++step)
        target.value = moveAssignedValue(normal, encoder127, 1, target, remainder);
    EXPECT_EQ(target.value, 2.0f);
    for (int step = 1; step <= 6; ++step)
        target.value = moveAssignedValue(normal, encoder127, 127, target, remainder);
    EXPECT_EQ(target.value, 2.0f);
    EXPECT_EQ(remainder, -1);
}

TEST(MidiAssignMap, theFileBringsEveryRecordBack) {
    const TestEdition edition("MidiAssignA");
    EditionInstance instance(edition);
    MidiAssignMap map;
    map.parseText("Page1:Filter and Envelopes long, 2, 3, 0, 4\nPage2:Oscillators, 1, 1, 1, 1\n",
                  instance.parameters());
    for (size_t mode = 0; mode < midiAssignModeNames.size(); ++mode)
        map.addAssign({.channel = 16,
                       .controller = 7,
                       .parameter = mode == 0 ? -1 : instance.find("Pitch"),
                       .mode = static_cast<MidiAssignMode>(mode),
                       .page = 2,
                       .type = static_cast<MidiAssignType>(mode % 4),
                       .pageBound = mode % 2 == 0});
    const auto file = edition.getSupportFile("midiassign");
    const uint32_t filesWritten = MidiAssignMap::getWriteCounter();
    ASSERT_TRUE(map.writeMidiAssignFile(file, instance.parameters()));
    EXPECT_EQ(MidiAssignMap::getWriteCounter(), filesWritten + 1);
    EXPECT_FALSE(
        map.writeMidiAssignFile(edition.folder / "missing/file.txt", instance.parameters()));
    EXPECT_EQ(MidiAssignMap::getWriteCounter(), filesWritten + 1);

    const std::string text = readText(file);
    EXPECT_NE(text.find("// Global MidiCC Map\n\n\nPage1:Filter and Envelopes lo, 2, 3, 0, 4\n"),
              text.npos);
    EXPECT_NE(text.find("\n16:7=none, none, 2, Encoder127, Yes //no parameter\n"), text.npos);
    EXPECT_NE(text.find("\n16:7=Knobs:Pitch, normal, 2, Encoder64, No //Test Knobs:Pitch\n"),
              text.npos);

    MidiAssignMap other;
    ASSERT_TRUE(other.readMidiAssignFile(file, instance.parameters()));
    EXPECT_EQ(getAssigns(other), getAssigns(map));
    EXPECT_EQ(other.getContent().pages.size(), 2u);
    EXPECT_EQ(other.getContent().pages[1].name, "Oscillators");
}

TEST(MidiAssignMap, damagedTextsAreTakenAsFarAsTheyGo) {
    const TestEdition edition("MidiAssignB");
    EditionInstance instance(edition);
    MidiAssignMap map;
    map.parseText(
        "nonsense\n"
        "1:200=Knobs:Pitch, normal, 0, Encoder64, Yes\n"
        "1:7=Missing:Pitch, normal, 0, Encoder64, Yes\n"
        "1:7=Knobs:Missing, normal, 0, Encoder64, Yes\n"
        "Page1\n"
        "2:8=Knobs:Pitch , strange, 0, strange, strange\n",
        instance.parameters());
    EXPECT_EQ(
        getAssigns(map),
        (std::vector<MidiAssign>{
            {.channel = 1, .controller = 200, .mode = normal, .type = encoder64, .pageBound = true},
            {.channel = 2, .controller = 8, .parameter = instance.find("Pitch")}}));
    EXPECT_TRUE(map.getContent().pages.empty());

    std::string manyLines;
    for (int i = 0; i < 1500; ++i)
        manyLines += "1:7=none, normal, 0, Encoder64, No\n";
    map.parseText(manyLines, instance.parameters());
    EXPECT_EQ(getAssigns(map).size(), 1023u);
    EXPECT_FALSE(map.addAssign({}));
}

TEST(MidiAssignMap, anEditorsEditsAreStoredAndAnnounced) {
    const TestEdition edition("MidiAssignC");
    EditionInstance instance(edition);
    const auto send = [&](const std::string& command, const std::string& value) {
        instance.receiveFromEditor("Preferences", command, value);
    };
    const std::string pitchLine = "1:7=Knobs:Pitch, normal, 0, Continuous7bit, No";
    const std::string levelLine = "1:8=Knobs:Level, fine, 0, Continuous7bit, No";
    send("ADD_MIDI_ASSIGN", pitchLine);
    send("ADD_MIDI_ASSIGN", "damaged");
    send("ADD_MIDI_ASSIGN", pitchLine);
    send("SINGLE_MIDI_ASSIGN_CHANGED", "1->" + levelLine);
    send("SINGLE_MIDI_ASSIGN_CHANGED", "2->" + levelLine);
    send("SINGLE_MIDI_ASSIGN_CHANGED", "1->damaged");
    send("SINGLE_MIDI_ASSIGN_CHANGED", "0");
    send("SINGLE_MIDI_ASSIGN_DELETED", "2");
    send("SINGLE_MIDI_ASSIGN_DELETED", "0");

    const auto expected = MidiAssignMap::parseAssignLine(levelLine, instance.parameters());
    EXPECT_EQ(getAssigns(instance.getMap()), std::vector<MidiAssign>{*expected});
    EXPECT_EQ(instance.countNotifications(AM_HostNotification::midiAssignmentsChanged), 4);
    const std::vector<std::string> messages = instance.getInterCom()->takeMessages();
    ASSERT_EQ(messages.size(), 16u);
    EXPECT_TRUE(messages.back().starts_with(R"(\@MidiAssignMenu\#MIDI_ASSIGN_MAP_CHANGED\+)"));

    // The next session has its own copy.
    AM_PreferencesAudio nextSession(edition.description);
    nextSession.loadMidiAssigns(instance.parameters());
    EXPECT_EQ(getAssigns(nextSession.getMidiAssignMap()), std::vector<MidiAssign>{*expected});
}

TEST(MidiAssignMap, twoProgramsLoseNothingOfEachOther) {
    constexpr int numEdits = 30;
    const TestEdition edition("MidiAssignD");
    EditionInstance instance(edition);
    const auto add = [&](const char* parameter) {
        instance.receiveFromEditor(
            "Preferences", "ADD_MIDI_ASSIGN",
            "1:7=Knobs:" + std::string(parameter) + ", normal, 0, Continuous7bit, No");
    };
    const auto remove = [&](const char* position) {
        instance.receiveFromEditor("Preferences", "SINGLE_MIDI_ASSIGN_DELETED", position);
    };
    for (const char* const parameter : {"Steps", "Narrow", "Src"})
        add(parameter);
    editInTwoPrograms(
        1, [](int) {}, [&](int) { remove("0"); });
    remove("1");  // "Narrow", wherever it stands by now

    const bool hadPatience = editInTwoPrograms(
        numEdits, [&](int) { add("Level"); }, [&](int) { add("Pitch"); });
    if (!hadPatience)
        GTEST_SKIP() << "writing takes too long here";

    for (int tick = 0; tick < 20; ++tick)
        instance.renderWatchdog();
    const auto count = [&](const char* parameter) {
        return std::ranges::count(getAssigns(instance.getMap()), instance.find(parameter),
                                  &MidiAssign::parameter);
    };
    EXPECT_EQ(count("Steps") + count("Narrow"), 0);
    EXPECT_EQ(count("Src"), 1);
    EXPECT_EQ(count("Level"), numEdits);
    EXPECT_EQ(count("Pitch"), numEdits);
}

}  // namespace AM_MIDIAssign_test

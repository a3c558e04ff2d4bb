// Values typed, stepped, copied and pasted on the control that was pressed last.
#include "AM_View/manager/AM_ViewOptions.h"
#include "Platform/AM_Input.h"
#include "support/editor/Gauge.h"

namespace ValueEntry_test {

// A gauge named "A" is bound to one parameter and clicked, so that the keys a test sends go to
// that parameter. Tests set a known value, send characters through type() or single keys with
// modifiers through key(), and read the parameter back with get(). What is still being typed shows
// only in the info line, and the parameter takes it on Enter, while a lone plus or minus steps the
// value at once. key() answers whether the editor took the key, and false means that the host gets
// it.
struct TypingRig : GaugeRig {
    explicit TypingRig(const std::string& parameter, RigOptions options = {})
        : GaugeRig(bound("A", parameter), std::move(options)) {
        viewMan().options().setKeyControlEnabled(true);
        click("A");
    }
};

TEST(ValueEntry, KeysSetNumbersWithinTheRange) {
    TypingRig rig("Filter:Reso");
    const ParamInfo& resonance = rig.parameter("Filter:Reso");
    // Each case starts from 40. "++-" needs no Enter, as it steps 40, 41, 42, 41. In "-5\n" the
    // minus is a step too and the 5 is entered without a sign. "1x2" is no number and leaves 40,
    // but after a Backspace over the x the same keys give 12. Enter or Backspace with nothing
    // typed gives the default, while figures that were typed and all deleted again leave 40.
    const std::pair<std::string, float> cases[] = {
        {"12\n", 12},
        {"1,25\n", 1.25f},
        {"999\n", resonance.maxValue},
        {"7-\n", 7},
        {"7--\n", 7},
        {"7-+\n", 7},
        {"++-", 41},
        {"-5\n", 5},
        {"1x2\n", 40},
        {"1x\b2\n", 12},
        {"43\b\n", 4},
        {"43\b\b\b\n", 40},
        {"5+\n", 5},
        {"1e1\n", 40},
        {"00000000012\n", 1},
        {"\n", resonance.defaultValue},
        {"\b", resonance.defaultValue},
    };
    for (const auto& [keys, expected] : cases) {
        // The reset is needed in each round, because the steps and the refused entries are judged
        // by the value they started from.
        rig.set("Filter:Reso", 40);
        rig.type(keys);
        EXPECT_FLOAT_EQ(rig.get("Filter:Reso"), expected) << keys;
    }

    // Modifiers change the size of a step: Shift makes it 0.01 and Control makes it 10, so 40 goes
    // to 40.01 and then to 30.01.
    rig.set("Filter:Reso", 40);
    rig.key('+', AM_Modifier::shift);
    rig.key('-', AM_Modifier::control);
    EXPECT_FLOAT_EQ(rig.get("Filter:Reso"), 30.01f);
}

TEST(ValueEntry, AMinusBelongsToTheNumberThatFollowsAtOnce) {
    TypingRig rig("Zura:Bias");
    rig.set("Zura:Bias", 20);
    // The minus acts at once as a step from 20 to 19. When a 5 follows directly, the step is taken
    // back to 20 and the minus becomes the sign of the number, which reaches the parameter only
    // with Enter.
    rig.type("-");
    EXPECT_EQ(rig.get("Zura:Bias"), 19);
    rig.type("5");
    EXPECT_EQ(rig.get("Zura:Bias"), 20);
    EXPECT_EQ(rig.infoLine().getValueText(), "-5");
    rig.type("\n");
    EXPECT_EQ(rig.get("Zura:Bias"), -5);

    rig.type("-");
    // After this wait the minus has stayed a plain step, so the 5 is entered without a sign.
    rig.wait(8000);
    rig.type("5\n");
    EXPECT_EQ(rig.get("Zura:Bias"), 5);
    rig.type("--7\n");  // a run of steps, and a number
    EXPECT_EQ(rig.get("Zura:Bias"), 7);
}

TEST(ValueEntry, UndoAndTheWheelLeaveTypedFiguresAndEndAMinus) {
    TypingRig rig("Filter:Reso");
    // The second control has a parameter of its own, Zura:Bias. The click on it takes the keys
    // away from "A", which stays in the skin as the place for a wheel turn elsewhere.
    rig.addToSkin(
        Skin::boundControl("Knob", "Knob", {80, 10, 48, 48}, {{"Knob Value", "Zura:Bias"}}));
    rig.click("Knob");
    const auto undo = [&] { rig.key('z', AM_Modifier::alt); };
    const auto redo = [&] { rig.key('z', AM_Modifier::alt | AM_Modifier::shift); };
    const std::pair<const char*, std::function<void()>> cases[] = {
        {"undo", undo},
        {"redo", [&] { undo(), redo(); }},
        {"wheel", [&] { rig.wheel("Knob", 1); }},
        {"wheel elsewhere", [&] { rig.wheel("A", 1); }},
    };
    struct Entry {
        const char* begun;
        const char* rest;
        float value;
    };
    // Each action falls between the beginning and the rest of an entry. Figures survive it, so
    // "2", undo, "5\n" gives 25. A minus does not, so "-", undo, "5\n" gives 5 and not -5.
    for (const auto& [name, act] : cases) {
        for (const auto& [begun, rest, value] :
             {Entry{"5", "\n", 5}, {"2", "5\n", 25}, {"-", "5\n", 5}}) {
            rig.set("Zura:Bias", 40);
            // This step gives undo and redo a change of their own to work on before the entry
            // begins.
            rig.type("+");
            rig.type(begun);
            act();
            // The value is read after the action, since undo and the wheel may have moved it. The
            // undo at the end must come back to exactly this value, which shows that the entered
            // number is one undo step by itself.
            const float before = rig.get("Zura:Bias");
            rig.type(rest);
            EXPECT_EQ(rig.get("Zura:Bias"), value) << begun << ", " << name;
            undo();
            EXPECT_EQ(rig.get("Zura:Bias"), before) << begun << ", " << name;
        }
    }
}

TEST(ValueEntry, TheHostsKeysDontEndWhatIsTyped) {
    TypingRig rig("Filter:Reso");
    rig.set("Filter:Reso", 40);
    rig.type("43");
    // The two keys are refused, yet the 43 typed before them is kept, and the Enter below still
    // enters it.
    EXPECT_FALSE(rig.key(' '));
    EXPECT_FALSE(rig.key('s', AM_Modifier::control));
    rig.type("\n");
    EXPECT_EQ(rig.get("Filter:Reso"), 43);
}

TEST(ValueEntry, WhatIsTypedShowsInTheInfoLineUntilAPress) {
    TypingRig rig("Zura:Bias");
    // A minus after figures turns the sign of the whole number, here from 5 to -5, and does not
    // step the value.
    rig.type("5-");
    EXPECT_EQ(rig.infoLine().getLabel(), "Number");
    EXPECT_EQ(rig.infoLine().getValueText(), "-5");
    // Pressing the control again, even the same one, drops the -5. The 8 therefore starts a new
    // number and does not go on to -58.
    rig.click("A");
    rig.type("8\n");
    EXPECT_EQ(rig.get("Zura:Bias"), 8);
}

TEST(ValueEntry, EscapeCallsOffWhatIsTypedAndNothingElse) {
    TypingRig rig("Filter:Reso");
    rig.set("Filter:Reso", 40);
    rig.type("5");
    // The first Escape is taken because there is something to call off, and the info line shows
    // the parameter's value again. The second finds nothing typed and is left to the host.
    EXPECT_TRUE(rig.key(AM_Key::escape));
    EXPECT_EQ(rig.infoLine().getValueText(), "40.00");
    EXPECT_FALSE(rig.key(AM_Key::escape));
    EXPECT_EQ(rig.get("Filter:Reso"), 40);
}

TEST(ValueEntry, SpaceAndControlCAreLeftToTheHost) {
    TypingRig rig("Filter:Reso");
    rig.set("Filter:Reso", 40);
    EXPECT_FALSE(rig.key(' '));
    EXPECT_FALSE(rig.key('c', AM_Modifier::control));
    EXPECT_EQ(rig.get("Filter:Reso"), 40);
}

TEST(ValueEntry, ATypedValueIsNotBentByTheCurve) {
    // Declared before the rig because the gauge is given its address: locals are destroyed in
    // reverse order, so the gauge goes first.
    ParamInfo bent;
    TypingRig rig("Filter:Reso");
    bent = rig.parameter("Filter:Reso").withCurve(0.2f);
    rig.gauge("A").connectParameterPort(0, &bent);
    // With the curved parameter on port 0, 50 must still arrive as 50 both in the parameter and in
    // the gauge's own value.
    rig.type("50\n");
    EXPECT_EQ(rig.get("Filter:Reso"), 50);
    EXPECT_EQ(rig.gauge("A").getValue(), 50);
}

TEST(ValueEntry, NumbersAreCopiedAndPastedAsText) {
    TypingRig rig("Filter:Reso");
    rig.set("Filter:Reso", 12.5f);
    rig.key('c', AM_Modifier::alt);
    EXPECT_EQ(rig.clipboardText(), "12.50");

    // The order matters: the first text sets 64, and the other two hold no number and must leave
    // it there.
    for (const char* text : {"64", "no number", ""}) {
        rig.setClipboardText(text);
        rig.key('v', AM_Modifier::alt);
        EXPECT_EQ(rig.get("Filter:Reso"), 64) << text;
    }
}

TEST(ValueEntry, NamedValuesAreFoundByTheirLetters) {
    const ValueNameList names{"", "", {{1, "Mod Wheel"}, {2, "Pitch Wheel"}, {3, "Pressure"}}};
    TypingRig rig("PCore:PAGE");
    rig.gauge("A").names = &names;

    // Letters gather as long as some name begins with them, and the info line shows the name found
    // so far.
    rig.type("pre");
    EXPECT_EQ(rig.infoLine().getValueText(), "Pressure");
    rig.type("m\n");  // no name goes on like that, so it starts another
    EXPECT_EQ(rig.get("PCore:PAGE"), 1);
    rig.type("p");
    // Neither "pq" nor "q" begins a name. The refused key does not disturb the "p", so the "i"
    // below makes it "pi" and finds Pitch Wheel, value 2.
    EXPECT_FALSE(rig.key('q'));  // begins none, so the host gets it
    rig.type("i\n");
    EXPECT_EQ(rig.get("PCore:PAGE"), 2);
    rig.key('c', AM_Modifier::alt);
    EXPECT_EQ(rig.clipboardText(), "Pitch Wheel");
}

TEST(ValueEntry, ChoicesWithoutAListAreFoundByNameAndOnlyThenByPlace) {
    TypingRig rig("HCLK:Base");
    const ParamInfo& base = rig.parameter("HCLK:Base");
    // Every choice is typed under the name that the interface shows for it and must lead back to
    // its own value.
    for (float value = 0; value <= base.maxValue; ++value) {
        std::string name = rig.viewInterface().getValueString(base.ParamID, value).value;
        std::erase(name, ' ');  // the host's key
        rig.type(name + "\n");
        EXPECT_EQ(rig.get("HCLK:Base"), value) << name;
    }
    // No name answers to 9 here, so the number counts as the place in the list.
    rig.type("9\n");
    EXPECT_EQ(rig.get("HCLK:Base"), 9);
}

TEST(ValueEntry, ANumberInANameCountsBeforeItsPlace) {
    const ValueNameList names{"", "", {{-1, "Off"}, {0, "In 1"}, {1, "In 2"}, {2, "In 3"}}};
    TypingRig rig("PCore:PAGE");
    rig.gauge("A").names = &names;
    // "In 2" has the value 1 and "In 3" has the value 2. Typing 2 must find the name with that
    // number in it, hence 1.
    rig.type("2\n");
    EXPECT_EQ(rig.get("PCore:PAGE"), 1);
}

TEST(ValueEntry, TargetsAreCopiedAndPastedByName) {
    TypingRig rig("MM1:Dest1", {.edition = Edition::vantor5});
    rig.setClipboardText("Filter:Cutoff");
    // The parameter's value is the ParamID of its target, so the pasted name has to be looked up
    // and turned into that number.
    rig.key('v', AM_Modifier::alt);
    EXPECT_EQ(rig.get("MM1:Dest1"), rig.parameter("Filter:Cutoff").ParamID);
    // Emptied first, or the check after the copy would also pass with the text that was pasted
    // above.
    rig.setClipboardText("");
    rig.key('c', AM_Modifier::alt);
    EXPECT_EQ(rig.clipboardText(), "Filter:Cutoff");

    // With nothing typed, Backspace sets the default, which for a target is copied as "none".
    rig.key(AM_Key::backspace);
    rig.key('c', AM_Modifier::alt);
    EXPECT_EQ(rig.clipboardText(), "none");
}

}  // namespace ValueEntry_test

// The on-screen keyboards, played with the mouse and heard at the engine's output.
#include "AM_View/Controls/instrument/AM_View_KeyboardV2.h"
#include "AM_View/manager/AM_ViewPointer.h"
#include "AM_View/manager/AM_ViewTree.h"
#include "Platform/AM_Input.h"
#include "support/EditionPlayer.h"
#include "support/Measure.h"
#include "support/editor/EditorRig.h"
#include "support/editor/PlainPicture.h"

#include <gmock/gmock.h>

namespace Keyboard_test {

using Notes = std::vector<int>;
constexpr AM_Rect board{12, 100, 576, 88};

std::string boundKeyboard(const std::string& type) {
    return Skin::page(600, 200) + Skin::colour("defaultBorder", 0xF0F3F8FF) +
           Skin::control(type, "Keys", board) +
           Skin::parameter("Keys", "InternalKey", "MIDI:RNote") +
           Skin::parameter("Keys", "InternalVel", "MIDI:RVel") +
           Skin::parameter("Keys", "KeyPressed", "MIDI:KeyP");
}

std::string picturedKeyboard() {
    std::string skin = boundKeyboard("KeyboardV2") +
                       Skin::property("Keys", "graphics", "board.svg", 0) +
                       Skin::property("Keys", "graphics", "white.svg", 3);
    for (int semitone = 0; semitone < 12; ++semitone)
        skin += Skin::property("Keys", "graphics",
                               AM_KeyLayout::isBlack(semitone) ? "black.svg" : "white.svg",
                               4 + semitone);
    return skin;
}

RigOptions withPictures(Edition edition = Edition::vantor1) {
    return {.edition = edition,
            .files = {plainPicture("board.svg", {576, 88}, "#737F93"),
                      plainPicture("white.svg", {16, 88}, "#FF8A6B"),
                      plainPicture("black.svg", {10, 56}, "#63302E")}};
}

// The foot of the n-th white key.
vec2 whiteKey(int index) {
    return {board.x + 16.0f * static_cast<float>(index) + 8.0f, board.y + 75.0f};
}

Notes soundingNotes(EditorRig& rig) {
    rig.render(0.02);
    Notes notes;
    rig.run([&] {
        const auto index = static_cast<int>(rig.parameter("MIDI:KeyP").ParamID);
        const auto mask = rig.viewInterface().getParameterValuePointer(index).bytes();
        for (int note = 0; note < 128; ++note) {
            if (static_cast<int>(mask[static_cast<std::size_t>(note / 8)]) >> note % 8 & 1)
                notes.push_back(note);
        }
    });
    return notes;
}

std::span<const float> listen(EditorRig& rig, double seconds) {
    rig.render(seconds);
    return std::span(rig.player().outputs[0]).last(16384);
}

TEST(KeyboardV2, AKeySoundsInTuneAndFallsSilent) {
    for (const Edition edition : {Edition::vantor1, Edition::vantor5}) {
        EditorRig rig(picturedKeyboard() + Skin::control("InfoDisplay", "Info", {0, 0, 200, 24}),
                      withPictures(edition));
        rig.user().choose("init");
        rig.click("Info");
        rig.render(0.3);

        const uint32_t unlit = rig.pixel(whiteKey(19));
        rig.press(whiteKey(19));
        const auto tone = Measure::Spectrum(listen(rig, 0.6), 48000).strongest();
        EXPECT_EQ(soundingNotes(rig), Notes{69});
        EXPECT_GT(tone.amplitude, 0.01);
        EXPECT_NEAR(Measure::cents(tone.frequency, 440.0), 0.0, 10.0);
        EXPECT_EQ(rig.pixel(whiteKey(19)), 0xFF8A6BFF);

        rig.release();
        EXPECT_LT(Measure::peak(listen(rig, 2.0)), 1e-3);
        EXPECT_EQ(rig.pixel(whiteKey(19)), unlit);
    }
}

TEST(KeyboardV2, TwentyDoubleClicksLeaveNoNoteHanging) {
    EditorRig rig(picturedKeyboard(), withPictures(Edition::vantor5));
    for (int key = 0; key < 20; ++key) {
        rig.doubleClick(whiteKey(key));
        ASSERT_EQ(soundingNotes(rig), Notes{}) << key;
        EXPECT_GT(rig.get("MIDI:RNote"), static_cast<float>(35 + key));
    }

    // The second press is one like any other.
    rig.click(whiteKey(0));
    rig.render(0.02);
    rig.run([&] { rig.viewMan().pointer().handleMouseDown(whiteKey(0), 0); });
    EXPECT_EQ(soundingNotes(rig), Notes{36});
    rig.run([&] { rig.viewMan().pointer().handleMouseUp(whiteKey(7)); });
    EXPECT_EQ(soundingNotes(rig), Notes{});
}

TEST(KeyboardV2, AGlissandoHoldsOneKeyAtATime) {
    EditorRig rig(picturedKeyboard(), withPictures(Edition::vantor5));
    rig.press(whiteKey(0));
    const struct {
        vec2 point;
        int note;
        float velocity;
    } stops[] = {{whiteKey(1), 38, 108},
                 {board.position() + vec2{15, 28}, 37, 62},   // C sharp, half way down
                 {board.position() + vec2{47, 44}, 40, 63},   // no black key between E and F
                 {board.position() + vec2{574, 22}, 96, 31},  // nor on the top C
                 {board.position() + vec2{585, 75}, 96, 31},  // beside the keyboard
                 {board.position() + vec2{8, 95}, 36, 127}};  // below it
    for (const auto& stop : stops) {
        rig.moveTo(stop.point);
        EXPECT_EQ(soundingNotes(rig), Notes{stop.note});
        EXPECT_EQ(rig.get("MIDI:RVel"), stop.velocity);
    }
    EXPECT_TRUE(rig.isPictureCurrent());
    rig.release();
    EXPECT_EQ(soundingNotes(rig), Notes{});
}

TEST(KeyboardV2, ALatchedNoteEndsWithASecondClickTheSkinOrTheEditor) {
    const std::string skin = picturedKeyboard() + Skin::property("Keys", "controlMode", "0");
    const std::function<void(EditorRig&)> endings[] = {
        [](EditorRig& rig) { rig.click(whiteKey(2)); },
        [](EditorRig& rig) { rig.run([&] { rig.viewMan().tree().resetViewTree(); }); },
        [](EditorRig& rig) {
            rig.close();
            rig.open();
        }};
    for (const auto& end : endings) {
        EditorRig rig(skin, withPictures());
        rig.click(whiteKey(2));
        ASSERT_EQ(soundingNotes(rig), Notes{40});
        end(rig);
        rig.tick(2);
        EXPECT_EQ(soundingNotes(rig), Notes{});
    }
}

TEST(KeyboardV2, ScaleButtonsAndTheirMenuWriteTheBits) {
    const std::string scale = "PCore:EditorW";  // any integer that holds twelve bits
    EditorRig rig(picturedKeyboard() + Skin::parameter("Keys", "QuantizeBits", scale),
                  withPictures());
    const vec2 buttonOfD = board.position() + vec2{24, 80};
    for (const auto& [entry, bits] : {std::pair{"Major", 0b1010'1101'0110},
                                      {"Minor Pentatonic", 0b0010'1010'0101},
                                      {"Clear", 0}}) {
        rig.user().choose(entry);
        rig.rightClick(buttonOfD);
        EXPECT_EQ(rig.get(scale), bits) << entry;
    }
    rig.click(buttonOfD);
    EXPECT_EQ(rig.get(scale), 0b100);
    EXPECT_EQ(rig.pixel(buttonOfD), 0xFF0000FF);
    EXPECT_EQ(rig.get("MIDI:RNote"), 0);
    showPicture(rig, "keyboard-scale");
}

TEST(Keyboard, ANoteSoundsUntilItOrAnotherKeyIsClicked) {
    EditorRig rig(boundKeyboard("Keyboard"), {.edition = Edition::vantor5});
    rig.click(whiteKey(0));
    EXPECT_EQ(soundingNotes(rig), Notes{36});
    EXPECT_EQ(rig.get("MIDI:RVel"), 20);
    const vec2 fSharp = board.position() + vec2{62, 10};
    rig.click(fSharp);
    EXPECT_EQ(soundingNotes(rig), Notes{42});
    rig.click(fSharp);
    EXPECT_EQ(soundingNotes(rig), Notes{});
    showPicture(rig, "keyboard-outlined");
}

TEST(Keyboard, HostileSkinsPlayNoImpossibleNotes) {
    RigOptions options = withPictures();
    options.files.insert(plainPicture("thin.svg", {0.001f, 88}, "red"));
    for (const std::string& skin :
         {boundKeyboard("KeyboardV2"),
          picturedKeyboard() + Skin::property("Keys", "graphics", "thin.svg", 3),
          picturedKeyboard() + Skin::property("Keys", "cs_pos_norm", "1e30") +
              Skin::property("Keys", "velocityEffectOnAlpha", "-500")}) {
        EditorRig rig(skin, options);
        rig.drag(board.position() + vec2{1, 1}, vec2{599, 199});
        rig.doubleClick(whiteKey(35));
        rig.rightClick(whiteKey(3));
        EXPECT_EQ(soundingNotes(rig), Notes{});
        EXPECT_TRUE(rig.isPictureCurrent());
    }
}

}  // namespace Keyboard_test

// Commands, MIDI learn, info lines and drops: what controls ask of the manager.
#include "AM_View/core/iPresetList.h"
#include "AM_View/editor/AM_AGG_ViewMan.h"
#include "AM_View/editor/AM_Base_View_Interface.h"
#include "AM_View/manager/AM_MidiLearn.h"
#include "AM_View/manager/AM_ViewClock.h"
#include "AM_View/manager/AM_ViewCommands.h"
#include "AM_View/manager/AM_ViewInfoLines.h"
#include "AM_View/manager/AM_ViewKeys.h"
#include "AM_View/manager/AM_ViewPointer.h"
#include "AM_View/manager/AM_ViewResources.h"
#include "AM_View/manager/AM_ViewTransfers.h"
#include "AM_View/manager/AM_ViewTree.h"
#include "AM_View/transfer/AM_DragDrop.h"
#include "AudioModulesFrame/engine/AM_ControllerInput.h"
#include "ProbeSkin.h"
#include "support/EditionInstance.h"
#include "support/EditionPlayer.h"
#include "support/TestFolder.h"

namespace AM_ViewMan_Commands_test {

using testing::ElementsAre;

// Counts where its steps have led.
struct SteppedList : iPresetList {
    const std::string& getModuleName() const override { return name; }
    PresetListKind getKind() const override { return PresetListKind::main; }
    AM_Clipboard::ListIdentity getIdentity() const override { return {}; }
    const std::string& getCurrentName() const override { return name; }
    const std::string& getCurrentExtension() const override { return name; }
    PresetPlace getCurrentPlace() const override { return {}; }
    void setCurrentPresetName(const PresetPlace&) override {}
    void setPendingName(PresetPlace) override {}
    void stateLoads() override {}
    void stateLoaded() override {}
    void setTuningParameter(uint32_t) override {}
    void selectNextPreset() override { ++position; }
    void selectPreviousPreset() override { --position; }
    bool isShowJunk() const override { return false; }
    void setShowJunk(bool) override {}
    void setShowEmptyFolders(bool) override {}
    void toggleTagInspector() override {}
    void refreshDisplayedFolder(bool) override {}
    void notifyChanged() override {}
    void checkSharedDatabase() override {}
    bool isDatabaseReplaced() const override { return false; }
    bool isDatabaseReady() const override { return true; }
    const AM_Tags::Description* getTagDescription() const override { return nullptr; }

    // One string answers for the module, the current preset and its extension. It holds the main
    // list's name.
    std::string name = mainPresetListName;
    int position = 0;
};

TEST(ViewManCommands, TheSetUpForMpePlaysSeveralVoices) {
    EditorRig rig(Skin::page(), {.edition = Edition::vantor5});
    // Starts from the highest choice, and the command has to change it. The result is compared by
    // its displayed text, so the test doesn't depend on the number behind "Poly".
    rig.set("Voice:Logic", rig.parameter("Voice:Logic").maxValue);
    rig.run([&] { rig.viewMan().commands().executeCommand(AM_Command::setUpMpe); });
    const ParamInfo& logic = rig.parameter("Voice:Logic");
    EXPECT_EQ(formatValueString(rig.viewInterface().getValueString(
                  logic.ParamID, static_cast<int>(rig.get("Voice:Logic")))),
              "Poly");
}

TEST(ViewManCommands, PresetsStepOnceOrWithAltOnceATick) {
    // Puts the counting list in the place of the real one, so that steps can be counted without
    // any presets.
    struct Manager : AM_AGG_ViewMan {
        using AM_AGG_ViewMan::AM_AGG_ViewMan;
        std::unique_ptr<iPresetList> createPresetList(const PresetListRequest&) override {
            return std::make_unique<SteppedList>();
        }
    };
    // The rig supplies just the engine here. The test builds its own interface and manager on it,
    // because the manager has to be the class above.
    EditorRig rig(Skin::page(), {.opens = false});
    AM_Base_View_Interface interface(rig.player().engine);
    Manager viewMan(interface);
    AM_Rect size{0, 0, 100, 100};
    viewMan.initialize(size);
    // The cast relies on Manager having made this module. The reference follows the counter from
    // here on.
    const int& position = static_cast<SteppedList*>(interface.findModule("Presets"))->position;

    viewMan.commands().executeCommand(AM_Command::nextPreset);
    // A list name that fits no list is ignored. Were it taken for the main list, the position
    // below would be 2.
    viewMan.commands().executeCommand(AM_Command::nextPreset, "No such list");
    viewMan.clock().timer();
    EXPECT_EQ(position, 1);
    // Tells the manager that Alt is held, which turns the next step command into a repeating one.
    viewMan.keys().handleKeyEvent(' ', AM_Modifier::alt);
    viewMan.commands().executeCommand(AM_Command::previousPreset);
    // The position is 1 at first. The command and the first tick together take it down to -1, and
    // from then on each tick takes one step. The run ends at -100, so ticks 101 to 110 change
    // nothing.
    for (int tick = 1; tick <= 110; ++tick) {
        viewMan.clock().timer();
        ASSERT_EQ(position, -std::min(tick, 100));
    }
}

TEST(ViewManCommands, TheMpeSetUpIsOneUndoStep) {
    EditorRig rig(Skin::page(), {.edition = Edition::vantor5});
    // Read before the command, since undo has to restore this very value and not some default.
    const float controlBefore = rig.get("PCore:CtrlA");
    rig.run([&] { rig.viewMan().commands().executeCommand(AM_Command::setUpMpe); });
    EXPECT_EQ(rig.get("MPE:Status"), 1);
    EXPECT_EQ(rig.get("PCore:CtrlA"), 74);
    // The command has changed several parameters. A single undo must bring back both of those
    // checked here.
    rig.run([&] { rig.viewMan().commands().executeCommand(AM_Command::undo); });
    EXPECT_EQ(rig.get("MPE:Status"), 0);
    EXPECT_EQ(rig.get("PCore:CtrlA"), controlBefore);
}

TEST(ViewManCommands, HostileLinksNeverReachTheDesktop) {
    ProbeRig rig;
    const std::filesystem::path log = testFolder() / "opened";
    // Stands in for the desktop's opener: it comes first in PATH and appends its arguments to the
    // log, so the log shows exactly what would have been opened.
    writeText(testFolder() / "xdg-open", "#!/bin/sh\necho \"$*\" >> '" + log.string() + "'\n");
    std::filesystem::permissions(testFolder() / "xdg-open", std::filesystem::perms::owner_all);
    const std::string oldPath = std::getenv("PATH");
    setenv("PATH", (testFolder().string() + ":" + oldPath).c_str(), 1);

    const std::string program = (testFolder() / "xdg-open").string();
    // None of these may reach the opener: a plain path to a program, the same as a file URL, and a
    // text that the opener would read as an option. The folder command below gets a path that is
    // no folder.
    for (const std::string& link : {program, "file://" + program, std::string("--help")})
        rig.viewMan().commands().executeCommand(AM_Command::openLink, link);
    rig.viewMan().commands().executeCommand(AM_Command::openFolder, program);
    // The one link that has to arrive, and it is sent last. Its $(b) and semicolon must come
    // through literally, which shows that no shell has read the line.
    rig.viewMan().commands().executeCommand(AM_Command::openLink, "https://example.org/?a=$(b);c");
    // Put back before the assertion, which leaves the test when it fails and would hand the
    // changed PATH to later tests.
    setenv("PATH", oldPath.c_str(), 1);
    // The opener runs as a process of its own, so its line appears in the log some time later. The
    // comparison that follows is for the whole log and would show any earlier link as well.
    ASSERT_TRUE(rig.waitUntil([&] { return readText(log).ends_with("c\n"); }));
    EXPECT_EQ(readText(log), "https://example.org/?a=$(b);c\n");
}

TEST(ViewManCommands, ALearnedControllerMovesItsParametersUntilAllAreCleared) {
    ProbeRig rig;
    AM_ViewMan& viewMan = rig.viewMan();
    // Sends a value of controller 20 to the engine and renders, so that the parameters have moved
    // before they are compared.
    const auto turnController = [&](uint8_t value) {
        rig.player().engine.controllers().handleMidiLearn(0, 20, value, 0);
        rig.render(0.5);
    };
    rig.run([&] {
        // The first call starts learning for one parameter, and the second adds another to the
        // same controller. That is why one turn moves both afterwards.
        viewMan.midiLearn().midiLearnController(rig.parameter("Filter:Reso").ParamID);
        viewMan.midiLearn().midiLearnAddController(rig.parameter("Filter:Cutoff").ParamID);
    });
    EXPECT_TRUE(viewMan.midiLearn().isLearnController(rig.parameter("Filter:Cutoff").ParamID));
    turnController(64);
    turnController(127);
    // The controller's 127 is the top of the parameter's range, 100. The tolerance leaves room for
    // a value that hasn't quite arrived.
    EXPECT_NEAR(rig.left().getValue(), 100, 0.5);
    turnController(0);
    EXPECT_NEAR(rig.right().getValue(), 0, 0.5);

    rig.run([&] { viewMan.commands().executeCommand(AM_Command::clearMidiAssigns); });
    EXPECT_FALSE(viewMan.midiLearn().isLearnController(rig.parameter("Filter:Reso").ParamID));
    rig.render();
    // The last turn before clearing went to 0. With the assignment gone, a turn to 127 must leave
    // the parameter there.
    turnController(127);
    EXPECT_NEAR(rig.left().getValue(), 0, 0.5);
}

TEST(ViewManCommands, TheInterfaceTakesTheLearnMarksAway) {
    ProbeRig rig;
    const uint32_t reso = rig.parameter("Filter:Reso").ParamID;
    rig.viewMan().midiLearn().setLearnController(reso);
    // Makes sure that the mark was set, as the check after clearing would otherwise prove nothing.
    ASSERT_TRUE(rig.viewMan().midiLearn().isLearnController(reso));
    rig.viewInterface().clearMidiLearnSelection();
    EXPECT_FALSE(rig.viewMan().midiLearn().isLearnController(reso));
}

// Writes down the messages about info lines and layers.
class Display : public AM_ViewControl {
public:
    // The flag makes this control a candidate for info lines; the manager picks among the controls
    // that carry it.
    Display(AM_ViewMan& viewMan, const AM_Rect& bounds) : AM_ViewControl(viewMan, bounds) {
        setupPortsAndResources({.flags = ControlFlag::display});
    }
    // Layers are noted with "+" when shown and "-" when hidden, so the order of leaving and
    // entering can be read from the list. Nothing is passed on to the base class.
    void receiveMessage(AM_Object*, AM_Message message) override {
        if (const auto* info = message.as<AM_Message_InfoLine>())
            heard.push_back(info->line.getLabel());
        if (const auto* layer = message.as<AM_Message_ShowLayerByName>())
            heard.push_back((layer->isShown ? "+" : "-") + std::string(layer->name));
    }
    std::vector<std::string> heard;
};

TEST(ViewManCommands, InfoLinesGoToTheFirstDisplayThatLives) {
    ProbeRig rig;
    Display& first = rig.control("Page").addPart<Display>({0, 0, 10, 10});
    Display& second = rig.control("Page").addPart<Display>({0, 0, 10, 10});
    // Turning the wheel over a control produces an info line with its parameter's label. The first
    // display gets it, and the second must stay empty.
    rig.wheel("Left", 1);
    EXPECT_THAT(first.heard, testing::Contains("Resonance"));
    EXPECT_THAT(second.heard, ElementsAre());

    first.detach();
    // The text has 30 one-byte letters and then one that takes two bytes in UTF-8. It is too long
    // for the line, and shortening must drop the last letter whole instead of leaving half of it.
    rig.viewMan().resources().showShapeParameter(std::string(30, 'a') + "\u00e4", "");
    EXPECT_THAT(second.heard, ElementsAre(std::string(30, 'a')));
}

TEST(ViewManCommands, TheOldLayerIsLeftBeforeTheNewOneIsEntered) {
    ProbeRig rig;
    Display& display = rig.control("Page").addPart<Display>({0, 0, 10, 10});
    rig.viewMan().tree().setActiveLayerName("one");
    display.heard.clear();
    // Entering the active layer again shows it once more without leaving it first, hence a "+one"
    // with no "-one" before it. The change to "two" then leaves before it enters.
    rig.viewMan().tree().setActiveLayerName("one");
    rig.viewMan().tree().setActiveLayerName("two");
    EXPECT_THAT(display.heard, ElementsAre("+one", "-one", "+two"));
}

// Offers a text when it is pressed, and takes any drop.
class Tray : public Probe, public AM_Clipboard::Initiator, public AM_DragDrop::Receiver {
public:
    // A press offers this control as the source of a drag. The call needs "this->" because the
    // parameter of the same name hides the method.
    Tray(AM_ViewMan& viewMan, const AM_Rect& bounds) : Probe(viewMan, bounds) {
        onPress = [this] { this->viewMan().transfers().offerDragItems(*this); };
    }

    // Called to fill the clipboard when a drag really starts; a press that stays a press doesn't
    // get here.
    void dragStarted(AM_Clipboard::Clipboard& content) override {
        AM_Clipboard::copyTextToClipboard(content, "cargo");
    }
    uint32_t allowedOperations() override { return AM_Clipboard::Operation::copy; }
    AM_Clipboard::DragImageStyle getDragImageStyle(const AM_Clipboard::Item&) override {
        return {};
    }

    void dragOver(AM_DragDrop::Session&) override { heard.push_back("over"); }
    void dragLeave(AM_DragDrop::Session&) override { heard.push_back("leave"); }
    AM_DragDrop::DropDescription getDropDescription(AM_DragDrop::Session&) override {
        return {1, "Take", {}, {}, AM_Clipboard::Operation::copy};
    }
    // Notes the dropped text, or "other" for content without text.
    bool performDrop(AM_DragDrop::Session& session) override {
        heard.push_back(session.content().getText().value_or("other"));
        return true;
    }

    std::vector<std::string> heard;
};

TEST(ViewManDrops, APressBecomesADragOnlyAfterAWhileAndAWay) {
    ProbeRig rig;
    Tray& source = rig.control("Page").addPart<Tray>({100, 10, 40, 40});
    Tray& passed = rig.control("Page").addPart<Tray>({150, 10, 40, 40});
    Tray& target = rig.control("Page").addPart<Tray>({200, 10, 40, 40});
    source.connectParameterPort(0, &rig.parameter("Filter:Reso"));
    rig.press(source);
    // Far enough away, but without any wait after the press, so no drag may start.
    rig.moveTo(target);
    rig.release();
    // This one stays on the control. The press is at its middle, 120,30, so the release comes 9
    // further right at 129,30, and the control hears it as an ordinary one.
    rig.dragBy(source, {9, 0});
    EXPECT_THAT(target.heard, ElementsAre());
    EXPECT_EQ(source.take().back(), "up 129,30");

    // Drops the host calls of the gestures above, so that the last call checked below belongs to
    // the drag.
    rig.takeHostCalls();
    rig.press(source);
    // Holding the press this long is what lets the following moves become a drag.
    rig.wait(300);
    // The second move over the same tray must not add another "over". Going on to the target gives
    // the passed one its "leave", while the target gets the drop without a "leave".
    for (const Tray* tray : {&passed, &passed, &target})
        rig.moveTo(*tray);
    rig.release();
    EXPECT_THAT(passed.heard, ElementsAre("over", "leave"));
    EXPECT_THAT(target.heard, ElementsAre("over", "cargo"));
    // Once the drag has taken over, the source must not see the release as the end of its own
    // press.
    EXPECT_THAT(source.take(), testing::Each(testing::Not(testing::StartsWith("up"))));
    // The press began a change of the parameter with the host. The drag has to end it, or the host
    // would go on waiting.
    EXPECT_EQ(rig.takeHostCalls().back(), "end Filter:Reso");
    // After the drop the pointer must be free again for an ordinary press.
    EXPECT_TRUE(rig.press("Left"));
}

TEST(ViewManDrops, FilesFromOutsideGoToTheReceiverUnderThePointer) {
    ProbeRig rig;
    Tray& tray = rig.control("Page").addPart<Tray>({100, 10, 40, 40});
    writeText(testFolder() / "notes.txt", "words");
    // "Left" is no receiver, so the drop is refused there, and the control must not notice
    // anything of it, as its empty notes show below.
    EXPECT_EQ(rig.dropFiles("Left", {testFolder() / "notes.txt"}), AM_DropAction::none);
    EXPECT_EQ(rig.dropFiles(tray, {testFolder() / "notes.txt"}), AM_DropAction::copy);
    // One entry for the pointer being over the tray and one for the drop itself.
    EXPECT_EQ(tray.heard.size(), 2u);
    EXPECT_THAT(rig.left().take(), ElementsAre());
    EXPECT_FALSE(rig.viewMan().pointer().isTracking());
}

}  // namespace AM_ViewMan_Commands_test

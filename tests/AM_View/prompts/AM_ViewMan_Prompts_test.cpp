// Menus, dialogs and text inputs as controls get them from the manager.
#include "AM_Files/AM_DataFolder_Search.h"
#include "AM_View/core/AM_View_Pane.h"
#include "AM_View/dialogs/AM_Menu.h"
#include "AM_View/dialogs/AM_TextRequest.h"
#include "AM_View/manager/AM_MidiLearn.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "AM_View/manager/AM_ViewSelection.h"
#include "AM_View/manager/AM_ViewSkins.h"
#include "AM_View/manager/AM_ViewTextInput.h"
#include "AM_View/manager/AM_ViewTree.h"
#include "Platform/AM_Input.h"
#include "support/TraceText.h"
#include "support/editor/EditorRig.h"

#include <gmock/gmock.h>

namespace AM_ViewMan_Prompts_test {

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;

// A press opens its menu: from the manager's table, or from a model.
struct Asker : AM_ViewControl {
    static const AM_ControlType type;

    Asker(AM_ViewMan& viewMan, const AM_Rect& bounds) : AM_ViewControl(viewMan, bounds, type) {
        static constexpr AM_PortDescriptor ports[] = {{"X", PortKind::numbers},
                                                      {"Y", PortKind::numbers}};
        setupPortsAndResources({.ports = ports});
    }

    bool mouseDown(vec2 point, unsigned) override {
        if (usesModel) {
            AM_Menu::Menu menu(&viewMan().prompts().getLocale());
            buildMidiLearnActions(menu);
            viewMan().menus().showMenuAt(point, 0, std::move(menu));
        } else {
            viewMan().menus().beginMenu(this, point);
            buildMidiLearnMenu();
            viewMan().menus().popupMenu();
        }
        return false;
    }
    bool executeMenuCommand(const AM_MenuChoice& choice) override {
        heard += choice.entry.text + ";";
        return choice.entry.command() == ControlCommand::own ||
               AM_ViewControl::executeMenuCommand(choice);
    }
    void receiveMessage(AM_Object* sender, AM_Message message) override {
        if (const auto* input = message.as<AM_Message_TextEdited>())
            heard += (input->isCancelled ? "cancelled " : "accepted ") +
                     std::to_string(input->userValue) + ";";
        AM_ViewControl::receiveMessage(sender, message);
    }

    bool usesModel = false;
    std::string heard;
};
const AM_ControlType Asker::type = AM_ControlType::of<Asker>("Asker", {80, 24});

class ManagersPrompts : public testing::Test {
protected:
    AM_TextRequest request(std::size_t capacity = 32) {
        return {text, capacity, [this](const std::string& typed) { text = typed; }, 7};
    }
    FakeWindow& top() { return *rig.display().windows.back(); }
    void type(const std::string& keys) {
        for (const char code : keys)
            top().client.key(static_cast<char32_t>(code), 0);
        rig.tick();
    }

    std::string text = "old";
    EditorRig rig{Skin::page(800, 600) + Skin::control("Asker", "One", {10, 10, 80, 24}) +
                      Skin::parameter("One", "X", "Filter:Cutoff") +
                      Skin::control("Asker", "Two", {10, 50, 80, 24}) +
                      Skin::parameter("Two", "X", "Filter:Cutoff") +
                      Skin::parameter("Two", "Y", "Filter:Reso"),
                  {.types = {&Asker::type}}};
    AM_ViewMan& viewMan = rig.viewMan();
    ScriptedPrompter& user = rig.user();
    Asker& one = rig.control<Asker>("One");
    Asker& two = rig.control<Asker>("Two");
};

TEST_F(ManagersPrompts, BothFormsOfTheStandardMenuLockLearnAndSwitchTheRaster) {
    const ParamInfo& resonance = rig.parameter("Filter:Reso");
    const auto chooseIn = [&](Asker& control, const std::string& entry) {
        user.choose(entry);
        rig.rightClick(control);
    };
    for (const bool usesModel : {false, true}) {
        one.usesModel = two.usesModel = usesModel;
        chooseIn(one, "Lock");
        EXPECT_THAT(user.menuLines(), ElementsAre("Lock", "-", "MIDI Learn", "MIDI Unlearn", "-",
                                                  "Wheel Moves in Steps [x]"));
        EXPECT_TRUE(rig.parameter("Filter:Cutoff").hasFlag(ParamFlag::locked));
        chooseIn(two, "Locked");
        EXPECT_FALSE(rig.parameter("Filter:Cutoff").hasFlag(ParamFlag::locked));

        chooseIn(two, std::string("MIDI Learn/") + resonance.longName);
        EXPECT_TRUE(viewMan.midiLearn().isLearnController(resonance.ParamID));
        viewMan.midiLearn().midiLearnStop();

        chooseIn(one, "Wheel Moves in Steps");
        chooseIn(one, "Wheel Moves in Steps");
        EXPECT_THAT(user.menuLines(), Contains("Wheel Moves in Steps"));
    }
    rig.addToSkin(Skin::control("Pane", "MidiLearnPane", {200, 200, 10, 10}));
    rig.rightClick(one);
    EXPECT_THAT(user.menuLines(), ElementsAre("Lock"));
}

TEST_F(ManagersPrompts, AChoiceGoesToTheModelTheSelectionOrTheOwner) {
    const auto choose = [&](const std::string& entry) {
        one.heard = two.heard = "";
        user.choose(entry);
        rig.run([&] {
            viewMan.menus().beginMenu(&one, {});
            viewMan.menus().addMenuItem(0, ControlCommand::own, "Own");
            viewMan.menus().addMenuItem(0, ControlCommand::own, "All", AM_Menu::Flag::allSelected);
            AM_Menu::Menu model;
            model.addAction("Model", [&] { two.heard = "model"; });
            EXPECT_TRUE(viewMan.menus().showMenuModel(std::move(model)));
        });
        return one.heard + "|" + two.heard;
    };
    EXPECT_EQ(choose("Model"), "|model");
    EXPECT_EQ(choose("All"), "All;|");

    for (Asker* control : {&one, &two})
        control->setStateBits(ControlState::editMode | ControlState::selected, true);
    viewMan.selection().setFocusedControl(
        viewMan.tree().getRootControl()->updateSelection(nullptr, false));
    EXPECT_EQ(choose("All"), "All;|All;");
    EXPECT_EQ(choose("Own"), "Own;|");
    EXPECT_FALSE(viewMan.menus().isMenuOpen());
}

TEST_F(ManagersPrompts, SubMenusOfferPanesConvertersAndGraphics) {
    rig.addToSkin(Skin::property("Page", "layer", "Second", 1));
    for (const std::string name : {"Gamma", "beta"})
        viewMan.skins().injectText("GRAPHIC name='" + name + "' path='5' type='circ'\n", true);
    AM_ControlRef<AM_View_Pane> attached;
    for (const char* entry : {"Attach Pane/Page", "Value To String/hertz", "Icons/beta"}) {
        user.choose(entry);
        rig.run([&] {
            viewMan.menus().beginMenu(&one, {});
            viewMan.menus().addGraphicsMenu(0, ControlCommand::own);
            AM_Menu::Menu menu;
            one.addAttachPaneMenu(menu, attached);
            one.addValueToStringMenu(menu);
            viewMan.menus().showMenuModel(std::move(menu));
        });
    }
    const std::vector<std::string>& lines = user.menuLines();
    EXPECT_THAT(lines,
                testing::IsSupersetOf({"Attach Pane/Page [x]", "Value To String/hertz [x]"}));
    EXPECT_LT(std::ranges::find(lines, "Icons/beta"), std::ranges::find(lines, "Icons/Gamma"));
}

TEST_F(ManagersPrompts, ADialogOfTheLocaleReturnsItsValues) {
    const auto rename = [&](const std::string& dialog) {
        viewMan.prompts().showDialog(
            dialog, {AM_Dialog::makeSizeProperty("Name", 4)},
            [&](const auto& result) { text = result.action + result.text("Name"); });
    };
    TraceText trace;
    rename("Nothing");
    EXPECT_THAT(trace.take(), HasSubstr("Can't find 'dialogs/Nothing.json'"));
    EXPECT_EQ(text, "old");

    rig.useRealPrompts();
    rename("AM_View_Groups.rename");
    rig.rightClick(one);
    EXPECT_EQ(rig.display().windows.size(), 2u) << "the editor takes no clicks meanwhile";
    rig.type("Leads\n");
    EXPECT_EQ(text, "RenameLea");
}

TEST_F(ManagersPrompts, TypedTextReachesItsControlUnlessCancelled) {
    rig.useRealPrompts();
    for (const auto ask :
         {&AM_ViewTextInput::startTextInput, &AM_ViewTextInput::requestTextInput}) {
        text = "old";
        one.heard = "";
        std::invoke(ask, viewMan.textInput(), one, request());
        std::invoke(ask, viewMan.textInput(), two, request());
        type("lost\x1B");
        std::invoke(ask, viewMan.textInput(), one, request());
        viewMan.textInput().cancelTextInput();
        EXPECT_EQ(rig.display().windows.size(), 1u);
        EXPECT_EQ(text, "old");

        std::invoke(ask, viewMan.textInput(), one, request(4));
        type("newer\r");
        EXPECT_EQ(text, "new");
        EXPECT_EQ(one.heard + two.heard, "cancelled 7;cancelled 7;accepted 7;");
        EXPECT_FALSE(viewMan.prompts().isModalWindowActive());
    }
    viewMan.textInput().startTextInput(one, request());
    type("left");
    rig.click({400, 400});
    EXPECT_EQ(text, "left");
}

TEST_F(ManagersPrompts, AnswersForAControlThatIsGoneAreDropped) {
    rig.useRealPrompts();
    viewMan.textInput().startTextInput(one, request());
    one.detach().reset();
    type("new\r");
    EXPECT_EQ(text, "old");

    viewMan.menus().beginMenu(&two, {});
    two.buildMidiLearnMenu();
    viewMan.menus().popupMenu();
    two.detach().reset();
    type("l\r");
    EXPECT_FALSE(viewMan.prompts().isModalWindowActive());
    EXPECT_FALSE(rig.parameter("Filter:Cutoff").hasFlag(ParamFlag::locked));
}

TEST_F(ManagersPrompts, ClosingTheEditorCancelsWhatStandsOpen) {
    rig.useRealPrompts();
    rig.press(one, AM_Modifier::secondary);
    viewMan.textInput().requestTextInput(two, request());
    std::optional<AM_Dialog::Result> result;
    viewMan.prompts().showDialog("AM_View_Groups.rename", {}, [&](const auto& answer) {
        result = answer;
        EXPECT_FALSE(AM_Dialog::messageBox(nullptr, "Too late", ""));
    });
    EXPECT_EQ(viewMan.prompts().getModal().getNumWaiting(), 3);
    rig.close();
    ASSERT_TRUE(result);
    EXPECT_EQ(result->action, "Cancel");
    EXPECT_THAT(rig.display().windows, testing::IsEmpty());
}

TEST_F(ManagersPrompts, WithoutADataFolderTheUserIsToldAndAsked) {
    overrideDataFolder("/nowhere");
    user.press("OK");
    user.press("Yes");
    rig.open();
    ASSERT_EQ(user.messages.size(), 2u);
    EXPECT_EQ(user.messages[0].title, "Installation Error!");
    EXPECT_EQ(user.messages[1].title, "Vantor-1.data missing");
    ASSERT_EQ(user.pathRequests.size(), 1u);
    EXPECT_TRUE(user.pathRequests[0].wantsFolder);
}

}  // namespace AM_ViewMan_Prompts_test

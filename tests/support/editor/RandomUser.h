// Clicks, drags, wheel turns and keys at random, and random answers to whatever is asked.
#pragma once

#include "support/Dice.h"
#include "support/editor/EditorRig.h"

// The same seed gives the same actions. For a long run:
//   VANTOR_RANDOM_STEPS=100000 VANTOR_RANDOM_SEED=7 build-address/tests/skins_tests
//       --gtest_filter='*RandomUser*'
class RandomUser : private AM_Prompter {
public:
    // Users of different numbers act differently.
    explicit RandomUser(EditorRig& rig, int number = 0);

    static int getNumSteps(int usually);

    void act();
    int below(int limit) { return dice_.below(limit); }

private:
    vec2 pickPoint();
    std::string pickText();

    int chooseFromMenu(const AM_Menu::Table& table, vec2 position, bool alternateMenu) override;
    std::optional<int> showMessage(const AM_Dialog::Message& message) override;
    std::optional<std::filesystem::path> choosePath(const AM_Dialog::PathRequest&) override;
    std::optional<AM_Dialog::Result> runDialog(AM_Dialog::Description description) override;
    std::unique_ptr<AM_Dialog::Field> openField(const AM_Dialog::FieldRequest& request) override;

    EditorRig& rig_;
    Dice dice_;
};

// The random user's actions and answers.
#include "support/editor/RandomUser.h"

#include "AM_View/manager/AM_ViewPrompts.h"
#include "AM_View/manager/AM_ViewTree.h"
#include "Platform/AM_Input.h"

namespace {

struct FilledField : AM_Dialog::Field {
    explicit FilledField(std::string typed) : text(std::move(typed)) {}
    State getState() const override { return State::accepted; }
    std::string getText() const override { return text; }

    std::string text;
};

}  // namespace

RandomUser::RandomUser(EditorRig& rig, int number) : rig_(rig), dice_(number) {
    ::setenv("PATH", "/nowhere", 1);  // no browser or file manager opens
}

int RandomUser::getNumSteps(int usually) {
    return numberFromEnvironment("VANTOR_RANDOM_STEPS", usually);
}

// Within a control rather than anywhere, so that the small ones get their share.
vec2 RandomUser::pickPoint() {
    std::vector<AM_Rect> places;
    forEachViewControl(rig_.viewMan().tree().getRootControl(), [&](AM_ViewControl& control) {
        if (control.isVisible())
            places.push_back(control.getBounds());
    });
    const AM_Rect place = places.empty() ? AM_Rect{} : dice_.pick(places);
    return {place.x + place.width * dice_.share(), place.y + place.height * dice_.share()};
}

std::string RandomUser::pickText() {
    constexpr const char* texts[] = {"",    "Bass", "12.5", "-1e30",
                                     "nan", "../x", "%s%n", "Grüße */"};
    return dice_.pick(texts);
}

void RandomUser::act() {
    using namespace AM_Key;
    using namespace AM_Modifier;
    constexpr unsigned modifierSets[] = {0, 0, 0, 0, shift, control, alt, shift | control};
    constexpr char32_t keys[] = {backspace, tab,  enter,         escape, left, right,
                                 up,        down, forwardDelete, 'a',    'c',  'v',
                                 'z',       'y',  '5',           '+',    '-'};
    rig_.viewMan().prompts().getModal().setPrompter(this);
    const unsigned modifiers = dice_.pick(modifierSets);
    const vec2 point = pickPoint();
    // clang-format off
    switch (below(9)) {
        case 0: rig_.rightClick(point, modifiers); break;
        case 1: rig_.doubleClick(point, modifiers); break;
        case 2: rig_.drag(point, pickPoint(), modifiers); break;
        case 3: rig_.dragBy(point, (pickPoint() - point) / 8, modifiers); break;
        case 4: rig_.wheel(point, below(7) - 3, modifiers); break;
        case 5: rig_.key(dice_.pick(keys), modifiers); break;
        case 6: rig_.moveTo(point); break;
        default: rig_.click(point, modifiers);
    }
    // clang-format on
    rig_.viewMan().prompts().getModal().setPrompter(&rig_.user());
}

int RandomUser::chooseFromMenu(const AM_Menu::Table& table, vec2, bool alternateMenu) {
    for (int menu = AM_Menu::rootMenu;;) {
        const std::vector<int> shown = table.shownEntries(menu, alternateMenu);
        if (shown.empty())
            return 0;
        const int index = dice_.pick(shown);
        if (table[index].isSeparator() || table[index].has(AM_Menu::Flag::disabled))
            return 0;
        if (!table[index].isSubMenu())
            return index;
        menu = static_cast<int>(table[index].id);
    }
}

std::optional<int> RandomUser::showMessage(const AM_Dialog::Message& message) {
    return below(std::max(static_cast<int>(message.buttons.size()), 1));
}

std::optional<std::filesystem::path> RandomUser::choosePath(const AM_Dialog::PathRequest&) {
    return std::nullopt;
}

std::optional<AM_Dialog::Result> RandomUser::runDialog(AM_Dialog::Description description) {
    AM_Dialog::Result result;
    std::vector<std::string> actions{AM_Dialog::cancelAction};
    for (const AM_Dialog::Element* element : AM_Dialog::listElements(*description.root)) {
        if (element->action)
            actions.push_back(*element->action);
        if (element->isInput() && element->tag)
            result.values[*element->tag + "Text"] = pickText();
    }
    result.action = dice_.pick(actions);
    return result;
}

std::unique_ptr<AM_Dialog::Field> RandomUser::openField(const AM_Dialog::FieldRequest&) {
    return std::make_unique<FilledField>(pickText());
}

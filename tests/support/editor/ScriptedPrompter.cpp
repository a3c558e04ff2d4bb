// Notes each question and gives the next answer of its kind.
#include "support/editor/ScriptedPrompter.h"

#include "AM_View/dialogs/AM_TextModel.h"
#include "Platform/AM_Input.h"

#include <gmock/gmock.h>

namespace {

// Plays the user's part for the editor's prompts: a question is noted in the public records, then
// answered from the queue of its kind, which a test fills beforehand. The constructor puts this
// object into the modal in place of the prompter found there, and the destructor puts that one
// back. Dialogs and fields in place draw on the same queue of typed texts, so the order of their
// questions decides who gets which text. Menu, message and dialog answers are checked against what
// was offered.
template <typename Answer>
std::optional<Answer> takeAnswer(std::deque<Answer>& answers) {
    // An empty queue is no error: the caller gets nullopt and picks its own way to dismiss the
    // question.
    if (answers.empty())
        return std::nullopt;
    const Answer answer = answers.front();
    answers.pop_front();
    return answer;
}

// The outcome is settled by openField() before the field is handed out; afterwards only the key
// changes, when it is taken.
struct ScriptedField : AM_Dialog::Field {
    State getState() const override { return state; }
    std::string getText() const override { return text; }
    // The exchange empties the key, so one Enter is reported once however often the field is
    // polled.
    std::optional<Key> takeKey() override { return std::exchange(key, {}); }

    State state = State::typing;
    std::string text;
    std::optional<Key> key;
};

// As the real dialog reports its inputs: cleaned and cut.
std::string asTyped(const AM_Dialog::Element& input, const std::string& text) {
    // The size counts one byte more than the text may have: 16 leaves 15. An unset size compares
    // as less than 0, and 0 must not reach the subtraction, so both mean unlimited.
    const std::size_t maxBytes =
        input.maxTextSize > 0 ? *input.maxTextSize - 1 : AM_TextModel::unlimited;
    return AM_TextModel(text, maxBytes, input.type == AM_Dialog::ElementType::MultilineTextInput)
        .getText();
}

}  // namespace

ScriptedPrompter::ScriptedPrompter(AM_Modal& modal)
    : modal_(&modal), replaced_(modal.getPrompter()) {
    modal.setPrompter(this);
}

ScriptedPrompter::~ScriptedPrompter() {
    // A prompter set after this one stays in place. If the one found at construction was this very
    // object, null goes in, or the modal would keep a pointer to a destroyed prompter.
    if (modal_ && modal_->getPrompter() == this)
        modal_->setPrompter(replaced_ == this ? nullptr : replaced_);
}

void ScriptedPrompter::answerDialog(std::string action, AM_Dialog::Values values) {
    dialogAnswers_.push_back({std::move(action), std::move(values)});
}

void ScriptedPrompter::listMenu(const AM_Menu::Table& table, int menu, bool alternateMenu,
                                const std::string& prefix, std::map<std::string, int>& choosable) {
    // The indices count through the whole table, not through one menu, so an entry of a nested
    // menu can be returned as it is.
    for (const int index : table.shownEntries(menu, alternateMenu)) {
        const AM_Menu::Entry& entry = table[index];
        const std::string path = prefix + entry.text;
        // A submenu gets no line of its own; its id is the number of the menu to descend into, and
        // its text becomes a prefix such as "Shape/".
        if (entry.isSubMenu()) {
            listMenu(table, static_cast<int>(entry.id), alternateMenu, path + "/", choosable);
            continue;
        }
        const bool isDisabled = entry.has(AM_Menu::Flag::disabled);
        menuLines_.push_back(path + (entry.has(AM_Menu::Flag::checked) ? " [x]" : "") +
                             (isDisabled ? " [disabled]" : ""));
        // Disabled items are listed but can't be chosen. Of two entries with the same path, the
        // first keeps it.
        if (!isDisabled && !entry.isSeparator())
            choosable.emplace(path, index);
    }
}

int ScriptedPrompter::chooseFromMenu(const AM_Menu::Table& table, vec2, bool alternateMenu) {
    ++numMenus;
    menuLines_.clear();
    std::map<std::string, int> choosable;
    listMenu(table, AM_Menu::rootMenu, alternateMenu, "", choosable);
    const auto answer = takeAnswer(menuAnswers_);
    if (answer && !choosable.contains(*answer))
        ADD_FAILURE() << "no '" << *answer << "' in " << testing::PrintToString(menuLines_);
    // A path that isn't offered has failed the test above; the lookup then adds it with 0, the
    // same result as for no answer.
    return answer ? choosable[*answer] : 0;
}

std::optional<int> ScriptedPrompter::showMessage(const AM_Dialog::Message& message) {
    messages.push_back(message);
    // Runs before the answer is taken, so the callback can still supply one.
    if (duringDialog)
        duringDialog();
    const auto answer = takeAnswer(messageAnswers_);
    if (!answer)
        return message.escapeButton;
    EXPECT_THAT(message.buttons, testing::Contains(*answer));
    return static_cast<int>(std::ranges::find(message.buttons, *answer) - message.buttons.begin());
}

std::optional<std::filesystem::path> ScriptedPrompter::choosePath(
    const AM_Dialog::PathRequest& request) {
    pathRequests.push_back(request);
    return takeAnswer(pathAnswers_);
}

std::optional<AM_Dialog::Result> ScriptedPrompter::runDialog(AM_Dialog::Description description) {
    dialogs.push_back(std::move(description));
    if (duringDialog)
        duringDialog();
    std::optional<AM_Dialog::Result> answer = takeAnswer(dialogAnswers_);
    // A typed text is used up only when no whole answer was scripted for the dialog.
    const auto typed = answer ? std::nullopt : takeAnswer(typedTexts_);
    AM_Dialog::Result result = answer.value_or(AM_Dialog::Result{});
    if (typed)
        result.values["NameText"] = *typed;

    // Cancelling is possible in a dialog without an element for it.
    std::vector<std::string> actions{AM_Dialog::cancelAction};
    for (const AM_Dialog::Element* element : AM_Dialog::listElements(*dialogs.back().root)) {
        if (element->action)
            actions.push_back(*element->action);
        // Stands for Enter after typing: it takes the default button or one whose action is "OK",
        // and the last match wins.
        if (typed && element->action && (element->isDefault || element->action == "OK"))
            result.action = *element->action;
        if (element->isInput() && element->tag) {
            // An answered value is kept, since emplace doesn't overwrite; otherwise the input's
            // initial text goes in. The tag "Name" gives the key "NameText".
            std::string& text =
                result.values.emplace(*element->tag + "Text", element->text.value_or(""))
                    .first->second;
            // The reference points into the result, so this stores the cleaned text there.
            text = asTyped(*element, text);
        }
    }
    EXPECT_THAT(actions, testing::Contains(result.action));
    return result;
}

std::unique_ptr<AM_Dialog::Field> ScriptedPrompter::openField(
    const AM_Dialog::FieldRequest& request) {
    fields.push_back(request);
    const auto typed = takeAnswer(typedTexts_);
    auto field = std::make_unique<ScriptedField>();
    field->state = typed ? ScriptedField::State::accepted : ScriptedField::State::typing;
    field->text = AM_TextModel(typed.value_or(request.text), request.maxBytes, false).getText();
    // A field that stays open is never accepted; it reports Enter along with its text as a key
    // instead.
    if (typed && request.staysOpen) {
        field->state = ScriptedField::State::typing;
        field->key = {AM_Key::enter, field->text};
    }
    return field;
}

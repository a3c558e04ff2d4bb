// Makes a widget of every element of a description, and collects their values.
#include "AM_View/prompts/AM_PromptDialog.h"

#include "AM_Files/AM_String.h"
#include "AM_STD/AM_TraceFormat.h"

namespace AM_Prompt {

namespace {

using AM_Dialog::ElementType;

// Answers the layout's questions about size with the painter and widgets of this form, so the
// computed frames fit what is shown. It keeps a reference to the painter and must not outlive it.
class WidgetSizes : public AM_Dialog::Delegate {
public:
    WidgetSizes(Painter& painter, vec2 available) : painter_(painter), available_(available) {}

    vec2 sizeOfLabel(std::string_view text) const override {
        // Rounded up so that a fraction of a unit can't cut off the last letter.
        return {std::ceil(painter_.measure(text, labelText)), rowHeight};
    }
    vec2 sizeOfButton(std::string_view text) const override {
        return Button::sizeFor(painter_, text);
    }
    vec2 sizeOfCheckBox(std::string_view text) const override {
        return CheckBox::sizeFor(painter_, text);
    }
    vec2 sizeOfTextInput(std::string_view) const override { return {0.0f, rowHeight}; }
    AM_Rect getAvailableArea() const override { return {0.0f, 0.0f, available_.x, available_.y}; }

    // Controls stand a gap apart, and a margin from the edge.
    AM_Dialog::LayoutMetrics getLayoutMetrics() const override {
        // Half a gap on each side of a control adds up to a whole one between neighbours. At the
        // edge the padding supplies the rest: with a gap of 8 and a margin of 20, 4 and 16 make
        // 20. The top has no padding, since the constructor shifts everything down instead.
        constexpr float around = Form::gap * 0.5f;
        constexpr float edge = Form::margin - around;
        return {.controlMargins = {around, around, around, around},
                .rootPadding = {edge, edge, 0.0f, edge}};
    }

private:
    Painter& painter_;
    vec2 available_;
};

void liftTitle(AM_Dialog::Description& description) {
    // Only the root's direct children are looked at. Each match is removed, even one without text,
    // which leaves the title as it was; among several with text the last one wins.
    std::erase_if(description.root->children, [&](const AM_Dialog::Element& element) {
        const bool isTitle = element.type == ElementType::Label && element.tag == "Title";
        if (isTitle && element.text)
            description.title = *element.text;
        return isTitle;
    });
}

bool isCalled(const AM_Dialog::Element& element, std::string_view capitals) {
    const auto matches = [&](const std::optional<std::string>& name) {
        return name && AM_STD::equalsIgnoringCase(*name, capitals);
    };
    return matches(element.action) ||
           (element.type == ElementType::Button && matches(element.text));
}

}  // namespace

DialogForm::DialogForm(const Services& services, const Surroundings& surroundings,
                       AM_Dialog::Description description)
    : Form(services, surroundings) {
    // Without a root no widgets are made and no dialog is shown.
    if (!description.root)
        return;
    // Has to come before the layout, or the title would also take up a row among the controls.
    liftTitle(description);
    AM_Dialog::layoutDialog(description, WidgetSizes(painter(), getAvailableSize()));
    const vec2 offset{0.0f, description.title.empty() ? margin - gap * 0.5f : titleHeight};

    // The pointers lead into the description, which this constructor owns by value. They end with
    // it, so the widgets' callbacks must not capture an element.
    const std::vector<const Element*> elements = AM_Dialog::listElements(*description.root);
    // Has to run before the widgets are made, because each button compares its action with the
    // default one.
    findActions(elements);
    std::vector<std::pair<Widget*, std::optional<int>>> controls;
    for (const Element* element : elements) {
        // Labels and read-only text give null and so don't count as places in the tab order.
        if (Widget* control = addElement(*element, element->getFrame().translated(offset)))
            controls.emplace_back(control, element->tabIndex);
    }
    applyTabOrder(controls);
    showAsDialog(description.rect.size() + offset, description.title);
}

void DialogForm::findActions(const std::vector<const Element*>& elements) {
    std::optional<std::string> okAction;
    for (const Element* element : elements) {
        if (!element->action)
            continue;
        // If several buttons are marked as default, the last one counts.
        if (element->type == ElementType::Button && element->isDefault)
            defaultAction_ = element->action;
        // Without such an element, cancelAction_ keeps the value it has from its declaration.
        if (isCalled(*element, "CANCEL"))
            cancelAction_ = *element->action;
        else if (isCalled(*element, "OK"))
            okAction = element->action;
    }
    // "OK" is only the fallback for a dialog that marks no default button. If that is missing too,
    // accept() does nothing.
    if (!defaultAction_)
        defaultAction_ = okAction;
}

// Gives the widget where it is one that Tab reaches.
Widget* DialogForm::addElement(const Element& element, const AM_Rect& frame) {
    const std::string text = element.text.value_or("");
    switch (element.type) {
        case ElementType::Label:
            add<Label>(frame, text);
            return nullptr;
        case ElementType::ScrollableText:
            addTextBox(frame, text, {.isMultiLine = true, .isEditable = false});
            return nullptr;
        case ElementType::Button: {
            const std::string action = element.action.value_or("");
            // An empty default action is unequal to every string, so then no button is marked, not
            // even one without an action.
            Button& button = add<Button>(frame, text, action == defaultAction_,
                                         [this, action] { endDialog(action); });
            return &button;
        }
        case ElementType::CheckBox:
            return &addCheckBox(element, frame);
        case ElementType::TextInput:
        case ElementType::MultilineTextInput:
            return &addInput(element, frame);
        default:
            return nullptr;
    }
}

Widget& DialogForm::addInput(const Element& element, const AM_Rect& frame) {
    TextBox::Options options{.isMultiLine = element.type == ElementType::MultilineTextInput};
    // An absent size compares as less than 0 and so sets no limit. A size of 256 allows 255 bytes.
    if (element.maxTextSize > 0)
        options.maxBytes = static_cast<std::size_t>(*element.maxTextSize) - 1;
    TextBox& box = addTextBox(frame, element.text.value_or(""), options);
    // The suffix is part of the key in the result: the tag "name" is reported as "nameText". A
    // second input with the same tag would replace the first one's reader.
    if (element.tag)
        valueReaders_[*element.tag + "Text"] = [&box] { return box.getText(); };
    return box;
}

Widget& DialogForm::addCheckBox(const Element& element, const AM_Rect& frame) {
    CheckBox& box = add<CheckBox>(frame, element.text.value_or(""), element.value == "true");
    if (element.tag)
        valueReaders_[*element.tag + "Value"] = [&box] { return box.isOn() ? "true" : "false"; };
    return box;
}

void DialogForm::applyTabOrder(
    const std::vector<std::pair<Widget*, std::optional<int>>>& controls) {
    // One slot for each control that Tab reaches, empty at first. Three controls with the indexes
    // 2, none and 0 give the third, null, the first.
    std::vector<Widget*> slots(controls.size());
    for (const auto& [control, tabIndex] : controls) {
        if (!tabIndex)
            continue;
        // A negative index turns into a huge number here, so the check for the upper limit catches
        // it as well. With a repeated index the later control takes the slot.
        const auto slot = static_cast<std::size_t>(*tabIndex);
        if (slot >= slots.size())
            AM_STD::traceFormat(
                "ERROR: dialog tab index {} is larger than the number of indexable controls {}.",
                *tabIndex, slots.size());
        else if (std::exchange(slots[slot], control))
            AM_STD::traceFormat("ERROR: dialog tab index {} provided more than once.", *tabIndex);
    }
    putFirst(slots);
}

void DialogForm::accept() {
    if (defaultAction_)
        endDialog(*defaultAction_);
}

void DialogForm::endDialog(const std::string& action) {
    result_ = AM_Dialog::Result{action, {}};
    // The values are read for every action, cancelling included, and before finish(), while the
    // widgets are still in use.
    for (const auto& [name, read] : valueReaders_)
        result_->values[name] = read();
    finish();
}

}  // namespace AM_Prompt

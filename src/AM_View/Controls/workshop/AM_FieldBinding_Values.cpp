// The bindings to numbers, switches and texts.
#include "AM_STD/AM_Text.h"
#include "AM_View/Controls/common/AM_ControlEdits.h"
#include "AM_View/Controls/common/AM_PeerMessages.h"
#include "AM_View/Controls/workshop/AM_View_EditMenus.h"
#include "AM_View/core/AM_SkinEdits.h"
#include "AM_View/core/AM_UndoHistory.h"
#include "AM_View/dialogs/AM_Menu.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewTextInput.h"
#include "AM_View/manager/AM_ViewUndo.h"

// Turns numbers, switches and texts into field text and writes the user's edits back. Press, drag,
// wheel and double click on a number all end in one setter, which clamps, records undo where that
// applies, stores the value and then comes here. Texts and names go through a text request or a
// rename instead. Here the field is redrawn and the owner, if there is one, is redrawn and told;
// the target is the address of an editor's own number and null for a property.
void AM_FieldBinding::announceEdit(const int32_t* target) {
    field_.invalidate();
    if (!owner_)
        return;
    owner_->invalidate();
    owner_->receiveMessage(&field_, AM_Message_EditFieldChanged{target});
}

namespace {

// Upward travel for one step, so 12 units make 2 steps.
constexpr float fieldDragStep = 5.0f;

// A property of the owner, or else a number of the GUI editor's own, which has no undo.
class NumberBinding : public AM_FieldBinding, public std::enable_shared_from_this<NumberBinding> {
public:
    NumberBinding(AM_View_EditMenus& field, AM_ViewControl* owner, const AM_View_Property& row,
                  std::vector<std::string> names, int32_t* toolValue = nullptr)
        : AM_FieldBinding(field, owner),
          row_(row),
          names_(std::move(names)),
          toolValue_(toolValue) {}

    std::string_view getText(Buffer& buffer) const override {
        const double number = row_.getNumber();
        // Names count from the minimum: with a minimum of 1, the number 3 shows names_[2]. A
        // number outside the list falls through to digits.
        const double name = number - row_.minimum;
        if (name >= 0.0 && name < static_cast<double>(names_.size()))
            return names_[static_cast<std::size_t>(name)];
        // Whole numbers show no decimals, reals two, or four when their step is finer than 0.01.
        const char* pattern = !isReal() ? "%.0f" : row_.step >= 0.01f ? "%.2f" : "%.4f";
        return {buffer, AM_STD::sprintf(buffer, pattern, number)};
    }

    // A whole number from 0 to 1 flips, one with names opens a list, and the rest are gripped for
    // dragging. The flip is tested first, so a switch that has names still flips.
    bool press(vec2 point, unsigned) override {
        if (!isReal() && row_.minimum == 0.0f && row_.maximum == 1.0f)
            set(row_.getNumber() == 0.0 ? 1.0 : 0.0);
        else if (!names_.empty())
            showNames(point);
        else
            gripY_ = point.y;
        // Set only by the last branch above, so a true result also means that drag() may
        // dereference the grip.
        return gripY_.has_value();
    }

    void drag(vec2 point) override {
        // The grip moves only once a step is made, so slow travel adds up: 3 units do nothing, and
        // 4 more make 7 / 5, which is 1 step.
        if (const int steps = AM_PixelRect::truncate((*gripY_ - point.y) / fieldDragStep)) {
            gripY_ = point.y;
            step(steps);
        }
    }

    // A real number returns to its default; for the others the second click counts as one more
    // press, so a switch flips again.
    void doubleClick(vec2 point, unsigned modifiers) override {
        if (isReal())
            set(row_.defaultValue);
        else
            press(point, modifiers);
    }

    bool takesWheel() const override { return true; }
    void step(int steps) override {
        set(row_.getNumber() + static_cast<double>(steps) * row_.step);
    }

private:
    bool isReal() const { return row_.kind == AM_View_Property::Kind::real; }

    // The one way in for a new number. Should the maximum lie below the minimum, the minimum wins,
    // where std::clamp would be undefined.
    void set(double wanted) {
        const double number =
            std::max<double>(row_.minimum, std::min<double>(wanted, row_.maximum));
        // An unchanged number stops here, so dragging against a limit leaves no undo step and
        // sends no message.
        if (!isLive() || number == row_.getNumber())
            return;
        // Must come before setNumber() to record the former value. Later steps of the same drag
        // find it pending and add none. Without a tool value there has to be an owner.
        if (!toolValue_ && !field_.viewMan().history().getUndoHistory().hasPendingStep())
            pushSettingsUndo(*owner_);
        // Redrawn before the change and again in announceEdit(), so the old area is covered even
        // if the number alters the owner's bounds.
        if (owner_)
            owner_->invalidate();
        row_.setNumber(number);
        if (!toolValue_)
            owner_->propertyChanged(row_.name);
        announceEdit(toolValue_);
    }

    void showNames(vec2 point) {
        AM_Menu::Menu menu;
        double number = row_.minimum;
        for (const std::string& name : names_) {
            // Holding self keeps the binding alive while the menu is open, even if the field is
            // given another one. This needs a binding that is owned by a shared_ptr. The owner is
            // tested again after set(), which has called into it.
            const auto choose = [self = shared_from_this(), number] {
                self->set(number);
                if (!self->toolValue_ && self->isLive())  // it may have other rows now
                    self->owner_->addInspectorRiders();
            };
            // The action has captured its own number by now, so the increment below only prepares
            // the next name.
            menu.addAction(name, AM_Menu::verbatim, whileAlive(field_, choose))
                .setChecked(number++ == row_.getNumber());
        }
        field_.viewMan().menus().showMenuAt(point, 0, std::move(menu));
    }

    const AM_View_Property row_;
    const std::vector<std::string> names_;
    // Non-null marks a number of the editor itself, for which set() skips undo and
    // propertyChanged().
    int32_t* const toolValue_;
    std::optional<float> gripY_;
};

// A text property or, without one, the owner's name.
class TextBinding : public AM_FieldBinding {
public:
    TextBinding(AM_View_EditMenus& field, AM_ViewControl& owner,
                std::optional<AM_View_Property> row)
        : AM_FieldBinding(field, &owner), row_(std::move(row)) {}

    std::string_view getText(Buffer&) const override {
        return row_ ? row_->getText() : owner_->getName();
    }

    void doubleClick(vec2, unsigned) override {
        if (!row_) {
            owner_->requestRename();
            return;
        }
        // Owner and row are copied because the text may be accepted after this binding has gone;
        // the owner is tested for the same reason.
        const auto accept = [owner = owner_, row = *row_](const std::string& text) {
            if (!owner)
                return;
            editSettings(*owner, [&] {
                row.fromText(text);
                owner->propertyChanged(row.name);
            });
        };
        field_.viewMan().textInput().requestTextInput(
            field_, {.text = row_->toText(), .capacity = row_->capacity + 1, .accept = accept});
    }

private:
    const std::optional<AM_View_Property> row_;
};

}  // namespace

AM_FieldBindingPtr makeIntegerBinding(AM_View_EditMenus& field, AM_ViewControl* owner,
                                      int32_t& target, ValueNames names, int32_t minimum,
                                      int32_t maximum) {
    std::vector<std::string> texts;
    for (const ValueName& name : names)
        texts.emplace_back(name.text);
    // The row has no name, which does no harm: the tool value passed below keeps propertyChanged()
    // from being called with it. The limits pass through float, which is exact for whole numbers
    // up to 16,777,216.
    const AM_View_Property row({}, target, static_cast<float>(minimum), static_cast<float>(maximum),
                               static_cast<float>(target));
    return std::make_shared<NumberBinding>(field, owner, row, std::move(texts), &target);
}

AM_FieldBindingPtr makePropertyBinding(AM_View_EditMenus& field, AM_ViewControl& owner,
                                       const AM_View_Property& property) {
    using Kind = AM_View_Property::Kind;
    if (property.kind == Kind::text)
        return std::make_shared<TextBinding>(field, owner, property);
    std::vector<std::string> names(property.valueNames.begin(), property.valueNames.end());
    // With a minimum of 0, NO stands for 0 and YES for 1.
    if (property.kind == Kind::yesNo)
        names = {"NO", "YES"};
    return std::make_shared<NumberBinding>(field, &owner, property, std::move(names));
}

// Without a row the binding shows the owner's name, and a double click asks for a rename.
AM_FieldBindingPtr makeNameBinding(AM_View_EditMenus& field, AM_ViewControl& owner) {
    return std::make_shared<TextBinding>(field, owner, std::nullopt);
}

// Lays a text box over a control, large enough to type in.
#include "AM_View/prompts/AM_PromptField.h"

#include "Platform/AM_Input.h"

namespace AM_Prompt {

namespace {

constexpr float leastFieldWidth = 56.0f;
constexpr float leastFieldLetters = 8.0f;  // their size
constexpr float fieldLineSpace = 1.5f;     // times that size
// How long the focus may be away before the field is accepted.
constexpr std::int64_t briefMilliseconds = 100;

// In the order of AM_Dialog::FieldRequest::Alignment.
constexpr AM_TextAlignment fieldAlignments[] = {AM_TextAlignment::left, AM_TextAlignment::centre,
                                                AM_TextAlignment::right};

Colour overWell(Colour colour) {
    // Mixes the colour into the well by its own alpha and then sets the lowest byte to full, so a
    // half transparent colour ends up opaque and halfway between the two.
    const AM_RGBA rgba = AM_RGBA::fromPacked(colour);
    return AM_RGBA::fromPacked(Palette::well).towards(rgba, rgba.alpha).toPacked() | 0xFF;
}

}  // namespace

FieldForm::FieldForm(const Services& services, const Surroundings& surroundings,
                     const AM_Dialog::FieldRequest& request)
    : Form(services, surroundings), staysOpen_(request.staysOpen) {
    const float letters = std::max(request.fontSize, leastFieldLetters);
    const AM_PixelRect editor = surroundings.editor->screenBounds();
    // Centres a length on a middle and keeps it within 0 and the limit. 56 pixels around 100 start
    // at 72; around 10 they would start at -18 and are pushed to 0. Raising the limit to at least
    // 1 keeps the clamp valid for an editor without size.
    const auto span = [&](float middle, float length, int limit) {
        const int pixels = std::clamp(toPixels(length), 1, std::max(limit, 1));
        const int start =
            AM_PixelRect::truncate(std::round(middle - static_cast<float>(pixels) / 2));
        return std::pair(std::clamp(start, 0, std::max(limit - pixels, 0)), pixels);
    };
    const vec2 centre = surroundings.origin + request.bounds.centre() * scale();
    const auto [x, width] =
        span(centre.x, std::max(request.bounds.width, leastFieldWidth), editor.width);
    // Letters of size 12 need a height of 18, so a control only 14 high gets a taller field around
    // the same centre.
    const auto [y, height] =
        span(centre.y, std::max(request.bounds.height, letters * fieldLineSpace), editor.height);

    // The whole pixels are divided by the scale again, so the box fills exactly the area that is
    // shown below.
    box_ =
        &addTextBox(AM_PixelRect{0, 0, width, height}.toRect().scaled(1.0f / scale()), request.text,
                    {.maxBytes = request.maxBytes,
                     .style = {Weight::regular, letters},
                     .alignment = fieldAlignments[static_cast<int>(request.alignment)],
                     .background = overWell(request.background.value_or(Palette::well)),
                     .textColour = request.textColour.value_or(Palette::text)});
    setFocus(box_);
    showInEditor({x, y, width, height}, controlRadius);
}

bool FieldForm::key(char32_t code, unsigned modifiers) {
    // A field that stays open queues these keys for takeKey() instead of letting the form act on
    // them.
    const bool isTold = staysOpen_ && takesInput() &&
                        (code == AM_Key::enter || code == AM_Key::escape || code == AM_Key::down);
    if (!isTold)
        return Form::key(code, modifiers);
    // The text is stored with the key, so typing that follows can't change what was there when it
    // was pressed.
    keys_.push_back({code, getText()});
    setFocus(box_);
    repaint();
    return true;
}

std::optional<AM_Dialog::Field::Key> FieldForm::takeKey() {
    if (keys_.empty())
        return std::nullopt;
    AM_Dialog::Field::Key key = std::move(keys_.front());
    keys_.pop_front();
    return key;
}

void FieldForm::end(State state) {
    // The first ending decides: a later call can't turn an accepted field into a cancelled one, or
    // the reverse.
    if (state_ == State::typing)
        state_ = state;
    finish();
}

// Window managers take the focus for a moment when they pass on a click, also one into this field.
void FieldForm::focusChanged(bool hasFocus) {
    Form::focusChanged(hasFocus);
    // Regaining the focus clears the time, so a loss that ends before tick() finds 100
    // milliseconds gone has no effect.
    focusLossTime_ = hasFocus ? std::nullopt : std::optional(services_.milliseconds());
}

void FieldForm::tick() {
    Form::tick();
    if (focusLossTime_ && services_.milliseconds() - *focusLossTime_ >= briefMilliseconds)
        accept();
}

void FieldForm::setCovered(bool covered) {
    // Being covered accepts at once, without the delay that a lost focus gets.
    if (covered)
        accept();
}

void FieldForm::paint() {
    // The ground goes down first, because the box is painted over it.
    painter().fill(box_->frame(), Palette::ground);
    paintWidgets();
}

}  // namespace AM_Prompt

// A window of widgets: it routes mouse and keys to them and keeps the focus.
#pragma once

#include "AM_View/prompts/AM_PromptTextBox.h"
#include "AM_View/prompts/AM_PromptWindow.h"

namespace AM_Prompt {

class Form : public PaintedWindow, public Question {
public:
    static constexpr float margin = 16.0f;
    static constexpr float gap = 8.0f;
    static constexpr float titleHeight = 44.0f;

    Form(const Services& services, const Surroundings& surroundings)
        : PaintedWindow(surroundings), services_(services), surroundings_(surroundings) {}

    // The user has answered, or there is no window in which to.
    bool isFinished() const { return isFinished_ || !window(); }

    bool key(char32_t code, unsigned modifiers) override;
    void tick() override;
    void setCovered(bool covered) override;

    bool pressed(vec2 point, unsigned modifiers) override;
    bool moved(vec2 point, bool buttonDown) override;
    void released(vec2 point) override;
    void wheel(vec2 point, unsigned modifiers, int step) override;
    void focusChanged(bool hasFocus) override;
    void pointerLeft() override;
    void closeRequested() override { cancel(); }

protected:
    struct ButtonRequest {
        std::string text;
        bool isDefault;
        std::function<void()> action;
    };

    // Enter, where no widget has a use for it; Escape.
    virtual void accept() = 0;
    virtual void cancel() = 0;
    void finish() { isFinished_ = true; }
    bool takesInput() const { return !isCovered_ && !isFinished_; }

    // Tab goes through the widgets in the order of their adding.
    template <typename Kind, typename... Arguments>
    Kind& add(Arguments&&... arguments) {
        widgets_.push_back(std::make_unique<Kind>(std::forward<Arguments>(arguments)...));
        return static_cast<Kind&>(*widgets_.back());
    }
    TextBox& addTextBox(const AM_Rect& frame, std::string_view text,
                        const TextBox::Options& options);
    // From left to right, ending at the lower right corner. Gives the default one, if any.
    Button* addButtonRow(std::vector<ButtonRequest> buttons, vec2 formSize);
    // These come first in the order of Tab.
    void putFirst(const std::vector<Widget*>& widgets);
    void setFocus(Widget* widget);
    const Widget* getFocus() const { return focus_; }

    // In units: the editor's, or the monitor's where there is no editor.
    vec2 getAvailableSize() const;
    // In the middle of the editor; in a window of its own where it doesn't fit there.
    void showAsDialog(vec2 size, std::string title);
    void showInEditor(const AM_PixelRect& bounds, float cornerRadius);

    void paint() override;
    void paintWidgets();

    const Services& services_;
    const Surroundings surroundings_;

private:
    Widget* widgetAt(vec2 point) const;
    void hover(Widget* widget);
    void moveFocus(bool forward);
    int countClick(vec2 point);
    void answered();

    std::vector<std::unique_ptr<Widget>> widgets_;
    std::string title_;
    vec2 size_;
    Widget* focus_ = nullptr;
    Widget* hovered_ = nullptr;
    Widget* pressed_ = nullptr;
    vec2 lastPressPoint_;
    std::int64_t lastPressTime_ = 0;
    int clickCount_ = 0;
    std::int64_t blinkStart_ = 0;
    bool isCaretOn_ = true;
    bool showsFocus_ = false;
    bool hasKeyboard_ = true;
    bool isCovered_ = false;
    bool isFinished_ = false;
};

}  // namespace AM_Prompt

// A pop-up menu with its open sub-menus, worked by mouse and keys.
#pragma once

#include "AM_View/prompts/AM_PromptMenuPane.h"

namespace AM_Prompt {

// Holds the pointer and the keyboard from its opening to its end. It hears the events of all its
// panes, in pixels of the screen.
class PopupMenu : public Question, private AM_WindowClient {
public:
    PopupMenu(const Services& services, Surroundings surroundings, const AM_Menu::Table& table,
              vec2 screenPoint, bool alternateMenu);

    // The chosen entry's index, or 0 once the menu was dismissed.
    std::optional<int> getAnswer() const { return choice_; }
    bool isFinished() const { return choice_.has_value(); }

    bool key(char32_t code, unsigned modifiers) override;
    void tick() override;
    void setCovered(bool covered) override;

private:
    struct Level {
        std::unique_ptr<MenuPane> pane;
        int parentRow = -1;
    };
    struct Rest {  // of the pointer, on a row that may open or close sub-menus
        std::size_t level;
        std::int64_t since;
    };

    bool pressed(vec2 point, unsigned modifiers) override;
    bool moved(vec2 point, bool buttonDown) override;
    void released(vec2 point) override;
    void wheel(vec2 point, unsigned modifiers, int step) override;
    void exposed() override {}
    void focusChanged(bool hasFocus) override;

    MenuPane* addLevel(int menu, int parentRow);
    MenuPane& pane(std::size_t level) const { return *levels_[level].pane; }
    std::optional<std::size_t> levelAt(vec2 point) const;
    void closeBelow(std::size_t level);
    void hover(vec2 point);
    void followHighlight(std::size_t level);
    void activate(std::size_t level);
    void enterSubMenu(std::size_t level);
    void finish(int choice);

    const Services& services_;
    Surroundings surroundings_;
    const AM_Menu::Table& table_;
    bool alternateMenu_;
    vec2 openingPoint_;
    std::int64_t openingTime_;

    std::vector<Level> levels_;
    std::optional<Rest> rest_;
    std::optional<int> choice_;
    std::optional<std::int64_t> focusLossTime_;
    bool hasGrab_ = false;
    bool wasPressed_ = false;
};

}  // namespace AM_Prompt

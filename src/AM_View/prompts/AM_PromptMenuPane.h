// One level of a pop-up menu in its window.
#pragma once

#include "AM_View/dialogs/AM_MenuTable.h"
#include "AM_View/prompts/AM_PromptScrolling.h"
#include "AM_View/prompts/AM_PromptWindow.h"

namespace AM_Prompt {

// Knows its rows and decides nothing: its window's events go to the menu, in pixels of the screen,
// which all points here are too. Row -1 is none.
class MenuPane : public PaintedWindow {
public:
    MenuPane(const Surroundings& surroundings, const AM_Menu::Table& table,
             std::vector<int> entries, AM_WindowClient& menu);

    // With a corner at the point, or beside a row of another pane; always within the monitor.
    void showAt(AM_Display& display, vec2 point);
    void showBeside(AM_Display& display, const MenuPane& parent, int row);

    bool contains(vec2 point) const;
    // Only rows that can be chosen.
    int rowAt(vec2 point) const;
    int entryIndex(int row) const { return entries_[static_cast<std::size_t>(row)]; }
    const AM_Menu::Entry& entry(int row) const { return table_[entryIndex(row)]; }

    int getHighlight() const { return highlight_; }
    void setHighlight(int row);
    // Moves the highlight as the key asks, and brings it into view.
    void followKey(char32_t code);

    void scroll(int step);
    bool pressBar(vec2 point);
    bool dragBar(vec2 point);
    bool releaseBar();

    bool pressed(vec2 point, unsigned modifiers) override;
    bool moved(vec2 point, bool buttonDown) override;
    void released(vec2 point) override;
    void wheel(vec2 point, unsigned modifiers, int step) override;
    bool key(char32_t code, unsigned modifiers) override { return menu_.key(code, modifiers); }
    void focusChanged(bool hasFocus) override { menu_.focusChanged(hasFocus); }

private:
    int numRows() const { return static_cast<int>(entries_.size()); }
    float topOf(int row) const { return tops_[static_cast<std::size_t>(row)]; }
    int rowAtHeight(float y) const;
    bool canChoose(int row) const;
    std::optional<int> findCheckedRow() const;
    std::optional<int> findPresentValue() const;
    bool repaintIf(bool changed);

    void fitInto(const AM_PixelRect& area);
    void open(AM_Display& display, const AM_PixelRect& area);
    vec2 corner() const { return bounds_.toRect().position(); }
    vec2 toUnits(vec2 point) const { return (point - corner()) / scale(); }

    void paint() override;
    void paintRow(int row, const AM_Rect& rect);

    const AM_Menu::Table& table_;
    std::vector<int> entries_;
    std::vector<float> tops_;  // of each row, and of the end
    AM_WindowClient& menu_;
    AM_PixelRect bounds_;
    Scroller scroller_;
    float textLeft_;
    int highlight_ = -1;
    std::string typedNumber_;
    bool opensLeftwards_ = false;
};

}  // namespace AM_Prompt

// What menus, lists and long texts share: a scroll bar, and the keys that move through rows.
#pragma once

#include "AM_View/prompts/AM_PromptPainter.h"

namespace AM_Prompt {

// Content that may be higher than its view, with a bar at the view's right edge where it is.
class Scroller {
public:
    static constexpr float barWidth = 12.0f;

    void setUp(const AM_Rect& view, float contentHeight);

    const AM_Rect& view() const { return view_; }
    bool overflows() const { return contentHeight_ > view_.height; }
    // Between a height in the content and one in the window.
    float toWindow(float y) const { return view_.y + y - offset_; }
    float toContent(float y) const { return y - view_.y + offset_; }
    // A strip of the content, as wide as the view without the bar.
    AM_Rect strip(float top, float height) const;

    void wheel(int step);
    void reveal(float top, float height);
    // True when the press is the bar's; then the drags are too, until the release.
    bool press(vec2 point);
    bool drag(vec2 point);
    bool release();

    void paint(Painter& painter) const;

private:
    void scrollTo(float offset);
    AM_Rect thumb() const;

    AM_Rect view_;
    float contentHeight_ = 0.0f;
    float offset_ = 0.0f;
    std::optional<float> grip_;  // below the thumb's top, while it is dragged
};

struct RowList {
    int count = 0;
    int perPage = 1;
    bool wraps = false;
    // Nothing for a row that can't be chosen.
    std::function<std::optional<std::string_view>(int row)> textOf;
    // Where Up and Down begin in place of the ends.
    std::optional<int> start = {};

    // Where Up, Down, Page Up, Page Down, Home, End or an initial letter lead from a row (-1 is
    // none). Nothing for another key, or where there is no such row.
    std::optional<int> follow(char32_t key, int from) const;
    // Where a digit leads that goes on with a typed number, or begins the next one: to a row with
    // that number, wherever it stands in its text, else to one whose number begins so.
    std::optional<int> followDigit(char digit, std::string& number, int from) const;

private:
    using Match = std::function<bool(std::string_view text)>;
    std::optional<int> search(int start, int direction, bool around,
                              const Match& matches = {}) const;
};

}  // namespace AM_Prompt

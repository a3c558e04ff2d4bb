// A text on the screen: one line or many, to type in or only to read.
#pragma once

#include "AM_View/dialogs/AM_TextModel.h"
#include "AM_View/prompts/AM_PromptWidgets.h"

namespace AM_Prompt {

class TextBox : public Widget {
public:
    struct Options {
        std::size_t maxBytes = AM_TextModel::unlimited;
        bool isMultiLine = false;
        bool isEditable = true;
        bool isFramed = true;
        TextStyle style = bodyText;
        AM_TextAlignment alignment = AM_TextAlignment::left;  // of a single line that fits
        Colour background = Palette::well;
        Colour textColour = Palette::text;
    };
    struct Line {
        std::size_t start;
        std::size_t end;  // without the line feed or the blank at which it was broken
    };

    static std::vector<Line> breakLines(Painter& painter, std::string_view text, TextStyle style,
                                        float width);

    TextBox(const AM_Rect& frame, const Services& services, Painter& painter, std::string_view text,
            const Options& options);

    const std::string& getText() const { return model_.getText(); }
    void setText(std::string_view text);
    // Pasted text may arrive long after the key; the form has to hear of it then.
    void setPasteListener(std::function<void()> listener) { *pasteListener_ = std::move(listener); }

    void paint(Painter& painter, const State& state) override;
    bool takesFocus() const override { return options_.isEditable || scroller_.overflows(); }
    bool hasCaret() const override { return options_.isEditable; }
    void reachedByKeyboard() override;
    void press(vec2 point, unsigned modifiers, int count) override;
    void drag(vec2 point) override;
    void release(vec2) override { scroller_.release(); }
    void wheel(int step) override { scroller_.wheel(step); }
    bool key(char32_t code, unsigned modifiers) override;

private:
    AM_Rect textArea() const;
    std::string_view textOf(const Line& line) const;
    float widthOfText() const;
    // From the left edge.
    float caretIn(const Line& line, std::size_t position) const;
    float leftEdge() const;
    float middleOfLine(std::size_t index) const;
    std::size_t lineOf(std::size_t position) const;
    std::size_t positionInLine(std::size_t index, float x) const;
    std::size_t positionAt(vec2 point) const;
    void layOut();
    void revealCaret();

    bool clipboardKey(char32_t code, unsigned modifiers);
    bool lineKey(char32_t code, unsigned modifiers);
    bool readingKey(char32_t code);
    void copy() const;
    void paste();

    void paintLine(std::size_t index, const State& state);

    const Services& services_;
    Painter& painter_;
    Options options_;
    AM_TextModel model_;
    std::vector<Line> lines_;
    Scroller scroller_;
    float sideways_ = 0.0f;  // how far a single line is scrolled
    bool isSelecting_ = false;
    std::shared_ptr<std::function<void()>> pasteListener_ =
        std::make_shared<std::function<void()>>();
};

}  // namespace AM_Prompt

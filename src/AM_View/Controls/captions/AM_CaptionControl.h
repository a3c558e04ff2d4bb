// What labels, text inputs and headers share: a text that is fitted to its place, and its records.
#pragma once

#include "AM_View/core/AM_FontControl.h"
#include "AM_View/core/AM_Layout.h"

class AM_CaptionControl : public AM_FontControl, public AM_Layout::ResizeSetable {
public:
    enum class Truncation { none, left };

    const std::string& getText() const { return text_; }
    void setText(std::string_view text);

    AM_Rect getPaintBounds() const override;
    void setProperty(std::string_view name, int id, std::string_view value) override;
    void copySettingsTo(AM_ViewControl& clone) override;
    void buildEditMenu() override;
    // While the control is edited, "+" and "-" change the size of the font.
    bool handleKeyEvent(char32_t key, unsigned modifiers) override;

protected:
    AM_CaptionControl(AM_ViewMan& viewMan, const AM_Rect& bounds, const AM_ControlType& type,
                      Truncation truncation);

    static constexpr std::string_view switchWords[] = {"no", "yes"};

    // To the parameter of port 0, which then gives the text.
    bool isBound() const;
    void outputOwnRecords(std::ostream& script) override;
    // The font's, "text truncation", the subclass's own, and those for layouts.
    AM_Properties describeCaption(const AM_Properties& own);
    // After setupPortsAndResources, for a slot that must not start empty.
    void fallBackToBlack(int slot);
    using AlignmentVisitor =
        std::function<void(std::string_view caption, bool isCurrent, std::function<void()> choose)>;
    void forEachAlignment(const AlignmentVisitor& visit);

    // Graphic and colour 0 or, while disabled, 1.
    void drawGround(AM_Context& context) const;
    // The text as it fits the width, kept until text, fonts or width change. With `cutsEnd` a
    // long text that isn't truncated on the left ends in "...".
    std::string_view fitText(AM_Context& context, float width, bool cutsEnd = false);
    // Both in the context's colour. Wrapping answers the height that it took.
    void drawLine(AM_Context& context, std::string_view text, const AM_Rect& rect) const;
    float drawWrapped(AM_Context& context, std::string_view text) const;

private:
    struct Fit {
        const AM_Font* font;
        float fontSize;
        float scale;
        float width;
        Truncation truncation;
        bool cutsEnd;
        int fontRevision;  // of the system's fonts, which may come late

        bool operator==(const Fit&) const = default;
    };

    const Truncation defaultTruncation_;
    Truncation truncation_;
    std::string text_;
    std::string fittedText_;
    std::optional<Fit> fit_;
};

// The records of older skins for size, offset and alignments; the two last bear the prefix.
void readOldFontRecord(AM_FontControl& control, std::string_view alignmentPrefix,
                       std::string_view name, std::string_view value);

// In the GUI editor, "+" and "-" change the size of the font; false for any other key.
bool resizeFontByKey(AM_FontControl& control, char32_t key);

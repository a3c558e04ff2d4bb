// The base of the controls that draw text: a font, its size and the text's place.
#pragma once

#include "AM_View/core/AM_ViewControl.h"

class AM_Font;
class AM_FontList;
enum class AM_TextAlignment;

enum class AM_TextVAlignment { top, centre, bottom };

// Size, alignments and offset start as the skin's "DEFAULT" records for the type "Font" say.
class AM_FontControl : public AM_ViewControl {
public:
    AM_FontControl(AM_ViewMan& viewMan, const AM_Rect& bounds, const AM_ControlType& type);
    AM_FontControl(AM_ViewMan& viewMan, const AM_Rect& bounds);

    // The setters only store. Null is the default face.
    virtual void setFont(const AM_Font* font) { font_ = font; }
    virtual void setFontSize(float size) { style_.size = size; }
    virtual void setFontAlignment(AM_TextAlignment alignment) { style_.alignment = alignment; }
    virtual void setFontVAlignment(AM_TextVAlignment alignment) { style_.vAlignment = alignment; }
    virtual void setFontVOffset(float offset) { style_.vOffset = offset; }
    const AM_Font* getFont() const { return font_; }
    float getFontSize() const { return style_.size; }
    AM_TextAlignment getFontAlignment() const { return style_.alignment; }
    AM_TextVAlignment getFontVAlignment() const { return style_.vAlignment; }
    float getFontVOffset() const { return style_.vOffset; }
    // A font of the fonts folder; an empty name gives the first.
    const AM_Font* findFont(std::string_view name) const;

    // Gives the context the font and its size.
    void useFont(AM_Context& context) const;
    // One line in the context's colour, with this font, the alignments and the offset.
    void drawText(AM_Context& context, std::string_view text, const AM_Rect& rect) const;

    AM_Properties getPropertyDescriptions() override;
    void setProperty(std::string_view name, int id, std::string_view value) override;
    void outputProperties(std::ostream& script) override;
    void copySettingsTo(AM_ViewControl& clone) override;
    void buildEditMenu() override;
    bool executeMenuCommand(const AM_MenuChoice& choice) override;

private:
    struct Style {
        float size;
        float vOffset;
        AM_TextAlignment alignment;
        AM_TextVAlignment vAlignment;
    };
    static Style readDefaultStyle(AM_ViewMan& viewMan);

    std::shared_ptr<const AM_FontList> fonts_;
    const AM_Font* font_ = nullptr;
    const Style defaultStyle_;
    Style style_ = defaultStyle_;
};

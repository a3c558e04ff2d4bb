// Fills lines with its children as a paragraph does with words, and takes their height.
#pragma once

#include "AM_View/Controls/containers/AM_Layout_Box.h"

namespace AM_Layout {

// After changing a field, call invalidateLayout().
class LineFlow : public Box {
public:
    static const AM_ControlType type;
    // A pair stays on one line, without a gap. It takes part when its first child is visible.
    enum class Mode { single, pairs };

    LineFlow(AM_ViewMan& viewMan, const AM_Rect& bounds);

    float lineHeight;
    Align lineAlign;
    Align itemAlign;  // within the line's height
    float itemSpacing;
    Mode mode;

    void layout() override;
    AM_Properties getPropertyDescriptions() override;

protected:
    void layoutChildren(AM_Context& context, const AM_Rect& clip) override;

private:
    struct Word {
        AM_ViewControl* first;
        AM_ViewControl* partner;
        float width;
    };

    std::vector<Word> collectWords() const;
    // Takes as many words as fit, and at least one.
    void buildLine(std::span<const Word>& words, float top);
};

}  // namespace AM_Layout

// The button that stands for a tag or a category in the tag filter and in the inspector.
#pragma once

#include "AM_View/Controls/buttons/AM_StateButton.h"

class TagChip : public AM_StateButton::Control {
public:
    enum class Role { tag, category, categoryTag, chosenTag, remover };

    using Control::Control;

    Role role = Role::tag;
    std::int64_t id = 0;  // of the tag, or of the category's group
    // Above 0 the chip is rounded, and leaves the gap free at its right end.
    float cornerRadius = 0.0f;
    float trailingGap = 0.0f;
    // For every press, also the second of a double click.
    std::function<void(TagChip&, vec2 point, unsigned modifiers)> onPress;

    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseDoubleClick(vec2 point, unsigned modifiers) override { mouseDown(point, modifiers); }
    void draw(AM_Context& context) override;
};

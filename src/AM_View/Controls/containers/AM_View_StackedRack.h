// Shows a chosen list of its children in a column or a row, and animates every change of the list.
#pragma once

#include "AM_View/core/AM_ViewControl.h"

// Nothing is shown until showItems(). In a scroll view it fills the window and scrolls to an item
// that joins alone.
class AM_View_StackedRack : public AM_ViewControl {
public:
    static const AM_ControlType type;
    // From where new items fly in. By default, from before the rack's start.
    enum class Transition { fromStart, fromLeft, fromRight, fromAbove, fromBelow, none };

    AM_View_StackedRack(AM_ViewMan& viewMan, const AM_Rect& bounds);

    // The last word of a name or, when that is one character, the last two; of "Pane 2", "Pane".
    static std::string_view itemKey(std::string_view controlName);
    // For each name the first child with that key; a name without one is traced and skipped.
    std::vector<AM_ViewControl*> findItem(std::span<const std::string> names) const;
    void showItems(std::span<const std::string> names, Transition transition);
    // Closes the gaps and overlaps that items have left by changing their size.
    void restack(Transition transition = Transition::fromStart) {
        arrangeItems(transition, items_);
    }

    AM_ViewControl& addSubControl(std::unique_ptr<AM_ViewControl> child,
                                  uint32_t layerMask = allLayers,
                                  bool offsetByParent = true) override;
    void setVisibleForLayer(bool visible, uint32_t layers = allLayers,
                            Asked asked = Asked::directly) override;
    void receiveMessage(AM_Object* sender, AM_Message message) override;
    void draw(AM_Context& context) override;
    AM_Properties getPropertyDescriptions() override;

private:
    enum class Direction { vertical, horizontal };
    using Items = std::vector<AM_ControlRef<>>;

    bool isVertical() const { return direction_ == Direction::vertical; }
    float along(vec2 vector) const { return isVertical() ? vector.y : vector.x; }
    bool isListed(const AM_ViewControl& child) const;
    // Those that are not among `before` fly in; those that are only there fly out.
    void arrangeItems(Transition transition, const Items& before);
    vec2 findEntryPoint(const AM_ViewControl& item, vec2 slot, Transition transition) const;
    void dismiss(AM_ViewControl& item, Transition transition);
    void animateLength(float contentLength);
    void scrollTo(float start, float length);

    Items items_;
    Direction direction_;
    vec2 startMargin_;
    vec2 endMargin_;
    float spacing_;
};

// The field of the GUI editor's tools: it shows and edits whatever it was last bound to.
#pragma once

#include "AM_View/Controls/palette/iPaletteClient.h"
#include "AM_View/Controls/workshop/AM_FieldBinding.h"
#include "AM_View/core/AM_ControlRoles.h"
#include "AM_View/core/AM_FontControl.h"
#include "AM_View/core/iInspectorField.h"

// Follows its target on every tick, and is empty once the target's owner has left the skin. A child
// label gets the target's name.
class AM_View_EditMenus : public AM_FontControl,
                          public iIntegerField,
                          public iInspectorField,
                          public iInternalPaletteDrag {
public:
    static const AM_ControlType type;
    static constexpr std::string_view emptyText = " . ";
    enum ColourSlot { backgroundColour, borderColour, textColour };

    AM_View_EditMenus(AM_ViewMan& viewMan, const AM_Rect& bounds);

    void bindInteger(AM_ViewControl* owner, std::string_view label, int32_t& target,
                     ValueNames names, int32_t minimum, int32_t maximum) override;
    void bindColour(AM_ViewControl* control, int slot) override;
    void bindGraphic(AM_ViewControl* control, int slot) override;
    void bindPort(AM_ViewControl* control, int port) override;
    void bindName(AM_ViewControl& control) override;
    void bindProperty(AM_ViewControl& control, const AM_View_Property& property) override;
    void bindLayer(AM_ViewControl& owner, int layer);
    // A null colour unbinds the field.
    void bindColourComponent(AM_ViewControl* owner, AM_Colour* colour,
                             AM_ColourComponent component);
    const std::string& getText() const { return text_; }

    bool canAcceptPaletteDrag(vec2 point, PaletteDragPayload payload) override;
    void acceptPaletteDrag(vec2 point, AM_GuiObject* source, PaletteDragPayload payload) override;

    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseDrag(vec2 point) override;
    void mouseDoubleClick(vec2 point, unsigned modifiers) override;
    void mouseWheel(int step, unsigned modifiers) override;
    void timer() override;
    void draw(AM_Context& context) override;

    AM_Properties getPropertyDescriptions() override;

private:
    // A copy, since an edit may bind the field anew. Null while there is nothing to edit.
    AM_FieldBindingPtr getBinding() const;
    void bind(AM_FieldBindingPtr binding, std::string_view label = {});
    void bindSlot(AM_ViewControl* control, AM_SlotKind kind, int slot, std::string_view slotName,
                  std::string_view unboundLabel);
    void followTarget();

    AM_FieldBindingPtr binding_;
    AM_FieldBindingPtr dragged_;  // an edit may bind the field anew in mid-drag
    std::string text_{emptyText};
    bool iterates_ = false;  // kept for the skins that name it
};

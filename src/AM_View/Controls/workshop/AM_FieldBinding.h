// What a field of the GUI editor is bound to, and how that is shown and edited.
#pragma once

#include "AM_View/core/AM_ViewControl.h"

class AM_View_EditMenus;

// The field calls it only while its owner, if it has one, is in the skin.
class AM_FieldBinding {
public:
    using Buffer = char[128];

    AM_FieldBinding(AM_View_EditMenus& field, AM_ViewControl* owner)
        : field_(field), owner_(owner), hasOwner_(owner != nullptr) {}
    virtual ~AM_FieldBinding() = default;

    bool isLive() const { return !hasOwner_ || (owner_ && !owner_->isDisposed()); }

    // Changes whenever the picture does. It may lie in the buffer.
    virtual std::string_view getText(Buffer& buffer) const = 0;
    // False: the field draws the text.
    virtual bool draw(AM_Context& /*context*/) const { return false; }

    // True: the drags follow.
    virtual bool press(vec2 /*point*/, unsigned /*modifiers*/) { return false; }
    virtual void drag(vec2 /*point*/) {}
    virtual void doubleClick(vec2 point, unsigned modifiers) { press(point, modifiers); }
    virtual bool takesWheel() const { return false; }
    virtual void step(int /*steps*/) {}
    // Of a colour that is dragged out of a palette.
    virtual bool takesColour() const { return false; }
    virtual void dropColour(AM_Colour& /*colour*/) {}

protected:
    // The owner hears of it by AM_Message_EditFieldChanged, with the edited number's address.
    void announceEdit(const int32_t* target = nullptr);

    AM_View_EditMenus& field_;
    const AM_ControlRef<> owner_;

private:
    const bool hasOwner_;
};

using AM_FieldBindingPtr = std::shared_ptr<AM_FieldBinding>;

AM_FieldBindingPtr makeIntegerBinding(AM_View_EditMenus& field, AM_ViewControl* owner,
                                      int32_t& target, ValueNames names, int32_t minimum,
                                      int32_t maximum);
AM_FieldBindingPtr makePropertyBinding(AM_View_EditMenus& field, AM_ViewControl& owner,
                                       const AM_View_Property& property);
AM_FieldBindingPtr makeNameBinding(AM_View_EditMenus& field, AM_ViewControl& owner);

enum class AM_SlotKind { colour, graphic, port };
AM_FieldBindingPtr makeSlotBinding(AM_View_EditMenus& field, AM_ViewControl& owner,
                                   AM_SlotKind kind, int slot);
AM_FieldBindingPtr makeLayerBinding(AM_View_EditMenus& field, AM_ViewControl& owner, int layer);

enum class AM_ColourComponent { red, green, blue, alpha, location, hue, saturation, value };
AM_FieldBindingPtr makeComponentBinding(AM_View_EditMenus& field, AM_ViewControl* owner,
                                        AM_Colour& colour, AM_ColourComponent component);

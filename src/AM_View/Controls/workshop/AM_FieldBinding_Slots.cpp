// The bindings to a control's colours, graphics, ports and layers.
#include "AM_STD/AM_Text.h"
#include "AM_View/Controls/workshop/AM_View_EditMenus.h"
#include "AM_View/core/AM_ResourceMenus.h"
#include "AM_View/core/AM_SkinEdits.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/drawing/AM_Colour.h"
#include "AM_View/graphics/AM_Graphic.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"

namespace {

// Gives edit fields their text and their mouse action for the slots and layers of a control. The
// bindings keep just an index beside the owner and ask it for the present state whenever text is
// wanted, so a change made elsewhere needs no copying here. A press either builds a menu of
// choices for the slot or makes the layer current, and returns false because no drag follows. The
// two functions at the end hand the bindings out as pointers to their common base.
class SlotBinding : public AM_FieldBinding {
public:
    SlotBinding(AM_View_EditMenus& field, AM_ViewControl& owner, AM_SlotKind kind, int slot)
        : AM_FieldBinding(field, &owner), kind_(kind), slot_(slot) {}

    std::string_view getText(Buffer& buffer) const override {
        if (kind_ == AM_SlotKind::colour)
            return nameOf(owner_->getColour(slot_));
        if (kind_ == AM_SlotKind::graphic)
            return nameOf(owner_->getGraphic(slot_));
        const ParamInfo* parameter = owner_->getParamInfo(slot_);
        // A slot without a parameter leads to a null module as well, so the one test below covers
        // both cases and parameter can be used after it.
        const ModuleInfo* module =
            parameter ? owner_->viewInterface().getModuleInfo(parameter->moduleID) : nullptr;
        if (!module)
            return AM_View_EditMenus::emptyText;
        return {buffer, AM_STD::sprintf(buffer, "%s: %s", module->shortName, parameter->longName)};
    }

    bool press(vec2 point, unsigned) override {
        // The choices are added to the menu begun here, so they must come between this call and
        // popupMenu().
        field_.viewMan().menus().beginMenu(owner_, point, editMenuContext);
        if (kind_ == AM_SlotKind::colour) {
            addColourChoices(*owner_, slot_, AM_Menu::rootMenu);
        } else if (kind_ == AM_SlotKind::graphic) {
            addGraphicChoices(*owner_, slot_, AM_Menu::rootMenu);
        } else {
            addModuleChooser(*owner_, AM_Menu::rootMenu);
            addChosenModuleParameters(*owner_, slot_, AM_Menu::rootMenu);
        }
        field_.viewMan().menus().popupMenu();
        return false;
    }

    bool takesColour() const override { return kind_ == AM_SlotKind::colour; }
    // Takes slot_ for a colour slot without looking at the kind, so takesColour() has to be asked
    // first.
    void dropColour(AM_Colour& colour) override {
        editSettings(*owner_, [&] { owner_->applyColour(&colour, slot_); });
    }

private:
    // An empty slot shows the common empty text in place of a name.
    static std::string_view nameOf(const AM_GuiObject* resource) {
        return resource ? resource->getName() : AM_View_EditMenus::emptyText;
    }

    const AM_SlotKind kind_;
    const int slot_;
};

class LayerBinding : public AM_FieldBinding {
public:
    LayerBinding(AM_View_EditMenus& field, AM_ViewControl& owner, int layer)
        : AM_FieldBinding(field, &owner), layer_(layer) {}

    std::string_view getText(Buffer& buffer) const override {
        // The star marks the layer that is current at the time of asking.
        const bool isCurrent = owner_->getCurrentLayer() == layer_;
        return {buffer,
                AM_STD::sprintf(buffer, isCurrent ? "* %s" : "%s", owner_->getLayerName(layer_))};
    }

    bool press(vec2, unsigned) override {
        owner_->setCurrentLayer(layer_);
        return false;
    }

private:
    const int layer_;
};

}  // namespace

AM_FieldBindingPtr makeSlotBinding(AM_View_EditMenus& field, AM_ViewControl& owner,
                                   AM_SlotKind kind, int slot) {
    return std::make_shared<SlotBinding>(field, owner, kind, slot);
}

AM_FieldBindingPtr makeLayerBinding(AM_View_EditMenus& field, AM_ViewControl& owner, int layer) {
    return std::make_shared<LayerBinding>(field, owner, layer);
}

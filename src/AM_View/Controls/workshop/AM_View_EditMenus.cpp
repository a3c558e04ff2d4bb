#include "AM_View/Controls/workshop/AM_View_EditMenus.h"

#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/drawing/AM_Colour.h"
#include "AM_View/drawing/AM_Context.h"

namespace {

constexpr std::string_view editFieldColours[] = {"Background", "Border", "Text", "HiLite"};
constexpr std::string_view anyIterates[] = {"", "yes"};

}  // namespace

const AM_ControlType AM_View_EditMenus::type =
    AM_ControlType::of<AM_View_EditMenus>("EditMenus", {64, 16}, LabelPlacement::leftAlignedBelow);

AM_View_EditMenus::AM_View_EditMenus(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_FontControl(viewMan, bounds, type) {
    setupPortsAndResources({.colours = editFieldColours, .flags = ControlFlag::timer});
}

// ---- Binding ----

AM_FieldBindingPtr AM_View_EditMenus::getBinding() const {
    return binding_ && binding_->isLive() ? binding_ : nullptr;
}

void AM_View_EditMenus::bind(AM_FieldBindingPtr binding, std::string_view label) {
    binding_ = std::move(binding);
    setWantsWheelGestures(binding_ && binding_->takesWheel());
    if (!label.empty())
        setLabelText(label);
    followTarget();
    invalidate();
}

void AM_View_EditMenus::bindInteger(AM_ViewControl* owner, std::string_view label, int32_t& target,
                                    ValueNames names, int32_t minimum, int32_t maximum) {
    bind(makeIntegerBinding(*this, owner, target, names, minimum, maximum), label);
}

void AM_View_EditMenus::bindSlot(AM_ViewControl* control, AM_SlotKind kind, int slot,
                                 std::string_view slotName, std::string_view unboundLabel) {
    if (slotName.empty())
        bind(nullptr, control ? "n/a" : unboundLabel);
    else
        bind(makeSlotBinding(*this, *control, kind, slot), slotName);
}

void AM_View_EditMenus::bindColour(AM_ViewControl* control, int slot) {
    bindSlot(control, AM_SlotKind::colour, slot, control ? control->getColourName(slot) : "",
             "no colour object");
}

void AM_View_EditMenus::bindGraphic(AM_ViewControl* control, int slot) {
    bindSlot(control, AM_SlotKind::graphic, slot, control ? control->getGraphicName(slot) : "",
             "no graphic object");
}

void AM_View_EditMenus::bindPort(AM_ViewControl* control, int port) {
    const AM_PortDescriptor* descriptor = control ? control->getPortDescriptor(port) : nullptr;
    bindSlot(control, AM_SlotKind::port, port, descriptor ? descriptor->name : "", "no parameters");
}

void AM_View_EditMenus::bindName(AM_ViewControl& control) {
    bind(makeNameBinding(*this, control), "Control");
}

void AM_View_EditMenus::bindProperty(AM_ViewControl& control, const AM_View_Property& property) {
    bind(makePropertyBinding(*this, control, property), property.name);
}

void AM_View_EditMenus::bindLayer(AM_ViewControl& owner, int layer) {
    bind(makeLayerBinding(*this, owner, layer));
}

void AM_View_EditMenus::bindColourComponent(AM_ViewControl* owner, AM_Colour* colour,
                                            AM_ColourComponent component) {
    bind(colour ? makeComponentBinding(*this, owner, *colour, component) : nullptr);
}

void AM_View_EditMenus::followTarget() {
    AM_FieldBinding::Buffer buffer;
    const AM_FieldBindingPtr binding = getBinding();
    const std::string_view text = binding ? binding->getText(buffer) : emptyText;
    if (text != text_) {
        text_ = text;
        invalidate();
    }
}

void AM_View_EditMenus::timer() {
    if (isVisible())
        followTarget();
}

// ---- The mouse ----

bool AM_View_EditMenus::mouseDown(vec2 point, unsigned modifiers) {
    const AM_FieldBindingPtr binding = getBinding();
    dragged_ = binding;
    return binding && binding->press(point, modifiers);
}

void AM_View_EditMenus::mouseDrag(vec2 point) {
    if (const AM_FieldBindingPtr binding = dragged_; binding && binding->isLive())
        binding->drag(point);
}

void AM_View_EditMenus::mouseDoubleClick(vec2 point, unsigned modifiers) {
    if (const AM_FieldBindingPtr binding = getBinding())
        binding->doubleClick(point, modifiers);
}

void AM_View_EditMenus::mouseWheel(int step, unsigned modifiers) {
    const AM_FieldBindingPtr binding = getBinding();
    if (binding && binding->takesWheel())
        binding->step(step);
    else
        AM_FontControl::mouseWheel(step, modifiers);
}

bool AM_View_EditMenus::canAcceptPaletteDrag(vec2, PaletteDragPayload payload) {
    return payload == PaletteDragPayload::colour && getBinding() && binding_->takesColour();
}

void AM_View_EditMenus::acceptPaletteDrag(vec2 point, AM_GuiObject* source,
                                          PaletteDragPayload payload) {
    auto* colour = dynamic_cast<AM_Colour*>(source);
    if (colour && canAcceptPaletteDrag(point, payload))
        getBinding()->dropColour(*colour);
}

void AM_View_EditMenus::draw(AM_Context& context) {
    drawPlainFace(context, *this);
    context.setColourObject(getColour(textColour));
    const AM_FieldBindingPtr binding = getBinding();
    if (binding && binding->draw(context))
        return;
    const AM_ClipScope clip(context, getBounds());
    drawText(context, text_, getBounds());
}

// ---- Scripts and the GUI editor ----

AM_Properties AM_View_EditMenus::getPropertyDescriptions() {
    const AM_Properties kept{
        {"iterate", iterates_, anyIterates, false, lateSwitchInMenu("iterate")}};
    return AM_FontControl::getPropertyDescriptions() + kept;
}

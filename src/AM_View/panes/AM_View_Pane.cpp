// A pane's layers, its messages and its records.
#include "AM_View/core/AM_View_Pane.h"

#include "AM_Files/AM_String.h"
#include "AM_STD/AM_Trace.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/graphics/AM_GraphicFactory.h"
#include "AM_View/manager/AM_ViewEditing.h"
#include "AM_View/manager/AM_ViewFocus.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewResources.h"
#include "AM_View/panes/AM_PaneCompositor.h"

#include <bit>

namespace {

// The port that carries the number of the current layer.
constexpr int layerPort = 0;
constexpr AM_PortDescriptor panePorts[] = {
    {"LayerMem", PortKind::integer | PortKind::continuous | PortKind::meter}};
constexpr std::string_view paneColours[] = {"Background", "Border", "BackHighlight", "Tint"};
constexpr std::string_view paneGraphics[] = {"PaneBackground"};
constexpr vec2 newPaneSize{200, 200};

// Selecting a layer of this name collapses a collapsible pane; for other panes it is a name like
// any other.
constexpr std::string_view collapsedLayerName = "-";
// Slack for comparing bottom edges in updateCollapse(): a parent that ends up to 5 units above the
// pane still counts as having its full height.
constexpr float collapseTolerance = 5.0f;

// Rounded panes share one graphic, which is found by its name and made when it isn't there yet.
// Null if the factory yields none.
AM_Graphic* findOrMakeRoundRect(AM_ViewMan& viewMan) {
    constexpr std::string_view name = "defaultRoundRect";
    if (AM_Graphic* existing = viewMan.resources().findGraphic(name))
        return existing;
    std::unique_ptr<AM_Graphic> shape =
        createGraphicByType("rounded rect", &viewMan.resources(), 0);
    if (!shape)
        return nullptr;
    shape->setName(name);
    shape->setProperty("colour", 0, "defaultBackground");
    shape->setProperty("colour", 1, "defaultBorder");
    return &viewMan.resources().registerGraphic(std::move(shape));
}

std::unique_ptr<AM_ViewControl> createCollapsiblePane(AM_ViewMan& viewMan, const AM_Rect& bounds) {
    auto pane = std::make_unique<AM_View_Pane>(viewMan, bounds, AM_View_Pane::collapsibleType);
    pane->makeCollapsible();
    return pane;
}

std::unique_ptr<AM_ViewControl> createRoundedPane(AM_ViewMan& viewMan, const AM_Rect& bounds) {
    auto pane = std::make_unique<AM_View_Pane>(viewMan, bounds, AM_View_Pane::roundedType);
    pane->setGraphic(findOrMakeRoundRect(viewMan), 0);
    return pane;
}

}  // namespace

// All three types make the same class; the creators of the other two then set an option or a
// graphic.
const AM_ControlType AM_View_Pane::type = AM_ControlType::of<AM_View_Pane>("Pane", newPaneSize);
const AM_ControlType AM_View_Pane::collapsibleType{"CollPane", newPaneSize, createCollapsiblePane,
                                                   0, sizeof(AM_View_Pane)};
const AM_ControlType AM_View_Pane::roundedType{"RoundedPane", newPaneSize, createRoundedPane, 0,
                                               sizeof(AM_View_Pane)};

AM_View_Pane::AM_View_Pane(AM_ViewMan& viewMan, const AM_Rect& bounds,
                           const AM_ControlType& ownType)
    : AM_ViewControl(viewMan, bounds, ownType) {
    setPane(true);
    setNumLayers(1);
    setupPortsAndResources({.ports = panePorts, .colours = paneColours, .graphics = paneGraphics});
    int number = 0;
    // Slots beyond the first layer are named too, so that addLayer() finds a name waiting. The
    // names count from 1: layer 0 is "Layer 1".
    for (std::string& name : layerNames_)
        name = "Layer " + std::to_string(++number);
}

AM_View_Pane::~AM_View_Pane() = default;

// Scripts know that a pane is collapsible by its type alone.
const AM_ControlType& AM_View_Pane::getType() const {
    // The type of a derived class passes through unchanged. Among the pane's own types the option
    // decides: a rounded pane made collapsible reports "CollPane", and one made as "CollPane"
    // whose option is off reports "Pane".
    const AM_ControlType& made = AM_ViewControl::getType();
    if (&made != &type && &made != &collapsibleType && &made != &roundedType)
        return made;
    if (options_.collapsible)
        return collapsibleType;
    return &made == &collapsibleType ? type : made;
}

void AM_View_Pane::makeCollapsible() {
    options_.collapsible = true;
}

// ---- Layers ----

std::string_view AM_View_Pane::getLayerName(int layer) const {
    return isLayer(layer) ? std::string_view(layerNames_[static_cast<std::size_t>(layer)]) : "";
}

void AM_View_Pane::setLayerName(int layer, std::string_view name) {
    if (!isLayer(layer))
        return;
    storeLayerName(layer, name);
    // Selected again because the name decides whether the pane is collapsed.
    if (layer == getCurrentLayer())
        setCurrentLayer(layer);
}

// Doesn't test the index; both callers have done so.
void AM_View_Pane::storeLayerName(int layer, std::string_view name) {
    layerNames_[static_cast<std::size_t>(layer)] = AM_STD::cutAtCharacter(name, maximumNameLength);
}

void AM_View_Pane::addLayer() {
    // Layers count from 0, so the present number is the index of the new one: with three layers it
    // is 3. isLayer() tests against the maximum and not against the layers in use.
    const int layer = getNumLayers();
    if (!isLayer(layer)) {
        AM_STD::trace("ERROR: %s has all its %d layers", getName(), maximumLayers);
        return;
    }
    setNumLayers(layer + 1);
    setCurrentLayer(layer);
}

// The engine is told only if the port is bound to a number parameter. The pane's own port is set
// either way, and that is what switches the layer.
void AM_View_Pane::setCurrentLayer(int layer) {
    const auto value = static_cast<float>(layer);
    if (getPort(layerPort)->isBoundTo(PortKind::numbers))
        viewInterface().view_setParameter(static_cast<int>(getParamInfo(layerPort)->ParamID),
                                          value);
    setParameterValue(layerPort, value);
}

// A value that arrives at the layer port takes effect at once, whoever sets it.
void AM_View_Pane::setParameterValue(int port, const AM_PortValue& value) {
    AM_ViewControl::setParameterValue(port, value);
    if (port == layerPort)
        selectLayer(AM_PixelRect::truncate(value.number()));
}

void AM_View_Pane::connectParameterPort(int port, const ParamInfo* parameter) {
    AM_ViewControl::connectParameterPort(port, parameter);
    if (port != layerPort)
        return;
    // Forgotten so that the first reading of the new parameter selects its layer, even if it
    // equals the last reading of the old one.
    polledLayer_.reset();
    // The timer runs only for a meter, whose value is polled.
    setTimerEnabled(getPort(layerPort)->isBoundTo(PortKind::meter));
}

void AM_View_Pane::timer() {
    if (!getPort(layerPort)->isBoundTo(PortKind::meter))
        return;
    // Rounded before it is cut to an integer, so a reading of 1.9 means layer 2.
    const int layer = AM_PixelRect::truncate(std::round(getValue(layerPort)));
    // The exchange stores the new reading and yields the last one. An unchanged reading ends here,
    // which spares a message and a repaint at every tick; after a reset the empty value differs
    // from any layer.
    if (std::exchange(polledLayer_, layer) != layer)
        selectLayer(layer);
}

// An index outside the pane's layers falls back to 0, as 5 does with three layers.
void AM_View_Pane::selectLayer(int wanted) {
    const int layer = wanted >= 0 && wanted < getNumLayers() ? wanted : 0;
    updateCollapse(layer);
    // Must precede showCurrentLayer(), which goes by the current layer's bit. The message follows
    // when the children already match the new layer.
    storeCurrentLayer(layer);
    showCurrentLayer();
    sendMessage(AM_TYPE_ViewControl, AM_Message_LayerChanged{layer});
    invalidate();
}

// A child that stands on several layers hears which of them shows it.
void AM_View_Pane::showCurrentLayer() {
    for (AM_ViewControl& child : subControls()) {
        // A child that isn't on the layer is addressed with allLayers, because a pane ignores a
        // call whose layers miss its own mask: given the current bit alone, a child pane from
        // another layer would stay visible.
        const bool isOnLayer = (child.getLayerMask() & currentLayerBit()) != 0;
        child.setVisibleForLayer(isOnLayer && isVisible(false),
                                 isOnLayer ? currentLayerBit() : allLayers, Asked::withSiblings);
    }
}

// The parent gives up the pane's height, or takes it back, unless it has done so already.
void AM_View_Pane::updateCollapse(int layer) {
    if (!options_.collapsible)
        return;
    isCollapsed_ = getLayerName(layer) == collapsedLayerName;
    AM_ViewControl* parent = getParentControl();
    if (!parent)
        return;
    // Example: pane and parent both end at 300, so room is 5 and a collapse goes ahead; with a
    // pane 100 high the parent then ends at 200. Now room is -95, so a second collapse is ignored,
    // while expanding gives the 100 back.
    const float room = parent->getBounds().bottom() - (getBounds().bottom() - collapseTolerance);
    if (isCollapsed_ ? room <= 0.0f : room >= 0.0f)
        return;
    const float change = isCollapsed_ ? -getBounds().height : getBounds().height;
    // Invalidated before and after the change, since a parent that has shrunk no longer covers the
    // strip it gave up.
    parent->invalidate();
    parent->setSize(parent->getBounds().size() + vec2{0.0f, change});
    parent->invalidate();
}

// Layer 0 has its graphic in the control's own slot 0, the others have theirs in layerGraphics_.
// The index isn't tested.
AM_Graphic* AM_View_Pane::getLayerGraphic(int layer) const {
    return layer == 0 ? getGraphic(0) : layerGraphics_[static_cast<std::size_t>(layer)];
}

// A layer without a graphic of its own shows that of layer 0.
AM_Graphic* AM_View_Pane::getBackground() const {
    AM_Graphic* own = getLayerGraphic(getCurrentLayer());
    return own ? own : getGraphic(0);
}

void AM_View_Pane::setLayerGraphic(AM_Graphic* graphic, int layer) {
    if (layer == 0) {
        storeGraphic(graphic, 0);
        return;
    }
    layerGraphics_[static_cast<std::size_t>(layer)] = graphic;
    if (graphic)
        graphic->acquire();
    invalidate();
}

// The index is ignored: the graphic goes to whichever layer is current.
void AM_View_Pane::setGraphic(AM_Graphic* graphic, int) {
    setLayerGraphic(graphic, getCurrentLayer());
}

// ---- Children ----

AM_ViewControl& AM_View_Pane::addSubControl(std::unique_ptr<AM_ViewControl> child,
                                            uint32_t layerMask, bool offsetByParent) {
    // Here allLayers doesn't mean all of them: such a child is put on the current layer alone.
    const uint32_t layers = layerMask == allLayers ? currentLayerBit() : layerMask;
    AM_ViewControl& added = AM_ViewControl::addSubControl(std::move(child), layers, offsetByParent);
    // A child meant for another layer would otherwise show until the next change of layer.
    if ((layers & currentLayerBit()) == 0)
        added.setVisibleForLayer(false);
    return added;
}

void AM_View_Pane::setVisibleForLayer(bool visible, uint32_t layers, Asked asked) {
    if ((getLayerMask() & layers) == 0)
        return;
    // With hideOnInit the pane stays hidden when its parent shows its children together, and
    // appears only when it is asked for by itself. A call to hide takes effect in either case.
    storeVisible(visible && !(options_.hideOnInit && asked == Asked::withSiblings));
    updateOverlays();
    // The children follow, since their visibility depends on the pane's own.
    showCurrentLayer();
}

AM_ViewControl* AM_View_Pane::getControlInPoint(vec2 point) {
    AM_ViewControl* hit = AM_ViewControl::getControlInPoint(point);
    // Only a hit on the pane itself passes through; its children still answer. In edit mode the
    // pane can be hit, so that it stays within reach of the mouse.
    return hit == this && options_.clickThrough && !isEditMode() ? nullptr : hit;
}

void AM_View_Pane::revealChild(AM_ViewControl& child) {
    // The pane first turns to the child's layer, then asks to be revealed itself.
    revealLayerOf(child);
    requestReveal();
}

void AM_View_Pane::revealLayerOf(const AM_ViewControl& child) {
    if (child.getLayerMask() & currentLayerBit())
        return;
    // The lowest layer on which the child stands: a mask of binary 1100 gives 2. A result beyond
    // the pane's layers, such as the 32 of an empty mask, falls back to 0.
    const int lowest = std::countr_zero(child.getLayerMask());
    const int layer = lowest < getNumLayers() ? lowest : 0;

    const AM_ViewControl* held = viewMan().focus().getActiveControl();
    // Only a control in the middle of a mouse gesture can prevent the switch.
    if (held && !held->isMouseGestureActive())
        held = nullptr;
    // Climbs to the direct child of this pane, whose mask tells whether the held control would
    // remain visible. For a control outside the pane the climb ends at null, and the switch is
    // free.
    while (held && held->getParent() != this)
        held = held->getParentControl();
    if (held && (held->getLayerMask() >> layer & 1) == 0)
        AM_STD::trace("Can not switch layer because current control would become invisible");
    else
        setCurrentLayer(layer);
}

// ---- Messages ----

void AM_View_Pane::receiveMessage(AM_Object* sender, AM_Message message) {
    // A lambda, so that the cast is made just for the messages that need it. A sender that is no
    // control gives null.
    const auto senderControl = [&] { return dynamic_cast<AM_ViewControl*>(sender); };
    if (const auto* reply = message.as<AM_Message_PaneEmbedToLayerReply>()) {
        if (AM_ViewControl* control = senderControl())
            embed(*control, reply->layers);
    } else if (message.is<AM_Message_ViewInitialized>()) {
        // A pane that a button has opened stays open, except in edit mode, where it is hidden too.
        if (options_.hideOnInit && (!isOpenedByButton_ || viewMan().editing().isEditMode()))
            setVisibleForLayer(false);
    } else if (const auto* wanted = message.as<AM_Message_ShowLayerByName>()) {
        showLayerByName(wanted->name, wanted->isShown);
    } else if (message.is<AM_Message_RevealControl>()) {
        if (const AM_ViewControl* child = senderControl())
            revealLayerOf(*child);
    } else if (const auto* changed = message.as<AM_Message_GraphicChanged>()) {
        // Takes in the fallback, so a change to the graphic of layer 0 also repaints a layer that
        // borrows it.
        if (&changed->graphic == getBackground())
            invalidate();
    }
    // The base class gets the message even if it was handled above.
    AM_ViewControl::receiveMessage(sender, message);
}

void AM_View_Pane::embed(AM_ViewControl& control, uint32_t layers) {
    // A control that contains this pane must not be put inside it, as that would close a loop in
    // the tree.
    if (isInside(control) || hasState(ControlState::marked) || !control.getParent())
        return;
    addSubControl(control.detach(), layers, false);
}

// A pane with a highlight colour is one of several that share a page, and lights up instead of
// going back to its first layer.
void AM_View_Pane::showLayerByName(std::string_view name, bool isActive) {
    const bool highlights = getColour(highlightColour) != nullptr;
    // Without a highlight colour, a name going inactive changes nothing, and a single layer leaves
    // nothing to switch to.
    if (!highlights && (getNumLayers() < 2 || !isActive))
        return;
    bool hasLayer = false;
    // Doesn't stop at the first match: where several layers share the name, a pane without a
    // highlight ends on the last of them.
    for (int layer = 0; layer < getNumLayers(); ++layer) {
        if (getLayerName(layer) != name)
            continue;
        hasLayer = true;
        // A pane with a highlight turns only to a layer above 0 that isn't current yet. A match on
        // layer 0 just lights it up.
        if (isActive && (!highlights || (layer != 0 && layer != getCurrentLayer())))
            setCurrentLayer(layer);
    }
    if (!hasLayer)
        return;
    isHighlighted_ = highlights && isActive;
    invalidate();
    if (isActive)
        ensureVisible();
}

// ---- Records ----

AM_Properties AM_View_Pane::getPropertyDescriptions() {
    // The defaults come from the initial values of Options, so the two can't drift apart.
    constexpr Options start;
    return {
        {"BlendMode", options_.blendMode, blendModeNames, start.blendMode,
         propertyInMenu("Blendmode")},
        {"Inset", options_.inset, 0, 10, start.inset, 1},
        {"Radius", options_.radius, 0, 30, start.radius, 0.1f},
        {"useOffscreen", options_.useOffscreen, start.useOffscreen},
        {"keepOffscreenCached", options_.keepOffscreenCached, start.keepOffscreenCached,
         propertyInMenu("keepOffscreenCached")},
        {"filtersOnBackground", options_.filtersOnBackground, start.filtersOnBackground,
         propertyInMenu("filtersOnBackground")},
        {"isAboveOverlays", options_.isAboveOverlays, start.isAboveOverlays},
        {"Z Layer", levelMember(), 0, 127, 0},
        {"clickThrough", options_.clickThrough, start.clickThrough},
        {"disableStandardMenu", options_.disableStandardMenu, start.disableStandardMenu},
        // Scripts know it by the pane's type.
        {"collapsible", options_.collapsible, start.collapsible, {.written = false}},
        {"movable", options_.movable, noYesWords, start.movable, switchInMenu("movable")},
        {"hideOnInit", options_.hideOnInit, noYesWords, start.hideOnInit,
         switchInMenu("hideOnInit")},
        {"RackMember", options_.rackMember, noYesWords, start.rackMember,
         switchInMenu("RackMember")},
    };
}

void AM_View_Pane::setProperty(std::string_view name, int id, std::string_view value) {
    // Graphics of layers above 0 are kept outside the base class's slots, so it isn't asked. The
    // layer need not be in use yet, since isLayer() goes by the maximum.
    if (name == "graphics" && id > 0 && isLayer(id)) {
        setLayerGraphic(value == "none" ? nullptr : viewMan().resources().findGraphic(value), id);
        return;
    }
    AM_ViewControl::setProperty(name, id, value);
    // The base class has had the record by now. "OScache" and "FxOnback" can only turn their
    // options off; any value but "NO" leaves them alone.
    if (name == "layer")
        readLayerRecord(id, value);
    else if (name == "OScache" && value == "NO")
        options_.keepOffscreenCached = false;
    else if (name == "FxOnback" && value == "NO")
        options_.filtersOnBackground = false;
    updateOverlays();
}

void AM_View_Pane::propertyChanged(std::string_view) {
    updateOverlays();
    invalidate();
}

void AM_View_Pane::readLayerRecord(int layer, std::string_view name) {
    if (!isLayer(layer)) {
        AM_STD::trace("ERROR: %s can't have a layer %d", getName(), layer);
        return;
    }
    storeLayerName(layer, name);
    // The number of layers grows to take in the record and never shrinks here, so records may come
    // in any order: one for layer 3 makes four layers.
    setNumLayers(std::max(getNumLayers(), layer + 1));
    // The current layer's new name may mean that the pane has to collapse or to open up.
    if (layer == getCurrentLayer())
        updateCollapse(layer);
    // The parameter was bound before the pane had that layer.
    const AM_PortValue kept = getPortValuePointer(layerPort);
    // Example: a value of 2 came while there was one layer, and selectLayer() fell back to 0. The
    // record of layer 2 now applies the kept value again.
    if (kept && AM_PixelRect::truncate(kept.number()) == layer)
        setParameterValue(layerPort, kept);
}

void AM_View_Pane::outputOwnRecords(std::ostream& script) {
    // The graphic of layer 0 isn't written here, as it stands in the control's own slot.
    for (int layer = 0; layer < getNumLayers(); ++layer) {
        writeProperty(script, "layer", layer, getLayerName(layer));
        if (const AM_Graphic* graphic = layer > 0 ? getLayerGraphic(layer) : nullptr)
            writeProperty(script, "graphics", layer, graphic->getName());
    }
}

void AM_View_Pane::copySettingsTo(AM_ViewControl& clone) {
    // The cast is unchecked, so the clone must be a pane.
    auto& copy = static_cast<AM_View_Pane&>(clone);
    copy.options_ = options_;
    copy.layerNames_ = layerNames_;
    copy.layerGraphics_ = layerGraphics_;
    // Must precede the selection, which would fall back to 0 for a layer that the clone doesn't
    // have yet. selectLayer() is used instead of setCurrentLayer() so that no parameter is
    // written.
    copy.setNumLayers(getNumLayers());
    copy.selectLayer(getCurrentLayer());
}

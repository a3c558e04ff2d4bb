// A control's life, its place in the tree, and its label.
#include "AM_View/core/AM_ViewControl.h"

#include "AM_STD/AM_Text.h"
#include "AM_View/core/AM_View_Pane.h"
#include "AM_View/dialogs/AM_Modal.h"
#include "AM_View/graphics/AM_Graphic.h"
#include "AM_View/manager/AM_ViewClock.h"
#include "AM_View/manager/AM_ViewInfoLines.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "AM_View/manager/AM_ViewRegistry.h"
#include "AM_View/manager/AM_ViewResources.h"
#include "AM_View/manager/AM_ViewTasks.h"
#include "AM_View/manager/AM_ViewTree.h"

namespace {

constexpr std::string_view labelTypeName = "Label";

std::string defaultResourceName(std::string_view slotName) {
    return "default" + std::string(slotName);
}

}  // namespace

const AM_ControlType AM_ControlType::none{};

AM_ViewControl::AM_ViewControl(AM_ViewMan& viewMan, const AM_Rect& bounds,
                               const AM_ControlType& type)
    : AM_GuiObject(&viewMan.resources()),
      viewMan_(viewMan),
      type_(type),
      life_(std::make_shared<char>()),
      bounds_(bounds) {
    addTypeFlags(AM_TYPE_ViewControl);
    AM_GuiObject::setName(
        AM_STD::toText("%s %d", type.name.empty() ? "Control" : type.name, getObjectId()));
}

AM_ViewControl::AM_ViewControl(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_ViewControl(viewMan, bounds, AM_ControlType::none) {}

AM_ViewControl::~AM_ViewControl() {
    endHostGestures();
    releasePorts();
    unsubscribe();
    if (isDisposed())
        sendMessage(0, AM_Message_ControlDeleted{});
    leaveSelection();
    viewMan_.tree().forgetControl(*this);
}

AM_View_Interface& AM_ViewControl::viewInterface() const {
    return viewMan_.getViewInterface();
}

void AM_ViewControl::setupPortsAndResources(const AM_ControlSlots& slots) {
    releasePorts();
    slots_ = slots;
    setTypeFlags(slots.flags);

    ports_.clear();
    for (const AM_PortDescriptor& descriptor : slots.ports) {
        AM_Port& port = ports_.emplace_back();
        port.descriptor = &descriptor;
        port.number = getNumPorts() - 1;
        port.owner = this;
    }
    listenedPorts_.assign(slots.listeners.size(), nullptr);

    colours_.clear();
    for (const std::string_view name : slots.colours)
        colours_.push_back(viewMan_.resources().findColour(defaultResourceName(name)));

    graphics_.assign(slots.graphics.size(), nullptr);
    if (isPane_ || !viewMan_.resources().offersDefaultGraphics())
        return;
    for (int slot = 0; slot < getNumGraphics(); ++slot)
        storeGraphic(viewMan_.resources().findGraphic(defaultResourceName(getGraphicName(slot))),
                     slot);
}

void AM_ViewControl::forEachControl(const std::function<void(AM_ViewControl&)>& visit) {
    visit(*this);
    forEachViewControl(getFirstControl(), visit);
}

void forEachViewControl(AM_ViewControl* first, const std::function<void(AM_ViewControl&)>& visit) {
    for (AM_ViewControl& control : AM_Siblings<AM_ViewControl>(first))
        control.forEachControl(visit);
}

void AM_ViewControl::collectControlsOfType(std::string_view typeName,
                                           std::vector<AM_ViewControl*>& list) {
    forEachControl([&](AM_ViewControl& control) {
        if (control.getTypeName() == typeName)
            list.push_back(&control);
    });
}

bool AM_ViewControl::isInside(const AM_ViewControl& ancestor) const {
    const AM_ViewControl* control = this;
    while (control && control != &ancestor)
        control = control->getParentControl();
    return control != nullptr;
}

AM_ViewControl* AM_ViewControl::findRackAncestor() const {
    AM_ViewControl* parent = getParentControl();
    if (!parent || parent->getTypeName().empty())
        return nullptr;
    return parent->getTypeName() == "Rack" ? parent : parent->findRackAncestor();
}

AM_ViewControl& AM_ViewControl::addSubControl(std::unique_ptr<AM_ViewControl> child,
                                              uint32_t layerMask, bool offsetByParent) {
    AM_ViewControl& added = adopt(std::move(child));
    if (offsetByParent)
        added.offsetBy(bounds_.position());
    added.setLayerMask(layerMask);
    viewMan_.tree().registerControl(added, this);
    added.setVisibleForLayer(isVisible_);
    added.invalidate();
    return added;
}

AM_ViewControl& AM_ViewControl::addOnLayers(std::unique_ptr<AM_ViewControl> child,
                                            uint32_t layerMask) {
    AM_ViewControl& added = addSubControl(std::move(child), layerMask);
    if (layerMask == allLayers && dynamic_cast<const AM_View_Pane*>(this))
        added.setLayerMask(allLayers);
    return added;
}

std::unique_ptr<AM_ViewControl> AM_ViewControl::detach() {
    invalidate();
    bool hasDisplay = false;
    forEachControl([&](AM_ViewControl& control) {
        control.leaveSelection();
        hasDisplay = hasDisplay || control.hasTypeFlag(ControlFlag::display);
    });
    unlink();
    viewMan_.clock().invalidateTimerChain();
    if (hasDisplay)
        viewMan_.infoLines().updateDisplayChain();
    return std::unique_ptr<AM_ViewControl>(this);
}

void AM_ViewControl::deleteLater() {
    if (isDisposed())
        return;
    setVisibleForLayer(false);
    setDisposed(true);
    // It goes with the task, once no handler waits that could return into it.
    viewMan_.tasks().postTask({[doomed = std::shared_ptr(detach())](AM_ViewMan& viewMan) {
        return viewMan.prompts().getModal().isWaiting() ? AM_Exec::Repeat::again
                                                        : AM_Exec::Repeat::finished;
    }});
}

AM_ViewControl* AM_ViewControl::findChildLabel() const {
    AM_ViewControl* child = isPane_ ? nullptr : getFirstControl();
    return child && child->getTypeName() == labelTypeName ? child : nullptr;
}

void AM_ViewControl::createLabel(int placement) {
    std::unique_ptr<AM_ViewControl> created =
        viewMan_.registry().createControlOfType(labelTypeName);
    if (!created)
        return;
    created->setLabelText(getName());
    created->setProperty("parentLabel", 0, "yes");
    AM_ViewControl& label = addSubControl(std::move(created));
    label.setEditMode(true);
    label.alignTo(bounds_, placement);
    label.setVisibleForLayer(true);
}

void AM_ViewControl::setChildLabelText(std::string_view text) {
    if (AM_ViewControl* label = findChildLabel())
        label->setLabelText(text);
}

std::optional<std::string_view> AM_ViewControl::getLabelText() const {
    const AM_ViewControl* label = findChildLabel();
    return label ? label->getLabelText() : std::nullopt;
}

void AM_ViewControl::setTimerEnabled(bool enabled) {
    if (enabled == isInTimerChain())
        return;
    if (enabled)
        setTypeFlags(ControlFlag::timer);
    else
        clearTypeFlags(ControlFlag::timer);
    viewMan_.clock().invalidateTimerChain();
}

/*
 * Stacks the children from top to bottom and moves them one step per timer tick until each stands
 * directly below the one before it. A unit is a bit in a 32-bit mask: names map to bits,
 * shownUnits_ holds the bits on show, and a child takes part while its layer mask shares a bit
 * with it. Showing, selecting and scrolling change shownUnits_, scrollOffset_ and glide_, and
 * arrangeMembers then turns these into positions and visibility. It also measures contentHeight_,
 * on which the scroll limits and the handle depend, so a unit shown or hidden counts there only
 * from the next step.
 */
#include "AM_View/Controls/containers/AM_View_Rack.h"

#include "AM_Files/AM_String.h"
#include "AM_STD/AM_Trace.h"
#include "AM_View/Controls/common/AM_ScrollBar.h"
#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/Controls/common/AM_ValueMapping.h"
#include "AM_View/core/AM_MenuActions.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewPointer.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "AudioModulesFrame/values/AM_IParameterProvider.h"
#include "Platform/AM_Input.h"

namespace {

// Both the painted strip and the area that takes a drag have this width; half of it indents the
// units when there is nothing to scroll.
constexpr float rackStripWidth = 12.0f;
constexpr float rackWheelDistance = 30.0f;
constexpr float rackSnapDistance = 10.0f;
constexpr float quickRackGlide = 0.75f;
constexpr float calmRackGlide = 0.35f;
// The whole way in one tick, so that the units keep up with the pointer or the wheel instead of
// trailing behind.
constexpr float instantRackGlide = 1.0f;

}  // namespace

const AM_ControlType AM_View_Rack::type = AM_ControlType::of<AM_View_Rack>("Rack", {200, 400});

AM_View_Rack::AM_View_Rack(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_ViewControl(viewMan, bounds, type), glide_(quickRackGlide) {
    setPane(true);
    setupPortsAndResources(
        {.colours = colourNames, .graphics = graphicNames, .flags = ControlFlag::timer});
    // Gives the units "RackUnit 1" to "RackUnit 32", so that each can be found by name before a
    // script renames it.
    for (int unit = 0; unit < maximumUnits; ++unit)
        nameUnit(unit, "RackUnit " + std::to_string(unit + 1));
}

// ---- Units ----

void AM_View_Rack::nameUnit(int unit, std::string_view name) {
    // The index isn't checked here: callers must pass 0 to 31.
    unitNames_[static_cast<std::size_t>(unit)] = AM_STD::cutAtCharacter(name, maximumNameLength);
}

std::string_view AM_View_Rack::getLayerName(int layer) const {
    if (layer < 0 || layer >= maximumUnits)
        return {};
    // The view points into the stored name and holds only until the unit is renamed.
    return unitNames_[static_cast<std::size_t>(layer)];
}

uint32_t AM_View_Rack::findUnit(std::string_view name) const {
    const auto found = std::ranges::find(unitNames_, name);
    // The third name gives 1u << 2, which is 4. When two units have the same name, the first one
    // wins.
    return found == unitNames_.end() ? 0 : 1u << (found - unitNames_.begin());
}

bool AM_View_Rack::takesPart(const AM_ViewControl& child) const {
    // A child that lies on several units stays in the column as long as one of them is shown.
    return (child.getLayerMask() & shownUnits_) != 0;
}

void AM_View_Rack::setCurrentLayer(int layer) {
    if (layer < 0 || layer >= maximumUnits)
        return;
    storeCurrentLayer(layer);
    sendMessage(AM_TYPE_ViewControl, AM_Message_LayerChanged{layer});
    invalidate();
}

// Beyond the last unit, children share it.
void AM_View_Rack::addLayer() {
    // The count grows first, because the new current layer is derived from it: 3 layers become 4
    // and layer 3 is current. At 32 the count stays and layer 31 is chosen again.
    setNumLayers(std::min(getNumLayers() + 1, maximumUnits));
    setCurrentLayer(getNumLayers() - 1);
}

AM_ViewControl& AM_View_Rack::addSubControl(std::unique_ptr<AM_ViewControl> child,
                                            uint32_t layerMask, bool offsetByParent) {
    // A mask that names particular layers is kept as it is, and no unit is added for it.
    if (layerMask == allLayers) {
        addLayer();
        layerMask = 1u << getCurrentLayer();
    }
    AM_ViewControl& added =
        AM_ViewControl::addSubControl(std::move(child), layerMask, offsetByParent);
    if (isVisible())
        arrangeMembers();
    return added;
}

// Ignores calls for layers that the rack itself doesn't lie on. Units switched off in shownUnits_
// stay hidden when the rack appears; those scrolled out of view are sorted out by the next
// arrangeMembers.
void AM_View_Rack::setVisibleForLayer(bool visible, uint32_t layers, Asked) {
    if ((getLayerMask() & layers) == 0)
        return;
    storeVisible(visible);
    for (AM_ViewControl& child : subControls())
        child.setVisibleForLayer(visible && takesPart(child));
}

// Hiding and showing only flip the unit's bit; the column closes or opens on the following ticks.
// Selecting doesn't show a hidden unit. An unknown name changes nothing, not even the glide.
void AM_View_Rack::showUnitByName(std::string_view name, UnitRequest request) {
    const uint32_t unit = findUnit(name);
    if (unit == 0)
        return;
    glide_ = quickRackGlide;
    if (request == UnitRequest::hide) {
        shownUnits_ &= ~unit;
    } else if (request == UnitRequest::show) {
        shownUnits_ |= unit;
    } else {
        if (name != selectedName_) {
            // The old unit is announced as gone before the new one as shown. On the first
            // selection the old name is empty, and announceUnit drops it.
            announceUnit(std::exchange(selectedName_, std::string(name)), false);
            announceUnit(selectedName_, true);
        }
        bringIntoView(unit);
    }
}

void AM_View_Rack::announceUnit(std::string name, bool isShown) {
    if (!name.empty())
        sendMessage(AM_TYPE_ViewControl, AM_Message_ShowLayerByName{name, isShown});
}

// By the unit's place in the column, which it may not have reached yet.
void AM_View_Rack::bringIntoView(uint32_t unit) {
    float top = 0.0f;
    for (AM_ViewControl& child : subControls()) {
        const float height = takesPart(child) ? child.getBounds().height : 0.0f;
        if ((child.getLayerMask() & unit) == 0) {
            top += height;
            continue;
        }
        // The largest distance from the rack's top at which the unit still fits whole. In a rack
        // of 400, a unit of 100 has room 300; with its top at 700 and offset 0 it is out of view,
        // so the offset becomes 150 - 700 = -550 and the unit ends up in the middle, from 150 to
        // 250.
        const float room = getBounds().height - height;
        if (mode_ == Mode::selectedOnTop) {
            child.moveToFront();
            scrollTo(0.0f);
        } else if (mode_ == Mode::autoScroll &&
                   (top + scrollOffset_ < 0.0f || top + scrollOffset_ > room)) {
            scrollTo(room * 0.5f - top);
        }
        // Leaves at the first match, so the loop never goes on over children that moveToFront has
        // just reordered.
        return;
    }
}

void AM_View_Rack::receiveMessage(AM_Object* sender, AM_Message message) {
    const auto senderControl = [&] { return dynamic_cast<AM_ViewControl*>(sender); };
    if (const auto* source = message.as<AM_Message_SourceInUse>()) {
        showUnitByName(source->modulator, source->isInUse ? UnitRequest::show : UnitRequest::hide);
    } else if (const auto* wanted = message.as<AM_Message_ShowLayerByName>()) {
        // Calls bringIntoView and not showUnitByName, which would answer one announcement with
        // another.
        if (wanted->isShown)
            bringIntoView(findUnit(wanted->name));
    } else if (const auto* reply = message.as<AM_Message_PaneEmbedToLayerReply>()) {
        // detach hands over the ownership of the sender, which addSubControl then takes; a reply
        // for all layers makes it a new unit.
        if (AM_ViewControl* control = senderControl();
            control && !isInside(*control) && !hasState(ControlState::marked))
            addSubControl(control->detach(), reply->layers, false);
    } else if (const auto* member = message.as<AM_Message_RackMemberModule>()) {
        // The sender is not moved into the rack here; it only gets the layer of the unit named
        // after its module.
        if (const uint32_t unit = findUnit(member->module.shortName); unit != 0 && senderControl())
            senderControl()->setLayerMask(unit);
    } else if (message.is<AM_Message_ViewInitialized>()) {
        if (hidesOnInit_)
            setVisibleForLayer(false);
    }
    AM_ViewControl::receiveMessage(sender, message);
}

// ---- Arranging and scrolling ----

void AM_View_Rack::timer() {
    if (isVisible())
        arrangeMembers();
}

void AM_View_Rack::arrangeMembers() {
    float contentHeight = 0.0f;
    for (const AM_ViewControl& child : subControls())
        contentHeight += takesPart(child) ? child.getBounds().height : 0.0f;
    // Fewer or smaller units can leave the offset beyond its limit, so it is clamped again. In a
    // rack of 400 at offset -600, content that shrinks from 1000 to 700 brings it to -300.
    if (std::exchange(contentHeight_, contentHeight) != contentHeight)
        scrollTo(scrollOffset_);

    const AM_Rect& bounds = getBounds();
    // Without a handle the units stand in the middle.
    vec2 place =
        bounds.position() + vec2{overflows() ? 0.0f : rackStripWidth * 0.5f, scrollOffset_};
    bool hasMoved = false;
    for (AM_ViewControl& child : subControls()) {
        if (takesPart(child)) {
            vec2 way = place - child.getBounds().position();
            // Only the vertical way is eased. From 100 away at a glide of 0.75 the steps are 75,
            // 18 and then the last 7 at once, as 10 or less is covered whole. Truncation drops
            // remainders below one pixel, so the column does come to rest.
            way.y = std::trunc(std::abs(way.y) > rackSnapDistance ? way.y * glide_ : way.y);
            if (way != vec2{}) {
                child.offsetBy(way);
                hasMoved = true;
            }
            // Moves on by the full height even while the unit above is still gliding, so the
            // places are final ones and don't depend on the motion.
            place.y += child.getBounds().height;
        }
        // Judged by where the child is now, not by its place, so a unit gliding through the rack
        // is visible on its way.
        const bool isInView = takesPart(child) && child.getBounds().meets(bounds);
        if (isInView != child.isVisible(false))
            child.setVisibleForLayer(isInView);
    }
    // A quick or instant glide lasts until a step in which nothing moves; after that, changes are
    // followed calmly.
    if (hasMoved)
        invalidate();
    else
        glide_ = calmRackGlide;
}

void AM_View_Rack::scrollTo(float offset) {
    // Content of 1000 in a rack of 400 allows -600 to 0. With content of 300 the lower limit would
    // be 100, and the outer min brings the result back to 0.
    scrollOffset_ = std::min(0.0f, std::max(offset, getBounds().height - contentHeight_));
    invalidate();
}

// ---- The mouse ----

bool AM_View_Rack::mouseDown(vec2 point, unsigned modifiers) {
    if (modifiers & AM_Modifier::secondary) {
        showModeMenu(point);
        return false;
    }
    gripY_ = point.y;
    gripOffset_ = scrollOffset_;
    // True only for a press on the strip while there is something to scroll.
    return overflows() && point.x >= getBounds().right() - rackStripWidth;
}

void AM_View_Rack::mouseDrag(vec2 point) {
    glide_ = instantRackGlide;
    // Measured from the press and not from the last move, so rounding doesn't add up. With content
    // of 1000 in 400, 10 pixels of the handle scroll the units by 25.
    scrollTo(std::trunc(gripOffset_ -
                        (point.y - gripY_) * safeDivide(contentHeight_, getBounds().height)));
}

void AM_View_Rack::mouseWheel(int step, unsigned) {
    if (!overflows())
        return;
    glide_ = instantRackGlide;
    scrollTo(scrollOffset_ + static_cast<float>(step) * rackWheelDistance);
    // Reached only when the rack can scroll, so otherwise the wheel isn't claimed.
    viewMan().pointer().setWheelCapture(this);
}

void AM_View_Rack::showModeMenu(vec2 point) {
    AM_Menu::Menu menu(&viewMan().prompts().getLocale());
    for (const auto& [mode, name] :
         {std::pair{Mode::autoScroll, "auto scroll"}, {Mode::selectedOnTop, "selected on top"}}) {
        // The action may run after the rack is gone, so it holds a reference that it can test.
        // Choosing the checked mode again switches to none.
        const auto toggle = [rack = AM_ControlRef(this), chosen = mode] {
            if (rack)
                rack->mode_ = rack->mode_ == chosen ? Mode::none : chosen;
        };
        menu.addAction(name, toggle).setChecked(mode == mode_);
    }
    viewMan().menus().showMenuAt(point, 0, std::move(menu));
}

void AM_View_Rack::draw(AM_Context& context) {
    const AM_Rect& bounds = getBounds();
    const AM_ClipScope clip(context, bounds);
    drawPlainFace(context, *this, lineWidth);
    const AM_Rect strip{bounds.right() - rackStripWidth + 0.5f, bounds.y + 0.5f, rackStripWidth,
                        bounds.height - 1.0f};
    frameWithColour(context, getColour(stripColour), strip, lineWidth);
    if (const AM_Colour* colour = getColour(handleColour); colour && overflows()) {
        const float ratio = safeDivide(bounds.height, contentHeight_);
        AM_Rect handle = strip.inset(1.0f);
        // The offset is 0 or less, so this moves the handle down: with 400 of 1000 in view the
        // ratio is 0.4, and offset -600 puts it 240 lower.
        handle.y -= ratio * scrollOffset_;
        handle.height *= ratio;
        AM_ScrollBar::drawHandle(context, *colour, handle, AM_ScrollBar::HandleStyle::rounded,
                                 AM_ScrollBar::Orientation::vertical);
    }
}

// ---- Scripts and the GUI editor ----

AM_Properties AM_View_Rack::getPropertyDescriptions() {
    const auto use = [](std::string_view title) {
        return AM_SettingUse{.menu = title, .early = true, .cloned = false};
    };
    return {
        {"movable", isMovable_, noYesWords, false, use("movable")},
        {"hideOnInit", hidesOnInit_, noYesWords, false, use("hideOnInit")},
        {"allowSwapping", allowsSwapping_, noYesWords, true, use({})},
    };
}

void AM_View_Rack::setProperty(std::string_view name, int id, std::string_view value) {
    if (name == "layer" && id >= 0 && id < maximumUnits) {
        nameUnit(id, value);
        // Only ever raises the count: id 4 in a rack of two layers makes five, while id 0 leaves
        // two.
        setNumLayers(std::max(getNumLayers(), id + 1));
    } else if (name == "layer") {
        AM_STD::trace("ERROR: %s can't have a layer %d", getName(), id);
    } else {
        AM_ViewControl::setProperty(name, id, value);
    }
}

void AM_View_Rack::outputOwnRecords(std::ostream& script) {
    // Writes the records that setProperty reads, which restore the number of layers along with the
    // names.
    for (int unit = 0; unit < getNumLayers(); ++unit)
        writeProperty(script, "layer", unit, getLayerName(unit));
}

void AM_View_Rack::copySettingsTo(AM_ViewControl& clone) {
    // The clone must be a rack, as the cast doesn't check it. Which units are shown, the selection
    // and the mode are not carried over.
    auto& copy = static_cast<AM_View_Rack&>(clone);
    copy.unitNames_ = unitNames_;
    copy.setNumLayers(getNumLayers());
}

void AM_View_Rack::buildEditMenu() {
    AM_ViewControl::buildEditMenu();
    addEmbedSelectionMenu(*this);
    addRenameLayerItem(*this, [this](int unit, const std::string& name) { nameUnit(unit, name); });
}

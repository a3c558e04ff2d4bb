// The colour that a colour view shows, its sliders, and the handles of a gradient.
#include "AM_View/Controls/workshop/AM_View_ColourView.h"

#include "AM_STD/AM_Text.h"
#include "AM_View/Controls/common/AM_PeerMessages.h"
#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/Controls/common/AM_ValueMapping.h"
#include "AM_View/Controls/workshop/AM_ColourEdits.h"
#include "AM_View/Controls/workshop/AM_View_EditMenus.h"
#include "AM_View/core/AM_ResourceMenus.h"
#include "AM_View/core/AM_SkinEdits.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/manager/AM_ViewEditing.h"
#include "AM_View/manager/AM_ViewInfoLines.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewResources.h"
#include "AM_View/manager/AM_ViewTree.h"

namespace {

// Keeps one colour on show and carries changes between it, the controls on the view's ports, the
// sliders and the gradient handles. A selection arrives from the user or by message and passes
// through showColour(), which refreshes the label, the ports and the palette, and in the main
// editor the lab's layout and sliders too. Changes to a channel or a stop go into the colour first
// and are then announced, which brings other views up to date. Handles exist only while the
// pointer is over a main editor that shows a gradient, and the hot and dragged indices refer to
// the stops of the present colour.
constexpr AM_PortDescriptor colourViewListeners[] = {{"Red", PortKind::continuous},
                                                     {"Green", PortKind::continuous},
                                                     {"Blue", PortKind::continuous},
                                                     {"Alpha", PortKind::continuous}};
// In the order of the listeners above, since the listener's number is the index here.
constexpr float AM_RGBA::*colourChannels[] = {&AM_RGBA::red, &AM_RGBA::green, &AM_RGBA::blue,
                                              &AM_RGBA::alpha};
constexpr std::string_view colourViewSlots[] = {"Background"};
constexpr std::string_view anyIsMain[] = {"", "YES"};
constexpr AM_SettingUse mainEditorUse{.menu = "MainEditor", .early = true, .cloned = false};

// In RGB mode the columns are red, green, blue, alpha and location. At a pitch of 18 they take 90,
// which fits beside a square 100 wide.
constexpr int slidersPerStop = 5;
// Stops beyond this count get no sliders and no further height.
constexpr int mostSliderRows = 16;
constexpr float colourSliderPitch = 18.0f;
constexpr float labPaletteOffset = 156.0f;  // from the view's width
constexpr vec2 labPaletteSize{445.0f, 530.0f};
constexpr vec2 labMargin{12.0f, 48.0f};

constexpr float stopHandleRadius = 6.0f;
constexpr float stopHandleLine = 1.5f;
constexpr float stopHandleReach = stopHandleRadius + 4.0f;

}  // namespace

const AM_ControlType AM_View_ColourView::type =
    AM_ControlType::of<AM_View_ColourView>("ColourView", {100, 100});

AM_View_ColourView::AM_View_ColourView(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_ViewControl(viewMan, bounds, type) {
    setupPortsAndResources({.listeners = colourViewListeners,
                            .colours = colourViewSlots,
                            .graphics = colourViewSlots});
    setupPaletteItems();
}

// ---- The current colour ----

void AM_View_ColourView::showColour(AM_Colour* colour) {
    colour_ = colour;
    // The indices belong to the stops of the former colour and could point past the end of the new
    // one.
    hotElement_ = draggedElement_ = std::nullopt;
    // The HSV sliders read the stored HSV, so it is renewed from the RGB of each stop before they
    // are bound.
    for (int index = 0; colour && index < colour->getNumElements(); ++index)
        colour->getElement(index)->rgbToHsv();
    updateFromColour();
    refreshPalette();
}

void AM_View_ColourView::selectColour(AM_Colour* colour) {
    showColour(colour);
    viewMan().editing().setCurrentColour(colour);
    // A view with channel controls, and the main editor, keep the choice from the other controls;
    // a plain small view passes it on, with -1 to say that no slot is meant.
    if (colour && !hasChannelControls() && !isMainEditor_)
        sendMessage(AM_TYPE_ViewControl, AM_Message_SelectColour{-1, colour});
    if (slotOwner_ && !slotOwner_->isDisposed()) {
        // Recorded before the owner takes the new colour, so that undo brings back the former one.
        pushSettingsUndo(*slotOwner_);
        slotOwner_->receiveMessage(this, AM_Message_ColourPicked{slot_, colour});
    }
}

void AM_View_ColourView::receiveSelection(AM_Object* sender, int slot, AM_Colour* colour) {
    // A slot number makes this view stand for that slot of the sender from now on, even with an
    // empty colour. Without one it is a general selection, which only the main editor and views
    // with channel controls follow, and not when it is null or their own.
    if (slot >= 0) {
        slotOwner_ = dynamic_cast<AM_ViewControl*>(sender);
        slot_ = slot;
    } else if (!colour || sender == this || !(isMainEditor_ || hasChannelControls())) {
        return;
    }
    // A main editor that also has channel controls passes over colours that aren't shown, but
    // still accepts null.
    if (!colour || colour->isShown() || !(isMainEditor_ && hasChannelControls()))
        showColour(colour);
}

void AM_View_ColourView::receiveMessage(AM_Object* sender, AM_Message message) {
    if (const auto* selected = message.as<AM_Message_SelectColour>()) {
        receiveSelection(sender, selected->slot, selected->colour);
    } else if (const auto* changed = message.as<AM_Message_ColourChanged>()) {
        // The label and the picture matter only for the colour on view, whereas the palette may
        // contain any of them and is refreshed in either case.
        if (colour_ == &changed->colour) {
            setLabelText(colour_->getName());
            invalidate();
        }
        refreshPalette();
    } else if (message.is<AM_Message_EditFieldChanged>()) {
        showInInfoLine();
    } else if (message.is<AM_Message_ViewInitialized>() && isMainEditor_) {
        if (colour_ && !colour_->getHost())  // it has gone with the former skin
            colour_ = nullptr;
        const std::vector<AM_Colour*> colours = listColours(viewMan());
        const auto first = std::ranges::find(colours, true, &AM_Colour::isShown);
        // A colour that is still valid stays; otherwise the first shown one is taken, or none if
        // the list has no such colour.
        showColour(colour_ || first == colours.end() ? colour_ : *first);
    }
    AM_ViewControl::receiveMessage(sender, message);
}

void AM_View_ColourView::updateFromColour() {
    setLabelText(colour_ ? colour_->getName() : "no colour");
    invalidate();
    if (!colour_)
        return;
    // Sends the colour out to the controls on the ports and skips ports that have none.
    for (int channel = 0; channel < getNumListeners(); ++channel) {
        if (const AM_Port* port = getListenedPort(channel))
            port->owner->setParameterValue(port->number,
                                           colour_->getRGBA().*colourChannels[channel]);
    }
    if (isMainEditor_) {
        showInInfoLine();
        layOutLab();
    }
}

void AM_View_ColourView::listenerValueChanged(int listener, const AM_PortValue& value) {
    // A channel that already has this value ends the matter, which also stops the echo when
    // updateFromColour() has set the control itself.
    if (!colour_ || colour_->getRGBA().*colourChannels[listener] == value.number())
        return;
    AM_RGBA rgba = colour_->getRGBA();
    // The other three channels stay as they were, and a value of 1.2 is stored as 1.
    rgba.*colourChannels[listener] = unitRange.clamp(value.number());
    colour_->setRGBA(rgba);
    announceColourChange(*colour_);
    showInInfoLine();
}

void AM_View_ColourView::showInInfoLine() {
    if (!colour_)
        return;
    AM_ViewInfoLine& line = viewMan().infoLines().getInfoLine(AM_ViewInfoLine::editLine);
    line.setSource(getName());
    line.setLabel(colour_->getName());
    line.setValueText("RGBA: " + toColourText(colour_->getRGBA()));
    viewMan().infoLines().setInfoLineShown(AM_ViewInfoLine::editLine, false);
}

// ---- The colour lab ----

// A square for each stop, with its sliders to the right, and the palette behind those.
void AM_View_ColourView::layOutLab() {
    // The lab is the control around this view; without one there is nothing to arrange.
    AM_ViewControl* lab = getParentControl();
    if (!lab)
        return;
    const float side = getBounds().width;
    // A width of 100 and three stops give a height of 300, while twenty stops stop at 1600.
    const float height =
        side * static_cast<float>(std::min(colour_->getNumElements(), mostSliderRows));
    // At a width of 100 the palette starts at 256 and ends at 701, which makes the lab 713 wide.
    const AM_Rect palette{side + labPaletteOffset, getRelativeY(), labPaletteSize.x,
                          labPaletteSize.y};
    createPalette(palette);
    // Invalidated here for its old size and at the end for the new one.
    lab->invalidate();
    lab->setSize({palette.right() + labMargin.x, std::max(palette.bottom(), height + labMargin.y)});
    setSize({side, height});
    bindSliders();
    if (lab->isVisible())
        lab->setVisibleForLayer(true);
    lab->invalidate();
}

// Finds or makes the sliders, five to a row and one row to a stop. The first slider must exist
// already as the prototype; without it there are none. Sliders made earlier are found again by
// name and bound anew, so changing colours doesn't pile up copies.
void AM_View_ColourView::bindSliders() {
    constexpr uint32_t shownLayers = 1;
    constexpr uint32_t hiddenLayers = 4;
    constexpr int toHsv = static_cast<int>(AM_ColourComponent::hue);
    const auto sliderName = [](int row, int column) {
        return AM_STD::toText("*i*ColSlider_%d_%d", row + 1, column + 1);
    };
    AM_ViewControl* prototype = viewMan().tree().findControl<AM_View_EditMenus>(sliderName(0, 0));
    if (!prototype)
        return;
    for (int index = 0; index < mostSliderRows * slidersPerStop; ++index) {
        // Index 7 is row 1, column 2.
        const auto [row, column] = std::div(index, slidersPerStop);
        AM_Colour* element = colour_->getElement(row);
        AM_GuiObject* found =
            prototype->getParentControl()->getFirstControl()->findByName(sliderName(row, column));
        // Cloned only when a stop needs it. At a width of 100, row 1 and column 2 give 100 + 2 *
        // 18 = 136.
        if (!found && element) {
            found = prototype->clone(nullptr,
                                     {0.0f, static_cast<float>(row) * getBounds().width +
                                                static_cast<float>(column) * colourSliderPitch});
            // The name is what later calls find the clone by; without it they would clone again.
            found->setName(sliderName(row, column));
        }
        auto* slider = dynamic_cast<AM_View_EditMenus*>(found);
        // Sliders are made in index order, so the first missing one means that no later ones
        // exist.
        if (!slider)
            return;
        // HSV mode swaps only the first three columns: column 1 moves from green to saturation,
        // while alpha and location stay where they are.
        const bool isHsv = isHsvMode_ && column < static_cast<int>(AM_ColourComponent::alpha);
        slider->bindColourComponent(this, element,
                                    static_cast<AM_ColourComponent>(column + (isHsv ? toHsv : 0)));
        // Sliders of stops that are gone are hidden, not deleted, and come back when a longer
        // gradient is shown.
        slider->setLayerMask(element ? shownLayers : hiddenLayers);
    }
}

// ---- The handles ----

bool AM_View_ColourView::hasHandles() const {
    return isMainEditor_ && isHovered_ && colour_ && colour_->isGradient();
}

// Leaves 8 above and below while handles are visible, so those at locations 0 and 1 aren't cut
// off.
AM_Rect AM_View_ColourView::getGradientRect() const {
    return getBounds().inset(0.0f, hasHandles() ? stopHandleRadius + 2.0f : 0.0f);
}

// The inverse of the height in getHandle(). In a view 100 high with handles the gradient is 84
// high, so 42 below its top is 0.5; points beyond the ends give 0 or 1.
float AM_View_ColourView::locationAt(vec2 point) const {
    const AM_Rect rect = getGradientRect();
    return unitRange.clamp(safeDivide(point.y - rect.y, rect.height));
}

// The height follows the location and the sideways place follows the index, so stops at one
// location can still be told apart. At a width of 100, three stops stand at 7.5, 49.25 and 91. At
// least two stops are needed, or the share divides by zero.
vec2 AM_View_ColourView::getHandle(int element) const {
    const AM_Rect rect = getGradientRect();
    const float room = rect.width - 2.0f * stopHandleRadius - 3.0f * stopHandleLine;
    const float share =
        static_cast<float>(element) / static_cast<float>(colour_->getNumElements() - 1);
    return {rect.x + stopHandleRadius + stopHandleLine + share * room,
            rect.y + rect.height * colour_->getElement(element)->getLocation()};
}

// Picks the nearest handle less than 10 away; of two at equal distance the first wins.
// hasHandles() in the loop's condition also covers a missing colour.
std::optional<int> AM_View_ColourView::findHandle(vec2 point) const {
    std::optional<int> nearest;
    float reach = stopHandleReach;
    for (int element = 0; hasHandles() && element < colour_->getNumElements(); ++element) {
        if (const float distance = (getHandle(element) - point).length(); distance < reach) {
            reach = distance;
            nearest = element;
        }
    }
    return nearest;
}

// ---- The mouse ----

bool AM_View_ColourView::mouseDown(vec2 point, unsigned modifiers) {
    hotElement_ = findHandle(point);
    if (modifiers != 0 || !colour_ || (hasChannelControls() && !isMainEditor_)) {
        showContextMenu(point, modifiers);
        return false;
    }
    // An assignment on purpose: a hit starts the drag.
    if ((draggedElement_ = hotElement_)) {
        // The whole drag shares this one undo step, as mouseDrag() records none.
        pushColourUndo(*colour_->getElement(*draggedElement_), "Change Colour Component");
        return true;
    }
    // A click beside the handles switches between RGB and HSV; showing the same colour again binds
    // the main editor's sliders to the other components.
    isHsvMode_ = !isHsvMode_;
    showColour(colour_);
    sendMessage(AM_TYPE_ViewControl, AM_Message_SelectColour{-1, colour_});
    return false;
}

void AM_View_ColourView::mouseDrag(vec2 point) {
    if (AM_Colour* element = draggedElement_ ? colour_->getElement(*draggedElement_) : nullptr) {
        // Only the location changes here and the stops aren't sorted, so the dragged index keeps
        // its meaning throughout the drag.
        element->setLocation(locationAt(point));
        announceColourChange(*element);
    }
}

void AM_View_ColourView::cancelTracking() {
    hotElement_ = draggedElement_ = std::nullopt;
    invalidate();
}

bool AM_View_ColourView::handleMouseMove(vec2 previous, vec2 point) {
    // Must be set before mouseMove(), because findHandle() finds nothing until the view counts as
    // hovered.
    isHovered_ = true;
    invalidate();
    mouseMove(previous, point);
    return true;
}

void AM_View_ColourView::mouseMove(vec2, vec2 point) {
    const std::optional<int> hot = findHandle(point);
    // Redraws only when another handle, or none, has become hot.
    if (std::exchange(hotElement_, hot) != hot)
        invalidate();
}

void AM_View_ColourView::mouseLeave(vec2, vec2) {
    isHovered_ = false;
    invalidate();
}

// Through the colours by name; the main editor skips those that wouldn't be saved.
void AM_View_ColourView::mouseWheel(int step, unsigned) {
    std::vector<AM_Colour*> colours = listColours(viewMan());
    if (isMainEditor_)
        std::erase_if(colours, [](const AM_Colour* colour) { return !colour->isShown(); });
    const auto next = std::ranges::find(colours, colour_) - colours.begin() + (step > 0 ? 1 : -1);
    // Past either end the first colour is chosen, so the wheel wraps forwards but stays put at the
    // start. A colour missing from the list counts as standing behind the last.
    const bool hasNeighbour = colour_ && next >= 0 && next < std::ssize(colours);
    if (!colours.empty())
        selectColour(colours[hasNeighbour ? static_cast<std::size_t>(next) : 0]);
}

// ---- Painting ----

void AM_View_ColourView::draw(AM_Context& context) {
    const AM_Rect inner = getGradientRect().inset(1.0f);
    if (AM_Graphic* ground = getGraphic(0))
        ground->drawScaled(context, getGradientRect());
    else
        drawCheckerboard(context, inner);
    // The background and then the colour go over the graphic or checkerboard, which shows through
    // wherever they are transparent.
    fillWithColour(context, getColour(0), inner);
    fillWithColour(context, colour_, inner);
    if (hasHandles())
        drawHandles(context);
}

void AM_View_ColourView::drawHandles(AM_Context& context) const {
    const AM_ClipScope clip(context, getBounds());
    for (int element = 0; element < colour_->getNumElements(); ++element) {
        const vec2 centre = getHandle(element);
        // While a drag lasts the dragged handle is the marked one, whatever the pointer is over.
        // Marked is a white outline and centre on black, unmarked the reverse.
        const float ring =
            element == (draggedElement_ ? draggedElement_ : hotElement_) ? 1.0f : 0.0f;
        context.setColour(1.0f - ring, 1.0f - ring, 1.0f - ring, 1.0f);
        context.fillCircle(centre, stopHandleRadius);
        context.setColour(ring, ring, ring, 1.0f);
        context.fillCircle(centre, stopHandleRadius * 0.5f);
        // Painted over the disc and its centre, so a translucent stop shows two tones and an
        // opaque one hides both.
        context.setColour(colour_->getElement(element)->getRGBA());
        context.fillCircle(centre, stopHandleRadius);
        context.setColour(ring, ring, ring, 1.0f);
        context.strokeCircle(centre, stopHandleRadius, stopHandleLine);
    }
}

// ---- Scripts and the GUI editor ----

AM_Properties AM_View_ColourView::getPropertyDescriptions() {
    return {{"MainEditor", isMainEditor_, anyIsMain, false, mainEditorUse}};
}

void AM_View_ColourView::setProperty(std::string_view name, int id, std::string_view value) {
    AM_ViewControl::setProperty(name, id, value);
    // Sets only the pointer; the main editor shows the colour when AM_Message_ViewInitialized
    // arrives.
    if (name == "editColour")
        colour_ = viewMan().resources().findColour(value);
}

void AM_View_ColourView::outputOwnRecords(std::ostream& script) {
    // Written by name, which setProperty() looks up again on loading.
    if (colour_)
        writeProperty(script, "editColour", 0, colour_->getName());
}

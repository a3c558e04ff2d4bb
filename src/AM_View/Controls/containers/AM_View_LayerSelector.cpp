/*
 * Turns clicks, wheel steps, parameter values and stored preferences into a layer number and
 * brings the attached panes to it. User input goes through select, which switches the panes and
 * then sends the value; setParameterValue and receiveMessage carry changes in from the parameter
 * and the main pane. The isSwitching_ flag keeps these two directions from setting each other off.
 * Layer n stands for the value minimum_ + n, and the pane at place 0 decides the number and names
 * of the layers; without it, the parameter's value names do.
 */
#include "AM_View/Controls/containers/AM_View_LayerSelector.h"

#include "AM_STD/AM_Trace.h"
#include "AM_View/Controls/common/AM_Clicks.h"
#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/Controls/common/AM_ValueMapping.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewPreferences.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "AM_View/manager/ScopedFlag.h"
#include "Platform/AM_Input.h"

namespace {

constexpr AM_PortDescriptor selectorPorts[] = {{"integer", PortKind::integer}};
constexpr std::string_view selectorColours[] = {"Background", "Border", "Text", "BackgroundHilite",
                                                "TextHilite"};
constexpr std::string_view selectorGraphics[] = {"SelectorBackground", "SelectorForeGround"};
constexpr std::string_view selectorWords[] = {"no", "yes"};
constexpr std::string_view selectorPreferenceSection = "default";
constexpr float preferredLayerValue = -1.0f;
constexpr float tabFrameInset = 1.5f;

}  // namespace

const AM_ControlType AM_View_LayerSelector::type =
    AM_ControlType::of<AM_View_LayerSelector>("LayerSelector", {200, 16});

AM_View_LayerSelector::AM_View_LayerSelector(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_ViewControl(viewMan, bounds, type) {
    setupPortsAndResources(
        {.ports = selectorPorts, .colours = selectorColours, .graphics = selectorGraphics});
}

// ---- Layers and tabs ----

int AM_View_LayerSelector::countLayers() const {
    return mainPane() ? mainPane()->getNumLayers() : static_cast<int>(valueNames_.size());
}

int AM_View_LayerSelector::layerOfValue() const {
    return AM_PixelRect::truncate(value_ - minimum_ + 0.5f);
}

// The pane's own layer comes before the value, since the two differ while the pane shows a layer
// that the parameter has no value for.
int AM_View_LayerSelector::getSelectedLayer() const {
    return mainPane() ? mainPane()->getCurrentLayer() : layerOfValue();
}

// Without a main pane, a layer past the end of the value names gets an empty name. The layer must
// not be negative.
std::string_view AM_View_LayerSelector::getTabName(int layer) const {
    if (mainPane())
        return mainPane()->getLayerName(layer);
    return layer < countLayers() ? valueNames_[static_cast<std::size_t>(layer)].text : "";
}

// The selected layer loses its tab when skipping is on. A single layer keeps its tab, or the bar
// would be empty.
int AM_View_LayerSelector::countTabs() const {
    return skipsSelected_ && countLayers() > 1 ? countLayers() - 1 : countLayers();
}

// Tabs from the hidden one on stand for the layer after. With 4 layers and layer 1 selected, tabs
// 0, 1 and 2 open layers 0, 2 and 3.
int AM_View_LayerSelector::layerOfTab(int tab) const {
    return countTabs() < countLayers() && tab >= getSelectedLayer() ? tab + 1 : tab;
}

// Switching a pane can report back here, through its message or a shared parameter; the flag makes
// such a nested call return at once. Layers out of range are ignored, the range being that of the
// main pane or, without one, of the value names.
void AM_View_LayerSelector::switchPanes(int layer) {
    if (isSwitching_ || layer < 0 || layer >= countLayers())
        return;
    const ScopedFlag switching(isSwitching_, true);
    for (AM_ViewControl* pane : panes_) {
        if (pane && pane->getCurrentLayer() != layer)
            pane->setCurrentLayer(layer);
    }
}

// With a minimum of 0 and a maximum of 2, layers 0 to 2 have values and layer 3 has none. Without
// a parameter nothing limits the layers.
bool AM_View_LayerSelector::hasValueFor(int layer) const {
    const ParamInfo* parameter = getParamInfo();
    return !parameter || minimum_ + static_cast<float>(layer) <= parameter->maxValue;
}

// The panes switch first, so they already show the layer when the value goes out. A layer without
// a value is shown all the same, and the parameter keeps its former value.
void AM_View_LayerSelector::select(int layer) {
    switchPanes(layer);
    if (hasValueFor(layer))
        sendParameterValue(0, minimum_ + static_cast<float>(layer));
}

bool AM_View_LayerSelector::selectLayerByName(std::string_view name) {
    // Without a main pane the loop ends at once and the answer is false. If several layers share
    // the name, the first is taken.
    for (int layer = 0; mainPane() && layer < countLayers(); ++layer) {
        if (getTabName(layer) == name) {
            AM_STD::trace("%s set by name to %s", getName(), name);
            select(layer);
            return true;
        }
    }
    return false;
}

void AM_View_LayerSelector::setClientPane(AM_ViewControl* pane, int place) {
    const auto find = [&](const AM_ViewControl* wanted) {
        return std::ranges::find(panes_, wanted, &AM_ControlRef<>::get);
    };
    // A place from 1 to 7 is overwritten directly once there is a main pane, and null then empties
    // just that place. In the other cases null clears all places, an attached pane is taken off,
    // and a new one fills the first gap. With all eight places full, a new pane is ignored.
    if (place > 0 && place < maximumPanes && mainPane())
        panes_[static_cast<std::size_t>(place)] = pane;
    else if (!pane)
        panes_ = {};
    else if (find(pane) != panes_.end())
        find(pane)->reset();
    else if (find(nullptr) != panes_.end())
        *find(nullptr) = pane;
    // Brings a newly attached pane to the layer that the parameter holds. Without a parameter the
    // panes stay as they are.
    if (getParamInfo())
        switchPanes(layerOfValue());
    invalidate();
}

// ---- The parameter and the preference ----

void AM_View_LayerSelector::connectParameterPort(int port, const ParamInfo* parameter) {
    if (port != 0)
        return;
    // A parameter that the port doesn't accept leaves the minimum, names and mode unchanged,
    // though the base class is still told of it. Null resets them: no names, a minimum of 0 and no
    // preference mode.
    if (!parameter || selectorPorts[0].accepts(*parameter)) {
        isPreferenceMode_ = parameter && parameter->minValue == preferredLayerValue &&
                            parameter->defaultValue == preferredLayerValue;
        // In preference mode -1 means that no layer has been chosen, so layer 0 is the value 0 and
        // not the parameter's minimum.
        minimum_ = parameter && !isPreferenceMode_ ? parameter->minValue : 0.0f;
        valueNames_ =
            parameter ? viewInterface().buildValueNameList(*parameter) : std::vector<ValueName>();
        // The first name belongs to -1, which is no layer. Without it, the name at index 0 fits
        // layer 0 again.
        if (isPreferenceMode_ && !valueNames_.empty())
            valueNames_.erase(valueNames_.begin());
    }
    AM_ViewControl::connectParameterPort(port, parameter);
}

void AM_View_LayerSelector::setParameterValue(int port, const AM_PortValue& value) {
    // Must be compared before value_ is overwritten on the next line.
    const bool isNews = value.number() != value_;
    value_ = value.number();
    AM_ViewControl::setParameterValue(port, value);
    // A repeated value must not turn back panes that show a layer beyond the parameter's range.
    // With a maximum of 2 and the pane on layer 3, another 2 changes nothing, while a 1 switches
    // to layer 1.
    if (!isNews && !hasValueFor(getSelectedLayer()))
        return;
    // A value of -1 asks for the stored layer first. When that is found, select has already
    // switched the panes, so the value isn't used for it here.
    if (!(isPreferenceMode_ && value_ == preferredLayerValue && selectPreferredLayer()))
        switchPanes(layerOfValue());
}

// False when nothing is stored or no layer of the main pane has the stored name; the panes are
// then left untouched.
bool AM_View_LayerSelector::selectPreferredLayer() {
    const char* name =
        viewMan().preferences().getPreference(selectorPreferenceSection, getName(), 0);
    return name && selectLayerByName(std::string(name));
}

// Stores the layer's name and not its number, so the choice survives a new order of the layers,
// but not a new name.
void AM_View_LayerSelector::storePreferredLayer() {
    if (mainPane())
        viewMan().preferences().setPreference(selectorPreferenceSection, getName(),
                                              getTabName(getSelectedLayer()), 0,
                                              AM_PreferenceType::view);
}

void AM_View_LayerSelector::receiveMessage(AM_Object* sender, AM_Message message) {
    // Only the main pane steers the selector; layer changes of the other panes aren't followed.
    // While isSwitching_ is set the change is the selector's own, and needs no select.
    if (const auto* pane = message.as<AM_Message_LayerChanged>(); pane && sender == mainPane()) {
        // Else the next refresh would turn back a pane that has revealed one of its children.
        if (!isSwitching_ && getParamInfo() && pane->layer != layerOfValue())
            select(pane->layer);
        invalidate();
    }
    if (const auto* editor = message.as<AM_Message_ViewInitialized>();
        editor && followsPreference()) {
        const bool isFirstOpening = editor->instanceNumber == 0;
        // A layer that the parameter holds came with the project, and stays.
        const bool isChosen = isPreferenceMode_ && value_ != preferredLayerValue;
        // With constant syncing the preference is applied at each opening. Otherwise a parameter
        // in preference mode takes it only while its value is still -1, and a selector without a
        // parameter only for instance number 0.
        if (alwaysSyncsToPreference_ || (isPreferenceMode_ ? !isChosen : isFirstOpening))
            selectPreferredLayer();
    }
    AM_ViewControl::receiveMessage(sender, message);
}

// ---- The mouse ----

bool AM_View_LayerSelector::mouseDown(vec2 point, unsigned modifiers) {
    // The menu needs a main pane, whose layer name is what gets stored, and a selector that goes
    // by the preference. With constant syncing each click stores the layer anyway. In the
    // remaining cases a secondary press opens a tab like a primary one.
    if (modifiers & AM_Modifier::secondary && mainPane() && followsPreference() &&
        !alwaysSyncsToPreference_) {
        AM_Menu::Menu menu(&viewMan().prompts().getLocale());
        // The action holds a control reference and tests it, because the selector may be gone by
        // the time the entry is chosen.
        menu.addAction("Set as Default View", [self = AM_ControlRef(this)] {
            if (self)
                self->storePreferredLayer();
        });
        viewMan().menus().showMenuAt(point, modifiers, std::move(menu));
        return false;
    }
    openTabAt(point);
    return false;
}

void AM_View_LayerSelector::openTabAt(vec2 point) {
    if (countTabs() == 0)
        return;
    const AM_Rect area = getBounds().inset(1.0f);
    const float share = isVertical_ ? safeDivide(point.y - area.y, area.height)
                                    : safeDivide(point.x - area.x, area.width);
    // In a horizontal bar whose inner area starts at 1 and is 198 wide, a click at 120 among 4
    // tabs gives a share of 0.6, hence 2.4 and tab 2. Clicks on the outer rim can fall below 0 or
    // reach 4, which the clamp brings back to the end tabs.
    const int tab = AM_PixelRect::truncate(share * static_cast<float>(countTabs()));
    const int layer = layerOfTab(std::clamp(tab, 0, countTabs() - 1));
    // Also the current tab shows its page anew, which closes what lies over that.
    for (AM_ViewControl* pane : panes_) {
        // switchPanes leaves out panes that already show the layer, so these are set here, before
        // select moves the others.
        if (pane && pane->getCurrentLayer() == layer)
            pane->setCurrentLayer(layer);
    }
    select(layer);
    if (alwaysSyncsToPreference_)
        storePreferredLayer();
}

void AM_View_LayerSelector::mouseDoubleClick(vec2 point, unsigned modifiers) {
    clickAgain(*this, point, modifiers);
}

void AM_View_LayerSelector::mouseWheel(int step, unsigned modifiers) {
    if (!scrolls_ || !mainPane() || countLayers() == 0) {
        AM_ViewControl::mouseWheel(step, modifiers);
        return;
    }
    // Only the sign of the step counts, and both ends wrap round. Adding the count less one goes
    // back by one without turning negative: with 4 layers, 0 + 3 gives layer 3, and forward from 3
    // gives 4 % 4 = 0.
    select((getSelectedLayer() + (step > 0 ? 1 : countLayers() - 1)) % countLayers());
    if (alwaysSyncsToPreference_)
        storePreferredLayer();
}

// ---- Painting ----

void AM_View_LayerSelector::draw(AM_Context& context) {
    drawGraphicSlot(context, getGraphic(backgroundGraphic), getBounds());
    fillWithColour(context, getColour(backgroundColour), getBounds());
    if (getColour(borderColour))
        drawTabs(context);
    // The position runs from 0 for the first layer to 1 for the last: layer 2 of 5 gives 2 / 4 =
    // 0.5. The lower bound of 1 avoids dividing by zero when there is a single layer.
    const float position =
        static_cast<float>(getSelectedLayer()) / static_cast<float>(std::max(countLayers() - 1, 1));
    drawGraphicSlot(context, getGraphic(foregroundGraphic), getBounds(),
                    countLayers() > 0 ? position : 0.5f);
}

void AM_View_LayerSelector::drawTabs(AM_Context& context) const {
    const AM_ClipScope clip(context, getBounds());
    AM_Rect cell = getBounds().inset(tabFrameInset);
    frameWithColour(context, getColour(borderColour), cell);
    // A reference into cell, so the division below shrinks the cell itself to one tab. The frame
    // has to be drawn before that, while the cell still spans the whole bar. A width of 197 with 4
    // tabs leaves 49.25 for each.
    float& length = isVertical_ ? cell.height : cell.width;
    length = safeDivide(length, static_cast<float>(countTabs()));
    const vec2 edge = isVertical_ ? vec2{cell.width, 0.0f} : vec2{0.0f, cell.height};

    for (int tab = 0; tab < countTabs(); ++tab, (isVertical_ ? cell.y : cell.x) += length) {
        const int layer = layerOfTab(tab);
        const bool isSelected = layer == getSelectedLayer();
        // With skipping on and more than one layer, no tab gets here, since layerOfTab passes over
        // the selected layer.
        if (isSelected)
            fillWithColour(context, firstColourOf(*this, {selectedColour, borderColour}), cell);
        if (getColour(textColour))
            drawPlainCaption(
                context,
                firstColourOf(*this, {isSelected ? selectedTextColour : textColour, textColour}),
                getTabName(layer), cell);
        useColour(context, borderColour);
        context.drawLine(cell.position(), cell.position() + edge, 1.0f);
    }
}

// ---- Scripts and the GUI editor ----

AM_Properties AM_View_LayerSelector::getPropertyDescriptions() {
    const auto use = [](std::string_view title) {
        return AM_SettingUse{.menu = title, .id = 1, .cloned = false};
    };
    return AM_Properties::ofEach("clientpane", panes_) +
           AM_Properties{
               {"skipselected", skipsSelected_, selectorWords, false, use("skip selected")},
               {"vertical", isVertical_, selectorWords, false, use("vertical")},
               {"scrolling", scrolls_, selectorWords, false, use("scrolling")},
               {"throughMidiLearn", isThroughMidiLearn_, selectorWords, false, AM_SettingUse()},
               {"throughMidiLearn", isThroughMidiLearn_, false},
               {"alwaysSyncToPrefs", alwaysSyncsToPreference_, false},
           };
}

// An unknown control or an id of 8 and above is ignored. Ids from 1 on name a fixed place only
// once there is a main pane, so that one has to be set first.
void AM_View_LayerSelector::setProperty(std::string_view name, int id, std::string_view value) {
    if (name != "clientpane")
        AM_ViewControl::setProperty(name, id, value);
    else if (AM_ViewControl* pane = findWantedControl(name, value); pane && id < maximumPanes)
        setClientPane(pane, id);
}

void AM_View_LayerSelector::buildEditMenu() {
    AM_ViewControl::buildEditMenu();
    viewMan().menus().addMenuSeparator();
    const int menu = viewMan().menus().addSubMenu(AM_Menu::rootMenu, "Attach Pane");
    sendMessage(AM_TYPE_ViewControl, AM_Message_CollectLayeredPanes{menu, mainPane()});
}

bool AM_View_LayerSelector::executeMenuCommand(const AM_MenuChoice& choice) {
    if (choice.context != editMenuContext || choice.entry.command() != ControlCommand::attachPane)
        return AM_ViewControl::executeMenuCommand(choice);
    // Given without a place, so choosing an attached pane takes it off and choosing another one
    // adds it.
    setClientPane(choice.entry.pointer<AM_ViewControl>());
    return true;
}

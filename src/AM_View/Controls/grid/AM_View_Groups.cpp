#include "AM_View/Controls/grid/AM_View_Groups.h"

#include "AM_View/Controls/buttons/AM_StateButton.h"
#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/dialogs/AM_Menu.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewPrompts.h"

namespace AM_View_Groups {

namespace {

constexpr int groupsPort = 0;
constexpr AM_PortDescriptor barPorts[] = {
    {"Groups Description", PortKind::complex | PortKind::structure | PortKind::points}};
constexpr std::string_view barColours[] = {
    "Background",         "Frame",         "Text",          //
    "Group 1 Background", "Group 1 Frame", "Group 1 Text",  //
    "Group 2 Background", "Group 2 Frame", "Group 2 Text",  //
    "Group 3 Background", "Group 3 Frame", "Group 3 Text",  //
    "Group 4 Background", "Group 4 Frame", "Group 4 Text"};
constexpr std::string_view barGraphics[] = {"Background"};
constexpr std::string_view barAlignHNames[] = {"left", "center", "right"};
constexpr std::string_view barAlignVNames[] = {"top", "center", "bottom"};

constexpr float groupButtonHeight = 16.0f;
constexpr std::size_t groupNameSize = 20;
enum GroupButtonState { filledGroup, emptyGroup };

}  // namespace

const AM_ControlType Control::type = AM_ControlType::of<Control>("Groups", {200, 100});

Control::Control(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_FontControl(viewMan, bounds, type) {
    setupPortsAndResources({.ports = barPorts, .colours = barColours, .graphics = barGraphics});
    Control::getPropertyDescriptions().reset();
    for (int id = 0; id < numGroups; ++id)
        group(id).name = "Group " + std::to_string(id);
}

AM_Properties Control::getPropertyDescriptions() {
    const AM_Properties own{
        {"Button Text Margin H", textMargin_.x, 0, 99, 4, 1},
        {"Button Text Margin V", textMargin_.y, 0, 99, 4, 1},
        {"Buttons Spacing", spacing_, 0, 99, 8, 1},
        {"Buttons Margin H", margin_.x, 0, 99, 4, 1},
        {"Buttons Margin V", margin_.y, 0, 99, 4, 1},
        {"Line Height", lineHeight_, 0, 500, 16, 1},
        {"Buttons Align H", alignH_, barAlignHNames, AM_Layout::Align::min},
        {"Buttons Align V", alignV_, barAlignVNames, AM_Layout::Align::centre},
    };
    return AM_FontControl::getPropertyDescriptions() + own;
}

void Control::receiveMessage(AM_Object* sender, AM_Message message) {
    if (message.is<AM_Message_ViewInitialized>())
        buildButtons();
    AM_FontControl::receiveMessage(sender, message);
}

void Control::draw(AM_Context& context) {
    if (getGraphic(0))
        drawGraphicSlot(context, getGraphic(0), getBounds());
    else
        fillWithColour(context, getColour(backgroundColour), getBounds());
    frameWithColour(context, getColour(frameColour), getBounds().inset(0.5f));
}

// ---- The groups ----

void Control::setParameterValue(int port, const AM_PortValue& value) {
    if (port != groupsPort || !getParamInfo(groupsPort))
        return;
    if (std::optional<Groups> stored = readGroups(value.bytes())) {
        groups_ = std::move(*stored);
        syncButtons();
    }
}

void Control::groupsToAudioMan() {
    if (getParamInfo(groupsPort)) {
        const auto size = static_cast<std::size_t>(getMaxValue(groupsPort));
        if (const auto block = writeGroups(groups_, size)) {
            pushParameterUndo(groupsPort);
            sendParameterValue(groupsPort, AM_PortValue::block(*block));
        }
    }
    syncButtons();
}

void Control::removeFromGroups(const std::string& module) {
    std::size_t numRemoved = 0;
    for (Group& each : groups_)
        numRemoved += std::erase(each.elements, module);
    if (numRemoved > 0)
        groupsToAudioMan();
}

// ---- The buttons ----

void Control::buildButtons() {
    if (flow_)
        flow_->deleteLater();
    flow_ = &addPart<AM_Layout::LineFlow>({});
    flow_->setName(std::string(getName()) + "-LineFlow");
    for (int id = 0; id < numGroups; ++id)
        buttons_[static_cast<std::size_t>(id)] = &addButton(id);
    fitFlow();
}

AM_StateButton::Control& Control::addButton(int id) {
    auto& button = flow_->addPart<AM_StateButton::Control>({0, 0, 0, groupButtonHeight});
    const int colours = (id + 1) * coloursPerGroup;
    const AM_Colour* background = getColour(colours + backgroundColour);
    const AM_Colour* text = firstColourOf(*this, {colours + textColour, textColour});
    button.states = {{background, getColour(colours + frameColour), text},
                     {background, nullptr, text}};
    button.setFont(getFont());
    button.setFontSize(getFontSize());
    button.setFontAlignment(getFontAlignment());
    button.setFontVAlignment(getFontVAlignment());
    button.setFontVOffset(getFontVOffset());
    button.menuDelegate = this;
    button.mouseDelegate = this;
    return button;
}

void Control::fitFlow() {
    if (!flow_)
        return;
    const AM_Rect area = getBounds().inset(margin_.x, margin_.y);
    flow_->moveTo(area.position());
    flow_->setSize(area.size());
    flow_->itemSpacing = spacing_;
    flow_->lineHeight = lineHeight_;
    flow_->lineAlign = alignH_;
    flow_->itemAlign = alignV_;
    syncButtons();
}

void Control::syncButtons() {
    for (int id = 0; id < numGroups; ++id) {
        AM_StateButton::Control* button = buttons_[static_cast<std::size_t>(id)];
        if (!button)
            return;
        button->label = group(id).name;
        button->textInset = textMargin_;
        button->setSize({button->measureWidth(*viewMan().getContext()), groupButtonHeight});
        button->setCurrentState(group(id).elements.empty() ? emptyGroup : filledGroup);
    }
    relayoutContent(*this);
}

// Nothing also while nobody would hear of it.
std::optional<int> Control::findGroupOf(const AM_ViewControl& button) const {
    const auto found = std::ranges::find_if(
        buttons_, [&](const AM_StateButton::Control* own) { return own == &button; });
    if (!delegate || found == buttons_.end())
        return std::nullopt;
    return static_cast<int>(found - buttons_.begin());
}

bool Control::mouseDown(AM_ViewControl& sender, vec2, unsigned) {
    const std::optional<int> id = findGroupOf(sender);
    if (id && delegate->getSelectedGroup() == id)
        delegate->deselectGroup();
    else if (id)
        delegate->selectGroup(*id);
    return id.has_value();
}

void Control::mouseDoubleClick(AM_ViewControl& sender, vec2 point, unsigned modifiers) {
    mouseDown(sender, point, modifiers);
}

std::optional<bool> Control::contextMenu(AM_ViewControl& sender, vec2 point, unsigned modifiers) {
    const std::optional<int> found = findGroupOf(sender);
    if (!found)
        return std::nullopt;
    const int id = *found;
    const auto fill = [this, id](std::vector<std::string> modules) {
        group(id).elements = std::move(modules);
        groupsToAudioMan();
        if (delegate)
            delegate->groupsChanged();
    };
    const std::vector<std::string> selection = delegate->getSelectedModules();
    const auto takeSelection = [=, this] {
        fill(selection);
        if (delegate)
            delegate->selectGroup(id);
    };

    AM_Menu::Menu menu(&viewMan().prompts().getLocale());
    menu.addAction("Set To Selected Modules", takeSelection).setEnabled(!selection.empty());
    menu.addAction("Clear Group", [fill] { fill({}); }).setEnabled(!group(id).elements.empty());
    menu.addSeparator();
    menu.addAction("Rename Group...", [this, id] { renameGroup(id); });
    viewMan().menus().showMenuAt(point, modifiers, std::move(menu));
    return false;
}

void Control::renameGroup(int id) {
    const auto accept = [self = AM_ControlRef(this), id](const AM_Dialog::Result& result) {
        if (!self || result.action != "Rename")
            return;
        self->group(id).name = result.text("Name");
        self->groupsToAudioMan();
        if (self->delegate)
            self->delegate->groupsChanged();
    };
    viewMan().prompts().showDialog("AM_View_Groups.rename",
                                   {AM_Dialog::makeTextProperty("Name", group(id).name),
                                    AM_Dialog::makeSizeProperty("Name", groupNameSize)},
                                   accept);
}

}  // namespace AM_View_Groups

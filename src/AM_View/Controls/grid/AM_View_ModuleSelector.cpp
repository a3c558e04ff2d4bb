#include "AM_View/Controls/grid/AM_View_ModuleSelector.h"

#include "AM_Files/AM_String.h"
#include "AM_View/Controls/buttons/AM_StateButton.h"
#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/Controls/containers/AM_Layout_LineFlow.h"
#include "AM_View/Controls/containers/AM_Layout_Stack.h"
#include "AM_View/Controls/grid/AM_GridRouting.h"
#include "AM_View/core/AM_Animation.h"
#include "AM_View/core/AM_ViewControl_Undo.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/dialogs/AM_Menu.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/manager/AM_ViewClock.h"
#include "AM_View/manager/AM_ViewEditing.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewTransfers.h"
#include "AM_View/manager/AM_ViewUndo.h"
#include "AudioModulesFrame/formats/AM_Parser.h"
#include "Platform/AM_Input.h"
#include "presets/lists/ModulePresetList.h"
#include "presets/lists/PresetLoading.h"
#include "presets/lists/ShownPresets.h"

#include <ranges>

namespace {

enum SelectorPort { selectorGridPort, selectorSectionsPort };
constexpr AM_PortDescriptor selectorPorts[] = {{"Grid Structure", PortKind::structure},
                                               {"Module Display Groups", PortKind::text}};

enum SelectorColour {
    selectorBackground,
    selectorHeaderBackground = 2,
    selectorHeaderText,
    selectorHeaderLine = 5,
    selectorItemColours,  // background, frame and text of each state
};
constexpr std::string_view selectorColours[] = {"Background",
                                                "Frame",
                                                "Header Background",
                                                "Header Text",
                                                "Header Frame",
                                                "Header Line",
                                                "Module Active Background",
                                                "Module Active Frame",
                                                "Module Active Text",
                                                "Module Inactive Background",
                                                "Module Inactive Frame",
                                                "Module Inactive Text",
                                                "Module DuringDrag Background",
                                                "Module DuringDrag Frame",
                                                "Module DuringDrag Text"};
enum SelectorGraphic { selectorGround, selectorOpenTriangle, selectorClosedTriangle };
constexpr std::string_view selectorGraphics[] = {"Background", "Triangle Open", "Triangle Closed"};

constexpr std::string_view selectorAlignNames[] = {"left", "center", "right"};
constexpr std::string_view selectorTriangleNames[] = {"none", "left", "right"};

enum SelectorItemState { moduleInUse, moduleAvailable };
constexpr float selectorItemWidth = 56.0f;

}  // namespace

const AM_ControlType AM_View_ModuleSelector::type =
    AM_ControlType::of<AM_View_ModuleSelector>("ModuleSelector", {200, 100});

AM_View_ModuleSelector::AM_View_ModuleSelector(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_ViewControl(viewMan, bounds, type) {
    setupPortsAndResources(
        {.ports = selectorPorts, .colours = selectorColours, .graphics = selectorGraphics});
    AM_View_ModuleSelector::getPropertyDescriptions().reset();
    viewMan.clock().addLayoutClient(*this);
}

AM_View_ModuleSelector::~AM_View_ModuleSelector() {
    viewMan().clock().removeLayoutClient(*this);
}

AM_Properties AM_View_ModuleSelector::getPropertyDescriptions() {
    return addResizeProperties({
        {"layout line height", look_.lineHeight, 0, 99, 16, 1},
        {"module item spacing", look_.itemSpacing, 0, 99, 4, 1},
        {"module item height", look_.itemHeight, 0, 99, 14, 1},
        {"module text marginH", look_.textMargin.x, 0, 99, 2, 1},
        {"module text marginV", look_.textMargin.y, 0, 99, 2, 1},
        {"module font size", look_.itemFontSize, 0, 99, 9, 1},
        {"module font v offset", look_.itemFontOffset, -50, 50, -2, 1},
        {"module separator line size", look_.separatorLineSize, 0, 99, 1, 1},
        {"module separator line align", look_.lineAlign, selectorAlignNames, AM_Layout::Align::min},
        {"header alignment", look_.headerAlignment, selectorAlignNames, AM_TextAlignment::left},
        {"header triangle position", look_.trianglePosition, selectorTriangleNames,
         AM_View_Header::TrianglePosition::none},
        {"header font size", look_.headerFontSize, 0, 99, 10, 1},
        {"header font v offset", look_.headerFontOffset, -50, 50, -2, 1},
        {"header line size", look_.headerLineSize, 0, 99, 1, 1},
        {"content font size", look_.contentFontSize, 0, 99, 10, 1},
    });
}

// ---- Opening and closing ----

void AM_View_ModuleSelector::open(OpenMode mode) {
    if (std::exchange(mode_, mode) == OpenMode::closed)
        startSlideInAnimation(*this);
    setVisibleForLayer(true);
}

void AM_View_ModuleSelector::close() {
    mode_ = OpenMode::closed;
    startSlideOutAnimation(*this, [this](AM_ViewControl&) {
        const bool wasOpenedMeanwhile = mode_ != OpenMode::closed;
        if (wasOpenedMeanwhile && getParentControl())
            getParentControl()->setVisibleForLayer(true);
    });
}

void AM_View_ModuleSelector::setVisibleForLayer(bool visible, uint32_t layers, Asked asked) {
    if (!visible || mode_ != OpenMode::closed || viewMan().editing().isEditMode())
        AM_ViewControl::setVisibleForLayer(visible, layers, asked);
}

void AM_View_ModuleSelector::receiveMessage(AM_Object* sender, AM_Message message) {
    if (message.is<AM_Message_ViewInitialized>()) {
        needsRefresh_ = true;
        if (!viewMan().editing().isEditMode()) {
            close();
            viewMan().clock().getAnimations().finishAll();
        }
    }
    AM_ViewControl::receiveMessage(sender, message);
}

// ---- The content ----

void AM_View_ModuleSelector::setParameterValue(int port, const AM_PortValue& value) {
    if (port == selectorGridPort) {
        structure_ = AM_Grid::readStructure(value).value_or(structure_);
    } else if (port == selectorSectionsPort) {
        sectionNames_.clear();
        for (const auto name : std::views::split(value.text(), ','))
            sectionNames_.emplace_back(name.begin(), name.end());
    }
    needsRefresh_ = true;
    AM_ViewControl::setParameterValue(port, value);
}

void AM_View_ModuleSelector::layoutPass() {
    if (!std::exchange(needsRefresh_, false))
        return;
    if (!std::exchange(hasContent_, true))
        buildContent();
    refreshItems();
    relayoutContent(*this);
}

void AM_View_ModuleSelector::buildContent() {
    auto& stack = addPart<AM_Layout::Stack>({0.0f, 0.0f, getBounds().width, getBounds().height});
    stack.spacing = 0.0f;
    stack.setColour(nullptr, AM_Layout::Box::backgroundColour);
    stack.setColour(nullptr, AM_Layout::Box::borderColour);
    int group = 0;
    for (const std::string& name : sectionNames_)
        addSection(stack, name, group++);
    addSection(stack, "Other", -1);
}

void AM_View_ModuleSelector::addSection(AM_ViewControl& stack, std::string name, int group) {
    auto& header = stack.addPart<AM_View_Header>({0.0f, 0.0f, getBounds().width, look_.lineHeight});
    header.setTitleHeight(look_.lineHeight);
    header.setColour(getColour(selectorHeaderBackground), AM_View_Header::backgroundColour);
    header.setColour(getColour(selectorHeaderText), AM_View_Header::textColour);
    header.setColour(getColour(selectorHeaderLine), AM_View_Header::lineColour);
    header.setGraphic(getGraphic(selectorOpenTriangle), AM_View_Header::openGraphic);
    header.setGraphic(getGraphic(selectorClosedTriangle), AM_View_Header::foldedGraphic);
    header.setFontAlignment(look_.headerAlignment);
    header.setTrianglePosition(look_.trianglePosition);
    header.setFontSize(look_.headerFontSize);
    header.setFontVOffset(look_.headerFontOffset);
    header.enflateListener = this;

    auto& flow = header.addPart<AM_Layout::LineFlow>({0.0f, 0.0f, getBounds().width, 0.0f});
    flow.setName(name + "-LineFlow");
    flow.lineHeight = look_.lineHeight;
    flow.itemSpacing = look_.itemSpacing;
    flow.lineAlign = look_.lineAlign;
    name = AM_STD::inUpperCase(name);
    header.setText(name);

    AM_Grid::forEachModule(structure_, [&](const GridCell& cell, AM_Grid::Position) {
        const ModuleInfo* module =
            viewInterface().findModuleIndex(std::string(cell.getName()).c_str());
        if (module && std::max(module->group, -1) == group)
            addItem(flow, *module);
    });
}

void AM_View_ModuleSelector::addItem(AM_ViewControl& flow, const ModuleInfo& module) {
    constexpr int coloursPerState = 3;
    auto& button =
        flow.addPart<AM_StateButton::Control>({0.0f, 0.0f, selectorItemWidth, look_.itemHeight});
    button.states.clear();
    for (int slot = selectorItemColours; slot < getNumColours(); slot += coloursPerState)
        button.states.push_back({getColour(slot), getColour(slot + 1), getColour(slot + 2)});
    button.label = module.shortName;
    button.textInset = look_.textMargin;
    button.setFontSize(look_.itemFontSize);
    button.setFontVOffset(look_.itemFontOffset);
    button.setUserData(AM_StateButton::infoDisplayKey,
                       std::string("Install Module ") + module.getDisplayName());
    button.mouseDelegate = this;
    items_.push_back({&module, &button});
}

void AM_View_ModuleSelector::refreshItems() {
    AM_Grid::forEachModule(structure_, [&](const GridCell& cell, AM_Grid::Position position) {
        const bool isInUse = AM_Grid::isPlaced(cell) && AM_Grid::isInUse(structure_, position);
        for (const Item& item : items_) {
            if (item.button && item.module->hasName(cell.getName()))
                item.button->setCurrentState(isInUse ? moduleInUse : moduleAvailable);
        }
    });
}

void AM_View_ModuleSelector::draw(AM_Context& context) {
    drawGraphicSlot(context, getGraphic(selectorGround), getBounds());
    fillWithColour(context, getColour(selectorBackground), getBounds());
}

void AM_View_ModuleSelector::drawRecursive(AM_Context& context, const AM_Rect& clip,
                                           AM_DrawPasses passes) {
    const AM_ClipScope inside(context, getBounds());
    AM_ViewControl::drawRecursive(context, clip, passes);
}

// ---- Choosing ----

const AM_View_ModuleSelector::Item* AM_View_ModuleSelector::findItem(
    const AM_ViewControl& button) const {
    const auto found = std::ranges::find_if(
        items_, [&](const Item& item) { return item.button.get() == &button; });
    return found == items_.end() ? nullptr : &*found;
}

void AM_View_ModuleSelector::choose(int moduleId) {
    if (delegate)
        delegate->moduleChosen(moduleId);
}

bool AM_View_ModuleSelector::mouseDown(vec2, unsigned) {
    choose(Delegate::noModule);
    return false;
}

bool AM_View_ModuleSelector::mouseDown(AM_ViewControl& sender, vec2 point, unsigned modifiers) {
    const Item* item = findItem(sender);
    const bool isAvailable = item && item->button->getCurrentState() == moduleAvailable;
    pressedModule_ = isAvailable ? item->module : nullptr;
    pressPoint_ = point;
    if (modifiers & AM_Modifier::secondary) {
        if (isAvailable && mode_ == OpenMode::pick)
            showPresetMenu(*item->module, point, modifiers);
        return false;
    }
    if (isAvailable && mode_ == OpenMode::drag)
        viewMan().transfers().offerDragItems(*this);
    return true;
}

void AM_View_ModuleSelector::mouseUp(AM_ViewControl& sender, vec2) {
    pressedModule_ = nullptr;
    if (const Item* item = mode_ == OpenMode::pick ? findItem(sender) : nullptr)
        choose(static_cast<int>(item->module->moduleID));
}

void AM_View_ModuleSelector::showPresetMenu(const ModuleInfo& module, vec2 point,
                                            unsigned modifiers) {
    ModulePresetList* list = ModulePresetList::provide(viewMan(), module);
    if (!list)
        return;
    list->shown().awaitRows();
    if (list->shown().getDisplayedItems().empty())
        return;
    AM_Menu::Menu menu;
    for (const PresetListItem& preset : list->shown().getDisplayedItems()) {
        menu.addAction(preset.key(), [this, list, &module, file = preset.getPath()] {
            loadModulePreset(*list, file);
            choose(static_cast<int>(module.moduleID));
        });
    }
    viewMan().menus().showMenuAt(point, modifiers, std::move(menu));
}

void loadModulePreset(ModulePresetList& list, const std::filesystem::path& file) {
    auto undo = std::make_unique<AM_ViewControl_StateUndo>(list.getViewMan());
    if (list.loading().loadPresetFile(file))
        list.getViewMan().history().addUndoObject(std::move(undo));
}

// ---- Dragging ----

void AM_View_ModuleSelector::dragStarted(AM_Clipboard::Clipboard& content) {
    using AM_Clipboard::Type;
    if (!pressedModule_)
        return;
    const std::string name = pressedModule_->shortName;
    AM_Clipboard::Item& item =
        content.addItem(AM_Clipboard::Item::fromText(name, Type::shortModuleName));
    item.addText(getSourceName(), Type::shortModuleType);
    item.setUserData("DropSource", AM_Clipboard::DropSource::editor);
    item.setUserData("DropName", name);
    item.setUserData("PathItemPosition", pressPoint_ + viewMan().getViewOrigin());
}

uint32_t AM_View_ModuleSelector::allowedOperations() {
    return AM_Clipboard::Operation::unpack | AM_Clipboard::Operation::copy;
}

std::string AM_View_ModuleSelector::getSourceName() {
    return pressedModule_ ? AM_Parser::modulePresetTypeName(pressedModule_->shortName) : "";
}

AM_Clipboard::DragImageStyle AM_View_ModuleSelector::getDragImageStyle(const AM_Clipboard::Item&) {
    AM_Clipboard::DragImageStyle style;
    if (pressedModule_)
        style.label = pressedModule_->shortName;
    return style;
}

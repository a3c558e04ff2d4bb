#include "AM_View/Controls/modulation/AM_View_ModAssigner.h"

#include "AM_STD/AM_Trace.h"
#include "AM_View/Controls/common/AM_ControlEdits.h"
#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/Controls/modulation/AM_ModMatrixAccess.h"
#include "AM_View/Controls/modulation/AM_ModulationLink.h"
#include "AM_View/core/AM_MenuActions.h"
#include "AM_View/dialogs/AM_Locale.h"
#include "AM_View/dialogs/AM_TextRequest.h"
#include "AM_View/drawing/AM_Colour.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewPointer.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "AM_View/manager/AM_ViewResources.h"
#include "AM_View/manager/AM_ViewTextInput.h"
#include "Platform/AM_Input.h"

namespace {

constexpr std::string_view assignerColours[] = {"ModAssignerBackground", "Text", "Text Hilite",
                                                "ModColour", "BeamHighlight"};
constexpr std::string_view assignerGraphics[] = {"Background", "Foreground", "Highlight"};
constexpr std::string_view hoverPlaceNames[] = {"left", "center", "right"};

constexpr std::string_view sourceRecord = "ModSource";
constexpr std::size_t longestAssignerText = 31;
constexpr AM_Crosshair hoverCrosshair{3.0f, 4.0f, 1.5f};
constexpr uint32_t plainAssignerText = 0x808080FF;
constexpr uint32_t unknownSourceCover = 0xFF800080;

}  // namespace

const AM_ControlType AM_View_ModAssigner::type =
    AM_ControlType::of<AM_View_ModAssigner>("ModAssigner", {64, 12});

AM_View_ModAssigner::AM_View_ModAssigner(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_FontControl(viewMan, bounds, type) {
    setupPortsAndResources(
        {.colours = assignerColours, .graphics = assignerGraphics, .flags = ControlFlag::timer});
    if (!getColour(textColour))
        storeColour(viewMan.resources().findColour("black"), textColour);
    AM_View_ModAssigner::getPropertyDescriptions().reset();
}

int AM_View_ModAssigner::getSourceIndex() {
    if (sourceIndex_ <= 0)
        sourceIndex_ = std::max(viewInterface().findModulatorIndex(sourceName_), 0);
    return sourceIndex_;
}

// ---- Clients ----

void AM_View_ModAssigner::receiveMessage(AM_Object* sender, AM_Message message) {
    if (const auto* link = message.as<AM_ModulationLink>(); link && sender != this) {
        if (link->isRequest() && link->index == getSourceIndex())
            linkClients();
        else if (link->isOffer() || link->isUnlink())
            disarm();
    } else if (message.is<AM_Message_TextEdited>()) {
        invalidate();
    } else if (message.is<AM_Message_BackgroundClick>() && isArmed_) {
        disarm();
        AM_ModulationLink::unlinkAll().broadcast(*this);
    }
    AM_FontControl::receiveMessage(sender, message);
}

void AM_View_ModAssigner::disarm() {
    if (std::exchange(isArmed_, false))
        invalidate();
}

void AM_View_ModAssigner::resolveRoutes() {
    using enum AM_ModSlot::Kind;
    for (const AM_ModSlot& slot : listMatrixSlots(viewInterface())) {
        for (int destination = 0; destination < slot.numDestinations; ++destination) {
            if (const ParamInfo* amount = slot.getSlotParameter(depth, destination))
                routes_.push_back(
                    {&slot.source(), slot.getSlotParameter(dest, destination), amount});
        }
    }
}

// 0 for a route that is empty, or another source's.
int AM_View_ModAssigner::readTarget(const Route& route) {
    if (readMatrixIndex(viewInterface(), *route.source) != getSourceIndex())
        return 0;
    return std::max(readMatrixIndex(viewInterface(), *route.destination), 0);
}

void AM_View_ModAssigner::linkClients() {
    clients_.clear();
    AM_ModulationLink::unlinkAll().broadcast(*this);
    isArmed_ = true;
    invalidate();
    if (routes_.empty())
        resolveRoutes();
    for (Route& route : routes_) {
        route.linkedTarget = readTarget(route);
        if (route.linkedTarget > 0)
            AM_ModulationLink::offer(route.linkedTarget, *route.depth).broadcast(*this);
    }
}

void AM_View_ModAssigner::addClient(AM_View_ModClient& client) {
    clients_.emplace_back(&client);
}

// Controls show that they are modulated whichever source is armed, and also if none is.
void AM_View_ModAssigner::followRoutes() {
    if (routes_.empty())
        resolveRoutes();
    for (Route& route : routes_) {
        const int target = readTarget(route);
        const int before = std::exchange(route.knownTarget, target);
        if (target == before)
            continue;
        for (const int changed : {before, target})
            AM_ModulationLink::reroute(changed).broadcast(*this);
    }
}

void AM_View_ModAssigner::timer() {
    followRoutes();
    if (!isArmed_)
        return;
    const auto hasChanged = [this](const Route& route) {
        return readTarget(route) != route.linkedTarget;
    };
    if (std::ranges::any_of(routes_, hasChanged))
        linkClients();
    for (AM_View_ModClient* client : clients_) {
        if (client)
            client->checkMC_ModValueUpdate();
    }
}

// ---- The mouse ----

AM_ModuleRequest AM_View_ModAssigner::makeRequest(AM_ModuleRequest::Kind kind) {
    return {.kind = kind, .name = sourceName_, .index = getSourceIndex()};
}

bool AM_View_ModAssigner::mouseDown(vec2 point, unsigned modifiers) {
    linkClients();
    if (modifiers & AM_Modifier::secondary) {
        showContextMenu(point, modifiers);
        return false;
    }
    beam_.begin(point);
    setHovered(false);
    return true;
}

void AM_View_ModAssigner::mouseDrag(vec2 point) {
    beam_.moveTo(point, [this](AM_ViewControl& control) {
        return control.acceptsModule(makeRequest(AM_ModuleRequest::Kind::source)) ||
               control.hasModuleTarget(makeRequest(AM_ModuleRequest::Kind::target));
    });
}

void AM_View_ModAssigner::mouseUp(vec2) {
    if (AM_ViewControl* target = beam_.end())
        dropOn(*target);
    linkClients();
}

void AM_View_ModAssigner::dropOn(AM_ViewControl& target) {
    if (const auto choice = makeRequest(AM_ModuleRequest::Kind::source);
        target.acceptsModule(choice)) {
        pushUndoOfAllPorts(target);
        target.selectModule(choice);
        return;
    }
    const ParamInfo* parameter =
        target.findPortParamForModule(makeRequest(AM_ModuleRequest::Kind::target));
    if (!parameter || !parameter->hasFlag(ParamFlag::midiLearn))
        return;
    const ModuleInfo* module = viewInterface().getModuleInfo(parameter->moduleID);
    AM_STD::trace("setting up Matrix for %s on %s:%s", sourceName_, module ? module->longName : "",
                  parameter->longName);
    const ParamInfo* destination =
        addModulationRoute(viewInterface(), getSourceIndex(), *parameter);
    if (!destination)
        sayThatAllSlotsAreInUse();
    else if (showsMatrix_)
        revealControlsOfParameter(viewInterface(), *destination);
}

void AM_View_ModAssigner::sayThatAllSlotsAreInUse() {
    AM_Locale& locale = viewMan().prompts().getLocale();
    AM_Menu::Menu menu(&locale);
    const std::string count = std::to_string(viewInterface().getModuleList().size());
    menu.addAction(locale.getString("all modulations in use", {{"count", count}}),
                   AM_Menu::verbatim, {})
        .setEnabled(false);
    viewMan().menus().showMenuAt(viewMan().pointer().getLastMousePoint(), 0, std::move(menu));
}

void AM_View_ModAssigner::showContextMenu(vec2 point, unsigned modifiers) {
    AM_Menu::Menu menu(&viewMan().prompts().getLocale());
    std::optional<AM_Menu::Menu> removals = buildRemoveModulationMenu(
        *this, findModulationsFromSource(viewInterface(), getSourceIndex()), RoutingEnd::target,
        [this] { return showsMatrix_; });
    if (removals)
        menu.appendSubMenu(std::move(*removals));
    viewMan().menus().showMenuAt(point, modifiers, std::move(menu));
}

bool AM_View_ModAssigner::handleMouseMove(vec2, vec2) {
    setHovered(true);
    return true;
}

void AM_View_ModAssigner::mouseLeave(vec2, vec2) {
    setHovered(false);
}

void AM_View_ModAssigner::setHovered(bool isHovered) {
    if (std::exchange(isHovered_, isHovered) != isHovered)
        invalidate();
}

// ---- Painting ----

const AM_Colour* AM_View_ModAssigner::findBeamColour(AM_ViewMan& viewMan,
                                                     std::string_view fallback) {
    const AM_Colour* colour = viewMan.resources().findColour("ModMatrixBeamOver");
    return colour ? colour : viewMan.resources().findColour(fallback);
}

AM_ModulationColours AM_View_ModAssigner::getModulationColours() const {
    const AM_Colour* own = getColour(modColour);
    const AM_Colour* highlight = firstColourOf(*this, {highlightColour, modColour});
    return {own ? own : findBeamColour(viewMan(), "orange"),
            highlight ? highlight : findBeamColour(viewMan(), "white")};
}

AM_BeamStyle AM_View_ModAssigner::getBeamStyle() const {
    const auto plain = [](const AM_Colour* colour) {
        return colour ? colour->getRGBA() : AM_RGBA{};
    };
    const AM_ModulationColours colours = getModulationColours();
    return {plain(colours.main), plain(colours.highlight), plain(colours.main)};
}

vec2 AM_View_ModAssigner::getHoverCentre() const {
    const AM_Rect& bounds = getBounds();
    const vec2 toEnd{(bounds.width - bounds.height) * 0.5f, 0.0f};
    if (hoverPlace_ == HoverPlace::centre)
        return bounds.centre();
    return bounds.centre() + (hoverPlace_ == HoverPlace::left ? -toEnd : toEnd);
}

AM_Rect AM_View_ModAssigner::getPaintBounds() const {
    return getBounds().united(squareAround(getHoverCentre(), hoverCrosshair.reach()));
}

void AM_View_ModAssigner::draw(AM_Context& context) {
    const AM_Rect& bounds = getBounds();
    drawGraphicSlot(context, getGraphic(backgroundGraphic), bounds);
    fillWithColour(context, getColour(backgroundColour), bounds);
    drawGraphicSlot(context, getGraphic(foregroundGraphic), bounds);
    if (isArmed_)
        drawGraphicSlot(context, getGraphic(armedGraphic), bounds);

    if (!(isArmed_ && useColour(context, armedTextColour)) && !useColour(context, textColour))
        context.setColourRGBA(plainAssignerText);
    {
        const AM_ClipScope inside(context, bounds);  // a text may be a little too wide
        drawText(context, displayText_, bounds);
    }

    if (isHovered_)
        hoverCrosshair.draw(context, getHoverCentre(), getBeamStyle());
    if (getSourceIndex() <= 0) {
        context.setColourRGBA(unknownSourceCover);
        context.fillRect(bounds);
    }
}

void AM_View_ModAssigner::drawOverlay(AM_Context& context, const AM_Rect&) {
    beam_.draw(context, getBeamStyle());
}

// ---- Scripts and the GUI editor ----

AM_Properties AM_View_ModAssigner::getPropertyDescriptions() {
    const AM_Properties own{
        {"Display Text", displayText_, longestAssignerText},
        {"mouseOverAlign", hoverPlace_, hoverPlaceNames, HoverPlace::centre},
        {"showMatrix", showsMatrix_, true},
        {sourceRecord, sourceName_, longestAssignerText, {}, {.early = true}},
    };
    return AM_FontControl::getPropertyDescriptions() + own;
}

void AM_View_ModAssigner::propertyChanged(std::string_view) {
    sourceIndex_ = 0;
    invalidate();
}

void AM_View_ModAssigner::buildEditMenu() {
    AM_FontControl::buildEditMenu();
    const AM_TextRequest request{
        .text = displayText_,
        .capacity = longestAssignerText + 1,
        .accept = [this](const std::string& text) { displayText_ = text; }};
    viewMan().menus().addMenuSeparator();
    addMenuAction(*this, "Display Text",
                  [this, request] { viewMan().textInput().requestTextInput(*this, request); });
    viewMan().menus().addMenuSeparator();
    for (const ValueName& source : viewInterface().getModulatorList())
        addMenuAction(
            *this, source.text, [this, source] { setProperty(sourceRecord, 0, source.text); },
            AM_Menu::checkMark(sourceName_ == source.text));
}

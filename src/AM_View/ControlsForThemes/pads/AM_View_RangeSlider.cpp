// A range slider's window, its clients, its picture and its settings.
#include "AM_View/ControlsForThemes/pads/AM_View_RangeSlider.h"

#include "AM_STD/AM_Trace.h"
#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/core/AM_MenuActions.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/geometry/AM_RectHelpers.h"
#include "AM_View/manager/AM_ViewFocus.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewOptions.h"
#include "AM_View/manager/AM_ViewTree.h"
#include "AM_View/manager/ScopedFlag.h"

namespace {

// The rows of these three tables stand in the order of Port, ColourSlot and GraphicSlot, whose
// values serve as indices; a new row needs its enumerator at the same place.
constexpr AM_PortDescriptor rangeSliderPorts[] = {
    {"Min Value", PortKind::continuous}, {"Max Value", PortKind::continuous},
    {"Zoom", PortKind::continuous},      {"Scroll", PortKind::continuous},
    {"Fixed Max", PortKind::meter},      {"Fixed Bar", PortKind::meter}};
constexpr std::string_view rangeSliderColours[] = {"Background", "Border", "Value", "Bar", "Shade"};
constexpr std::string_view rangeSliderGraphics[] = {"SliderBackground", "SliderMin", "SliderMax",
                                                    "FixedMax"};

// With a maximum of 100 one level is 5 units, so a value of 15 means three halvings, an eighth of
// the range. The full value is 20 levels.
constexpr float zoomSharePerLevel = 0.05f;  // of the parameter's maximum
constexpr uint32_t selectedHandleColour = 0xFFFFFF40;

}  // namespace

// Takes the client off the slider's list, which would otherwise keep a dangling pointer. The
// derived object is already gone here, so the disconnecting path must not ask the client for its
// range.
iRangeSliderClient::~iRangeSliderClient() {
    if (rangeSlider)
        rangeSlider->connectClient(this, false);
}

const AM_ControlType AM_View_RangeSlider::type =
    AM_ControlType::of<AM_View_RangeSlider>("RangeSlider", {24, 103});

AM_View_RangeSlider::AM_View_RangeSlider(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_ViewControl(viewMan, bounds, type) {
    setupPortsAndResources({.ports = rangeSliderPorts,
                            .colours = rangeSliderColours,
                            .graphics = rangeSliderGraphics,
                            .flags = ControlFlag::timer});
    AM_View_RangeSlider::getPropertyDescriptions().reset();
    setWantsWheelGestures(true);
}

AM_View_RangeSlider::~AM_View_RangeSlider() {
    // Clears each client's pointer back to this slider. connectClient() changes the array during
    // the loop, but only sets entries to null, and it ignores null clients.
    for (iRangeSliderClient* client : clients_)
        connectClient(client, false);
}

// ---- Clients ----

void AM_View_RangeSlider::connectClient(iRangeSliderClient* client, bool connect) {
    if (!client)
        return;
    // Runs when connecting too: a client that is already here gives up its slot first and so can't
    // be listed twice.
    if (client->rangeSlider == this) {
        std::ranges::replace(clients_, client, nullptr);
        client->rangeSlider = nullptr;
    }
    const auto free = std::ranges::find(clients_, nullptr);
    if (!connect || free == clients_.end())
        return;
    // Done only once a free slot is certain, so that a client refused by a full slider stays with
    // its former one.
    if (client->rangeSlider)
        client->rangeSlider->connectClient(client, false);
    client->rangeSlider = this;
    *free = client;
    takeRangeOf(*client);
    min_ = getRange().minimum;
    max_ = getRange().maximum;
    invalidate();
}

// For a maximum of 100 and a minimum span of 10, the lower handle may go from 0 to 90 and the
// upper one from 10 to 100. The overall range stays 0 to 100.
void AM_View_RangeSlider::takeRangeOf(const iRangeSliderClient& client) {
    minimumSpan_ = client.getMinimumSpan();
    minRange_ = {0.0f, client.getRangeMax() - minimumSpan_};
    maxRange_ = {minimumSpan_, client.getRangeMax()};
}

void AM_View_RangeSlider::tellClients(iRangeSliderClient* caller) {
    for (iRangeSliderClient* client : clients_) {
        if (client && client != caller)
            client->setVisibleRange(min_, max_);
    }
    invalidate();
}

// ---- The window ----

void AM_View_RangeSlider::SetMinMax(float min, float max, iRangeSliderClient* caller) {
    // While the end is pinned, the caller decides only the start. With a pin at 80, a wish for 20
    // to 50 becomes 20 to 80, and one for 90 to 100 becomes 80 to 80.
    Window window{min, max};
    if (fixedMax_ != notFixed)
        window = {std::min(min, fixedMax_), fixedMax_};
    // The caller's range may have changed since it was connected, so it is read again before the
    // checks.
    if (caller && caller->rangeSlider == this)
        takeRangeOf(*caller);

    // With both parameters bound, their own limits decide, and a window that breaks one is dropped
    // whole, not shifted.
    if (getParamInfo(minPort) && getParamInfo(maxPort)) {
        if (window.min >= getMinValue(minPort) && window.max <= getMaxValue(maxPort))
            setWindow(window, caller);
        else
            AM_STD::trace("AM_View_RangeSlider::SetMinMax not in Range...");
        return;
    }
    // At the ends it keeps the width that it had.
    const AM_ValueRange range = getRange();
    if (window.min < range.minimum)
        window = {range.minimum, range.minimum + getWidth()};
    if (window.max > range.maximum)
        window = {range.maximum - getWidth(), range.maximum};
    // A shifted window can still fail: if the range has shrunk to 0 to 20 while the old width is
    // 30, the shift gives -10 to 20.
    if (window.min >= range.minimum && window.max <= range.maximum)
        setWindow(window, caller);
    else
        AM_STD::trace(
            "AM_View_RangeSlider::SetMinMax not in Range... !(paramInfoUpper && paramInfoLower)");
}

void AM_View_RangeSlider::setWindow(Window window, iRangeSliderClient* caller) {
    {
        // Without the flag, the returning start value would reach the clients together with the
        // old end, and the caller would be told as well. The comparisons need the old members,
        // which therefore change only afterwards.
        const ScopedFlag sending(isSending_, true);
        if (window.min != min_)
            sendParameterValue(minPort, window.min);
        if (window.max != max_)
            sendParameterValue(maxPort, window.max);
    }
    min_ = window.min;
    max_ = window.max;
    tellClients(caller);
}

// Keeps the width as far as the range allows. In 0 to 100, a window of 80 to 110 becomes 70 to
// 100, -5 to 15 becomes 0 to 20, and anything wider than the range becomes all of it.
AM_View_RangeSlider::Window AM_View_RangeSlider::shiftIntoRange(Window window) const {
    const AM_ValueRange range = getRange();
    const float width = std::min(window.max - window.min, range.span());
    if (window.max >= range.maximum)
        return {range.clamp(range.maximum - width), range.maximum};
    return window.min < range.minimum ? Window{range.minimum, range.minimum + width} : window;
}

void AM_View_RangeSlider::connectParameterPort(int port, const ParamInfo* parameter) {
    AM_ViewControl::connectParameterPort(port, parameter);
    // Relies on minPort and maxPort being the first two ports. The range is taken over only if the
    // base class has really bound this parameter, and it then replaces that of a client.
    if (port <= maxPort && parameter && getParamInfo(port) == parameter)
        (port == minPort ? minRange_ : maxRange_) = AM_ValueRange::of(*parameter);
}

void AM_View_RangeSlider::setParameterValue(int port, const AM_PortValue& value) {
    AM_ViewControl::setParameterValue(port, value);
    // The base class has already had the value; only the effect on the window is left out.
    if (isSending_)
        return;
    if (port == minPort || port == maxPort) {
        (port == minPort ? min_ : max_) = value.number();
        tellClients();
    } else if (port == zoomPort && getParamInfo(port)) {
        // The reverse of what sendZoomAndScroll() sends: 10 of a maximum of 100 is level 2, which
        // shows a quarter of the range.
        zoomLevel_ = safeDivide(value.number(), getMaxValue(port) * zoomSharePerLevel);
        applyZoomAndScroll();
    } else if (port == scrollPort && getParamInfo(port)) {
        scroll_ = AM_ValueRange::of(*getParamInfo(port)).shareOf(value.number());
        applyZoomAndScroll();
    }
}

// Scroll divides up the part that isn't shown. At level 2 and scroll 0.5, a share of 0.25 starts
// at 0.5 * 0.75 = 0.375, so in 0 to 100 the window is 37.5 to 62.5. The clients are told, but
// nothing is sent to the two window ports.
void AM_View_RangeSlider::applyZoomAndScroll() {
    const float shown = unitRange.clamp(std::exp2(-zoomLevel_));
    const float start = scroll_ * (1.0f - shown);
    min_ = getRange().at(start);
    max_ = getRange().at(start + shown);
    tellClients();
}

// The inverse of applyZoomAndScroll(): apart from the small margin, 37.5 to 62.5 in 0 to 100 gives
// level 2 and scroll 37.5 / 75 = 0.5.
void AM_View_RangeSlider::sendZoomAndScroll() {
    constexpr float margin = 0.01f;  // an empty window still has a zoom level
    const float whole = getRange().span();
    // Scales the width so that the margin fits in. With a range of 100, a width of 0 counts as
    // 0.01, which keeps the logarithm finite, and a width of 100 stays 100, which is level 0.
    const float scale = safeDivide(whole - margin, whole);
    const float span = getWidth() * scale + margin;
    if (!getParamInfo(zoomPort) || !getParamInfo(scrollPort) || !(span > 0.0f && whole > 0.0f))
        return;
    zoomLevel_ = std::log2(whole / span);
    scroll_ = unitRange.clamp(safeDivide((min_ - getRange().minimum) * scale, whole - span));
    const ScopedFlag sending(isSending_, true);
    sendParameterValue(zoomPort, zoomLevel_ * getMaxValue(zoomPort) * zoomSharePerLevel);
    sendParameterValue(scrollPort, AM_ValueRange::of(*getParamInfo(scrollPort)).at(scroll_));
}

void AM_View_RangeSlider::changeZoomLevel(float change) {
    // The upper limit is 20 levels, at which the parameter reaches its maximum.
    zoomLevel_ = std::clamp(zoomLevel_ + change, 0.0f, 1.0f / zoomSharePerLevel);
    // isSending_ stays clear here on purpose: the value that comes back through
    // setParameterValue() is what moves the window. Without a zoom port the window is set
    // directly.
    if (getParamInfo(zoomPort))
        sendParameterValue(zoomPort, zoomLevel_ * getMaxValue(zoomPort) * zoomSharePerLevel);
    else
        applyZoomAndScroll();
}

// ---- Ticks ----

void AM_View_RangeSlider::timer() {
    if (slide_)
        continueSlide();
    const bool hasKeys =
        viewMan().focus().getActiveControl() == this && viewMan().options().isKeyControlEnabled();
    if (std::exchange(showsSelection_, hasKeys) != hasKeys)
        invalidate();
    const float max = getValue(fixedMaxPort);
    // The meters are polled here. The exchange stores the new reading before the follow-up method
    // runs, as that works from the member, and it is skipped while the port is unbound.
    if (getParamInfo(fixedMaxPort) && std::exchange(fixedMax_, max) != max)
        followFixedMax();
    const float bar = getValue(fixedBarPort);
    if (getParamInfo(fixedBarPort) && std::exchange(fixedBar_, bar) != bar)
        followFixedBar();
}

void AM_View_RangeSlider::followFixedMax() {
    // Moves the window to the pin with its width, unless the start of the range cuts it off: with
    // a width of 30, a pin at 80 gives 50 to 80, and one at 20 gives 0 to 20.
    if (fixedMax_ != notFixed && max_ != fixedMax_)
        SetMinMax(std::max(fixedMax_ - getWidth(), getRange().minimum), fixedMax_);
    invalidate();
}

// The end of the window stays and the start moves: 20 to 60 with a bar of 30 becomes 30 to 60.
// Near the start of the range the window is pushed up instead, so 0 to 20 becomes 0 to 30. A
// negative reading leaves the width free.
void AM_View_RangeSlider::followFixedBar() {
    if (fixedBar_ < 0.0f || getWidth() == fixedBar_)
        return;
    const Window window = shiftIntoRange({max_ - fixedBar_, max_});
    SetMinMax(window.min, window.max);
}

// ---- Painting ----

float AM_View_RangeSlider::getTrackLength() const {
    return (isVertical_ ? getBounds().height : getBounds().width) - 2.0f * handleLength_;
}

// The handles lie outside the window.
AM_Rect AM_View_RangeSlider::placeHandle(float value, bool isMax) const {
    const AM_Rect& bounds = getBounds();
    // The upper handle lies one handle length further on, so the two touch without overlapping
    // when the window is empty. On a track of 91 with handles of 6, the middle value puts them at
    // 45.5 to 51.5 and 51.5 to 57.5.
    const float way = unitRange.clamp(getRange().shareOf(value)) * getTrackLength() +
                      (isMax ? handleLength_ : 0.0f);
    if (isVertical_)
        return {bounds.x, bounds.bottom() - way - handleLength_, bounds.width, handleLength_};
    return {bounds.x + way, bounds.y, handleLength_, bounds.height};
}

AM_Rect AM_View_RangeSlider::getMinHandleRect() const {
    return placeHandle(min_, false);
}

AM_Rect AM_View_RangeSlider::getMaxHandleRect() const {
    return placeHandle(max_, true);
}

AM_Rect AM_View_RangeSlider::getBarRect() const {
    const AM_Rect min = getMinHandleRect();
    const AM_Rect max = getMaxHandleRect();
    // The top right of the lower handle and the bottom left of the upper one are opposite corners
    // of the bar in both orientations, though in a different order.
    return makeRectFromPoints({min.right(), min.y}, {max.x, max.bottom()});
}

void AM_View_RangeSlider::draw(AM_Context& context) {
    const AM_ClipScope inside(context, getBounds());
    drawPlainFace(context, *this);
    // The shades also cover the places of the handles, which therefore must be painted last.
    drawShades(context);
    fillWithColour(context, getColour(barColour), getBarRect());
    drawHandle(context, false);
    drawHandle(context, true);
}

void AM_View_RangeSlider::drawShades(AM_Context& context) const {
    const AM_Rect& bounds = getBounds();
    const AM_Rect bar = getBarRect();
    const vec2 barStart = isVertical_ ? vec2{bar.right(), bar.y} : vec2{bar.x, bar.bottom()};
    const vec2 barEnd = isVertical_ ? vec2{bar.x, bar.bottom()} : vec2{bar.right(), bar.y};
    for (const AM_Rect& shade : {makeRectFromPoints(bounds.position(), barStart),
                                 makeRectFromPoints(barEnd, bounds.position() + bounds.size())})
        fillWithColour(context, getColour(shadeColour), shade);
}

void AM_View_RangeSlider::drawHandle(AM_Context& context, bool isMax) const {
    const AM_Rect rect = isMax ? getMaxHandleRect() : getMinHandleRect();
    // The scroll port stands for the bar, and its selection frames both handles.
    const bool isChosen =
        getFocusedPort() == (isMax ? maxPort : minPort) || getFocusedPort() == scrollPort;
    if (isChosen && showsSelection_) {
        context.setColourRGBA(selectedHandleColour);
        context.frameRect(rect, 1.0f);
    }
    AM_Graphic* graphic = getGraphic(isMax ? maxGraphic : minGraphic);
    if (isMax && fixedMax_ >= 0.0f && getGraphic(fixedMaxGraphic))
        graphic = getGraphic(fixedMaxGraphic);
    drawGraphicSlot(context, graphic, rect);
    // The triangle is drawn only when the handle has no graphic and the value colour is usable.
    if (graphic || !useColour(context, valueColour))
        return;

    // The right angle lies on the line of the value.
    const bool isAtRight = isVertical_ ? !flipsTriangles_ : !isMax;
    const bool isAtBottom = isVertical_ ? isMax : flipsTriangles_;
    const vec2 corner{isAtRight ? rect.right() : rect.x, isAtBottom ? rect.bottom() : rect.y};
    // Mirrors the corner at the centre: in a square from 0 to 6, (6, 0) gives (0, 6).
    const vec2 opposite = rect.centre() * 2.0f - corner;
    const vec2 triangle[] = {corner, {opposite.x, corner.y}, {corner.x, opposite.y}};
    context.fillPath(triangle);
}

// ---- Scripts and the GUI editor ----

AM_Properties AM_View_RangeSlider::getPropertyDescriptions() {
    return {
        {"triangle Height", handleLength_, 3, 16, 6, 1},
        {"Glue Distance", glueDistance_, 3, 24, 12, 1},
        {"Vertical", isVertical_, true},
        {"Flip Triangles", flipsTriangles_, false},
        {"Drag Middle", dragsMiddle_, false},
        {"Slidable", isSlidable_, false},
    };
}

// An empty value takes a client back.
void AM_View_RangeSlider::setProperty(std::string_view name, int id, std::string_view value) {
    if (name == "client" && value.empty()) {
        if (id >= 0 && id < std::ssize(clients_))
            connectClient(clients_[static_cast<std::size_t>(id)], false);
        return;
    }
    // Any other property, and a client name that no control bears, ends up in the base class.
    AM_ViewControl* control = name == "client" ? viewMan().tree().findControl(value) : nullptr;
    if (!control)
        AM_ViewControl::setProperty(name, id, value);
    else if (auto* client = dynamic_cast<iRangeSliderClient*>(control))
        connectClient(client, true);
    else
        AM_STD::trace(
            "NULL -> iRangeSliderClient* client = dynamic_cast<iRangeSliderClient*>( inClient );");
}

void AM_View_RangeSlider::outputProperties(std::ostream& script) {
    AM_ViewControl::outputProperties(script);
    for (std::size_t slot = 0; slot < clients_.size(); ++slot) {
        // A cast across to the control behind the interface; an empty slot gives null. When the
        // script is read back, the slot number matters only for an empty value, since a named
        // client takes the first free slot.
        const auto* control = dynamic_cast<const AM_ViewControl*>(clients_[slot]);
        if (control && !control->isDisposed())
            writeProperty(script, "client", static_cast<int>(slot), control->getName());
    }
}

void AM_View_RangeSlider::buildEditMenu() {
    AM_ViewControl::buildEditMenu();
    const int menu = viewMan().menus().addSubMenu(AM_Menu::rootMenu, "Range Slider Clients");
    forEachViewControl(viewMan().tree().getRootControl(), [&](AM_ViewControl& control) {
        auto* client = dynamic_cast<iRangeSliderClient*>(&control);
        if (!client || control.isDisposed())
            return;
        // Looks at the connection when the entry is chosen, not when the menu is built. The plain
        // client pointer may be used only after the reference shows that its control still exists.
        const auto toggle = [this, client, alive = AM_ControlRef<>(&control)] {
            if (alive)
                connectClient(client, client->rangeSlider != this);
        };
        addMenuAction(*this, control.getName(), toggle,
                      AM_Menu::checkMark(client->rangeSlider == this), menu);
    });
}

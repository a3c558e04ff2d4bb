/*
 * Shows a part of its first child, the content, by shifting it against the position of bar_. The
 * bar holds position, content length and style; input goes to it first, and when it reports a
 * change, applyScroll moves the content to match. The content's length is read again on size
 * messages and on each tick while the view is visible, so that the bar follows it. Initialization
 * and a new direction both start over at position 0 through startContent.
 */
#include "AM_View/Controls/containers/AM_View_ScrollView.h"

#include "AM_View/Controls/common/AM_Clicks.h"
#include "AM_View/Controls/common/AM_PeerMessages.h"
#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/core/AM_Animation.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/manager/AM_ViewClock.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewPointer.h"

namespace {

constexpr std::string_view scrollViewColours[] = {
    "Content Background", "Content Frame", "Scroll Background", "Scroll Frame", "Scroll Handle"};
constexpr std::string_view scrollViewGraphics[] = {"Content Background"};
constexpr std::string_view scrollDirectionNames[] = {"Vertical", "Horizonal"};
constexpr std::string_view scrollVisibilityNames[] = {"Always", "IfRequired", "OnScroll"};
constexpr std::string_view scrollPlacementNames[] = {"NextToView", "Overlay"};
constexpr std::string_view scrollHandleNames[] = {"Square", "Rounded"};

constexpr float scrollViewWheelDistance = 30.0f;
constexpr float scrollViewFrameWidth = 0.8f;

}  // namespace

const AM_ControlType AM_View_ScrollView::type =
    AM_ControlType::of<AM_View_ScrollView>("ScrollView", {100, 100});

AM_View_ScrollView::AM_View_ScrollView(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_ViewControl(viewMan, bounds, type) {
    setPane(true);
    setupPortsAndResources({.colours = scrollViewColours,
                            .graphics = scrollViewGraphics,
                            .flags = ControlFlag::timer});
    bar_.layOut(bounds);
}

AM_Properties AM_View_ScrollView::getPropertyDescriptions() {
    // A default style supplies the default values, so they can't drift from those the bar starts
    // with.
    constexpr AM_ScrollBar::Style start;
    AM_ScrollBar::Style& style = bar_.style;
    return {
        {"Scroll Direction", style.orientation, scrollDirectionNames, start.orientation},
        {"Scroll Size", style.thickness, 0, 99, start.thickness, 1},
        {"Scroll Visible", style.visibility, scrollVisibilityNames, start.visibility},
        {"Scroll Position", style.placement, scrollPlacementNames, start.placement},
        {"Scroll Handle Style", style.handleStyle, scrollHandleNames, start.handleStyle},
        {"Hide on Init", hidesOnInit_, false},
    };
}

void AM_View_ScrollView::setProperty(std::string_view name, int id, std::string_view value) {
    AM_ViewControl::setProperty(name, id, value);
    boundsChanged();
}

// An only child takes the window's breadth or, with a new direction, all of the window.
void AM_View_ScrollView::propertyChanged(std::string_view name) {
    const bool turns = name == "Scroll Direction";
    // The bar is laid out for each property, but the content is touched only for the three that
    // can change the window's shape.
    const AM_Rect view = bar_.layOut(getBounds());
    invalidate();
    AM_ViewControl* content = getFirstControl();
    if (!content || !(turns || name == "Scroll Size" || name == "Scroll Position"))
        return;
    if (!content->getNextControl()) {
        // Say the window is now 280 by 200 and the bar vertical: content of 290 by 900 becomes 280
        // by 900 after a new thickness, but 280 by 200 after a turn. With more than one child the
        // sizes are left alone.
        const vec2 kept = turns ? view.size() : content->getBounds().size();
        content->setSize(bar_.isVertical() ? vec2{view.width, kept.y} : vec2{kept.x, view.height});
    }
    // The old position was measured along the other axis and means nothing now.
    if (turns)
        startContent();
}

// ---- The content ----

void AM_View_ScrollView::receiveMessage(AM_Object* sender, AM_Message message) {
    AM_ViewControl::receiveMessage(sender, message);
    if (message.is<AM_Message_SizeChanged>())
        followContent();
    if (!message.is<AM_Message_ViewInitialized>())
        return;
    startContent();
    // In edit mode the view stays visible, so that it can still be worked on.
    if (hidesOnInit_ && !isEditMode())
        setVisibleForLayer(false);
}

void AM_View_ScrollView::startContent() {
    AM_ViewControl* content = getFirstControl();
    if (!content)
        return;
    bar_.setPosition(0.0f);
    // Needed although followContent can move the content too: that returns early when the length
    // is unchanged.
    content->moveTo(getBounds().position());
    content->receiveMessage(this, AM_Message_ScrollDirection{bar_.isVertical()});
    // Comes last, so that content which resizes itself on hearing the direction is measured
    // afterwards.
    followContent();
}

void AM_View_ScrollView::followContent() {
    const AM_ViewControl* content = getFirstControl();
    // Without content the length is 0, which leaves the bar nothing to scroll.
    const float length = content ? bar_.along(content->getBounds().size()) : 0.0f;
    // This runs on each tick, so an unchanged length must cost neither a move nor a repaint.
    if (length == bar_.getContentLength())
        return;
    bar_.setContentLength(length);
    applyScroll();
}

void AM_View_ScrollView::applyScroll() {
    if (AM_ViewControl* content = getFirstControl()) {
        // The way from where the content really is to where it should be: at position 120, content
        // that stands at -100 moves by -20. A second call moves it by 0, so errors don't add up,
        // and the other axis is left as it is.
        const float distance = -bar_.getPosition() - bar_.along(content->getRelativePosition());
        content->offsetBy(bar_.isVertical() ? vec2{0.0f, distance} : vec2{distance, 0.0f});
    }
    invalidate();
}

void AM_View_ScrollView::animateScrollTo(float target) {
    // The start is captured once. Read anew in each step, it would already include the progress
    // made, and the motion would no longer be even.
    const auto step = [this, from = bar_.getPosition(), target](AM_ViewControl&, float progress) {
        if (bar_.setPosition(std::lerp(from, target, progress)))
            applyScroll();
    };
    viewMan().clock().getAnimations().start(AM::Animation::makeAnimation(*this, step));
}

void AM_View_ScrollView::timer() {
    if (!isVisible())
        return;
    // Also catches changes of length that came without a size message.
    followContent();
    if (bar_.timer(viewMan().clock().getTime()))
        invalidate();
}

// ---- The mouse ----

// The bar lies above the content.
AM_ViewControl* AM_View_ScrollView::getControlInPoint(vec2 point) {
    AM_ViewControl* hit = AM_ViewControl::getControlInPoint(point);
    const bool isOnBar =
        bar_.isScrollable() && bar_.isHandleShown() && bar_.getStrip().contains(point);
    // Over a visible handle's strip the view takes the mouse in place of the child below. In edit
    // mode the child is returned, so it can be picked even under the bar. A miss stays a miss.
    return hit && isOnBar && !isEditMode() ? this : hit;
}

bool AM_View_ScrollView::mouseDown(vec2 point, unsigned) {
    if (bar_.mouseDown(point))
        applyScroll();
    // Separate from the result above, since a press may move the content without starting a drag,
    // or start one without moving it.
    return bar_.isDragging();
}

void AM_View_ScrollView::mouseDrag(vec2 point) {
    if (bar_.mouseDrag(point))
        applyScroll();
}

void AM_View_ScrollView::mouseDoubleClick(vec2 point, unsigned modifiers) {
    clickAgain(*this, point, modifiers);
}

void AM_View_ScrollView::mouseWheel(int step, unsigned) {
    // The bar gets the same clock here as in timer, so it can compare the two times. If it
    // declines the step, the wheel isn't captured either.
    if (!bar_.mouseWheel(static_cast<float>(step) * scrollViewWheelDistance,
                         viewMan().clock().getTime()))
        return;
    applyScroll();
    // Else a knob that scrolls under the pointer would turn.
    viewMan().pointer().setWheelCapture(this);
}

// ---- Painting ----

void AM_View_ScrollView::drawBar(AM_Context& context, AM_ScrollBar::Placement placement) const {
    // Called once before and once after the children; only the call that matches the style paints,
    // so the bar appears once.
    if (bar_.style.placement == placement)
        bar_.draw(context, getColour(barBackgroundColour), getColour(barFrameColour),
                  getColour(handleColour));
}

void AM_View_ScrollView::draw(AM_Context& context) {
    // Without visible content there is no background, frame or adjoining bar.
    if (!getFirstControl() || !getFirstControl()->isVisible())
        return;
    const AM_ClipScope clip(context, getBounds());
    drawGraphicSlot(context, getGraphic(0), getViewRect());
    fillWithColour(context, getColour(contentBackgroundColour), getViewRect());
    frameWithColour(context, getColour(contentFrameColour), getViewRect(), scrollViewFrameWidth);
    drawBar(context, AM_ScrollBar::Placement::nextToView);
}

void AM_View_ScrollView::drawAfterChildren(AM_Context& context) {
    // Painted after the children, since the content would otherwise cover a bar that lies over it.
    drawBar(context, AM_ScrollBar::Placement::overlay);
}

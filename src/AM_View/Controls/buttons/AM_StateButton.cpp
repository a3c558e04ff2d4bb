/*
 * Paints a text button in one of several looks and passes presses, drags, wheel steps and keys on
 * to delegates. The button holds no value: its owner picks the look with setCurrentState(), and
 * draw() uses that number as an index into states. Delegates that the owner left empty are looked
 * for in the parent once the view or the control is ready. Pointer moves and presses also steer
 * the info display through showInfo(), which remembers whether this button is on show.
 */
#include "AM_View/Controls/buttons/AM_StateButton.h"

#include "AM_View/Controls/common/AM_HoverHelp.h"
#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "Platform/AM_Input.h"

namespace AM_StateButton {

namespace {

constexpr float stateIconInset = 2.0f;

template <typename Delegate>
void fallBackOn(AM_ViewControl* parent, AM_DelegateRef<Delegate>& delegate) {
    // A delegate set by the owner stays, which also makes repeated calls harmless. The cast yields
    // null for a parent without this interface, and the place remains empty.
    if (!delegate)
        delegate = dynamic_cast<Delegate*>(parent);
}

}  // namespace

const AM_ControlType Control::type = AM_ControlType::of<Control>("StateButton", {64, 16});

Control::Control(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_FontControl(viewMan, bounds, type) {}

Control::~Control() {
    // showInfo() gave the display a pointer to this button, so a button that dies while on show
    // has to have it taken down.
    if (isInfoShown_)
        AM_HoverHelp::hideLater(viewMan());
}

void Control::setCurrentState(int state) {
    // Any number is accepted here; draw() checks the range.
    if (std::exchange(currentState_, state) != state)
        invalidate();
}

float Control::measureWidth(AM_Context& context) const {
    useFont(context);
    // The font has to be set first, since the string is measured with it. A label of 40 with an
    // inset of 4 and an icon at height 16 needs 40 + 8 + 16 = 64.
    return context.measureString(label) + 2.0f * textInset.x +
           (layoutMode == LayoutMode::iconLeft ? getBounds().height : 0.0f);
}

void Control::receiveMessage(AM_Object* sender, AM_Message message) {
    if (message.is<AM_Message_ViewInitialized, AM_Message_ControlCreated>()) {
        fallBackOn(getParentControl(), menuDelegate);
        fallBackOn(getParentControl(), mouseDelegate);
        fallBackOn(getParentControl(), progressDelegate);
    }
    AM_FontControl::receiveMessage(sender, message);
}

AM_Properties Control::getPropertyDescriptions() {
    return addResizeProperties(AM_FontControl::getPropertyDescriptions());
}

// ---- Mouse and keys ----

void Control::showInfo(bool shown) {
    // Pointer moves call this over and over, so a message goes out just when the answer changes;
    // null takes the info down.
    if (std::exchange(isInfoShown_, shown) != shown)
        viewMan().sendMessage(0, AM_Message_InfoHover{shown ? this : nullptr});
}

bool Control::handleMouseMove(vec2, vec2) {
    showInfo(hasUserData(infoDisplayKey));
    return true;
}

bool Control::mouseDown(vec2 point, unsigned modifiers) {
    if (modifiers & AM_Modifier::secondary && menuDelegate) {
        // An empty answer means that the menu delegate declines, and the press goes on to the
        // mouse delegate.
        if (const std::optional<bool> answer = menuDelegate->contextMenu(*this, point, modifiers))
            return *answer;
    }
    return mouseDelegate && mouseDelegate->mouseDown(*this, point, modifiers);
}

void Control::mouseDrag(vec2 point) {
    showInfo(false);
    if (mouseDelegate)
        mouseDelegate->mouseDrag(*this, point);
}

void Control::mouseUp(vec2 point) {
    showInfo(false);
    if (mouseDelegate)
        mouseDelegate->mouseUp(*this, point);
}

void Control::mouseDoubleClick(vec2 point, unsigned modifiers) {
    showInfo(false);
    if (mouseDelegate)
        mouseDelegate->mouseDoubleClick(*this, point, modifiers);
}

void Control::mouseWheel(int step, unsigned modifiers) {
    if (!mouseDelegate || !mouseDelegate->mouseWheel(*this, step, modifiers))
        AM_FontControl::mouseWheel(step, modifiers);
}

bool Control::handleKeyEvent(char32_t key, unsigned modifiers) {
    return keyDelegate && keyDelegate->keyPressed(*this, key, modifiers);
}

// ---- Painting ----

void Control::draw(AM_Context& context) {
    AM_Rect area = getBounds();
    if (!area.overlaps(context.getClipRect()))
        return;
    // Comes before the range check, so a custom painter also runs in a state that has no look.
    if (drawFunction) {
        drawFunction(*this, context);
        return;
    }
    if (currentState_ < 0 || currentState_ >= std::ssize(states))
        return;
    const State& state = states[static_cast<std::size_t>(currentState_)];
    if (layoutMode == LayoutMode::graphicCovers)
        drawGraphicSlot(context, state.graphic, area);
    drawFill(context, state);
    frameWithColour(context, state.frame, area.inset(1.0f));
    if (layoutMode == LayoutMode::iconLeft && state.graphic) {
        // The icon gets a square as high as the button: in 64 by 16 it is drawn 12 by 12, and the
        // label keeps the 48 to the right. Without a graphic the label has the whole width.
        drawGraphicSlot(context, state.graphic,
                        AM_Rect{area.x, area.y, area.height, area.height}.inset(stateIconInset));
        area = AM_Rect::fromEdges(area.x + area.height, area.y, area.right(), area.bottom());
    }
    drawLabel(context, state, area);
}

void Control::drawFill(AM_Context& context, const State& state) {
    const AM_Rect& bounds = getBounds();
    const float progress =
        progressDelegate && state.progress ? progressDelegate->getProgress(*this) : 0.0f;
    // Cuts at a whole unit: 0.3 of a width of 64 is 19.2, so progress fills 19 and the background
    // the other 45. Negative progress counts as 0, and 1 or more takes the exact width, even a
    // fractional one.
    const float done =
        progress >= 1.0f ? bounds.width : std::floor(std::max(0.0f, progress) * bounds.width);
    fillWithColour(context, state.background,
                   {bounds.x + done, bounds.y, bounds.width - done, bounds.height});
    if (done > 0.0f)
        fillWithColour(context, state.progress, {bounds.x, bounds.y, done, bounds.height});
}

void Control::drawLabel(AM_Context& context, const State& state, const AM_Rect& area) const {
    const AM_ClipScope clip(context, area.inset(textInset.x, 0.0f));
    context.setColourObject(state.text);
    drawText(context, label, area.inset(textInset.x, textInset.y));
}

}  // namespace AM_StateButton

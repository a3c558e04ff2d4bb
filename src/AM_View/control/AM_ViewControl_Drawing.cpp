// Painting a tree of controls, the frames and badges that all of them share, and asking for it.
#include "AM_View/control/ControlClipping.h"
#include "AM_View/core/AM_Learnable.h"
#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/graphics/AM_Graphic.h"
#include "AM_View/manager/AM_MidiLearn.h"
#include "AM_View/manager/AM_ViewEditing.h"
#include "AM_View/manager/AM_ViewFocus.h"
#include "AM_View/manager/AM_ViewKeys.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewOptions.h"
#include "AM_View/manager/AM_ViewPainter.h"
#include "AM_View/manager/AM_ViewPreferences.h"
#include "AM_View/manager/AM_ViewResources.h"

namespace {

constexpr uint32_t keyFocusColour = 0xFF800080;
constexpr uint32_t lockTextColour = 0xFF8800FF;
constexpr float badgeFontSize = 10.0f;
constexpr float stateFrameWidth = 2.0f;
constexpr float editHandleSide = 5.0f;

// Plain, selected, inside a selected control, both.
using EditFrameColours = std::array<uint32_t, 4>;
constexpr EditFrameColours controlFrameColours{0x8080FF40, 0xFF0000FF, 0x8080FFA0, 0xFF0000A0};
constexpr EditFrameColours layerFrameColours{0x80FFFF40, 0x00FFFFFF, 0x8080FFA0, 0x00FFFFA0};
constexpr EditFrameColours primitiveFrameColours{0x80FF8040, 0x00FF00FF, 0x80FF80A0, 0x00FF00A0};

uint32_t editFrameColour(const AM_ViewControl& control) {
    // Selected adds 1 and marked adds 2, which gives the order of the tables above: a control that
    // is marked but not selected takes entry 2, and one that is both takes entry 3.
    const std::size_t entry =
        (control.isSelected() ? 1u : 0u) + (control.hasState(ControlState::marked) ? 2u : 0u);
    // Primitive is tested first, so it wins over the surface and filter flags when a control has
    // both.
    if (control.hasTypeFlag(ControlFlag::primitive))
        return primitiveFrameColours[entry];
    if (control.hasTypeFlag(ControlFlag::surface | ControlFlag::filter))
        return layerFrameColours[entry];
    return controlFrameColours[entry];
}

void drawResizeHandles(AM_Context& context, const AM_Rect& bounds) {
    constexpr float fromMiddle = 2.0f;
    const vec2 middle = bounds.centre();
    // Handles are placed by their top left corner. With bounds from x = 10 to 110 the columns
    // start at 10, 58 and 105, so the outer ones end flush with the bounds.
    const float columns[] = {bounds.x, middle.x - fromMiddle, bounds.right() - editHandleSide};
    const float rows[] = {bounds.y, middle.y - fromMiddle, bounds.bottom() - editHandleSide};
    for (int row = 0; row < 3; ++row) {
        for (int column = 0; column < 3; ++column) {
            // Skips the middle cell, which leaves eight handles around the edge.
            if (row != 1 || column != 1)
                context.fillRect({columns[column], rows[row], editHandleSide, editHandleSide});
        }
    }
}

// At the bottom centre, no larger than the rectangle.
AM_Rect placeBadge(vec2 size, const AM_Rect& rect) {
    // Both steps scale width and height together and so keep the proportions. The second can only
    // shrink further, so the height still fits afterwards. A badge of 40 by 20 in a rectangle of
    // 16 by 10 first becomes 20 by 10, then 16 by 8.
    if (size.y > rect.height)
        size *= rect.height / size.y;
    if (size.x > rect.width)
        size *= rect.width / size.x;
    return {rect.centre().x - size.x * 0.5f, rect.bottom() - size.y, size.x, size.y};
}

bool hasController(std::span<const MidiAssign> assigns, const ParamInfo& parameter) {
    return std::ranges::any_of(assigns, [&](const MidiAssign& assign) {
        return movesParameter(assign, parameter.ParamID);
    });
}

}  // namespace

// Asks for a repaint of the visible bounds. Call it after a change that shows; when the bounds
// themselves may change, call it before the change as well, or the old area is not asked for.
void AM_ViewControl::invalidate() {
    if (!isVisible_)
        return;
    bool isRaised = level_ > 0;
    // Climbs to the root and tells each parent on the way. This happens before the rectangle is
    // tested, so parents hear of the change even if nothing needs painting. A level above 0 on
    // this control or on an ancestor makes it raised.
    for (AM_ViewControl* child = this; AM_ViewControl* parent = child->getParentControl();
         child = parent) {
        parent->childInvalidated(*child);
        isRaised = isRaised || parent->level_ > 0;
    }

    const AM_Rect rect = getVisibleBounds();
    if (!isEditMode()) {
        // A control covered by an overlay needs no repaint unless it is raised. In edit mode this
        // test is left out and the rectangle is passed on as it is.
        if (rect.isEmpty() || (!isRaised && viewMan_.painter().isRectCoveredByOverlay(rect)))
            return;
        ++redrawCount_;
    }
    viewMan_.painter().invalidateRect(rect);
}

void AM_ViewControl::drawRecursive(AM_Context& context, const AM_Rect& clip, AM_DrawPasses passes) {
    if (!isVisible())
        return;
    // Paint bounds may differ from the plain bounds, so both must miss the clip before the control
    // itself is skipped.
    if (!bounds_.meets(clip) && !getPaintBounds().meets(clip)) {
        // Skipping the whole subtree is right only where children are clipped to this control.
        // Edit mode never clips them, so there the children are still visited.
        if (isEditMode() || !clipsChildren(*this))  // its children may lie outside
            drawChildren(context, clip, passes);
        return;
    }
    if (passes.base)
        draw(context);
    if (passes.overlays)
        drawForeground(context);
    // The order decides what covers what: the control, its foreground, its children, and last
    // whatever must stay on top of them. With only one pass chosen, the children still get their
    // turn with the same passes.
    drawChildren(context, clip, passes);
    if (passes.overlays)
        drawAfterChildren(context);
}

void AM_ViewControl::drawChildren(AM_Context& context, const AM_Rect& clip, AM_DrawPasses passes) {
    // The scope stays alive until the function returns, so the clip holds for all children drawn
    // below. Left empty, it changes nothing in the context.
    std::optional<AM_ClipScope> inside;
    if (!isEditMode() && clipsChildren(*this))
        inside.emplace(context, bounds_);
    for (AM_ViewControl& child : subControls())
        child.drawRecursive(context, clip, passes);
}

// Calls draw alone, so frames, handles and badges are left out and there is no clip rectangle to
// test against.
void AM_ViewControl::drawTree(AM_Context& context) {
    forEachControl([&](AM_ViewControl& control) { control.draw(context); });
}

void AM_ViewControl::drawForeground(AM_Context& context) {
    // In edit mode the edit frame replaces the learn and focus frames.
    if (isEditMode()) {
        drawEditFrame(context);
        return;
    }
    if (!isPane_ && viewMan_.midiLearn().isWaiting(*this))
        drawStateFrame(context, false, viewMan_.resources().findColour("CC select"));
    // The focus frame needs all of these: this control is the active one, showing the focus is
    // switched on, its value can be typed, and key control is enabled.
    if (viewMan_.focus().getActiveControl() == this && viewMan_.keys().isShowKeyFocus() &&
        isValueEditableByText() && viewMan_.options().isKeyControlEnabled()) {
        context.setColourRGBA(keyFocusColour);
        drawStateFrame(context);
        isFocusDrawn_ = true;
    }
}

void AM_ViewControl::drawEditFrame(AM_Context& context) {
    using namespace ControlState;
    // The inset is half the frame's width, so a line centred on this rectangle stays within the
    // bounds.
    const AM_Rect frame = bounds_.inset(0.5f);
    context.setColourRGBA(editFrameColour(*this));
    context.frameRect(frame, 1.0f);
    if (isSelected() && !hasState(marked | locked | noHandles | noResize) &&
        viewMan_.editing().isShowBounds())
        drawResizeHandles(context, bounds_);
    if (hasTypeFlag(ControlFlag::surface | ControlFlag::filter | ControlFlag::primitive)) {
        context.setFontSize(badgeFontSize);
        context.drawText(getName(), frame, AM_TextAlignment::centre, true);
    }
}

void AM_ViewControl::drawAfterChildren(AM_Context& context) {
    if (isVisible())
        drawLockBadge(context, bounds_);
}

void AM_ViewControl::drawLockBadge(AM_Context& context, const AM_Rect& rect) {
    const auto isLocked = [](const AM_Port& port) { return port.hasFlag(ParamFlag::locked); };
    // One locked port is enough for the badge. A control without ports has none and returns here.
    if (isPane_ || std::ranges::none_of(ports_, isLocked))
        return;
    if (AM_Graphic* badge = viewMan_.resources().findGraphic("Lock")) {
        // Acquired at the first paint that finds it unused. The test keeps later paints from
        // adding one more use each time.
        if (badge->getUseCount() == 0)
            badge->acquire();
        badge->paint(context, placeBadge({badge->getWidth(), badge->getHeight()}, rect), {});
        return;
    }
    // Without a "Lock" graphic the state is written as text. The line is 12 high, or as high as
    // the control if that is less.
    constexpr float lineHeight = badgeFontSize + 2.0f;
    context.setColourRGBA(lockTextColour);
    context.setFont(nullptr);
    context.setFontSize(badgeFontSize);
    context.drawText("locked",
                     placeBadge({bounds_.width, std::min(lineHeight, bounds_.height)}, bounds_),
                     AM_TextAlignment::centre);
}

// A null colour means that the context's current colour is used, which is how the key focus frame
// passes its own. If only the fill colour is given, the outline takes that colour too, since the
// fill sets it first.
void AM_ViewControl::drawStateFrame(AM_Context& context, bool fill, const AM_Colour* strokeColour,
                                    const AM_Colour* fillColour) {
    const AM_Rect area = bounds_.inset(1.0f);
    // The extra 1 is half the frame's width, so the stroke ends at the edge of the area. Bounds of
    // 42 by 22 give an area of 40 by 20 and a radius of 9, and the stroke reaches 10.
    const float radius = std::min(area.width, area.height) * 0.5f - 1.0f;
    if (fill) {
        if (fillColour)
            context.setColourObject(fillColour);
        if (isRound())
            context.fillCircle(area.centre(), radius);
        else
            context.fillRect(area);
    }
    if (strokeColour)
        context.setColourObject(strokeColour);
    if (isRound())
        context.strokeCircle(area.centre(), radius, stateFrameWidth);
    else
        context.frameRect(area, stateFrameWidth);
}

void AM_ViewControl::drawMidiLearnState(AM_Context& context) {
    std::vector<const ParamInfo*> parameters;
    collectLearnableParameters(parameters);
    if (parameters.empty())
        return;
    std::vector<MidiAssign> assigns;
    // Without a preferences view the list stays empty, and the frame is then drawn unfilled.
    if (AM_PreferencesView* preferences = viewMan_.preferences().getPreferencesView())
        assigns = preferences->getMidiAssignMap().getContent().assigns;

    bool isAssigned = false;
    bool isArmed = false;
    // A control may offer several parameters but gets one frame. One assigned parameter is enough
    // to fill it, and one that is being learned is enough to change the outline.
    for (const ParamInfo* parameter : parameters) {
        isAssigned = isAssigned || hasController(assigns, *parameter);
        isArmed = isArmed || viewMan_.midiLearn().isLearnController(parameter->ParamID);
    }
    drawStateFrame(context, isAssigned,
                   viewMan_.resources().findColour(isArmed ? "CC select" : "CC unset"),
                   viewMan_.resources().findColour("CC set"));
}

#include "AM_View/Controls/instrument/AM_View_Keyboard.h"

#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/graphics/AM_Graphic.h"

namespace {

constexpr int outlinedOctaves = 5;
// As shares of an octave's width.
constexpr std::array outlinedBlackLefts{0.09285714f, 0.25f, 0.5142857f, 0.67142856f, 0.8214286f};
constexpr float outlinedBlackWidth = 0.0785714f;

constexpr float blackKeyAllowance = 2.0f;  // by which a black key is wider than its outline
constexpr float outlineGap = 2.0f;         // between a key's bottom line and the next key
constexpr float currentKeyLineWidth = 4.0f;

}  // namespace

const AM_ControlType AM_View_Keyboard::type =
    AM_ControlType::of<AM_View_Keyboard>("Keyboard", {720, 108}, LabelPlacement::below);

AM_View_Keyboard::AM_View_Keyboard(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_View_KeyboardBase(viewMan, bounds, type, Scales::none) {}

AM_KeyLayout AM_View_Keyboard::getLayout() const {
    constexpr int numWhiteKeys = outlinedOctaves * AM_KeyLayout::whiteKeysPerOctave + 1;
    AM_KeyLayout layout{.numOctaves = outlinedOctaves,
                        .whiteWidth = getBounds().width / numWhiteKeys,
                        .whiteHeight = getBounds().height};
    layout.blackWidth = layout.octaveWidth() * outlinedBlackWidth + blackKeyAllowance;
    layout.blackHeight = std::trunc(layout.whiteHeight * AM_KeyLayout::usualBlackHeight);
    std::ranges::transform(outlinedBlackLefts, layout.blackLefts.begin(),
                           [&](float share) { return share * layout.octaveWidth(); });
    return layout;
}

bool AM_View_Keyboard::mouseDown(vec2 point, unsigned) {
    const AM_KeyLayout layout = getLayout();
    const vec2 local = point - getBounds().position();
    const std::optional<int> note = layout.getNoteAtPoint(local);
    if (!note)
        return false;
    followEngine();
    const bool wasSounding = isSounding(*note);
    // Also before a key that sounds from elsewhere: its own note would never end.
    releaseOwnNote();
    const float softening = std::trunc(local.y * topVelocity / layout.getKeyRect(*note).height);
    sendNote(*note, wasSounding ? 0.0f : topVelocity + 1.0f - softening);
    return false;
}

void AM_View_Keyboard::drawOutline(AM_Context& context, int note,
                                   const AM_KeyLayout& layout) const {
    const AM_Rect key = layout.getKeyRect(note).translated(getBounds().position());
    const bool isBlack = AM_KeyLayout::isBlack(note);
    const float left = key.x + (isBlack ? -0.5f : 0.5f);
    const float top = key.y + 0.5f + (AM_KeyLayout::isBlack(note - 1) ? layout.blackHeight : 0.0f);
    const float bottom = key.bottom() - (isBlack ? 0.5f : 1.5f);
    const float length = key.width - outlineGap - (isBlack ? blackKeyAllowance : 0.0f);
    context.drawLine({left, top}, {left, bottom}, 1.0f);
    context.drawLine({left + length, bottom}, {left, bottom},
                     note == getMeterNote() ? currentKeyLineWidth : 1.0f);
}

void AM_View_Keyboard::drawPressedKey(AM_Context& context, int note,
                                      const AM_KeyLayout& layout) const {
    AM_Graphic* graphic = getKeyGraphic(note, layout);
    if (!graphic)
        return;
    const float left = layout.getKeyRect(note).x - (AM_KeyLayout::isBlack(note) ? 1.0f : 0.0f);
    graphic->drawScaled(
        context, {getBounds().x + left, getBounds().y, graphic->getWidth(), graphic->getHeight()});
}

void AM_View_Keyboard::draw(AM_Context& context) {
    const AM_ClipScope clip(context, getBounds());
    const AM_KeyLayout layout = getLayout();
    drawGraphicSlot(context, getGraphic(backgroundGraphic), getBounds());
    fillWithColour(context, getColour(backgroundColour), getBounds());
    if (useColour(context, borderColour)) {
        for (int note = AM_KeyLayout::lowestNote; note <= layout.topNote(); ++note)
            drawOutline(context, note, layout);
    }
    for (int note = AM_KeyLayout::lowestNote; note <= layout.topNote(); ++note) {
        if (isSounding(note))
            drawPressedKey(context, note, layout);
    }
    drawGraphicSlot(context, getGraphic(valueGraphic), getBounds());
}

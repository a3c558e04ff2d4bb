/*
 * Holds a caption's text, shortens it to the width at hand and paints it over a ground that
 * depends on the enabled state. setText() drops the stored fit, and fitText() computes it again
 * when next asked; a change of font, scale or width has the same effect through the key that is
 * kept with the result. Properties, key presses and menu entries change the font and alignment
 * through the base class, and the text is saved only while no parameter supplies it.
 */
#include "AM_View/Controls/captions/AM_CaptionControl.h"

#include "AM_Files/AM_String.h"
#include "AM_STD/AM_Text.h"
#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/core/AM_MenuActions.h"
#include "AM_View/core/AM_SkinEdits.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/drawing/AM_GlyphCache.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewResources.h"

namespace {

constexpr std::string_view truncationNames[] = {"none", "left"};
constexpr float usableCaptionWidth = 0.9f;
constexpr float captionLineFactor = 1.5f;  // leaves room for descenders

// Text that fits comes back unchanged. Otherwise it loses its end step by step and is measured
// again with the dots, which count towards the width. If nothing fits, "..." remains, even when
// that is too wide itself.
std::string abbreviateTextEnd(AM_Context& context, std::string_view text, float maximumWidth) {
    std::string shortened(text);
    while (!text.empty() && context.measureText(shortened) > maximumWidth) {
        text = AM_STD::cutAtCharacter(text, text.size() - 1);
        shortened.assign(text).append("...");
    }
    return shortened;
}

AM_Rect captionClip(const AM_Rect& rect) {
    return {rect.x, rect.y, rect.width, rect.height * captionLineFactor};
}

}  // namespace

AM_CaptionControl::AM_CaptionControl(AM_ViewMan& viewMan, const AM_Rect& bounds,
                                     const AM_ControlType& type, Truncation truncation)
    : AM_FontControl(viewMan, bounds, type),
      defaultTruncation_(truncation),
      truncation_(truncation) {}

void AM_CaptionControl::setText(std::string_view text) {
    if (text == text_)
        return;
    text_ = std::string(text);
    // The key of the fit doesn't contain the text, so without this fitText() would go on returning
    // the old one.
    fit_.reset();
    invalidate();
}

void AM_CaptionControl::fallBackToBlack(int slot) {
    if (!getColour(slot))
        storeColour(viewMan().resources().findColour("black"), slot);
}

// ---- Painting ----

void AM_CaptionControl::drawGround(AM_Context& context) const {
    const int slot = isEnabled() ? 0 : 1;
    // While disabled, graphic and colour each fall back to slot 0 on their own, so a skin may
    // define just one of the two.
    drawGraphicSlot(context, getGraphic(getGraphic(slot) ? slot : 0), getBounds());
    fillWithColour(context, firstColourOf(*this, {slot, 0}), getBounds());
}

// The answer is a view of `fittedText_` and is valid until the next fit is computed.
std::string_view AM_CaptionControl::fitText(AM_Context& context, float width, bool cutsEnd) {
    const Fit fit{getFont(),
                  getFontSize(),
                  context.getScale(),
                  width,
                  truncation_,
                  cutsEnd,
                  AM_GlyphCache::getFontRevision()};
    // Stores the new key and compares the old one in one step. After setText() the old key is
    // empty, which equals no fit, so the text is fitted again.
    if (std::exchange(fit_, fit) == fit)
        return fittedText_;
    useFont(context);
    // Text is measured in pixels: at scale 2 a width of 100 leaves 180, as a tenth is kept free.
    const float pixels = context.getScale() * width * usableCaptionWidth;
    if (truncation_ == Truncation::left)
        fittedText_ = context.abbreviateTextStart(text_, pixels);
    else
        fittedText_ = cutsEnd ? abbreviateTextEnd(context, text_, pixels) : text_;
    return fittedText_;
}

void AM_CaptionControl::drawLine(AM_Context& context, std::string_view text,
                                 const AM_Rect& rect) const {
    // The clip is higher than the line, for the descenders, but must not pass the paint bounds.
    const AM_ClipScope clip(context, captionClip(rect).intersected(getPaintBounds()));
    drawText(context, text, rect);
}

float AM_CaptionControl::drawWrapped(AM_Context& context, std::string_view text) const {
    const AM_ClipScope clip(context, getBounds());
    useFont(context);
    // Line height is a whole number: a font of size 11 gives 16.
    return context.drawWrappedText(text, getBounds().translated({0.0f, getFontVOffset()}),
                                   getFontAlignment(),
                                   std::trunc(captionLineFactor * getFontSize()));
}

// Letters that are too large for the bounds may hang below them.
AM_Rect AM_CaptionControl::getPaintBounds() const {
    AM_Rect painted = getBounds();
    // Never less than the bounds and at most 1.5 times their height. With bounds 16 high, a font
    // of size 20 gives 24, while one of size 10 needs 15 and leaves 16. An upward offset doesn't
    // reduce the result.
    painted.height = std::max(painted.height, std::min(captionClip(painted).height,
                                                       captionLineFactor * getFontSize() +
                                                           std::max(getFontVOffset(), 0.0f)));
    return painted;
}

// ---- Scripts and the GUI editor ----

AM_Properties AM_CaptionControl::describeCaption(const AM_Properties& own) {
    return addResizeProperties(
        AM_FontControl::getPropertyDescriptions() +
        AM_Properties{{"text truncation", truncation_, truncationNames, defaultTruncation_}} + own);
}

void AM_CaptionControl::setProperty(std::string_view name, int id, std::string_view value) {
    // Every record passes through all three steps, and each picks out the names that it knows.
    AM_FontControl::setProperty(name, id, value);
    readOldFontRecord(*this, "labelText", name, value);
    if (name == "labeltext")
        setText(value);
}

bool AM_CaptionControl::isBound() const {
    const AM_Port* port = getPort(0);
    return port && port->parameter;
}

void AM_CaptionControl::outputOwnRecords(std::ostream& script) {
    // Text that came from a parameter isn't written, since the parameter gives it again.
    if (!isBound() && !text_.empty())
        writeProperty(script, "labeltext", 0, text_);
}

void AM_CaptionControl::copySettingsTo(AM_ViewControl& clone) {
    AM_FontControl::copySettingsTo(clone);
    // The clone must be a caption control too, as the cast isn't checked.
    static_cast<AM_CaptionControl&>(clone).setText(text_);
}

bool AM_CaptionControl::handleKeyEvent(char32_t key, unsigned) {
    return resizeFontByKey(*this, key);
}

void AM_CaptionControl::forEachAlignment(const AlignmentVisitor& visit) {
    using enum AM_TextAlignment;
    for (const auto& [alignment, caption] :
         {std::pair{left, "align left"}, {centre, "align center"}, {right, "align right"}}) {
        visit(caption, alignment == getFontAlignment(),
              [self = AM_ControlRef(this), chosen = alignment] {
                  if (!self)
                      return;
                  self->setFontAlignment(chosen);
                  self->invalidate();
              });
    }
}

void AM_CaptionControl::buildEditMenu() {
    AM_FontControl::buildEditMenu();
    forEachAlignment([&](std::string_view caption, bool isCurrent, AM_Menu::Callback choose) {
        addMenuAction(*this, caption, std::move(choose), AM_Menu::checkMark(isCurrent));
    });
}

void readOldFontRecord(AM_FontControl& control, std::string_view alignmentPrefix,
                       std::string_view name, std::string_view value) {
    constexpr float lastAlignment = 2.0f;
    float number = 0.0f;
    AM_STD::scanFloat(value, number);
    // Limits the number to the three enum values before the cast: 7 becomes 2 and -1 becomes 0.
    // The order of arguments also turns a NaN into 0.
    const auto alignment = static_cast<int>(std::max(0.0f, std::min(number, lastAlignment)));
    // With the prefix "labelText", the name "labelTextVAlignment" leaves "VAlignment". A name
    // without the prefix leaves nothing and matches neither alignment.
    const std::string_view rest =
        name.starts_with(alignmentPrefix) ? name.substr(alignmentPrefix.size()) : "";
    if (name == "displayTextSize")
        control.setFontSize(number);
    else if (name == "displayTextVOffset")
        control.setFontVOffset(number);
    else if (rest == "Alignment")
        control.setFontAlignment(static_cast<AM_TextAlignment>(alignment));
    else if (rest == "VAlignment")
        control.setFontVAlignment(static_cast<AM_TextVAlignment>(alignment));
}

bool resizeFontByKey(AM_FontControl& control, char32_t key) {
    constexpr float smallestSize = 3.0f;
    if (!control.isEditMode() || (key != '+' && key != '-'))
        return false;
    control.invalidate();
    // At size 3 or less "-" changes nothing, but the key still counts as handled and isn't passed
    // on.
    if (key == '+' || control.getFontSize() > smallestSize)
        editSettings(control, [&] {
            control.setFontSize(control.getFontSize() + (key == '+' ? 1.0f : -1.0f));
        });
    return true;
}

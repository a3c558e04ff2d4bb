/*
 * Keeps a title bar and the control below it together as one column whose height follows the
 * content. Folding hides the content, shrinks the header to its title and tells the layouts
 * outside, which must make room anew. arrangeContent() is the one place where the header's height
 * is set; folding, layout and painting all go through it, so a changed content height is picked up
 * at the next of these. Mouse and key events go to the delegates where these are set, apart from
 * the triangle and the keys that the base class takes.
 */
#include "AM_View/Controls/captions/AM_View_Header.h"

#include "AM_View/Controls/common/AM_Clicks.h"
#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/dialogs/AM_Menu.h"
#include "AM_View/drawing/AM_Context.h"
#include "Platform/AM_Input.h"

namespace {

constexpr std::string_view headerColours[] = {
    "Background", "Background disabled", "Text", "Text disabled", "Triangle", "Line"};
constexpr std::string_view headerGraphics[] = {"Background", "Background disabled",
                                               "Triangle enflated", "Triangle deflated"};
constexpr std::string_view headerStyleNames[] = {"none", "undeline"};
constexpr std::string_view trianglePositionNames[] = {"none", "left", "right"};
constexpr float headerLineLift = 3.0f;

// The layouts around a control whose height has changed, up to the first that is none.
void invalidateLayoutsAround(const AM_ViewControl& control) {
    // The first parent that is no layouter ends the walk, since nothing beyond it is placed by
    // this header's height. A layouter that isn't derived from Base is just repainted.
    for (AM_ViewControl* outer = control.getParentControl();
         dynamic_cast<AM_Layout::ILayouter*>(outer); outer = outer->getParentControl()) {
        if (auto* layout = dynamic_cast<AM_Layout::Base*>(outer))
            layout->invalidateLayout();
        outer->invalidate();
    }
}

}  // namespace

const AM_ControlType AM_View_Header::type = AM_ControlType::of<AM_View_Header>("Header", {200, 16});

AM_View_Header::AM_View_Header(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_CaptionControl(viewMan, bounds, type, Truncation::left) {
    setupPortsAndResources({.colours = headerColours, .graphics = headerGraphics});
    fallBackToBlack(textColour);
}

// ---- The content ----

void AM_View_Header::setFolded(bool folded) {
    // Setting the same state again tells nobody. The listener comes last, when visibility and
    // height are already up to date.
    if (std::exchange(isFolded_, folded) == folded)
        return;
    showContent();
    arrangeContent();
    invalidate();
    invalidateLayoutsAround(*this);
    if (enflateListener)
        enflateListener->enflateChanged(*this);
}

void AM_View_Header::showContent() {
    // The content shows only if the header is visible as well, so unfolding a hidden header
    // doesn't reveal it.
    if (AM_ViewControl* content = getFirstControl())
        content->setVisibleForLayer(isVisible(false) && !isFolded_);
}

AM_ViewControl& AM_View_Header::addSubControl(std::unique_ptr<AM_ViewControl> child,
                                              uint32_t layerMask, bool offsetByParent) {
    AM_ViewControl& added =
        AM_CaptionControl::addSubControl(std::move(child), layerMask, offsetByParent);
    // A child added to a folded header must start hidden.
    showContent();
    return added;
}

void AM_View_Header::setVisibleForLayer(bool visible, uint32_t layers, Asked asked) {
    AM_CaptionControl::setVisibleForLayer(visible, layers, asked);
    // The base class may have shown the content along with the header, so a folded one is hidden
    // again.
    if (isFolded_)
        showContent();
}

void AM_View_Header::arrangeContent() {
    AM_ViewControl* content = getFirstControl();
    // An open header without content keeps the height it has. Past this test, content exists
    // whenever the header is open.
    if (!content && !isFolded_)
        return;
    const AM_Rect& bounds = getBounds();
    // A title of 16 over content of 100 makes 116, and 16 when folded. setTitleHeight() just
    // stores its number, which takes effect here.
    float height = titleHeight_;
    if (!isFolded_) {
        const AM_Rect place{bounds.x, bounds.y + titleHeight_, bounds.width,
                            content->getBounds().height};
        // Only a real change moves the content and lays it out again, as this also runs at each
        // painting.
        if (place != content->getBounds()) {
            content->offsetBy(place.position() - content->getBounds().position());
            content->setSize(place.size());
            relayoutContent(*this);
        }
        height += place.height;
    }
    if (height == bounds.height)
        return;
    // Called before and after the change of size, so that both the old and the new area are
    // repainted.
    invalidate();
    setSize({bounds.width, height});
    invalidate();
}

// The content needs its width before it can tell its height.
void AM_View_Header::layoutTree(AM_Context& context, const AM_Rect& clip) {
    // The first call hands down the width; the second, after the content's own layout, takes over
    // the height that came of it.
    arrangeContent();
    if (auto* content = dynamic_cast<ILayouter*>(getFirstControl()); content && !isFolded_)
        content->layoutTree(context, clip);
    arrangeContent();
}

void AM_View_Header::layout() {
    AM_ViewControl* content = getFirstControl();
    if (!content)
        return;
    // Moves the content without changing its size, also while folded.
    content->moveTo(getBounds().position() + vec2{0.0f, titleHeight_});
    if (auto* layouter = dynamic_cast<ILayouter*>(content))
        layouter->layout();
}

// ---- Mouse and keys ----

AM_Rect AM_View_Header::getTitleRect() const {
    AM_Rect title = getBounds();
    title.height = titleHeight_;
    if (trianglePosition_ != TrianglePosition::none)
        title.width -= titleHeight_;
    if (trianglePosition_ == TrianglePosition::left)
        title.x += titleHeight_;
    return title;
}

std::optional<AM_Rect> AM_View_Header::getTriangleRect() const {
    if (trianglePosition_ == TrianglePosition::none)
        return std::nullopt;
    const AM_Rect& bounds = getBounds();
    const bool isLeft = trianglePosition_ == TrianglePosition::left;
    return AM_Rect{isLeft ? bounds.x : bounds.right() - titleHeight_, bounds.y, titleHeight_,
                   titleHeight_};
}

bool AM_View_Header::mouseDown(vec2 point, unsigned modifiers) {
    if (modifiers & AM_Modifier::secondary && menuDelegate) {
        // An answer without a value means that the delegate leaves the click to the header, so a
        // secondary click on the triangle then folds as well.
        if (const std::optional<bool> answer = menuDelegate->contextMenu(*this, point, modifiers))
            return *answer;
    }
    if (const std::optional<AM_Rect> triangle = getTriangleRect();
        triangle && triangle->contains(point))
        setFolded(!isFolded_);
    return false;
}

void AM_View_Header::mouseDoubleClick(vec2 point, unsigned modifiers) {
    clickAgain(*this, point, modifiers);
}

bool AM_View_Header::handleKeyEvent(char32_t key, unsigned modifiers) {
    // While the header is edited, "+" and "-" are used up by the base class and don't reach the
    // delegate.
    return AM_CaptionControl::handleKeyEvent(key, modifiers) ||
           (keyDelegate && keyDelegate->keyPressed(*this, key, modifiers));
}

// ---- Painting ----

void AM_View_Header::drawRecursive(AM_Context& context, const AM_Rect& clip, AM_DrawPasses passes) {
    if (!isVisible())
        return;
    // The height must be right before anything is painted; the full layout, which needs the
    // context, runs only if the content asks for it.
    arrangeContent();
    const auto* content = dynamic_cast<AM_Layout::Base*>(getFirstControl());
    if (content && content->needsLayout())
        layoutTree(context, clip);
    AM_CaptionControl::drawRecursive(context, clip, passes);
}

void AM_View_Header::draw(AM_Context& context) {
    drawGround(context);
    const AM_Rect title = getTitleRect();
    context.setColourObject(
        firstColourOf(*this, {isEnabled() ? textColour : disabledTextColour, textColour}));
    drawLine(context, fitText(context, title.width), title);
    if (const std::optional<AM_Rect> triangle = getTriangleRect())
        drawGraphicSlot(context, getGraphic(isFolded_ ? foldedGraphic : openGraphic), *triangle);
    if (useColour(context, lineColour)) {
        // Lies 3 above the title's lower edge and runs the full width, under the triangle too.
        const float y = title.bottom() - headerLineLift;
        context.drawLine({getBounds().x, y}, {getBounds().right(), y}, 1.0f);
    }
}

// ---- Scripts and menus ----

AM_Properties AM_View_Header::getPropertyDescriptions() {
    return describeCaption({
        {"render style", renderStyle_, headerStyleNames, RenderStyle::none},
        {"triangle position", trianglePosition_, trianglePositionNames, TrianglePosition::none},
    });
}

void AM_View_Header::addContextMenuItems(AM_Menu::Menu& menu) {
    forEachAlignment([&](std::string_view caption, bool isCurrent, AM_Menu::Callback choose) {
        // The same alignments as in the editor's menu, with the current one checked.
        menu.addAction(caption, AM_Menu::verbatim, std::move(choose)).setChecked(isCurrent);
    });
}

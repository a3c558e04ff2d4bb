// How the layers of a stack are moved and painted.
#include "AM_View/graphics/AM_View_StackElement.h"

#include "AM_Files/AM_String.h"
#include "AM_STD/AM_Text.h"
#include "AM_View/drawing/AM_AGG_Context.h"
#include "AM_View/graphics/AM_View_StackGraphic.h"

#include <atomic>

namespace {

constexpr std::size_t layerNameCapacity = AM_GuiObject::maximumNameLength;

// An empty picture of so many pixels; its storage is kept.
AM_Context& beginLayerPicture(std::unique_ptr<AM_Context>& picture, vec2 pixels, float scale) {
    // Only the size is limited here, the scale is passed on as it is: 3000 units at scale 2 ask
    // for 6000 pixels and get 4096. The lower bound of 1 keeps an empty size from asking for a
    // picture without pixels.
    constexpr float largestSide = 4096.0f;
    if (!picture)
        picture = std::make_unique<AM_AGG_Context>(1, 1);
    picture->setScaleAndSize(scale, std::clamp(pixels.x, 1.0f, largestSide),
                             std::clamp(pixels.y, 1.0f, largestSide));
    picture->beginDraw();
    // The context is reused from one paint to the next, so the pixels of the last one have to go
    // first.
    picture->clearPixels();
    return *picture;
}

vec2 pixelSizeOf(const AM_Context& context) {
    return {static_cast<float>(context.getWidth()), static_cast<float>(context.getHeight())};
}

// Picture and target have to agree in pixel size, since the rectangle is taken from the picture
// and starts at the target's corner.
void layOver(const AM_Context& picture, AM_Context& target, AM_BlendMode mode) {
    const vec2 size = pixelSizeOf(picture);
    picture.compositeInto(target, {0, 0, size.x, size.y}, mode);
}

}  // namespace

AM_View_StackElement::AM_View_StackElement() {
    // Folders and images share this count, and it never goes down, so deleting a layer doesn't
    // free its number.
    static std::atomic<int> count{0};
    name_ = AM_STD::toText("Element %d", ++count);
}

void AM_View_StackElement::rename(std::string_view name) {
    name_ = AM_STD::cutAtCharacter(name, layerNameCapacity);
}

// Climbs to the root, whose controller alone is told. In a tree without a controller the change
// ends there silently.
void AM_View_StackElement::nodeChanged() {
    if (getParent())
        getParentNode()->nodeChanged();
    else if (controller_)
        controller_->StackHasChanged();
}

// The visitor mustn't delete the element that it gets, because its children are asked for
// afterwards.
void AM_View_StackElement::forEachElement(const std::function<void(AM_View_StackElement&)>& visit) {
    visit(*this);
    for (AM_View_StackElement& child : subElements())
        child.forEachElement(visit);
}

void AM_View_StackElement::moveBy(vec2 distance) {
    bounds_ = bounds_.translated(distance);
    nodeChanged();
}

void AM_View_StackElement::resizeBy(vec2 growth) {
    bounds_.width = std::max(bounds_.width + growth.x, 1.0f);
    bounds_.height = std::max(bounds_.height + growth.y, 1.0f);
    nodeChanged();
}

AM_Properties AM_View_StackElement::getPropertyDescriptions() {
    return {
        {"Opacity", opacity_, 0, 100, 100, 1},
        {"Blendmode", blendMode_, blendModeNames, 1, 12, AM_BlendMode::normal},
        {"Name", name_, layerNameCapacity},
    };
}

// ---- Folders ----

void AM_View_StackFolder::moveBy(vec2 distance) {
    for (AM_View_StackElement& child : subElements())
        child.moveBy(distance);
}

void AM_View_StackFolder::resizeBy(vec2 growth) {
    for (AM_View_StackElement& child : subElements())
        child.resizeBy(growth);
}

// The picture stays the folder's, and the next call overwrites it, so callers use it up at once.
AM_Context& AM_View_StackFolder::compose(vec2 size, float scale, float value) {
    const vec2 pixels{std::round(size.x * scale), std::round(size.y * scale)};
    AM_Context& picture = beginLayerPicture(picture_, pixels, scale);
    // The first child lies on top, so painting starts at the last sibling and goes backwards.
    AM_Tree* layer = getFirstChild();
    while (layer && layer->getNextSibling())
        layer = layer->getNextSibling();
    for (; layer; layer = layer->getPreviousSibling()) {
        if (auto& element = static_cast<AM_View_StackElement&>(*layer); !element.isHidden())
            element.paint(picture, value);
    }
    return picture;
}

void AM_View_StackFolder::paint(AM_Context& target, float value) {
    // Dividing by the scale gives units, which compose multiplies again: 300 pixels at scale 1.5
    // are 200 units and become 300 pixels, the size of the target.
    AM_Context& picture =
        compose(pixelSizeOf(target) / target.getScale(), target.getScale(), value);
    if (getOpacity() < 1.0f)
        picture.applyOpacity(getOpacity());
    layOver(picture, target, getBlendMode());
}

// ---- Images ----

void AM_View_StackImage::setGraphic(AM_Graphic* graphic, std::optional<vec2> area) {
    graphic_ = graphic;
    if (!graphic)
        return;
    graphic->acquire();
    rename(graphic->getName());
    if (area) {
        // A graphic of 50 by 40 in an area of 200 by 100 lands at 75, 30.
        const vec2 size{graphic->getWidth(), graphic->getHeight()};
        setNodeBounds({(area->x - size.x) / 2, (area->y - size.y) / 2, size.x, size.y});
    }
}

// Graphics paint over what is there, so a blend mode takes a picture of their own in between.
void AM_View_StackImage::paint(AM_Context& target, float value) {
    if (!graphic_)
        return;
    // The graphic applies the opacity itself on both paths, so it isn't applied to the picture
    // again.
    const AM_PaintOptions options{.value = value, .opacity = getOpacity()};
    if (getBlendMode() == AM_BlendMode::normal ||
        dynamic_cast<AM_View_StackAdjustment*>(graphic_)) {
        // An adjustment works on the pixels already in the target, and a picture of its own would
        // hold none. It therefore ignores the layer's blend mode.
        graphic_->paint(target, getNodeBounds(), options);
        return;
    }
    AM_Context& picture = beginLayerPicture(picture_, pixelSizeOf(target), target.getScale());
    graphic_->paint(picture, getNodeBounds(), options);
    layOver(picture, target, getBlendMode());
}

AM_Properties AM_View_StackImage::getPropertyDescriptions() {
    const AM_Properties own = AM_View_StackElement::getPropertyDescriptions();
    return graphic_ ? own + graphic_->getPropertyDescriptions() : own;
}

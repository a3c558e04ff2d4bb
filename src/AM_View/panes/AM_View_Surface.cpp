/*
 * Paints one background graphic over the whole area of the parent, and holds the blend mode,
 * compositing choice and picture that the pane's compositing can ask for. The picture gets its
 * area only through addOffScreenContext(), which needs a parent. Once it has a context,
 * boundsChanged() keeps it in step with the parent's size.
 */
#include "AM_View/panes/AM_View_Surface.h"

#include "AM_STD/AM_Trace.h"
#include "AM_View/graphics/AM_Graphic.h"

namespace {

constexpr std::string_view surfaceGraphics[] = {"SurfaceBackground"};
constexpr std::string_view compositingNames[] = {"switch blendmode", "offscreen buffer",
                                                 "live drawing"};

}  // namespace

const AM_ControlType AM_View_Surface::type =
    AM_ControlType::of<AM_View_Surface>("Surface", {32, 32});

AM_View_Surface::AM_View_Surface(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_ViewControl(viewMan, bounds, type) {
    setupPortsAndResources({.graphics = surfaceGraphics, .flags = ControlFlag::surface});
    // The three settings have no initialisers, so this reset gives them their first values.
    AM_View_Surface::getPropertyDescriptions().reset();
}

AM_Properties AM_View_Surface::getPropertyDescriptions() {
    return {
        {"BlendMode", blendMode_, blendModeNames, AM_BlendMode::selected},
        {"compositing", compositing_, compositingNames, Compositing::switchBlendMode},
        {"keepOffscreenCached", keepOffscreenCached_, true},
    };
}

bool AM_View_Surface::addOffScreenContext() {
    if (!getParent()) {
        AM_STD::trace("AM_View_Surface::addOffScreenContext() with parent NULL");
        return false;
    }
    return picture_.cover(viewMan(), getPaintBounds());
}

AM_Rect AM_View_Surface::getPaintBounds() const {
    return getParent() ? getParentControl()->getBounds() : getBounds();
}

void AM_View_Surface::boundsChanged() {
    // Only a picture already in use follows the bounds; a change of size never creates one.
    if (picture_.getContext() && getParent())
        addOffScreenContext();
}

void AM_View_Surface::draw(AM_Context& context) {
    if (AM_Graphic* background = getGraphic(0))
        background->paint(context, getPaintBounds(), {});
}

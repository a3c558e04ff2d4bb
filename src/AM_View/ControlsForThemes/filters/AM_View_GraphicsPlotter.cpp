// Follows a scene's record and paints its placements.
#include "AM_View/ControlsForThemes/filters/AM_View_GraphicsPlotter.h"

#include "AM_View/drawing/AM_Context.h"
#include "AM_View/graphics/AM_Graphic.h"

#include <cstddef>

namespace {

constexpr AM_PortDescriptor scenePorts[] = {
    {"Scene", PortKind::complex | PortKind::bytes | PortKind::structure}};
constexpr std::string_view sceneColours[] = {"Background"};
// A placement's slot counts from 0, so slot 0 shows "Graphic 1" and slot 19 "Graphic 20".
constexpr std::string_view sceneGraphics[] = {
    "Graphic 1",  "Graphic 2",  "Graphic 3",  "Graphic 4",  "Graphic 5",
    "Graphic 6",  "Graphic 7",  "Graphic 8",  "Graphic 9",  "Graphic 10",
    "Graphic 11", "Graphic 12", "Graphic 13", "Graphic 14", "Graphic 15",
    "Graphic 16", "Graphic 17", "Graphic 18", "Graphic 19", "Graphic 20"};

}  // namespace

const AM_ControlType AM_View_GraphicsPlotter::type =
    AM_ControlType::of<AM_View_GraphicsPlotter>("GraphicsScene", {100, 103}, LabelPlacement::below);

AM_View_GraphicsPlotter::AM_View_GraphicsPlotter(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_ViewControl(viewMan, bounds, type) {
    setupPortsAndResources({.ports = scenePorts,
                            .colours = sceneColours,
                            .graphics = sceneGraphics,
                            .flags = ControlFlag::timer});
}

void AM_View_GraphicsPlotter::timer() {
    // A parameter that holds no scene counts as an empty one, so old placements disappear.
    const auto scene =
        getParameterValuePointer(0).as<AM_GraphicsScene>().value_or(AM_GraphicsScene{});
    // Comparing bytes up to hasChanged leaves out the flag and the padding behind it. It also
    // finds a NaN equal to itself, which a comparison of floats would not, so such a scene is not
    // repainted at each tick.
    if (std::memcmp(&scene, &scene_, offsetof(AM_GraphicsScene, hasChanged)) != 0) {
        scene_ = scene;
        invalidate();
    }
}

void AM_View_GraphicsPlotter::draw(AM_Context& context) {
    const AM_Rect& bounds = getBounds();
    if (useColour(context, 0))
        context.fillRect(bounds);
    const AM_ClipScope inside(context, bounds);
    // The count comes from the module and may exceed the 16 placements; the cap keeps the span
    // inside the array.
    const std::size_t count = std::min<uint64_t>(scene_.count, scene_.placements.size());
    for (const auto& [centre, slot, opacity, scale] : std::span(scene_.placements).first(count)) {
        AM_Graphic* graphic =
            slot < std::size(sceneGraphics) ? getGraphic(static_cast<int>(slot)) : nullptr;
        if (!graphic || !centre.isFinite() || !vec2{opacity, scale}.isFinite())
            continue;
        // Starts from a point and grows it by a negative inset: a graphic of 40 by 20 at scale 0.5
        // grows by 10 and 5 on each side, to 20 by 10 around its centre.
        const AM_Rect middle{bounds.x + centre.x * bounds.width,
                             bounds.y + centre.y * bounds.height};
        const AM_Rect area =
            middle.inset(-graphic->getWidth() * scale / 2, -graphic->getHeight() * scale / 2);
        if (area.overlaps(bounds))
            graphic->paint(context, area, {.opacity = std::clamp(opacity, 0.0f, 1.0f)});
    }
}

// The gallery's scene: a red tile of 40 by 40, which a record places on a black ground.
#include "AM_View/ControlsForThemes/filters/AM_View_GraphicsPlotter.h"
#include "support/editor/SkinText.h"
#include "support/gallery/Gallery.h"

namespace {

std::vector<GalleryModule> describeSceneModules() {
    AM_GraphicsScene scene;
    // The count goes with the single placement filled in below; a second tile needs both a higher
    // count and another placement.
    scene.count = 1;
    // Members not named here keep their defaults.
    scene.placements[0] = {.centre = {0.5f, 0.5f}, .opacity = 1.0f, .scale = 1.0f};
    return {{"Scene: Scene",
             {{"Scene", "Scene", ComplexType::structure, sizeof(scene), 0}},
             {{"Scene", bytesOf(scene)}}}};
}

std::string makeScenePage() {
    // Tile names two things: the colour property looks it up as a colour, whereas the stage's
    // graphics property looks it up as a graphic. Renaming one of them mustn't touch the other.
    return Skin::colour("Tile", 0xFF0000FF) +
           "GRAPHIC name='Tile' path='1' type='hexarect'\n"
           "GR_PROPERTY graphic='Tile' name='width' id='0' value='40'\n"
           "GR_PROPERTY graphic='Tile' name='height' id='0' value='40'\n"
           "GR_PROPERTY graphic='Tile' name='colour' id='0' value='Tile'\n" +
           Skin::control("GraphicsScene", "Stage", {0, 0, 200, 200}) +
           Skin::slotColour("Stage", 0, 0x000000FF) + Skin::property("Stage", "graphics", "Tile") +
           Skin::parameter("Stage", "Scene", "Scene:Scene");
}

}  // namespace

// Declared extern so that the const is visible to other source files.
extern const GalleryFamily sceneFamily{"Scenes", describeSceneModules, makeScenePage};

// Reads the places from an editor without a screen.
#include "stress/SkinMap.h"

#include "skins/ShippedSkin.h"

namespace {

std::vector<AM_Rect> placesFrom(AM_ViewControl* first) {
    std::vector<AM_Rect> places;
    forEachViewControl(first,
                       [&](AM_ViewControl& control) { places.push_back(control.getBounds()); });
    return places;
}

}  // namespace

std::vector<SkinMap> SkinMap::drawAll() {
    std::vector<SkinMap> maps;
    for (const SkinCase& skin : skinCases) {
        EditorRig rig(EditorRig::shippedSkin, {.edition = skin.edition});
        const AM_Rect window = rig.window().bounds.toRect();
        SkinMap map{skin.name, {window.width, window.height}, placesFrom(&rig.control("logo")), {}};
        for (const std::string& page : skin.tabsAndOverlays()) {
            rig.click(openerOf(page));
            map.pages.push_back({rig.control(openerOf(page)).getBounds(),
                                 placesFrom(rig.control(page + " page").getFirstControl())});
        }
        maps.push_back(std::move(map));
    }
    return maps;
}

// The gallery's pads.
#include "support/editor/SkinText.h"
#include "support/gallery/Gallery.h"

namespace {

std::vector<GalleryModule> describePadModules() {
    return {{"Pads: Pads",
             {{"Level", "Level", ParamKind::meter, 0, 100, 0},
              {"Command", "Command", ComplexType::structure, 4, 0}},
             {{"Command", bytesOf(uint32_t{7})}}}};
}

std::string makePadPage() {
    return Skin::control("XY", "XY", {20, 20, 167, 167}) +
           Skin::parameter("XY", "X Value", "PCore:X_1");
}

}  // namespace

extern const GalleryFamily padFamily{"Pads", describePadModules, makePadPage};

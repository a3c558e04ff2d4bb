// The list of the gallery's families: a declaration and a row for each.
#include "support/gallery/Gallery.h"

// A name declared here needs a definition in a family's source, or linking fails once the list
// takes its address.
extern const GalleryFamily curveFamily;
extern const GalleryFamily multiStageFamily;
extern const GalleryFamily multipointFamily;
extern const GalleryFamily stepFamily;
extern const GalleryFamily segmentFamily;
extern const GalleryFamily levelFamily;
extern const GalleryFamily cableFamily;
extern const GalleryFamily genericEqFamily;
extern const GalleryFamily graphFamily;
extern const GalleryFamily sceneFamily;
extern const GalleryFamily padFamily;
extern const GalleryFamily splineFamily;
extern const GalleryFamily wavetableFamily;
extern const GalleryFamily dialFamily;

// The array is static because the span only points to it and outlives the call. Modules are added
// to the engine in this order, so a new row also decides where its modules come among the others.
std::span<const GalleryFamily* const> Gallery::getFamilies() {
    // clang-format off
    static const GalleryFamily* const families[] = {
        &curveFamily,
        &multiStageFamily,
        &multipointFamily,
        &stepFamily,
        &segmentFamily,
        &levelFamily,
        &cableFamily,
        &genericEqFamily,
        &graphFamily,
        &sceneFamily,
        &padFamily,
        &splineFamily,
        &wavetableFamily,
        &dialFamily,
    };
    // clang-format on
    return families;
}

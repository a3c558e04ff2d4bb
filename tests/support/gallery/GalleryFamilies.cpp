// The list of the gallery's families: a declaration and a row for each.
#include "support/gallery/Gallery.h"

extern const GalleryFamily padFamily;

std::span<const GalleryFamily* const> Gallery::getFamilies() {
    // clang-format off
    static const GalleryFamily* const families[] = {
        &padFamily,
    };
    // clang-format on
    return families;
}

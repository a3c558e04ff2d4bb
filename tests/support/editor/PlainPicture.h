// Pictures for the skins of tests, and a look at what a test has drawn.
#pragma once

#include "support/editor/EditorRig.h"

#include <cstdlib>

// An entry for RigOptions::files: an SVG of one colour, which skins name by its file.
inline std::pair<const std::string, std::string> plainPicture(const std::string& file, vec2 size,
                                                              const std::string& colour) {
    const std::string extent =
        " width='" + std::to_string(size.x) + "' height='" + std::to_string(size.y) + "'";
    return {"Data/Images/" + file, "<svg xmlns='http://www.w3.org/2000/svg'" + extent + "><rect" +
                                       extent + " fill='" + colour + "'/></svg>"};
}

// Writes the editor's picture into the folder $VANTOR_PICTURES, if that is set.
inline void showPicture(EditorRig& rig, const std::string& name) {
    if (const char* folder = std::getenv("VANTOR_PICTURES"))
        rig.writePng(std::filesystem::path(folder) / (name + ".png"));
}

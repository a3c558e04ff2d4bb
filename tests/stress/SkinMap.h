// Where an edition's editor has its pages and controls, for a user who can't look into it.
#pragma once

#include "Platform/AM_Geometry.h"

#include <string>
#include <vector>

// Places are in the editor's units.
struct SkinMap {
    struct Page {
        AM_Rect opener;
        std::vector<AM_Rect> controls;  // also those that a switch brings up
    };

    // Of the skins that ship.
    static std::vector<SkinMap> drawAll();

    std::string edition;
    vec2 size;
    std::vector<AM_Rect> bars;  // the controls that all pages share
    std::vector<Page> pages;    // the first is opened by a tab
};

// The menu in which the user chooses the editor's skin, its size, text smoothing and gamma.
#pragma once

#include "AM_View/interface/AM_EditorPreferences.h"
#include "Platform/AM_Geometry.h"

class AM_ViewMan;

struct AM_AppearanceMenuOptions {
    int fewestSkins = 2;  // with fewer, none is listed
    int numSizes = std::size(AM_EditorPreferences::sizeNames);
    bool disablesOversizes = false;  // those that the screen can't hold
    bool offersPreferences = true;   // "make default", smoothing and gamma
};

// Skin and size are kept with the instance.
void showAppearanceMenu(AM_ViewMan& viewMan, vec2 point, const AM_AppearanceMenuOptions& options);

// The menu of the help button: web pages, documentation, soundsets and facts about the build.
#pragma once

#include "Platform/AM_Geometry.h"

class AM_ViewControl;

// Shift adds the entries about the build. A button that is named after a web address opens that in
// place of the maker's site.
void showHelpMenu(const AM_ViewControl& button, vec2 point, unsigned modifiers);

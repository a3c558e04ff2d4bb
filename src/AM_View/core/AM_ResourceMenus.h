// The lists from which the GUI editor picks a colour, a graphic or a parameter for a control.
#pragma once

#include "AM_View/dialogs/AM_Menu.h"

class AM_Colour;
class AM_ViewControl;
class AM_ViewMan;

// Into the menu that the manager is building, which the control owns with editMenuContext.
void addColourChoices(AM_ViewControl& control, int slot, int menu);
void addGraphicChoices(AM_ViewControl& control, int slot, int menu);
// The parameters of the module that was chosen last, and the sub-menu that chooses another.
void addChosenModuleParameters(AM_ViewControl& control, int port, int menu);
void addModuleChooser(AM_ViewControl& control, int menu);
// The sub-menu "Parameters", with all ports.
void addParametersMenu(AM_ViewControl& control);

// "none", and the graphics of the skin by their groups.
void buildGraphicMenu(AM_Menu::Menu& menu, AM_ViewMan& viewMan,
                      const std::function<void(AM_Graphic*)>& choose, const AM_Graphic* current,
                      bool enabled);

// By name, whatever the case; without gradients' stops, deleted colours and those of the tools.
std::vector<AM_Colour*> listColours(AM_ViewMan& viewMan);
// Whether controls or cables take it by its name.
bool isDefaultColour(const AM_Colour& colour);

// Makes the GUI editor's changes to a control undoable.
#pragma once

#include <cstddef>
#include <functional>
#include <string_view>

class AM_ViewControl;
class AM_ViewMan;

// Before a gesture that changes what a skin says of the control. A selected control stands for the
// whole selection.
void pushSettingsUndo(AM_ViewControl& control);

// An edit that begins with that control, as one step: with all that it changes, moves and creates
// in the skin. One that makes a step of its own keeps that. The inspector then shows the control.
void editSettings(AM_ViewControl& control, const std::function<void()>& edit);

// After a control has been added to the skin.
void pushCreationUndo(AM_ViewControl& control);

// Whether a control, a colour or a graphic may get the name; if not, the user hears why.
bool checkNewName(AM_ViewMan& viewMan, std::string_view name, bool isTaken,
                  std::size_t shortest = 1);

// Makes the GUI editor's changes to a control undoable.
#pragma once

#include <functional>

class AM_ViewControl;

// Before a change of its name, layers, colours, graphics, parameters or properties. A selected
// control stands for the whole selection.
void pushSettingsUndo(AM_ViewControl& control);

// Such a change as one step, which the inspector then shows.
void editSettings(AM_ViewControl& control, const std::function<void()>& edit);

// After a control has been added to the skin.
void pushCreationUndo(AM_ViewControl& control);

// What the views of the preset browser all need of lists and their children.
#pragma once

#include "presets/basics/DbPath.h"

class AM_ViewControl;
class AM_ViewMan;
class ModulePresetList;
struct ParamInfo;

// Makes the list of a module's preset parameter, or of the tuning's, unless it is there already.
// Answers its name.
std::string provideListFor(AM_ViewMan& viewMan, const ParamInfo& parameter);

// Whether files and marks may be changed: no process scans the library.
bool isLibraryIdle(const ModulePresetList& list);

// A library keeps its presets in sub-folders; the first look at it shouldn't say "folder empty".
void leaveEmptyFolder(ModulePresetList& list);

// Empty when "PCore" has no such text.
std::string readCoreText(AM_ViewMan& viewMan, std::string_view parameter);

// "User / Basses"; "/" for the root.
std::string spellFolder(const AM_Presets::DbPath& folder);

// A control that is hidden this way stays hidden when its page is shown. True after a change.
bool showInBrowser(AM_ViewControl* control, bool shown);

// Scripts may give a size any value.
float limitedSize(float size, float minimum, float maximum);

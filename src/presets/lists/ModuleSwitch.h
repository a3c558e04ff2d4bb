// The switches that let a module be heard.
#pragma once

class AM_ViewMan;
struct ModuleInfo;

// As edits of the user, who has chosen a preset for the module, within the undo step of that. What
// is on already stays as it is, and so does a locked switch.
void switchOnModule(AM_ViewMan& viewMan, const ModuleInfo& module);

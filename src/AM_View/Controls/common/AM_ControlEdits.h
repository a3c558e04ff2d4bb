// What controls need when an edit reaches beyond their own ports, or waits for a menu.
#pragma once

#include <functional>
#include <string_view>

class AM_ViewControl;
class AM_ViewMan;
struct ParamInfo;

// An edit of any parameter, noted in the undo step that is being gathered. Undo walks a step from
// its first record on, so write no parameter twice in one step this way.
void writeParameterWithUndo(AM_ViewMan& viewMan, const ParamInfo& parameter, float value,
                            std::string_view undoName = "Change Parameter");

// Before another control is made to edit.
void pushUndoOfAllPorts(AM_ViewControl& control);

// The action of a menu entry: the control may go while its menu stands open.
std::function<void()> whileAlive(AM_ViewControl& control, std::function<void()> action);

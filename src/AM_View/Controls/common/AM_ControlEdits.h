// What controls need when an edit reaches beyond their own ports, or waits for a menu.
#pragma once

#include <functional>
#include <string_view>

class AM_ViewControl;
class AM_ViewMan;
struct ParamInfo;

// An edit of any parameter, noted in the undo step that is being gathered.
void writeParameterWithUndo(AM_ViewMan& viewMan, const ParamInfo& parameter, float value,
                            std::string_view undoName = "Change Parameter");

// A parameter that a control edits beside its ports. While it is held, its changes are one gesture
// of the host and one undo record. A member of that control.
class AM_HeldParameter {
public:
    explicit AM_HeldParameter(AM_ViewControl& owner) : owner_(owner) {}
    AM_HeldParameter(const AM_HeldParameter&) = delete;
    ~AM_HeldParameter() { release(); }

    void hold(const ParamInfo& parameter, std::string_view undoName = "Change Parameter");
    void release();

private:
    AM_ViewControl& owner_;
    const ParamInfo* held_ = nullptr;
};

// For the destructor of a control that still holds a port's parameter down. The other controls
// hear of it when the tree is whole again.
void releaseAfterEnd(AM_ViewControl& control, int port, float restingValue);

// Before another control is made to edit.
void pushUndoOfAllPorts(AM_ViewControl& control);

// The action of a menu entry: the control may go while its menu stands open.
std::function<void()> whileAlive(AM_ViewControl& control, std::function<void()> action);

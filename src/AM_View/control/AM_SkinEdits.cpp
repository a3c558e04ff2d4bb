#include "AM_View/core/AM_SkinEdits.h"

#include "AM_View/core/AM_ViewControl_Undo.h"
#include "AM_View/core/AM_ViewMan.h"
#include "AM_View/core/AM_ViewSelection.h"
#include "AM_View/core/AM_ViewUndo.h"
#include "AM_View/drawing/AM_Colour.h"
#include "AM_View/graphics/AM_Graphic.h"

#include <map>

namespace {

struct ControlSettings {
    explicit ControlSettings(AM_ViewControl& control)
        : name(control.getName()),
          caption(control.getLabelText().value_or("")),
          layerMask(control.getLayerMask()) {
        for (int slot = 0; slot < control.getNumColours(); ++slot)
            colours.push_back(control.getColour(slot));
        for (int slot = 0; slot < control.getNumGraphics(); ++slot)
            graphics.push_back(control.getGraphic(slot));
        for (const AM_Port& port : control.getPorts())
            parameters.push_back(port.parameter);
        for (const AM_View_Property& row : control.getPropertyDescriptions().inspected())
            properties.emplace(row.name, row.toText());
    }
    bool operator==(const ControlSettings&) const = default;

    std::string name;
    std::string caption;  // a binding rewrites it
    uint32_t layerMask;
    std::vector<const AM_GuiObject*> colours;
    std::vector<const AM_GuiObject*> graphics;
    std::vector<const ParamInfo*> parameters;
    std::map<std::string, std::string, std::less<>> properties;
};

// Calls restore(index, value) for the elements in which the two lists differ.
template <typename Value, typename Restore>
void forEachDifference(const std::vector<Value>& wanted, const std::vector<Value>& present,
                       Restore restore) {
    for (std::size_t index = 0; index < std::min(wanted.size(), present.size()); ++index) {
        if (wanted[index] != present[index])
            restore(static_cast<int>(index), wanted[index]);
    }
}

void restoreSettings(AM_ViewControl& control, const ControlSettings& wanted) {
    const ControlSettings present(control);
    control.setName(wanted.name);
    control.setLayerMask(wanted.layerMask);
    // As records, which reach neither the selection nor clones.
    forEachDifference(wanted.colours, present.colours, [&](int slot, const AM_GuiObject* colour) {
        control.setProperty("colours", slot, colour ? colour->getName() : "");
    });
    forEachDifference(wanted.graphics, present.graphics,
                      [&](int slot, const AM_GuiObject* graphic) {
                          control.setProperty("graphics", slot, graphic ? graphic->getName() : "");
                      });
    forEachDifference(wanted.parameters, present.parameters, [&](int port, const ParamInfo* bound) {
        control.connectParameterPort(port, bound);
        control.setLabelText(wanted.caption);
    });
    for (const AM_View_Property& row : control.getPropertyDescriptions().inspected()) {
        const auto text = wanted.properties.find(row.name);
        if (text != wanted.properties.end() && text->second != row.toText()) {
            row.fromText(text->second);
            control.propertyChanged(row.name);
        }
    }
    control.invalidate();
}

class SettingsUndo : public AM_UndoObject {
public:
    explicit SettingsUndo(AM_ViewControl& control)
        : AM_UndoObject("Change Control"), control_(&control), before_(control), after_(before_) {}

    bool captureAfter() override {
        if (control_)
            after_ = ControlSettings(*control_);
        return after_ != before_;
    }
    void undo() override { restore(before_); }
    void redo() override { restore(after_); }

private:
    void restore(const ControlSettings& settings) {
        if (control_ && after_ != before_)
            restoreSettings(*control_, settings);
    }

    AM_ControlRef<> control_;
    ControlSettings before_;
    ControlSettings after_;
};

// A deletion, the other way round.
class CreationUndo : public AM_UndoObject {
public:
    explicit CreationUndo(AM_ViewControl& control)
        : AM_UndoObject("create control"), deletion_(getName(), control) {}

    bool captureAfter() override { return true; }
    void undo() override { deletion_.redo(); }
    void redo() override { deletion_.undo(); }

private:
    AM_ViewControl_DeleteUndo deletion_;
};

}  // namespace

void pushSettingsUndo(AM_ViewControl& control) {
    AM_ViewMan& viewMan = control.viewMan();
    viewMan.history().addUndoObject(std::make_unique<SettingsUndo>(control));
    if (!control.isSelected() || !viewMan.selection().getFocusedControl())
        return;
    for (AM_ViewControl* selected :
         viewMan.selection().getFocusedControl()->getSelectionFromHere()) {
        if (selected != &control)
            viewMan.history().addUndoObject(std::make_unique<SettingsUndo>(*selected));
    }
}

void editSettings(AM_ViewControl& control, const std::function<void()>& edit) {
    pushSettingsUndo(control);
    edit();
    control.viewMan().history().commitUndoStep();
    control.invalidate();
    control.addInspectorRiders();
}

void pushCreationUndo(AM_ViewControl& control) {
    control.viewMan().history().addUndoObject(std::make_unique<CreationUndo>(control));
}

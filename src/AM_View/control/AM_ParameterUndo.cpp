// What an edit of a parameter brings back beside the parameter itself.
#include "AM_View/core/AM_ViewControl_Undo.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/manager/AM_ViewMan.h"

#include <deque>

namespace {

// For a parameter that changes others of its module, such as a pattern, also after the gesture:
// what is recorded comes back too. What controllers and automation have moved elsewhere stays.
class ModuleUndo final : public AM_UndoObject {
public:
    // before_ is read through engine_ and module_, so both must stay declared ahead of it. The
    // object has to be made before the edit, or the old state is lost.
    ModuleUndo(AM_ViewMan& viewMan, std::string_view name, const ModuleInfo& module,
               AM_ViewControl* control)
        : AM_UndoObject(name),
          engine_(viewMan.getViewInterface()),
          module_(module),
          control_(control),
          before_(read()) {}

    bool captureAfter() override {
        // An empty state counts as no change, as does one equal to before_.
        after_ = read();
        return !after_.empty() && after_ != before_;
    }
    void undo() override {
        // The state is read once more, so that redo() returns to what the module held just before
        // this undo, including changes made after the edit was recorded.
        captureAfter();
        restore(before_);
    }
    void redo() override { restore(after_); }
    bool outlivesSkin() const override { return true; }
    const void* getSubject() const override { return &module_; }

private:
    std::string read() const { return engine_.getModuleStateInfo(module_.shortName); }

    void restore(const std::string& state) {
        engine_.undoEdit(state, module_.shortName);
        if (control_)
            control_->requestReveal();
    }

    AM_View_Interface& engine_;
    const ModuleInfo& module_;
    const AM_ControlRef<> control_;
    const std::string before_;
    std::string after_;
};

// An edit, and the parameters of other modules that are undone together with it.
class JointUndo final : public AM_UndoObject {
public:
    // The base class copies the name out of edit before edit_ takes ownership; the partners are
    // then built under the same name.
    JointUndo(AM_ViewMan& viewMan, const ParamInfo& parameter, std::unique_ptr<AM_UndoObject> edit)
        : AM_UndoObject(edit->getName()),
          engine_(viewMan.getViewInterface()),
          parameter_(parameter),
          edit_(std::move(edit)) {
        for (const ParameterName& name :
             engine_.getModuleInfo(parameter.moduleID)->undoneTogether) {
            // Names that the engine doesn't find are skipped. The others get no control, hence the
            // nullptr.
            if (const auto* other = engine_.findParameterByName(name.module, name.parameter))
                others_.emplace_back(viewMan, getName(), *other, nullptr);
        }
    }

    bool captureAfter() override {
        chosen_ = readParameter();
        // Kept apart from the return line, where a true result of the edit would skip the capture
        // of the partners.
        const bool areSwitched = captureOthers();
        return edit_->captureAfter() || areSwitched;
    }
    void undo() override {
        const bool goesOn = parameter_.hasFlag(ParamFlag::undoesWholeState);
        // If the parameter no longer has the value it had at captureAfter(), the partners may have
        // moved as well, so they are captured again and redo() leads back to their present values.
        if (goesOn && readParameter() != chosen_)  // but has ended by itself since
            captureOthers();
        travel(&AM_UndoObject::undo);
    }
    void redo() override { travel(&AM_UndoObject::redo); }
    bool outlivesSkin() const override { return true; }
    const void* getSubject() const override { return edit_->getSubject(); }

private:
    float readParameter() const { return engine_.getParameterValue(int{parameter_.ParamID}); }
    bool captureOthers() {
        // Counting visits each partner, whereas a search for the first change would stop early and
        // leave later ones without their new value.
        return std::ranges::count_if(others_, &AM_UndoObject::captureAfter) > 0;
    }

    // Setting the parameter back may switch them, too.
    void travel(void (AM_UndoObject::*step)()) {
        // The partners' values are noted before the main step runs. If that step turns a partner
        // from 0.7 to 0, it is put back to 0.7 first, and then its own step starts from the value
        // it expects.
        std::vector<float> values;
        for (const AM_ViewControl_ParameterUndo& other : others_)
            values.push_back(engine_.getParameterValue(other.getParameter().ParamID));
        (*edit_.*step)();
        for (size_t i = 0; i < others_.size(); ++i) {
            const int index = others_[i].getParameter().ParamID;
            if (engine_.getParameterValue(index) != values[i])
                engine_.view_setParameter(index, values[i]);
            (others_[i].*step)();
        }
    }

    AM_View_Interface& engine_;
    const ParamInfo& parameter_;
    const std::unique_ptr<AM_UndoObject> edit_;
    std::deque<AM_ViewControl_ParameterUndo> others_;
    float chosen_ = 0.0f;
};

}  // namespace

std::unique_ptr<AM_UndoObject> makeParameterUndo(AM_ViewMan& viewMan, std::string_view name,
                                                 const ParamInfo& parameter,
                                                 AM_ViewControl* control) {
    const ModuleInfo& module = *viewMan.getViewInterface().getModuleInfo(parameter.moduleID);
    std::unique_ptr<AM_UndoObject> edit;
    if (parameter.hasFlag(ParamFlag::undoesWholeState))
        edit = std::make_unique<ModuleUndo>(viewMan, name, module, control);
    else
        edit = std::make_unique<AM_ViewControl_ParameterUndo>(viewMan, name, parameter, control);
    // An empty module name in the first entry means that the module has no partners, and the edit
    // is returned as it is. Otherwise JointUndo wraps whichever kind was chosen above, so
    // whole-state and single-parameter edits both take their partners along.
    const bool isAlone = module.undoneTogether.front().module[0] == '\0';
    if (!isAlone)
        edit = std::make_unique<JointUndo>(viewMan, parameter, std::move(edit));
    return edit;
}

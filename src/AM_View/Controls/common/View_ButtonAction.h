// Named operations that controls offer, and that a skin attaches to buttons.
//
//   class Table : public AM_ViewControl, public View_AbstractButtonActionProvider {
//       Table(...) : AM_ViewControl(...), View_AbstractButtonActionProvider(*this) {
//           offerButtonAction("next Page", View_ButtonAction::Scope::control, [this] { turn(); });
//       }
//       View_AbstractButtonActionProvider* getButtonActionProvider() override { return this; }
//   };
#pragma once

#include <functional>
#include <iosfwd>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

class AM_ViewControl;
class View_AbstractButtonActionProvider;

class View_ButtonAction {
public:
    // An action of the type is listed once, however many controls of that type offer it.
    enum class Scope { control, type };

    View_ButtonAction(const View_AbstractButtonActionProvider& provider, std::string actionName,
                      Scope scope, std::function<void()> operation)
        : provider_(provider),
          actionName_(std::move(actionName)),
          scope_(scope),
          operation_(std::move(operation)) {}

    const View_AbstractButtonActionProvider& getProvider() const { return provider_; }
    // As scripts spell it.
    const std::string& getActionName() const { return actionName_; }
    // As menus show it: the provider's name or type, ":" and the action's name.
    std::string getDisplayName() const;

    void executeAction() const { operation_(); }

private:
    const View_AbstractButtonActionProvider& provider_;
    std::string actionName_;
    Scope scope_;
    std::function<void()> operation_;
};

// A second base of the control that owns the actions.
class View_AbstractButtonActionProvider {
public:
    using Actions = std::vector<std::shared_ptr<const View_ButtonAction>>;

    const Actions& getButtonActions() const { return actions_; }
    std::string_view getProviderName() const;
    std::string_view getProviderTypeName() const;

protected:
    explicit View_AbstractButtonActionProvider(const AM_ViewControl& control) : control_(control) {}
    ~View_AbstractButtonActionProvider() = default;

    void offerButtonAction(std::string name, View_ButtonAction::Scope scope,
                           std::function<void()> operation);

private:
    const AM_ViewControl& control_;
    Actions actions_;
};

// A second base of a control that runs actions. An action leaves its list with its provider.
class View_ButtonActionClient {
public:
    using Action = std::weak_ptr<const View_ButtonAction>;

    void addButtonAction(Action action) { actions_.push_back(std::move(action)); }
    void toggleButtonAction(const Action& action);
    bool hasButtonAction(const Action& action) const;
    // What the editor's other controls offer, in the order of the tree and without duplicates.
    View_AbstractButtonActionProvider::Actions listOfferedActions() const;

protected:
    explicit View_ButtonActionClient(const AM_ViewControl& control) : control_(control) {}
    ~View_ButtonActionClient() = default;

    void executeButtonActions() const;
    // The records "buttonAction", whose value is "provider->action". An empty one takes all back.
    void setButtonActionProperty(std::string_view value);
    void outputButtonActions(std::ostream& script) const;

private:
    std::vector<Action>::const_iterator findAction(const Action& action) const;

    const AM_ViewControl& control_;
    std::vector<Action> actions_;
};

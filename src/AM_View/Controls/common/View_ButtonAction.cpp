/*
 * Connects buttons with operations that other controls offer by name. A provider owns its actions
 * through shared pointers, while a client keeps weak ones, so an action disappears from use when
 * its provider is destroyed. Clients get their actions from a menu built with listOfferedActions
 * or from script records, and outputButtonActions writes those records in the form that
 * setButtonActionProperty reads.
 */
#include "AM_View/Controls/common/View_ButtonAction.h"

#include "AM_STD/AM_Trace.h"
#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/drawing/AM_ScriptOutput.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewTree.h"

#include <set>

namespace {

constexpr std::string_view actionDelimiter = "->";

}  // namespace

std::string View_ButtonAction::getDisplayName() const {
    const std::string_view prefix =
        scope_ == Scope::type ? provider_.getProviderTypeName() : provider_.getProviderName();
    return std::string(prefix) + ':' + actionName_;
}

std::string_view View_AbstractButtonActionProvider::getProviderName() const {
    return control_.getName();
}

std::string_view View_AbstractButtonActionProvider::getProviderTypeName() const {
    return control_.getTypeName();
}

void View_AbstractButtonActionProvider::offerButtonAction(std::string name,
                                                          View_ButtonAction::Scope scope,
                                                          std::function<void()> operation) {
    // The action keeps a reference to this provider, and its operation may refer to the control as
    // well. Code that locks an action should not hold on to it beyond the call, since that
    // prolongs the action's life but not the provider's.
    actions_.push_back(
        std::make_shared<View_ButtonAction>(*this, std::move(name), scope, std::move(operation)));
}

auto View_ButtonActionClient::findAction(const Action& action) const
    -> std::vector<Action>::const_iterator {
    // Weak pointers cannot be compared directly, so both sides are locked and compared by address.
    // An expired action equals the first expired entry, as both lock to null.
    return std::ranges::find(actions_, action.lock(), [](const Action& own) { return own.lock(); });
}

bool View_ButtonActionClient::hasButtonAction(const Action& action) const {
    return findAction(action) != actions_.end();
}

void View_ButtonActionClient::toggleButtonAction(const Action& action) {
    if (hasButtonAction(action))
        actions_.erase(findAction(action));
    else
        addButtonAction(action);
}

View_AbstractButtonActionProvider::Actions View_ButtonActionClient::listOfferedActions() const {
    View_AbstractButtonActionProvider::Actions offered;
    std::set<std::string> displayNames;
    forEachViewControl(control_.viewMan().tree().getRootControl(), [&](AM_ViewControl& control) {
        const View_AbstractButtonActionProvider* provider = control.getButtonActionProvider();
        // The client's own control is recognised by its name, not its address, so a provider that
        // shares this name is left out too.
        if (!provider || provider->getProviderName() == control_.getName())
            return;
        for (const auto& action : provider->getButtonActions()) {
            // Two tables offering "next" with type scope both yield "Table:next", and the first
            // one met in the tree is listed. With control scope the names differ, as in
            // "left:next" and "right:next".
            if (displayNames.insert(action->getDisplayName()).second)
                offered.push_back(action);
        }
    });
    return offered;
}

void View_ButtonActionClient::executeButtonActions() const {
    for (const Action& listed : std::vector(actions_)) {  // one of them may delete the client
        // The lock keeps the action alive while it runs. An action whose provider was deleted by
        // an earlier one in the list fails to lock and is skipped.
        if (const auto action = listed.lock())
            action->executeAction();
    }
}

// Adds to the list and does not look for duplicates, so a record read twice makes the action run
// twice. The provider must already be in the tree, since its name is resolved here and not kept
// for later.
void View_ButtonActionClient::setButtonActionProperty(std::string_view value) {
    if (value.empty())
        return actions_.clear();
    const std::size_t delimiter = value.find(actionDelimiter);
    if (delimiter == std::string_view::npos) {
        AM_STD::trace(
            "View_ButtonActionClient::setButtonActionProperty no delimiter '->' found, will "
            "ignore: %s",
            value);
        return;
    }
    const std::string_view providerName = value.substr(0, delimiter);
    AM_ViewControl* control = control_.viewMan().tree().findControl(providerName);
    if (!control) {
        AM_STD::trace("Okay.. provider control with name %s totally not found..", providerName);
        return;
    }
    const View_AbstractButtonActionProvider* provider = control->getButtonActionProvider();
    if (!provider)
        return;
    for (const auto& action : provider->getButtonActions()) {
        // For "Table->next Page" the delimiter is at 5, so the action's name starts at 7.
        if (action->getActionName() == value.substr(delimiter + actionDelimiter.size()))
            addButtonAction(action);
    }
}

void View_ButtonActionClient::outputButtonActions(std::ostream& script) const {
    for (const Action& listed : actions_) {
        const auto action = listed.lock();
        if (!action)
            continue;
        const std::string_view provider = action->getProvider().getProviderName();
        const std::string& name = action->getActionName();
        // Reading splits at the first "->", so a name that contains one would come back cut in the
        // wrong place. Such an action is traced and not written.
        if (provider.find(actionDelimiter) == provider.npos &&
            name.find(actionDelimiter) == name.npos) {
            printRecord(script, "\nPROPERTY control='%s' name='buttonAction' id='0' value='%s->%s'",
                        control_.getName(), provider, name);
            continue;
        }
        AM_STD::trace(
            "ERROR! And the lord said: You shall not use \"->\" in your action or control names "
            "for that will be see as a separator in the script file! Now go forth and multiply..");
        AM_STD::trace("provider: %s", provider);
        AM_STD::trace("provider: %s", name);
    }
}

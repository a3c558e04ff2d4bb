/*
 * Provides and reads preset lists, spells folder names, and hides or limits what the browser's
 * views show. The functions keep no state of their own; they work on the list, control or value
 * that the caller passes.
 */
#include "AM_View/Controls/browser/BrowserSupport.h"

#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewPainter.h"
#include "presets/lists/LibraryDatabase.h"
#include "presets/lists/ModulePresetList.h"
#include "presets/lists/PresetTree.h"
#include "presets/lists/ShownPresets.h"

std::string provideListFor(AM_ViewMan& viewMan, const ParamInfo& parameter) {
    AM_View_Interface& viewInterface = viewMan.getViewInterface();
    const std::string name = parameter.longName;
    if (name == "Tuning")
        return viewInterface.getTuningListName(parameter);
    // The limit of 1 comes before the conversion, since a negative float has no defined value as
    // an unsigned size.
    ModulePresetList::provide(viewMan, name, parameter.shortName,
                              static_cast<std::size_t>(std::max(parameter.maxValue, 1.0f)));
    return name;
}

bool isLibraryIdle(const ModulePresetList& list) {
    return list.library().state() != LibraryState::scanned;
}

void leaveEmptyFolder(ModulePresetList& list) {
    const PresetFolder* shown = list.tree().findFileFolder(list.shown().getDisplayedFolderPath());
    // Stays put when the folder isn't found, when a listing is shown instead of a folder, or when
    // there are items to see.
    if (!shown || list.shown().isListing() || !list.shown().getDisplayedItems().empty())
        return;
    if (PresetFolder* filled = shown->findSubFolder(&PresetFolder::hasPresets))
        list.shown().showFolder(*filled);
}

std::string readCoreText(AM_ViewMan& viewMan, std::string_view parameter) {
    const AM_View_Interface& viewInterface = viewMan.getViewInterface();
    const ParamInfo* info = viewInterface.findParameterByName("PCore", parameter);
    return info ? viewInterface.getStringParameter(info->ParamID) : "";
}

std::string spellFolder(const AM_Presets::DbPath& folder) {
    if (folder.empty() || folder.isRoot())
        return folder.withForwardSlashes();
    const AM_Presets::DbPath parent = folder.parent();
    // Goes up to the folder just below the root, which gets no separator in front: "User" first,
    // then "User / Basses".
    return (parent.isRoot() ? "" : spellFolder(parent) + " / ") + std::string(folder.last());
}

bool showInBrowser(AM_ViewControl* control, bool shown) {
    if (!control)
        return false;
    // Hidden and now to be shown, or the reverse.
    const bool changes = control->hasState(ControlState::forcedHidden) == shown;
    control->setStateBits(ControlState::forcedHidden, !shown);
    // Showing the page has shown the children of a hidden control too.
    const AM_ViewControl* parent = control->getParentControl();
    // Hiding is repeated even without a change. Showing needs a visible parent, or the control
    // would appear on a hidden page.
    if (changes || !shown)
        control->setVisibleForLayer(shown && parent && parent->isVisible(false));
    if (changes)
        control->viewMan().painter().invalidateRect(control->getBounds());
    return changes;
}

float limitedSize(float size, float minimum, float maximum) {
    // Written so that NaN, which fails the comparison, gives the minimum. With limits 4 and 99, 2
    // gives 4 and 200 gives 99.
    return size > minimum ? std::min(size, maximum) : minimum;
}

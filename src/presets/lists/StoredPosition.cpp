// Reads the texts that name the browser's folders, and shows these.
#include "presets/lists/StoredPosition.h"

#include "presets/lists/LibraryDatabase.h"
#include "presets/lists/PresetTree.h"
#include "presets/lists/ShownPresets.h"

void StoredPosition::take(bool keepsRoot) {
    PresetFolder* const folder = findFolder();
    const bool isMissing = !folder && !getFolder().empty();
    isPending_ = !list_.library().canRead() || (isMissing && !list_.library().canWrite());
    if (!list_.library().canRead())
        return;

    PresetFolder* top = keepsRoot ? list_.tree().getDisplayRootFolder()
                                  : list_.tree().findFolder(DbPath(getCoreText("DFold")));
    if (!top)
        top = &list_.tree().getRoot();
    if (folder && folder->asFileFolder() && !folder->isWithin(*top))
        return;
    list_.tree().changeDisplayRoot(*top);
    PresetFolder* shown = list_.tree().findFolder(list_.shown().getDisplayedFolderPath());
    const bool userIsBrowsing = shown && !shown->isRoot() && !shown->asFileFolder();
    if (folder && folder != shown && !userIsBrowsing)
        list_.shown().showFolder(*folder);
}

// By its name alone, if it has moved.
PresetFolder* StoredPosition::findFolder() const {
    const DbPath place = getFolder();
    PresetFolder* const folder = list_.tree().findFolder(place);
    return folder || place.empty() ? folder
                                   : list_.tree().getRoot().findSubFolderByName(place.last(), true);
}

// A MIDI program tells its directory, any other state a folder of the tree.
AM_Presets::DbPath StoredPosition::getFolder() const {
    const std::string stored = getCoreText("PFold");
    const PresetFileFolder* folder =
        stored.starts_with('/') ? list_.tree().findFileFolder(Path(stored)) : nullptr;
    return folder ? folder->getDBPath() : DbPath(stored);
}

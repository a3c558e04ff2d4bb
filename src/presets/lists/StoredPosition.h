// The browser's position, as the instance's state names it.
#pragma once

#include "presets/lists/PresetListPart.h"

// The core texts "PFold" and "DFold" name the folder that was shown when the preset was loaded, and
// the display root. Both may have to wait until the tree holds the library's folders.
class StoredPosition : public PresetListPart {
public:
    explicit StoredPosition(ModulePresetList& list) : PresetListPart(list) {}

    // The browser goes there, unless the user is looking at a search, tags or the like. With
    // `keepsRoot` the display root stays.
    void take(bool keepsRoot);
    bool isPending() const { return isPending_; }
    void drop() { isPending_ = false; }
    // The folder that was shown.
    DbPath getFolder() const;

private:
    PresetFolder* findFolder() const;

    bool isPending_ = true;
};

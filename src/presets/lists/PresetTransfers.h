// Presets and folders to and from the clipboard or a drag.
#pragma once

#include "AM_View/transfer/AM_Clipboard.h"
#include "presets/lists/BackgroundJobs.h"
#include "presets/lists/PresetListPart.h"

class PresetTransfers : public PresetListPart {
public:
    explicit PresetTransfers(ModulePresetList& list) : PresetListPart(list) {}

    struct PasteInfo {
        std::uint32_t operations = AM_Clipboard::Operation::none;  // unpack, move, copy
        std::size_t count = 0;
        std::size_t inTargetCount = 0;
        std::size_t sameRootCount = 0;  // outside the target, on its volume
        std::size_t packedCount = 0;
        std::size_t outsideCount = 0;  // not from this library
        std::size_t targetCount = 0;   // the target itself
    };
    PasteInfo canPasteFromClipboard(PresetFolder& target, AM_Clipboard::Clipboard& clipboard) const;
    // Both give the new files and folders.
    Paths copyFromClipboard(PresetFolder& target, AM_Clipboard::Clipboard& clipboard);
    Paths moveFromClipboard(PresetFolder& target, AM_Clipboard::Clipboard& clipboard);
    void copyToClipboard(Paths files, AM_Clipboard::Clipboard& clipboard) const;
    // Tells the user about the first file that the list can't take.
    void reportDropProblems(const Paths& files) const;
    // Count what is dragged over a folder. They read the database, and are stopped before it goes.
    BackgroundJobs& dragCounts() { return dragCounts_; }

private:
    Paths transfer(PresetFolder& target, AM_Clipboard::Clipboard& clipboard, bool moves);

    BackgroundJobs dragCounts_;
};

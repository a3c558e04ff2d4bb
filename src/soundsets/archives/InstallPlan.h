// What the install of one soundset has to write, and which of the user's files are in its way.
#pragma once

#include "AM_Files/AM_DataFolder.h"
#include "AM_Files/AM_FileArchive.h"

#include <set>

namespace AM_FileArchive {

struct InstallPlan {
    enum class Action {
        none,  // the file is there already
        makeFolder,
        add,
        replace,  // after a backup where it is the user's work
        keep,     // a file that this title hasn't brought, or that only the user has changed
    };
    struct Entry {
        path name;  // in the archive
        path destination;
        Action action;
    };

    path dataFolder;  // in which the entries have their places
    std::vector<Entry> entries;
    std::set<std::string> moduleNames;  // of the modules that get presets
    bool isReceiptCurrent = false;      // of this revision, and of an install that has ended
    Checksums checksums;                // of what earlier installs have brought
    std::uint64_t numBytes = 0;         // of the files that are to be written
    std::vector<std::string> refusals;  // why entries are left out, a line for each reason

    bool hasWork() const;
    // Looks at the file that lies there now: since the plan was made, the user may have saved it,
    // or another edition's editor may have brought the same update.
    bool replacesUsersWork(const Entry& entry, const path& update) const;
};

// Reads the data folder and changes nothing in it. Throws when the soundset names no editions.
InstallPlan planInstall(Reader& reader, const ProductNames& plugin);

// Of the files that are the title's once the plan is carried out. Reads all of them in a folder, so
// see first whether there is room.
Checksums readChecksums(Reader& reader, const InstallPlan& plan);
// They join a list under this key of the receipt before the first file is written. It goes when an
// install ends; after those that were cut short, the next one knows by it what is ours.
inline constexpr const char* arrivingKey = "arriving";

// "Deep.qpf.bak", as the saver leaves them beside a preset.
bool isBackup(const path& name);

// 0 when the soundset names none.
std::int32_t getRevision(const Reader& reader);

}  // namespace AM_FileArchive

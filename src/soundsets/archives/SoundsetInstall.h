// The task that copies soundsets into the data folder, with backups and receipts.
#pragma once

#include "AM_Files/AM_DataFolder.h"
#include "AudioModulesFrame/description/AM_PluginDefinition.h"
#include "soundsets/archives/ThreadContext.h"

#include <set>

namespace AM_Presets {
class Database;
}

namespace AM_FileArchive {

class InstallThreadContext : public ThreadContext {
public:
    ProductNames plugin;
    ProcessDescription process;
    // May be null. Whoever starts the task calls its beginInstall; the worker ends that.
    std::shared_ptr<AM_Presets::Database> database;

    Paths replacedPresets;
    Paths newPresets;
    std::set<std::string> moduleNames;
    std::string lastTitle;
    std::optional<path> backupsFolder;  // set when files were moved to a folder in it
    int numWritten = 0;                 // files
    int errorCount = 0;
    std::string firstError;

    void countError(std::string message);

    // Tells the user of errors and backups, renews the lists and shows the last soundset.
    void finish(AM_ViewMan& viewMan) override;
    void abandon() override;
};

// Archives or folders; when one can't be opened, none is installed. At every moment each file of
// the data folder is whole or absent, and a file of the user's is at its place or in the backups.
void installArchives(const Paths& sources, InstallThreadContext& context);

}  // namespace AM_FileArchive

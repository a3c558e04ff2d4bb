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

// What the user has to hear of an install.
struct InstallNews {
    std::optional<path> backupsFolder;  // set when files were moved to a folder in it
    Paths keptFiles;                    // the user's, which the soundset has other ones for
    int errorCount = 0;
    std::string firstError;

    void tell(AM_ViewMan& viewMan) const;
};

class InstallThreadContext : public ThreadContext, public InstallNews {
public:
    ProductNames plugin;
    ProcessDescription process;
    // May be null. Whoever starts the task calls its beginInstall; the worker ends that.
    std::shared_ptr<AM_Presets::Database> database;

    Paths replacedPresets;
    Paths newPresets;
    std::set<std::string> editions;  // that got presets
    std::set<std::string> moduleNames;
    std::string lastTitle;
    int numWritten = 0;  // files

    void countError(std::string message);
    // The worker's last act. Where the editor has gone, the next one tells the news.
    void end();

    // Tells the news, renews the lists and shows the last soundset.
    void finish(AM_ViewMan& viewMan) override;
    void abandon() override;

private:
    void tellNextEditor();

    std::atomic<bool> hasEnded_ = false;
    std::atomic<bool> isTold_ = false;
};

// Archives or folders; when one can't be opened, none is installed. At every moment each file of
// the data folder is whole or absent, and a file of the user's is at its place or in the backups.
// Only what an earlier install of the title has brought goes there; other files of the user's stay.
void installArchives(const Paths& sources, InstallThreadContext& context);

}  // namespace AM_FileArchive

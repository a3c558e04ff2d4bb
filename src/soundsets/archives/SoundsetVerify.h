// The check of soundsets before they are packed, and its report beside each of them.
#pragma once

#include "soundsets/archives/SoundsetCheck.h"
#include "soundsets/archives/ThreadContext.h"

namespace AM_FileArchive {

class VerifyThreadContext : public PackThreadContext {
public:
    SoundsetCheck::Modules modules;
    bool isVerifyOnly = true;  // then also the reports without problems are shown
    Paths reportsToShow;

    // Opens them in the user's text viewer.
    void finish(AM_ViewMan& viewMan) override;
};

// Writes "Pads.tolvane-soundset-log.txt" beside "Pads". True when no source has a problem.
bool verifySoundArchive(const Paths& sources, VerifyThreadContext& context);

}  // namespace AM_FileArchive

// The task that turns soundset folders into archives.
#pragma once

#include "soundsets/archives/SoundsetVerify.h"

namespace AM_FileArchive {

// Each source, a folder or an archive, into an archive of its name, beside it or in the given
// folder. Hidden entries are left out. An archive that is replaced goes to the trash once the new
// one is whole. True when all were packed.
bool packArchives(Kind kind, const Paths& sources, const std::optional<path>& folder,
                  PackThreadContext& context);

// Packs only when no source has a problem.
void verifyAndPack(Kind kind, const Paths& sources, VerifyThreadContext& context);

}  // namespace AM_FileArchive

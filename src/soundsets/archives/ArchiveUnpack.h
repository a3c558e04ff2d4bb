// The task that turns archives into folders.
#pragma once

#include "soundsets/archives/ThreadContext.h"

namespace AM_FileArchive {

// Each into a folder of its name less two extensions, beside it or in the given folder. A folder
// that is replaced goes to the trash. After a failure the next entry or archive follows.
void unpackArchives(const Paths& archives, const std::optional<path>& folder,
                    PackThreadContext& context);

}  // namespace AM_FileArchive

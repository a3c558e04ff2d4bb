// Whether a soundset was made for the running plug-in.
#pragma once

#include "AM_Files/AM_FileArchive.h"

struct ProcessDescription;

namespace AM_FileArchive {

// The reason for a refusal goes to the trace, and to the caller who wants it. The reader needs no
// more than its configuration.
bool isCompatible(const Reader& reader, const ProcessDescription& plugin,
                  std::string* reason = nullptr);

// "Vantor-1 Pads_NKS_Previews.zip", which holds nothing but previews and has no configuration.
bool isNksPreviewsArchive(const Reader& reader, std::string_view subProduct);

}  // namespace AM_FileArchive

// The automatable parameters as hosts list them.
#pragma once

#include "Projects/Vantor/common/ProductRecords.h"

#include <string>

// The text that ships as the edition's "publicparams" file. Songs store the numbers at the front of
// its lines: what is released keeps its line for ever, and new parameters follow at the end.
std::string listPublicParameters(Edition edition);

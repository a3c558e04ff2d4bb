// The automatable parameters as hosts list them, and the names that people read.
#pragma once

#include "Projects/Vantor/common/ProductRecords.h"

#include <string>

class AM_AudioMan;

// The text that ships as the edition's "publicparams" file. Songs store the numbers at the front of
// its lines: what is released keeps its line for ever, and new parameters follow at the end.
std::string listPublicParameters(Edition edition);

// While the engine builds its table of parameters.
void setDisplayNames(AM_AudioMan& engine, Edition edition);

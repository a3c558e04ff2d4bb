// The sounds with which new instances start.
#pragma once

#include "Projects/Vantor/common/ProductRecords.h"

#include <cstddef>
#include <string>

// Vantor-1M has none: it starts with the defaults of its parameters.
size_t countBuiltInPresets(Edition edition);
std::string getBuiltInPreset(Edition edition, size_t index);

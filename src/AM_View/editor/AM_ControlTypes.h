// The table of all control types that a skin may name.
#pragma once

#include "AM_View/core/AM_ControlType.h"

// In the order in which the GUI editor offers them.
std::span<const AM_ControlTableRow> builtInControlTypes();

// Reads the numbers that users type and hosts hand back, in every form that value texts have.
#pragma once

#include "AudioModulesFrame/basics/AM_Types.h"

#include <optional>
#include <string_view>

// "1.50kHz" is 1500 for a parameter in hertz, "70:30" is 30 for a mix, "C4" is 60 for a note. A
// comma counts as a decimal point; what stands behind the number and is no unit is ignored.
std::optional<double> AM_parseValue(std::string_view text, UnitType unit);

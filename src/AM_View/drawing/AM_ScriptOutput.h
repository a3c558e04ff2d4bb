// Writing the records of a setup script.
#pragma once

#include "AM_STD/AM_Format.h"

#include <iosfwd>
#include <string>
#include <string_view>

// Stands for no colour and no graphic, so that neither may be called like this.
inline constexpr std::string_view emptySlotName = "none";

// With so many decimals, or with six where those would read back as another number.
std::string toScriptNumber(double number, int decimals = 2);

void printRecordArguments(std::ostream& script, std::string_view pattern,
                          AM_STD::Arguments arguments);

// Writes by a pattern of AM_Format.h, in which a plain %f has two decimals whatever the locale.
// Quotes, equal signs, line ends and comment marks in the arguments are written as AM_ScriptLine
// reads them back, so that no text can break its record.
template <typename... Args>
void printRecord(std::ostream& script, std::string_view pattern, const Args&... args) {
    const AM_STD::Argument list[] = {AM_STD::Argument(args)..., AM_STD::Argument(0)};
    printRecordArguments(script, pattern, {list, sizeof...(Args)});
}

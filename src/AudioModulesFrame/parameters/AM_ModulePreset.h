// Which modules a module preset holds, and how it names them.
#pragma once

#include <cstdint>
#include <string_view>

class AM_AudioObject;

// True for the module of that number and for everything below it.
bool isWithinModule(const AM_AudioObject& module, int32_t moduleID);

// "Env" for "Env2": a preset of one member of a family fits them all.
std::string_view getModuleFamily(std::string_view shortName);

// Lets long lists be sorted as naturalCompare would, reading each name only once.
#pragma once

#include <string>
#include <string_view>

// Two such keys compare byte by byte as their names do by naturalCompare.
std::string naturalSortKey(std::string_view name);

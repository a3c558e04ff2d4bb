// The tables of the preset database, and their upgrade from older versions.
#pragma once

#include "presets/basics/AM_Sqlite.h"

namespace AM_Presets {

enum class SchemaFound {
    none = 0,
    outdated = 1,  // the presets are gone and need a scan; their marks wait for it
    current = 2,
};

// Creates what is missing. Several processes may do so at once.
SchemaFound setUpSchema(const AM_Sqlite::Connection& connection, const std::filesystem::path& file);

// Those that no scan can fill.
void createLastingTables(const AM_Sqlite::Connection& connection);

}  // namespace AM_Presets

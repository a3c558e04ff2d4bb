// Keeps or builds the tag database: the tags, their NKS mapping and the predefined searches.
#pragma once

#include "presets/basics/AM_Sqlite.h"

#include <filesystem>

namespace AM_Tags {

struct TagDatabase {
    enum class Origin {
        withoutDefinition = 0,  // it holds junk and one favourite set
        built = 1,
        kept = 2,
    };

    AM_Sqlite::Connection connection;
    Origin origin;
};

// The file is the definition's path with "db" appended, and is built anew when the definition, the
// NKS map or the predefined searches are newer. A definition with an error is traced and leaves the
// earlier file in use; where the file can't be written, the database lives in memory.
TagDatabase createTagDatabase(const std::filesystem::path& definition,
                              const std::filesystem::path& nksMap);

// "Vantor-1" for the library's files "Vantor-1_Presets.tags" and "Vantor-1_Presets.presetsdb".
std::string productOfLibraryFile(const std::filesystem::path& file);

// Fills the NKS tables of a tag database. Faulty lines are traced, left out and counted.
int readNksMap(const std::filesystem::path& file, const AM_Sqlite::Connection& tagDatabase);

}  // namespace AM_Tags

// Where the folders of a soundset go in the data folder.
#pragma once

#include "AM_Files/AM_DataFolder.h"

#include <filesystem>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace FolderMap {

enum class Placement {
    shared,                // one folder for all editions
    perSubProduct,         // the archive holds a folder per edition
    previewsPerSubProduct  // the same, each file in a ".previews" folder beside its preset
};

struct ContentFolder {
    std::string_view name;  // at the top of a soundset
    FolderKind kind;
    FolderDomain domain;
    Placement placement;
};
std::span<const ContentFolder> contentFolders();

// A content folder and its place for one edition.
struct Row {
    ContentFolder content;
    std::filesystem::path target;
    std::string subProduct;
};

// Appends the row of one content folder; nothing but a trace line when it has no place.
void mapSubDirectory(std::vector<Row>& rows, const ContentFolder& content, std::string_view maker,
                     std::string_view product, std::string_view subProduct);

// Every content folder for every edition. Nothing is created.
std::vector<Row> mapAll(std::string_view maker, std::string_view product,
                        const std::vector<std::string>& subProducts);

// The target folder of an archive's entry, and the entry's path below it. Nothing for entries that
// are not installed.
std::optional<std::pair<std::filesystem::path, std::filesystem::path>> map(
    const std::vector<Row>& rows, const std::filesystem::path& entry,
    const std::vector<std::string>& subProducts, bool installNks);

}  // namespace FolderMap

// Finds the data folder and everything that lies in it, and the user's own folders.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

enum class FolderKind : int {
    data = 0,
    presets = 1,  // "Presets" or "UserPresets" by domain, then the sub-product
    modules = 2,
    nks = 3,
    metaAssignment = 4,
    tuneFiles = 5,
    ccMaps = 6,
    documents = 7,  // the user's, or the public ones by domain
    support = 8,
    desktop = 11,
    documentation = 12,
    downloads = 13,
    presetDatabase = 14,
    wavetables = 15,
    nksPreviews = 16,
    backups = 19,
    receipts = 20,
    pluginFile = 21,  // the library file itself
    themes = 22,
    locale = 23,
    midiPrograms = 24,
    samples = 25,
};

enum class FolderDomain : int { user = 0, common = 1 };

enum class CreationMode : int {
    create = 0,      // a missing folder is created with its parents
    mustExist = 1,   // a missing folder gives no path
    asPathOnly = 2,  // the path comes back whether it exists or not
};

// The three names that select a product's folders, from an instance's ProcessDescription.
struct ProductNames {
    std::string maker;
    std::string product;
    std::string subProduct;  // the edition
};

// The folder of a kind. Looked up afresh on every call, so it follows what the user moves. Any
// thread but the audio thread; never throws.
std::optional<std::filesystem::path> SFindDirectory(FolderKind kind, FolderDomain domain,
                                                    std::string_view maker,
                                                    std::string_view product,
                                                    std::string_view subProduct,
                                                    CreationMode mode = CreationMode::create);
inline std::optional<std::filesystem::path> SFindDirectory(
    FolderKind kind, FolderDomain domain, const ProductNames& names,
    CreationMode mode = CreationMode::create) {
    return SFindDirectory(kind, domain, names.maker, names.product, names.subProduct, mode);
}

// The folder of one module's presets, created when missing.
std::optional<std::filesystem::path> SFindModuleDirectory(FolderDomain domain,
                                                          std::string_view maker,
                                                          std::string_view product,
                                                          std::string_view subProduct,
                                                          std::string_view moduleName);

// Lets the user point at the data folder and remembers the choice; true when a new one was stored.
// Main thread. Without dialogs the answer is false. The support address helps where storing fails.
bool askForDataFolder(const ProductNames& names, std::string_view supportAddress);

// The data folder that the user's settings name, when it isn't there and no other is found.
// Perhaps its disk isn't connected.
std::optional<std::filesystem::path> findMissingDataFolder(std::string_view product);

// Stores the path of a valid data folder in the user's settings, where the next lookup finds it.
bool writeDataPathToRegistry(std::string_view product, const std::filesystem::path& dataFolder);

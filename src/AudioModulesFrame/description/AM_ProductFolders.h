// The data folder's lookups for callers that hold an instance's description.
#pragma once

#include "AM_Files/AM_DataFolder.h"
#include "AudioModulesFrame/description/AM_PluginDefinition.h"

inline ProductNames productNames(const ProcessDescription& description) {
    return {description.makerName, description.productName, description.subProductName};
}

// Without a description only the user's own folders and the plug-in file are found.
inline std::optional<std::filesystem::path> getDataFolderPath(
    FolderKind kind, FolderDomain domain, const ProcessDescription* description,
    CreationMode mode = CreationMode::create) {
    return SFindDirectory(kind, domain, description ? productNames(*description) : ProductNames{},
                          mode);
}

inline bool askForDataFolder(const ProcessDescription& description) {
    const PluginDefinition* definition = findPluginDefinition(description.subProductName);
    return askForDataFolder(productNames(description), definition ? definition->supportUrl : "");
}

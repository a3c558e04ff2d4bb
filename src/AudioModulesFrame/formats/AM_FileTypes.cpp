#include "AudioModulesFrame/formats/AM_FileTypes.h"

#include "AM_STD/AM_Characters.h"

namespace AM_Clipboard {

namespace {

constexpr TypeInfo types[] = {
    {Type::file, "File", "", Type::none, false},
    {Type::folder, "Folder", "", Type::none, false},
    {Type::packedFolder, "Packed Folder", ".zip", Type::zipArchive, true},
    {Type::zipArchive, "ZIP Archive", ".zip", Type::none, false},
    {Type::preset, "Preset", "", Type::none, true},
    {Type::patch, "Patch", "", Type::preset, true},
    {Type::nativePatch, "Native Patch", "", Type::patch, true},
    {Type::modulePreset, "Module Preset", ".qpf", Type::preset, true},
    {Type::tolvanePreset, "Tolvane Preset", ".qpf", Type::patch, true},
    {Type::vst2Preset, "VST2 Preset", ".fxp", Type::nativePatch, true},
    {Type::vst3Preset, "VST3 Preset", ".vstpreset", Type::nativePatch, true},
    {Type::audioUnitPreset, "Audio Unit Preset", ".aupreset", Type::nativePatch, true},
    {Type::nksPreset, "NKS Preset", "", Type::nativePatch, true},
    {Type::nksSynthPreset, "NKS Synth Preset", ".nksf", Type::nksPreset, true},
    {Type::nksEffectPreset, "NKS Effekt Preset", ".nksfx", Type::nksPreset, true},
    {Type::tuning, "Tuning", ".tun", Type::text, false},
    {Type::midiFile, "MIDI File", ".mid,.midi", Type::none, false},
    {Type::favourites, "Favourites", ".tolvane-fav", Type::json, true},
    {Type::soundset, "Soundset", ".tolvane-soundset", Type::none, true},
    {Type::zrmScript, "ZRM Script", ".zrm", Type::text, false},
    {Type::svgImage, "SVG Image", ".svg", Type::xml, false},
    {Type::wavAudio, "Wav Audio", ".wav", Type::none, false},
    {Type::text, "Text", ".txt,.text", Type::none, false},
    {Type::xml, "XML", ".xml", Type::text, false},
    {Type::json, "JSON", ".json", Type::text, false},
    {Type::privateText, "Private", "", Type::text, false},
    {Type::product, "Product", "", Type::privateText, false},
    {Type::subProduct, "Sub-Product", "", Type::privateText, false},
    {Type::shortModuleType, "Short-Module-Type", "", Type::privateText, false},
    {Type::folderDatabasePath, "FolderDBPath", "", Type::privateText, false},
    {Type::shortModuleName, "Short-Module-Name", "", Type::privateText, false},
};

}  // namespace

const TypeInfo* findTypeInfo(Type type) {
    const auto index = static_cast<std::size_t>(type) - 1;  // none becomes the largest number
    return index < std::size(types) ? &types[index] : nullptr;
}

bool isKindOf(Type type, Type base) {
    while (type != base) {
        const TypeInfo* info = findTypeInfo(type);
        if (!info || info->parent == Type::none)
            return false;
        type = info->parent;
    }
    return true;
}

std::optional<Type> detectFileType(const std::filesystem::path& file, std::optional<Type> base) {
    const std::string extension = file.extension().string();
    if (extension.empty())
        return std::nullopt;
    for (const TypeInfo& info : types)
        if (AM_STD::listsPart(info.extensions, ",", extension) &&
            (!base || isKindOf(info.type, *base)))
            return info.type;
    return std::nullopt;
}

}  // namespace AM_Clipboard

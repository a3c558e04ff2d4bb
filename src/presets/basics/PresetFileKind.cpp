// The table of preset file kinds.
#include "presets/basics/PresetFileKind.h"

#include <algorithm>

namespace AM_Presets {

namespace {

struct FileKindRow {
    PresetFileKind kind;
    std::string_view extension;
    std::string_view suffix;
    bool isIndexed;
};
constexpr FileKindRow fileKinds[] = {
    {PresetFileKind::native, ".qpf", "", true},
    {PresetFileKind::nks, ".nksf", " (NKS)", false},
    {PresetFileKind::audioUnit, ".aupreset", " (AU)", true},
    {PresetFileKind::vst2, ".fxp", " (VST)", true},
    {PresetFileKind::vst3, ".vstpreset", " (VST3)", true},
    {PresetFileKind::nksEffect, ".nksfx", " (NKSFX)", false},
    {PresetFileKind::aax, ".tfx", " (TFX)", true},
};

const FileKindRow* findFileKind(std::string_view extension) {
    if (extension.starts_with('.'))
        extension.remove_prefix(1);
    const auto row = std::ranges::find_if(
        fileKinds, [&](const FileKindRow& each) { return each.extension.substr(1) == extension; });
    return row == std::end(fileKinds) ? nullptr : row;
}

}  // namespace

PresetFileKind presetFileKind(const std::filesystem::path& item) {
    const FileKindRow* row =
        findFileKind((item.has_extension() ? item.extension() : item).native());
    return row && row->isIndexed ? row->kind : PresetFileKind::none;
}

std::string_view presetExtensionForKind(PresetFileKind kind) {
    const auto row = std::ranges::find(fileKinds, kind, &FileKindRow::kind);
    return row == std::end(fileKinds) ? std::string_view() : row->extension;
}

bool isPresetExtension(std::string_view extension) {
    return findFileKind(extension) != nullptr;
}

std::string_view displaySuffix(std::string_view extension) {
    if (const FileKindRow* row = findFileKind(extension))
        return row->suffix;
    return extension == ".tun" ? std::string_view() : extension;
}

bool isOrdinaryFileName(const std::filesystem::path& file) {
    return !file.filename().native().starts_with("._");
}

bool isListedFileName(const std::filesystem::path& file) {
    return isOrdinaryFileName(file) && file.filename() != startUpPresetFile;
}

}  // namespace AM_Presets

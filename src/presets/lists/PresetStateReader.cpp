// The containers in which hosts keep presets. No size or offset in them is trusted.
#include "presets/lists/PresetStateReader.h"

#include "AM_Files/AM_FileView.h"
#include "AM_STD/AM_ByteOrder.h"
#include "AM_STD/AM_TraceFormat.h"
#include "AudioModulesFrame/formats/AM_Parser.h"
#include "AudioModulesFrame/formats/AM_PresetFileReader.h"
#include "AudioModulesFrame/formats/AM_PresetLines.h"
#include "AudioModulesFrame/formats/Vst2File.h"
#include "AudioModulesFrame/hosts/AM_PluginIdentifiers.h"

#include <algorithm>

namespace {

struct PresetContainer {
    const std::filesystem::path& file;
    std::string_view bytes;
    std::uint32_t pluginCode;
};

// Throws for what lies beyond the end.
std::string_view bytesAt(std::string_view bytes, std::uint64_t offset, std::uint64_t size) {
    if (offset > bytes.size() || size > bytes.size() - offset)
        throw std::runtime_error("the file is cut short");
    return bytes.substr(offset, size);
}

std::string_view bytesBehind(std::string_view bytes, std::size_t headerSize) {
    return bytes.substr(bytesAt(bytes, 0, headerSize).size());
}

std::uint64_t littleEndianAt(std::string_view bytes, std::uint64_t offset, std::size_t size) {
    return AM_STD::readLittleEndian(bytesAt(bytes, offset, size));
}

std::string loadNativePreset(const PresetContainer& preset) {
    return std::string(preset.bytes);
}

std::string loadFxpPreset(const PresetContainer& preset) {
    constexpr std::size_t headerSize = 60;
    const std::optional<Vst2File> program = readVst2File(preset.bytes);
    if (program && !program->isComplete)
        throw std::runtime_error("the file is cut short");
    return std::string(program ? program->state : bytesBehind(preset.bytes, headerSize));
}

// A header that points to a list of chunks, each with its id, its offset and its size.
std::string loadVstPreset(const PresetContainer& preset) {
    constexpr std::size_t idSize = 4, countSize = 4, numberSize = 8;
    constexpr std::size_t listOffsetPosition = 40;
    constexpr std::size_t entrySize = idSize + 2 * numberSize;
    constexpr std::size_t ownPrefixSize = 4, vst2WrapperSize = 176;

    const std::uint64_t list = littleEndianAt(preset.bytes, listOffsetPosition, numberSize);
    if (!preset.bytes.starts_with("VST3") || bytesAt(preset.bytes, list, idSize) != "List")
        throw std::runtime_error("it has no list of chunks");
    std::string_view entries =
        bytesAt(preset.bytes, list + idSize + countSize,
                entrySize * littleEndianAt(preset.bytes, list + idSize, countSize));
    for (; !entries.empty(); entries.remove_prefix(entrySize)) {
        if (!entries.starts_with("Comp"))
            continue;
        const std::string_view state =
            bytesAt(preset.bytes, littleEndianAt(entries, idSize, numberSize),
                    littleEndianAt(entries, idSize + numberSize, numberSize));
        return std::string(
            bytesBehind(state, state.starts_with("VstW") ? vst2WrapperSize : ownPrefixSize));
    }
    throw std::runtime_error("it has no component state");
}

std::string loadNksPreset(const PresetContainer& preset) {
    return AM_readForeignPreset(preset.file, preset.pluginCode);
}

std::string loadTfxPreset(const PresetContainer& preset) {
    constexpr std::size_t headerSize = 56, fieldSize = 4;
    const std::pair<std::string_view, std::uint64_t> fields[] = {
        {"filesize", preset.bytes.size()},        {"version", 1},
        {"manufacturer", AM_aaxManufacturerCode}, {"product", AM_aaxProductCode},
        {"pluginID", preset.pluginCode},          {"chunk ID", AM_aaxChunkCode}};
    std::size_t offset = 0;
    for (const auto& [name, expected] : fields) {
        const std::string_view field = bytesAt(preset.bytes, offset, fieldSize);
        if (const std::uint64_t found = AM_STD::readBigEndian(field); found != expected)
            throw std::runtime_error(
                fmt::format("{} mismatch. expected: {} header: {}.", name, expected, found));
        offset += fieldSize;
    }
    return std::string(bytesBehind(preset.bytes, headerSize));
}

struct PresetLoader {
    std::string_view extension;
    std::string (*load)(const PresetContainer&);
};
constexpr PresetLoader presetLoaders[] = {
    {".qpf", loadNativePreset}, {".fxp", loadFxpPreset},   {".vstpreset", loadVstPreset},
    {".nksf", loadNksPreset},   {".nksfx", loadNksPreset}, {".tfx", loadTfxPreset},
};

}  // namespace

std::optional<std::string> readPresetState(const std::filesystem::path& file,
                                           std::uint32_t pluginCode) {
    try {
        const auto loader =
            std::ranges::find(presetLoaders, file.extension().native(), &PresetLoader::extension);
        if (loader == std::end(presetLoaders))
            throw std::runtime_error("presets of this format can't be loaded");
        const AM_FileView::Buffer bytes = AM_FileView::FileMap::open(file);
        std::string state = loader->load({file, bytes.text(), pluginCode});
        if (!AM_isPresetFile(state))
            throw std::runtime_error("it holds no preset");
        return state;
    } catch (const std::exception& error) {
        AM_STD::traceFormat("Error reading {}: {}", file, error.what());
        return std::nullopt;
    }
}

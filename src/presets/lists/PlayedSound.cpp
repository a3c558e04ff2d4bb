// Reads the values of preset texts, and compares them one by one.
#include "presets/lists/PlayedSound.h"

#include "AM_View/core/AM_View_Interface.h"
#include "AudioModulesFrame/formats/AM_PresetLines.h"
#include "AudioModulesFrame/formats/AM_PresetMeta.h"

#include <algorithm>
#include <charconv>
#include <cmath>

namespace {

// Of the core's parameters, only these are heard.
constexpr std::string_view soundingCoreParameters[] = {"SBase", "Swing", "STrig"};

bool isHeard(const ParamInfo& info, std::string_view module) {
    constexpr uint32_t ignored = ParamFlag::instanceSetting | ParamFlag::readOnly;
    return !info.hasFlag(ignored) && info.isInPresets() && info.kind != ParamKind::meter &&
           (module != "PCore" ||
            std::ranges::count(soundingCoreParameters, std::string_view(info.shortName)) > 0);
}

BinaryRecords readRecords(std::string_view preset) {
    constexpr std::size_t mostBytes = 32'000'000;
    constexpr std::string_view mark = "$$$$";
    const std::size_t found = preset.rfind(mark);
    auto bytes = found == preset.npos
                     ? std::nullopt
                     : decodeBinaryChunk(preset.substr(found + mark.size()), mostBytes);
    return bytes ? BinaryRecords(std::move(*bytes)) : BinaryRecords();
}

// Records of one value may differ in the zeros at their end.
std::string textOf(std::span<const std::byte> record) {
    std::string text(reinterpret_cast<const char*>(record.data()), record.size());
    text.erase(text.find_last_not_of('\0') + 1);
    return text;
}

// "100" is "100.00". Nothing for the name of a choice.
std::optional<float> readNumber(const std::string& text) {
    float number = 0.0f;
    const char* const end = text.data() + text.size();
    const auto [stop, error] = std::from_chars(text.data(), end, number);
    return error == std::errc() && stop == end ? std::optional(number) : std::nullopt;
}

}  // namespace

PlayedSound::PlayedSound(AM_View_Interface& engine, Extent extent)
    : engine_(engine),
      extent_(extent),
      values_(readValues(engine.getModuleStateInfo(mainPresetListName))) {}

// Any load leaves locked knobs alone, a MIDI program also the values of modules that are off.
bool PlayedSound::isLoaded(const ParamInfo& info) const {
    return !info.hasFlag(ParamFlag::locked) && engine_.isModuleActive(info.moduleID);
}

// Empty for a preset with a script, whose result only a load would show.
PlayedSound::Values PlayedSound::readValues(std::string_view preset) const {
    const std::string_view body = readPresetMeta(preset).body;
    BinaryRecords records = readRecords(body);
    Values values;
    std::string module;
    PresetLines lines(body);
    for (auto item = lines.next(); item != PresetLines::Item::end; item = lines.next()) {
        if (item == PresetLines::Item::script)
            return {};
        const std::string_view name = lines.getName(), value = lines.getValue();
        if (name == "#cm")
            module = value;
        const ParamInfo* info =
            name.starts_with('#') ? nullptr : engine_.findParameterByName(module, name);
        if (!info || !isHeard(*info, module) || (extent_ == Extent::loaded && !isLoaded(*info)))
            continue;
        int32_t record = -1;
        if (info->kind == ParamKind::complex)
            std::from_chars(value.data(), value.data() + value.size(), record);
        values[info->ParamID] =
            info->kind == ParamKind::complex
                ? textOf(records.findBinaryChunk(record, info->hasFlag(ParamFlag::byteData)))
                : std::string(value);
    }
    return values;
}

// What a preset doesn't name takes its default, which only numbers have.
bool PlayedSound::isAlike(int parameter, const std::string& played, const std::string* held) const {
    const ParamInfo& info = *engine_.getParamInfo(parameter);
    const auto number = info.kind == ParamKind::complex ? std::nullopt : readNumber(played);
    const auto other = held ? readNumber(*held) : std::optional(info.defaultValue);
    constexpr float rounding = 0.006f;
    if (number && other)
        return std::abs(*number - *other) < rounding;
    return !held || *held == played;
}

bool PlayedSound::isHeldBy(std::string_view preset) const {
    const Values held = readValues(preset);
    return !held.empty() && std::ranges::all_of(values_, [&](const auto& played) {
        const auto found = held.find(played.first);
        return isAlike(played.first, played.second, found == held.end() ? nullptr : &found->second);
    });
}

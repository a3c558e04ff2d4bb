#include "AudioModulesFrame/formats/AM_PresetMeta.h"

#include "AM_Files/AM_String.h"
#include "AM_STD/AM_Text.h"

#include <algorithm>

namespace {

struct MetaKey {
    std::string_view text;
    bool isPlainText;  // written with escapes, and in the old code page where the block says so
};
// By MetaText.
constexpr MetaKey keys[numMetaTexts] = {
    {"Bank:", true},        {"Author:", true},    {"Description:", true}, {"Usage:", true},
    {"Categories:", false}, {"Features:", false}, {"Character:", false}};

constexpr std::string_view marker = "/*@Meta";
constexpr std::string_view oldMarker = "/*@meta";  // of presets with Windows-1252 texts

std::string unescape(std::string_view text) {
    std::string result;
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] != '\\' || i + 1 == text.size()) {
            result += text[i];
            continue;
        }
        const char letter = text[++i];
        result += letter == 'n' ? '\n' : letter == 'r' ? '\r' : letter == 't' ? '\t' : letter;
    }
    return result;
}

// The text in single quotes that comes next; nothing when something else does. Moves behind it.
std::optional<std::string_view> readQuoted(std::string_view text, size_t& position,
                                           bool isEscaped) {
    size_t start = position;
    while (start < text.size() && static_cast<unsigned char>(text[start]) <= ' ')
        ++start;
    if (start == text.size() || text[start] != '\'')
        return std::nullopt;
    size_t end = ++start;
    while (end < text.size() && text[end] != '\'')
        end += text[end] == '\\' ? 2 : 1;
    if (end >= text.size())
        return std::nullopt;
    // Among tags, which are written as they stand, the last quote of the line closes.
    if (!isEscaped)
        end = text.substr(0, text.find_first_of("\r\n", end)).rfind('\'');
    position = end + 1;
    return text.substr(start, end - start);
}

}  // namespace

std::string escapeMetaText(std::string_view text) {
    std::string escaped = AM_STD::escapeString(text);
    for (size_t end = 0; (end = escaped.find("*/", end)) != escaped.npos;)
        escaped.insert(++end, 1, ' ');
    return escaped;
}

std::string writePresetMeta(const std::array<std::string_view, numMetaTexts>& texts) {
    std::string block;
    for (size_t i = 0; i < numMetaTexts; ++i) {
        if (texts[i].empty())
            continue;
        block += keys[i].text;
        block += "\n'";
        block += keys[i].isPlainText ? escapeMetaText(texts[i]) : std::string(texts[i]);
        block += "'\n\n";
    }
    return block.empty() ? block : std::string(marker) + "\n\n" + block + "*/\n\n";
}

// Keys count outside of quotes only: a description may well contain "Character:".
PresetMetaBlock readPresetMeta(std::string_view text) {
    PresetMetaBlock block{.texts = {}, .body = text};
    const bool isOld = text.starts_with(oldMarker);
    size_t position = std::min(text.find(marker.substr(2)), text.find(oldMarker.substr(2)));
    if (position == text.npos)
        return block;

    bool foundAny = false;
    while (position < text.size() && !text.substr(position).starts_with("*/")) {
        const std::string_view rest = text.substr(position);
        const auto key =
            std::ranges::find_if(keys, [=](MetaKey each) { return rest.starts_with(each.text); });
        if (key == std::end(keys)) {
            ++position;
            continue;
        }
        position += key->text.size();
        const std::optional<std::string_view> value = readQuoted(text, position, key->isPlainText);
        std::optional<std::string>& target = block.texts[key - std::begin(keys)];
        if (!value || target)
            continue;
        foundAny = true;
        target = unescape(*value);
        if (isOld && key->isPlainText)
            target = AM_STD::convertToUTF8(*target, AM_STD::CodePage::windows1252);
    }
    if (foundAny)
        block.body = text.substr(std::min(position + 2, text.size()));
    return block;
}

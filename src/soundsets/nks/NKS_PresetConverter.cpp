// Turns a meta block's texts into a comment, and its tags into NKS types and modes.
#include "soundsets/nks/NKS_PresetConverter.h"

#include "AM_Files/AM_String.h"
#include "AM_STD/AM_TraceFormat.h"
#include "AudioModulesFrame/formats/AM_PresetMeta.h"

#include <algorithm>

namespace NKS_PresetConverter {

namespace {

using Texts = std::vector<std::string>;
using Category = NKS_Mapping::Category;

// Features steer both the types and the modes, characters the modes alone.
struct PresetTags {
    std::vector<Category> categories;
    Texts features;
    Texts characters;
};

std::string metaValue(const PresetMetaBlock& meta, MetaText key) {
    return meta.texts[static_cast<std::size_t>(key)].value_or("");
}

Texts splitList(std::string_view text, char separator) {
    return AM_STD::trimAll(AM_STD::splitEscaped(text, separator), true);
}

// A carriage return stays only where it makes a pair with a line feed.
std::string normaliseLineBreaks(const std::string& text) {
    // The tests read the untouched text while the changes go into a copy. In "a\r\rb" both returns
    // become line feeds; done in place, the second would find the new line feed before it and
    // stay. At the last character text[i + 1] reads the terminating null, which std::string
    // permits.
    std::string result = text;
    for (std::size_t i = 0; i < text.size(); ++i)
        if (text[i] == '\r' && text[i + 1] != '\n' && (i == 0 || text[i - 1] != '\n'))
            result[i] = '\n';
    return result;
}

std::string makeComment(const PresetMetaBlock& meta) {
    const std::string description = metaValue(meta, MetaText::description);
    const std::string usage = metaValue(meta, MetaText::usage);
    AM_STD::trace("description %s", description);
    AM_STD::trace("usage %s", usage);
    // Usage stands alone when there is no description. Line breaks are evened out last, over the
    // joined text.
    return normaliseLineBreaks(description.empty() ? usage : description + "\n\n" + usage);
}

// An instrument's category may lack a sub-tag, and its fields after the second are ignored. Other
// kinds need exactly two different fields: "Reverb:Hall" is kept, while "Reverb", "Reverb:Reverb"
// and "Reverb:Hall:Big" are traced and skipped.
std::vector<Category> parseCategories(std::string_view text, NKS_Kind kind,
                                      std::string_view presetName) {
    // This is traced but is no failure: predefined types or the fallback in collectTypes still
    // give the preset a type.
    if (text.empty())
        AM_STD::trace("ALERT! NKS Preset Without Categories");
    std::vector<Category> categories;
    for (const std::string& part : splitList(text, ',')) {
        const Texts fields = splitList(part, ':');
        if (fields.empty())
            continue;
        if (kind == NKS_Kind::instrument)
            categories.emplace_back(fields[0], fields.size() > 1 ? fields[1] : "");
        else if (fields.size() == 2 && fields[0] != fields[1])
            categories.emplace_back(fields[0], fields[1]);
        else
            AM_STD::traceFormat(
                "Warning: NKSFX Export for preset '{}' skips unallowed Category Tag '{}' without "
                "Sub-Tag.",
                presetName, fields[0]);
    }
    return categories;
}

template <class List>
void append(List& list, const List& more) {
    list.insert(list.end(), more.begin(), more.end());
}

template <class List, class Test>
void keepValidOnce(List& list, Test isValid) {
    // std::unique drops equal neighbours only, so the list must be sorted first. The result is
    // therefore in sorted order, not in the order of the tags or the mapping.
    std::ranges::sort(list);
    list.erase(std::unique(list.begin(), list.end()), list.end());
    std::erase_if(list, std::not_fn(isValid));
}

NKS_Mapping::Types collectTypes(const PresetTags& preset, const NKS_Mapping& mapping,
                                const AM_Tags::Vocabulary& tags) {
    NKS_Mapping::Types types = mapping.getPreDefinedTypes();
    for (const Category& category : preset.categories)
        append(types, mapping.getTypesForCategory(category, preset.features, tags));
    // The filter runs after everything is gathered, so the mapping's predefined types have to pass
    // it too.
    keepValidOnce(types, [&](const NKS_Type& each) {
        return isValidNKSSubType(each.type, each.subType, tags.NKSKind, tags.NKSVersion);
    });
    // Added after the filter, so that the result is never empty.
    if (types.empty())
        types.push_back({"Synth Misc", ""});
    return types;
}

// Gathers the modes from four sources, which may overlap; keepValidOnce removes the repeats.
// Unlike collectTypes it has no fallback, so the result may be empty.
NKS_Mapping::Modes collectModes(const PresetTags& preset, const NKS_Mapping& mapping,
                                const AM_Tags::Vocabulary& tags) {
    NKS_Mapping::Modes modes = mapping.getPreDefinedModes();
    for (const std::string& feature : preset.features)
        append(modes, mapping.getModesForFeature(feature, tags));
    for (const Category& category : preset.categories)
        append(modes, mapping.getModesForCategory(category, tags));
    for (const std::string& character : preset.characters)
        append(modes, mapping.getModesForCharacter(character, tags));
    keepValidOnce(modes, [&](const std::string& mode) {
        return isValidNKSMode(mode, tags.NKSKind, tags.NKSVersion);
    });
    return modes;
}

// Must see the bank chain with the preset's own bank already in it, since that bank counts towards
// the maximum. describe relies on the first level being there.
bool isComplete(const PresetInfo& info) {
    return !info.name.empty() && !info.vendor.empty() &&
           (info.deviceType == "INST" || info.deviceType == "FX") && !info.bankchain.empty() &&
           info.bankchain.size() <= SoundInfoChunk::maximumBankLevels &&
           !info.bankchain.front().empty();
}

void describe(SoundInfoChunk& sound, const PresetInfo& info, const PresetMetaBlock& meta) {
    sound.name = info.name;
    sound.vendor = info.vendor;
    sound.deviceType = info.deviceType;
    // Copies the levels before the one that find matches, or the whole chain if none does.
    sound.bankchain.assign(info.bankchain.begin(), std::ranges::find(info.bankchain, ""));
    // Author and comment are assigned only when there is text for them; otherwise the fields keep
    // what they had.
    if (std::string author = metaValue(meta, MetaText::author); !author.empty())
        sound.author = std::move(author);
    if (std::string comment = makeComment(meta); !comment.empty())
        sound.comment = std::move(comment);
}

// Runs after describe, because the warning in parseCategories needs sound.name, which is
// dereferenced here.
void classify(SoundInfoChunk& sound, const PresetMetaBlock& meta, const NKS_Mapping& mapping,
              const AM_Tags::Vocabulary& tags) {
    const PresetTags preset{
        parseCategories(metaValue(meta, MetaText::categories), tags.NKSKind, *sound.name),
        splitList(metaValue(meta, MetaText::features), ','),
        splitList(metaValue(meta, MetaText::character), ',')};
    // A type becomes a path of one or two texts, without an empty second level. Paths are added to
    // those already in sound.types, whereas the modes below replace the old ones.
    for (const auto& [type, subType] : collectTypes(preset, mapping, tags))
        sound.types.push_back(subType.empty() ? Texts{type} : Texts{type, subType});
    sound.modes = collectModes(preset, mapping, tags);
}

}  // namespace

bool convert(NKS_Data& data, PresetInfo info, const NKS_Mapping* mapping, std::string_view preset,
             const AM_Tags::Vocabulary& tags) {
    const PresetMetaBlock meta = readPresetMeta(preset);
    // info is the function's own copy, so the bank can be added without changing the caller's
    // chain.
    if (std::string bank = metaValue(meta, MetaText::bank); !bank.empty())
        info.bankchain.push_back(std::move(bank));
    // Nothing has been written to data up to here, which is what keeps it unchanged on failure.
    if (!isComplete(info))
        return false;

    // Lets the code below work with a mapping in either case. It is a named object because
    // classify takes a reference to it.
    const NKS_DefaultMapping emptyMapping;
    describe(data.soundInfo, info, meta);
    classify(data.soundInfo, meta, mapping ? *mapping : emptyMapping, tags);
    // Sound designers write "AT = vibrato" into the usage of a preset that answers to pressure.
    if (preset.find("AT = ") != preset.npos)
        data.soundInfo.modes.push_back("Poly Aftertouch");
    data.state = preset;
    return true;
}

}  // namespace NKS_PresetConverter

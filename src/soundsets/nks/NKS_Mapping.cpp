// The lookup tables from tags to NKS types and modes.
#include "soundsets/nks/NKS_Mapping.h"

#include <algorithm>

namespace {

// Adding and asking both go through this lookup, so they arrive at the same tag ID. The result is
// null when the vocabulary has no such tag.
const AM_Tags::Tag* findCategoryTag(const NKS_Mapping::Category& category,
                                    const AM_Tags::Vocabulary& tags) {
    return tags.findTag(tags.findGroup(category.first), category.second);
}

const AM_Tags::Tag* findFeatureTag(std::string_view feature, const AM_Tags::Vocabulary& tags) {
    return tags.findTag(tags.findGroupByName(AM_Tags::featuresGroupName), feature);
}

// Gives a copy, which callers may move from, and an empty list for a null tag or one without
// entries.
template <typename List>
List listOfTag(const std::map<AM_Tags::TagID, List>& lists, const AM_Tags::Tag* tag) {
    const auto found = tag ? lists.find(tag->tagID) : lists.end();
    return found == lists.end() ? List() : found->second;
}

// The first entry for a tag creates its list. Entries keep the order in which they were added, and
// duplicates stay.
template <typename List>
void appendForTag(std::map<AM_Tags::TagID, List>& lists, const AM_Tags::Tag* tag,
                  typename List::value_type entry) {
    if (tag)
        lists[tag->tagID].push_back(std::move(entry));
}

}  // namespace

NKS_Mapping::Types NKS_DefaultMapping::getTypesForCategory(const Category& category,
                                                           const std::vector<std::string>& features,
                                                           const Vocabulary& tags) const {
    const AM_Tags::Tag* mono = findFeatureTag("Mono", tags);
    // If the vocabulary has no such tag, every preset counts as poly.
    const bool isMono = mono && std::ranges::find(features, mono->name) != features.end();
    Types result;
    // General types come first, then those for mono or poly, never both. A type added as general
    // and as poly therefore appears twice for a poly preset. The maps are searched with find
    // because operator[] would insert, which a const method can't do.
    for (const MapType mapType : {MapType::general, isMono ? MapType::mono : MapType::poly})
        if (const auto lists = types_.find(mapType); lists != types_.end())
            std::ranges::move(listOfTag(lists->second, findCategoryTag(category, tags)),
                              std::back_inserter(result));
    return result;
}

// Modes, unlike types, don't depend on whether the preset is mono.
NKS_Mapping::Modes NKS_DefaultMapping::getModesForCategory(const Category& category,
                                                           const Vocabulary& tags) const {
    return listOfTag(categoryModes_, findCategoryTag(category, tags));
}

NKS_Mapping::Modes NKS_DefaultMapping::getModesForFeature(std::string_view feature,
                                                          const Vocabulary& tags) const {
    return listOfTag(featureModes_, findFeatureTag(feature, tags));
}

NKS_Mapping::Modes NKS_DefaultMapping::getModesForCharacter(std::string_view character,
                                                            const Vocabulary& tags) const {
    return listOfTag(characterModes_,
                     tags.findTag(tags.findGroupByName(AM_Tags::characterGroupName), character));
}

// An unknown category adds no type, though it may leave an empty map for mapType behind, which
// yields nothing when asked.
void NKS_DefaultMapping::addTypeMapping(MapType mapType, const Category& category, NKS_Type type,
                                        const Vocabulary& tags) {
    appendForTag(types_[mapType], findCategoryTag(category, tags), std::move(type));
}

// The caller looks up the group. It has to be the features group of the vocabulary later given to
// getModesForFeature, or the mode ends up under a tag that isn't found there.
void NKS_DefaultMapping::addFeatureMode(std::string_view feature, std::string mode,
                                        const AM_Tags::TagGroup* group) {
    appendForTag(featureModes_, Vocabulary::findTag(group, feature), std::move(mode));
}

// The same holds here for the character group and getModesForCharacter.
void NKS_DefaultMapping::addCharacterMode(std::string_view character, std::string mode,
                                          const AM_Tags::TagGroup* group) {
    appendForTag(characterModes_, Vocabulary::findTag(group, character), std::move(mode));
}

void NKS_DefaultMapping::addCategoryMode(const Category& category, std::string mode,
                                         const Vocabulary& tags) {
    appendForTag(categoryModes_, findCategoryTag(category, tags), std::move(mode));
}

// The NKS words by kind and version, and their mapping from tags.
#include "soundsets/nks/NKS_Mapping.h"

#include <gtest/gtest.h>

namespace NKS_Mapping_test {

// "x" for each of the versions -1 to 3 that knows the word.
template <typename Test>
std::string versionsKnowing(Test test) {
    // The first place stands for version -1 and the last for 3, so "--xx-" means known to 1 and 2
    // alone. The tables below expect '-' at both ends, the values outside 0 to 2.
    std::string versions;
    for (int version = -1; version <= 3; ++version)
        versions += test(static_cast<NKS_Version>(version)) ? 'x' : '-';
    return versions;
}

TEST(NksWords, DifferByKindAndVersion) {
    using enum NKS_Kind;
    // An empty second text asks about the type by itself: "Brass" alone is unknown to version 0,
    // while "Brass" with "Tuba" is known there. "Tub" must fail although "Tuba" begins with it,
    // and "Synth Misc" is a word for instruments but not for effects.
    const std::tuple<const char*, const char*, NKS_Kind, const char*> types[] = {
        {"Brass", "", instrument, "--xx-"},      {"Brass", "Tuba", instrument, "-xxx-"},
        {"Brass", "Tub", instrument, "-----"},   {"Plucked Strings", "koto", instrument, "-x---"},
        {"Synth Misc", "", instrument, "-xxx-"}, {"Synth Misc", "", effect, "-----"},
        {"Reverb", "Plates", effect, "-x---"},   {"Reverb", "Plate", effect, "--xx-"},
        {"Utilities", "Tuner", effect, "-x---"}, {"Surround", "", effect, "-xxx-"}};
    for (const auto& row : types)
        EXPECT_EQ(versionsKnowing([&](NKS_Version version) {
                      return isValidNKSSubType(get<0>(row), get<1>(row), get<2>(row), version);
                  }),
                  get<3>(row))
            << get<0>(row) << ':' << get<1>(row);

    // The spaces around the slash count: version 2 knows the mode with them, 0 and 1 without.
    const std::tuple<const char*, NKS_Kind, const char*> modes[] = {
        {"Glide/Pitch Mod", instrument, "-xx--"},
        {"Glide / Pitch Mod", instrument, "---x-"},
        {"Poly Aftertouch", instrument, "---x-"},
        {"Arpeggiated", effect, "-----"},
        {"Vocal", effect, "-xxx-"},
        {"", instrument, "-----"}};
    for (const auto& row : modes)
        EXPECT_EQ(versionsKnowing([&](NKS_Version version) {
                      return isValidNKSMode(get<0>(row), get<1>(row), version);
                  }),
                  get<2>(row))
            << get<0>(row);
}

TEST(NksMapping, FindsTagsByAnyOfTheirNamesAndPartsMonoFromPoly) {
    AM_Tags::Vocabulary tags;
    // The mapping gets the address of groups[1] further down, so the vector takes its full size
    // first; growing it later could move the groups.
    tags.groups.resize(2);
    tags.groups[0].name = "Lead";
    tags.groups[0].altNames = {"Solo"};
    tags.groups[0].addTag({20000, "Classic", {"Old"}});
    tags.groups[1].name = "Features";
    tags.groups[1].addTag({30000, "Mono", {"Single"}});

    using enum NKS_Mapping::MapType;
    using Types = NKS_Mapping::Types;
    NKS_DefaultMapping mapping;
    // Lead also answers to Solo, and Classic to Old, so the four type entries lead to one tag and
    // differ by map type.
    mapping.addTypeMapping(general, {"Solo", "Old"}, {"all", ""}, tags);
    mapping.addTypeMapping(mono, {"Lead", "Classic"}, {"mono", ""}, tags);
    mapping.addTypeMapping(poly, {"Lead", "Old"}, {"poly", ""}, tags);
    mapping.addTypeMapping(NKS_Mapping::MapType{3}, {"Lead", "Old"}, {"never", ""}, tags);
    mapping.addFeatureMode("Single", "Monophonic", &tags.groups[1]);
    mapping.addFeatureMode("Mono", "never", nullptr);
    mapping.addCategoryMode({"Solo", "Classic"}, "Lead", tags);

    // Mono among the features selects the general and mono entries; without it, as in the next
    // check, general and poly ones apply.
    EXPECT_EQ(mapping.getTypesForCategory({"Lead", "Classic"}, {"Mono"}, tags),
              (Types{{"all", ""}, {"mono", ""}}));
    EXPECT_EQ(mapping.getTypesForCategory({"Solo", "Old"}, {}, tags),
              (Types{{"all", ""}, {"poly", ""}}));
    // The entries name a tag within Lead, so the group without a tag gets none of them.
    EXPECT_EQ(mapping.getTypesForCategory({"Lead", ""}, {}, tags), Types());
    EXPECT_EQ(mapping.getModesForFeature("Mono", tags), NKS_Mapping::Modes{"Monophonic"});
    EXPECT_EQ(mapping.getModesForCategory({"Lead", "Old"}, tags), NKS_Mapping::Modes{"Lead"});
    EXPECT_TRUE(mapping.getModesForCharacter("Mono", tags).empty());
}

}  // namespace NKS_Mapping_test

// What NKS browsers are told about a preset.
#include "soundsets/nks/NKS_PresetConverter.h"

#include "AudioModulesFrame/formats/AM_PresetMeta.h"

#include <gtest/gtest.h>

namespace NKS_PresetConverter_test {

using Texts = std::vector<std::string>;
using Types = std::vector<Texts>;

// Turns preset texts into the sound information that browsers get, and checks its fields. The
// constructor fills a small vocabulary and a mapping built from it; convert() then writes the
// texts as metadata, expects the converter to succeed and hands back the result. A test can change
// the kind in the tags before it converts, and calls the converter directly where it must refuse.
class PresetConverter : public testing::Test {
protected:
    PresetConverter() {
        tags.NKSKind = NKS_Kind::instrument;
        tags.NKSVersion = NKS_Version::v1_5;
        // The groups are complete before the mapping is given &tags.groups[1] and [2], since a
        // growing vector may move its elements. Their order matters for these indices too.
        addGroup("Bass", {"Bass", "Sub"});
        addGroup("Features", {"Mono"});
        addGroup("Character", {"Dark"});
        // Both tags get each type, so duplicates arise, and Reverb:Hall must drop out for an
        // instrument.
        for (const NKS_Type& type : {NKS_Type{"Bass", "Synth"}, {"Bass", ""}, {"Reverb", "Hall"}})
            for (const char* subCategory : {"Bass", "Sub"})
                mapping.addTypeMapping({}, {"Bass", subCategory}, type, tags);
        mapping.addFeatureMode("Mono", "Monophonic", &tags.groups[1]);
        mapping.addCharacterMode("Dark", "Dark", &tags.groups[2]);
        mapping.addCategoryMode({"Bass", "Sub"}, "Sub", tags);
        mapping.addPreDefinedMode("Dark");
        mapping.addPreDefinedMode("No Such Mode");
    }

    void addGroup(const std::string& name, const Texts& tagNames) {
        AM_Tags::TagGroup& group = tags.groups.emplace_back();
        group.name = name;
        for (const std::string& tag : tagNames)
            group.addTag({++lastTag, tag, {}});
    }
    SoundInfoChunk convert(const std::array<std::string_view, numMetaTexts>& texts) {
        NKS_Data data;
        EXPECT_TRUE(
            NKS_PresetConverter::convert(data, info, &mapping, writePresetMeta(texts), tags));
        return data.soundInfo;
    }

    AM_Tags::TagID lastTag = 10000;
    AM_Tags::Vocabulary tags;
    NKS_DefaultMapping mapping;
    NKS_PresetConverter::PresetInfo info{"Deep", "Tolvane", "INST", {"Vantor-1"}};
};

TEST_F(PresetConverter, TagsBecomeValidTypesAndModesEachOnce) {
    const SoundInfoChunk sound = convert({"Core", "O'Hara", "Categories: 'Pad' in C:\\new",
                                          "AT = vibrato", "Bass:Sub, Bass:Bass", "Mono", "Dark"});
    EXPECT_EQ(sound.bankchain, (Texts{"Vantor-1", "Core"}));
    EXPECT_EQ(sound.author, "O'Hara");
    EXPECT_EQ(sound.comment, "Categories: 'Pad' in C:\\new\n\nAT = vibrato");
    EXPECT_EQ(sound.types, (Types{{"Bass"}, {"Bass", "Synth"}}));
    EXPECT_EQ(sound.modes, (Texts{"Dark", "Monophonic", "Sub", "Poly Aftertouch"}));
    // A lone \r becomes \n, while \r\n and \n\r stay as they are; the final \r\r is two lone ones
    // and gives \n\n.
    EXPECT_EQ(convert({"", "", "", "a\rb\r\nc\n\rd\r\r"}).comment, "a\nb\r\nc\n\rd\n\n");
}

TEST_F(PresetConverter, EffectsNeedASubCategoryOfAnotherName) {
    tags.NKSKind = NKS_Kind::effect;
    // Bass:Bass repeats the category's name and Bass has no sub-category, so neither yields a type
    // and the fallback remains.
    EXPECT_EQ(convert({"", "", "", "", "Bass:Bass, Bass"}).types, Types{{"Synth Misc"}});
    EXPECT_EQ(convert({"", "", "", "", "Bass:Sub"}).types, Types(1, {"Reverb", "Hall"}));
}

TEST_F(PresetConverter, NeedsAnIdentityButNeitherTagsNorMapping) {
    NKS_Data data;
    // Three banks and the one from the metadata make four, which is refused; so is "inst" in small
    // letters.
    EXPECT_FALSE(NKS_PresetConverter::convert(data, {"N", "V", "INST", {"1", "2", "3"}}, nullptr,
                                              writePresetMeta({"Fourth"}), {}));
    EXPECT_FALSE(NKS_PresetConverter::convert(data, {"N", "V", "inst", {"1"}}, nullptr, "", {}));
    EXPECT_FALSE(data.soundInfo.name);
    ASSERT_TRUE(NKS_PresetConverter::convert(data, info, nullptr, "#AM=Vantor-1\n", {}));
    EXPECT_EQ(data.soundInfo.types, Types{{"Synth Misc"}});
    EXPECT_FALSE(data.soundInfo.author || data.soundInfo.comment);
}

}  // namespace NKS_PresetConverter_test

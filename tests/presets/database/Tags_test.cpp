// From the tag definition and the NKS map to the tag description.
#include "LibraryTest.h"
#include "presets/tags/TagDatabase.h"

namespace Tags_test {

using namespace AM_Tags;
using Origin = TagDatabase::Origin;
using testing::HasSubstr;
using IDs = std::vector<TagID>;

// An entry without a colon belongs to the category before it, so Acid is Bass:Acid. A slash
// separates other names of the same tag: Low:Deep means Bass:Sub. Each main category takes a block
// of ten thousand IDs with its own tag first, which gives Bass 20000, Bass:Sub 20001, Bass:Acid
// 20002, Pads 30000 and Pads:Soft 30001, then Mono 40000, Soft 40001 and Dark 50001.
constexpr std::string_view smallDefinition =
    "Favourites: 3\nCategories:\n'Bass/Low:Sub/Subs/Deep, Acid, Pads:Soft'\n"
    "Features:\n'Mono, Soft'\nCharacter:\n'Bright, Dark'\n";

class TagFiles : public LibraryTest {
protected:
    // The description is returned after the database object has gone, so the tests work on what
    // read() has taken out of the connection. A wrong origin is reported but does not end the
    // test.
    Description build(Origin expected) {
        const TagDatabase built = createTagDatabase(library.tagFile(), library.mapFile());
        EXPECT_EQ(built.origin, expected);
        Description tags;
        tags.read(built.connection);
        return tags;
    }
};

TEST_F(TagFiles, ThoseThatShipMapEveryTagAndTheirSearchesNameRealTags) {
    for (const char* edition : {"Vantor-1", "Vantor-5", "Vantor-1M"}) {
        const auto shipped = PresetLibrary(testFolder() / edition, edition).open();
        EXPECT_THAT(trace.take(), HasSubstr("parsed with 0 errors")) << edition;
        const Description& tags = shipped->tagDescription();
        EXPECT_EQ(tags.countMarks(), 9);
        EXPECT_EQ(tags.NKSKind, NKS_Kind::instrument);
        EXPECT_EQ(tags.NKSVersion, NKS_Version::v2_0);
        EXPECT_EQ(tags.findGroupByName("Character")->tags.size() % 2, 0u);
        const NKS_Mapping& map = *tags.nksMapping;
        // IDs below tagsPerGroup need no mapping. Any other tag must be found exactly once over
        // the three lookups: a sum of 0 means that the map leaves it out, 2 that it is mapped
        // twice or as two kinds.
        for (const TagGroup& group : tags.groups)
            for (const Tag& tag : group.tags)
                EXPECT_TRUE(tag.tagID < tagsPerGroup ||
                            map.getTypesForCategory({group.name, tag.name}, {}, tags).size() +
                                    map.getModesForFeature(tag.name, tags).size() +
                                    map.getModesForCharacter(tag.name, tags).size() ==
                                1)
                    << tag.name;
        ASSERT_FALSE(shipped->savedSearches().items().empty());
        // Each # in the typed text stands for one tag. A name that did not resolve would leave
        // tagsIncluded shorter than the count.
        for (const auto& item : shipped->savedSearches().items())
            EXPECT_EQ(std::ssize(item->tagsIncluded), std::ranges::count(item->userInput, '#'))
                << item->name;
    }
}

TEST_F(TagFiles, NumberTagsByGroupAndTranslateBothWays) {
    editTags(smallDefinition);
    const Description tags = build(Origin::built);
    // 49999 lies in the block of Features but belongs to no tag, so it adds an empty name after
    // the last comma.
    EXPECT_EQ(tags.getTagName({2, 20000, 20001, 30001, 40001, 49999}),
              "Favourite 2, Bass, Bass:Sub, Pads:Soft, Soft, ");
    EXPECT_EQ(tags.getTagDisplayName(20001, NameForm::alternative), "Subs");
    EXPECT_EQ(tags.findGroupOfTag(50001)->mode, GroupMode::pairs);

    const TagGroup& categories = *tags.findGroupByName("Categories");
    EXPECT_EQ(tags.countEntries(categories), 2u);
    // Low:Deep and Bass:Sub are one tag and give a single ID, unknown names drop out, and the IDs
    // come in ascending order although Pads was written first.
    EXPECT_EQ(tags.buildTagList("Pads, Low:Deep, Bass:Sub, Bass:No, No", categories),
              (IDs{20001, 30000}));
    EXPECT_EQ(tags.buildTagList("Soft, Dark", *tags.findGroupByName("Features")), IDs{40001});
    // 40000 is not one of the categories, so the second item yields no entry. The tag of the
    // category itself is listed as Bass:Bass.
    const auto entries =
        tags.buildTagEntries(categories.tagGroupID, {{2, {20000, 20002}}, {4, {40000}}});
    ASSERT_EQ(entries.size(), 2u);
    EXPECT_EQ(entries[0].name + ' ' + entries[1].name, "Bass:Bass Bass:Acid");

    // Case is ignored, and a bare name is looked for in all groups, so soft finds two tags. The
    // group in front may be shortened, as cat for Categories, but an unknown one yields nothing,
    // even if the rest of the path exists.
    const std::pair<const char*, IDs> paths[] = {{"soft", {30001, 40001}},
                                                 {"bass:DEEP", {20001}},
                                                 {"cat:bass:sub", {20001}},
                                                 {"Foo:Bass:Sub", {}},
                                                 {"2", {2}},
                                                 {"", {}}};
    for (const auto& [path, ids] : paths)
        EXPECT_EQ(tags.resolveTagPath(path), ids) << path;
}

TEST_F(TagFiles, HiddenCategoriesHaveNoOwnTagAndEffectsHaveApplications) {
    // The 120 favourites asked for end as 98 marks. As Bass gets no ID here, Sub takes 20000,
    // which would otherwise be the ID of Bass.
    editTags("Favourites: 120\nCategoriesHidden:\n'Bass:Sub'\nFeatures:\n'Mono'\n");
    writeText(library.mapFile(), "FX\nNKSVersion=1.5\n");
    const Description tags = build(Origin::built);
    EXPECT_EQ(tags.countMarks(), 98);
    EXPECT_FALSE(tags.displaysGroups);
    EXPECT_EQ(tags.resolveTagPath("Sub"), IDs{20000});
    EXPECT_EQ(tags.findGroupByName("Features")->displayName, "Application");
}

TEST_F(TagFiles, DamagedDefinitionLeavesTheEarlierTagsUntilItIsMended) {
    const Description earlier = build(Origin::built);
    const std::pair<const char*, const char*> faults[] = {
        {"Favourites: 3\nFeatures:\n'A'\nFeatures:\n'B'\n",
         "tag-category with same name: Features"},
        {"Favourites: 3\nFeatures:\n'A, A'\n", "tag already registered: A"},
        {"Favourites: 3\nCategories:\n'A:x, B:x, A:y'\n", "sub-category with same name A"},
        {"Features:\n'A'\n", "taken for favourites"},
        {"Favourites: 3\n*/", "never began"},
        {"\x01\x02 no key", "no tag-category"}};
    // Every fault must leave the stored tags in use, seen by the origin and the unchanged number
    // of groups, and must name its cause in the trace.
    for (const auto& [text, complaint] : faults) {
        editTags(text);
        EXPECT_EQ(build(Origin::kept).groups.size(), earlier.groups.size());
        EXPECT_THAT(trace.take(), HasSubstr(complaint));
    }
    // The mended definition is built with a later creation than the first. The call after it finds
    // nothing changed and keeps that database.
    editTags(smallDefinition);
    EXPECT_GT(build(Origin::built).creation, earlier.creation);
    build(Origin::kept);
}

TEST_F(TagFiles, DamagedOrUnwritableTagDatabaseIsBuiltAnew) {
    const std::filesystem::path stored = library.tagFile().string() + "db";
    writeText(stored, std::string(5000, 'x'));
    EXPECT_EQ(build(Origin::built).countMarks(), 9);
    remove(stored);
    // A directory with something in it can neither be opened as a database file nor be deleted by
    // a plain remove(), so the tags have to be built in memory.
    create_directories(stored / "in the way");
    EXPECT_EQ(build(Origin::built).countMarks(), 9);
    EXPECT_THAT(trace.take(), HasSubstr("keeping it in memory"));
}

TEST_F(TagFiles, WithoutMapThereIsJunkAndOneSet) {
    remove(library.mapFile());
    const Description tags = build(Origin::withoutDefinition);
    // ID 0 is Junk and 1 the one favourite; 2 is unknown and leaves an empty name at the end.
    EXPECT_EQ(tags.getTagName({0, 1, 2}), "Junk, Favourite 1, ");
    EXPECT_FALSE(tags.nksMapping);
    build(Origin::kept);
}

TEST_F(TagFiles, DamagedMapLinesAreCountedAndLeftOut) {
    editTags(smallDefinition);
    writeText(library.mapFile(),
              "Mode, 'FM'\nSynth\nNKSVersion=2.0\n// comment\nMode, 'Nope'\nMode\nType, 'Bass', \n"
              "Application, 'Mono', 'Bass'\nWhat\n,\nCharacter, 'Dark', x\n"
              "Category, 'Bass', 'Sub', 'Bass', 'Nope'\nCategory, 'Low', 'Deep', 'Bass'\n"
              "Type, 'Bass', 'Synth'\nCategoryMode, 'Bass', 'Sub', 'Sub'\n");
    const Description tags = build(Origin::built);
    EXPECT_THAT(trace.take(),
                AllOf(HasSubstr("needs 'Synth' or 'FX'"), HasSubstr("parsed with 10 errors"),
                      HasSubstr("(line 8): used keyword Application"),
                      HasSubstr("ERROR(12): 'Bass':'Nope' is not a correct NKS type!")));
    const NKS_Mapping& map = *tags.nksMapping;
    EXPECT_EQ(map.getPreDefinedModes(), Texts{"FM"});
    EXPECT_EQ(map.getPreDefinedTypes(), (NKS_Mapping::Types{{"Bass", "Synth"}}));
    // This type comes from the line that says 'Low', 'Deep', the other names of Bass:Sub. It names
    // no subtype, hence the empty second text.
    EXPECT_EQ(map.getTypesForCategory({"Bass", "Sub"}, {}, tags),
              (NKS_Mapping::Types{{"Bass", ""}}));
    EXPECT_EQ(map.getModesForCategory({"Bass", "Sub"}, tags), Texts{"Sub"});
}

}  // namespace Tags_test

// Presets written and read: what survives, what is translated, what is refused.
#include "AudioModulesFrame/basics/AM_Messages.h"
#include "AudioModulesFrame/engine/AM_EngineParameters.h"
#include "AudioModulesFrame/engine/AM_EnginePreferences.h"
#include "AudioModulesFrame/engine/AM_EngineStates.h"
#include "support/PresetInstance.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace AM_PresetReader_test {

using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

TEST(Presets, EverythingRandomSurvives) {
    std::mt19937 random(1);
    for (const int format : {1, 2}) {
        for (int i = 0; i < 20; ++i) {
            PresetInstance saved;
            saved.randomize(random);
            saved.getParaMan()->setCoreValue(CoreParameter::presetFormat, format);
            saved.getParaMan()->getMetaText(MetaText::author).set("D'Arcy \\ \"Zo\xC3\xAB\"\t");
            saved.getParaMan()
                ->getMetaText(MetaText::description)
                .set("Usage: play\nFeatures: 'x'");
            saved.getParaMan()->getMetaText(MetaText::character).set("Bright, Drum'n'Bass");
            const std::string text = saved.states().getStateInfo("#pgm=Ca$$h /* <? '");

            PresetInstance loaded;
            loaded.load(text, LoadMode::fullState);
            loaded.getParaMan()->setCoreValue(CoreParameter::presetFormat, format);
            ASSERT_EQ(loaded.states().getStateInfo("#pgm=Ca$$h /* <? '"), text);
        }
    }
}

TEST(Presets, AreReadableText) {
    PresetInstance instance;
    AM_ParaMan& manager = *instance.getParaMan();
    EXPECT_THAT(instance.states().getStateInfo(),
                StartsWith("#AM=Test-1\n#Vers=0\n#Endian=little\n#nm=8\n#ms=none\n"));
    instance.set("VCF", "Gain", 0.006f);
    instance.set("VCF", "Mode", 2);
    instance.set("PCore", "MT11",
                 static_cast<float>(instance.parameters().getParameterIndex("VCF", "Gain")));
    manager.getMetaText(MetaText::usage).set("it's\nloud");
    manager.receiveCom(
        "lock Parameter",
        std::to_string(instance.parameters().getParameterIndex("VCF", "Mode")).c_str());
    const std::string text = instance.states().getStateInfo("#pgm=Loud");
    EXPECT_THAT(text, StartsWith("#pgm=Loud\n/*@Meta\n\nUsage:\n'it\\'s\\nloud'\n\n*/\n\n#AM="));
    EXPECT_THAT(text, HasSubstr("#cm=VCF\nGain=0.01\nMode='Band'\n#lock=VCF:Mode\nSrc=0\n"));
    EXPECT_THAT(text, HasSubstr("MT11=VCF:Gain\n"));
    EXPECT_THAT(text, HasSubstr("MT12=none:assigned\n"));
    EXPECT_THAT(text, HasSubstr("Size=2\n"));
    EXPECT_THAT(text, Not(HasSubstr("Trim=")));
    EXPECT_THAT(text, Not(HasSubstr("Lvl=")));

    manager.setCoreValue(CoreParameter::leavesOutInstance, 1);
    manager.setCoreValue(CoreParameter::presetFormat, 2);
    manager.setCoreValue(CoreParameter::presetCompression, 1);
    instance.other->runs = false;
    const std::string other = instance.states().getStateInfo();
    EXPECT_THAT(other, Not(HasSubstr("Size=")));
    EXPECT_THAT(other, HasSubstr("\n/*\n\n\tFilter\n\n*/\n\n#cm=VCF\n"));
    EXPECT_THAT(other, HasSubstr("Mode='Band'\t\t\t\t// Filter Mode=Band\n"));
    EXPECT_THAT(other, HasSubstr("#cm=Seq2\n"));
    EXPECT_THAT(other, Not(HasSubstr("#cm=Arp3\n")));
}

TEST(Presets, LeaveToEachModeWhatBelongsToIt) {
    PresetInstance instance;
    const auto fill = [&] {
        instance.getParaMan()
            ->getTable()[instance.parameters().getParameterIndex("VCF", "Mode")]
            .flags &= ~ParamFlag::locked;
        for (const char* parameter : {"Gain", "Mode", "Size", "Trim"})
            instance.set("VCF", parameter, 1.0f);
        instance.set("Arp3", "Rate", 5.0f);
        std::strcpy(instance.other->label, "abc");
        instance.getParaMan()->receiveCom(
            "lock Parameter",
            std::to_string(instance.parameters().getParameterIndex("VCF", "Mode")).c_str());
    };
    const auto values = [&] {
        return std::vector<float>{instance.get("VCF", "Gain"), instance.get("VCF", "Mode"),
                                  instance.get("VCF", "Size"), instance.get("VCF", "Trim"),
                                  instance.get("Arp3", "Rate")};
    };
    constexpr const char* text = "#cm=VCF\nMode=3\nSize=3\nTrim=3\n";
    fill();
    instance.load(text, LoadMode::preset);
    EXPECT_EQ(values(), (std::vector<float>{0.5f, 1, 1, 1, 1}));
    EXPECT_STREQ(instance.other->label, "");
    EXPECT_EQ(instance.other->steps[0], 7);
    fill();
    instance.load(text, LoadMode::fullState);
    EXPECT_EQ(values(), (std::vector<float>{0.5f, 3, 3, 1, 1}));
    fill();
    instance.load(text, LoadMode::modulePreset);
    EXPECT_EQ(values(), (std::vector<float>{1, 1, 1, 3, 5}));
    fill();
    instance.load("#defaults=no\n#cm=VCF\nGain=0.2\n");
    EXPECT_EQ(values(), (std::vector<float>{0.2f, 1, 1, 1, 5}));

    // A lock that this instance can't have doesn't end the load.
    instance.load("#cm=VCF\nGain=1\n#lock=VCF:Gain\n#lock=VCF:Nothing\nMode=2\n",
                  LoadMode::fullState);
    EXPECT_EQ(instance.get("VCF", "Mode"), 2.0f);
    instance.load("#cm=VCF\nGain=0.3\n");
    EXPECT_EQ(instance.get("VCF", "Gain"), 1.0f);
}

// Or the next keys would replace the pattern.
TEST(Presets, NeitherTheyNorUndoBeginToRecord) {
    constexpr float off = 1, playing = 2, recording = 3;
    const struct {
        LoadMode mode;
        float before;
        float after;
    } cases[] = {
        {LoadMode::preset, playing, off},
        {LoadMode::preset, recording, off},
        {LoadMode::modulePreset, playing, off},
        {LoadMode::undoneEdit, playing, off},
        {LoadMode::undoneEdit, recording, recording},
        {LoadMode::fullState, playing, recording},
    };
    PresetInstance instance;
    const int32_t index = instance.parameters().getParameterIndex("VCF", "Mode");
    instance.getParaMan()->getTable()[index].hostFlags |= ParamHostFlag::records;
    for (const auto& each : cases) {
        instance.set("VCF", "Mode", each.before);
        instance.load("#cm=VCF\nMode='High'\n", each.mode);
        EXPECT_EQ(instance.get("VCF", "Mode"), each.after)
            << static_cast<int>(each.mode) << " from " << each.before;
    }
}

TEST(Presets, KeepTheirModulationWhenSourcesHaveMoved) {
    struct Case {
        const char* sources;
        const char* found;
    };
    PresetInstance instance({"KeyFollow", "Env1", "Amp Envelope", "Filter Envelope"});
    const auto chosen = [&](const char* parameter) {
        return instance.parameters().getValueName(
            instance.parameters().getParameterIndex("VCF", parameter));
    };
    for (const Case& each : {
             Case{"#nm=3\n#ms=none\n#ms=Filter Envelope\n#ms=Env1\n", "Env1"},
             Case{"#nm=3\n#ms=none\n#ms=x\n#ms=FILTERenvelope\n", "Filter Envelope"},
             Case{"#nm=3\n#ms=none\n#ms=x\n#ms=ADSR1\n", "Env1"},
             Case{"#nm=3\n#ms=none\n#ms=x\n#ms=KeyFollow2\n", "KeyFollow"},
             Case{"#nm=3\n#ms=none\n#ms=Env1\n#ms=unheard\n", "none"},
             Case{"#nm=2000000000\n", "none"},
             Case{"", "none"},
         }) {
        instance.load(std::string(each.sources) + "#cm=VCF\nSrc=2\n");
        EXPECT_STREQ(chosen("Src"), each.found) << each.sources;
    }
    // Restricted selectors count in a list of their own.
    instance.load("#nv=1\n#mv=Filter Envelope\n#cm=VCF\nVcaSrc=0\n");
    EXPECT_STREQ(chosen("VcaSrc"), "Filter Envelope");
}

TEST(Presets, ToleratePeopleWhoEditThem) {
    struct Case {
        std::string text;
        float gain;
        float mode;
    };
    const std::string longLine = "x=" + std::string(249, '1');
    PresetInstance instance;
    for (const Case& each : {
             Case{"#cm=VCF\r\n  Gain = 0.25 // a comment = 3\r\n\tMode='High'", 0.25f, 3},
             Case{"#cm = VCF /* Mode=3\n Mode=3 */ \nGain=1=2\nMode='Hi gh'", 1.0f, 1},
             Case{"#cm=VCF\nGain=\nMode\n=3\nNothing=1\nMode=99", 0.5f, 3},
             Case{"#cm=VCF\nGain=abc\nMode=-7\n$$5\nMode=3", 0.0f, 1},
             Case{std::string("#cm=VCF\nGain=1\0Mode=3", 22), 1.0f, 1},
             Case{"#cm=Nowhere\nGain=1\n#cm=VCF\nMode=2\n/* no end", 0.5f, 2},
             Case{"#cm=VCF\n" + longLine + "?Gain=1\nMode=3", 1.0f, 3},
             Case{"/*@Meta\nAuthor:\n'a */ b'\n*/#cm=VCF\nGain=1\nMode=3", 1.0f, 3},
             Case{"#cm=VCF\nGain=1\nMode <? a script\nMode=3 ?> =2", 1.0f, 2},
         }) {
        instance.load(each.text);
        EXPECT_EQ(instance.get("VCF", "Gain"), each.gain) << each.text;
        EXPECT_EQ(instance.get("VCF", "Mode"), each.mode) << each.text;
    }
}

TEST(Presets, RunTheirScripts) {
    PresetInstance instance;
    instance.load(
        "<? Filter.Gain = 0; Arpeggiator.Rate = 7; ?>#cm=VCF\nMode=3\n<? float half = "
        "0.5;\nFilter.Gain = half * half; ?>\n"
        "#cm=Seq\nRate=3\n<? Sequencer.Rate = Sequencer.Rate + half; ?>\n");
    EXPECT_EQ(instance.get("VCF", "Gain"), 0.25f);
    EXPECT_EQ(instance.get("VCF", "Mode"), 3.0f);
    EXPECT_EQ(instance.get("Seq", "Rate"), 3.5f);
    EXPECT_EQ(instance.get("Arp3", "Rate"), 7.0f);
    // A script alone changes the sound that is there.
    instance.load("<? Filter.Gain = Filter.Gain * 2; ?>");
    EXPECT_EQ(instance.get("VCF", "Gain"), 0.5f);
    EXPECT_EQ(instance.get("Arp3", "Rate"), 7.0f);
    // What follows a broken script is read, the script itself isn't.
    instance.load("#cm=VCF\n<? float = ;\nGain=1\n?>\nMode=2\n");
    EXPECT_EQ(instance.get("VCF", "Gain"), 0.5f);
    EXPECT_EQ(instance.get("VCF", "Mode"), 2.0f);
}

TEST(Presets, DescribeThemselves) {
    PresetInstance instance;
    AM_ParaMan& manager = *instance.getParaMan();
    const auto text = [&](MetaText which) { return manager.getMetaText(which).get(); };
    instance.load(
        "/*@meta\nAuthor:\n'Ren\xE9'\nDescription: 'Usage: \\'loud\\'\\n'\n*/\n#cm=VCF\n");
    EXPECT_STREQ(text(MetaText::author), "Ren\xC3\xA9");
    EXPECT_STREQ(text(MetaText::description), "Usage: 'loud'\n");
    EXPECT_STREQ(text(MetaText::usage), "");
    const std::string longText(3000, 'x');
    instance.load("/*@Meta\nUsage:\n'" + longText + "'\nBank:\n'" + longText + "'\n*/\n#cm=VCF\n");
    EXPECT_EQ(text(MetaText::usage), longText);
    EXPECT_EQ(text(MetaText::bank), longText.substr(0, 127));
    EXPECT_STREQ(text(MetaText::author), "");

    // Who made it stays known when somebody else changes and saves it.
    manager.getMetaText(MetaText::author).set("First");
    instance.states().setPresetName("Original.qpf");
    instance.load(instance.states().getStateInfo());
    manager.getMetaText(MetaText::author).set("Second");
    instance.states().setPresetName("Copy.qpf");
    instance.load(instance.states().getStateInfo());
    EXPECT_STREQ(manager.getCoreText(CoreParameter::authorCopy), "First");

    instance.load("#Vers=301\n#cm=PCore\nRev=17000\n");
    EXPECT_EQ(manager.getPresetVersion(), 0x301u);
    EXPECT_EQ(instance.get("PCore", "outDtd"), 1.0f);
    instance.load("#cm=PCore\nRev=5230\n");
    EXPECT_EQ(instance.get("PCore", "outDtd"), 0.0f);
    EXPECT_EQ(manager.getPresetRevision(), 5230);
}

TEST(ModulePresets, CarryAModuleWithEverythingInside) {
    std::mt19937 random(3);
    PresetInstance source;
    source.randomize(random);
    source.selectModule(source.sequencer);
    const std::string text = source.states().getStateInfo();
    EXPECT_THAT(text, Not(HasSubstr("#cm=VCF")));

    PresetInstance target;
    target.set("VCF", "Gain", 1.0f);
    target.selectModule(target.sequencer);
    target.load(text);
    EXPECT_EQ(target.states().getStateInfo(), text);
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(std::memcmp(target.patterns[i]->steps, source.patterns[i]->steps, 40), 0);
        EXPECT_STREQ(target.patterns[i]->label, source.patterns[i]->label);
    }
    target.selectModule(nullptr);
    EXPECT_EQ(target.get("VCF", "Gain"), 1.0f);
}

TEST(ModulePresets, FitTheWholeFamily) {
    PresetInstance instance;
    instance.set("Seq1", "Rate", 4);
    instance.selectModule(instance.patterns[0]);
    const std::string text = instance.states().getStateInfo();
    EXPECT_THAT(text, HasSubstr("#cm=Seq\nRate=4.00\n"));
    instance.selectModule(instance.patterns[1]);
    instance.load(text);
    EXPECT_EQ(instance.get("Seq2", "Rate"), 4.0f);

    // A preset of another kind changes nothing, not even with defaults.
    instance.selectModule(instance.other);
    instance.load("#defaults=yes\n" + text);
    EXPECT_EQ(instance.get("Seq2", "Rate"), 4.0f);
    EXPECT_EQ(instance.get("Arp3", "Rate"), 1.0f);
}

TEST(ModulePresets, ArriveAsMessagesWithinALoad) {
    class Selector : public AM_AudioObject {
    public:
        explicit Selector(AM_AudioMan* owner) : AM_AudioObject(owner, "Chip: Chip") {
            static constexpr ParamInfo table[] = {
                {"Chip", "Chip", ParamKind::integer, 0, 3, 0, ParamFlag::notifiesModule}};
            setParameterTable(table);
        }
        void setParameter(uint32_t, float value) override {
            const std::string text = "#cm=VCF\nTrim=" + std::to_string(value) + "\n";
            sendMessage(0, AM_Message_ApplyModulePreset{0, text});
        }
    };
    class Engaged : public AM_AudioMan {
    public:
        Engaged() { engage(); }
        void createModules() override {
            addModule(new PresetFilter(this));
            addModule(new Selector(this));
        }
    } instance;
    instance.states().setStateInfo("#cm=Chip\nChip=2\n#cm=VCF\nGain=1\n", LoadMode::preset);
    const auto get = [&](const char* parameter) {
        return instance.parameters().getParameterValue(
            instance.parameters().getParameterIndex("VCF", parameter));
    };
    EXPECT_EQ(get("Trim"), 2.0f);
    EXPECT_EQ(get("Gain"), 1.0f);
    EXPECT_EQ(get("Mode"), 1.0f);
}

TEST(PresetAdapters, TranslateOtherProducts) {
    struct Adapter : PresetAdapter {
        std::string_view getProductName() const override { return "Other"; }
        void begin(AM_ParaMan&) override { log += "begin "; }
        bool usesDefaults() const override { return false; }
        bool enterModule(std::string_view module) override { return module == "VCF"; }
        std::string translateName(std::string_view name) override {
            return name == "Volume" ? "Gain" : std::string(name);
        }
        void versionRead(uint32_t version) override { log += std::to_string(version) + " "; }
        void finish(AM_ParaMan& manager) override {
            log += manager.isReadingPreset() ? "finish " : "late ";
        }
        std::string log;
    };
    PresetInstance instance;
    auto owned = std::make_unique<Adapter>();
    const Adapter& adapter = *owned;
    EXPECT_EQ(instance.states().addPresetAdapter(std::move(owned)), 0);
    instance.set("Arp3", "Rate", 5);
    instance.load("#AM=Other\n#Vers=10\n#cm=VCF\nVolume=1\nMode=2\n#cm=Arp3\nVolume=2\n");
    EXPECT_EQ(adapter.log, "begin 16 finish ");
    EXPECT_EQ(instance.get("VCF", "Gain"), 1.0f);
    EXPECT_EQ(instance.get("VCF", "Mode"), 2.0f);
    EXPECT_EQ(instance.get("Arp3", "Rate"), 5.0f);
    instance.load("#AM=Unheard\n#cm=VCF\n");
    EXPECT_EQ(instance.get("Arp3", "Rate"), 1.0f);
}

TEST(Presets, DevelopersLinesNeedPermission) {
    PresetInstance instance;
    constexpr const char* text =
        "#defaults=no\n!EDITOR_WIDTH=1500\n!EDITOR_HEIGHT=x\n!SMOOTH_MIDI_CTRLS=SMOOTH\n";
    instance.load(text);
    EXPECT_EQ(instance.preferences().getOverride(AM_Override_EditorWidth), 0u);
    instance.getParaMan()->setAcceptEditorLines(true);
    instance.load(text);
    EXPECT_EQ(instance.preferences().getOverride(AM_Override_EditorWidth), 1500u);
    EXPECT_EQ(instance.preferences().getOverride(AM_Override_EditorHeight), 0u);
    EXPECT_EQ(instance.preferences().getOverride(AM_Override_LaneSmoothing), 2u);
}

// Meant for AddressSanitizer.
TEST(Presets, SurviveDamage) {
    std::mt19937 random(5);
    PresetInstance instance;
    instance.randomize(random);
    const std::string text = instance.states().getStateInfo("#pgm=x");
    constexpr std::string_view characters("\n='\"/*$#:<>?!\\09-@\0", 20);
    const std::string pieces[] = {"#cm=", "#nm=", "#ms=", "/*", "$$$$9", "\n#defaults=yes\n", "'"};
    for (int i = 0; i < 3000; ++i) {
        std::string damaged = text;
        for (uint32_t change = 1 + random() % 6; change > 0 && !damaged.empty(); --change) {
            const size_t place = random() % damaged.size();
            switch (random() % 5) {
                case 0:
                    damaged.erase(place, random() % 300);
                    break;
                case 1:
                    damaged.insert(place, damaged.substr(random() % damaged.size(), 200));
                    break;
                case 2:
                    damaged.insert(place, pieces[random() % std::size(pieces)]);
                    break;
                default:
                    damaged[place] = characters[random() % characters.size()];
            }
        }
        instance.selectModule(random() % 3 == 0 ? instance.sequencer : nullptr);
        instance.load(damaged, static_cast<LoadMode>(random() % 3));
    }
    instance.selectModule(nullptr);
    instance.load(text, LoadMode::fullState);
    EXPECT_THAT(instance.states().getStateInfo("#pgm=x"), HasSubstr("#cm=VCF\n"));
}

TEST(Presets, MayKeepWhatTheyDoNotNameAndSayThatTheyHaveNoName) {
    PresetInstance instance;
    const auto get = [&](const char* module, const char* parameter) {
        return instance.parameters().getParameterValue(
            instance.parameters().getParameterIndex(module, parameter));
    };
    instance.set("VCF", "Gain", 0.25f);
    instance.load("#defaults=yes\n#defaults=no\n#patchname=no\n#cm=VCF\nMode=2\n",
                  LoadMode::preset);
    EXPECT_EQ(get("VCF", "Gain"), 0.25f);
    EXPECT_EQ(get("PCore", "PName"), 0.0f);
    instance.load("#cm=VCF\nMode=2\n", LoadMode::preset);
    EXPECT_EQ(get("VCF", "Gain"), 0.5f);
    EXPECT_EQ(get("PCore", "PName"), 1.0f);
}

}  // namespace AM_PresetReader_test

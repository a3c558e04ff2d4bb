// What hosts can automate in each edition.
#include "AudioModulesFrame/hosts/HostParameters.h"
#include "AudioModulesFrame/parameters/AM_ParaMan.h"
#include "Projects/Vantor/editions/PublicParameters.h"
#include "support/EditionInstance.h"
#include "support/EditionPlayer.h"
#include "support/TestFiles.h"

#include <algorithm>
#include <charconv>
#include <gtest/gtest.h>
#include <set>
#include <string>
#include <string_view>
#include <utility>

namespace PublishedParameters_test {

constexpr Edition allEditions[] = {Edition::vantor1, Edition::vantor5, Edition::vantor1M};

// Whether a name continues a row like "Note1", "Note2".
bool continues(std::string_view previous, std::string_view name) {
    const size_t digits = std::min(name.find_first_of("0123456789"), name.size());
    const auto getNumber = [=](std::string_view text) {
        int number = 0;
        std::from_chars(text.data() + digits, text.data() + text.size(), number);
        return number;
    };
    return digits < name.size() && previous.size() > digits &&
           previous.substr(0, digits) == name.substr(0, digits) &&
           getNumber(name) == getNumber(previous) + 1;
}

// A line for each run of parameters of one module, with the number of the first.
std::string listPublished(const AM_AudioMan& engine) {
    std::string list;
    int lastModule = -1;
    std::string previous;
    for (int i = 0; i < engine.getNumPublishedParameters(); ++i) {
        const ParamInfo& info = *engine.getParamInfo(AM_HostIndex(i));
        const int module = static_cast<int>(info.moduleID);
        if (std::exchange(lastModule, module) != module) {
            const std::string name = engine.getModuleName(module);
            list += "\n" + std::to_string(i) + " " + name.substr(0, name.find(':')) + ":";
        }
        if (!continues(previous, info.shortName))
            list.append(" ").append(info.shortName);
        previous = info.shortName;
    }
    return list + "\n" + std::to_string(engine.getNumPublishedParameters()) + "\n";
}
std::string listPublished(Edition edition) {
    return listPublished(EditionPlayer(edition).engine);
}

// Hosts store automation under these numbers: when one moves, songs turn the wrong knobs.
TEST(PublishedParameters, KeepTheirNumbers) {
    EXPECT_EQ(listPublished(Edition::vantor1), R"(
0 OscA: SawOn RectOn Sync Oct Freq Fine PWidth
7 OscB: SawOn RectOn TriOn Oct Freq Fine PWidth LowFrq KPitch
16 MIX: OscA OscB Noise NoiFB
20 Filter: Cutoff Reso EnvAmt KeyAmt EnvPol KTSrc
26 Amp: Vol
27 MIDI: Repeat Drone
29 LFO: Saw Sqre Triang Freq Mode
34 HCLK: Base
35 Mod: EnvAmt EnvDW OscBAmt OscBDW LfoAmt LfoDW
41 OscA: FM PWM
43 OscB: FM PWM
45 Filter: ModDW
46 FEnv: Atk Dec Sus Rel VelDep
51 AEnv: Atk Dec Sus Rel VelDep
56 main: CcOp
57 MM1: Source Depth1
59 MM2: Source Depth1
61 MM3: Source Depth1
63 MM4: Source Depth1
65 MM1: Rect1 Curve1 Qntze1 Slew1
69 MM2: Rect1 Curve1 Qntze1 Slew1
73 MM3: Rect1 Curve1 Qntze1 Slew1
77 MM4: Rect1 Curve1 Qntze1 Slew1
81 MIDI: Glide GldMode Trigger PWRng+ PWRng- MWLLim MWULim Tune
89 Arp: Status
90 Seq: Status Bank
92 Zura: Ripples BiasMod FoldMod Folds Bias FModDpt FModA FModR
100 Vadazod: Sync Mode Flave Time Regen Mod Mix
107 VorA: Mode Q/Res BassF BassG BassVol MidF MidG MidVol HighF HighG HighVol
118 Devava: Pan Pre Decay Tone Mix
123 ZazoRar: Gain Width Trans
126 Seq1: NumStps Note1 Velo1 Type1
223 Seq2: NumStps Note1 Velo1 Type1
320
)");
    EXPECT_EQ(listPublished(Edition::vantor5), R"(
0 OscA: SawOn RectOn Sync Oct Freq Fine PWidth
7 OscB: SawOn RectOn TriOn Oct Freq Fine PWidth LowFrq KPitch
16 MIX: OscA OscB Noise NoiFB
20 Filter: Cutoff Reso EnvAmt KeyAmt EnvPol KTSrc
26 VDetune: Amount
27 Voice: NVoices
28 LFO: Saw Sqre Triang Freq Mode
33 HOPH: Base
34 GMod: NoiseSH SrcMix LowLim UppLim
38 OscA: GModFM GModPWM
40 OscB: GModFM GModPWM
42 Filter: GMod
43 VMod: EnvAmt OscBAmt
45 OscA: VModFM VModPWM
47 Filter: VMod
48 FEnv: Atk Dec Sus Rel VelDep
53 AEnv: Atk Dec Sus Rel VelDep
58 main: CcOp
59 MM1: Source Depth1
61 MM2: Source Depth1
63 MM3: Source Depth1
65 MM4: Source Depth1
67 MM1: Rect1 Curve1 Qntze1 Slew1
71 MM2: Rect1 Curve1 Qntze1 Slew1
75 MM3: Rect1 Curve1 Qntze1 Slew1
79 MM4: Rect1 Curve1 Qntze1 Slew1
83 Glide: Amt
84 Logic1: ReAlloc
85 Logic2: Prio
86 Pan: Pan1
94 Pitch: PWRng+ PWRng- Tune
97 Voice: #Dist
98 Dist: Type Amount Tone Mix Rate Crush
104 Zavuve: ingain
105 Vadazod: Sync Mode Flave Time Regen Mod Mix
112 VorA: Mode Q/Res BassF BassG BassVol MidF MidG MidVol HighF HighG HighVol
123 Devava: Pan Pre Decay Tone Mix
128 ZazoRar: Gain Width Trans
131
)");
    EXPECT_EQ(listPublished(Edition::vantor1M), R"(
0 VCOA: SawOn RectOn Sync Oct Freq Fine PWidth
7 VCOB: SawOn RectOn TriOn Oct Freq Fine PWidth LowFrq KPitch
16 MIX: OscA OscB Noise Ext NoiFB
21 VCF: Cutoff Reso EnvAmt KeyAmt EnvPol KTSrc
27 VCA: Vol
28 MIDI: Repeat Drone
30 LFO: Saw Sqre Triang Freq Mode
35 HCLK: Base
36 Mod: EnvAmt EnvDW OscBAmt OscBDW LfoAmt LfoDW ExtAmt ExtDW
44 VCOA: FM PWM
46 VCOB: FM PWM
48 VCF: ModDW
49 Env1: Atk Dec Sus Rel VelDep
54 Env2: Atk Dec Sus Rel VelDep
59 main: CcOp
60 MIDI: Glide GldMode Trigger PWRng+ PWRng- MWLLim MWULim Tune
68 Arp: Status
69 Seq: Status Bank
71 VCF: VMod GMod
73 Seq1: NumStps Note1 Velo1 Type1
170 Seq2: NumStps Note1 Velo1 Type1
267
)");
}

// Whoever automates must tell them apart, also where a format has room for 23 characters.
TEST(PublishedParameters, HaveNamesOfTheirOwn) {
    for (const Edition edition : allEditions) {
        const EditionPlayer player(edition);
        HostParameters parameters(player.engine);
        parameters.readPreferences();
        std::set<std::string> names;
        for (int i = 0; i < player.engine.getNumPublishedParameters(); ++i) {
            const std::string name =
                parameters.getName(*player.engine.getParamInfo(AM_HostIndex(i)));
            EXPECT_TRUE(names.insert(name).second) << name;
            EXPECT_LE(name.size(), 23u) << name;
        }
        EXPECT_TRUE(names.contains("Filter/Cutoff"));
    }
}

// Presets' scripts go by them, whatever people read and whatever a user's list says.
TEST(PublishedParameters, ScriptsFindThemByTheNamesThatModulesDeclare) {
    for (const Edition edition : allEditions) {
        const EditionPlayer player(edition);
        const AM_ParaMan& parameters = *player.engine.getParaMan();
        for (const ParamInfo& info : parameters.getTable()) {
            AM_AudioObject& module = *player.engine.getModuleByIndex(info.moduleID);
            std::string name = module.getParameterInfo(info.moduleParamIndex)->longName;
            EXPECT_EQ(parameters.findParameterByLongName(info.moduleID, name), info.ParamID)
                << module.getName() << ": " << name;
        }
    }
    EditionPlayer player(Edition::vantor1);
    player.set("OscA", "RectOn", 0);
    player.engine.setStateInfo("#AM=Vantor-1\n<?Oscillator_A.PulseWidth = 30;?>\n",
                               LoadMode::preset);
    EXPECT_EQ(player.get("OscA", "PWidth"), 30);
    EXPECT_EQ(player.get("OscA", "RectOn"), 0) << "people call it \"Pulse\"";
}

// What a musician reads has no names that only presets know.
TEST(PublishedParameters, PeopleReadTheirOwnWords) {
    struct Case {
        Edition edition;
        const char *module, *parameter;
        float value;
        std::string_view name, valueName;
    };
    constexpr Case cases[] = {
        {Edition::vantor1, "Vadazod", "Regen", 0, "Delay/Feedback", ""},
        {Edition::vantor1, "VorA", "Mode", 0, "EQ/Mode", "EQ"},
        {Edition::vantor1, "LFO", "NoDC", 0, "LFO/Centred", "Off"},
        {Edition::vantor1, "FltrIC", "Chip", 0, "Filter/Circuit", "Crispy"},
        {Edition::vantor1, "MM1", "Source", 3, "Matrix 1/Source", "Control A"},
        {Edition::vantor1, "CLKSRC", "srcModl", 0, "Clock/Source", "Host"},
        {Edition::vantor1M, "CLKSRC", "srcModl", 0, "Clock/Source", "LFO"},
        {Edition::vantor1M, "Out", "Out8", 14, "Outputs/Out 8", "Silent"},
        {Edition::vantor5, "HOPH", "Base", 7, "Host clock/Note value", "1/1"},
        {Edition::vantor5, "Voice", "Logic", 1, "Voices/Mode", "Unison"},
    };
    for (const auto& [edition, module, parameter, value, name, valueName] : cases) {
        const EditionPlayer player(edition);
        HostParameters parameters(player.engine);
        parameters.readPreferences();
        const ParamInfo& info = *player.engine.findParameter(module, parameter);
        EXPECT_EQ(parameters.getName(info), name);
        if (!valueName.empty()) {
            EXPECT_EQ(parameters.getValueText(info, value, 0).value, valueName) << name;
            EXPECT_EQ(player.engine.parseValueText(info.ParamID, valueName, false), value) << name;
        }
    }
    // A host may have kept the text that an earlier version has shown.
    const EditionPlayer player(Edition::vantor1);
    const AM_ParamIndex centred = player.engine.getParameterIndex("LFO", "NoDC");
    EXPECT_EQ(player.engine.parseValueText(centred, "No DC", false), 1.0f);
}

// A user's copy of the list may be missing, cut short or full of rubbish.
TEST(PublishedParameters, KeepTheirNumbersWhateverBecomesOfTheFile) {
    const TestEdition names("DamagedList");
    const auto listWith = [&](std::string_view content) {
        writeText(names.getSupportFile("publicparams"), content);
        Vantor1_AudioMan engine(static_cast<uint32_t>(Edition::vantor1));
        engine.getProcessDescription().productName = names.description.productName;
        engine.getProcessDescription().subProductName = names.description.subProductName;
        engine.engage();
        return listPublished(engine);
    };
    const std::string whole = listPublicParameters(Edition::vantor1);
    std::string holed = whole;
    holed.replace(100, 60, 60, '\0');
    const std::string expected = listWith(whole);
    for (const std::string& content :
         {std::string(), whole.substr(0, 1000), holed, std::string(whole.size(), '\xFF')})
        EXPECT_EQ(listWith(content), expected);
    EXPECT_NE(listWith("0:VCF:Cutoff\"Brightness\"\n"), expected) << "the user's order counts";
}

// Hosts and the editor's display say "On" for them, not "1".
TEST(PublishedParameters, SwitchesHaveNamedValues) {
    for (const Edition edition : allEditions) {
        const EditionPlayer player(edition);
        for (int i = 0; i < player.engine.getNumPublishedParameters(); ++i) {
            const ParamInfo& info = *player.engine.getParamInfo(AM_HostIndex(i));
            if (info.kind == ParamKind::integer && info.maxValue - info.minValue == 1) {
                EXPECT_EQ(player.engine.getValueNames(info.ParamID).size(), 2)
                    << player.engine.getModuleName(static_cast<int>(info.moduleID)) << " "
                    << info.shortName;
            }
        }
    }
}

}  // namespace PublishedParameters_test

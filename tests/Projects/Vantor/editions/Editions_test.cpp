// Each edition is what its hosts, its menus and its presets take it for.
#include "AudioModulesFrame/description/AM_ControllerPages.h"
#include "AudioModulesFrame/description/AM_MenuRegistry.h"
#include "AudioModulesFrame/engine/AM_EngineParameters.h"
#include "AudioModulesFrame/engine/AM_EngineStates.h"
#include "AudioModulesFrame/engine/AM_ModuleTable.h"
#include "AudioModulesFrame/modules/AM_MainCircuit.h"
#include "AudioModulesFrame/modules/AM_ParaMod.h"
#include "AudioModulesFrame/parameters/AM_ParaMan.h"
#include "AudioModulesFrame/stock/AM_GridCircuit.h"
#include "Projects/Vantor/common/CalibrationPresets.h"
#include "Projects/Vantor/editions/BuiltInPresets.h"
#include "support/EditionPlayer.h"
#include "support/TraceText.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <set>
#include <sstream>
#include <string>

namespace Editions_test {

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

// Builds the engine of each edition, mostly through EditionPlayer, and compares what it reports
// with fixed expectations: descriptions, trace messages, menu numbers, clocks, presets, controller
// pages and note modulation. The helpers turn a preset text into "module:parameter" names and look
// these up in a running engine, so a preset that names something its edition lacks fails with that
// name. Most tests build their own players, so settings made in one do not reach another.
constexpr Edition allEditions[] = {Edition::vantor1, Edition::vantor5, Edition::vantor1M};
// The editions with built-in presets and a modulation menu to check. Vantor-1M is expected to have
// no built-in presets.
constexpr Edition mainEditions[] = {Edition::vantor1, Edition::vantor5};

// The values that a preset gives, each as "module:parameter".
std::vector<std::string> listParameters(const std::string& preset) {
    std::vector<std::string> names;
    std::istringstream lines(preset);
    std::string module;
    // Reading ends at the "$$$$" line, since what follows it is not made of "name=value" lines.
    for (std::string line; std::getline(lines, line) && !line.starts_with("$$$$");) {
        // Without an '=' the name is the whole line, which is how such lines are told apart and
        // skipped below.
        const std::string name = line.substr(0, line.find('='));
        // A "#cm=" line names the module for the lines after it: "#cm=Env1" and then "Dec=12" give
        // "Env1:Dec". Values ahead of the first such line are left out.
        if (name == "#cm")
            module = line.substr(4);
        else if (name != line && !module.empty())
            names.push_back(module + ":" + name);
    }
    return names;
}

// Splits each name at its first colon, so a parameter name may contain one but a module name may
// not. The expectation does not stop the loop, so one run reports all unknown names of a preset.
void expectAllKnown(const EditionPlayer& player, const std::string& preset) {
    for (const std::string& name : listParameters(preset)) {
        const size_t colon = name.find(':');
        EXPECT_NE(player.engine.parameters().findParameter(name.substr(0, colon).c_str(),
                                                           name.substr(colon + 1).c_str()),
                  nullptr)
            << name;
    }
}

std::vector<std::string> listEffects(EditionPlayer& player) {
    std::vector<std::string> running;
    // The cast to a reference throws std::bad_cast if "FXGrid" is another kind of module, which
    // fails the test instead of giving an empty list.
    const auto& grid = dynamic_cast<AM_GridCircuit&>(*player.engine.modules().findModule("FXGrid"));
    // Only the first cell of each row is looked at. The names come in row order, and the callers
    // compare that order as well.
    for (const auto& row : grid.getStructure().cells) {
        if (row[0].has(AM_Grid_Active))
            running.emplace_back(row[0].getName());
    }
    return running;
}

TEST(Editions, DescribeThemselves) {
    // The parameter takes exactly four characters and the terminating zero, so a code of another
    // length does not compile. The engine is never engaged here: the description has to be there
    // after construction.
    const auto describe = [](const char(&code)[5]) {
        const Vantor1_AudioMan engine(pluginCode(code));
        const ProcessDescription& description = engine.getProcessDescription();
        return description.displayName + ", " + description.subProductName + ", " +
               std::to_string(description.channelsPerBus);
    };
    EXPECT_EQ(describe("Xk_1"), "Vantor-1 1.1.3, Vantor-1, 2");
    EXPECT_EQ(describe("Xk_5"), "Vantor-5 1.1.3, Vantor-5, 2");
    EXPECT_EQ(describe("Xk_M"), "Vantor-1 Multi I/O 1.1.3, Vantor-1M, 8");

    // Vantor-1M can be built from its code, as above, but is not among the plugin definitions.
    EXPECT_EQ(countPluginDefinitions(), 2u);
    EXPECT_EQ(findPluginDefinition(pluginCode("Xk_M")), nullptr);

    // A code that belongs to no edition still has to give an engine that can be engaged.
    Vantor1_AudioMan unknown(pluginCode("none"));
    unknown.engage();
    EXPECT_EQ(unknown.modules().getNumModules(), 3);  // those of every engine
}

TEST(Editions, SetUpOnlyWhatTheyHave) {
    // Has to exist before the players, because the messages to be checked come while they are set
    // up.
    TraceText trace;
    for (const Edition edition : allEditions)
        const EditionPlayer player(edition);
    std::istringstream lines(trace.take());
    for (std::string line; std::getline(lines, line);)
        EXPECT_THAT(line, AllOf(Not(HasSubstr("couldn't")), Not(HasSubstr("Couldn't")),
                                Not(HasSubstr("failed")), Not(HasSubstr("running order"))));
}

TEST(Editions, RenderEveryModuleThatIsAdded) {
    struct Probe : AM_AudioObject {
        explicit Probe(AM_AudioMan* owner) : AM_AudioObject(owner, "Probe: Probe") {}
        void process(uint32_t, uint32_t, circuitModule&, globalData&) override { hasRun = true; }
        bool hasRun = false;
    };
    for (const Edition edition : allEditions) {
        Probe* probe = nullptr;
        // The probe is added through the player's own hook, while the engine is being set up. It
        // has no connections or settings, so being added must be enough to have it processed.
        EditionPlayer player(edition, 48000.0, "Vantor Test",
                             {.addModules = [&](AM_AudioMan& engine) {
                                 engine.addModule(probe = new Probe(&engine));
                             }});
        player.render(0.1);
        EXPECT_TRUE(probe->hasRun) << player.engine.getProcessDescription().subProductName;
    }
}

// The order of all modules in one test: each source has the number by which menus offer it.
TEST(Editions, SourcesHaveTheirMenuNumbers) {
    // One table serves both editions. A text that a menu lacks is simply never matched, which is
    // why "Key Follow" and "Key Follow 1" can both stand for the same source.
    const std::pair<const char*, const char*> sourcesOfItems[] = {
        {"Mod Wheel", "ModWhl"},
        {"Pitch Wheel", "PitchW"},
        {"Control A", "CtrlA"},
        {"Control B", "CtrlB"},
        {"LFO", "LFO"},
        {"Clock Phase", "Phase"},
        {"Trigger", "Trigger"},
        {"Gate", "Gate"},
        {"Key Follow", "KeyFollow"},
        {"Key Follow 1", "KeyFollow"},
        {"Key Follow 2", "KeyFollow2"},
        {"Key Follow + PB", "KeyFollow+PB"},
        {"Velocity", "Velocity"},
        {"Wavefolder AR", "WaveFolderAR"},
        {"Filter Envelope", "Filter Envelope"},
        {"Amp Envelope", "Amp Envelope"},
        {"Voice Index", "Voice Index"},
    };
    for (const Edition edition : mainEditions) {
        const EditionPlayer player(edition);
        const std::string& name = player.engine.getProcessDescription().subProductName;
        const AM_MenuRegistry::Entry* menu = AM_MenuRegistry::findMenu("ModulationMenu", name);
        ASSERT_NE(menu, nullptr);
        // Starting with -1 makes the count below independent of whether the menu has an item with
        // that value. Being a set, it also counts items that share a number once.
        std::set<int> offered{-1};
        for (const AM_MenuRegistry::Item& item : menu->items) {
            offered.insert(item.value);
            for (const auto& [text, source] : sourcesOfItems) {
                if (item.name == text) {
                    EXPECT_EQ(player.engine.modules().findModSource(source), item.value)
                        << name << ": " << source << " has moved";
                }
            }
        }
        // Kept out of the table above because the source behind this one menu text has a different
        // name in each edition.
        const char* const aftertouch = edition == Edition::vantor5 ? "Pressure" : "Aftertouch";
        EXPECT_EQ(player.engine.modules().findModSource(aftertouch),
                  AM_MenuRegistry::findItem(*menu, "Aftertouch")->value);
        const size_t numHidden = edition == Edition::vantor5 ? 1 : 0;  // "Host Sync Phase"
        // The -1 is taken off again and the hidden source added. If a menu offers -1 and 0 to 19,
        // the set holds 21 numbers, so Vantor-1 must have 20 sources and Vantor-5 must have 21.
        EXPECT_EQ(offered.size() - 1 + numHidden,
                  static_cast<size_t>(player.engine.modules().getNumModSources()))
            << name << ": a source has no line in ProductRecords.cpp";
    }
}

TEST(Editions, OfferTheirClocks) {
    const auto listClocks = [](Edition edition) {
        const EditionPlayer player(edition);
        // The names are copied into strings, as the player they come from is gone when the
        // function returns.
        std::vector<std::string> names;
        for (const ValueName& name : player.engine.parameters().getValueNames(
                 player.engine.parameters().getParameterIndex("CLKSRC", "srcModl")))
            names.emplace_back(name.text);
        return names;
    };
    // The order counts as well as the names: "Host" comes first in Vantor-1 and last in Vantor-1M.
    EXPECT_THAT(listClocks(Edition::vantor1), ElementsAre("Host", "Keys", "LFO"));
    EXPECT_THAT(listClocks(Edition::vantor1M), ElementsAre("LFO", "Keys", "Host"));
}

TEST(Editions, CalibrationsReachTheirModules) {
    for (const Edition edition : allEditions) {
        const EditionPlayer player(edition);
        for (const auto module : {CalibratedModule::oscillatorA, CalibratedModule::oscillatorB,
                                  CalibratedModule::filterEnvelope, CalibratedModule::ampEnvelope,
                                  CalibratedModule::filter}) {
            // This checks names only, not values. A parameter that is renamed in a module but not
            // in its calibrations shows up here.
            for (const auto& preset : getCalibrationPresets(edition, module))
                expectAllKnown(player, preset.text);
        }
    }

    // Nothing has been loaded or set yet, so the first three values are those the edition starts
    // with.
    EditionPlayer player(Edition::vantor5);
    EXPECT_EQ(player.get("FltrIC", "Chip"), 3.0f);
    EXPECT_EQ(player.get("Filter", "Model"), 1.0f);
    EXPECT_EQ(player.get("Filter", "LSCoef"), 15.0f);
    // Setting this one parameter must also change parameters of another module, "Filter", which
    // the test never sets itself.
    player.set("FltrIC", "Chip", 1.0f);  // "Rounded"
    EXPECT_EQ(player.get("Filter", "Model"), 0.0f);
    EXPECT_EQ(player.get("Filter", "LSCoef"), 0.0f);
    // Compared with a small tolerance, since 130.46 has no exact float value.
    EXPECT_FLOAT_EQ(player.get("Filter", "COScl"), 130.46f);
}

TEST(Editions, StartWithTheirSounds) {
    for (const Edition edition : mainEditions) {
        EditionPlayer player(edition);
        for (size_t i = 0; i < countBuiltInPresets(edition); ++i)
            expectAllKnown(player, getBuiltInPreset(edition, i));
    }
    EXPECT_EQ(countBuiltInPresets(Edition::vantor1M), 0u);

    // The player is not given a preset here, so the values below must be in place once it is
    // built.
    EditionPlayer mono(Edition::vantor1);
    EXPECT_EQ(mono.get("AEnv", "Atk"), 10.0f);
    // The parameter holds the number of a source, which depends on the order of the modules, so it
    // is looked up by name. "Dest1" below holds a parameter index and is treated likewise.
    EXPECT_EQ(mono.get("MM1", "Source"), mono.engine.modules().findModSource("Velocity"));
    EXPECT_THAT(listEffects(mono), ElementsAre("ZazoRar"));

    EditionPlayer poly(Edition::vantor5);
    EXPECT_EQ(poly.get("OscA", "Oct"), 3.0f);
    EXPECT_EQ(poly.get("MM2", "Source"), poly.engine.modules().findModSource("Pressure"));
    EXPECT_EQ(poly.get("MM2", "Dest1"), poly.engine.parameters().getParameterIndex("LFO", "Freq"));
    EXPECT_EQ(poly.get("Circuit", "#Dist"), 0.0f);
    EXPECT_THAT(listEffects(poly), ElementsAre("Zavuve", "Vadazod", "VorA", "Devava", "ZazoRar"));
}

// Presets of Vantor-1M, and old ones, use these names.
TEST(Editions, KnowOlderNames) {
    for (const Edition edition : allEditions) {
        EditionPlayer player(edition);
        // Each value is read back under the same older name, so both the loading of a preset and
        // the lookup of a parameter have to know it.
        player.engine.states().setStateInfo(
            "#cm=Env1\nDec=12\n#cm=VCOB\nFine=3\n#cm=VCF\nCutoff=40\n", LoadMode::preset);
        EXPECT_EQ(player.get("Env1", "Dec"), 12.0f);
        EXPECT_EQ(player.get("VCOB", "Fine"), 3.0f);
        EXPECT_EQ(player.get("VCF", "Cutoff"), 40.0f);
    }
}

TEST(Editions, ShowPagesOfKnobs) {
    // The pages are built anew on each call, so the labels read further down reflect the settings
    // made just before.
    const auto getPages = [](EditionPlayer& player) {
        std::vector<AM_ControllerLayoutPage> pages;
        player.engine.createControllerLayout(0, 8, pages);
        return pages;
    };
    EditionPlayer multiOutput(Edition::vantor1M);
    EXPECT_TRUE(getPages(multiOutput).empty());
    EditionPlayer poly(Edition::vantor5);
    EXPECT_EQ(getPages(poly).size(), 4u);

    EditionPlayer mono(Edition::vantor1);
    const auto pages = getPages(mono);
    // Stops the test here if the number is wrong, because pages are picked by index below.
    ASSERT_EQ(pages.size(), 7u);
    for (const AM_ControllerLayoutPage& page : pages) {
        EXPECT_EQ(page.getParameterCount(), 8) << page.getName();
        for (const auto& section : page.getSections()) {
            for (const auto& slot : section.parameters)
                EXPECT_EQ(slot.descriptor == nullptr, slot.label.empty()) << slot.label;
        }
    }

    // The labels depend on other settings: with these two, one slot must read "Feedback" and
    // another must take the name of the chosen target, "Cutoff". Pages, sections and slots count
    // from zero, so page 5 is the sixth.
    mono.set("MIX", "NoiFB", 1.0f);
    mono.set("MM1", "Dest1", mono.engine.parameters().getParameterIndex("Filter", "Cutoff"));
    const auto getLabel = [&](size_t page, size_t section, size_t slot) {
        return getPages(mono)[page].getSections()[section].parameters[slot].label;
    };
    EXPECT_EQ(getLabel(1, 0, 2), "Feedback");
    EXPECT_EQ(getLabel(5, 1, 1), "Cutoff");
    EXPECT_EQ(getLabel(5, 2, 1), "Depth");
}

// The host's modulation of single notes has 16 modulators to share.
TEST(Editions, ShareOutModulators) {
    EditionPlayer player(Edition::vantor5);
    // Each change is rendered before the next one is made, so the engine meets them one after
    // another and the modulators differ in how long they have been quiet.
    const auto modulate = [&](uint32_t parameter, float amount) {
        player.engine.setNoteParameterModulation(AM_ParamIndex(parameter), amount, -1, 0, 60, 0);
        player.render(0.01);
    };
    // A reference to the engine's own list, so every call of listTargets sees the current targets.
    const auto& modulators = player.engine.getRootCircuit()->getParaModList().modulators;
    const auto listTargets = [&] {
        std::vector<int32_t> targets;
        for (const AM_ParaMod* modulator : modulators)
            targets.push_back(modulator->getTargetParameter());
        return targets;
    };
    // Gives each of the 16 modulators a target, so the next new parameter can only be served by
    // taking one over.
    for (uint32_t parameter = 1; parameter <= 16; ++parameter)
        modulate(parameter, 1.0f);
    // Using parameter 1 again makes parameter 2 the one that has been quiet for longest, so 17
    // takes the second place and not the first.
    modulate(1, 2.0f);
    modulate(17, 1.0f);  // in place of the one that has been quiet for longest
    EXPECT_THAT(listTargets(), ElementsAre(1, 17, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16));
    // An amount of zero gives the modulator up. By age alone parameter 3 would be next, but 18 has
    // to land in the place of 4, at index 3.
    modulate(4, 0.0f);
    modulate(18, 1.0f);  // in place of the one that does nothing any more
    EXPECT_EQ(listTargets()[3], 18);

    EditionPlayer none(Edition::vantor1M);
    // There is nothing to compare here: the test passes if the call returns.
    none.engine.setNoteParameterModulation(AM_ParamIndex(5), 1.0f, -1, 0, 60, 0);
}

}  // namespace Editions_test

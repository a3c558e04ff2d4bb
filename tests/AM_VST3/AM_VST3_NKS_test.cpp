// What a VST 3 host with an NKS controller reads about parameters, and hears from the engine.
#include "AM_VST3/AM_VST3_NKSMetadata.h"
#include "AM_VST3/AM_VST3_Processor.h"
#include "AM_VST3/Vst3Lists.h"
#include "AudioModulesFrame/engine/AM_EngineParameters.h"
#include "AudioModulesFrame/modules/AM_AudioObject.h"

#include <atomic>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <nlohmann/json.hpp>
#include <string>
#include <vector>

namespace AM_VST3_NKS_test {

using namespace Steinberg;

using enum ParamKind;
using ParamFlag::automatable;

constexpr ValueName modes[] = {"Mono", "Poly"};
constexpr ValueName waves[] = {"sine", "Pulse", "Wobble"};
constexpr ValueName filters[] = {"LP 24db", "Noise", "Notch"};
constexpr ValueName longNames[] = {"Two Word", "Two Words", "Wonderful Whistles", "Grüße, Café"};

constexpr ParamInfo oscillator[] = {
    {"Level", "Level", continuous, 0, 1, 0, automatable},
    {"Pan", "Pan", continuous, -1, 2, 0, automatable},
    {"On", "On", integer, 0, 1, 0, automatable, offOnNames},
    {"Mode", "Mode", integer, 0, 1, 0, automatable, modes},
    {"Oct", "Octave", integer, -1, 1, 0, automatable},
    {"Count", "Count", integer, 1, 3, 1, automatable},
    {"Few", "Few", integer, 0, 3, 0, automatable, waves},
    {"Many", "Many", integer, 0, 2, 0, automatable, longNames},
    {"Long", "Long", integer, 0, 3, 0, automatable, longNames},
    ParamInfo("Wave", "Wave", integer, 0, 2, 0, automatable, waves)
        .withHostFlags(ParamHostFlag::waveShapes),
};
constexpr ParamInfo filter[] = {
    ParamInfo("Type", "Type", integer, 0, 2, 0, automatable, filters)
        .withHostFlags(ParamHostFlag::filterTypes | ParamHostFlag::waveShapes)
        .withOrder(2000),
    ParamInfo("Reso", "Resonance", continuous, 0, 1, 0, automatable).withOrder(1000),
    {"Hidden", "Hidden", continuous, 0, 1, 0},
};

class Module : public AM_AudioObject {
public:
    Module(AM_AudioMan* owner, const char* name, std::span<const ParamInfo> table)
        : AM_AudioObject(owner, name) {
        setParameterTable(table);
    }
};

class Product : public AM_AudioMan {
public:
    Product() { engage(); }
    void createModules() override {
        addModule(new Module(this, "Osc: Oscillator", oscillator));
        addModule(new Module(this, "VCF: Filter", filter));
    }
    std::vector<AM_NKSSectionDefinition> getNKSSectionDefinitions() const override {
        return {{"Shaping", {"Filter"}}, {"Sources", {"Oscillator", "Filter"}}, {"Effects", {}}};
    }
    AM_NKSSectionMap getNKSSectionMap() const override { return {{"Oscillator", {"Oct"}}}; }

    int32_t find(const char* module, const char* name) const {
        return parameters().findParameter(module, name)->publishedIndex.number();
    }
};

// The context that a plug-in gets, and its handler.
class Host : public Vst3Handler, public nks::INKSHost {
public:
    tresult PLUGIN_API queryInterface(const TUID id, void** object) override {
        if (hasKeyboard)
            QUERY_INTERFACE(id, object, nks::INKSHost::iid, nks::INKSHost)
        return Vst3HostObject::queryInterface(id, object);
    }
    uint32 PLUGIN_API addRef() override { return ++references; }
    uint32 PLUGIN_API release() override { return --references; }

    tresult PLUGIN_API nksHostCall(int32 message, uint64 size, void* data, float) override {
        EXPECT_EQ(message, 0x4B490014);
        keyColours.emplace_back(static_cast<char*>(data), size);
        return kResultOk;
    }

    FUnknown* asContext() { return static_cast<Vst::IComponentHandler*>(this); }

    bool hasKeyboard = false;
    std::vector<std::string> keyColours;
    std::atomic<uint32> references{1};
};

TEST(NKSMetadata, ChoosesAControlAndTextsForEachParameter) {
    struct Case {
        const char* module;
        const char* parameter;
        int type, style;
        std::vector<std::string> texts;
    };
    const Case cases[] = {
        {"Osc", "Level", 0, 1, {}},
        {"Osc", "Pan", 1, 1, {}},
        {"Osc", "On", 2, 3, {"Off", "On"}},
        {"Osc", "Mode", 2, 2, {"Mono", "Poly"}},
        {"Osc", "Oct", 4, 2, {"-1", "0", "1"}},
        {"Osc", "Count", 3, 5, {"1", "2", "3"}},
        {"Osc", "Few", 3, 5, {"sine", "Pulse", "Wobble", "MISMATCH"}},
        {"Osc", "Many", 3, 5, {"Two Word", "TwoWords", "Wond...s"}},
        {"Osc", "Long", 3, 5, {"Two Word", "TwoWords", "Wond...s", "Grü...é"}},
        {"Osc", "Wave", 3, 6, {"sine", "square", "Wobble"}},
        {"VCF", "Type", 3, 7, {"resonant_lo_pass", "noise", "Notch"}},
    };
    const Product product;
    const NKS::ParameterDescriptions descriptions = getNKS_ParameterDescriptiveInfo(product);
    for (const Case& each : cases) {
        SCOPED_TRACE(each.parameter);
        const auto& description = descriptions.at(product.find(each.module, each.parameter));
        EXPECT_EQ(static_cast<int>(description.type), each.type);
        EXPECT_EQ(static_cast<int>(description.style), each.style);
        EXPECT_EQ(description.valueCount, each.texts.size());
        EXPECT_EQ(description.valueTexts, each.texts);
    }
}

TEST(NKSMetadata, SortsModulesIntoTheSectionsOfTheProduct) {
    using nlohmann::json;
    const Product product;
    const auto entry = [&](const char* module, const char* parameter, const char* name) {
        return json{{"id", product.find(module, parameter)}, {"name", name}};
    };
    const auto section = [](const char* name, const char* module, const std::vector<json>& list) {
        const json group{{"name", module}, {"parameters", list}};
        return json{{"name", name}, {"sections", json::array({group})}};
    };
    // Hosts list them the other way round.
    ASSERT_LT(product.find("VCF", "Reso"), product.find("VCF", "Type"));

    const json document = json::from_msgpack(NKS::serialize({{}, {}, buildNKSSections(product)}));
    EXPECT_THAT(
        document.at("parameter_navigation").at("groups").get<std::vector<json>>(),
        testing::ElementsAre(section("Shaping", "Filter",
                                     {entry("VCF", "Type", "Type"), entry("VCF", "Reso", "Reso")}),
                             section("Sources", "Oscillator", {entry("Osc", "Oct", "Octave")}),
                             json{{"name", "Effects"}, {"sections", json::array()}}));
}

TEST(NKSHost, GetsAColourForEveryKey) {
    Host host;
    host.hasKeyboard = true;
    const auto plugin = owned(new AM_VST3_Processor(Edition::vantor1));
    ASSERT_EQ(plugin->initialize(host.asContext()), kResultOk);
    plugin->handleNotification(AM_HostNotification::keyColoursChanged, 100);
    ASSERT_EQ(host.keyColours.size(), 128u);
    for (size_t key = 0; key < host.keyColours.size(); ++key)
        EXPECT_EQ(host.keyColours[key], std::string({static_cast<char>(key), 15}));
    plugin->terminate();
    EXPECT_EQ(host.references, 1u);
}

TEST(NKSHost, IsLookedForAgainWhenThePagesChange) {
    Host host;
    const auto plugin = owned(new AM_VST3_Processor(Edition::vantor1));
    ASSERT_EQ(plugin->initialize(host.asContext()), kResultOk);
    const auto changePagesAndColours = [&] {
        plugin->handleNotification(AM_HostNotification::controllersChanged, 0);
        plugin->handleNotification(AM_HostNotification::keyColoursChanged, 0);
        plugin->setComponentHandler(&host);  // one of the calls within which it is told
    };
    changePagesAndColours();
    EXPECT_TRUE(host.keyColours.empty());
    EXPECT_EQ(host.restartFlags & Vst::kParamTitlesChanged, 0);

    host.hasKeyboard = true;
    changePagesAndColours();
    EXPECT_EQ(host.keyColours.size(), 128u);
    EXPECT_NE(host.restartFlags & Vst::kParamTitlesChanged, 0);
    plugin->terminate();
}

}  // namespace AM_VST3_NKS_test

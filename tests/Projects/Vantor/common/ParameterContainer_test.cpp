// Containers read their owner's parameters; selectors send their presets.
#include "Projects/Vantor/common/ParameterContainer.h"

#include "AudioModulesFrame/basics/AM_Messages.h"
#include "support/RenderHarness.h"

#include <gtest/gtest.h>
#include <string>
#include <vector>

namespace ParameterContainer_test {

constexpr ParamInfo ownParameters[] = {{"Level", "Level", ParamKind::continuous, 0, 1, 1}};
constexpr ParamInfo sliceParameters[] = {
    {"Shape", "Shape", ParamKind::integer, 0, 1, 1, 0, offOnNames},
    {"Depth", "Depth", ParamKind::continuous, 0, 100, 25}};

class Owner : public AM_AudioObject, public ParameterContainerOwner {
public:
    explicit Owner(AM_AudioMan* manager) : AM_AudioObject(manager, "Own: Owner") {
        setParameterTable(ownParameters);
        slice_ = new ParameterContainerModule(manager, "Slice: A Slice", this, sliceParameters);
        add(slice_);
    }
    uint32_t getParameterMemorySize() const override { return 3 * sizeof(float); }
    void* getContainerParameterPointer(const ParameterContainerModule& container,
                                       uint32_t index) override {
        return &container == slice_ ? getParameterMemory() + 1 + index : nullptr;
    }

    ParameterContainerModule* slice_;
};

TEST(ParameterContainer, ShowsItsOwnersValues) {
    RenderHarness harness;
    auto& owner = harness.add<Owner>();
    harness.start();
    EXPECT_EQ(harness.get(owner, "Shape"), 1.0f);
    EXPECT_EQ(harness.get(owner, "Depth"), 25.0f);
    harness.set(owner, "Depth", 40.0f);
    EXPECT_EQ(owner.getParameterMemory()[2], 40.0f);
    EXPECT_EQ(owner.slice_->getValueNames(0).size(), 2u);
    EXPECT_EQ(owner.slice_->getParameterInfo(2), nullptr);
    EXPECT_EQ(owner.slice_->getParameterPointer(2), nullptr);
}

class Listener : public AM_Object {
public:
    void receiveMessage(AM_Object*, AM_Message message) override {
        if (const auto* preset = message.as<AM_Message_ApplyModulePreset>())
            applied.emplace_back(preset->text);
    }
    std::vector<std::string> applied;
};

TEST(PresetSelector, SendsTheChosenPreset) {
    AM_ObjectHost host(4);
    Listener listener;
    PresetSelectorModule selector(nullptr, "FEnvIC: Flt Env Tweak");
    listener.setHost(&host);
    selector.setHost(&host);
    selector.setPresetList({{"Normal", "#cm=Env1\nMode=0"},
                            {"A Name That Is Longer Than Thirty-One", "#cm=Env1\nMode=1"},
                            {"Piano", "#cm=Env1\nMode=2"}});
    ASSERT_NE(selector.getParameterInfo(0), nullptr);
    EXPECT_EQ(selector.getParameterInfo(0)->maxValue, 2.0f);
    EXPECT_EQ(selector.getParameterInfo(1), nullptr);
    EXPECT_STREQ(selector.getValueNames(0)[1].text, "A Name That Is Longer Than Thir");

    selector.setPresetList({});  // too late
    EXPECT_EQ(selector.getValueNames(0).size(), 3u);

    for (float choice : {1.0f, 1.5f, 3.0f, -1.0f})
        selector.setParameter(0, choice);
    EXPECT_EQ(listener.applied, (std::vector<std::string>{"#cm=Env1\nMode=1", "#cm=Env1\nMode=2"}));
}

TEST(PresetSelector, WithoutPresetsOffersADummy) {
    PresetSelectorModule selector(nullptr, "FltrIC: Filter Tweak");
    EXPECT_EQ(selector.getParameterInfo(0)->maxValue, 0.0f);
    EXPECT_STREQ(selector.getValueNames(0)[0].text, "Dummy");
}

}  // namespace ParameterContainer_test

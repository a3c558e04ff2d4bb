// The table of parameters: building, setting, ramps and checks.
#include "AudioModulesFrame/parameters/AM_ParaMan.h"

#include "AudioModulesFrame/engine/AM_AudioManager.h"
#include "AudioModulesFrame/engine/AM_EngineParameters.h"
#include "AudioModulesFrame/engine/AM_ModuleTable.h"
#include "AudioModulesFrame/engine/AM_ParameterSetup.h"

#include <cstring>
#include <gtest/gtest.h>
#include <limits>
#include <thread>
#include <type_traits>

namespace AM_ParaMan_test {

using enum ParamKind;

// Whoever mixes up a parameter's two numbers can't build.
static_assert(!std::is_constructible_v<AM_HostIndex, AM_ParamIndex>);
static_assert(!std::is_constructible_v<AM_ParamIndex, AM_HostIndex>);
// A plain number has to be wrapped by hand, as in AM_ParamIndex(100000). The way back is open:
// tests below turn an AM_ParamIndex into an int or a float.
static_assert(!std::is_convertible_v<int, AM_HostIndex>);
static_assert(!std::is_convertible_v<int, AM_ParamIndex>);

// Names count from the parameter's minimum. Mode starts at 1, so Low is 1, Band 2 and High 3.
constexpr ValueName modeNames[] = {"Low", "Band", "High"};

// A filter with one parameter of every kind that modules have.
class Filter : public AM_AudioObject {
public:
    // The order must match the rows of the table below, because these numbers serve as indices
    // into it. The last entry is their count and sets the table's size.
    enum Parameter { cutoff, mode, phase, source, gate, level, label, numParameters };

    explicit Filter(AM_AudioMan* owner) : AM_AudioObject(owner, "VCF: Filter") {
        // Each row stands for another way of handling: Cut and Phase ramp, Mode and Label notify
        // the module, Src and VcaSrc take their choices from the engine's sources, and Lvl is
        // written by the module. Phase isn't automatable here; the engine below changes that.
        static constexpr ParamInfo table[numParameters] = {
            {"Cut", "Cutoff", continuous, 0, 1, 0.25f, ParamFlag::knob},
            {"Mode", "Filter Mode", integer, 1, 3, 1,
             ParamFlag::automatable | ParamFlag::notifiesModule, modeNames},
            {"Phase", "Phase", continuous, 0, 360, 0, ParamFlag::smoothed | ParamFlag::cyclic},
            {"Src", "Source", integer, 0, 0, 0, ParamFlag::sourceSelector},
            {"VcaSrc", "VCA Source", integer, 0, 0, 0,
             ParamFlag::sourceSelector | ParamFlag::restrictedSources},
            {"Lvl", "Level", meter, 0, 1, 0},
            {"Label", "Label", ComplexType::text, 8, 0, ParamFlag::notifiesModule},
        };
        setParameterTable(table);
        addTypeFlags(AM_TYPE_ActiveSwitch);
    }

    // The text lives in this class, so the base class can't know its address. All other parameters
    // keep the storage that the base gives them.
    void* getParameterPointer(uint32_t index) override {
        return index == label ? text : AM_AudioObject::getParameterPointer(index);
    }
    // Only records the call, so that tests can see when and with what value the module was
    // notified.
    void setParameter(uint32_t index, float value) override {
        lastIndex = index;
        lastValue = value;
    }

    char text[8] = "";
    // Atomic because the thread that sets a parameter may get here while others are running. 99 is
    // no parameter's index and so means that no call has come yet.
    std::atomic<uint32_t> lastIndex{99};
    std::atomic<float> lastValue{0.0f};
};

// Two modulation sources; the second may drive an amplifier.
class Envelopes : public AM_AudioObject {
public:
    explicit Envelopes(AM_AudioMan* owner) : AM_AudioObject(owner, "Env: Envelope") {
        setNumSources(2);
    }
    // The base fills in the entry first, and the flag is then added to those it has set. Index 1
    // is "Envelope 1".
    void getModSourceName(uint32_t index, ModSourceName& out) override {
        AM_AudioObject::getModSourceName(index, out);
        if (index == 1)
            out.flags |= ModSourceFlag::restricted;
    }
};

class Engine : public AM_AudioMan {
public:
    // Pads and matrix slots add parameters of their own, so their numbers must be set before
    // engage() builds the table. The virtual calls that engage() makes from this constructor reach
    // the overrides below.
    explicit Engine(uint32_t padAxes = 0, uint32_t matrixSlots = 0) {
        getProcessDescription().hasModSources = true;
        setXYPadLayout(padAxes, 2);
        setNumMatrixSlots(matrixSlots);
        engage();
    }

    void createModules() override {
        addModule(new Envelopes(this));
        addModule(filter = new Filter(this));
    }
    void setupParameters() override {
        // The order 1200 puts Phase behind all other published parameters, although its row in the
        // table doesn't make it automatable.
        setup().makeAutomatable("VCF", "Phase", 1200);
        // Replaces the 0 in Src's row, so a new engine starts with Envelope 0 selected.
        setup().setDefaultModulation("VCF", "Src", "Envelope 0");
    }

    // The enum counts within the module, while the engine counts through all modules. The sum is
    // valid once engage() has placed the filter.
    AM_ParamIndex index(Filter::Parameter parameter) const {
        return AM_ParamIndex(filter->getFirstParameterIndex() + parameter);
    }
    // Reads the copy that the module works with. During a ramp it differs from the table's value,
    // which is already the target.
    float valueInFilter(Filter::Parameter parameter) {
        return filter->getParameterFloat(parameter);
    }
    // Each call moves a ramp on by one step. A full ramp takes 50 steps, so the counts in the
    // tests below are steps of a ramp.
    void renderChunks(int count) {
        circuitModule record;
        for (int i = 0; i < count; ++i)
            getParaMan()->process(0, 4, record, *getGlobalData());
    }

    Filter* filter = nullptr;
};

TEST(ParaMan, BuildsTheTableFromTheModules) {
    Engine engine;
    AM_ParaMan& manager = *engine.getParaMan();
    const ParamInfo& phase = manager.getTable()[engine.index(Filter::phase)];
    // This is the count without pads and matrix slots. The test of the XY pads adds its own to the
    // same 61.
    EXPECT_EQ(manager.getNumParameters(), 61u);
    EXPECT_EQ(phase.moduleParamIndex, uint32_t{Filter::phase});
    EXPECT_STREQ(engine.modules().getModuleName(phase.moduleID), "VCF: Filter");

    // The explicit order puts it last; what isn't automatable has no place.
    EXPECT_EQ(manager.getPublishedList().back(), engine.index(Filter::phase));
    EXPECT_EQ(engine.parameters().getInternalIndex(phase.publishedIndex),
              engine.index(Filter::phase));
    EXPECT_FALSE(engine.parameters().getPublishedIndex(engine.index(Filter::source)).exists());

    // Defaults stand in the modules; selectors offer what there is.
    EXPECT_EQ(engine.valueInFilter(Filter::cutoff), 0.25f);
    // Source 0 is "none", so the entries run from 0 to envelope + 1, which makes envelope + 2 of
    // them: Envelope 1 comes directly behind Envelope 0.
    const int envelope = engine.modules().findModSource("Envelope 0");
    EXPECT_EQ(engine.valueInFilter(Filter::source), static_cast<float>(envelope));
    const ValueNames sources = engine.parameters().getValueNames(engine.index(Filter::source));
    ASSERT_EQ(sources.size(), envelope + 2u);
    EXPECT_STREQ(sources[0].text, "none");
    EXPECT_STREQ(sources[envelope + 1].text, "Envelope 1");
    EXPECT_EQ(engine.parameters().getValueNames(engine.index(Filter::gate)).size(), 1u);
}

TEST(ParaMan, RampsSmoothedValues) {
    Engine engine;
    AM_ParaMan& manager = *engine.getParaMan();
    const AM_ParamIndex cutoff = engine.index(Filter::cutoff);
    // With true the value jumps, so after one chunk the ramp below starts from exactly 0.
    manager.setParam(cutoff, 0.0f, true);
    engine.renderChunks(1);

    manager.setParam(cutoff, 1.0f, false);
    // The table shows the target at once, and only the module's copy follows slowly: by 1 / 50 =
    // 0.02 in the first chunk.
    EXPECT_EQ(manager.getParameterValue(cutoff), 1.0f);
    engine.renderChunks(1);
    EXPECT_FLOAT_EQ(engine.valueInFilter(Filter::cutoff), 0.02f);
    engine.renderChunks(24);
    // 1 + 24 + 24 chunks are one short of the ramp's 50, so the value is still below 1, and the
    // next chunk completes it. Had this call started a new ramp, the value wouldn't arrive on
    // time.
    manager.setParam(cutoff, 1.0f, false);  // the same target doesn't start again
    engine.renderChunks(24);
    EXPECT_LT(engine.valueInFilter(Filter::cutoff), 1.0f);
    engine.renderChunks(1);
    EXPECT_EQ(engine.valueInFilter(Filter::cutoff), 1.0f);

    // The short way round: up over 360 to 10.
    const AM_ParamIndex phase = engine.index(Filter::phase);
    // From 350 up to 10 it is 20 degrees, or 0.4 a chunk, hence 350.4. The long way down would be
    // 340 degrees and give 343.2. The end value must be exactly 10, not 370.
    manager.setParam(phase, 350.0f, true);
    engine.renderChunks(1);
    manager.setParam(phase, 10.0f, false);
    engine.renderChunks(1);
    EXPECT_NEAR(engine.valueInFilter(Filter::phase), 350.4f, 1e-3f);
    engine.renderChunks(49);
    EXPECT_EQ(engine.valueInFilter(Filter::phase), 10.0f);

    // After a load every value stands where it belongs.
    manager.setParam(cutoff, 0.0f, false);
    // After 5 of 50 steps the module is still near 0.9. skipRamps() drops the rest of the way, so
    // a single chunk brings it to 0.
    engine.renderChunks(5);
    manager.skipRamps();
    engine.renderChunks(1);
    EXPECT_EQ(engine.valueInFilter(Filter::cutoff), 0.0f);
}

// Meant for ThreadSanitizer too: the audio thread renders while others set, read, save and lock.
TEST(ParaMan, TakesValuesFromAnyThread) {
    Engine engine;
    AM_ParaMan& manager = *engine.getParaMan();
    const AM_ParamIndex cutoff = engine.index(Filter::cutoff);
    const AM_ParamIndex mode = engine.index(Filter::mode);
    const AM_ParamIndex source = engine.index(Filter::source);
    std::atomic<bool> stops{false};
    // Rendering and reporting share one thread, as they would in a host, and run until the others
    // have finished.
    std::thread audio([&] {
        while (!stops) {
            engine.renderChunks(4);
            manager.reportOutputs(256);
        }
    });
    // All three parameters keep changing: one that ramps, one that notifies its module and one
    // that selects a source.
    std::thread automation([&] {
        for (int i = 0; i <= 20000; ++i) {
            engine.parameters().setParameterValue(cutoff, static_cast<float>(i % 100) * 0.01f);
            engine.parameters().setParameterValue(mode, static_cast<float>(1 + i % 3));
            engine.parameters().setParameterValue(source, static_cast<float>(i % 2));
        }
    });
    // Reading a snapshot back may undo what the other thread has just set, so no value is checked
    // during the loop. The last round has i = 199, which leaves parameter 3 unlocked.
    for (int i = 0; i < 200; ++i) {
        manager.readBinarySnapshot(manager.writeBinarySnapshot());
        manager.receiveCom(i % 2 ? "unlock Parameter" : "lock Parameter", "3");
    }
    // The final values are set only after the automation has ended and no more snapshots are read,
    // so nothing can overwrite them. The audio thread is still rendering at this moment.
    automation.join();
    engine.parameters().setParameterValue(cutoff, 0.5f);
    engine.parameters().setParameterValue(mode, 2);
    stops = true;
    audio.join();
    // With no other thread left, one full ramp length is enough for cutoff to arrive, wherever it
    // was.
    engine.renderChunks(AM_ParameterValues::rampLength);
    EXPECT_EQ(engine.valueInFilter(Filter::cutoff), 0.5f);
    EXPECT_EQ(engine.valueInFilter(Filter::mode), 2.0f);
}

TEST(ParaMan, ChecksWhatIsSet) {
    Engine engine;
    const AM_ParamIndex cutoff = engine.index(Filter::cutoff);
    const AM_ParamIndex mode = engine.index(Filter::mode);
    // Too large a number is held at the maximum, whereas NaN is ignored on both ways in: the 1
    // from before remains.
    engine.parameters().setParameterValue(cutoff, 1e9f);
    EXPECT_EQ(engine.parameters().getParameterValue(cutoff), 1.0f);
    engine.parameters().setParameterValue(cutoff, std::numeric_limits<float>::quiet_NaN());
    engine.getParaMan()->setParam(cutoff, std::numeric_limits<float>::quiet_NaN(), true);
    EXPECT_EQ(engine.parameters().getParameterValue(cutoff), 1.0f);

    // Here a whole-numbered parameter is rounded, so 1.6 becomes 2. The module hears of it at once
    // and with the corrected value; its own copy follows with the next chunk.
    engine.parameters().setParameterValue(mode, 1.6f);
    EXPECT_EQ(engine.parameters().getParameterValue(mode), 2.0f);
    EXPECT_EQ(engine.filter->lastIndex.load(), uint32_t{Filter::mode});
    EXPECT_EQ(engine.filter->lastValue.load(), 2.0f);
    EXPECT_STREQ(engine.parameters().getValueName(mode), "Band");
    engine.renderChunks(1);
    EXPECT_EQ(engine.valueInFilter(Filter::mode), 2.0f);

    // An empty index and one far behind the table must both be ignored. The meter refuses as well,
    // since its value comes from the module.
    engine.parameters().setParameterValue(AM_ParamIndex(), 1.0f);
    engine.parameters().setParameterValue(AM_ParamIndex(100000), 1.0f);
    engine.getParaMan()->setParam(engine.index(Filter::level), 1.0f, true);
    EXPECT_EQ(engine.parameters().getParameterValue(engine.index(Filter::level)), 0.0f);
}

TEST(ParaMan, KeepsTextsWithinTheirRoom) {
    Engine engine;
    const AM_ParamIndex label = engine.index(Filter::label);
    // Filling the room with x shows that setting a text clears everything behind it: "abc" is
    // followed by five zeros. With size 0 the length is taken from the text itself.
    std::memset(engine.filter->text, 'x', sizeof(engine.filter->text));
    engine.parameters().setParameterValueComplex(label, "abc", 0);
    EXPECT_EQ(std::string(engine.filter->text, 8), std::string("abc\0\0\0\0\0", 8));
    EXPECT_EQ(engine.filter->lastIndex.load(), uint32_t{Filter::label});
    // 13 letters and the closing zero need 14 bytes, but there is room for 8. Such a text is
    // refused as a whole and not cut, so "abc" stays.
    engine.parameters().setParameterValueComplex(label, "much too long", 14);
    EXPECT_STREQ(engine.filter->text, "abc");
    EXPECT_STREQ(engine.parameters().getValueStringShort(label, 0, 0).value, "abc");
}

TEST(ParaMan, GrowsThePresetsTextsWithoutTakingThemAway) {
    // The text is one letter and two characters of two bytes each, 5 bytes in all. A cut after the
    // fourth would split the last character, so it goes back to 3 bytes.
    AM_GrowingText text(4);
    text.set("a\xC3\xA9\xC3\xA9");
    EXPECT_STREQ(text.get(), "a\xC3\xA9");
    // A reader may still hold the old pointer while the text grows. Neither the new capacity nor
    // the new text may move or change what it points to.
    const char* read = text.get();
    text.setCapacity(600);
    text.set("a longer one");
    EXPECT_STREQ(read, "a\xC3\xA9");
    EXPECT_STREQ(text.get(), "a longer one");
}

TEST(ParaMan, ShowsWhichSourcesAreInUse) {
    Engine engine;
    const int first = engine.modules().findModSource("Envelope 0");
    // Sources count from 1, as 0 is none, so source n has bit n - 1. The shift brings Envelope 0
    // to the lowest bit, and the mask keeps the two envelopes.
    const auto usedEnvelopes = [&] {
        return engine.getGlobalData()->sourceUseBits(0) >> (first - 1) & 0b11;
    };
    EXPECT_EQ(usedEnvelopes(), 0b01u);
    engine.parameters().setParameterValue(engine.index(Filter::source), 0);
    EXPECT_EQ(usedEnvelopes(), 0u);
    engine.parameters().setParameterValue(engine.index(Filter::source),
                                          static_cast<float>(first + 1));
    EXPECT_EQ(usedEnvelopes(), 0b10u);

    // The choice of a module that is switched off doesn't count.
    const AM_ParamIndex filterSwitch = engine.parameters().getParameterIndex("main", "#VCF");
    engine.parameters().setParameterValue(filterSwitch, 0);
    EXPECT_EQ(usedEnvelopes(), 0u);
    engine.parameters().setParameterValue(filterSwitch, 1);
    EXPECT_EQ(usedEnvelopes(), 0b10u);

    const float shown = engine.parameters().getParameterValue(
        engine.parameters().getParameterIndex("PCore", "ModU1"));
    EXPECT_GT(shown, 1.0f);
    EXPECT_LT(shown, 2.0f);
}

TEST(ParaMan, MovesTargetsWithXYPads) {
    Engine engine(2);
    AM_ParaMan& manager = *engine.getParaMan();
    // Two axes with two slots each make 4 slots. Each slot has three parameters, MT, ML and MR,
    // and each axis adds one: 61 + 2 + 12 = 75.
    EXPECT_EQ(manager.getNumParameters(), 61u + 2 + 3 * 4);
    const AM_ParamIndex cutoff = engine.index(Filter::cutoff);
    const AM_ParamIndex axis = engine.parameters().getParameterIndex("PCore", "X_1");
    // Sets a parameter without a ramp and renders one chunk, so the result is the finished value
    // that the filter works with.
    const auto cutoffAfter = [&](const char* parameter, float value) {
        manager.setParam(engine.parameters().getParameterIndex("PCore", parameter), value, true);
        engine.renderChunks(1);
        return engine.valueInFilter(Filter::cutoff);
    };

    // Two slots add up around the target's own value, within its range.
    EXPECT_STREQ(engine.parameters().findParameter("PCore", "MT12")->longName, "XY1 TargetX2");
    cutoffAfter("MT11", static_cast<float>(cutoff));
    cutoffAfter("MT12", static_cast<float>(cutoff));
    cutoffAfter("ML11", 0.5f);
    cutoffAfter("ML12", 0.2f);
    cutoffAfter("MR11", -0.1f);
    cutoffAfter("MR12", 0.0f);
    // Above zero the axis scales the ML values: half of 0.5 and half of 0.2 are added to 0.25.
    EXPECT_FLOAT_EQ(cutoffAfter("X_1", 50.0f), 0.25f + 0.25f + 0.1f);
    // Below zero the MR values count: 0.25 - 0.1 + 0 = 0.15. That is why the new ML12 in the next
    // line changes nothing as long as the axis stays at -100.
    EXPECT_FLOAT_EQ(cutoffAfter("X_1", -100.0f), 0.15f);
    EXPECT_FLOAT_EQ(cutoffAfter("ML12", 1.0f), 0.15f);
    // 0.25 + 0.5 + 1 would be 1.75, so the sum is held at the maximum of 1. The parameter's own
    // value isn't touched by any of this.
    EXPECT_FLOAT_EQ(cutoffAfter("X_1", 100.0f), 1.0f);
    EXPECT_EQ(manager.getParameterValue(cutoff), 0.25f);
    // Records count from 0, so this is the slot of MT11. Its share is the full 0.5, without the
    // limit that applies to the sum.
    EXPECT_EQ(manager.getMetaTargetRecord(0, 0).contribution, 0.5f);

    // Released, the target has its own value again.
    manager.clearMetaTargets();
    EXPECT_EQ(cutoffAfter("X_1", 80.0f), 0.25f);

    // Only float parameters can be moved, and no axis.
    for (const int target : {engine.index(Filter::mode), axis, AM_ParamIndex(100000)}) {
        // A target that is refused doesn't leave the former one in place: the slot ends up empty,
        // which its parameter shows as -1.
        manager.setMetaTarget(0, 0, target);
        EXPECT_EQ(engine.parameters().getParameterValue(
                      engine.parameters().getParameterIndex("PCore", "MT11")),
                  -1.0f);
    }
}

TEST(ParaMan, KeepsMatrixSlotsInTheSharedRecord) {
    Engine engine(0, 2);
    // The digit at the end of a name counts slots from 1, but the record counts from 0: MMT2 is
    // found in matrixSlots[1].
    const auto set = [&](const char* name, float value) {
        engine.parameters().setParameterValue(engine.parameters().getParameterIndex("PCore", name),
                                              value);
    };
    set("MMT2", static_cast<float>(engine.index(Filter::cutoff)));
    set("MMS2", 3);
    set("MMVS2", 1);
    set("MMT1", static_cast<float>(engine.index(Filter::mode)));
    engine.renderChunks(1);
    const MatrixSlot& slot = engine.getGlobalData()->matrixSlots[1];
    EXPECT_EQ(slot.targetParameter, engine.index(Filter::cutoff));
    EXPECT_EQ(slot.sourceLane, 3);
    EXPECT_EQ(slot.viaLane, 1);
    // Mode is whole-numbered and can't be modulated, so the first slot stays without a target.
    EXPECT_EQ(engine.getGlobalData()->matrixSlots[0].targetParameter, -1);
    EXPECT_STREQ(engine.parameters().findParameter("PCore", "MMS2")->companionName, "MMD2");
}

TEST(ParaMan, TellsEditorsWhatToReadAgain) {
    Engine engine;
    AM_ParaMan& manager = *engine.getParaMan();
    // Reading takes the oldest number out of the queue, so two calls in a row give different
    // results. 0 means that nothing is waiting.
    const auto next = [&] {
        return *static_cast<const int32_t*>(engine.parameters().getParameterValueComplex(
            engine.parameters().getParameterIndex("PCore", "updCplx")));
    };
    const AM_ParamIndex label = engine.index(Filter::label);
    // Building the engine may have left requests behind. They must be gone before the test can
    // count its own.
    while (next() != 0) {
    }
    engine.parameters().setParameterValueComplex(label, "abc", 0);
    EXPECT_EQ(next(), label);
    // The same text again is no change, so editors aren't told to read it.
    engine.parameters().setParameterValueComplex(label, "abc", 0);
    EXPECT_EQ(next(), 0);
    manager.requestComplexUpdate(7);
    manager.requestComplexUpdate(9);
    // 7 is still waiting, so it isn't queued a second time.
    manager.requestComplexUpdate(7);
    EXPECT_EQ(next(), 7);
    EXPECT_EQ(next(), 9);
    EXPECT_EQ(next(), 0);
    for (int i = 1; i <= 33; ++i)
        manager.requestComplexUpdate(i);
    // The queue has room for 32. The 33rd request takes the place of the first, so 33 is read
    // where 1 stood, 1 is lost and reading goes on with 2.
    EXPECT_EQ(next(), 33);
    EXPECT_EQ(next(), 2);
}

TEST(ParaMan, ShowsWhatModulesWrite) {
    Engine engine;
    AM_ParaMan& manager = *engine.getParaMan();
    const AM_ParamIndex level = engine.index(Filter::level);
    const AM_ParamIndex mode = engine.index(Filter::mode);
    *static_cast<float*>(engine.filter->getParameterPointer(Filter::level)) = 0.5f;
    *static_cast<int32_t*>(engine.filter->getParameterPointer(Filter::mode)) = 3;
    // The two lines above write into the module's own storage, in which a whole-numbered parameter
    // is an int32_t. The table doesn't know of it until reportOutputs() collects the values.
    manager.reportOutputs(64);
    EXPECT_EQ(engine.parameters().getParameterValue(level), 0.5f);
    manager.reportOutputs(2048);
    EXPECT_EQ(engine.parameters().getParameterValue(mode), 3.0f);
}

TEST(ParaMan, RestoresSnapshots) {
    Engine engine;
    AM_ParaMan& manager = *engine.getParaMan();
    const AM_ParamIndex cutoff = engine.index(Filter::cutoff);
    const AM_ParamIndex mode = engine.index(Filter::mode);
    const AM_ParamIndex label = engine.index(Filter::label);
    // No chunk is rendered before the snapshot, so it has to hold the target 0.75 and not the
    // place that the ramp has reached.
    manager.setParam(cutoff, 0.75f, false);
    manager.setParam(mode, 3, false);
    manager.setParameterValueComplex(label, "abc", 0);
    manager.setPresetVersion(0x301, true);
    const std::vector<std::byte> snapshot = manager.writeBinarySnapshot();

    // Everything in the snapshot is changed, so a value that comes back can only have come from
    // there.
    manager.setParam(cutoff, 0.1f, false);
    manager.setParam(mode, 1, false);
    manager.setParameterValueComplex(label, "", 0);
    manager.setPresetVersion(0x302, true);
    manager.receiveCom("lock Parameter", std::to_string(mode).c_str());
    // "abc" is no number, so this must not release any lock, least of all the one just set.
    manager.receiveCom("unlock Parameter", "abc");
    manager.readBinarySnapshot(snapshot);
    // One chunk is enough for 0.75, since a restored value doesn't ramp. The locked Mode keeps its
    // 1, while everything else returns.
    engine.renderChunks(1);
    EXPECT_EQ(engine.valueInFilter(Filter::cutoff), 0.75f);
    EXPECT_EQ(engine.valueInFilter(Filter::mode), 1.0f);
    EXPECT_STREQ(engine.filter->text, "abc");
    EXPECT_EQ(manager.getPresetVersion(), 0x301u);

    // The same snapshot restores Mode once the lock is gone, so the lock alone had held it back.
    manager.receiveCom("unlock Parameter", std::to_string(mode).c_str());
    manager.readBinarySnapshot(snapshot);
    EXPECT_EQ(manager.getParameterValue(mode), 3.0f);

    // A damaged copy is read as far as it goes.
    for (size_t length = 0; length < snapshot.size(); length += 3)
        manager.readBinarySnapshot(std::vector(snapshot.begin(), snapshot.begin() + length));
}

TEST(AudioManParameters, FindsAndReadsByName) {
    Engine engine;
    const AM_ParamIndex mode = engine.index(Filter::mode);
    EXPECT_EQ(engine.parameters().getParameterIndex("VCF", "Mode"), mode);
    EXPECT_EQ(engine.parameters().findParameter("VCF", "Nothing"), nullptr);
    // The part of "VCF: Filter" behind the colon finds the module just as the short name does.
    EXPECT_EQ(engine.modules().findModule("Filter"), engine.filter);
    EXPECT_NE(engine.modules().findModSource("Envelope 1"), 0);
    // No module here has such a source, and the answer 0 is the same number as "none".
    EXPECT_EQ(engine.modules().findModSource("ADSR1"), 0);

    EXPECT_EQ(engine.parameters().getValueForValueString(mode, "High"), 3);
    EXPECT_STREQ(engine.parameters().getValueStringWithUnit(mode, 0).value, "Low");
    // Letter case doesn't matter: "hIgH" is found as High, which is 3.
    EXPECT_EQ(engine.parameters().parseValueText(mode, "hIgH", false), 3.0f);
    EXPECT_EQ(engine.parameters().parseValueText(mode, "hIgH", true), 1.0f);
    engine.parameters().setParameterValue(mode, 3);
    // Signs alone step from the current value, which is 3. "+" can't go beyond the maximum, and
    // "-" gives 2. Parsing only returns the result and sets nothing.
    EXPECT_EQ(engine.parameters().parseValueText(mode, "+", false), 3.0f);
    EXPECT_EQ(engine.parameters().parseValueText(mode, "-", false), 2.0f);
    // Text that is neither a name nor a number gives no value at all, so it can't be mistaken for
    // 0. A comma is accepted as the decimal point.
    EXPECT_EQ(engine.parameters().parseValueText(mode, "nothing", false), std::nullopt);
    EXPECT_EQ(engine.parameters().parseValueText(engine.index(Filter::cutoff), "0,5", false), 0.5f);
}

TEST(AudioManParameters, EveryValueSurvivesItsText) {
    // Pads and a matrix slot are switched on so that their parameters go through the check too.
    Engine engine(2, 1);
    for (const ParamInfo& info : engine.getParaMan()->getTable()) {
        // Relies on the order of the ParamKind values: whatever comes behind meta is left out.
        if (info.kind > meta)
            continue;
        for (const float value : {info.minValue, info.defaultValue, info.maxValue}) {
            const auto textOf = [&](float shown) {
                // Whole numbers have to be passed as int32_t, because the type of the value tells
                // the formatter what it gets.
                const AM_ParamValue typed =
                    info.kind == integer ? AM_ParamValue(static_cast<int32_t>(shown)) : shown;
                return formatValueString(
                    engine.parameters().getDisplayValueStringForValue(info.ParamID, typed, 0));
            };
            const std::string text = textOf(value);
            const std::optional<float> read =
                engine.parameters().parseValueText(info.ParamID, text, false);
            ASSERT_TRUE(read) << info.longName << ": " << text;
            // Compares texts and not numbers, because a text may show fewer digits than the value
            // has. What was read must look the same when it is shown again.
            EXPECT_EQ(textOf(*read), text) << info.longName;
        }
    }
}

}  // namespace AM_ParaMan_test

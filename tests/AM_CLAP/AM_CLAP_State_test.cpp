// Projects and presets in a host: what was saved comes back, and what is broken does no harm.
#include "hosts/ClapHost.h"
#include "support/DamagedText.h"

#include <cmath>
#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <map>
#include <random>
#include <string>

namespace AM_CLAP_State_test {

using testing::HasSubstr;
using testing::StartsWith;

// Runs each test once per edition and treats the saved state as text: it must restore the
// parameters, keep or replace the program's name, and leave a working instance behind when it is
// damaged. Each test makes its instances with create, which also activates them, then goes back
// and forth between loading, processing a block and saving. Values are compared by module and
// name, and where it counts the saved text itself is compared too.
class State : public testing::TestWithParam<const char*> {
protected:
    std::unique_ptr<ClapInstance> create() const {
        auto instance = library.create(GetParam());
        instance->activate(48000.0, 1024);
        return instance;
    }
    static std::map<std::string, double> getValues(const ClapInstance& instance) {
        std::map<std::string, double> values;
        for (const Clap::ParameterInfo& info : instance.parameters())
            values[std::string(info.module) + ":" + info.name] = instance.parameterValue(info.id);
        return values;
    }

    // Instances are locals of the tests, so they are gone before this member is destroyed.
    const ClapLibrary library{VANTOR_CLAP};
};

INSTANTIATE_TEST_SUITE_P(Editions, State,
                         testing::Values("com.Tolvane.Vantor-1", "com.Tolvane.Vantor-5"),
                         [](const auto& edition) {
                             // The ids can't serve as test names themselves, since GoogleTest
                             // allows no dots or hyphens there.
                             return std::string(edition.param).ends_with('1') ? "Vantor1"
                                                                              : "Vantor5";
                         });

TEST_P(State, ComesBackWithTheProject) {
    // The fixed seed gives the same settings on each run, so a failure can be repeated.
    std::minstd_rand random(3);
    const auto instance = create();
    for (const Clap::ParameterInfo& info : instance->parameters()) {
        // The remainder runs from 0 to 999, so the share covers 0 to 1 and can hit both ends of a
        // range.
        const double share = static_cast<double>(random() % 1000) / 999.0;
        const double value = info.minimum + share * (info.maximum - info.minimum);
        // A value of 0.5005 is set as 0.5. Unrounded values could differ from the ones read back
        // by more than the 1e-4 allowed below.
        instance->setParameter(0, info.id, std::round(value * 100.0) / 100.0);  // as states keep it
    }
    instance->process(64);
    const std::string state = instance->saveState();
    EXPECT_THAT(state, StartsWith("#pgm=initialize"));

    const auto reopened = create();
    // Both instances must differ first, or the comparison further down would pass even if loading
    // did nothing.
    ASSERT_NE(getValues(*reopened), getValues(*instance));
    ASSERT_TRUE(reopened->loadState(state));
    reopened->process(64);
    EXPECT_TRUE(reopened->sentParameters().empty()) << "the host knows what it has loaded";
    const auto values = getValues(*reopened);
    for (const auto& [name, value] : getValues(*instance))
        EXPECT_NEAR(values.at(name), value, 1e-4) << name;
    // The text must match exactly, which is stricter than the tolerance for the single values.
    EXPECT_EQ(reopened->saveState(), state);
}

TEST_P(State, IsReadWithAndWithoutAProgramName) {
    const auto instance = create();
    const std::string setting = "#AM=Vantor-1\n#defaults=no\n#cm=Filter\nCutoff=";
    const uint32_t cutoff = instance->findParameter("Filter/Cutoff");
    // The rows go into one instance in turn and build on each other. A missing or empty name keeps
    // "Deep Bass" from the first row, as does an empty block, while "..." leads back to
    // "initialize". The binary prefix is given with its length of 4, because its zero bytes would
    // otherwise end the string after the first byte.
    const std::pair<std::string, std::string> blocks[] = {
        {"#pgm=Deep Bass\n" + setting + "10\n", "#pgm=Deep Bass\n"},
        {setting + "20\n", "#pgm=Deep Bass\n"},
        {"#pgm=\n" + setting + "30\n", "#pgm=Deep Bass\n"},
        {std::string("\1\0\0\0", 4) + setting + "40\n", "#pgm=Deep Bass\n"},
        {"", "#pgm=Deep Bass\n"},
        {"#pgm=...\n" + setting + "40\n", "#pgm=initialize\n"},
        // What looks like a header further down is a user's remark.
        {std::string("\1\0\0\0", 4) + setting + "50\n// " + std::string(100, '-') + "#pgm=No\n",
         "#pgm=initialize\n"}};
    for (const auto& [block, header] : blocks) {
        EXPECT_TRUE(instance->loadState(block)) << block;
        EXPECT_THAT(instance->saveState(), StartsWith(header)) << block;
    }
    // Only the last row sets 50, so its settings were read even though its remark was not taken
    // for a header.
    EXPECT_EQ(instance->parameterValue(cutoff), 50.0);
}

// Hosts that can't store or read a state must learn it.
TEST_P(State, FailsWithItsStream) {
    const auto instance = create();
    const auto& state = *instance->extension<Clap::StateExtension>(Clap::stateId);
    // This stream takes 0 bytes without reporting an error, so saving has to give up on that as
    // well instead of trying forever.
    const Clap::OutputStream full{
        nullptr, [](const Clap::OutputStream*, const void*, uint64_t) { return int64_t{0}; }};
    // A negative count is an error. An end of the stream would be 0, and an empty state counts as
    // loaded in the test above.
    const Clap::InputStream broken{
        nullptr, [](const Clap::InputStream*, void*, uint64_t) { return int64_t{-1}; }};
    EXPECT_FALSE(state.save(instance->plugin(), &full));
    EXPECT_FALSE(state.load(instance->plugin(), &broken));
}

TEST_P(State, ChangesWithAPreset) {
    // The dot and the space within the name show that only the extension is cut off.
    const auto file = std::filesystem::path(testing::TempDir()) / "Dark v1.2.qpf";
    // The stream is a temporary and closes at the end of the statement, so the file is complete
    // before it is loaded.
    std::ofstream(file) << "#AM=Vantor-1\n#defaults=no\n#cm=Filter\nCutoff=12\n";
    const auto instance = create();
    const uint32_t cutoff = instance->findParameter("Filter/Cutoff");
    EXPECT_TRUE(instance->loadPreset(file));
    EXPECT_EQ(instance->parameterValue(cutoff), 12.0);
    EXPECT_THAT(instance->saveState(), StartsWith("#pgm=Dark v1.2\n"));
    instance->process(64);
    // The value is in place right after loading, but the host hears of it with the next block, and
    // only of the one parameter that changed. After a loaded state nothing is sent.
    ASSERT_EQ(instance->sentParameters().size(), 1u);
    EXPECT_EQ(instance->sentParameters()[0].parameterId, cutoff);
    EXPECT_EQ(instance->sentParameters()[0].header.flags, Clap::eventDontRecord);
    std::filesystem::remove(file);
    EXPECT_FALSE(instance->loadPreset(file));
}

TEST_P(State, SurvivesDamage) {
    std::minstd_rand random(11);
    const auto instance = create();
    const std::string whole = instance->saveState();
    for (int i = 0; i < countDamagedTexts(); ++i) {
        // The result is ignored, as a damaged text may still be readable. The note, the block and
        // the idle call then put to use whatever was taken from it.
        instance->loadState(damage(whole, random));
        instance->noteOn(0, 40 + i % 40, 0.8);
        instance->process(256);
        instance->idle();
    }
    // The same instance must recover completely, with nothing of the damaged texts left in what it
    // saves.
    ASSERT_TRUE(instance->loadState(whole));
    EXPECT_EQ(instance->saveState(), whole);
}

}  // namespace AM_CLAP_State_test

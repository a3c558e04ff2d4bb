// Envelopes as a note hears them.
#include "Projects/Vantor/modulators/Vantor_Envelope.h"

#include "Projects/Vantor/common/Vantor_Messages.h"
#include "support/Measure.h"
#include "support/RenderHarness.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <ranges>
#include <string>
#include <vector>

namespace Vantor_Envelope_test {

// Plays notes through a Vantor_Envelope in a render harness and checks the levels it writes,
// largely against exponentials worked out by hand. A Player wires the envelope to the harness's
// gate, trigger and velocity lanes; a test then sets parameters, queues notes with play, renders,
// and looks levels up by time. Levels pile up over successive renders, so times count from the
// start of the first one. The last test listens to messages instead of levels and ends by calling
// the processing routine directly.
constexpr double rate = 48000.0;
// A lane holds one value for every four samples, so 0.1 seconds lead to value 1200.
constexpr double valuesPerSecond = rate / 4.0;

struct Player {
    explicit Player(uint32_t numVoices = 1, const char* name = "AEnv: Amp Envelope")
        : harness(rate, numVoices), envelope(harness.add<Vantor_Envelope>(name, true)) {
        envelope.setSources(RenderHarness::gateLane, RenderHarness::triggerLane,
                            RenderHarness::velocityLane);
        harness.start();
    }
    void set(const char* parameter, float value) { harness.set(envelope, parameter, value); }
    const std::vector<float>& levels(uint32_t voice = 0) const {
        return harness.getLane(static_cast<int32_t>(envelope.getFirstSource()), voice);
    }
    // Truncates to the value at or just before the given time. The vector's at() throws for a time
    // that hasn't been rendered yet.
    float at(double seconds, uint32_t voice = 0) const {
        return levels(voice).at(static_cast<size_t>(seconds * valuesPerSecond));
    }

    // Has to stay ahead of the envelope: members are initialised in the order of their
    // declaration, and the harness makes the envelope.
    RenderHarness harness;
    Vantor_Envelope& envelope;
};

TEST(Envelope, FollowsTheGate) {
    Player player;
    player.set("Atk", 50);
    player.set("Dec", 30);
    player.set("Sus", 40);
    player.set("Rel", 30);
    player.harness.play({{.start = 0.1, .length = 0.8}});
    player.harness.render(1.5);

    const std::vector<float>& levels = player.levels();
    const auto peak = std::ranges::max_element(levels);
    EXPECT_EQ(*peak, 1.0f);
    // Towards 1.3, with half of 0.936 ms times e to the power of 10.176 times 0.5
    const double attackTime = 0.000468 * std::exp(5.088) * std::log(1.3 / 0.3);
    // The time constant is 0.000468 * 162, about 75.8 ms, and ln(1.3 / 0.3) is 1.466, so the peak
    // is due 0.111 seconds after the key, at 0.211. That the peak is exactly 1 shows that the rise
    // is cut off there, although it aims at 1.3.
    EXPECT_NEAR(static_cast<double>(peak - levels.begin()) / valuesPerSecond, 0.1 + attackTime,
                0.001);
    EXPECT_EQ(player.at(0.09), 0.0f);
    EXPECT_NEAR(player.at(0.89), 0.4, 1e-4);
    // The same formula with 10.176 times 0.3 gives 9.9 ms. One such time after the key is let go,
    // 0.4 has fallen to 0.147; by 1.49 seconds almost 60 of them have passed.
    const double releaseTime = 0.000468 * std::exp(3.0529);
    EXPECT_NEAR(player.at(0.9 + releaseTime), 0.4 / std::exp(1.0), 0.003);
    EXPECT_LT(player.at(1.49), 1e-6);
    // Nowhere a step beyond what the fastest of the stages does
    EXPECT_LT(Measure::roughness(levels), 0.05);
}

TEST(Envelope, ModesDifferInWhatTheKeyDoes) {
    // What remains of the level after 0.19 seconds with the key held, and after another 0.04 in
    // which it is let go.
    const double held = std::exp(-0.19 / 0.2096), released = std::exp(-0.03 / 0.2096);
    // 0.2096 seconds is the time constant that the formula of the test above gives for a Rel of
    // 60. This makes held 0.404 and released 0.867.
    const struct {
        const char* name;
        float mode;
        double whileHeld, afterwards;
    } cases[] = {
        {"gated", 0, 1.0, released}, {"one-shot", 1, held, released}, {"piano", 2, held, 0}};
    for (const auto& [name, mode, whileHeld, afterwards] : cases) {
        Player player;
        player.set("Mode", mode);
        player.set("Dec", 20);
        player.set("Sus", 50);
        player.set("SusThr", 1);
        player.set("Rel", 60);
        player.set("PMRel", 0);
        player.harness.play({{.start = 0.0, .length = 0.5}});
        player.harness.render(1.0);
        // Ratios of two levels leave out how high the fall began, so one expectation serves
        // whatever the attack and decay did before 0.3 seconds.
        EXPECT_NEAR(player.at(0.49) / player.at(0.3), whileHeld, 0.01) << name;
        // The key goes up at 0.5, so only 0.03 of these 0.04 seconds belong to the release. A fall
        // over all 0.04 would leave 0.826 instead of 0.867, which the tolerance also admits.
        EXPECT_NEAR(player.at(0.53) / player.at(0.49), afterwards, 0.05) << name;
    }
}

TEST(Envelope, IsSilentAfterAReset) {
    for (const float mode : {0.0f, 1.0f, 2.0f}) {
        Player player;
        player.set("Mode", mode);
        player.set("Dec", 80);
        player.set("Sus", 50);
        // With a time constant of about 1.6 seconds the release alone would leave most of the
        // level, so only the reset can explain the silence below.
        player.set("Rel", 80);
        player.harness.play({{.start = 0.0, .length = 0.05}});
        player.harness.render(0.05);
        EXPECT_GT(player.levels().back(), 0.5f);
        const auto numBefore = static_cast<ptrdiff_t>(player.levels().size());
        player.envelope.reset();
        player.harness.render(0.5);
        // The recording still has the levels from before the reset, which are skipped. Comparing
        // with exactly 0 leaves no room for a faint tail.
        EXPECT_EQ(std::ranges::max(player.levels() | std::views::drop(numBefore)), 0.0f) << mode;
    }
}

TEST(Envelope, LouderNotesGoHigherAndRestartFromWhereTheyAre) {
    Player player;
    player.set("Atk", 40);
    player.set("VelDep", 50);
    player.set("Rel", 60);
    player.harness.play({{.start = 0.0, .length = 0.3, .velocity = 0.5f},
                         {.start = 0.4, .length = 0.3, .velocity = 1.0f}});
    player.harness.render(1.0);
    // Half the depth takes away half of what the velocity lacks: 1 - 0.5 * (1 - 0.5) = 0.75. The
    // second note lacks nothing and reaches 1.
    EXPECT_NEAR(player.at(0.29), 0.75, 1e-4);
    const float before = player.at(0.399);
    EXPECT_GT(before, 0.2f);
    // One millisecond into the second note the level is still close to the release it interrupts,
    // roughly 0.47. A restart from 0 would miss this by far more than 0.1.
    EXPECT_NEAR(player.at(0.401), before, 0.1);
    EXPECT_NEAR(player.at(0.69), 1.0, 1e-4);
}

// While nothing moves, the envelope takes a shorter way. A knob that is turned all the time keeps
// it from that, and means nothing to notes of full velocity.
TEST(Envelope, IsTheSameWhetherKnobsMoveOrNot) {
    for (const float releaseReference : {0.0f, -20.0f}) {
        Player calm, restless;
        for (Player* player : {&calm, &restless}) {
            player->envelope.setInputDelay(1.0f);
            player->envelope.reset();
            player->set("Dec", 40);
            player->set("RRef", releaseReference);
            player->harness.play({{.start = 0.0107, .length = 0.3, .velocity = 1.0f},
                                  {.start = 0.4011, .length = 0.001, .velocity = 1.0f}});
            for (int chunk = 0; chunk < 400; ++chunk) {
                // Chunk 150 begins at 0.2 seconds, while the first note is held, so the sustain
                // level moves under a sounding note and has to arrive by 0.21.
                player->set("Sus", chunk < 150 ? 30 : 80);
                player->set("VelDep", player == &restless && chunk % 2 == 0 ? 50 : 0);
                player->harness.render(AM_SIZE_BUFFER / rate);
            }
        }
        EXPECT_NEAR(calm.at(0.21), 0.8, 1e-4);
        for (size_t i = 0; i < calm.levels().size(); ++i)
            ASSERT_NEAR(calm.levels()[i], restless.levels()[i], 1e-6)
                << releaseReference << ' ' << i;
    }
}

TEST(Envelope, VoicesDifferAsTheirPartsDoButInstancesDoNot) {
    Player first(8), second(8), exact(8);
    for (Player* player : {&first, &second, &exact}) {
        player->set("Dec", 60);
        player->set("Sus", 0);
        player->set("PT", player == &exact ? 0 : 100);
        std::vector<RenderHarness::Note> notes;
        for (uint32_t voice = 0; voice < 8; ++voice)
            notes.push_back({.start = 0.0, .length = 1.0, .voice = voice});
        player->harness.play(notes);
        player->harness.render(0.3);
    }
    for (uint32_t voice = 0; voice < 8; ++voice) {
        // PT makes the voices stray from the exact curve, but the strays must depend on the voice
        // alone, so that two instances agree to the last bit.
        EXPECT_EQ(first.levels(voice), second.levels(voice));
        EXPECT_EQ(exact.levels(voice), exact.levels(0));
        EXPECT_NE(first.levels(voice), exact.levels(0));
        EXPECT_NEAR(first.at(0.1, voice), exact.at(0.1), 0.15);
    }
}

// What the other modules of a monophonic instrument hear of its envelope.
class Listener : public AM_AudioObject {
public:
    explicit Listener(AM_AudioMan* owner) : AM_AudioObject(owner, "Listen: Listener") {}
    void receiveMessage(AM_Object* sender, AM_Message message) override {
        if (const auto* voice = message.as<AM_Message_VoiceIdle>())
            heard += voice->isIdle ? "idle " : "active ";
        AM_AudioObject::receiveMessage(sender, message);
    }
    std::string heard;
};

TEST(Envelope, TellsWhenTheVoiceHasFallenSilent) {
    RenderHarness harness(rate);
    auto& envelope = harness.add<Vantor_Envelope>("AEnv: Amp Envelope", true);
    auto& listener = harness.add<Listener>();
    envelope.setSources(RenderHarness::gateLane, RenderHarness::triggerLane, 0);
    harness.start();
    harness.play({{.start = 0.2, .length = 0.1}});
    harness.render(0.1);
    EXPECT_EQ(listener.heard, "active idle ");  // the first word comes with the reset
    harness.render(1.0);
    EXPECT_EQ(listener.heard, "active idle active idle ");

    // In a voice circuit the voice itself ends.
    envelope.setSilenceReport(Vantor_Envelope::SilenceReport::endsVoice, 0.001f);
    globalData& globals = harness.getGlobals();
    circuitModule record = AM_CircuitObject::makeRecord(envelope, globals);
    // Four sub-blocks are one whole chunk. The envelope is silent already, so a single call has to
    // raise the flag, and the listener must hear no further word.
    record.routine(0, 4, record, globals);
    EXPECT_TRUE(record.flags & circuitModule::ended);
    EXPECT_EQ(listener.heard, "active idle active idle ");
}

}  // namespace Vantor_Envelope_test

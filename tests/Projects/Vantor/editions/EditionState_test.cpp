// What a musician has set survives in every edition.
#include "AudioModulesFrame/engine/AM_EngineStates.h"
#include "AudioModulesFrame/formats/AM_StateCodec.h"
#include "AudioModulesFrame/parameters/AM_ParaMan.h"
#include "support/EditionPlayer.h"

#include <algorithm>
#include <atomic>
#include <gtest/gtest.h>
#include <random>
#include <thread>

namespace EditionState_test {

// Saves engine states as text and loads them back, for three editions, to show that the settings
// return and the engine still plays. One test fills the parameters with seeded random values
// through this function and compares texts, one loads damaged texts and then the intact one, and
// one loads presets while a second thread renders. The parameter table supplies the range of each
// value, and complex and meter parameters are left alone.
void randomize(AM_AudioMan& instance, uint32_t seed) {
    std::mt19937 random(seed);
    AM_ParaMan& manager = *instance.getParaMan();
    for (const ParamInfo& info : manager.getTable()) {
        const int32_t index = info.ParamID;
        if (info.kind == ParamKind::complex || info.kind == ParamKind::meter ||
            info.hasFlag(ParamFlag::hidden | ParamFlag::readOnly))
            continue;
        std::uniform_real_distribution<float> values(info.minValue, info.maxValue);
        manager.setParam(index, values(random), true);
    }
}

TEST(EditionState, EverythingRandomSurvives) {
    for (const Edition edition : {Edition::vantor1, Edition::vantor5, Edition::vantor1M}) {
        Vantor1_AudioMan saved(static_cast<uint32_t>(edition));
        saved.engage();
        for (uint32_t seed = 0; seed < 5; ++seed) {
            randomize(saved, seed);
            const std::string text = saved.states().getStateInfo();
            // A new engine for each seed, so that only the text can carry the values over. The
            // saved engine is reused and randomized again over its last state.
            Vantor1_AudioMan loaded(static_cast<uint32_t>(edition));
            loaded.engage();
            loaded.states().setStateInfo(text, LoadMode::fullState);
            ASSERT_EQ(loaded.states().getStateInfo(), text);
        }
    }
}

// Meant for AddressSanitizer: numbers and blocks that no module has written, played.
TEST(EditionState, SurvivesForgedPresets) {
    constexpr std::string_view mark = "$$$$";
    constexpr const char* forgedValues[] = {"-1", "2147483647", "nan", "1e30", "'x'", "main:CcOp"};
    std::mt19937 random(1);
    for (const Edition edition : {Edition::vantor1, Edition::vantor5, Edition::vantor1M}) {
        EditionPlayer player(edition);
        const auto playNote = [&] {
            player.outputs.assign(player.outputs.size(), {});
            player.play({{0.0, 0.1, 60}});
            player.render(0.2);
            return *std::ranges::max_element(player.outputs[0]);
        };
        // This note is thrown away, so that the level is measured on a second note, as it is after
        // the last reload below.
        playNote();
        const float level = playNote();
        EXPECT_GT(level, 0.01f);
        const std::string sound = player.engine.states().getStateInfo();
        const size_t end = sound.find(mark);
        const std::vector<std::byte> records = *decodeBinaryChunk(sound.substr(end), 1 << 20);
        for (int round = 0; round < 50; ++round) {
            std::string text = sound.substr(0, end);
            for (int i = 0; i < 20; ++i) {
                // The search starts in the first half, which leaves room for an '=' to follow.
                // Only the text up to the line end is replaced, so "Cutoff=40" can become
                // "Cutoff=nan" and the lines around it stay whole.
                const size_t value = text.find('=', random() % (text.size() / 2)) + 1;
                text.replace(value, text.find('\n', value) - value,
                             forgedValues[random() % std::size(forgedValues)]);
            }
            std::vector<std::byte> forged = records;
            // About one byte in 50 is changed, a third of those to 0xFF. The size stays the same
            // and the headers stay intact, so the damage lies in the data behind them.
            for (size_t place = 0; place < forged.size(); ++place) {
                // The first bytes of each record are its header.
                if (records[place] == std::byte('c'))
                    place += sizeof(BinaryRecordHeader);
                else if (random() % 50 == 0)
                    forged[place] = std::byte(random() % 3 == 0 ? 0xFF : random());
            }
            text += std::string(mark) + std::to_string(forged.size()) + "\n";
            player.engine.states().setStateInfo(text + encodeBinaryChunk(forged),
                                                LoadMode::fullState);
            playNote();
        }
        // Nothing of it stays in the modules.
        player.engine.states().setStateInfo(sound, LoadMode::fullState);
        playNote();
        // For a level of 0.5 the note must peak above 0.15. An output of nothing but NaN fails
        // too, as it compares false.
        EXPECT_GT(playNote(), level * 0.3f);
    }
}

// Meant for ThreadSanitizer: whole presets, with their tables and texts, while notes play.
TEST(EditionState, LoadsWhileNotesPlay) {
    for (const Edition edition : {Edition::vantor1, Edition::vantor5, Edition::vantor1M}) {
        EditionPlayer player(edition);
        player.render(0.1);
        const std::string sound = player.engine.states().getStateInfo();
        std::atomic<int> numBlocks{0};
        std::atomic<bool> stops{false};
        std::thread audio([&] {
            while (!stops) {
                player.play({{0.0, 0.02, 48 + numBlocks++ % 24}});
                player.render(0.01);
            }
        });
        for (int i = 0; i < 6; ++i) {
            const int before = numBlocks;
            // The count goes up before a block is rendered, so five more counts mean that at least
            // four whole blocks were rendered since the last load.
            while (numBlocks < before + 5)
                std::this_thread::yield();
            player.engine.states().setStateInfo(sound, LoadMode::preset);
            player.engine.states().getStateInfo();
            player.engine.renderWatchdog();
        }
        stops = true;
        // Joined before the comparison, so that the state is read with no note being rendered, and
        // before the player that the thread uses is destroyed.
        audio.join();
        EXPECT_EQ(player.engine.states().getStateInfo(), sound);
    }
}

}  // namespace EditionState_test

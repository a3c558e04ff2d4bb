// Plays every factory sound: each is as loud as the others, answers the player, and ends.
#include "AudioModulesFrame/formats/AM_PresetMeta.h"
#include "support/EditionInstance.h"
#include "support/EditionPlayer.h"
#include "support/Measure.h"

#include <gtest/gtest.h>
#include <regex>

namespace FactorySounds_test {

namespace fs = std::filesystem;

constexpr double sampleRate = 48000.0;
constexpr double aim = -21.0;  // dB, of the loudest 400 ms

struct Library {
    const char* name;
    Edition edition;
};

class FactorySounds : public testing::TestWithParam<Library> {
protected:
    std::vector<fs::path> listSounds() const {
        std::vector<fs::path> files;
        for (const fs::directory_entry& entry : fs::recursive_directory_iterator(
                 fs::path(VANTOR_MADE_DATA) / "Presets" / GetParam().name)) {
            if (entry.path().extension() == ".qpf")
                files.push_back(entry);
        }
        EXPECT_GE(files.size(), 12u);
        return files;
    }

    // The left channel, while five keys are held (one, if that is all the edition plays) and after.
    std::vector<float> play(const fs::path& file, float velocity, float wheel, double held,
                            double after) const {
        EditionPlayer player(GetParam().edition, sampleRate);
        EXPECT_TRUE(player.engine.loadPreset(file));
        player.engine.resetForHost();
        player.startSong(120.0);
        player.addEvent(0.0, AMET_ModWheel, 0.0f, wheel);
        for (const int key : {48, 55, 60, 64, 67}) {
            if (GetParam().edition == Edition::vantor5 || key == 55)
                player.play({{0.1, held, key, velocity}});
        }
        player.render(0.1 + held + after);
        return player.outputs[0];
    }
};

double findLoudness(std::span<const float> sound) {
    constexpr size_t window = 0.4 * sampleRate;
    double most = 0.0;
    for (size_t start = 0; start + window <= sound.size(); start += window / 8)
        most = std::max(most, Measure::rms(sound.subspan(start, window)));
    return Measure::toDecibels(most);
}

// In decibels below the first sound.
double findDifference(std::vector<float> first, const std::vector<float>& second) {
    const double level = Measure::rms(first);
    std::ranges::transform(first, second, first.begin(), std::minus());
    return Measure::toDecibels(Measure::rms(first) / level);
}

TEST_P(FactorySounds, AreEquallyLoudAndEnd) {
    for (const fs::path& file : listSounds()) {
        SCOPED_TRACE(file.stem());
        const std::vector<float> sound = play(file, 100.0f, 0.0f, 3.0, 9.0);
        RecordProperty(file.stem(), std::to_string(findLoudness(sound)));
        EXPECT_NEAR(findLoudness(sound), aim, 1.5);
        EXPECT_LT(Measure::peak(sound), 1.0);
        EXPECT_LT(Measure::toDecibels(Measure::rms(std::span(sound).last(4800))), aim - 40.0);
    }
}

TEST_P(FactorySounds, AnswerWheelAndVelocityAsTheirTagsSay) {
    for (const fs::path& file : listSounds()) {
        SCOPED_TRACE(file.stem());
        const std::string text = readText(file);
        const std::string features =
            readPresetMeta(text).texts[size_t(MetaText::features)].value_or("");
        const bool hasWheel = features.find("Wheel") != features.npos;
        const bool hasVelocity = features.find("Velocity") != features.npos;
        EXPECT_TRUE(hasWheel || hasVelocity);
        const std::vector<float> plain = play(file, 100.0f, 0.0f, 0.8, 0.0);
        if (hasWheel) {
            EXPECT_GT(findDifference(plain, play(file, 100.0f, 1.0f, 0.8, 0.0)), -20.0);
        }
        if (hasVelocity) {
            EXPECT_GT(findDifference(plain, play(file, 30.0f, 0.0f, 0.8, 0.0)), -20.0);
        }
    }
}

TEST_P(FactorySounds, DescribeThemselvesInTheShippedWords) {
    const std::string vocabulary = readText(fs::path(VANTOR_DATA) / "Vantor-1.data/Data/Scripts" /
                                            (GetParam().name + std::string("_Presets.tags")));
    const std::regex word("[A-Z][^,:]*");
    for (const fs::path& file : listSounds()) {
        SCOPED_TRACE(file.stem());
        const auto texts = readPresetMeta(readText(file)).texts;
        for (const std::optional<std::string>& text : texts)
            ASSERT_NE(text.value_or(""), "");
        for (const MetaText kind :
             {MetaText::categories, MetaText::features, MetaText::character}) {
            const std::string& tags = *texts[size_t(kind)];
            for (std::sregex_iterator tag(tags.begin(), tags.end(), word), end; tag != end; ++tag)
                EXPECT_NE(vocabulary.find(tag->str()), vocabulary.npos) << tag->str();
        }
    }
}

INSTANTIATE_TEST_SUITE_P(Editions, FactorySounds,
                         testing::Values(Library{"Vantor-1", Edition::vantor1},
                                         Library{"Vantor-5", Edition::vantor5},
                                         Library{"Vantor-1M", Edition::vantor1M}));

}  // namespace FactorySounds_test

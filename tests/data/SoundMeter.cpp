#include "data/SoundMeter.h"

#include "AudioModulesFrame/engine/AM_EngineStates.h"
#include "AudioModulesFrame/formats/AM_PresetMeta.h"
#include "support/EditionPlayer.h"
#include "support/Measure.h"
#include "support/TestFiles.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

namespace {

namespace fs = std::filesystem;

constexpr double sampleRate = 48000.0;
constexpr double firstKey = 0.5;  // seconds after the sound was loaded

// What a sound is played with: each step of keys for as long as it lasts, and the gap after it.
struct Phrase {
    const char* category;
    std::vector<std::vector<int>> steps;
    double length;
    double gap;
};

const Phrase& findPhrase(const std::string& categories) {
    static const std::vector<Phrase> phrases = {
        {"Bass",
         {{36}, {36}, {43}, {36}, {34}, {36}, {48}, {46}, {36}, {36}, {43}, {41}},
         0.2,
         0.05},
        {"Keys", {{60, 64, 67}, {57, 60, 64}, {53, 57, 60}, {55, 59, 62}}, 0.7, 0.05},
        {"Pad", {{48, 55, 60, 64}}, 4.0, 0.0},
        {"Drone", {{48}}, 4.0, 0.0},
        {"Arp", {{48, 51, 55, 60}}, 4.0, 0.0},
        {"Drum", {{48}, {48}, {48}, {48}, {48}, {48}}, 0.4, 0.1},
        {"Effect", {{48}}, 3.0, 0.0},
        {"", {{64}, {67}, {69}, {72}, {71}, {67}, {64}, {60}}, 0.4, 0.05},  // a melody
    };
    return *std::ranges::find_if(
        phrases, [&](const Phrase& phrase) { return categories.starts_with(phrase.category); });
}

class Player : public EditionPlayer {
public:
    Player(Edition edition, const fs::path& preset) : EditionPlayer(edition, sampleRate) {
        if (!engine.states().loadPreset(preset))
            throw std::runtime_error("can't load " + preset.string());
        engine.output().resetForHost();
        startSong(120.0);
    }

    void play(const Phrase& phrase) {
        double start = firstKey;
        for (const std::vector<int>& keys : phrase.steps) {
            for (const int key : keys)
                EditionPlayer::play({{start, phrase.length, key}});
            start += phrase.length + phrase.gap;
        }
        render(start);
    }

    // What a host sends to the speakers.
    std::vector<std::vector<float>> getStereo() const { return {outputs[0], outputs[1]}; }
};

double measureTruePeak(Edition edition, const fs::path& preset) {
    Player player(edition, preset);
    player.play({"", {{48, 55, 60, 64}}, 2.0, 0.0});
    return std::max(Measure::truePeak(player.outputs[0]), Measure::truePeak(player.outputs[1]));
}

double findPitch(int key) {
    return 440.0 * std::exp2((key - 69) / 12.0);
}

// In Hz, of the loudest partial.
double measurePitch(Edition edition, const fs::path& preset, int key) {
    constexpr double attack = 0.04, length = 0.69;
    Player player(edition, preset);
    player.play({"", {{key}}, attack + length, 0.0});
    const std::span sound(player.outputs[0]);
    const Measure::Spectrum spectrum(sound.last(length * sampleRate), sampleRate);
    return spectrum.strongest(0.4 * findPitch(key), 20.0 * findPitch(key)).frequency;
}

double findCentsFromHarmonic(double pitch, double fundamental) {
    return Measure::cents(pitch, fundamental * std::max(std::round(pitch / fundamental), 1.0));
}

bool isTuned(const std::string& categories, const std::string& features) {
    return !categories.starts_with("Drum") && !categories.starts_with("Effect") &&
           features.find("Sequenced") == features.npos;
}

}  // namespace

SoundReport measureSound(Edition edition, const fs::path& preset) {
    const auto texts = readPresetMeta(readText(preset)).texts;
    const std::string categories = texts[size_t(MetaText::categories)].value_or("");
    const std::string features = texts[size_t(MetaText::features)].value_or("");

    SoundReport report;
    Player player(edition, preset);
    player.play(findPhrase(categories));
    report.idle = Measure::toDecibels(0.0);
    for (const std::vector<float>& output : player.outputs) {
        const std::span pause(output.data(), size_t(firstKey * sampleRate));
        report.idle = std::max(report.idle, Measure::toDecibels(Measure::rms(pause)));
    }
    report.loudness = Measure::loudness(player.getStereo());
    report.truePeak = measureTruePeak(edition, preset);
    if (isTuned(categories, features)) {
        for (const int key : pitchKeys) {
            const double pitch = measurePitch(edition, preset, key);
            report.cents.push_back(findCentsFromHarmonic(pitch, 0.5 * findPitch(key)));
            if (key == pitchKeys[0])
                report.lowestPitch = pitch;
        }
    }
    return report;
}

std::vector<std::string> listSounds(const fs::path& folder) {
    std::vector<std::string> names;
    for (const fs::directory_entry& entry : fs::recursive_directory_iterator(folder)) {
        if (entry.path().extension() == ".qpf")
            names.push_back(entry.path().lexically_relative(folder).replace_extension());
    }
    std::ranges::sort(names);
    return names;
}

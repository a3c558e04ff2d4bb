// Plays a song or a phrase through the built plug-in, into a WAV file or the loudspeakers.
#include "hosts/ClapHost.h"
#include "hosts/Vst2Host.h"
#include "hosts/WavFile.h"
#include "player/Song.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <stdexcept>
#include <string>
#include <vector>

namespace {

constexpr int sampleRate = 48000;
constexpr uint32_t blockSize = 256;
constexpr double tailSeconds = 4.0;

struct Choices {
    std::string plugin, song, preset, output;
    std::string edition = "Vantor-1";
};

Choices readArguments(const std::vector<std::string>& arguments) {
    Choices choices;
    for (size_t i = 0; i < arguments.size(); ++i) {
        const std::string& word = arguments[i];
        std::string* target = word == "--plug-in"   ? &choices.plugin
                              : word == "--edition" ? &choices.edition
                              : word == "--preset"  ? &choices.preset
                              : word == "-o"        ? &choices.output
                                                    : nullptr;
        if (target && i + 1 < arguments.size()) {
            *target = arguments[++i];
        } else if (!word.starts_with("-") && choices.song.empty()) {
            choices.song = word;
        } else {
            throw std::runtime_error("\"" + word + "\" isn't understood; see ./play --help");
        }
    }
    return choices;
}

using Sound = std::vector<std::vector<float>>;  // by channel

void idle(ClapInstance& instance) {
    instance.idle();
}
void idle(Vst2Instance&) {}  // sees to itself

template <class Instance>
Sound render(Instance& instance, const Song& song) {
    double tempo = 120.0;
    double quarter = 0.0;
    size_t next = 0;
    double tail = tailSeconds * sampleRate;
    Sound sound;
    instance.activate(sampleRate, blockSize);
    while (next < song.size() || tail > 0) {
        const double quartersPerSample = tempo / 60.0 / sampleRate;
        const double end = quarter + blockSize * quartersPerSample;
        for (; next < song.size() && song[next].quarter < end; ++next) {
            const SongEvent& event = song[next];
            const double at = std::max(0.0, (event.quarter - quarter) / quartersPerSample);
            if (event.status) {
                instance.midi(std::min(uint32_t(at), blockSize - 1), event.status, event.data[0],
                              event.data[1]);
            } else {
                tempo = event.tempo;
            }
        }
        instance.setTransport(true, tempo);
        const auto& block = instance.process(blockSize);
        idle(instance);
        sound.resize(block.size());
        for (size_t channel = 0; channel < block.size(); ++channel) {
            sound[channel].insert(sound[channel].end(), block[channel].begin(),
                                  block[channel].end());
        }
        quarter = end;
        tail -= next == song.size() ? blockSize : 0;
    }
    return sound;
}

void printLevel(const Sound& sound) {
    double peak = 0.0, energy = 0.0;
    size_t count = 0;
    for (const auto& channel : sound) {
        for (float sample : channel) {
            peak = std::max(peak, std::abs(double(sample)));
            energy += double(sample) * sample;
            ++count;
        }
    }
    const auto decibels = [](double level) { return 20.0 * std::log10(std::max(level, 1e-10)); };
    std::printf("%.1f seconds, peak %.1f dB, average %.1f dB\n",
                double(sound.front().size()) / sampleRate, decibels(peak),
                decibels(std::sqrt(energy / double(std::max<size_t>(count, 1)))));
}

// Only the first two channels: the other outputs of Vantor-1M carry control voltages.
void playAloud(Sound sound) {
    sound.resize(std::min<size_t>(sound.size(), 2));
    const auto path = std::filesystem::temp_directory_path() / "vantor-play.wav";
    if (!writeWav(path, sound, sampleRate)) {
        throw std::runtime_error("can't write " + path.string());
    }
    if (std::system(("aplay -q '" + path.string() + "' 2>/dev/null").c_str()) != 0) {
        std::cout << "No sound output here; the sound is in " << path.string() << "\n";
    } else {
        std::filesystem::remove(path);
    }
}

Sound playClap(const Choices& choices, const Song& song) {
    const ClapLibrary library(choices.plugin);
    const auto instance = library.create("com.Tolvane." + choices.edition);
    if (!instance) {
        throw std::runtime_error("there is no edition " + choices.edition);
    }
    if (!choices.preset.empty() && !instance->loadPreset(choices.preset)) {
        throw std::runtime_error("can't load the preset " + choices.preset);
    }
    return render(*instance, song);
}

// The edition that exists in this format alone; its library lies beside the other one.
Sound playVst2(const Choices& choices, const Song& song) {
    const auto folder = std::filesystem::path(choices.plugin).parent_path();
    Vst2Instance instance(folder / "vst" / (choices.edition + ".so"));
    if (!choices.preset.empty()) {
        std::ifstream file(choices.preset, std::ios::binary);
        if (!file) {
            throw std::runtime_error("can't load the preset " + choices.preset);
        }
        instance.loadState(std::string(std::istreambuf_iterator<char>(file), {}));
    }
    return render(instance, song);
}

}  // namespace

int main(int argumentCount, char** arguments) {
    try {
        const Choices choices = readArguments({arguments + 1, arguments + argumentCount});
        const Song song = choices.song.empty() ? demonstrationPhrase(choices.edition == "Vantor-5")
                                               : readMidiFile(choices.song);
        Sound sound =
            choices.edition == "Vantor-1M" ? playVst2(choices, song) : playClap(choices, song);
        printLevel(sound);
        if (choices.output.empty()) {
            sound.resize(std::min<size_t>(sound.size(), 2));
            playAloud(sound);
        } else if (!writeWav(choices.output, sound, sampleRate)) {
            throw std::runtime_error("can't write " + choices.output);
        }
        return 0;
    } catch (const std::exception& error) {
        std::cerr << error.what() << "\n";
        return 1;
    }
}

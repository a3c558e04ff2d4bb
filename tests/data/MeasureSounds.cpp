// MeasureSounds EDITION [WORD...]: prints what SoundMeter finds in the factory sounds that the
// build has made, or in those whose folder or name holds one of the words.
#include "data/SoundMeter.h"
#include "support/TestFolder.h"

#include <algorithm>
#include <cstdio>
#include <map>

namespace {

const std::map<std::string, Edition> editions = {{"Vantor-1", Edition::vantor1},
                                                 {"Vantor-5", Edition::vantor5},
                                                 {"Vantor-1M", Edition::vantor1M}};

void print(const std::string& name, const SoundReport& report) {
    std::printf("%-32s %6.1f LUFS  %5.1f dBFS  idle %6.1f dBFS  cents", name.c_str(),
                report.loudness, report.truePeak, report.idle);
    for (const double cents : report.cents)
        std::printf(" %5.0f", cents);
    std::printf(report.cents.empty() ? "\n" : "  C2 at %.0f Hz\n", report.lowestPitch);
    std::fflush(stdout);
}

}  // namespace

int main(int count, char** arguments) {
    if (count < 2 || !editions.contains(arguments[1])) {
        std::fputs("MeasureSounds EDITION [WORD...], as in MeasureSounds Vantor-1 Bass\n", stderr);
        return 2;
    }
    const std::filesystem::path folder =
        std::filesystem::path(VANTOR_MADE_DATA "/Presets") / arguments[1];
    const std::vector<std::string> words(arguments + 2, arguments + count);
    makeTestFolders();
    for (const std::string& name : listSounds(folder)) {
        const auto holds = [&](const std::string& word) { return name.find(word) != name.npos; };
        if (words.empty() || std::ranges::any_of(words, holds))
            print(name, measureSound(editions.at(arguments[1]), folder / (name + ".qpf")));
    }
    removeTestFolders();
}

// The table of the three editions.
#include "Design.h"

#include "pages/Pages.h"

const std::vector<Design>& designs() {
    static const std::vector<Design> table = {
        {
            .name = "Vantor-1",
            .accent = Palette::accent(0xFF8A6B, 0x63302E, 0x392123),
            .modules = {"OscA", "OscB", "Filter", "FltrIC", "FEnv", "AEnv", "Amp", "HCLK"},
            .glide = "MIDI:Glide",
            .pages = {{"Sound", writeSoundPage},
                      {"Play", writePlayPage},
                      {"Matrix", writeMatrixPage},
                      {"Effects", writeEffectsPage}},
            .sources = {{"Mod wheel", "ModWhl"},
                        {"Pitch wheel", "PitchW"},
                        {"Aftertouch", "Aftertouch"},
                        {"Control A", "CtrlA"},
                        {"Control B", "CtrlB"},
                        {"Velocity", "Velocity"},
                        {"Key 1", "KeyFollow"},
                        {"Key 2", "KeyFollow2"},
                        {"Gate", "Gate"},
                        {"Trigger", "Trigger"},
                        {"LFO", "LFO"},
                        {"Clock", "Phase"},
                        {"Filter env", "Filter Envelope"},
                        {"Amp env", "Amp Envelope"},
                        {"Fold env", "WaveFolderAR"}},
        },
        {
            .name = "Vantor-5",
            .accent = Palette::accent(0xB7A0FF, 0x3F3578, 0x272448),
            .modules = {"OscA", "OscB", "Filter", "FltrIC", "FEnv", "AEnv", "Amp", "HOPH"},
            .glide = "Glide:Amt",
            .isPolyphonic = true,
            .pages = {{"Sound", writeSoundPage},
                      {"Perform", writePerformPage},
                      {"Effects", writeEffectsPage}},
            .sources = {{"Mod wheel", "ModWhl"},
                        {"Pitch wheel", "PitchW"},
                        {"Aftertouch", "Pressure"},
                        {"Control A", "CtrlA"},
                        {"Control B", "CtrlB"},
                        {"Velocity", "Velocity"},
                        {"Key", "KeyFollow"},
                        {"Key + bend", "KeyFollow+PB"},
                        {"Gate", "Gate"},
                        {"Trigger", "Trigger"},
                        {"LFO", "LFO"},
                        {"Filter env", "Filter Envelope"},
                        {"Amp env", "Amp Envelope"},
                        {"Voice index", "Voice Index"}},
        },
        {
            .name = "Vantor-1M",
            .accent = Palette::accent(0xC2E462, 0x3A5029, 0x243120),
            .modules = {"VCOA", "VCOB", "VCF", "VCFIC", "Env1", "Env2", "VCA", "HCLK"},
            .glide = "MIDI:Glide",
            .isModular = true,
            .pages = {{"Sound", writeSoundPage},
                      {"Play", writePlayPage},
                      {"Routing", writeRoutingPage}},
        },
    };
    return table;
}

#include "Projects/Vantor/common/CalibrationPresets.h"

#include <algorithm>
#include <array>
#include <fmt/format.h>
#include <initializer_list>
#include <span>

namespace {

// A set of component values, as each kind of edition calls it; null where it has no such set.
struct Column {
    const char* monophonicName;
    const char* polyphonicName;
};

enum class Editions { all, monophonic, polyphonic };

// What the parameter is in each set.
struct Row {
    constexpr Row(const char* parameter_, std::initializer_list<float> values_,
                  Editions editions_ = Editions::all)
        : parameter(parameter_), numValues(values_.size()), editions(editions_) {
        std::ranges::copy(values_, values.begin());
    }

    const char* parameter;
    std::array<float, 6> values{};
    size_t numValues;
    Editions editions;
};

// A value that is left out would count as 0, which silences most circuits.
constexpr bool haveAllValues(std::span<const Row> rows, std::span<const Column> columns) {
    return std::ranges::all_of(rows,
                               [&](const Row& row) { return row.numValues == columns.size(); });
}

struct Table {
    const char* module;  // by the short name that all editions know
    std::span<const Column> columns;
    std::span<const Row> rows;
};

constexpr Column oscillatorAColumns[] = {
    {"Ideal", "Ideal"}, {"Qm", "Qm"}, {"Hx", "Hx"}, {nullptr, "Hx Old"}};
constexpr Row oscillatorARows[] = {
    {"Detune", {-0.26f, -0.66f, -0.36f, -0.36f}},
    {"Drift", {0, 0.26f, 0.16f, 0.16f}},
    {"DriftT", {6, 6, 6, 6}},
    {"R_S", {0, 3.2f, -3.2f, -3.2f}},
    {"R_R1", {0, 0, 1, 1}},
    {"R_R2", {0, 5, 5, 5}},
    {"R_RG", {0, 0, 0, 0}},
    {"BleedOn", {0, 0, 0.18f, 0.18f}},
    {"BleedOf", {0, 0, 0.18f, 0.18f}},
    {"BleedFc", {10, 10, 10, 10}},
    {"OPATrg", {15, 12.5f, 15, 15}},
    {"OPASlp", {0.1f, 0.1f, 0.1f, 0.1f}},
    {"R_FM", {0, 0.4f, 0.1f, 0.1f}},
    {"R_PWM", {0, 0.1f, 0.1f, 0.2f}},
    {"BEQG", {0, 0, 0, 0}},
    {"BEQQ", {70, 70, 70, 70}},
    {"BEQF", {0, 0, 0, 0}},
    {"Summer", {0, 0, 1, 1}, Editions::monophonic},
    {"Summer", {1, 0, 1, 1}, Editions::polyphonic},
    {"RSlope", {0, 3.2f, 3.2f, 3.2f}},
    {"SPhOff", {0, 6.5f, 6.5f, 6.5f}},
    {"PTT", {0, 2, 2, 6}, Editions::polyphonic},
    {"PTM", {0, 4, 4, 100}, Editions::polyphonic},
    {"FrqFlt", {0, 0, 1, 1}, Editions::polyphonic},
};
static_assert(haveAllValues(oscillatorARows, oscillatorAColumns));

constexpr Column oscillatorBColumns[] = {
    {"Ideal", "Ideal"}, {"Qm", "Qm"}, {"Hx", "Hx"}, {nullptr, "Hx Old"}, {"Bottom", "Bottom"}};
constexpr Row oscillatorBRows[] = {
    {"Detune", {0.25f, 0.55f, 0.85f, 1.35f, 0.55f}},
    {"Drift", {0, 0.12f, 0.14f, 0.14f, 0.12f}},
    {"DriftT", {6, 6, 6, 6, 6}},
    {"TriWdh", {50, 49.56f, 49.56f, 49.56f, 49.95f}},
    {"R_T", {0, -4, -2, -2, -10}},
    {"R_TG", {0, 0, 0, 0, 10}},
    {"R_S", {0, 0, 5, 5, 10}},
    {"R_R", {0, -3, -3, -3, 5}},
    {"R_RG", {0, 0, -5, -5, 0}},
    {"R_PG", {0, 0, 1, 1, -10}},
    {"R_MG", {0, 0, 0, 0, 10}},
    {"R_F", {0, 0, 0, 0, 0}},
    {"BleedOn", {0, 0.25f, 0.25f, 0.25f, 0.25f}},
    {"BleedOf", {0, 0.25f, 0.25f, 0.25f, 0.25f}},
    {"BleedFc", {10, 10, 10, 10, 10}},
    {"OPATrg", {15, 12.5f, 15, 15, 14.5f}},
    {"OPASlp", {0.1f, 0.1f, 0.1f, 0.1f, 0.1f}},
    {"R_FM", {0, 0, 0, 0, 0}},
    {"R_PWM", {0, 0, 0, 0, 0}},
    {"BEQG", {0, 0.5f, 0.5f, 0.5f, 40}},
    {"BEQQ", {50, 68, 68, 68, 30}},
    {"BEQF", {0, 0, 0, 0, 28}},
    {"Summer", {0, 0, 1, 0, 0}, Editions::monophonic},
    {"Summer", {1, 0, 1, 1, 1}, Editions::polyphonic},
    {"RSlope", {0, 3.2f, 3.2f, 3.2f, 3.2f}},
    {"PTT", {0, 2, 2, 6, 2}, Editions::polyphonic},
    {"PTM", {0, 4, 4, 100, 4}, Editions::polyphonic},
    {"FrqFlt", {0, 0, 1, 1, 1}, Editions::polyphonic},
};
static_assert(haveAllValues(oscillatorBRows, oscillatorBColumns));

// The envelopes of filter and amplifier share these.
constexpr Column envelopeColumns[] = {
    {"Normal", "Ideal"},      {nullptr, "Analog"},    {"High Sustain", "High Sustain"},
    {"One Shot", "One Shot"}, {"Piano 1", "Piano 1"}, {"Piano 2", "Piano 2"}};
constexpr Row envelopeRows[] = {
    {"ARef", {130, 130, 130, 130, 130, 130}},
    {"RRef", {0, 0, 0, 0, 0, 0}},
    {"SScale", {100, 100, 120, 100, 100, 100}},
    {"Mode", {0, 0, 0, 1, 2, 2}},
    {"SusThr", {1, 1, 1, 2, 2, 2}},
    {"PMRel", {40, 40, 40, 40, 53, 40}},
    {"PT", {0, 30, 5, 5, 5, 5}, Editions::polyphonic},
    {"AScale", {1.05f, 1.05f, 1.05f, 1.05f, 1.05f, 1.05f}, Editions::polyphonic},
    {"DScale", {1.15f, 1.15f, 1.15f, 1.15f, 1.15f, 1.15f}, Editions::polyphonic},
    {"RScale", {1.05f, 1.05f, 1.05f, 1.05f, 1.05f, 1.05f}, Editions::polyphonic},
};
static_assert(haveAllValues(envelopeRows, envelopeColumns));

constexpr Column filterColumns[] = {
    {"Crispy", "Crispy"}, {"Rounded", "Rounded"}, {"Driven", "Driven"}, {"Poly", "Poly"}};
constexpr Row filterRows[] = {
    {"Model", {0, 0, 0, 0}, Editions::monophonic},
    {"Model", {0, 0, 0, 1}, Editions::polyphonic},
    {"COScl", {119.46f, 130.46f, 119.46f, 119.46f}},
    {"COOff", {23.12f, 16, 19.12f, 3}},
    {"ReScl", {0.75f, 0.49f, 0.69f, 1.34f}},
    {"ReOff", {0, 0, 0, 0}},
    {"KTScl", {85.74f, 85.74f, 85.74f, 85.74f}},
    {"KTOff", {24.94f, 24.94f, 24.94f, 24.94f}},
    {"EnOff", {0.21f, 0.21f, 0.21f, 0.21f}},
    {"BDRatio", {3, 2.73f, 1.5f, 3}},
    {"BDDrive", {17.11f, 17.4f, 17.11f, 17.19f}},
    {"BDOffst", {0, 0, 0, 0}},
    {"BDResRt", {0, -0.83f, -0.1f, 0.37f}},
    {"RBDesDC", {0.73f, 3.6f, 10, -3.63f}},
    {"RB_BP", {0.84f, 0.94f, 0.8f, 0.74f}},
    {"RB_OP", {0.26f, 0.26f, 0.26f, 0.26f}},
    {"RB_CO", {-0.22f, -0.22f, -0.22f, -0.22f}},
    {"HP_FC", {1.48f, 0.86f, 0.76f, 2.4f}},
    {"ResSOP", {75, 75, 91, 70}, Editions::monophonic},
    {"ResSOP", {75, 75, 91, 75}, Editions::polyphonic},
    {"RedFC", {1, 1, 1, 1}},
    {"RedVol", {10, 10, 25, 10}},
    {"PoleM0", {32.15f, 32.15f, 31.5f, 32.15f}},
    {"PoleS0", {70.19f, 70.19f, 68.19f, 70.19f}},
    {"PoleM1", {10.48f, 10.48f, 11.48f, 10.48f}},
    {"PoleS1", {53.55f, 53.55f, 53.55f, 53.55f}},
    {"PoleM2", {34.16f, 34.16f, 35.16f, 34.16f}},
    {"PoleS2", {182.16f, 182.16f, 182.16f, 182.16f}},
    {"PoleM3", {33.57f, 33.57f, 32.57f, 33.57f}},
    {"PoleS3", {178, 178, 178, 178}},
    {"EstRes", {6, 4.5f, 7.6f, 6}},
    {"LSCoef", {0, 0, 0, 15}, Editions::polyphonic},
    {"LSFreq", {60, 60, 60, 60}, Editions::polyphonic},
};
static_assert(haveAllValues(filterRows, filterColumns));

Table findTable(CalibratedModule module) {
    switch (module) {
        case CalibratedModule::oscillatorA:
            return {"VCOA", oscillatorAColumns, oscillatorARows};
        case CalibratedModule::oscillatorB:
            return {"VCOB", oscillatorBColumns, oscillatorBRows};
        case CalibratedModule::filterEnvelope:
            return {"Env1", envelopeColumns, envelopeRows};
        case CalibratedModule::ampEnvelope:
            return {"Env2", envelopeColumns, envelopeRows};
        case CalibratedModule::filter:
            return {"VCF", filterColumns, filterRows};
    }
    return {};
}

}  // namespace

std::vector<PresetSelectorModule::Preset> getCalibrationPresets(Edition edition,
                                                                CalibratedModule module) {
    const bool isPolyphonic = edition == Edition::vantor5;
    const Editions others = isPolyphonic ? Editions::monophonic : Editions::polyphonic;
    const Table table = findTable(module);

    std::vector<PresetSelectorModule::Preset> presets;
    for (size_t column = 0; column < table.columns.size(); ++column) {
        const char* const name = isPolyphonic ? table.columns[column].polyphonicName
                                              : table.columns[column].monophonicName;
        if (!name)
            continue;
        std::string text = fmt::format("#cm={}\n", table.module);
        for (const Row& row : table.rows) {
            if (row.editions != others)
                text += fmt::format("{}={}\n", row.parameter, row.values[column]);
        }
        presets.push_back({name, std::move(text)});
    }
    return presets;
}

int32_t findCalibrationPreset(Edition edition, CalibratedModule module, std::string_view name) {
    const auto presets = getCalibrationPresets(edition, module);
    const auto found = std::ranges::find(presets, name, &PresetSelectorModule::Preset::name);
    return found == presets.end() ? -1 : static_cast<int32_t>(found - presets.begin());
}

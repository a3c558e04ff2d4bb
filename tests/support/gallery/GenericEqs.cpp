// The gallery's generic EQs: one for each layout from the shipped drawings, and two from formulas.
#include "support/editor/SkinText.h"
#include "support/gallery/Gallery.h"

namespace {

// The parameters take an index into this list, so their maximum of 6 must follow its length.
constexpr ValueName genericEqModes[] = {"4 Peaks",     "LS-Peak-Peak-HS", "LS-P-P-P-P-HS",
                                        "LP-BP-BP-HP", "4 Bandpasses",    "Panned Bandpasses",
                                        "4 peaks"};
constexpr ValueName genericEqActions[] = {"none", "-", "reset"};
// The page shows the first five modes, and each of them gets a parameter of its own.
constexpr int numShownEqModes = 5;

// One kind of value that all six bands have, with its range and a default for each band.
struct EqRow {
    const char* name;
    float minimum;
    float maximum;
    std::array<float, 6> defaults;
};
constexpr EqRow genericEqRows[] = {{"Freq", 0, 100, {15, 35, 60, 82, 70, 92}},
                                   {"Gain", -24, 24, {9, -12, 14, -6, 5, 8}},
                                   {"Q", 0, 100, {40, 60, 80, 20, 90, 50}}};

std::vector<GalleryModule> describeGenericEqModules() {
    GalleryModule module{"GenEQ: Generic EQ", {}};
    for (const EqRow& row : genericEqRows) {
        for (int band = 0; band < 6; ++band) {
            // Bands count from 1 in names and from 0 in the defaults: Freq1 starts at 15 and Freq6
            // at 92.
            const std::string name = row.name + std::to_string(band + 1);
            module.parameters.emplace_back(name, name, ParamKind::continuous, row.minimum,
                                           row.maximum, row.defaults[band], ParamFlag::automatable);
        }
    }
    module.parameters.insert(module.parameters.end(),
                             {{"Out", "Output Gain", ParamKind::continuous, -36, 36, 0},
                              {"Live3", "Live Gain 3", ParamKind::meter, -24, 24, 0},
                              {"Action", "Action", ParamKind::integer, 0, 2, 0,
                               ParamFlag::automatable, genericEqActions}});
    // Mode0 starts at 0, Mode1 at 1 and so on. With one mode parameter for each view, all layouts
    // can be seen at once although the views share their bands.
    for (int mode = 0; mode < numShownEqModes; ++mode) {
        const std::string name = "Mode" + std::to_string(mode);
        module.parameters.emplace_back(name, name, ParamKind::integer, 0, 6, mode, 0,
                                       genericEqModes);
    }
    return {module};
}

std::string makeGenericEq(const std::string& name, const AM_Rect& bounds, int mode) {
    constexpr uint32_t hues[] = {0xFF805000, 0xFFC84000, 0x70E08000,
                                 0x50B0FF00, 0xB080FF00, 0xFF70B000};
    std::string text = Skin::control("GenericEQ_View", name, bounds);
    // The control and the module name a band differently: "Freq band1" is bound to GenEQ:Freq1.
    for (const EqRow& row : genericEqRows) {
        for (const std::string band : {"1", "2", "3", "4", "5", "6"})
            text +=
                Skin::parameter(name, row.name + (" band" + band), "GenEQ:" + (row.name + band));
    }
    text += Skin::parameter(name, "Output Gain", "GenEQ:Out") +
            Skin::parameter(name, "EQ Mode", "GenEQ:Mode" + std::to_string(mode)) +
            Skin::parameter(name, "EQ Actions", "GenEQ:Action");

    // The fixed slots must stay clear of 4 to 9, 14 to 19 and 22 to 27, which the bands fill
    // below, because insert does not replace a slot that is already there.
    std::map<int, uint32_t> colours{{0, 0x101214FF},  {1, 0x50565CFF},  {2, 0xFFFFFFFF},
                                    {12, 0xFFFFFFFF}, {13, 0x101214FF}, {30, 0xFFFFFF60}};
    // The hues end in a zero byte, so the "or" sets their opacity. The first band gets 0xFF8050FF
    // in slots 4 and 22, and 0xFF805030 in slot 14.
    for (int band = 0; band < 6; ++band)
        colours.insert({{4 + band, hues[band] | 0xFF},
                        {14 + band, hues[band] | 0x30},
                        {22 + band, hues[band] | 0xFF}});
    for (const auto& [slot, colour] : colours)
        text += Skin::slotColour(name, slot, colour);
    return text + Skin::property(name, "BandOutlineWidth", "1") +
           Skin::property(name, "NeutralLineWidth", "1") +
           Skin::property(name, "MeterLineWidth", "1.5") +
           Skin::property(name, "FontAlignment", "1") + Skin::property(name, "FontVAlignment", "1");
}

std::string makeGenericEqPage() {
    // Three cells to a row, by whole division: cell 4 is in column 1 and row 1, at 410, 245.
    const auto boundsOf = [](int cell) {
        return AM_Rect{15 + 395 * float(cell % 3), 15 + 230 * float(cell / 3), 380, 210};
    };
    std::string page;
    for (int mode = 0; mode < numShownEqModes; ++mode)
        page += makeGenericEq("EQ" + std::to_string(mode), boundsOf(mode), mode);
    // Only the view in mode 1 gets the live gain and the colour in slot 3, which makeGenericEq
    // leaves unset.
    page += Skin::parameter("EQ1", "Gain band3 M", "GenEQ:Live3") +
            Skin::slotColour("EQ1", 3, 0x40FFE0A0);
    // These use the same Mode2 and Mode3 as EQ2 and EQ3, so each pair can be compared: they differ
    // in name, place and the graphics properties. Cell 5 stays free.
    for (const auto& [cell, mode] : {std::pair(6, 2), {7, 3}}) {
        const std::string name = "Formula" + std::to_string(mode);
        page += makeGenericEq(name, boundsOf(cell), mode);
        for (int slot = 1; slot <= 4; ++slot)
            page += Skin::property(name, "graphics", "", slot);
    }
    return page;
}

}  // namespace

extern const GalleryFamily genericEqFamily{"GenericEQs", describeGenericEqModules,
                                           makeGenericEqPage};

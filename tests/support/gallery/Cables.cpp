// The gallery's patch cables: from the modulation sources to the matrix and to further inputs.
#include "support/editor/SkinText.h"
#include "support/gallery/Gallery.h"

namespace {

// Describes one module with fifty source inputs and lays out the plugs to wire them. Outputs stand
// in a row at the top, two matrix inputs at the right and the fifty inputs in a grid below. The
// inputs are tied to the module by name alone, so both functions must form "In0" to "In49" alike.
constexpr ValueName cableSourceNames[] = {"none", "ModWhl", "LFO", "Gate"};
constexpr int numCableInputs = 50;

std::vector<GalleryModule> describeCableModules() {
    GalleryModule module{"Wires: Wires",
                         {{"Chains", "WireSequence", ComplexType::text, 1024, 0},
                          {"Colours", "WireColorMap", ComplexType::text, 1024, 0}}};
    for (int input = 0; input < numCableInputs; ++input) {
        const std::string name = "In" + std::to_string(input);
        // The first three inputs start wired, In0 to "ModWhl", In1 to "LFO" and In2 to "Gate"; the
        // others start at 0, "none". The range 0 to 3 matches the four names.
        module.parameters.emplace_back(name, name, ParamKind::integer, 0, 3,
                                       input < 3 ? input + 1 : 0, 0, cableSourceNames);
    }
    return {module};
}

std::string makeCablePlug(const char* type, const std::string& name, float x, float y) {
    return Skin::control(type, name, {x, y, 24, 24}) + Skin::slotColour(name, 0, 0x0C0D0EFF) +
           Skin::slotColour(name, 1, 0x8890A0FF);
}

std::string makeCablePage() {
    std::string page;
    float x = 0;
    // x grows before it is used, so the plugs stand at 220, 440, 660 and 880.
    for (const std::string source : {"ModWhl", "LFO", "Gate", "Velocity"})
        page += makeCablePlug("Wire Out", "Wire@" + source, x += 220, 40);
    for (int slot = 1; slot <= 2; ++slot) {
        const std::string name = "MM" + std::to_string(slot);
        // These two are bound to the "Source" of MM1 and MM2, not to the module "Wires".
        page += makeCablePlug("Wire In", name, 1100, 120 * float(slot)) +
                Skin::parameter(name, "Wire Param", name + ":Source");
    }
    for (int input = 0; input < numCableInputs; ++input) {
        const std::string name = "In" + std::to_string(input);
        // Ten to a row: In37 lies in column 7 of row 3, at x 830 and y 545.
        page += makeCablePlug("Wire In", name, 60 + 110 * float(input % 10),
                              320 + 75 * float(input / 10)) +
                Skin::parameter(name, "Wire Param", "Wires:" + name);
    }
    return page;
}

}  // namespace

extern const GalleryFamily cableFamily{"Cables", describeCableModules, makeCablePage};

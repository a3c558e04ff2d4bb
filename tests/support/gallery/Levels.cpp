// The gallery's meters and faders whose ports take records.
#include "AM_View/Controls/knobs/AM_SnapList.h"
#include "AudioModulesFrame/description/AM_MultiMeterRecord.h"
#include "support/editor/SkinText.h"
#include "support/gallery/Gallery.h"

namespace {

// Marks gets a size but no starting bytes, so just the snap list begins with content. The part of
// a title before the colon is what the page's bindings use, as in Levels:Marks.
std::vector<GalleryModule> describeLevelModules() {
    // The trailing 2 matches the two entries listed, so change both together.
    constexpr AM_SnapList::Record snaps{{{0.75f, "high"}, {0.25f, "low"}}, 2};
    return {{"Levels: Levels",
             {{"Marks", "Marks", ComplexType::structure, sizeof(AM_MultiMeterRecord), 0},
              {"Snaps", "Snaps", ComplexType::structure, sizeof(snaps), 0}},
             {{"Snaps", bytesOf(snaps)}}},
            // The grid shows its modulators beside those of every lane.
            {"VCA1: Lane Amplifier",
             {{"Mod1", "Mod 1", ParamKind::integer, 0, 0, 0, ParamFlag::sourceSelector},
              {"Mod2", "Mod 2", ParamKind::integer, 0, 0, 0, ParamFlag::sourceSelector}}}};
}

// The fader takes its value from Filter:Reso, which describeLevelModules doesn't describe, and its
// snap points from the record in Levels:Snaps.
std::string makeLevelPage() {
    return Skin::control("Meter", "Marks", {0, 0, 101, 20}) +
           Skin::slotColour("Marks", 2, 0x00FF00FF) + Skin::slotColour("Marks", 4, 0xFF0000FF) +
           Skin::parameter("Marks", "MultiMeter", "Levels:Marks") +
           Skin::control("Slider", "Fader", {0, 40, 100, 20}) +
           Skin::slotColour("Fader", 2, 0x00FF00FF) +
           Skin::parameter("Fader", "Slider Value", "Filter:Reso") +
           Skin::parameter("Fader", "Snapping", "Levels:Snaps");
}

}  // namespace

// A const at namespace scope is private to its source file unless it's declared extern.
extern const GalleryFamily levelFamily{"Levels", describeLevelModules, makeLevelPage};

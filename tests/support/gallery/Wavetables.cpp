// The gallery's wavetable selector, with the buttons that step it.
#include "AudioModulesFrame/dsp/AM_AudioBuffer.h"
#include "support/editor/SkinText.h"
#include "support/gallery/Gallery.h"

namespace {

// Table starts with a file reference already in place, so the selector has something to show from
// the start. Loaded is a meter from 0 to 1.
std::vector<GalleryModule> describeWavetableModules() {
    const FileReference first{.path = "Factory/Formant.zrm", .status = 2};
    return {{"WaveOsc: Wavetable Oscillator",
             {{"Table", "Wavetable", ComplexType::structure, sizeof(FileReference), 0},
              {"Loaded", "Loading Progress", ParamKind::meter, 0, 1, 0}},
             {{"Table", bytesOf(first)}}}};
}

std::string makeWavetablePage() {
    const std::string selector = "Wavetable";
    std::string lines = Skin::colour("defaultBackground", 0x14171AFF) +
                        Skin::colour("defaultBorder", 0x505A68FF) +
                        Skin::control("WavetableSelector On-Off", selector, {20, 20, 332, 48}) +
                        Skin::slotColour(selector, 2, 0xE6EAF0FF) +
                        Skin::parameter(selector, "Wavetable File", "WaveOsc:Table") +
                        Skin::parameter(selector, "Wavetable Status", "WaveOsc:Loaded");
    // The selector ends at 68, so the buttons start 4 below it.
    AM_Rect place{20, 72, 80, 24};
    // Each text does several jobs: it names the button, goes into the listener that ties the
    // button to the selector, and is shown as the label.
    for (const std::string step : {"Prev Folder", "Prev Table", "Next Table", "Next Folder"}) {
        lines += Skin::control("Button On-Off", step, place) +
                 Skin::property(step, "PushOnly", "Yes", 1) +
                 Skin::listener(selector, step, step, "Button Value");
        // The suffix keeps the label's name apart from the button's.
        const std::string label = step + " Label";
        // The label covers the button exactly, so it has to let clicks through or the button would
        // never be pressed.
        lines += Skin::control("Label", label, place) + Skin::slotColour(label, 1, 0xE6EAF0FF) +
                 Skin::property(label, "labeltext", step) +
                 Skin::property(label, "clickThrough", "yes");
        // A width of 80 and a gap of 4. The last button starts at 272 and ends at 352, flush with
        // the selector.
        place.x += 84;
    }
    return lines;
}

}  // namespace

extern const GalleryFamily wavetableFamily{"Wavetables", describeWavetableModules,
                                           makeWavetablePage};

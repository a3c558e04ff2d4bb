// The gallery's pads: range sliders, the XY family, the spline EQ and the scale editor.
#include "AM_View/ControlsForThemes/pads/AM_Commands.h"
#include "AM_View/ControlsForThemes/pads/AM_View_Scale4.h"
#include "support/gallery/Gallery.h"
#include "support/gallery/PadLook.h"

namespace {

// The starting bytes at the end cover just Menu and Scale. Command has a size but starts without
// content, as it carries what the menu sends.
GalleryModule describePads() {
    using enum ParamKind;
    using Command = AM_Commands::Command;
    constexpr uint32_t knob = ParamFlag::fractional;
    // The value 1, moved up to the field that starts at closesShift, so that it can be combined
    // with a command number by a bitwise or.
    constexpr uint32_t closesOne = 1 << Command::closesShift;
    // Each entry packs a number and its flags into one word. As the shift binds tighter than the
    // or, 2 | 5 << 16 is 0x50002 before the flags are added. The entry after endOfList is
    // deliberately part of the bytes: if its label appears in the menu, the reader has run past
    // the end.
    const AM_Commands::MenuEntry menu[] = {
        {{Command::opensSubMenu | Command::untranslated}, "Arrange"},
        {{1 | Command::untranslated}, "In a row"},
        {{2 | 5 << 16 | closesOne | Command::untranslated}, "In a circle"},
        {{Command::separator}, ""},
        {{3 | Command::untranslated}, "Scatter"},
        {{Command::endOfList}, ""},
        {{4}, "Never shown"}};
    // The names are a contract with the page: makeMultiXY builds Pads:X1 to Pads:Y3 from numbers,
    // and there are switches for XY 1 and XY 2 but not for XY 3. Min starts at 20 and Max at 40,
    // so the window opens with a width of 20.
    return {"Pads: Pads",
            {{"Level", "Level", meter, -1, 100, 0},
             {"Width", "Width", meter, -1, 100, 0},
             {"Min", "Window Start", continuous, 0, 100, 20, knob},
             {"Max", "Window End", continuous, 0, 100, 40, knob},
             {"Zoom", "Zoom", continuous, 0, 100, 10, knob},
             {"Scroll", "Scroll", continuous, 0, 100, 50, knob},
             {"Pan", "Pan", continuous, -100, 100, 20, knob},
             {"Spread", "Spread", continuous, 0, 100, 50, knob},
             {"Focus", "Focus", integer, 0, 7, 0},
             {"On1", "XY 1 On", integer, 0, 1, 1},
             {"On2", "XY 2 On", integer, 0, 1, 1},
             {"X1", "X 1", continuous, -100, 100, -50, knob},
             {"Y1", "Y 1", continuous, -100, 100, 50, knob},
             {"X2", "X 2", continuous, -100, 100, 0, knob},
             {"Y2", "Y 2", continuous, -100, 100, 0, knob},
             {"X3", "X 3", continuous, -100, 100, 60, knob},
             {"Y3", "Y 3", continuous, -100, 100, -40, knob},
             {"Menu", "Menu", ComplexType::structure, sizeof(menu), 0},
             {"Command", "Command", ComplexType::structure, sizeof(Command), 0},
             {"Scale", "Scale", ComplexType::structure, sizeof(AM_View_Scale4::Record), 0}},
            {{"Menu", bytesOf(menu)},
             {"Scale", bytesOf(AM_View_Scale4::Record{{0x30405060, 0x7F603010}, {}})}}};
}

GalleryModule describeEqualiser() {
    // Both arrays are indexed by the band, so they need one value per band, within the ranges
    // given in the loop: -18 to 103 for pitch and -12 to 12 for gain.
    constexpr float pitches[] = {10, 36, 62, 84};
    constexpr float gains[] = {5, -6, 8, -4};
    GalleryModule module{"SpEQ: Spline EQ",
                         {{"Global", "Global Gain", ParamKind::continuous, -12, 12, 0}}};
    // Adds three parameters per band behind the global gain, thirteen in the end. Band 2, for
    // example, becomes Pitch3 at 62, Gain3 at 8 and Q3 at 30.
    for (int band = 0; band < 4; ++band) {
        // Names count from 1 while the arrays count from 0; makeSplineEQ uses the same numbering
        // for its bindings.
        const std::string number = std::to_string(band + 1);
        module.parameters.insert(
            module.parameters.end(),
            {{"Pitch" + number, "Pitch " + number, ParamKind::continuous, -18, 103, pitches[band]},
             {"Gain" + number, "Gain " + number, ParamKind::continuous, -12, 12, gains[band]},
             {"Q" + number, "Q " + number, ParamKind::continuous, 0, 100, 30}});
    }
    return module;
}

// One of those that the XY wizard knows by name.
GalleryModule describeFilter(const std::string& name) {
    // The name serves as both halves of the title, so VCF2 gives "VCF2: VCF2".
    return {name + ": " + name,
            {{"Cut", "Cutoff", ParamKind::continuous, 0, 100, 80},
             {"Res", "Resonance", ParamKind::continuous, 0, 100, 20}}};
}

std::vector<GalleryModule> describePadModules() {
    return {describePads(),
            describeEqualiser(),
            describeFilter("VCF2"),
            describeFilter("VCF4"),
            {"Orba: Pad Labels", {{"XY1L", "Label", ComplexType::text, 32, 0}}}};
}

// Shows one control type in two roles: a wide slider bound to the two ends of a window, and a tall
// one bound to a zoom and a scroll position. The tall one doesn't set Vertical, so its direction
// is left to the control.
std::string makeRangeSliders() {
    return Skin::colour("defaultBar", 0x66BBFF60) + Skin::colour("defaultShade", 0x00000060) +
           Skin::boundControl("RangeSlider", "Window", {20, 20, 212, 24},
                              {{"Min Value", "Pads:Min"}, {"Max Value", "Pads:Max"}},
                              {{"Vertical", "NO"}, {"Drag Middle", "YES"}, {"Slidable", "YES"}}) +
           Skin::boundControl("RangeSlider", "Zoom", {260, 20, 24, 212},
                              {{"Zoom", "Pads:Zoom"}, {"Scroll", "Pads:Scroll"}},
                              {{"Slidable", "YES"}});
}

// These controls draw with graphics and colours looked up by name, so the blocks come along with
// them. XY and Range are bound to PCore, which describePadModules doesn't describe; Stereo and
// Grab are bound to Pads and differ in displayMode.
std::string makeMetaControls() {
    std::string indicators;
    // The explicit std::string is needed because two C strings can't be joined with a plus.
    for (const char* number : {"1", "2", "3", "4"})
        indicators += PadLook::block(std::string("defaultMetaXYIndicator") + number, "Cool", 8, 8);
    return indicators + PadLook::block("defaultMetaUniPolar", "Dim", 100, 8) +
           PadLook::block("defaultMetaBiPolar", "Dim", 100, 8) +
           PadLook::block("defaultMetaXYGrabFeedback", "Warm", 30, 30) +
           Skin::colour("defaultMetaLine", 0xFFFFFFFF) +
           Skin::colour("defaultDisplayInfoColour", 0x66BBFFFF) +
           Skin::boundControl("XY", "XY", {320, 20, 167, 167},
                              {{"X Value", "PCore:X_1"}, {"Y Value", "PCore:Y_1"}}) +
           Skin::boundControl(
               "MetaRange", "Range", {320, 200, 207, 40},
               {{"Upper", "PCore:ML11"}, {"Lower", "PCore:MR11"}, {"Param", "PCore:MT11"}}) +
           Skin::boundControl("MetaXY", "Stereo", {560, 20, 120, 60},
                              {{"MetaX Value1", "Pads:Pan"}, {"MetaY Value1", "Pads:Spread"}},
                              {{"displayMode", "1"}}) +
           Skin::boundControl("MetaXY", "Grab", {560, 120, 100, 100},
                              {{"MetaX Value1", "Pads:X3"}, {"MetaY Value1", "Pads:Y3"}},
                              {{"displayMode", "2"}});
}

// Puts three XY pairs on one control. The first two can be switched off through their state ports,
// while the third has no such port.
std::string makeMultiXY() {
    PadLook::Pairs ports{{"FocusedXY", "Pads:Focus"},
                         {"XY 1 State", "Pads:On1"},
                         {"XY 2 State", "Pads:On2"},
                         {"Context Menu", "Pads:Menu"},
                         {"Command", "Pads:Command"}};
    // Declaring number as a std::string lets the plus signs join text. Three rounds add six ports
    // to the five above, eleven in total.
    for (const std::string number : {"1", "2", "3"})
        ports.insert(ports.end(), {{"XY " + number + " X", "Pads:X" + number},
                                   {"XY " + number + " Y", "Pads:Y" + number}});
    // XY 2 gets a colour of its own and XY 3 a handle graphic, while XY 1 gets neither here, so
    // one page shows three different ways to style a pair.
    return Skin::colour("defaultXY 2 Colour", 0x66BBFFFF) +
           PadLook::block("defaultXY 3 Handle", "Warm", 8, 8) +
           PadLook::block("defaultBackground Focused", "Panel", 8, 8) +
           Skin::boundControl("MultiXY", "Multi", {740, 20, 220, 220}, ports,
                              {{"Allow Disable", "YES"}});
}

std::string makeSplineEQ() {
    // The lowest byte is the opacity and must stay zero here, because the loop fills it in with a
    // bitwise or. 0xFF886600 | 0x30 gives 0xFF886630, a faint fill in the first hue.
    constexpr uint32_t hues[] = {0xFF886600, 0xFFD06600, 0x66E0B000, 0x66BBFF00};
    std::string lines = Skin::colour("defaultZero Line", 0x505A68FF) +
                        Skin::colour("defaultMixed Curve", 0xFFFFFFFF);
    PadLook::Pairs ports{{"Global Gain", "SpEQ:Global"}};
    // Collects the colours and the ports of a band in the same round, so that both use one number.
    // The ports grow from one to thirteen.
    for (int band = 0; band < 4; ++band) {
        const std::string number = std::to_string(band + 1);
        // Look is a std::string so that the comparison below is one of text and not of pointers.
        // The hovered look differs just in its fill, with an opacity of 0x60 instead of 0x30.
        for (const std::string look : {"default", "defaultHovered"})
            lines += Skin::colour(look + "Handle" + number, hues[band] | 0xFF) +
                     Skin::colour(look + "Curve" + number, hues[band] | 0xFF) +
                     Skin::colour(look + "Fill" + number,
                                  hues[band] | (look == "default" ? 0x30 : 0x60));
        // The port names and the parameter names differ: "Freq Band 1" is bound to SpEQ:Pitch1,
        // which describeEqualiser creates.
        ports.insert(ports.end(), {{"Freq Band " + number, "SpEQ:Pitch" + number},
                                   {"Gain Band " + number, "SpEQ:Gain" + number},
                                   {"Q Band " + number, "SpEQ:Q" + number}});
    }
    return lines + Skin::boundControl("SplineEQ_View", "EQ", {20, 300, 616, 256}, ports);
}

// Both controls are bound to Pads:Scale, so one record is shown in two styles: the plain one, and
// one with scaleVal set and round dots.
std::string makeScales() {
    return Skin::colour("defaultDot", 0xFFFFFFFF) + Skin::colour("defaultLine", 0xFF8866FF) +
           Skin::colour("defaultFill", 0xFF886640) +
           Skin::boundControl("Scale4", "Keys", {700, 300, 190, 137}, {{"Scale", "Pads:Scale"}}) +
           Skin::boundControl("Scale4", "Velocity", {920, 300, 137, 137}, {{"Scale", "Pads:Scale"}},
                              {{"scaleVal", "YES"}, {"dot shape", "circle"}});
}

// PadLook::colours has to be part of the page, since the blocks of makeMetaControls and
// makeMultiXY name their colours instead of giving values.
std::string makePadPage() {
    return PadLook::colours() + makeRangeSliders() + makeMetaControls() + makeMultiXY() +
           makeSplineEQ() + makeScales();
}

}  // namespace

// Without extern the const would be local to this file and other test sources couldn't link to it.
extern const GalleryFamily padFamily{"Pads", describePadModules, makePadPage};

// The gallery's dials: snapshots, the knob of three values, D-pad, encoders, file pad and sticker.
#include "support/gallery/Gallery.h"
#include "support/gallery/PadLook.h"

namespace {

// Describes two modules, one with eight snapshots and one with the values of the other controls,
// and builds the page that shows them. The page is a sum of script lines: colours first, then for
// each group its marks or blocks followed by the controls. Controls reach the modules through
// targets such as "Snap:Dial", so a parameter renamed in a description must be renamed in the page
// as well.
constexpr ValueName dialModeNames[] = {"LFO_1", "LFO_2", "Env_1_Amp", "Noise"};
constexpr ValueName dialSourceNames[] = {"none", "LFO", "Env"};

GalleryModule describeSnapshots() {
    // The part before the colon, "Snap", is what the page's targets use as the module. The dial
    // and the meter run to 8, while the edited snapshot is an index from 0 to 7.
    GalleryModule module{"Snap: Snapshots",
                         {{"Dial", "Position", ParamKind::continuous, 0, 8, 0},
                          {"Edit", "Edited", ParamKind::integer, 0, 7, 0},
                          {"Playing", "Playing", ParamKind::meter, 0, 8, 0}}};
    for (int snapshot = 0; snapshot < 8; ++snapshot) {
        const std::string number = std::to_string(snapshot);
        // Gives each snapshot values of its own, with level and tone running against each other:
        // snapshot 3 gets Level3 at 30 and Tone3 at 70.
        const auto level = static_cast<float>(10 * snapshot);
        module.parameters.insert(
            module.parameters.end(),
            {{"Level" + number, "Level " + number, ParamKind::continuous, 0, 100, level},
             {"Tone" + number, "Tone " + number, ParamKind::continuous, 0, 100, 100 - level}});
    }
    return module;
}

GalleryModule describeDials() {
    using enum ParamKind;
    // Eight numbers of four bytes. The parameter's size below comes from the array itself, 32, so
    // it fits the bytes stored as its contents.
    constexpr int32_t table[] = {2, 3, 1, -1, 2, 3, 4, -4};
    // Integers with names run from 0 to one less than the number of names: "Src" has four and goes
    // to 3, "Src1" has three and goes to 2. The sources start at different entries, "Noise", "LFO"
    // and "Env", so that the knob's menus can be told apart.
    return {"Dials: Dials",
            {{"Main", "Main", continuous, -100, 100, 0},
             {"Aux1", "Aux 1", continuous, -100, 100, 50},
             {"Aux2", "Aux 2", continuous, -100, 100, -75},
             {"Src", "Main Source", integer, 0, 3, 3, 0, dialModeNames},
             {"Src1", "Source 1", integer, 0, 2, 1, 0, dialSourceNames},
             {"Src2", "Source 2", integer, 0, 2, 2, 0, dialSourceNames},
             {"Mode", "Mode", integer, 0, 3, 0, 0, dialModeNames},
             {"Coord", "Coord", ComplexType::structure, 8, 0},
             {"Table", "Table", ComplexType::structure, sizeof(table), 0},
             {"Groups", "Groups", ComplexType::none, 256, 0},
             {"Turn", "Turn", integer, 0, 23, 0},
             {"Push", "Push", integer, 0, 1, 0},
             {"Red", "Red", continuous, 0, 1, 1},
             {"Green", "Green", meter, 0, 1, 0},
             {"File1", "File 1", ComplexType::text, 256, 0},
             {"File2", "File 2", ComplexType::text, 256, 0},
             {"Note", "Note", ComplexType::text, 64, 0},
             {"Image", "Image", ComplexType::text, 64, 0},
             {"NoteX", "Note X", continuous, -1, 2000, -1},
             {"NoteY", "Note Y", continuous, -1, 2000, -1}},
            {{"Table", bytesOf(table)}}};
}

std::vector<GalleryModule> describeDialModules() {
    return {describeSnapshots(), describeDials()};
}

// A mark that goes round the dial, from the top.
std::string dialMark(const std::string& name, const std::string& colour, int degrees,
                     const char* inner, const char* outer, int turn = 360) {
    // Starting half its width back puts the middle of the mark at the top. With 40 degrees it
    // rotates from -20 to 340, or to 295 when turn is 315. Minimum and maximum are equal for angle
    // and radii, so the mark moves without changing its shape. The halves are whole numbers, so an
    // odd width would be off by half a degree.
    return PadLook::shape("default" + name, "circ", colour,
                          {{"Rotate Min", std::to_string(-degrees / 2)},
                           {"Rotate Max", std::to_string(turn - degrees / 2)},
                           {"Angle Min", std::to_string(degrees)},
                           {"Angle Max", std::to_string(degrees)},
                           {"Inner Min", inner},
                           {"Inner Max", inner},
                           {"Outer Min", outer},
                           {"Outer Max", outer}});
}

// Pairs given to boundControl() get the id 0. The second parameter and offset of the dial need the
// id 1, hence the separate property lines for Tone0 and Tone1. The slider below is bound to Tone0
// as well, so it and the dial share a value.
std::string makeSnapshotDial() {
    return dialMark("SelectCirc", "Dim", 40, "0.3", "0.48") +
           dialMark("DialDownlite", "Warm", 40, "0.3", "0.48", 315) +
           dialMark("DialCirc", "Cool", 20, "0.05", "0.26") +
           Skin::boundControl("SnapshotDial", "Dial", {20, 20, 160, 160},
                              {{"SnapshotDial Value", "Snap:Dial"},
                               {"Snapshot Meter", "Snap:Playing"},
                               {"Edit Snapshot", "Snap:Edit"}},
                              {{"s_parameter", "Snap:Level0"}, {"s_offset", "Snap:Level1"}}) +
           Skin::property("Dial", "s_parameter", "Snap:Tone0", 1) +
           Skin::property("Dial", "s_offset", "Snap:Tone1", 1) +
           Skin::boundControl("Slider", "Tone", {20, 200, 160, 16},
                              {{"Slider Value", "Snap:Tone0"}});
}

// Three values, each with a menu for its source: Main with Src, Aux1 with Src1 and Aux2 with Src2.
// They start at 0, 50 and -75, so both signs are present. The mark is 20 degrees wide and turns by
// 270, from -10 to 260.
std::string makeMultiKnob() {
    return Skin::colour("defaultpositive", 0x66E0B0FF) +
           Skin::colour("defaultnegative", 0xFF8866FF) + Skin::colour("defaultlabel", 0xE0E4E8FF) +
           dialMark("MultiKnobForeGround", "Cool", 20, "0.05", "0.5", 270) +
           Skin::boundControl("MultiKnob", "Knob", {220, 20, 120, 120},
                              {{"Value", "Dials:Main"},
                               {"Menu", "Dials:Src"},
                               {"Aux1", "Dials:Aux1"},
                               {"Menu1", "Dials:Src1"},
                               {"Aux2", "Dials:Aux2"},
                               {"Menu2", "Dials:Src2"}});
}

std::string makeDPad() {
    std::string arrows;
    // Makes "defaultUp" to "defaultRight", which go into the script ahead of the pad.
    for (const std::string arrow : {"Up", "Down", "Left", "Right"})
        arrows += PadLook::block("default" + arrow, "Dim", 20, 20);
    // Mode is an integer with names, while Coord and Table are structures, of which Table alone
    // starts with contents.
    return arrows +
           Skin::boundControl(
               "DPad", "Pad", {380, 20, 100, 100},
               {{"Mode", "Dials:Mode"}, {"Coord", "Dials:Coord"}, {"Matrix", "Dials:Table"}},
               {{"TextVMargin", "18"}});
}

std::string makeSmallControls() {
    // Shared by both encoders, so they are bound to the same four parameters and a turn or push of
    // one concerns the other too. They differ in place and in "Pad Mode".
    const PadLook::Pairs encoder{{"EncoderRGB Position", "Dials:Turn"},
                                 {"EncoderRGB R", "Dials:Red"},
                                 {"EncoderRGB G", "Dials:Green"},
                                 {"EncoderRGB Button", "Dials:Push"}};
    // The file pad has two paths, and the sticker takes its text, image and position from
    // parameters. These texts start without contents, and both coordinates start at -1, the lower
    // end of their range.
    return Skin::boundControl("EncoderRGB", "Encoder", {520, 20, 60, 60}, encoder) +
           Skin::boundControl("EncoderRGB", "Light", {600, 20, 60, 60}, encoder,
                              {{"Pad Mode", "YES"}}) +
           Skin::boundControl("FilePad", "Files", {700, 20, 60, 60},
                              {{"File Path 1", "Dials:File1"}, {"File Path 2", "Dials:File2"}},
                              {{"Use Sampefolder", "Flat"}}) +
           PadLook::block("defaultCustom Image Missing FB", "Dim", 8, 8) +
           Skin::boundControl("Sticker", "Sticker", {800, 20, 100, 60},
                              {{"Text", "Dials:Note"},
                               {"Sticker Image Name", "Dials:Image"},
                               {"Sticker Position X", "Dials:NoteX"},
                               {"Sticker Position Y", "Dials:NoteY"}},
                              {{"movable", "YES"}, {"textEditable", "YES"}, {"textOffsetY", "16"}});
}

std::string makeDialPage() {
    // The colours lead because the marks and blocks after them refer to colours by name, such as
    // "Dim" and "Cool".
    return PadLook::colours() + makeSnapshotDial() + makeMultiKnob() + makeDPad() +
           makeSmallControls();
}

}  // namespace

// A const object at namespace scope is private to its source file by default; extern makes it
// visible to others.
extern const GalleryFamily dialFamily{"Dials", describeDialModules, makeDialPage};

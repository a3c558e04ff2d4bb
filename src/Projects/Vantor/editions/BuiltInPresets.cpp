/*
 * Puts together the text of a starting preset from constant pieces. A table row supplies the
 * edition and the module settings; for Vantor-5 the descriptive texts and a common start go in
 * front. The effect grid follows at the end, as a binary record in text form that is encoded anew
 * for each request.
 */
#include "Projects/Vantor/editions/BuiltInPresets.h"

#include "AudioModulesFrame/basics/AM_Types.h"
#include "AudioModulesFrame/formats/AM_PresetMeta.h"
#include "AudioModulesFrame/formats/AM_StateCodec.h"
#include "AudioModulesFrame/stock/AM_GridStructure.h"

#include <algorithm>
#include <array>
#include <span>

namespace {

// Presets as users save them, less what has its default value.

constexpr const char vantor1[] = R"(
#cm=CLKSRC
srcModl=2
#cm=FEnv
Atk=10
#cm=AEnv
Atk=10
#cm=Filter
KeyAmt=0
)";

// What the presets of Vantor-5 have in common: the modulation sources that their numbers refer to,
// and a clean tape.
constexpr const char polyphonicStart[] = R"(
#nm=16
#ms=none
#ms=ModWhl
#ms=PitchW
#ms=CtrlA
#ms=CtrlB
#ms=Host Sync Phase
#ms=LFO
#ms=KeyFollow
#ms=Gate
#ms=Trigger
#ms=Velocity
#ms=Pressure
#ms=Voice Index
#ms=KeyFollow+PB
#ms=Filter Envelope
#ms=Amp Envelope
#cm=Zavuve
vuref=-6
hiss=-120
mnoise=-86.03
outclp=1
eqpost=3
cm_post=0
)";

// The sources are numbers that count the "#ms" lines of the common start from 0: 1 is ModWhl,
// which moves the pitch of oscillator B, and 12 is Voice Index, which moves the LFO's speed.
constexpr const char sweep[] = R"(
#cm=main
CcOp=150
#cm=MM1
Source=1
Dest1=OscB:Freq
Depth1=-100
#cm=MM2
Source=12
Dest1=LFO:Freq
Depth1=30
#cm=LFO
Freq=59.50
Sqre=1
Triang=0
#cm=GMod
SrcMix=30
LowLim=100
#cm=FEnv
Atk=22
Sus=71
#cm=AEnv
Atk=14.50
Dec=90
Sus=5
VelDep=37
#cm=OscA
SawOn=0
Sync=1
GModFM=1
#cm=OscB
Oct=2
Freq=9.40
SawOn=0
TriOn=1
GModFM=1
#cm=VMod
OscBAmt=15
#cm=MIX
OscA=0
OscB=0
#cm=Filter
Cutoff=28
Reso=80
KeyAmt=75.40
VMod=1
#cm=Dist
Amount=17.20
#cm=Pan
Pan2=-22
Pan3=10
Pan4=26
Pan6=-24
Pan8=18
#cm=Vadazod
Sync=1
Time=1.14
Regen=39.50
Mix=14
Mod=2
#cm=VorA
HighF=100
HighG=-18
#cm=Devava
Pre=40
Decay=81
Tone=42
Mix=61.50
#cm=ZazoRar
Gain=4
)";

// Source 15 is the Amp Envelope. Source 11 is Pressure, the aftertouch that the usage text
// promises as "LFO speed".
constexpr const char squareStars[] = R"(
#cm=MM1
Source=15
Dest1=GMod:LowLim
Depth1=2.30
#cm=MM2
Source=11
Dest1=LFO:Freq
Depth1=14
#cm=LFO
Freq=62.50
Sqre=1
Triang=0
#cm=GMod
UppLim=90
#cm=FEnv
Atk=61
Dec=79.50
Sus=0
#cm=AEnv
Atk=56.50
Rel=62
#cm=OscA
Oct=3
Fine=-7
SawOn=0
RectOn=1
GModFM=1
#cm=OscB
Oct=2
SawOn=0
TriOn=1
#cm=MIX
OscA=40
#cm=Filter
Cutoff=70
KeyAmt=16.50
EnvAmt=8
#cm=Vadazod
Sync=1
Time=1.80
Regen=56
Mix=50
Mod=2
#cm=VorA
BassF=42
BassG=-18
MidF=59
MidG=-13.80
HighF=0
HighG=10
Q/Res=32
#cm=Devava
Decay=88
Mix=71.50
#cm=ZazoRar
Gain=2.80
)";

// Source 7 is KeyFollow. Source 3 is CtrlA, which opens the filter; the usage text calls it BC.
constexpr const char pulseWidth[] = R"(
#cm=MM1
Source=7
Dest1=LFO:Freq
Depth1=5
#cm=MM2
Source=3
Dest1=Filter:Cutoff
Depth1=32
#cm=LFO
Freq=74
#cm=GMod
LowLim=12
UppLim=38
#cm=Tune
MTunS=1
#cm=Logic1
ReAlloc=0
#cm=FEnv
Atk=47.50
Rel=80
#cm=AEnv
Atk=59
Rel=57.50
#cm=OscA
Oct=0
Fine=-3
SawOn=0
RectOn=1
PWidth=26.50
GModPWM=1
#cm=OscB
Oct=0
Fine=3
SawOn=0
RectOn=1
PWidth=26
GModPWM=1
#cm=VDetune
Amount=20
#cm=MIX
OscA=50
OscB=50
#cm=Filter
Cutoff=29.50
Reso=1
KeyAmt=75.50
EnvAmt=32
#cm=Pan
Pan1=-8
Pan2=8
Pan4=-12
Pan5=12
Pan7=-4
Pan8=4
#cm=Vadazod
Time=2.50
Regen=37
Mix=25
Mod=1
#cm=Devava
Mix=31
)";

// The description and the usage go into the text for Vantor-5 only.
struct BuiltInPreset {
    Edition edition;
    const char* description;
    const char* usage;
    const char* text;
};
// The order of the rows within an edition decides their index: for Vantor-5, 0 is the sweep and 2
// the pulse width.
constexpr BuiltInPreset presets[] = {
    {Edition::vantor1, "", "", vantor1},
    {Edition::vantor5, "Take the time to discover this one :-)", "MW = sweep", sweep},
    {Edition::vantor5, "", "MW = square stars\nAT = LFO speed", squareStars},
    {Edition::vantor5, "Variation of factory preset 12", "MW = PWM depth\nBC = brighter",
     pulseWidth},
};

// The effects that run, in order. The grid puts all others before the last one.
constexpr const char* monophonicEffects[] = {"ZazoRar"};
constexpr const char* polyphonicEffects[] = {"Zavuve", "Vadazod", "VorA", "Devava", "ZazoRar"};

// Each effect takes the first cell of a row of its own, so five effects make five rows, run from
// top to bottom.
std::string writeEffects(std::span<const char* const> effects) {
    GridStructure grid{.GridRows = static_cast<uint32_t>(effects.size())};
    for (size_t row = 0; row < effects.size(); ++row) {
        grid.cells[row][0].setName(effects[row]);
        grid.cells[row][0].flags = AM_Grid_Active;
    }
    constexpr ParamInfo descriptor("Grid", "", ComplexType::structure, sizeof(grid), 1);
    std::vector<std::byte> records;
    // The grid is stored as the raw bytes of the structure, so its memory layout is part of the
    // text that comes out.
    appendBinaryRecord(records, descriptor, std::as_bytes(std::span(&grid, 1)));
    // The number after "$$$$" is the size of the records before they are encoded, not the length
    // of the text that follows.
    return "#cm=FXGrid\nGrid=0\n\n$$$$" + std::to_string(records.size()) + "\n" +
           encodeBinaryChunk(records) + "\n";
}

}  // namespace

size_t countBuiltInPresets(Edition edition) {
    return static_cast<size_t>(std::ranges::count(presets, edition, &BuiltInPreset::edition));
}

// An index beyond the edition's presets, or an edition without any, gives an empty string.
std::string getBuiltInPreset(Edition edition, size_t index) {
    for (const BuiltInPreset& preset : presets) {
        // The index counts down only on rows of the right edition, as the first test cuts the
        // second short. For Vantor-5 and index 1, the row of Vantor-1 leaves it at 1, the sweep
        // lowers it to 0, and the next row is taken.
        if (preset.edition != edition || index-- != 0)
            continue;
        // The monophonic text has neither descriptive texts nor a list of sources.
        if (edition == Edition::vantor1)
            return preset.text + writeEffects(monophonicEffects);
        std::array<std::string_view, numMetaTexts> about;
        about[static_cast<size_t>(MetaText::author)] = productMaker;
        about[static_cast<size_t>(MetaText::description)] = preset.description;
        about[static_cast<size_t>(MetaText::usage)] = preset.usage;
        // The source list stands ahead of the sections whose numbers refer to it.
        return writePresetMeta(about) + polyphonicStart + preset.text +
               writeEffects(polyphonicEffects);
    }
    return {};
}

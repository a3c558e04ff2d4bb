// The tables of NKS types and modes, by kind and version.
#include "soundsets/nks/NKS_Categories.h"

#include "AM_STD/AM_Characters.h"

#include <algorithm>
#include <span>

namespace {

// Sets of versions, one bit for each NKS_Version.
constexpr unsigned only1_0 = 0b001;
constexpr unsigned only1_5 = 0b010;
constexpr unsigned only2_0 = 0b100;
constexpr unsigned since1_5 = only1_5 | only2_0;
constexpr unsigned always = only1_0 | since1_5;

// In both kinds of row, "|" stands between the words.
struct ModeRow {
    NKS_Kind kind;
    unsigned versions;
    std::string_view modes;
};
struct TypeRow {
    unsigned versions;
    std::string_view type;
    std::string_view subTypes;
    bool standsAlone = true;  // valid without a sub-type
};

constexpr ModeRow modeRows[] = {
    {NKS_Kind::instrument, only1_0,
     "Additive|Arpeggiated|Chord|Dry|FM|Glide/Pitch Mod|Granular|Long Release|Long/Evolving|"
     "Monophonic|Percussive|Physical Model|Processed|Sample-based|Sequence/Loop|Slow Attack|"
     "Surround|Synthetic|Tempo-synced"},
    {NKS_Kind::instrument, since1_5,
     "Acoustic|Airy|Additive|Analog|Arpeggiated|Bright|Chord|Clean|Dark|Deep|Digital|Dirty|"
     "Distorted|Dry|Electric|Evolving|Filtered|FM|Granular|Huge|Human|Layered|Lead|Lick|"
     "Lo-Fi|Long Release|Melodic|Metallic|Monophonic|Percussive|Physical Model|Processed|"
     "Riser|Sample-based|Stabs & Hits|Sub|Surround|Synthetic|Tempo-synced|Top|Vinyl|Vocoded|"
     "Wet"},
    {NKS_Kind::instrument, only1_5, "Glide/Pitch Mod"},
    {NKS_Kind::instrument, only2_0, "Glide / Pitch Mod|Mono Aftertouch|Poly Aftertouch"},
    {NKS_Kind::effect, always,
     "Bass|Drums|Guitar|Keys|Mastering|Mixbus|Piano|Pads|Plucks|Special FX|Strings|Synth|"
     "Vocal"},
};

constexpr TypeRow instrumentTypes[] = {
    {only1_0, "Bass",
     "Analog Bass|Bass Line|Digital Bass|Distorted Bass|Fingered Bass|Fretless Bass|"
     "Picked Bass|Slapped Bass|Sub Bass|Upright Bass"},
    {only1_0, "Bowed Strings", "Cello|Double Bass|String Ensemble|Synth Strings|Viola|Violin"},
    {only1_0, "Brass", "Brass Ensemble|French Horn|Synthetic Brass|Trombone|Trumpet|Tuba", false},
    {only1_0, "Drums",
     "Acoustic Drum Kit|Analog Drum Kit|Closed Hihat|Cymbal|Digital Drum Kit|Drum Pattern|"
     "Kick Drum|Open Hihat|Ride|Sliced Drum Loop|Snare Drum|Tom|Urban Drum Kit|Vinyl Drum Kit"},
    {only1_0, "Flute", "Airy Flute|Concert Flute|Didgeridoo|Pan Pipe|Synthetic Flute|Whistle"},
    {only1_0, "Guitar",
     "Classical Guitar|Clean E-Guitar|Digital Guitar|Distorted E-Guitar|Jazz Guitar"},
    {only1_0, "Mallet Instruments",
     "Bell|Celesta|Chime|Glockenspiel|Gong|Marimba|Other Mallet|Vibraphone|Xylophone"},
    {only1_0, "Multitrack",
     "Ambient/Electronica|Avantgarde|Dance/Trance|Drum&Bass/Breaks|Ethnic/World|Film Music|"
     "Folk/Country|Funk/Soul|HipHop/Downbeat|House|Industrial|Jazz|Latin/Afro-Cuban|"
     "Orchestral/Classical|Pop|Reggae/Dub|Rock|Techno/Electro"},
    {only1_0, "Organ", "Accordion|Digital Organ|Electric Organ|Other Organ|Pipe Organ|Reed Organ"},
    {only1_0, "Percussion",
     "Acoustic Perc Kit|Bong|Clap|Conga|Cowbell|Other Percussion|Percussion Loop|Shaker|"
     "Small Metal|Synthetic Perc Kit|Timpani|Wooden"},
    {only1_0, "Piano/Keys",
     "Clavinet|Digital Piano|Electric Piano|Grand Piano|Harpsichord|Other Piano/Keys|"
     "Upright Piano"},
    {only1_0, "Plucked Strings", "Banjo|Harp|koto|Mandolin|Other Plucked Strings|Sitar"},
    {only1_0, "Reed Instruments",
     "Bag Pipe|Bassoon|Clarinet|Harmonica|Melodica|Oboe|Saxophone|Synthetic Reed|WindEnsemble"},
    {only1_0, "Sound Effects",
     "Big & Bad|Machines|Metal|Nature|Noise|Orchestra|Other FX|Shots|Vinyl|Water"},
    {only1_0, "Soundscapes",
     "Ambivalent|Destructive|Gloomy|Heavenly|Hypnotizing|Insanity|Peaceful|Wind & Noise"},
    {only1_0, "Synth Lead",
     "Classic Mono Lead|Classic Poly Lead|Dirty Lead|Huge Lead|Other Lead|Soft Lead|"
     "Sync Lead|Vox Lead"},
    {only1_0, "Synth Misc",
     "Classic Synth|FX Synth|Melodic Sequences|Other Sequences|Sweeps & Swells|Stabs & Hits|"
     "Percussive Synth"},
    {only1_0, "Synth Pad",
     "Airy Pad|Basic Pad|Bright Pad|Chime Pad|Chord Pad|Deep Pad|Dirty Pad|Evolving Pad|"
     "Layered Pad|Other Pad"},
    {only1_0, "Vocal", "Female Choir|Male Choir|Mixed Choir|Solo Voice|Synth Choir|Vocoded"},

    {since1_5, "Bass", "Line|Fingered|Fretless|Picked|Slapped|Synth|Upright"},
    {since1_5, "Bowed Strings", "Cello|Double Bass|Ensemble|Synth|Viola|Violin"},
    {since1_5, "Brass", "Ensemble|Flugelhorn|French Horn|Synth|Trombone|Trumpet|Tuba"},
    {since1_5, "Drums",
     "Acoustic Kit|Analog Kit|Digital Kit|Hip Hop / Trap Kit|Vinyl Kit|Clap|Cymbal|Hi-Hat|"
     "Hi-Hat Pedal|Hi-Hat Closed|Hi-Hat Open|Ride Cymbal|Ride Bell|Splash Cymbal|"
     "China Cymbal|Clash Cymbal|Crash Cymbal|Finger Cymbal|Sizzle Cymbal|Drum Pattern|Kick|"
     "Sliced Drum Loop|Snare|Snare Roll|Snare Brush|Snare Rimshot|Snare Side Stick|Tom|Shaker"},
    {since1_5, "Flute",
     "Concert|Didgeridoo|Ocarina|Pan Pipe|Piccolo|Recorder|Shakuhachi|Synth|Whistle"},
    {since1_5, "Guitar", "Acoustic|Classical|Electric|Dobro|Jazz|Lap|Lute|Pedal Steel|Slide"},
    {since1_5, "Mallet Instruments",
     "Bell|Chime|Glockenspiel|Gong|Marimba|Other|Vibraphone|Xylophone"},
    {since1_5, "Multitrack",
     "Ambient / Electronica|Avantgarde|Dance / Trance|Drum & Bass / Breaks|Ethnic / World|"
     "Film Music|Folk / Country|Funk / Soul|HipHop / Downbeat|House|Industrial|Jazz|"
     "Latin / Afro-Cuban|Orchestral / Classical|Pop|Reggae / Dub|Rock|Techno / Electro"},
    {since1_5, "Organ", "Accordion|Electric|Other|Pipe|Reed|Synth"},
    {since1_5, "Percussion",
     "Acoustic Perc Kit|Agogo|Bell|Block|Bongo|Cajon|Castanets|Clave|Click|Conga|Cowbell|"
     "Darabuka|Djembe|Gong|Guiro|Hand Drum|Metal Drum|Other|Shaker|Small Metal|Snap|"
     "Steel Drum|Synth Perc Kit|Tabla|Taiko|Talking Drum|Tambourine|Timpani|Triangle|Udu|Wood"},
    {since1_5, "Piano / Keys",
     "Clavinet|Celesta|Toy Piano|Digital Piano|Electric Piano|Grand Piano|Harpsichord|"
     "Other Piano / Keys|Upright Piano"},
    {since1_5, "Plucked Strings", "Banjo|Harp|Koto|Mandolin|Other|Oud|Sitar|Ukulele"},
    {since1_5, "Reed Instruments",
     "Bagpipes|Bassoon|Clarinet|Harmonica|Melodica|Oboe|Saxophone|Synth|Wind Ensemble"},
    {since1_5, "Sound Effects",
     "Big & Bad|Distortion|Field Recording|Foley|Machines|Metal|Nature|Noise|Orchestra|"
     "Other FX|Shots|Synth|Vinyl|Water"},
    {since1_5, "Soundscapes",
     "Ambivalent|Destructive|Gloomy|Heavenly|Hypnotizing|Insanity|Peaceful|Wind & Noise"},
    {since1_5, "Synth Lead", "Classic Mono|Classic Poly|Other|Soft|Sync|Vox"},
    {since1_5, "Synth Misc",
     "Classic|FX|Melodic Sequences|Other Sequences|Percussive|Sweeps & Swells"},
    {since1_5, "Synth Pad", "Basic|Chime|Other"},
    {since1_5, "Vocal",
     "Computer|Creature|Female Choir|Female Solo|Male Choir|Male Solo|Mixed Choir|Phoneme|"
     "Solo Voice|Synth Choir"},
};

constexpr TypeRow effectTypes[] = {
    {always, "Amps & Cabinets", "Bass|Clean|Crunch|High Gain|Multi FX"},
    {always, "Audio Repair", "Clicks & Pops|Noise Reduction|Post-Production|Removal|Restoration"},
    {always, "Character", "Enhancer|Exciter|Sub-Bass|Tape|Vinyl"},
    {always, "Delay", "Analog|Creative|Digital|Modulated|Multi-Tap|Tape"},
    {always, "Distortion",
     "Bitcrusher|Distortion|Feedback|Fuzz|Multiband|Overdrive|Tube|Saturation|Speaker|"
     "Waveshaper"},
    {always, "Dynamics",
     "Compressor|De-Esser|Expander|Gate|Levelling|Limiter|Multiband|Transient Shaper"},
    {always, "EQ", "Classic|Dynamic|Graphic|Linear Phase|Modern|Tilt"},
    {always, "Filter",
     "Modulated|Bandpass|Comb|Envelope|Filterbank|Formant|High-Pass|Low-Pass|Multimode|Notch|"
     "Wah-Wah"},
    {always, "Mix Chain", "Channel Strip|Mastering|Mixing"},
    {always, "Modulation",
     "AM|Chorus|Doubler|Flanger|FM|Frequency Shift|Panner|Phaser|Ring Mod|Rotator|Tremolo"},
    {always, "Multi FX",
     "Clean|Colored|Complex|Creative|Dissonant|Distorted|Evolving|Mash-Up|Mixing|Modulated|"
     "Pitched|Plucks|Re-Sample|Rhythmic|Spacious|Special FX"},
    {always, "Pitch",
     "Doubler|Granular|Harmonizer|Micro Shift|Pitch Correction|Pitch Shift|Resonator|Vocoder"},
    {always, "Reverb", "Ambience|Chamber|Creative|Gated|Hall|Post-Production|Room|Spring|Studio"},
    {always, "Specialized", "Resample|Spectral|Timestretch"},
    {always, "Surround", ""},
    {always, "Utilities",
     "Analysis & Metering|Gain|Imaging|Modulator|Phase Correction|Signal Generator"},

    {only1_0, "Reverb", "Plates"},
    {since1_5, "Reverb", "Plate"},
    {only1_0, "Utilities", "Tuner"},
};

bool includesVersion(unsigned versions, NKS_Version version) {
    return version >= NKS_Version::v1_0 && version <= NKS_Version::v2_0 &&
           (versions >> static_cast<int>(version) & 1) != 0;
}

}  // namespace

bool isValidNKSMode(std::string_view mode, NKS_Kind kind, NKS_Version version) {
    return std::ranges::any_of(modeRows, [&](const ModeRow& row) {
        return row.kind == kind && includesVersion(row.versions, version) &&
               AM_STD::listsPart(row.modes, "|", mode);
    });
}

bool isValidNKSSubType(std::string_view type, std::string_view subType, NKS_Kind kind,
                       NKS_Version version) {
    using Table = std::span<const TypeRow>;
    const Table table = kind == NKS_Kind::instrument ? Table(instrumentTypes) : Table(effectTypes);
    return std::ranges::any_of(table, [&](const TypeRow& row) {
        return row.type == type && includesVersion(row.versions, version) &&
               (subType.empty() ? row.standsAlone : AM_STD::listsPart(row.subTypes, "|", subType));
    });
}

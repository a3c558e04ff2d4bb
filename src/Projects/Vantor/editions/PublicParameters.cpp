// Which parameters hosts list, in the order of the editor's pages and under their names there.
// Modules have the names that presets of all editions know.
#include "Projects/Vantor/editions/PublicParameters.h"

#include <initializer_list>
#include <string_view>
#include <utility>

namespace {
namespace PublicList {

using Lines = std::string_view;  // MODULE:PARAMETER"NAME", each with its line end

// --- The page "Sound"

constexpr Lines oscillatorA = R"(VCOA:SawOn"Saw"
VCOA:RectOn"Pulse"
VCOA:Sync"Sync"
VCOA:Oct"Octave"
VCOA:Freq"Pitch"
VCOA:Fine"Fine"
VCOA:PWidth"Pulse width"
)";
constexpr Lines oscillatorB = R"(VCOB:SawOn"Saw"
VCOB:RectOn"Pulse"
VCOB:TriOn"Triangle"
VCOB:Oct"Octave"
VCOB:Freq"Pitch"
VCOB:Fine"Fine"
VCOB:PWidth"Pulse width"
VCOB:LowFrq"Low range"
VCOB:KPitch"Key track"
)";
constexpr Lines mixer = R"(MIX:OscA"Osc A"
MIX:OscB"Osc B"
MIX:Noise"Noise"
)";
constexpr Lines mixerInput = "MIX:Ext\"Input\"\n";
constexpr Lines mixerMode = "MIX:NoiFB\"Noise or feedback\"\n";
constexpr Lines filter = R"(VCF:Cutoff"Cutoff"
VCF:Reso"Resonance"
VCF:EnvAmt"Envelope"
VCF:KeyAmt"Key track"
VCF:EnvPol"Invert"
VCF:KTSrc"No bend"
)";
constexpr Lines amplifier = R"(VCA:Vol"Volume"
MIDI:Repeat"Repeat"
MIDI:Drone"Drone"
)";
constexpr Lines voices = R"(VDetune:Amount"Detune"
Voice:NVoices"Count"
)";
constexpr Lines lfo = R"(LFO:Saw"Saw"
LFO:Sqre"Square"
LFO:Triang"Triangle"
LFO:Freq"Rate"
LFO:Mode"Sync"
)";
constexpr Lines hostClock = "HCLK:Base\"Note value\"\n";
constexpr Lines hostPhase = "HOPH:Base\"Note value\"\n";
constexpr Lines buses = R"(Mod:EnvAmt"Filter envelope"
Mod:EnvDW"Filter envelope bus"
Mod:OscBAmt"Oscillator B"
Mod:OscBDW"Oscillator B bus"
Mod:LfoAmt"LFO"
Mod:LfoDW"LFO bus"
)";
constexpr Lines inputBus = R"(Mod:ExtAmt"External input"
Mod:ExtDW"External input bus"
)";
constexpr Lines destinations = R"(VCOA:FM"Pitch bus"
VCOA:PWM"Width bus"
VCOB:FM"Pitch bus"
VCOB:PWM"Width bus"
VCF:ModDW"Cutoff bus"
)";
constexpr Lines wheelModulation = R"(GMod:NoiseSH"Noise or S&H"
GMod:SrcMix"LFO / noise"
GMod:LowLim"Wheel min"
GMod:UppLim"Wheel max"
VCOA:GModFM"Wheel to pitch"
VCOA:GModPWM"Wheel to width"
VCOB:GModFM"Wheel to pitch"
VCOB:GModPWM"Wheel to width"
VCF:GMod"Wheel to cutoff"
)";
constexpr Lines voiceModulation = R"(VMod:EnvAmt"Filter env"
VMod:OscBAmt"Osc B"
VCOA:VModFM"Voice to pitch"
VCOA:VModPWM"Voice to width"
VCF:VMod"Voice to cutoff"
)";
constexpr Lines envelopes = R"(Env1:Atk"Attack"
Env1:Dec"Decay"
Env1:Sus"Sustain"
Env1:Rel"Release"
Env1:VelDep"Velocity"
Env2:Atk"Attack"
Env2:Dec"Decay"
Env2:Sus"Sustain"
Env2:Rel"Release"
Env2:VelDep"Velocity"
)";

constexpr Lines output = "main:CcOp\"Output\"\n";

// --- Modulation

constexpr Lines matrices = R"(MM1:Source"Source"
MM1:Depth1"Depth"
MM2:Source"Source"
MM2:Depth1"Depth"
MM3:Source"Source"
MM3:Depth1"Depth"
MM4:Source"Source"
MM4:Depth1"Depth"
MM1:Rect1"Rectify"
MM1:Curve1"Curve"
MM1:Qntze1"Quantise"
MM1:Slew1"Smooth"
MM2:Rect1"Rectify"
MM2:Curve1"Curve"
MM2:Qntze1"Quantise"
MM2:Slew1"Smooth"
MM3:Rect1"Rectify"
MM3:Curve1"Curve"
MM3:Qntze1"Quantise"
MM3:Slew1"Smooth"
MM4:Rect1"Rectify"
MM4:Curve1"Curve"
MM4:Qntze1"Quantise"
MM4:Slew1"Smooth"
)";

// --- Play

constexpr Lines keyboard = R"(MIDI:Glide"Glide"
MIDI:GldMode"Glide mode"
MIDI:Trigger"Trigger"
MIDI:PWRng+"Bend up"
MIDI:PWRng-"Bend down"
MIDI:MWLLim"Mod wheel min"
MIDI:MWULim"Mod wheel max"
MIDI:Tune"Master tune"
)";
constexpr Lines patternPlayers = R"(Arp:Status"Mode"
Seq:Status"Run"
Seq:Bank"Pattern"
)";
constexpr Lines filterSwitches = R"(VCF:VMod"Voice mod"
VCF:GMod"Global mod"
)";
constexpr Lines voiceHandling = R"(Glide:Amt"Glide"
Logic1:ReAlloc"Reuse voice"
Logic2:Prio"Priority"
Pan:Pan1"Pan 1"
Pan:Pan2"Pan 2"
Pan:Pan3"Pan 3"
Pan:Pan4"Pan 4"
Pan:Pan5"Pan 5"
Pan:Pan6"Pan 6"
Pan:Pan7"Pan 7"
Pan:Pan8"Pan 8"
Pitch:PWRng+"Bend up"
Pitch:PWRng-"Bend down"
Pitch:Tune"Tune"
)";

// --- Effects. Their modules' names don't say what they do.

constexpr Lines wavefolder = R"(Zura:Ripples"Fold ripples"
Zura:BiasMod"Fold bias LFO"
Zura:FoldMod"Fold envelope"
Zura:Folds"Folds"
Zura:Bias"Fold bias"
Zura:FModDpt"Fold env depth"
Zura:FModA"Fold attack"
Zura:FModR"Fold release"
)";
constexpr Lines distortionAndTape = R"(Voice:#Dist"Distortion"
Dist:Type"Type"
Dist:Amount"Amount"
Dist:Tone"Tone"
Dist:Mix"Mix"
Dist:Rate"Rate"
Dist:Crush"Crush"
Zavuve:ingain"Tape drive"
)";
constexpr Lines commonEffects = R"(Vadazod:Sync"Delay timing"
Vadazod:Mode"Delay pattern"
Vadazod:Flave"Delay colour"
Vadazod:Time"Delay time"
Vadazod:Regen"Delay feedback"
Vadazod:Mod"Delay wobble"
Vadazod:Mix"Delay mix"
VorA:Mode"EQ mode"
VorA:Q/Res"EQ Q"
VorA:BassF"EQ low freq"
VorA:BassG"EQ low gain"
VorA:BassVol"EQ low level"
VorA:MidF"EQ mid freq"
VorA:MidG"EQ mid gain"
VorA:MidVol"EQ mid level"
VorA:HighF"EQ high freq"
VorA:HighG"EQ high gain"
VorA:HighVol"EQ high level"
Devava:Pan"Reverb pan"
Devava:Pre"Reverb delay"
Devava:Decay"Reverb decay"
Devava:Tone"Reverb tone"
Devava:Mix"Reverb mix"
ZazoRar:Gain"Final gain"
ZazoRar:Width"Final width"
ZazoRar:Trans"Transient"
)";

// --- All together

class ListWriter {
public:
    void add(std::initializer_list<Lines> parts) {
        for (Lines lines : parts) {
            for (size_t end; (end = lines.find('\n')) != Lines::npos; lines.remove_prefix(end + 1))
                add(lines.substr(0, end));
        }
    }
    void addPatterns() {
        constexpr int numSteps = 32;
        constexpr std::string_view values[][2] = {
            {"Note", "note"}, {"Velo", "velocity"}, {"Type", "gate"}};
        for (const std::string pattern : {"Seq1", "Seq2"}) {
            add(pattern + ":NumStps\"Steps\"");
            for (const auto& [parameter, name] : values) {
                for (int step = 1; step <= numSteps; ++step) {
                    const std::string number = std::to_string(step);
                    add(pattern + ":" + std::string(parameter) + number + "\"Step " + number + " " +
                        std::string(name) + "\"");
                }
            }
        }
    }
    std::string take() { return std::move(text_); }

private:
    void add(std::string_view line) {
        text_.append(std::to_string(count_++)).append(":").append(line).append("\n");
    }

    std::string text_;
    int count_ = 0;
};

std::string write(Edition edition) {
    ListWriter list;
    switch (edition) {
        case Edition::vantor1:
            list.add({oscillatorA, oscillatorB, mixer, mixerMode, filter, amplifier, lfo, hostClock,
                      buses, destinations, envelopes, output, matrices, keyboard, patternPlayers,
                      wavefolder, commonEffects});
            list.addPatterns();
            break;
        case Edition::vantor5:
            list.add({oscillatorA, oscillatorB, mixer, mixerMode, filter, voices, lfo, hostPhase,
                      wheelModulation, voiceModulation, envelopes, output, matrices, voiceHandling,
                      distortionAndTape, commonEffects});
            break;
        case Edition::vantor1M:
            list.add({oscillatorA, oscillatorB, mixer, mixerInput, mixerMode, filter, amplifier,
                      lfo, hostClock, buses, inputBus, destinations, envelopes, output, keyboard,
                      patternPlayers, filterSwitches});
            list.addPatterns();
            break;
    }
    return list.take();
}

}  // namespace PublicList
}  // namespace

std::string listPublicParameters(Edition edition) {
    return PublicList::write(edition);
}

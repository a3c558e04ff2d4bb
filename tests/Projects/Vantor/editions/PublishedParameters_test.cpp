// What hosts can automate in each edition.
#include "support/EditionPlayer.h"

#include <algorithm>
#include <charconv>
#include <gtest/gtest.h>
#include <string>
#include <string_view>
#include <utility>

namespace PublishedParameters_test {

// Whether it is one of several like "Note1", and not the first of them.
bool isRepeated(std::string_view name) {
    const size_t digits = std::min(name.find_first_of("0123456789"), name.size());
    int number = 0;
    std::from_chars(name.data() + digits, name.data() + name.size(), number);
    return number > 1;
}

// A line for each run of parameters of one module, with the number of the first.
std::string listPublished(Edition edition) {
    const EditionPlayer player(edition);
    std::string list;
    int lastModule = -1;
    for (int i = 0; i < player.engine.getNumParameters(true); ++i) {
        const ParamInfo& info = *player.engine.getParamInfo(i, true);
        const int module = static_cast<int>(info.moduleID);
        if (std::exchange(lastModule, module) != module) {
            const std::string name = player.engine.getModuleName(module);
            list += "\n" + std::to_string(i) + " " + name.substr(0, name.find(':')) + ":";
        }
        if (!isRepeated(info.shortName))
            list.append(" ").append(info.shortName);
    }
    return list + "\n" + std::to_string(player.engine.getNumParameters(true)) + "\n";
}

// Hosts store automation under these numbers: when one moves, songs turn the wrong knobs.
TEST(PublishedParameters, KeepTheirNumbers) {
    EXPECT_EQ(listPublished(Edition::vantor1), R"(
0 main: CcOp
1 MM1: Source Depth1
3 MM2: Source Depth1
5 LFO: Mode Freq Sqre Triang Saw
10 HCLK: Base
11 MIDI: Glide GldMode Trigger Repeat Drone Tune
17 Seq1: Note1 Velo1 Type1
113 Seq2: Note1 Velo1 Type1
209 FEnv: Atk Dec Sus Rel VelDep
214 AEnv: Atk Dec Sus Rel VelDep
219 OscA: Oct Freq Fine SawOn RectOn PWidth Sync FM PWM
228 OscB: Oct Freq Fine SawOn TriOn RectOn PWidth LowFrq KPitch FM PWM
239 Mod: LfoAmt OscBAmt EnvAmt LfoDW OscBDW EnvDW
245 MIX: OscA OscB Noise NoiFB
249 Filter: KTSrc Cutoff Reso KeyAmt EnvAmt ModDW
255 Amp: Vol
256 Zura: Ripples Folds Bias BiasMod FoldMod FModDpt FModA FModR
264 Vadazod: Sync Mode Time Regen Mix Mod Flave
271 VorA: BassF BassG BassVol MidF MidG MidVol HighF HighG HighVol Q/Res Mode
282 Devava: Pre Decay Tone Mix
286 ZazoRar: Gain Width Trans
289 Filter: EnvPol
290 MIDI: PWRng+ PWRng-
292 Seq: Bank
293 Seq1: NumStps
294 Seq2: NumStps
295 Arp: Status
296 Seq: Status
297 Devava: Pan
298 MM3: Source Depth1
300 MM4: Source Depth1
302 MIDI: MWLLim MWULim
304 MM1: Curve1 Qntze1 Rect1 Slew1
308 MM2: Curve1 Qntze1 Rect1 Slew1
312 MM3: Curve1 Qntze1 Rect1 Slew1
316 MM4: Curve1 Qntze1 Rect1 Slew1
320
)");
    EXPECT_EQ(listPublished(Edition::vantor5), R"(
0 main: CcOp
1 MM1: Source Depth1
3 MM2: Source Depth1
5 HOPH: Base
6 LFO: Mode Freq Sqre Triang Saw
11 GMod: SrcMix LowLim UppLim NoiseSH
15 Voice: #Dist NVoices
17 Logic1: ReAlloc
18 Logic2: Prio
19 Glide: Amt
20 Pitch: PWRng+ PWRng- Tune
23 FEnv: Atk Dec Sus Rel VelDep
28 AEnv: Atk Dec Sus Rel VelDep
33 OscA: Oct Freq Fine SawOn RectOn PWidth Sync VModFM VModPWM GModFM GModPWM
44 OscB: Oct Freq Fine SawOn TriOn RectOn PWidth LowFrq KPitch GModFM GModPWM
55 VMod: OscBAmt EnvAmt
57 VDetune: Amount
58 MIX: OscA OscB Noise NoiFB
62 Filter: KTSrc Cutoff Reso KeyAmt EnvAmt VMod GMod
69 Dist: Type Amount Tone Mix Rate Crush
75 Pan: Pan1
83 Zavuve: ingain
84 Vadazod: Sync Mode Time Regen Mix Mod Flave
91 VorA: BassF BassG BassVol MidF MidG MidVol HighF HighG HighVol Q/Res Mode
102 Devava: Pre Decay Tone Mix
106 ZazoRar: Gain Width Trans
109 Filter: EnvPol
110 Devava: Pan
111 MM3: Source Depth1
113 MM4: Source Depth1
115 MM1: Curve1 Qntze1 Rect1 Slew1
119 MM2: Curve1 Qntze1 Rect1 Slew1
123 MM3: Curve1 Qntze1 Rect1 Slew1
127 MM4: Curve1 Qntze1 Rect1 Slew1
131
)");
}

}  // namespace PublishedParameters_test

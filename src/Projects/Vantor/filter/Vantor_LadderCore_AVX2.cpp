// The ladder for processors with AVX2 and FMA: eight voices at once.
#include "Projects/Vantor/filter/Vantor_LadderCore_Alone.h"

uint32_t LadderAVX2::run(LadderModel model, const LadderVoice* voices, uint32_t numVoices,
                         uint32_t numPositions, uint32_t factor) {
    return runVoices(model, voices, numVoices, numPositions, factor);
}

uint32_t LadderAVX2::runAlone(const LadderVoice& voice, uint32_t numPositions, uint32_t factor) {
    return runVoiceAlone(voice, numPositions, factor);
}

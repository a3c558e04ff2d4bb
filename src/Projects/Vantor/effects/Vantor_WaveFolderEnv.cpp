#include "Projects/Vantor/effects/Vantor_WaveFolderEnv.h"

#include "Projects/Vantor/effects/Vantor_Wavefolder.h"

Vantor_WaveFolderEnv::Vantor_WaveFolderEnv(AM_AudioMan* owner)
    : AM_AudioObject(owner, "ZuraEnv: WaveFolderAR") {
    addTypeFlags(AM_TYPE_AlwaysActive | AM_TYPE_AudioMixer);
    setNumSources(1);
}

void Vantor_WaveFolderEnv::getModSourceName(uint32_t index, ModSourceName& out) {
    AM_AudioObject::getModSourceName(index, out);
    out.flags |= ModSourceFlag::trigger;
}

void Vantor_WaveFolderEnv::reset() {
    if (wavefolder_)
        wavefolder_->resetEnvelope();
}

void Vantor_WaveFolderEnv::process(uint32_t first, uint32_t count, circuitModule&,
                                   globalData& globals) {
    if (!wavefolder_)
        return;
    float* const lane = globals.laneOut(static_cast<int32_t>(getFirstSource()));
    wavefolder_->runEnvelope(first, count, globals, lane + first * AM_LANES_PER_SUBBLOCK);
}

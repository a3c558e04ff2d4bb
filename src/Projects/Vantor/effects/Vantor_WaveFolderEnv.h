// Makes the wavefolder's envelope a modulation source for the whole instrument.
#pragma once

#include "AudioModulesFrame/modules/AM_AudioObject.h"

class Vantor_Wavefolder;

class Vantor_WaveFolderEnv : public AM_AudioObject {
public:
    explicit Vantor_WaveFolderEnv(AM_AudioMan* owner);

    // Before engage.
    void setWavefolder(Vantor_Wavefolder& wavefolder) { wavefolder_ = &wavefolder; }

    void getModSourceName(uint32_t index, ModSourceName& out) override;
    void reset() override;
    void process(uint32_t first, uint32_t count, circuitModule& record,
                 globalData& globals) override;

private:
    Vantor_Wavefolder* wavefolder_ = nullptr;
};

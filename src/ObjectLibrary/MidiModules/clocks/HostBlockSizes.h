// Whether the host asks for blocks of one length, or cuts them where its loops end.
#pragma once

#include <cstdint>

struct HostTraits;

// Some hosts are known by name; of the others it shows while they play.
class HostBlockSizes {
public:
    void recognizeHost(const HostTraits& host);

    // Once per chunk, on the audio thread.
    void observe(int32_t samples, float sampleRate);

    bool areRegular() const { return areRegular_; }

private:
    void setRegular(bool regular);

    bool isKnownHost_ = false;
    bool areRegular_ = true;
    int32_t latest_ = 0;
    float sampleRate_ = 0.0f;
};

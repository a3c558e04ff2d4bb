// The samples that wait between two blocks, and within one.
#include "AudioModulesFrame/blocks/AM_HostStream.h"

#include "AudioModulesFrame/basics/AM_GlobalData.h"

#include <algorithm>

void AM_HostStream::reset() {
    carried_ = {};
    held_ = {};
    surplus_ = 0;
    numCarried_ = latency;
}

int32_t AM_HostStream::start(int32_t blockLength, bool withLatency) {
    constexpr int32_t subBlock = AM_SIZE_SUBBLOCK;
    if (withLatency != withLatency_)
        reset();
    withLatency_ = withLatency;
    blockLength_ = blockLength;
    rendered_ = 0;
    inputPosition_ = 0;
    numAhead_ = withLatency ? numCarried_ : 0;
    const int32_t missing = blockLength - surplus_;
    toRender_ = std::max((missing + subBlock - 1) / subBlock * subBlock, 0);
    return toRender_;
}

// Hears 16 samples further than the engine needs: the chunk's output may be written over them.
void AM_HostStream::fetch(int input, const float* host, float* chunk, int32_t samples) {
    std::array<float, latency>& carried = carried_[input];
    if (!host) {
        std::fill_n(chunk, samples, 0.0f);
        carried.fill(0.0f);
        return;
    }
    const float* const next = host + inputPosition_;
    const int32_t numDirect = samples - numAhead_;
    std::copy_n(carried.begin(), numAhead_, chunk);
    std::copy_n(next, numDirect, chunk + numAhead_);
    if (withLatency_) {
        const int32_t rest = blockLength_ - inputPosition_ - numDirect;
        std::copy_n(next + numDirect, std::min(rest, latency), carried.begin());
    }
}

void AM_HostStream::deliver(int output, float* host, const float* chunk, int32_t samples) {
    std::array<float, latency>& held = held_[output];
    if (host && rendered_ == 0)
        std::copy_n(held.begin(), surplus_, host);
    const int32_t position = surplus_ + rendered_;
    const int32_t fitting = std::min(samples, blockLength_ - position);
    if (host)
        std::copy_n(chunk, fitting, host + position);
    std::copy(chunk + fitting, chunk + samples, held.begin());
}

void AM_HostStream::advance(int32_t samples) {
    rendered_ += samples;
    inputPosition_ += samples - numAhead_;
    numAhead_ = withLatency_ ? std::min(blockLength_ - inputPosition_, latency) : 0;
    inputPosition_ += numAhead_;
}

void AM_HostStream::keep(int input, const float* host) {
    const auto place = carried_[input].begin() + numCarried_;
    if (host)
        std::copy_n(host, blockLength_, place);
    else
        std::fill_n(place, blockLength_, 0.0f);
}

void AM_HostStream::deliverHeld(int output, float* host) {
    std::array<float, latency>& held = held_[output];
    if (host)
        std::copy_n(held.begin(), blockLength_, host);
    std::copy(held.begin() + blockLength_, held.begin() + surplus_, held.begin());
}

void AM_HostStream::finish() {
    if (!withLatency_)
        return;
    surplus_ += toRender_ - blockLength_;
    numCarried_ = latency - surplus_;
}

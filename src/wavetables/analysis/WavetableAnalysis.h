// Cuts a recording into its cycles, and chooses those that make a wavetable of it.
//
//   WavetableAnalysis analysis = analyzeSignalToWavetable(samples, 32, sampleRate, 0.04, 1024);
//   const FrameSelection chosen = analyzePeaks(analysis, 10, 1024, false, SelectionMode::typical);
//   const auto waves = analyzeFrames(analysis, chosen.frameIndices);
//
// All runs on the caller's thread. Input that can't be analysed throws a std::exception whose text
// can be shown.
#pragma once

#include "wavetables/analysis/Spectrogram.h"

#include <cstdint>

struct WavetableAnalysis {
    std::vector<SignalFrame> frames_;  // in the order of time; one may stand twice
    // How typical each frame is among those that sound, and each voiced one among the voiced.
    std::vector<double> scoresAll_;
    std::vector<double> scoresFlagged_;
    uint32_t dissFrameLength_ = 0;  // the bins for which the scores hold; 0: there are none
    std::vector<bool> voiced_;      // per frame: a pitch was found
    std::vector<bool> silent_;      // per frame: it holds no wave, and is never chosen
    std::vector<double> signal_;    // with a peak of 1, and without silence at its ends
    uint32_t Fs_ = 0;
    double tolerance_ = 0.0;  // how far a frame may be shifted to match the one before, in periods
    Spectrogram spectrogram_;
    uint32_t maxFrames_ = 0;  // that a selection gives
};

// Throws for silence, for samples that aren't finite, and for a rate or a length of 0.
WavetableAnalysis analyzeSignalToWavetable(std::span<const double> signal, uint32_t maxFrames,
                                           uint32_t Fs, double tolerance, uint32_t FFTLen);

// Any other number is the last.
enum class SelectionMode : int32_t { typical, segmentSums, chain, bisection, anchoredBisection };

struct FrameSelection {
    std::vector<double> scores;
    std::vector<std::size_t> frameIndices;
};

// At most `count` frames, of the voiced ones or of all, compared by spectra of `frameLength` bins.
// The typical ones come with the most typical last, and may be none; the others come in the order
// of time, and throw when there are too few to choose from.
FrameSelection analyzePeaks(WavetableAnalysis& analysis, std::size_t count, uint32_t frameLength,
                            bool allFrames, SelectionMode mode);

// One cycle each, as long as its frame, without offset and with a peak of 1.
std::vector<std::vector<double>> analyzeFrames(const WavetableAnalysis& analysis,
                                               std::span<const std::size_t> indices);
// Where each frame begins in the signal, from 0 to 1.
std::vector<float> convertAnalysisResult(const WavetableAnalysis& analysis,
                                         std::span<const std::size_t> indices);

// How unlike each other frames sound: the ratios of their spectra, weighted as the ear does.
#pragma once

#include <cstddef>
#include <span>
#include <vector>

// A column of a spectrogram: its values are above 0.
using FrameSpectrum = std::span<const double>;
using BinWeights = std::span<const double>;

// The bins of a third-octave band share its A-weighted power gain.
std::vector<double> binWeights(std::size_t bins, double sampleRate);

// The weighted sum of each bin's larger magnitude over its smaller one.
double frameDissimilarity(BinWeights weights, FrameSpectrum a, FrameSpectrum b);

// For each frame, the sum of its dissimilarities to all others, without comparing every pair.
std::vector<double> sumDissimilarities(BinWeights weights, std::span<const FrameSpectrum> frames);

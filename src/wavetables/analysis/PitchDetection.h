// Finds the period of an excerpt by how little it differs from itself a period later.
#pragma once

#include "wavetables/analysis/Fourier.h"

#include <optional>

// In samples, at least 1; nothing when no pitch is found. The frequencies are in Hz.
std::optional<double> detectPitch(std::span<const double> excerpt, double lowestFrequency,
                                  double sampleRate, Fourier& fourier);

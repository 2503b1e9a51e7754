#pragma once

#include "support/TestAudio.h"

#include <complex>
#include <span>
#include <vector>

// Compares what a lossy decoder gives with the sound that was encoded.

// In place; the length is a power of two.
void fourierTransform(std::vector<std::complex<double>> &values);

// One channel, full scale being 1.
std::vector<double> channelOf(const WavSound &sound, int channel);
std::vector<double> channelOf(std::span<const std::int16_t> interleaved, int channels, int channel);

// By how many samples the decoded sound comes later than the source (up to 16384 either way).
int findDelay(std::span<const double> source, std::span<const double> decoded);

// In decibels. `level` is how much louder the decoded sound is.
struct SoundComparison {
    double signalToNoise;
    double level;
};
SoundComparison compare(std::span<const double> source, std::span<const double> decoded, int delay);
// The same for bands of equal width from 0 to half the sample rate.
std::vector<SoundComparison> compareBands(std::span<const double> source, std::span<const double> decoded,
                                          int delay, int bands);

// How sharply two channels bend: a click bends them far more than a low tone does.
int sharpestBend(std::span<const std::int16_t> stereo);

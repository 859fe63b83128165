// The spectrum of the newest tenth of a second of a signal, or thereabouts.
#pragma once

#include "bridges/real_fft.h"

#include <span>
#include <vector>

namespace orvanthelium
{
class SpectrumFft
{
public:
    // The window lasts about as long at every usual rate, so a spectrum looks the same at all of them.
    explicit SpectrumFft (double sampleRate);

    // For when the next block does not follow the last one.
    void clear() { missing = int (history.size()); }

    // False until the window is full. Of a block that is longer than the window only the end counts.
    bool produce (std::span<const float> block);

    // Bins lie closer than the window can tell tones apart, so that one between two bins reads hardly less.
    int numBins() const { return transform.size() / 2; }
    float binWidth() const { return binHertz; }

    // Of the bins from first to the one before end. A full-scale sine reads 0 dB. What is not a finite number
    // reads as the floor.
    float highestLevelDb (int first, int end, float floorDb) const;

private:
    bridges::RealFft transform;
    float binHertz;
    std::vector<float> history, window;
    std::vector<double> windowed, spectrum;
    int missing;
};
} // namespace orvanthelium

// An EXTERNAL stage with its files in memory.
#pragma once

#include "engine/convolution/audio_files/wave_image.h"
#include "engine/stages/clipping/external_modulator.h"
#include "engine/storage/file_system.h"
#include "tests/bridges/signals.h"

namespace test
{
// CONSTn by its n.
using Constants = std::initializer_list<std::pair<int, double>>;

inline vorlan::ExternalSettings externalSettings (const char* algorithm, int length, int factor,
                                                  Constants constants = {})
{
    vorlan::ExternalSettings settings { .algorithm = algorithm,
                                        .constants = { double (length), double (factor) },
                                        .fileNames = { "kernel.wav" } };
    for (const auto& [number, value] : constants)
        settings.constants[number - 1] = value;
    return settings;
}

// x / sqrt (1 + (g x)^2), with g at -6 dB.
inline vorlan::ExternalSettings preamp (const char* algorithm, int length, int factor)
{
    auto settings = externalSettings (algorithm, length, factor, { { 3, -6 }, { 4, 1000 }, { 7, 2 } });
    settings.texts[0] = "tanhmys";
    return settings;
}

struct ExternalRig
{
    static constexpr int kRate = 44100;

    void setKernel (const Samples& taps, int rate = kRate)
    {
        vorlan::WaveImage image (pool, 2, rate, int (taps.size()), true);
        image.writeFrames (int (taps.size()), Samples (taps.size(), 9.0).data(), taps.data());
        files->setItemData ("kernel.wav", std::string (image.header()).append (image.data()));
    }

    int start (const vorlan::ExternalSettings& settings)
    {
        stage.load (settings, files, kRate);
        return stage.prepare (kRate);
    }

    void play (Samples& left, Samples& right)
    {
        stage.process ({ left.data(), right.data() }, int (left.size()));
    }

    // With the other side silent.
    Samples play (Samples left)
    {
        Samples right (left.size());
        play (left, right);
        return left;
    }

    vorlan::CoreRef<vorlan::CorePool> pool = vorlan::CoreRef<vorlan::CorePool>::make();
    vorlan::SignalTableRef signals = vorlan::SignalTableRef::make();
    vorlan::CoreRef<vorlan::CoreFsys> files = vorlan::CoreRef<vorlan::CoreFsys>::make (pool);
    vorlan::ExternalModulator stage { "EXTERNAL1", signals, pool };
};
} // namespace test

// Runs an LV2 plug-in of another maker, whose cost ours is compared with.
#pragma once

#include <lilv/lilv.h>

#include <map>
#include <memory>
#include <string>
#include <vector>

namespace bench
{
// Throws std::runtime_error when the plug-in isn't installed.
class Lv2Peer
{
public:
    static constexpr int kLongestBlock = 512;

    // Every control has its default, unless it is named here.
    Lv2Peer (const char* uri, double sampleRate, const std::map<std::string, float>& settings = {});

    // The first two inputs; further ones are silent.
    float* input (int channel) { return audio[std::size_t (channel)].data(); }
    void process (int frames) { lilv_instance_run (instance.get(), std::uint32_t (frames)); }

private:
    template <auto free>
    struct Free
    {
        void operator() (auto* object) const { free (object); }
    };

    std::unique_ptr<LilvWorld, Free<lilv_world_free>> world { lilv_world_new() };
    std::unique_ptr<LilvInstance, Free<lilv_instance_free>> instance;
    std::vector<float> controls;
    std::vector<std::vector<float>> audio;
};
} // namespace bench

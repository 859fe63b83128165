// Runs an LV2 plug-in of another maker, whose cost ours is compared with.
#include "bench/plugin/processor/lv2_peer.h"

#include <lv2/core/lv2.h>
#include <lv2/urid/urid.h>

#include <cmath>
#include <stdexcept>

namespace bench
{
namespace
{
// Finds a plug-in by its URI, creates an instance and connects all its ports before activating it:
// audio ports to buffers, controls to single floats, anything else to null. Buffers are added in
// port order, which is what gives `input` its channels. The plug-in asks for names as numbers
// through this function. The first name gets 1, since LV2 keeps 0 for "no number", and a name that
// comes again gets the number it had.
LV2_URID numberOf (LV2_URID_Map_Handle names, const char* name)
{
    auto& numbers = *static_cast<std::map<std::string, LV2_URID>*> (names);
    return numbers.try_emplace (name, LV2_URID (numbers.size() + 1)).first->second;
}
} // namespace

Lv2Peer::Lv2Peer (const char* uri, double sampleRate, const std::map<std::string, float>& settings)
{
    // Shared by all peers and static, so that a plug-in can go on using the map for as long as it
    // lives.
    static std::map<std::string, LV2_URID> names;
    static LV2_URID_Map map { &names, numberOf };
    static const LV2_Feature mapFeature { LV2_URID__map, &map };
    const LV2_Feature* features[] { &mapFeature, nullptr };

    lilv_world_load_all (world.get());
    const auto node = [this] (const char* name) { return lilv_new_uri (world.get(), name); };
    const auto* plugin = lilv_plugins_get_by_uri (lilv_world_get_all_plugins (world.get()), node (uri));
    if (plugin != nullptr)
        instance.reset (lilv_plugin_instantiate (plugin, sampleRate, features));
    // Covers both failures: no plug-in has this URI, or it was found but couldn't be created.
    if (instance == nullptr)
        throw std::runtime_error (std::string (uri) + " is not installed");

    const auto portCount = lilv_plugin_get_num_ports (plugin);
    // The ports keep pointers into this vector, so it gets its full size once and must not grow
    // afterwards.
    controls.resize (portCount);
    lilv_plugin_get_port_ranges_float (plugin, nullptr, nullptr, controls.data());

    const auto *audioClass = node (LV2_CORE__AudioPort), *controlClass = node (LV2_CORE__ControlPort);
    for (std::uint32_t i = 0; i < portCount; ++i)
    {
        const auto* port = lilv_plugin_get_port_by_index (plugin, i);
        if (lilv_port_is_a (plugin, port, audioClass))
        {
            // When the outer vector grows, the inner ones are moved and keep their memory, so
            // addresses already connected stay valid. The samples start as zeros.
            audio.emplace_back (kLongestBlock);
            lilv_instance_connect_port (instance.get(), i, audio.back().data());
        }
        else if (lilv_port_is_a (plugin, port, controlClass))
        {
            // Settings go by the port's symbol, not by the name that a user sees.
            const auto setting = settings.find (lilv_node_as_string (lilv_port_get_symbol (plugin, port)));
            if (setting != settings.end())
                controls[i] = setting->second;
            if (std::isnan (controls[i])) // an output has no default
                controls[i] = 0;
            lilv_instance_connect_port (instance.get(), i, &controls[i]);
        }
        else
        {
            lilv_instance_connect_port (instance.get(), i, nullptr);
        }
    }
    lilv_instance_activate (instance.get());
}
} // namespace bench

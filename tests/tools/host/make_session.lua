-- ardour7-lua make_session.lua FOLDER NAME [preset=LABEL] [PARAMETER=VALUE]...
-- Makes a session with an empty stereo track, in two snapshots: "dry", and NAME with the module on the master.
-- The preset is one of Ardour's own list. Values run from 0 to 1.
local folder, name = arg[1], arg[2]

local session = assert (create_session (folder, name, 48000), "no session")
session:new_audio_track (2, 2, nil, 1, "Mix", ARDOUR.PresentationInfo.max_order, ARDOUR.TrackMode.Normal, true)
session:save_state ("dry", false, false, false, false, false)

local module = ARDOUR.LuaAPI.new_plugin (session, "ORVANTHELIUM", ARDOUR.PluginType.VST3, "")
assert (not module:isnil(), "the module was not found")
session:master_out():add_processor_by_index (module, 0, nil, true)

local plugin = module:to_insert():plugin (0)
local indexOf = {}
for index = 0, plugin:parameter_count() - 1 do
    indexOf[plugin:parameter_label (index)] = index
end

for i = 3, #arg do
    local id, value = arg[i]:match ("(.+)=(.+)")
    if id == "preset" then
        assert (plugin:load_preset (plugin:preset_by_label (value)), value)
    else
        assert (ARDOUR.LuaAPI.set_processor_param (module, assert (indexOf[id], id), tonumber (value)), id)
    end
end

sleep (0.5) -- the values reach the module with a block
session:save_state ("", false, false, false, false, false)
close_session()
quit()

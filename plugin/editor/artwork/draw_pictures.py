#!/usr/bin/python3
"""Draws all of the editor's pictures into pictures/. Needs python3-cairo and fonts-lato."""

import pathlib

import face_plate
import keys
import knobs
from pen import Palette, render

# The colours of all pictures. The light comes from above. The editor's code repeats ground, panel, accent and value:
# in look/look_and_feel.cpp, look/slider_painter.cpp and display/band_painting.cpp.
PALETTE = Palette(
    shadow=0x02070D,
    well=0x061220,     # whatever is sunk into a plate
    ground=0x09192A,
    plate=0x10283F,
    panel=0x163F6B,    # whatever stands out of a plate
    glaze=0x3F8AD8,    # laid thinly over a well, it gives the colour of a key
    sheen=0x8DB9E0,    # edges that catch the light
    legend=0x7FA0BC,   # scales and units
    caption=0xAFC7DA,
    value=0xB7E4F7,
    accent=0x009EFF,   # only for what is on or moving
    flare=0xF2FBFF,    # the brightest spot of anything lit
)


def pictures():
    """Each file's name, and a function that renders it."""
    def still(size, draw, palette=PALETTE):
        return lambda: render(palette, size, [draw])

    def background(draw, palette=PALETTE):
        return lambda: render(palette, face_plate.SIZE, [draw], opaque=True)

    def strip(size, draw, positions):
        return lambda: render(PALETTE, size, [lambda pen, at=at: draw(pen, at) for at in positions])

    table = {
        "background_on": background(face_plate.powered),
        "background_off": background(face_plate.unpowered, PALETTE.greyed()),
        "notice_background": background(face_plate.notice),
        "gain_glow": still(knobs.BIG_SIZE, knobs.big_glow),
        "gain_strip": strip(knobs.BIG_SIZE, knobs.big_frame, knobs.BIG_POSITIONS),
        "small_glow": still(knobs.SMALL_SIZE, knobs.small_glow),
        "small_body": still(knobs.SMALL_SIZE, knobs.small_body),
        "small_strip": strip(knobs.SMALL_SIZE, knobs.small_frame, knobs.SMALL_POSITIONS),
        "fader_track": still(knobs.FADER_SIZE, knobs.fader_track),
        "fader_strip": strip(knobs.FADER_SIZE, knobs.fader_frame, knobs.FADER_POSITIONS),
    }
    for name, light in keys.LIGHTS.items():
        table[name] = still(light.size, light.draw)
    for name, segment in keys.SEGMENTS.items():
        table[name + "_off"] = still(segment.size, segment.draw_off)
        table[name + "_on"] = still(segment.size, segment.draw_on)
    for name, icon in keys.ICONS.items():
        table[name] = still(keys.ICON_SIZE, icon)
    return table


if __name__ == "__main__":
    folder = pathlib.Path(__file__).parent / "pictures"
    for name, rendered in pictures().items():
        rendered().write_to_png(str(folder / f"{name}.png"))

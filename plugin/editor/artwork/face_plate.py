"""The full-window pictures: plates, captions, scales and unlit keys, at the places of the editor's layout."""

import math

import keys
import knobs
import symbols
from pen import LIGHT, SEMIBOLD, WHITE, Box, polar, spoke

SIZE = (985, 826)
WINDOW = Box(0, 0, *SIZE)
MIDDLE = WINDOW.centre_x

LEFT_PLATE = Box(18, 90, 144, 634, 10)
BAND_PLATE = Box(172, 90, 641, 634, 10)
RIGHT_PLATE = Box(823, 90, 144, 634, 10)

ROW_HEIGHT = 151
ROWS = {"HIGH": 110, "MID HIGH": 261, "MID": 412, "LOW": 563}
SMALL_KNOBS = ((237, "GAIN", "dB"), (353, "SPREAD", "ms"), (631, "WIDTH", "%"), (747, "LIMITER", "force"))
FADERS = ((295, "DRY/WET"), (689, "DEPTH"))
BIG_KNOBS = ((89, "INPUT"), (895, "OUTPUT"))
BIG_KNOB_Y = 415

SCREEN = Box(389, 98, 207, 618, 7)
GRID = Box(417, 138, 151, 513)
CORRELATION_BAR = Box(417, 676, 151, 16)


def _title(pen, words, x, baseline):
    pen.text(words, x, baseline, 11.1, pen.palette.caption, SEMIBOLD, tracking=0.18)


def _caption(pen, words, x, baseline):
    pen.text(words, x, baseline, 9.8, pen.palette.caption, SEMIBOLD, tracking=0.06)


def _legend(pen, words, x, baseline, anchor=0.5):
    pen.text(words, x, baseline, 9.8, pen.palette.legend, tracking=0.02, anchor=anchor)


def _groove(pen, plate, y):
    pen.fill(Box(plate.x, y - 1, plate.width, 1), pen.palette.shadow.at(0.55))
    pen.fill(Box(plate.x, y, plate.width, 1), pen.palette.sheen.at(0.09))


def _ground(pen):
    p = pen.palette
    pen.fill(WINDOW, p.ground.towards(p.shadow, 0.2))


def _name(pen):
    p = pen.palette
    pen.text("ORVANTHELIUM", MIDDLE, 47, 29, p.value.towards(p.flare, 0.6), LIGHT, tracking=0.34)
    pen.text("STEREO MASTERING", MIDDLE, 68, 9.8, p.legend, tracking=0.42)


def _maker(pen):
    p = pen.palette
    with pen.at(MIDDLE, 769, scale=0.8):
        symbols.emblem(pen, p.caption)
    pen.text("STUDIO QRV", MIDDLE, 797, 9.8, p.legend, SEMIBOLD, tracking=0.3)


def _plates(pen):
    p = pen.palette
    for plate in (LEFT_PLATE, BAND_PLATE, RIGHT_PLATE):
        pen.raised(plate, p.plate.towards(p.panel, 0.14), p.plate.towards(p.ground, 0.25), lift=4, sheen=0.2)
    for row in ("MID HIGH", "MID", "LOW"):
        _groove(pen, BAND_PLATE, ROWS[row])
    for plate in (LEFT_PLATE, RIGHT_PLATE):
        for row in ("MID HIGH", "LOW"):
            _groove(pen, plate, ROWS[row])


def _side_keys(pen):
    for plate, upper, lower in ((LEFT_PLATE, "ANALYSER", "PREAMP"), (RIGHT_PLATE, "GLOBAL", "SOLO")):
        _title(pen, upper, plate.centre_x, 110)
        _title(pen, lower, plate.centre_x, 590)
    keys.key(pen, "lit_s", 56, 110, symbols.side_view, "SIDE")
    keys.key(pen, "lit_m", 57, 172, symbols.mid_side_view, "M/S")
    keys.key(pen, "lit_s", 56, 590, symbols.preamp, "ON")
    keys.key(pen, "lit_m", 57, 653, symbols.preamp_hq, "HQ")
    keys.key(pen, "lit_s", 861, 110, symbols.power, "POWER", ink=WHITE)  # stays white, also while all else is grey
    keys.key(pen, "lit_m", 862, 172, symbols.presets, "PRESETS")
    keys.key(pen, "lit_s", 861, 590, symbols.mid, "MID")
    keys.key(pen, "lit_m", 862, 653, symbols.side, "SIDE")
    keys.key(pen, "gain_match", 871, 312, symbols.match)
    _caption(pen, "MATCH", RIGHT_PLATE.centre_x, 312)
    keys.key(pen, "lit_bottom", 320, 748, symbols.linear_phase, "LINEAR", "PHASE")
    keys.key(pen, "lit_bottom", 598, 748, symbols.true_phase, "TRUE", "PHASE")


def _big_knob_scale(pen, x, title):
    p = pen.palette
    with pen.at(x, BIG_KNOB_Y):
        for decibels in range(-12, 13, 3):
            main = decibels % 12 == 0
            tick = spoke(58, 62 if main else 60, knobs.angle_of((decibels + 12) / 24))
            pen.stroke(tick, p.legend.at(1 if main else 0.6), 1.2)
        for words, angle in (("\N{MINUS SIGN}12", -knobs.SWEEP), ("+12", knobs.SWEEP)):
            _legend(pen, words, polar(62, angle)[0], 60)
    _title(pen, title, x, 503)


def _band_row(pen, name, y):
    p = pen.palette
    for x, turn in ((BAND_PLATE.x + 21, -90), (BAND_PLATE.right - 21, 90)):
        with pen.at(x, y + ROW_HEIGHT / 2 + 1, turn=turn):
            pen.text(name, 0, 0, 11.1, p.legend, SEMIBOLD, tracking=0.24)

    for x, caption, unit in SMALL_KNOBS:
        _caption(pen, caption, x, y + 15)
        with pen.at(x, y + 46):
            knobs.small_cap(pen)
        _legend(pen, unit, x, y + 83)
        keys.socket(pen, x, y)

    for x, caption in FADERS:
        _caption(pen, caption, x, y + 15)
        _legend(pen, "%", x, y + 144)
        for quarter in range(5):
            tick_y = y + 18 + knobs.FADER_TOP + round(knobs.FADER_TRAVEL * quarter / 4)
            length = 2 if quarter % 2 else 4
            for left in (x - 9 - length, x + 9):
                pen.fill(Box(left, tick_y - 1, length, 1), p.legend.at(0.55))


def _frequency_y(hertz):
    return GRID.y + GRID.height * math.log10(20000 / hertz) / 3


def _screen(pen):
    p = pen.palette
    pen.sunk(SCREEN, p.well, depth=5)
    pen.fill(GRID, p.ground.towards(p.panel, 0.36))
    _caption(pen, "BANDS", MIDDLE, 125)

    for hertz in (20, 50, 100, 200, 500, 1000, 2000, 5000, 10000, 20000):
        words = f"{hertz // 1000}k" if hertz >= 1000 else str(hertz)
        _legend(pen, words, GRID.x - 5, round(_frequency_y(hertz) + 3.5), anchor=1)
    _legend(pen, "Hz", GRID.x - 5, 125, anchor=1)
    for hertz in (step * decade for decade in (10, 100, 1000, 10000) for step in range(1, 10)):
        if 20 <= hertz <= 20000:
            main = str(hertz)[0] in "125"
            tick = Box(GRID.right + 6, round(_frequency_y(hertz) - 0.5), 8 if main else 4, 1)
            pen.fill(tick, p.legend.at(0.8 if main else 0.45))


def _correlation_scale(pen):
    p = pen.palette
    bar = CORRELATION_BAR
    slot = Box(bar.x - 2, bar.y - 2, bar.width + 4, bar.height + 4, 3)
    pen.fill(slot, p.shadow)
    pen.edge(slot, p.sheen.at(0.22))
    for quarter in range(1, 8):
        pen.fill(Box(round(bar.x + (bar.width - 1) * quarter / 8), bar.y, 1, bar.height),
                 p.sheen.at(0.5 if quarter == 4 else 0.13))
    _caption(pen, "CORRELATION", MIDDLE, 669)
    for words, x in (("\N{MINUS SIGN}1", bar.x), ("0", MIDDLE), ("+1", bar.right)):
        _legend(pen, words, x, 707)


def powered(pen):
    _ground(pen)
    _name(pen)
    _maker(pen)
    _plates(pen)
    _side_keys(pen)
    for x, title in BIG_KNOBS:
        _big_knob_scale(pen, x, title)
    for name, y in ROWS.items():
        _band_row(pen, name, y)
    _screen(pen)
    _correlation_scale(pen)


def unpowered(pen):
    powered(pen)
    for x, _ in BIG_KNOBS:  # the editor hides the real ones
        with pen.at(x, BIG_KNOB_Y):
            knobs.big_knob(pen)


def notice(pen):
    _ground(pen)
    _name(pen)
    _maker(pen)

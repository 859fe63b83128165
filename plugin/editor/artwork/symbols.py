"""The signs on the keys, each drawn around the origin in about 24 x 16 pixels, and the maker's emblem."""

import math

from pen import Box, arc, disc, line

WEIGHT = 1.5


def _graph(function, start, end):
    return [function(start + (end - start) * step / 80) for step in range(81)]


def power(pen, ink):
    with pen.at(0, 0.5):
        pen.stroke(arc(6.75, 38, 322), ink, WEIGHT)
        pen.stroke(line((0, -8), (0, -1)), ink, WEIGHT)


def presets(pen, ink):
    for y in (-6, -1, 4):
        pen.fill(Box(-9, y, 2, 2, 1), ink)
        pen.fill(Box(-5, y, 14, 2, 1), ink)


def _spectrum(pen, ink, direction, lengths):
    for row, length in enumerate(lengths):
        pen.fill(Box(1 if direction > 0 else -1 - length, 4 * row - 7, length, 2, 1), ink)


def side_view(pen, ink):
    for direction in (-1, 1):
        _spectrum(pen, ink, direction, (3, 7, 10, 5))


def mid_side_view(pen, ink):
    _spectrum(pen, ink.at(0.5), -1, (6, 10, 7, 11))
    _spectrum(pen, ink, 1, (3, 7, 10, 5))


def _amplifier(pen, ink):
    triangle = line((-6, -7), (7, 0), (-6, 7), closed=True)
    pen.stroke(triangle, ink, WEIGHT)
    for start, end in ((-11, -6), (7, 11)):
        pen.stroke(line((start, 0), (end, 0)), ink, WEIGHT)
    return triangle


def preamp(pen, ink):
    _amplifier(pen, ink)


def preamp_hq(pen, ink):
    pen.fill(_amplifier(pen, ink), ink)


# Left and right as two circles: the mid is what they share, the side is the rest.
_CHANNELS = (disc(-4, 0, 7), disc(4, 0, 7))


def mid(pen, ink):
    with pen.inside(_CHANNELS[0]):
        pen.fill(_CHANNELS[1], ink)
    for channel in _CHANNELS:
        pen.stroke(channel, ink, 1.1)


def side(pen, ink):
    reach = math.degrees(math.asin(4 / 7))
    for turn in (0, 180):
        with pen.at(0, 0, turn=turn):
            def crescent(context):
                context.arc(4, 0, 7, math.radians(-90 - reach), math.radians(90 + reach))
                context.arc_negative(-4, 0, 7, math.radians(90 - reach), math.radians(reach - 90))
            pen.fill(crescent, ink)
            pen.stroke(crescent, ink, 1.1)


def linear_phase(pen, ink):
    """The symmetric impulse response of such a filter."""
    def impulse(x):
        phase = x * 0.95 or 1e-9
        return x, 3 - 9.5 * math.sin(phase) / phase
    pen.stroke(line(*_graph(impulse, -13, 13)), ink, 1.3)


def true_phase(pen, ink):
    """Two waves in step."""
    for offset in (-3, 2):
        pen.stroke(line(*_graph(lambda x: (x, offset + 3 * math.sin(x * math.pi / 11)), -11, 11)), ink, 1.3)


def match(pen, ink):
    for y in (-4, 2):
        pen.fill(Box(-6.5, y, 13, 2, 1), ink)


def emblem(pen, ink):
    """Four bands, wider towards the top."""
    for row, width in enumerate((30, 22, 14, 6)):
        pen.fill(Box(-width / 2, 6.5 * row - 11, width, 2.5, 1.25), ink.at(1 - 0.17 * row))

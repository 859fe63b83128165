"""Everything that is pressed: the big keys with their lights, the band rows' segments, the display's icons."""

import dataclasses
from typing import Callable

import symbols
from pen import CAP_HEIGHT, HEAVY, SEMIBOLD, WHITE, Box, falling

CORNER = 6


def _lit_edge(pen, box, width):
    p = pen.palette
    pen.edge(box, falling(box, p.accent.towards(p.flare, 0.35), p.accent), width)


@dataclasses.dataclass(frozen=True)
class Light:
    """The picture that the editor lays over a key of the face plate while that key is on."""
    size: tuple
    key: Box  # within the picture, clear of the edges that the button clips
    symbol: Callable = None

    def draw(self, pen):
        # The key's own caption shines through, so the light gathers at the rim.
        accent = pen.palette.accent
        pen.halo(self.key, accent.at(0.4), 2.5)
        pen.fill(self.key, falling(self.key, accent.at(0.3), accent.at(0.17)))
        with pen.inside(self.key):
            pen.halo(self.key, accent.at(0.45), 11)
        _lit_edge(pen, self.key, 1.5)
        if self.symbol:
            with pen.at(self.key.centre_x, self.key.centre_y):
                self.symbol(pen, pen.palette.flare)


LIGHTS = {
    "lit_s": Light((68, 62), Box(4, 9, 60, 50, CORNER)),
    "lit_m": Light((68, 62), Box(3, 5, 60, 50, CORNER)),
    "lit_bottom": Light((68, 62), Box(6, 3, 55, 56, CORNER)),
    "gain_match": Light((48, 48), Box(8, 8, 32, 26, CORNER), symbols.match),
}


def key(pen, light, x, y, symbol, *words, ink=None):
    """The unlit key under the light whose picture the editor puts at (x, y)."""
    p = pen.palette
    ink = ink or p.caption.towards(p.flare, 0.75)
    box = LIGHTS[light].key.moved(x, y)
    pen.raised(box, p.plate.towards(p.panel, 0.75), p.plate.towards(p.panel, 0.2), sheen=0.36)
    with pen.at(box.centre_x, box.y + (13, 18, 16)[len(words)]):
        symbol(pen, ink)
    for index, word in enumerate(reversed(words)):
        pen.text(word, box.centre_x, box.bottom - 9 - 12 * index, 9.8, ink, SEMIBOLD, tracking=0.06)


@dataclasses.dataclass(frozen=True)
class Segment:
    """A switch of a band row. Those under one knob share a socket in the face plate."""
    size: tuple
    key: Box
    caption: str
    type_size: float = 12.5
    symbol: Callable = None

    def draw_off(self, pen):
        # Under the mouse the editor whitens a picture by its alpha: a sheer face keeps that gentle.
        p = pen.palette
        pen.fill(self.key, falling(self.key, p.glaze.at(0.3), p.glaze.at(0.23)))
        pen.edge(self.key, falling(self.key, p.sheen.at(0.2), p.sheen.at(0.05), p.sheen.at(0.03)))
        self._label(pen, p.caption)

    def draw_on(self, pen):
        p = pen.palette
        pen.fill(self.key, falling(self.key, p.accent.towards(p.panel, 0.4), p.accent.towards(p.panel, 0.6)))
        _lit_edge(pen, self.key, 1)
        self._label(pen, p.flare)

    def _label(self, pen, ink):
        middle = self.key.centre_y
        if self.symbol:
            with pen.at(self.key.centre_x, middle - 7):
                self.symbol(pen, ink)
            middle += 13
        baseline = round(middle + self.type_size * CAP_HEIGHT / 2 - 0.01)
        pen.text(self.caption, self.key.centre_x, baseline, self.type_size, ink, SEMIBOLD, tracking=0.06)


# The pictures differ in size and place; the keys in them make up blocks of 50 x 54 that all line up.
_OUTER, _INNER = 5, 1.5
SEGMENTS = {
    "gain_on": Segment((52, 58), Box(1, 2, 50, 54, _OUTER), "ON", 11.1, symbols.power),
    "mode1": Segment((51, 18), Box(0, 2, 50, 16, _OUTER, _INNER), "1", 11.1),
    "mode2": Segment((52, 22), Box(0, 2, 50, 18, _INNER), "2", 11.1),
    "mode3": Segment((52, 18), Box(0, 0, 50, 16, _INNER, _OUTER), "3", 11.1),
    "times1": Segment((51, 28), Box(0, 2, 50, 26, _OUTER, _INNER), "1x", 13.9),
    "times2": Segment((51, 30), Box(0, 2, 50, 26, _INNER, _OUTER), "2x", 13.9),
    "safe": Segment((50, 17), Box(0, 1, 50, 16, _OUTER, _INNER), "S", 11.1),
    "limit": Segment((50, 22), Box(0, 2, 50, 18, _INNER), "LIMIT", 11.1),
    "continuous": Segment((50, 17), Box(0, 0, 50, 16, _INNER, _OUTER), "C", 11.1),
}


def socket(pen, centre_x, row_y):
    pen.sunk(Box(centre_x - 25, row_y + 90, 50, 54, _OUTER).grown(1), pen.palette.well, depth=1)


ICON_SIZE = (21, 21)


def _icon(letter):
    """White only: the editor tints these by their alpha."""
    def draw(pen):
        pen.edge(Box(0, 0, *ICON_SIZE, 2), WHITE)
        if letter == "+":
            pen.fill(Box(5, 9, 11, 3, 1), WHITE)
            pen.fill(Box(9, 5, 3, 11, 1), WHITE)
        else:
            pen.text(letter, 10.5, 16, 15.2, WHITE, HEAVY)
    return draw


ICONS = {"icon_x": _icon("X"), "icon_s": _icon("S"), "icon_m": _icon("M"), "icon_plus": _icon("+")}

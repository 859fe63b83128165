"""The big and the small knobs, and the faders. Positions run from 0 (minimum) to 1 (maximum)."""

from pen import Box, arc, disc, falling, line, radiating, spoke

SWEEP = 135  # degrees to either side of twelve o'clock


def _steps(start, end, count):
    return [start + (end - start) * index / (count - 1) for index in range(count)]


BIG_SIZE = (117, 117)
BIG_POSITIONS = _steps(0, 0.5, 38) + _steps(0.5, 1, 39)[1:]
BIG_RING = 50.5

SMALL_SIZE = (51, 51)
# The middle of a range comes out as frame 49 for some parameters and as frame 50 for others: both point up.
SMALL_POSITIONS = _steps(0, 0.5, 50) + _steps(0.5, 1, 51)
SMALL_RING = 24.3

FADER_SIZE = (14, 114)
FADER_POSITIONS = _steps(0, 1, 102)
FADER_SLOT = Box(4, 2, 6, 110, 3)
FADER_TOP, FADER_TRAVEL = 6, 101  # of the handle's middle: one pixel for each frame, so each is sharp


def angle_of(position):
    return SWEEP * (2 * position - 1)


def _big(pen):
    """Centred, in the editor's pixels: it draws these pictures at 114 x 114."""
    return pen.at(58.5, 58.5, scale=117 / 114)


def _small(pen):
    """Likewise, at 52 x 52."""
    return pen.at(25.5, 25.5, scale=51 / 52)


def big_knob(pen, position=None):
    """Around the origin; unlit without a position."""
    p = pen.palette
    track = arc(BIG_RING, -SWEEP, SWEEP)
    with pen.at(0, 1):
        pen.stroke(track, p.sheen.at(0.13), 7)
    pen.stroke(track, p.shadow.towards(p.well, 0.5), 7)

    skirt, face = disc(0, 0, 42.5), disc(0, 0, 32)
    pen.raised(skirt, p.panel.towards(p.sheen, 0.16), p.panel.towards(p.ground, 0.7), lift=4, sheen=0.6)
    pen.fill(face.grown(1), falling(face, p.shadow.at(0.6), p.sheen.at(0.3)))
    pen.fill(face, p.well)
    pen.text("dB", 0, 19, 11, p.legend, tracking=0.04)

    if position is None:
        return
    angle = angle_of(position)
    lit = arc(BIG_RING, -SWEEP, angle + 0.01)
    pen.halo(lit, p.accent.at(0.45), 4, width=4)
    pen.stroke(lit, p.accent, 4.5)
    pen.stroke(lit, p.flare.at(0.22), 1.5)
    pen.stroke(spoke(35.2, 39.8, angle), p.flare, 2.6)


def big_frame(pen, position):
    with _big(pen):
        big_knob(pen, position)


def big_glow(pen):
    accent = pen.palette.accent
    with _big(pen):
        pen.fill(disc(0, 0, 57), radiating(0, 0, (42, accent.at(0.42)), (48, accent.at(0.2)),
                                           (53, accent.at(0.05)), (57, accent.at(0))))


def small_cap(pen):
    """For the face plate, around the origin: a small knob's hollow and the disc behind its number."""
    p = pen.palette
    cap = disc(0, 0, 21.5)
    pen.sunk(disc(0, 0, 26.5), p.well, depth=1)
    pen.raised(cap, p.ground.towards(p.panel, 0.42), p.ground, lift=1, sheen=0.45)


def small_body(pen):
    p = pen.palette
    with _small(pen):
        pen.stroke(arc(SMALL_RING, -SWEEP, SWEEP), p.sheen.at(0.12), 2.6)


def small_glow(pen):
    accent = pen.palette.accent
    with _small(pen):
        # The editor draws the glow one pixel above the knob.
        pen.fill(disc(0, 1, 25), radiating(0, 1, (14, accent.at(0)), (19, accent.at(0.08)),
                                           (22, accent.at(0.3)), (25, accent.at(0))))


def small_frame(pen, position):
    p = pen.palette
    angle = angle_of(position)
    with _small(pen):
        pen.stroke(arc(SMALL_RING, -SWEEP, angle + 0.01), p.accent, 3.2)
        pen.stroke(spoke(19.6, 24.8, angle), p.flare, 2.2)


def fader_track(pen):
    p = pen.palette
    pen.sunk(FADER_SLOT, p.shadow.towards(p.well, 0.5), depth=1)


def fader_frame(pen, position):
    p = pen.palette
    y = FADER_TOP + round(FADER_TRAVEL * (1 - position))
    lit = Box(5, y, 4, FADER_SLOT.bottom - 1 - y, 2)
    pen.halo(lit, p.accent.at(0.3), 3)
    pen.fill(lit, p.accent)

    handle = Box(0, y - 5, 14, 10, 2.5)
    pen.fill(handle.moved(0, 2), p.shadow.at(0.5))
    pen.fill(handle, falling(handle, p.panel.towards(p.sheen, 0.5), p.panel.towards(p.sheen, 0.1)))
    pen.edge(handle, falling(handle, p.sheen.at(0.7), p.sheen.at(0.1)))
    pen.stroke(line((3.5, y), (10.5, y)), p.flare, 2)

"""Colours, shapes, soft light and lettering on top of cairo."""

import contextlib
import dataclasses
import math
from typing import NamedTuple

import cairo

OVERSAMPLING = 4
LIGHT, REGULAR, SEMIBOLD, HEAVY = "Lato Light", "Lato", "Lato Semibold", "Lato Heavy"
CAP_HEIGHT = 0.72  # of Lato, in em


class Colour(NamedTuple):
    red: float
    green: float
    blue: float
    alpha: float = 1.0

    def at(self, alpha):
        return self._replace(alpha=alpha)

    def towards(self, other, amount):
        return Colour(*(mine + (theirs - mine) * amount for mine, theirs in zip(self, other)))


WHITE = Colour(1, 1, 1)


class Palette:
    def __init__(self, **colours):
        for name, rgb in colours.items():
            setattr(self, name, Colour(*(channel / 255 for channel in rgb.to_bytes(3, "big"))))

    def greyed(self):
        result = Palette()
        for name, colour in vars(self).items():
            grey = 0.3 * colour.red + 0.59 * colour.green + 0.11 * colour.blue
            setattr(result, name, colour.towards(Colour(grey, grey, grey), 0.85).towards(self.shadow, 0.22))
        return result


@dataclasses.dataclass(frozen=True)
class Box:
    """A rectangle with round corners: one radius for the upper two, one for the lower two."""
    x: float
    y: float
    width: float
    height: float
    upper_radius: float = 0
    lower_radius: float = None

    def __post_init__(self):
        if self.lower_radius is None:
            object.__setattr__(self, "lower_radius", self.upper_radius)

    right = property(lambda self: self.x + self.width)
    bottom = property(lambda self: self.y + self.height)
    centre_x = property(lambda self: self.x + self.width / 2)
    centre_y = property(lambda self: self.y + self.height / 2)

    def moved(self, dx, dy):
        return dataclasses.replace(self, x=self.x + dx, y=self.y + dy)

    def grown(self, by):
        return Box(self.x - by, self.y - by, self.width + 2 * by, self.height + 2 * by,
                   max(0, self.upper_radius + by), max(0, self.lower_radius + by))

    def __call__(self, context):
        upper, lower = self.upper_radius, self.lower_radius
        corners = [(self.right - lower, self.bottom - lower, lower),
                   (self.x + lower, self.bottom - lower, lower),
                   (self.x + upper, self.y + upper, upper),
                   (self.right - upper, self.y + upper, upper)]
        context.new_sub_path()
        for quarter, corner in enumerate(corners):
            context.arc(*corner, quarter * math.pi / 2, (quarter + 1) * math.pi / 2)
        context.close_path()


# A shape is anything that adds its path to the context that it is called with. Angles are in degrees,
# clockwise from twelve o'clock.

def disc(x, y, radius):
    return Box(x - radius, y - radius, 2 * radius, 2 * radius, radius)


def arc(radius, start, end):
    return lambda context: context.arc(0, 0, radius, math.radians(start - 90), math.radians(end - 90))


def polar(radius, angle):
    return radius * math.sin(math.radians(angle)), -radius * math.cos(math.radians(angle))


def line(*points, closed=False):
    def trace(context):
        context.new_sub_path()
        for point in points:
            context.line_to(*point)
        if closed:
            context.close_path()
    return trace


def spoke(inner, outer, angle):
    return line(polar(inner, angle), polar(outer, angle))


def falling(box, *colours):
    """A gradient from the top of the box to its bottom."""
    gradient = cairo.LinearGradient(0, box.y, 0, box.bottom)
    for index, colour in enumerate(colours):
        gradient.add_color_stop_rgba(index / (len(colours) - 1), *colour)
    return gradient


def radiating(x, y, *stops):
    """A gradient around a point, from (radius, colour) pairs."""
    reach = stops[-1][0]
    gradient = cairo.RadialGradient(x, y, 0, x, y, reach)
    for radius, colour in stops:
        gradient.add_color_stop_rgba(radius / reach, *colour)
    return gradient


class Pen:
    def __init__(self, context, palette):
        self.context = context
        self.palette = palette
        options = cairo.FontOptions()
        options.set_antialias(cairo.ANTIALIAS_GRAY)
        options.set_hint_style(cairo.HINT_STYLE_NONE)
        options.set_hint_metrics(cairo.HINT_METRICS_OFF)
        context.set_font_options(options)
        context.set_line_cap(cairo.LINE_CAP_ROUND)
        context.set_line_join(cairo.LINE_JOIN_ROUND)

    @contextlib.contextmanager
    def at(self, x, y, scale=1, turn=0):
        self.context.save()
        self.context.translate(x, y)
        self.context.scale(scale, scale)
        self.context.rotate(math.radians(turn))
        yield
        self.context.restore()

    @contextlib.contextmanager
    def inside(self, shape):
        with self.at(0, 0):
            shape(self.context)
            self.context.clip()
            yield

    def _use(self, paint):
        self.context.set_source(cairo.SolidPattern(*paint) if isinstance(paint, Colour) else paint)

    def fill(self, shape, paint):
        shape(self.context)
        self._use(paint)
        self.context.fill()

    def stroke(self, shape, paint, width=1):
        shape(self.context)
        self._use(paint)
        self.context.set_line_width(width)
        self.context.stroke()

    def edge(self, box, paint, width=1):
        """An outline that lies just inside the box."""
        self.stroke(box.grown(-width / 2), paint, width)

    def halo(self, shape, colour, reach, width=0):
        """Light or shadow that has the colour's alpha on the outline and fades away within the reach."""
        steps = math.ceil(reach * 3)
        self.context.push_group()
        self.context.set_operator(cairo.OPERATOR_SOURCE)
        for step in range(steps):
            nearness = (step + 1) / steps
            self.stroke(shape, colour.at(colour.alpha * nearness ** 2), width + 2 * reach * (1 - step / steps))
        self.context.pop_group_to_source()
        self.context.paint()

    def raised(self, box, top, bottom, lift=2, sheen=0.3):
        """Something that stands on its ground: a shadow below it, light on its upper edge."""
        p = self.palette
        self.halo(box.grown(-lift / 2).moved(0, lift * 0.7), p.shadow.at(0.7), lift * 2.2)
        self.fill(box.grown(1), p.shadow.at(0.55))
        self.fill(box, falling(box, top, bottom))
        self.edge(box, falling(box, p.sheen.at(sheen), p.sheen.at(sheen * 0.3), p.sheen.at(sheen * 0.12)))

    def sunk(self, box, paint, depth=3):
        """A hollow: shadow under its upper edge, light on its lower lip."""
        p = self.palette
        self.fill(box.moved(0, 1), p.sheen.at(0.14))
        self.fill(box, paint)
        with self.inside(box):
            self.halo(box.grown(depth / 3).moved(0, depth / 2), p.shadow.at(0.75), depth * 1.3)

    def text(self, words, x, baseline, size, paint, face=REGULAR, tracking=0.0, anchor=0.5):
        """Anchor 0 starts the words at x and 1 ends them there; tracking is in em."""
        self.context.select_font_face(face)
        self.context.set_font_size(size)
        advances = [self.context.text_extents(letter).x_advance + (tracking + _kerning(words, index)) * size
                    for index, letter in enumerate(words)]
        width = sum(advances) - tracking * size
        x -= width * anchor
        for letter, advance in zip(words, advances):
            self.context.move_to(x, baseline)
            self.context.text_path(letter)
            x += advance
        self._use(paint)
        self.context.fill()


def _kerning(words, index):
    """Cairo's own lettering knows no kerning: these are the pairs in our captions that show it, in em."""
    pairs = {"VA": -0.07, "RV": -0.02, "AT": -0.06, "LY": -0.08, "RY": -0.02, "Y/": -0.05, "LO": -0.03}
    return pairs.get(words[index:index + 2], 0)


def render(palette, size, frames, opaque=False):
    """A film strip of the given drawings, top to bottom, each drawn oversampled and scaled down. An opaque one has no
    alpha channel, so the editor copies it where it would blend another."""
    width, height = size
    form = cairo.FORMAT_RGB24 if opaque else cairo.FORMAT_ARGB32
    result = cairo.ImageSurface(form, width, height * len(frames))
    for index, draw in enumerate(frames):
        large = cairo.ImageSurface(cairo.FORMAT_ARGB32, width * OVERSAMPLING, height * OVERSAMPLING)
        context = cairo.Context(large)
        context.scale(OVERSAMPLING, OVERSAMPLING)
        draw(Pen(context, palette))

        context = cairo.Context(result)
        context.rectangle(0, index * height, width, height)
        context.translate(0, index * height)
        context.scale(1 / OVERSAMPLING, 1 / OVERSAMPLING)
        context.set_source_surface(large)
        context.get_source().set_filter(cairo.FILTER_GOOD)
        context.fill()
    return result

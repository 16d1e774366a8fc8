#!/usr/bin/env python3
"""Draws the textures that fills offer: make_textures.py [FOLDER]. Needs python3-numpy and python3-pil.

Every picture is a tile that continues itself on all sides.
"""
import pathlib
import sys

import numpy
from PIL import Image

SIZE = 128
Y, X = numpy.mgrid[0:SIZE, 0:SIZE] / SIZE
TURN = 2 * numpy.pi


def noise(seed, smooth=2.0, across=1.0):
    """Clouds from 0 to 1. Larger `smooth` makes larger clouds, `across` draws them out sideways."""
    random = numpy.random.default_rng(seed).standard_normal((SIZE, SIZE))
    fy, fx = numpy.meshgrid(numpy.fft.fftfreq(SIZE), numpy.fft.fftfreq(SIZE), indexing="ij")
    waves = numpy.hypot(fy, fx * across)
    waves[0, 0] = 1
    field = numpy.fft.ifft2(numpy.fft.fft2(random) * numpy.exp(-(waves * SIZE / 20 * smooth) ** 2 / 8) / waves ** 0.5).real
    return (field - field.min()) / (field.max() - field.min())


def grain(seed):
    return numpy.random.default_rng(seed).random((SIZE, SIZE))


def color(text):
    return numpy.array([int(text[i:i + 2], 16) for i in (0, 2, 4)], float)


def ramp(value, *colors):
    """Colours from the first (0) to the last (1)."""
    places = numpy.linspace(0, 1, len(colors))
    table = numpy.array([color(c) for c in colors])
    return numpy.stack([numpy.interp(value, places, table[:, i]) for i in range(3)], -1)


def shade(picture, amount):
    """Lighter where `amount` is above 0, darker below."""
    return numpy.clip(picture * (1 + amount[..., None]), 0, 255)


def stripes(at, count, width):
    """1 on that part of each of so many stripes."""
    return ((at * count) % 1 < width).astype(float)


def mixed(under, over, share):
    return under * (1 - share[..., None]) + over * share[..., None]


def cloth(base, count, depth, seed):
    """Threads over and under each other."""
    over = (numpy.floor(X * count) + numpy.floor(Y * count)) % 2
    thread = numpy.where(over, numpy.abs(numpy.sin(TURN / 2 * Y * count)), numpy.abs(numpy.sin(TURN / 2 * X * count)))
    return shade(base, (thread - 0.7) * depth + (noise(seed, 1) - 0.5) * depth * 0.5)


def plaid(ground, bands, seed):
    picture = numpy.broadcast_to(color(ground), (SIZE, SIZE, 3)).copy()
    for start, width, tint, share in bands:
        for at in (X, Y):
            on = (((at - start) % 1) < width) * share
            picture = mixed(picture, color(tint), on)
    return cloth(picture, 32, 0.18, seed)


def scales(ground, line):
    """Overlapping circles, row over row."""
    picture = numpy.broadcast_to(color(ground), (SIZE, SIZE, 3)).copy()
    for row in range(-1, 9):
        for column in range(-1, 5):
            cx, cy = (column + (row % 2) / 2) / 4, row / 8 + 0.125
            distance = numpy.hypot(((X - cx + 0.5) % 1) - 0.5, Y - cy)
            inside = distance < 0.125
            ring = (numpy.sin(distance / 0.125 * TURN * 1.5 + 1.6) > 0.55) & inside
            picture[inside] = color(ground)
            picture[ring] = color(line)
    return picture


def spots(seed, count):
    """Nearness to random points, the same over all edges."""
    points = numpy.random.default_rng(seed).random((count, 2))
    nearest = numpy.full((SIZE, SIZE), 9.0)
    for px, py in points:
        dx, dy = numpy.abs(X - px), numpy.abs(Y - py)
        nearest = numpy.minimum(nearest, numpy.hypot(numpy.minimum(dx, 1 - dx), numpy.minimum(dy, 1 - dy)))
    return nearest


def animal_skin():
    near = spots(5, 26) + (noise(6, 2) - 0.5) * 0.05
    rosette = (near > 0.035) & (near < 0.07) & (noise(7, 2) > 0.35)
    fur = ramp(noise(8, 1.5, 0.4), "C98F45", "E8C078")
    return mixed(mixed(fur, color("A5672A"), (near < 0.04) * 0.7), color("2E1B0E"), rosette * 0.95)


def star_sky():
    sky = ramp(noise(9, 4), "05081F", "0E1A4A", "2A2A6B")
    light = numpy.zeros((SIZE, SIZE))
    for n, (px, py) in enumerate(numpy.random.default_rng(10).random((60, 2))):
        dx, dy = numpy.abs(X - px), numpy.abs(Y - py)
        away = numpy.hypot(numpy.minimum(dx, 1 - dx), numpy.minimum(dy, 1 - dy))
        light = numpy.maximum(light, numpy.exp(-(away * SIZE / (0.6 + (n % 5) * 0.22)) ** 2))
    return mixed(sky, color("FFFFF0"), light)


def lattice():
    wave = numpy.abs(numpy.sin(TURN * 2 * X) * numpy.cos(TURN * 2 * Y))
    lines = numpy.clip(1 - numpy.abs(wave - 0.45) * 14, 0, 1)
    return mixed(ramp(noise(11, 3), "7E1F1F", "962B28"), color("D9B25F"), lines)


def rope():
    strand = (Y * 8) % 1
    twist = 0.5 + 0.5 * numpy.sin(TURN * (X * 16 + strand))
    return shade(ramp(noise(12, 1), "B08D57", "D2B27C"), (numpy.sin(TURN / 2 * strand) - 0.75) * 0.8 + (twist - 0.5) * 0.35)


def water():
    sway = noise(13, 4) * 3
    crests = numpy.abs(numpy.sin(TURN * (Y * 3) + sway * 2)) * numpy.abs(numpy.sin(TURN * X + sway * 3))
    return ramp(1 - crests ** 0.5, "2C7FB8", "58A9D6", "C9EAF7")


def rings():
    away = numpy.hypot((X * 4) % 1 - 0.5, (Y * 4) % 1 - 0.5)
    return mixed(ramp(noise(14, 3), "E9EEF5", "F6F8FB"), color("6E8FBF"), numpy.clip(1 - numpy.abs(away - 0.34) * 22, 0, 1))


def chevrons():
    fold = (Y * 8 + numpy.abs((X * 4) % 1 - 0.5) * 2) % 1
    return mixed(ramp(noise(15, 3), "DCE9F2", "EAF2F8"), color("7FB2D0"), (fold < 0.28) * 0.8)


def paper(light, dark, seed, fibres=0.04):
    return shade(ramp(noise(seed, 2.5), dark, light), (grain(seed + 50) - 0.5) * fibres)


TEXTURES = {
    "pane1": lambda: plaid("F4EFE2", [(0, 0.25, "8FB08C", 0.5), (0.5, 0.06, "C0504D", 0.6)], 1),
    "pane2": lambda: plaid("A32020", [(0, 0.3, "173A26", 0.6), (0.6, 0.05, "F2D16B", 0.8), (0.75, 0.05, "FFFFFF", 0.5)], 2),
    "traditional1": lambda: scales("23467A", "E8EEF6"),
    "traditional2": lattice,
    "crossband": lambda: mixed(mixed(ramp(noise(3, 3), "F2E9D8", "F8F2E6"), color("C98B5B"), stripes(X + Y, 4, 0.2) * 0.6),
                               color("8C5A3C"), stripes(X - Y, 4, 0.2) * 0.6),
    "animal_skin": animal_skin,
    "coarse_cloth": lambda: cloth(ramp(noise(4, 2), "B59B6D", "CDB58A"), 20, 0.6, 4),
    "talvane": chevrons,
    "paper1": lambda: paper("FBF7EC", "F1EAD8", 16),
    "paper2": lambda: paper("EFE0BE", "DCC595", 17, 0.06),
    "pane_woven": lambda: plaid("DCE4EE", [(0, 0.12, "2F5B93", 0.6), (0.25, 0.12, "2F5B93", 0.6), (0.5, 0.12, "2F5B93", 0.6),
                                           (0.75, 0.12, "2F5B93", 0.6)], 18),
    "old_cottonfabric": lambda: cloth(ramp(noise(19, 4), "C9BFA8", "E6DFCD"), 42, 0.25, 19),
    "star_sky": star_sky,
    "colored_paper1": lambda: paper("F7C9D3", "EFB2C0", 20),
    "colored_paper2": lambda: paper("C5E0F5", "ABD0EC", 21),
    "colored_paper3": lambda: paper("CDE9C4", "B5DBA9", 22),
    "weave": lambda: cloth(ramp(numpy.full((SIZE, SIZE), 0.5), "9C6B3F", "C18F5D"), 8, 0.75, 23),
    "nap_list": lambda: shade(ramp(noise(24, 0.8), "8FA9C9", "C6D6E8"), (numpy.sin(TURN * Y * 16) * 0.12)),
    "fell": lambda: ramp(noise(25, 1, 0.15), "5B3A22", "94663F", "C79A6B"),
    "water": water,
    "earth1": lambda: shade(ramp(noise(26, 1.5), "7A5230", "A77B4D"), (grain(27) - 0.5) * 0.25),
    "earth2": lambda: shade(ramp(noise(28, 1), "8C8474", "C2B9A5"), (spots(29, 70) * 6 - 0.3) * 0.5),
    "circle": rings,
    "twine": rope,
}


def main(folder="resources/res/textures"):
    folder = pathlib.Path(folder)
    folder.mkdir(parents=True, exist_ok=True)
    for name, draw in TEXTURES.items():
        picture = Image.fromarray(numpy.clip(draw(), 0, 255).astype(numpy.uint8))
        picture.save(folder / f"{name}.jpg", quality=88, dpi=(96, 96))


if __name__ == "__main__":
    main(*sys.argv[1:])

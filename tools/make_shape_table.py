#!/usr/bin/env python3
"""Turns published shape formulas into our table: make_shape_table.py SHAPES.xml WARPS.xml > resources/shapes/shapes.txt

The order of the table is that of PresetShapeType, read from core/drawing/preset_shape_type.h.
"""
import copy
import pathlib
import re
import sys
import xml.etree.ElementTree as ElementTree

HEAD = """\
# Built-in shapes and text warps, made by tools/make_shape_table.py.
#   adjust NAME VALUE             a value that the user tunes
#   NAME = OPERATION ARGUMENTS    a formula; w h l t r b hc vc ss ... come from the size of the shape
#   handle x|y|radius|angle ADJUST MIN MAX ... at X Y
#   site ANGLE X Y                where connectors dock
#   text LEFT TOP RIGHT BOTTOM
#   path [w WIDTH] [h HEIGHT] [fill MODE] [nostroke] [flat]
#   : M X Y  L X Y  C X1 Y1 X2 Y2 X Y  Q X1 Y1 X Y  A RADIUSX RADIUSY START SWEEP  Z
"""
# Guides that say something else than they mean: shape, guide, wrong word, right word.
SLIPS = [("leftArrow", "y1", "dy", "dy1"), ("gear6", "xCxn", "+/ r 0", "+- r 0"), ("gear9", "xCxn", "+/ r 0", "+- r 0")]
ANGLES = {"cd2": "10800000", "cd4": "5400000", "3cd4": "16200000"}
COMMANDS = {"moveTo": "M", "lnTo": "L", "cubicBezTo": "C", "quadBezTo": "Q", "arcTo": "A", "close": "Z"}


def local(element):
    return element.tag.split("}")[-1]


def part(shape, name):
    """Children of a list of the shape. Some lists of the source stand in a misspelt namespace."""
    return [child for block in shape if local(block) == name for child in block]


def mend(shapes):
    """Corrects slips of the source."""
    double = [s for s in shapes if local(s) == "upDownArrow"]
    named = {local(s): s for s in reversed(shapes)}
    if len(double) == 2:
        del named["upDownArrow"]
        named["upDownArrow"] = double[0]
    if "upArrow" not in named:
        named["upArrow"] = mirrored(named["downArrow"])
    for name, guide, wrong, right in SLIPS:
        for element in part(named[name], "gdLst"):
            if element.get("name").startswith(guide):
                element.set("fmla", re.sub(rf"(?<!\S){re.escape(wrong)}(?!\S)", right, element.get("fmla")))
    text = next(e for e in named["pie"] if local(e) == "rect")
    text.set("t", "it"), text.set("r", "ir")
    for site in part(named["squareTabs"], "cxnLst"):
        if site[0].get("y") == "x1":
            site[0].set("y", "y1")
    for name in ("chartPlus", "chartStar", "chartX"):  # lines above the field, not hidden by it
        paths = next(block for block in named[name] if local(block) == "pathLst")
        paths[:] = sorted(paths, key=lambda path: path.get("fill") == "none")
    return named


def mirrored(shape):
    """A shape without arcs, upside down."""
    shape = copy.deepcopy(shape)
    flip = {"t": "b", "b": "t"}
    guides = next(block for block in shape if local(block) == "gdLst")
    heights = {e.get("y") for e in shape.iter() if e.get("y")}
    heights |= {e.get(side) for e in shape.iter() if local(e) == "rect" for side in "tb"}
    for name in sorted(heights - {"t", "b", "vc"}):
        flip[name] = "m" + name
        ElementTree.SubElement(guides, "gd", {"name": "m" + name, "fmla": f"+- b 0 {name}"})
    for e in shape.iter():
        if e.get("y"):
            e.set("y", flip.get(e.get("y"), e.get("y")))
        if local(e) == "rect":
            top, bottom = e.get("t"), e.get("b")
            e.set("t", flip.get(bottom, bottom))
            e.set("b", flip.get(top, top))
        if local(e) == "cxn":
            e.set("ang", {"cd4": "3cd4", "3cd4": "cd4"}.get(e.get("ang"), e.get("ang")))
        if local(e) == "cxnLst":  # connectors name sites by number: from the top, against the clock
            e[:] = sorted(e, key=lambda site: ["cd4", "cd2", "3cd4", "0"].index(site.get("ang")))
    return shape


def formula(text):
    words = text.split()
    limit = {"val": 2, "abs": 2, "sqrt": 2, "*/": 4, "+-": 4, "+/": 4, "?:": 4, "pin": 4, "mod": 4, "cat2": 4, "sat2": 4}
    return " ".join(words[:limit.get(words[0], 3)])


def handle(element):
    sides = ("x X", "y Y") if local(element) == "ahXY" else ("radius R", "angle Ang")
    words = ["handle"]
    for side in sides:
        word, key = side.split()
        if element.get("gdRef" + key):
            words += [word, element.get("gdRef" + key), element.get("min" + key), element.get("max" + key)]
    return " ".join(words + ["at", element[0].get("x"), element[0].get("y")])


def path(element):
    words = ["path"]
    for key in ("w", "h"):
        if element.get(key):
            words += [key, element.get(key)]
    if element.get("fill", "norm") != "norm":
        words += ["fill", element.get("fill")]
    if element.get("stroke") in ("false", "0"):
        words.append("nostroke")
    if element.get("extrusionOk") in ("false", "0"):
        words.append("flat")
    yield " ".join(words)
    line = ":"
    for command in element:
        words = [COMMANDS[local(command)]]
        if local(command) == "arcTo":
            words += [command.get(key) for key in ("wR", "hR", "stAng", "swAng")]
        for point in command:
            words += [point.get("x"), point.get("y")]
        if len(line) > 100:
            yield line
            line = ":"
        line += " " + " ".join(words)
    yield line


def lines(name, shape):
    yield f"\nshape {name}"
    for guide in part(shape, "avLst"):
        value = guide.get("fmla").split()[1]
        yield f"adjust {guide.get('name')} {ANGLES.get(value, value)}"
    for guide in part(shape, "gdLst"):
        yield f"{guide.get('name')} = {formula(guide.get('fmla'))}"
    for element in part(shape, "ahLst"):
        yield handle(element)
    for element in part(shape, "cxnLst"):
        yield f"site {element.get('ang')} {element[0].get('x')} {element[0].get('y')}"
    for element in shape:
        if local(element) == "rect" and element.get("l"):
            sides = " ".join(element.get(side) for side in "ltrb")
            if sides != "l t r b":
                yield "text " + sides
    for element in part(shape, "pathLst"):
        yield from path(element)


def main(shapes, warps):
    header = pathlib.Path(__file__).parent.parent / "core/drawing/preset_shape_type.h"
    names = re.findall(r"\b(?:Shape|Text)[A-Z]\w*(?=,| = 0,| = 187,)", header.read_text())
    found = mend(list(ElementTree.parse(shapes).getroot()))
    found.update({local(s): s for s in ElementTree.parse(warps).getroot()})
    by_key = {name.lower(): name for name in found}
    print(HEAD, end="")
    for enumerator in names:
        key = enumerator.lower() if enumerator.startswith("Text") else enumerator[5:].lower()
        if key in by_key:
            name = by_key.pop(key)
            print("\n".join(lines(name, found[name])))
        elif enumerator not in ("ShapeCustom", "TextNoShape"):
            sys.exit(f"no formulas for {enumerator}")
    if by_key:
        sys.exit(f"no number for {', '.join(by_key.values())}")


if __name__ == "__main__":
    main(*sys.argv[1:])

#!/usr/bin/env python3
"""Damages files at random and has deckcheck open, paint, edit and save them: damage_files.py PROGRAM SEED FILE...
Goes on until it's stopped. What ends the program or makes it hang stays in ./damaged; the same seed does the same again."""
import io
import os
import random
import re
import shutil
import subprocess
import sys
import tempfile
import zipfile
from pathlib import Path
from xml.dom import minidom
from xml.parsers.expat import ExpatError

program, seed, *decks = sys.argv[1:]
program = Path(program).resolve()
chance = random.Random(int(seed))
ODD_VALUES = [b"-1", b"0", b"2147483647", b"-2147483648", b"4294967295", b"99999999999999999999", b"1e308", b"NaN", b"", b"0.0000001", b"%"]
ODD_BYTES = [b"\xff\xff\xff\xff", b"\0\0\0\0", b"\xff\xff\xff\x7f", b"\0\0\0\x80"]
TASKS = [["--pictures", "made", "--slides", "4"], ["--save", "made/"], ["--save", "made/", "--rewrite"], ["--pdf", "made/"], ["--shows", "--slides", "3"],
         ["--reread"], ["--through", "ppt"], ["--through", "htm"]] + [["--edit", "SEED:60", "--save", "made/"]] * 4
PATIENCE = 180  # seconds for all files of one process
LONGEST_TREE = 1 << 19  # bytes; larger ones take seconds


def damage_markup(markup):
    """Odd values, values of others, elements that are gone, come again or stand elsewhere, ends that are missing."""
    kind = chance.choice(["number", "number", "value", "element", "element"])
    pattern = {"number": rb'(?<=")-?[0-9.]+(?=")', "value": rb'(?<==")[^"]*(?=")', "element": rb"<([\w:]+)(?: [^<>]*)?(?:/>|>[^<]{0,200}</\1>)"}[kind]
    places = list(re.finditer(pattern, markup))
    if not places:
        return markup
    place, other = chance.choice(places), chance.choice(places)
    if chance.random() < 0.05:
        return markup[:place.start()]
    if kind == "element" and chance.random() < 0.5:
        return markup[:other.start()] + place.group() * chance.choice([1, 2, 50]) + markup[other.start():]
    new = {"number": chance.choice(ODD_VALUES), "value": other.group(), "element": b""}[kind]
    return markup[:place.start()] + new + markup[place.end():]


def damage_tree(markup):
    """Parts that are sound but don't fit together: another order, one inside of another or of itself, lists of other lengths, names that
    several have or that lead in a circle."""
    tree = minidom.parseString(markup)
    for _ in range(chance.choice([1, 3, 10, 30, 60])):
        kinds, named = {}, {}
        for element in tree.documentElement.getElementsByTagName("*"):
            kinds.setdefault(element.tagName, []).append(element)
            for name, value in element.attributes.items():
                named.setdefault(value or "", []).append((element, name))
        if not kinds:
            break
        one, other = (chance.choice(kinds[chance.choice(list(kinds))]) for _ in range(2))
        like = chance.choice(kinds[one.tagName])
        parent = one.parentNode
        how = chance.choice(["order", "order", "nest", "again", "gone", "exchange", "name", "name", "name"])
        if how == "order":
            parent.insertBefore(one, chance.choice([node for node in parent.childNodes if node is not one] + [None]))
        elif how == "nest":
            other.insertBefore(one.cloneNode(True), chance.choice([*other.childNodes, None]))
        elif how == "again":
            twin = parent.insertBefore(one.cloneNode(True), one)
            for name, value in like.attributes.items():
                twin.setAttribute(name, value)
        elif how == "gone":
            parent.removeChild(one)
        elif how == "exchange":
            for name, value in list(like.attributes.items()):
                like.setAttribute(name, one.getAttribute(name) or value)
                one.setAttribute(name, value)
        elif references := [value for value in named if len(named[value]) > 1 and len(value) > chance.choice([0, 2])]:
            element, name = chance.choice(named[chance.choice(references)])
            element.setAttribute(name, chance.choice(references))
    return tree.toxml("utf-8")


def damage_records(data):
    """The same for records that tell their length first: neighbours change places, one is called like another."""
    is_metafile = data[40:44] == b" EMF"
    def end(at):
        return at + (0 if is_metafile else 8) + int.from_bytes(data[at + 4:at + 8], "little")
    starts = [0] if is_metafile else [match.start() for match in re.finditer(rb"(?s)(?=..[\x00-\xff][\x03-\x17\xf0\xf1]...\0)", data)]
    while is_metafile and starts[-1] < end(starts[-1]) < len(data):
        starts.append(end(starts[-1]))
    for _ in range(20 if starts else 0):
        at = chance.choice(starts)
        middle = end(at)
        if end(middle) <= len(data) and data[middle + 3:middle + 4] == data[at + 3:at + 4]:
            if chance.random() < 0.5:
                return data[:at] + data[middle:end(middle)] + data[at:middle] + data[end(middle):]
            return data[:middle] + data[at:at + 4] + data[middle + 4:]
    return data


def damage_bytes(data):
    at = chance.randrange(len(data) + 1)
    cut = chance.choice([1, 4, 4, 4, chance.randrange(1, 64)])
    new = chance.choice(ODD_BYTES) if cut == 4 else bytes([chance.randrange(256)]) if cut == 1 else b""
    return data[:at] + new + data[at + cut:]


def parts_in(data):
    package = zipfile.ZipFile(io.BytesIO(data))
    return {part: package.read(part) for part in package.namelist()}


def damaged(data, name=""):
    if data.startswith(b"PK") and zipfile.is_zipfile(io.BytesIO(data)):
        parts, made = parts_in(data), io.BytesIO()
        kinds = {}  # there are many layouts
        for part in parts:
            kinds.setdefault(re.sub(r"\d+", "", part), []).append(part)
        for kind in chance.choices(list(kinds), k=chance.choice([1, 3, 8, 20])):
            part = chance.choice(kinds[kind])
            parts[part] = damaged(parts[part], part)
        if chance.random() < 0.3:  # one part in place of another, perhaps from elsewhere
            other = Path(chance.choice(decks)).read_bytes()
            others = parts_in(other) if other.startswith(b"PK") and chance.random() < 0.5 else parts
            part = chance.choice(list(parts))
            alike = [known for known in others if Path(known).parent == Path(part).parent]
            parts[part] = others[chance.choice(alike or list(others))]
        with zipfile.ZipFile(made, "w", zipfile.ZIP_DEFLATED) as target:
            for part, content in parts.items():
                target.writestr(part, content)
        return made.getvalue()
    is_markup = name.endswith((".xml", ".rels", ".vml", ".svg", ".htm", ".html"))
    if is_markup and len(data) < LONGEST_TREE and chance.random() < 0.7:
        try:
            return damage_tree(data)
        except (ExpatError, LookupError):
            pass
    for _ in range(chance.choice([1, 1, 3, 10])):
        data = damage_markup(data) if is_markup else chance.choice([damage_bytes, damage_records])(data)
    return data


def run(folder, *command, **wishes):
    """What it said, also where it had to be stopped."""
    try:
        ran = subprocess.run([program, *command], cwd=folder, env={**os.environ, **wishes}, capture_output=True, check=False, timeout=PATIENCE)
    except subprocess.TimeoutExpired as late:
        return late.stdout or b"", (late.stderr or b"") + b"\nhangs"
    return ran.stdout, ran.stderr


def use(names, folder):
    """Each alone, as restless people would."""
    for name in names:
        number = str(chance.randrange(1000))
        wishes = {"VYN_CHANCE_DECK": f"{folder}/{name}", "VYN_CHANCE_SEED": number, "VYN_RANDOM_SEED": number, "VYN_CHANCE_SECONDS": "10", "VYN_RANDOM_SECONDS": "10"}
        test = chance.choice(["EveryCommand.canBeTakenBackInAnyOrder", "PressAnything.DISABLED_endsNothing", "PressAnything.DISABLED_showsGoOn"])
        said, problems = run(folder, "--gtest_also_run_disabled_tests", f"--gtest_filter={test}", **wishes)
        if b"] 1 test" not in said:
            yield name, [test, number], said + problems


def check(names, folder):
    """All in one process, which ends at the first that harms it."""
    task = [word.replace("SEED", str(chance.randrange(1000))) for word in chance.choice(TASKS)]
    while names:
        said, problems = run(folder, "--one", *task, *names)
        names = names[len(re.findall(rb'(?m)^\{"', said)):]
        if names:
            yield names[0], task, problems
            names = names[1:]


while True:
    with tempfile.TemporaryDirectory() as folder:
        (Path(folder) / "made").mkdir()
        names = []
        for number, deck in enumerate(chance.choices(decks, k=25)):
            names.append(f"{number}-{Path(deck).name}")
            (Path(folder) / names[-1]).write_bytes(damaged(Path(deck).read_bytes(), deck))
        for name, how, said in (use if program.name == "vyn_test" else check)(names, folder):
            Path("damaged").mkdir(exist_ok=True)
            kept = shutil.copy(Path(folder) / name, f"damaged/{seed}-{chance.randrange(10**6)}-{name}")
            Path(kept + ".txt").write_bytes(said)
            print(kept, *how, flush=True)

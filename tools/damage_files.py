#!/usr/bin/env python3
"""Damages decks at random and has deckcheck open, paint and save them: damage_files.py DECKCHECK SEED FILE...
Goes on until it's stopped. What ends the program or makes it hang stays in ./damaged; the same seed does the same again."""
import io
import json
import random
import re
import shutil
import subprocess
import sys
import tempfile
import zipfile
from pathlib import Path

deckcheck, seed, *decks = sys.argv[1:]
chance = random.Random(int(seed))
ODD_VALUES = [b"-1", b"0", b"2147483647", b"-2147483648", b"4294967295", b"99999999999999999999", b"1e308", b"NaN", b"", b"0.0000001", b"%"]
ODD_BYTES = [b"\xff\xff\xff\xff", b"\0\0\0\0", b"\xff\xff\xff\x7f", b"\0\0\0\x80"]
TASKS = [["--pictures", "made", "--slides", "4"], ["--save", "made/"], ["--save", "made/", "--rewrite"], ["--pdf", "made/"], ["--shows", "--slides", "3"]]


def damage_markup(markup):
    """Odd values, values of others, elements that are gone, come again or stand elsewhere."""
    kind = chance.choice(["number", "number", "value", "element", "element"])
    pattern = {"number": rb'(?<=")-?[0-9.]+(?=")', "value": rb'(?<==")[^"]*(?=")', "element": rb"<([\w:]+)(?: [^<>]*)?(?:/>|>[^<]{0,200}</\1>)"}[kind]
    places = list(re.finditer(pattern, markup))
    if not places:
        return markup
    place, other = chance.choice(places), chance.choice(places)
    if kind == "element" and chance.random() < 0.5:
        return markup[:other.start()] + place.group() * chance.choice([1, 2, 50]) + markup[other.start():]
    new = {"number": chance.choice(ODD_VALUES), "value": other.group(), "element": b""}[kind]
    return markup[:place.start()] + new + markup[place.end():]


def damage_bytes(data):
    at = chance.randrange(len(data) + 1)
    cut = chance.choice([1, 4, 4, 4, chance.randrange(1, 64)])
    new = chance.choice(ODD_BYTES) if cut == 4 else bytes([chance.randrange(256)]) if cut == 1 else b""
    return data[:at] + new + data[at + cut:]


def damaged(data, name=""):
    if data.startswith(b"PK") and zipfile.is_zipfile(io.BytesIO(data)):
        package, made = zipfile.ZipFile(io.BytesIO(data)), io.BytesIO()
        parts = {part: package.read(part) for part in package.namelist()}
        for part in chance.choices(list(parts), k=chance.choice([1, 1, 2, 3])):
            parts[part] = damaged(parts[part], part)
        with zipfile.ZipFile(made, "w", zipfile.ZIP_DEFLATED) as target:
            for part, content in parts.items():
                target.writestr(part, content)
        return made.getvalue()
    for _ in range(chance.choice([1, 1, 3, 10])):
        data = damage_markup(data) if name.endswith((".xml", ".rels", ".vml")) else damage_bytes(data)
    return data


while True:
    with tempfile.TemporaryDirectory() as folder:
        (Path(folder) / "made").mkdir()
        names = []
        for number, deck in enumerate(chance.choices(decks, k=8)):
            names.append(f"{number}-{Path(deck).name}")
            (Path(folder) / names[-1]).write_bytes(damaged(Path(deck).read_bytes()))
        task = chance.choice(TASKS)
        said = subprocess.run([Path(deckcheck).resolve(), "--timeout", "60", *task, *names], cwd=folder, stdout=subprocess.PIPE, stderr=subprocess.DEVNULL, check=False).stdout
        for line in map(json.loads, said.splitlines()):
            if line["error"] in ("crashed", "hangs"):
                Path("damaged").mkdir(exist_ok=True)
                kept = shutil.copy(Path(folder) / Path(line["file"]).name, "damaged")
                print(kept, line["error"], *task, flush=True)

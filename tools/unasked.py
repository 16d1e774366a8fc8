#!/usr/bin/env python3
"""Lists where the program uses a pointer that may be null, or reads a place of a list, without having asked on that path: unasked.py PATTERN...

Files whose path has one of the patterns are looked at, some ten seconds each. Most places are sure for a reason; strangers' files find the others.
Needs a release build, clang, libclang-dev and llvm-dev."""
import json
import os
import re
import shlex
import subprocess
import sys
from concurrent.futures import ThreadPoolExecutor
from pathlib import Path

root = Path(__file__).resolve().parent.parent
build = root / "build/release"
checker, names = build / "unasked.so", build / "unasked.txt"


def functions_that_return_null():
    begin = re.compile(r"^[ \t]*(?:static |inline |virtual |const )*[\w:<>]+ \*(?:\w+::)*(\w+)\([^;{]*\)[^;{]*\{", re.M)
    for path in subprocess.check_output(["git", "ls-files", "*.cpp", "*.h"], cwd=root, text=True).split():
        text = (root / path).read_text()
        for function in begin.finditer(text):
            indent = re.match(r"[ \t]*", function.group()).group()
            body = text[function.end():].split(f"\n{indent}}}", 1)[0]
            if re.search(r"return[^;]*(nullptr|\.value\(|_cast<)", body):
                yield function.group(1)


def look(entry):
    words = shlex.split(entry["command"])
    settings = [word for before, word in zip(words, words[1:]) if word.startswith(("-D", "-I", "-std", "-isystem")) or before == "-isystem"]
    check = ["-load", str(checker), "-analyzer-checker=own.Unasked,core.DivideZero", "-analyzer-config", "ipa=none,max-nodes=40000"]
    command = ["clang++", "--analyze", "-w", "-fPIC", *settings, *(part for word in check for part in ("-Xclang", word)), entry["file"]]
    run = subprocess.run(command, cwd=build, capture_output=True, text=True, env={**os.environ, "UNASKED_NAMES": str(names)})
    return re.findall(rf"^{root}/([^:]+):(\d+):\d+: warning: (.*) \[", run.stderr, re.M)


names.write_text("\n".join(sorted(set(functions_that_return_null()))))
flags = subprocess.check_output(["llvm-config", "--cxxflags"], text=True).replace("-fno-exceptions", "").split()
subprocess.check_call(["clang++", "-shared", "-fPIC", "-fno-rtti", *flags, "-std=c++17", str(root / "tools/unasked/checker.cpp"), "-o", str(checker)])
entries = [entry for entry in json.loads((build / "compile_commands.json").read_text())
           if any(re.search(pattern, os.path.relpath(entry["file"], root)) for pattern in sys.argv[1:]) and not re.search("_test|autogen", entry["file"])]
with ThreadPoolExecutor() as pool:
    for path, line, what in sorted({place for places in pool.map(look, entries) for place in places}, key=lambda place: (place[0], int(place[1]))):
        print(f"{path}:{line}: {what}: {(root / path).read_text().splitlines()[int(line) - 1].strip()}")

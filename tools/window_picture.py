#!/usr/bin/env python3
"""Makes the picture of the window in the README anew: window_picture.py [PROGRAM]. Needs xvfb, imagemagick and a release build."""
import json
import os
import shutil
import socket
import subprocess
import sys
import tempfile
import time

here = os.path.dirname(os.path.abspath(__file__))
program = sys.argv[1] if len(sys.argv) > 1 else here + "/../build/release/bin/vyn"
if "WINDOW_PICTURE" not in os.environ:
    os.environ["WINDOW_PICTURE"] = "1"
    os.execvp("xvfb-run", ["xvfb-run", "-a", "-s", "-screen 0 1360x850x24", sys.executable, __file__, program])

with tempfile.TemporaryDirectory() as home:
    macros = home + "/.local/share/Talvane/Office/macros"
    os.makedirs(macros)
    shutil.copy(here + "/window_picture.js", macros + "/Picture.js")
    running = subprocess.Popen([program], env={**os.environ, "HOME": home, "XDG_RUNTIME_DIR": home})
    try:
        path = f"{home}/vyn/{running.pid}"
        while not os.path.exists(path) and running.poll() is None:
            time.sleep(0.2)
        time.sleep(3)  # the window comes, with an empty presentation
        with socket.socket(socket.AF_UNIX) as line:
            line.connect(path)
            run = {"member": "Run", "arguments": ["Picture.show", os.path.realpath(here + "/../resources/templates/vyn/Designs")]}
            line.sendall(json.dumps(run).encode() + b"\n")
            answer = json.loads(line.makefile().readline())
            if "error" in answer:
                sys.exit(answer["error"])
            time.sleep(6)  # small pictures of the slides are made when nothing else is to do
            subprocess.run(["import", "-window", "root", "-trim", "+repage", "+dither", "-colors", "255", "PNG8:" + here + "/window.png"], check=True)
    finally:
        running.kill()

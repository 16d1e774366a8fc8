#!/usr/bin/env python3
"""Nobody's finished slides change by chance: paints some and compares them with stored pictures.

compare.py PROGRAM FOLDER DESIGNS [--renew]. Pictures that differ stay in FOLDER; --renew stores them instead, to be looked at
before they are committed."""
import os, shutil, subprocess, sys

from PIL import Image, ImageChops, ImageStat

program, folder, designs = sys.argv[1:4]
here = os.path.dirname(os.path.abspath(__file__))
shutil.rmtree(folder, ignore_errors=True)
os.makedirs(folder + "/home", mode=0o700)
home = os.path.abspath(folder + "/home")
subprocess.run([program, "--script", here + "/slides.js", os.path.abspath(folder), os.path.abspath(designs)], check=True,
               env={**os.environ, "QT_QPA_PLATFORM": "offscreen", "HOME": home, "XDG_RUNTIME_DIR": home, "LC_ALL": "C.UTF-8"})

MOST = 0.002  # of all pixels: newer fonts and other processors move some edges by a hair
CLEAR = 64  # of 255


def picture(path):
    return Image.open(path).convert("RGB")


def difference(one, other):
    """The share of pixels that clearly differ."""
    worst = ImageChops.difference(one, other).convert("L").point(lambda value: 255 * (value > CLEAR))
    return ImageStat.Stat(worst).mean[0] / 255


faults = []
for name in sorted(file for file in os.listdir(folder) if file.endswith(".png")):
    now, known = folder + "/" + name, here + "/" + name
    if "--renew" in sys.argv:
        picture(now).quantize(256).save(known, optimize=True)
    elif not os.path.exists(known) or picture(now).size != picture(known).size:
        faults.append(name + " isn't stored in this size")
    else:
        share = difference(picture(now), picture(known))
        print(f"{share:.4f} {name}")
        if share > MOST:
            faults.append(f"{now} looks otherwise than {known}")
print("\n".join(faults))
sys.exit(bool(faults))

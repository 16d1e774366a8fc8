#!/usr/bin/env python3
"""Makes the sounds that come with the program: make_sounds.py FOLDER

Each sound is a sum of voices; a voice is a wave whose pitch glides, or noise through a filter, under an envelope."""
import math
import os
import random
import struct
import sys
import wave

RATE = 22050


def voice(length, begin=0.0, pitch=(440, 440), loud=0.5, attack=0.005, decay=5.0, shape="sine", noise=0.0, tone=0.5,
          tremolo=0.0):
    """decay: how fast it dies away; noise: its share of the voice; tone: how bright the noise is, 0 to 1."""
    return locals()


def struck(begin, pitch, length=1.2, loud=0.35):
    """A bell or bar: overtones that don't fit, the higher the shorter."""
    return [voice(length, begin, (pitch * part,) * 2, loud / (i + 1), 0.002, 3 + 2.5 * i)
            for i, part in enumerate((1, 2.76, 5.4))]


def claps(count, length, seed):
    rng = random.Random(seed)
    return [voice(0.05, rng.random() ** 0.8 * length, loud=0.1 + 0.15 * rng.random(), attack=0.001, decay=70, noise=1,
                  tone=0.25 + 0.4 * rng.random()) for _ in range(count)]


SOUNDS = {
    "explode": [voice(1.6, pitch=(90, 30), loud=0.7, decay=3), voice(1.6, loud=0.9, decay=3.5, noise=1, tone=0.12)],
    "suction": [voice(0.7, pitch=(180, 900), loud=0.4, attack=0.5, decay=0, shape="saw", noise=0.6, tone=0.3)],
    "hammer": [voice(0.25, pitch=(320, 180), loud=0.7, decay=25), voice(0.1, loud=0.7, decay=60, noise=1, tone=0.6)],
    "type": [voice(0.07, begin, loud=0.6, attack=0.001, decay=90, noise=1, tone=0.7) for begin in (0, 0.11, 0.2, 0.33)],
    "click": [voice(0.04, loud=0.7, attack=0.001, decay=160, noise=1, tone=0.8, pitch=(2000, 2000))],
    "voltage": [voice(0.9, pitch=(100, 104), loud=0.4, decay=1, shape="square", noise=0.5, tone=0.8, tremolo=37)],
    "chimes": struck(0, 1046) + struck(0.18, 1318) + struck(0.36, 1568) + struck(0.54, 2093),
    "wind": [voice(2.2, loud=0.8, attack=0.9, decay=0.6, noise=1, tone=0.06, tremolo=1.3)],
    "drumroll": [voice(0.12, i * 0.045, (190, 150), 0.12 + 0.01 * i, 0.001, 30, noise=0.7, tone=0.5) for i in range(36)]
    + [voice(0.6, 1.66, (160, 90), 0.8, 0.001, 8, noise=0.5, tone=0.5)],
    "applause": claps(420, 2.6, 3),
    "laser": [voice(0.45, pitch=(2400, 220), loud=0.5, decay=5, shape="square")],
    "whoosh": [voice(0.7, loud=0.9, attack=0.3, decay=4, noise=1, tone=0.2)],
    "arrow": [voice(0.3, loud=0.5, attack=0.2, decay=3, noise=1, tone=0.45),
              voice(0.5, 0.3, (240, 180), 0.7, 0.001, 9, tremolo=28)],
    "cashreg": [voice(0.08, begin, loud=0.5, attack=0.001, decay=50, noise=1, tone=0.5) for begin in (0, 0.09)]
    + struck(0.18, 2349, 1.1),
    "push": [voice(0.5, loud=0.6, attack=0.15, decay=3, noise=1, tone=0.1), voice(0.2, 0.42, (110, 60), 0.7, 0.002, 20)],
    "breeze": [voice(1.8, loud=0.5, attack=0.8, decay=0.8, noise=1, tone=0.15)],
    "coin": [voice(0.08, 0, (988, 988), 0.35, 0.002, 3, "square"), voice(0.5, 0.08, (1319, 1319), 0.35, 0.002, 6, "square")],
    "bomb": [voice(0.9, 0, (1400, 400), 0.35, 0.02, 0.2), voice(1.3, 0.9, (80, 28), 0.8, 0.002, 3),
             voice(1.3, 0.9, loud=0.8, decay=4, noise=1, tone=0.15)],
    "camera": [voice(0.05, begin, loud=0.7, attack=0.001, decay=80, noise=1, tone=0.6) for begin in (0, 0.13)],
}

WAVES = {
    "sine": lambda phase: math.sin(2 * math.pi * phase),
    "saw": lambda phase: 2 * (phase % 1) - 1,
    "square": lambda phase: 0.6 if phase % 1 < 0.5 else -0.6,
}


def mix(voices, seed):
    samples = [0.0] * int(RATE * (0.02 + max(v["begin"] + v["length"] for v in voices)))
    rng = random.Random(seed)
    for v in voices:
        phase, filtered, count = 0.0, 0.0, int(v["length"] * RATE)
        low, high = v["pitch"]
        for i in range(count):
            t = i / RATE
            phase += low * (high / low) ** (i / count) / RATE
            filtered += v["tone"] * (rng.uniform(-1, 1) - filtered)
            noise = filtered / math.sqrt(v["tone"] / (2 - v["tone"]))
            level = min(1, t / v["attack"]) * math.exp(-v["decay"] * t) * min(1, (count - i) / (0.01 * RATE))
            if v["tremolo"]:
                level *= 0.65 + 0.35 * math.sin(2 * math.pi * v["tremolo"] * t)
            wave_now = WAVES[v["shape"]](phase) * (1 - v["noise"]) + noise * v["noise"] * 0.6
            samples[int(v["begin"] * RATE) + i] += v["loud"] * level * wave_now
    loudest = max(abs(s) for s in samples)
    return [s * 0.8 / loudest for s in samples]


def main(folder):
    os.makedirs(folder, exist_ok=True)
    for seed, (name, voices) in enumerate(SOUNDS.items()):
        with wave.open(os.path.join(folder, name + ".wav"), "wb") as out:
            out.setparams((1, 2, RATE, 0, "NONE", ""))
            out.writeframes(b"".join(struct.pack("<h", int(s * 32767)) for s in mix(voices, seed)))


main(sys.argv[1])

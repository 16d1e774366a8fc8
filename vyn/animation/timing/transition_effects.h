#pragma once

/// How slides come into view, by the numbers of scripts. Variants of an effect count on from it, in the order told here.
namespace TransitionEffect {
enum Id {
    None = 0,
    Cut = 257,
    CutThroughBlack = 258,
    Random = 513,
    Blinds = 769, ///< horizontal, vertical
    Checkerboard = 1025, ///< across, down
    Cover = 1281, ///< left, up, right, down; left up, right up, left down, right down
    Dissolve = 1537,
    FadeThroughBlack = 1793,
    Uncover = 2049, ///< like Cover
    RandomBars = 2305, ///< horizontal, vertical
    Strips = 2565, ///< left up, right up, left down, right down
    Wipe = 2817, ///< left, up, right, down
    BoxOut = 3073,
    BoxIn = 3074,
    Split = 3585, ///< horizontal out, horizontal in, vertical out, vertical in
    Circle = 3845,
    Diamond = 3846,
    Comb = 3847, ///< horizontal, vertical
    FadeSmoothly = 3849,
    Newsflash = 3850,
    Plus = 3851,
    Push = 3852, ///< down, left, right, up
    Wedge = 3856,
    Wheel = 3857, ///< 1, 2, 3, 4 and 8 spokes
    LastInOldFiles = Wheel + 4,
    WheelBackwards = 3862,
    Vortex = 3863, ///< left, up, right, down
    Ripple = 3867, ///< from the centre, then from the corners
    Glitter = 3872, ///< diamonds left, up, right, down; then hexagons
    Gallery = 3880, ///< left, right
    Conveyor = 3882, ///< left, right
    Doors = 3884, ///< vertical, horizontal
    Window = 3886, ///< vertical, horizontal
    Warp = 3888, ///< in, out
    FlyThrough = 3890, ///< in, out; then with a bounce
    Reveal = 3894, ///< left, right
    RevealThroughBlack = 3896, ///< left, right
    Honeycomb = 3898,
    FerrisWheel = 3899, ///< left, right
    Switch = 3901, ///< left, right
    Flip = 3905, ///< left, right
    Flash = 3909,
    Shred = 3910, ///< strips in, out; then rectangles
    Cube = 3914, ///< left, up, right, down; then with the contents only
    Room = 3922, ///< like Cube
    Pan = 3930, ///< left, up, right, down
    FallOver = 3934, ///< left, right
    Drape = 3936, ///< left, right
    Curtains = 3938,
    Wind = 3939, ///< right, left
    Prestige = 3941,
    Fracture = 3942,
    Crush = 3943,
    PeelOff = 3944, ///< left, right
    CurlPage = 3946, ///< left, right
    TurnPage = 3948, ///< left, right
    PaperPlane = 3950, ///< left, right
    Origami = 3952, ///< left, right
    Morph = 3954, ///< objects, words, characters
};
}

/// What stands on both slides moves from its old place to the new one.
constexpr bool isMorph(int effect)
{
    return effect >= TransitionEffect::Morph && effect <= TransitionEffect::Morph + 2;
}

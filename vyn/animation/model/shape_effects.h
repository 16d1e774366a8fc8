#pragma once
class SlideTiming;

/// Gives a shape the animations of another one, in the same order and with the same triggers, after those that it has.
/// `from` and `to` may be the same. How many effects came.
int copyShapeEffects(const SlideTiming &from, unsigned shape, SlideTiming *to, unsigned copy);

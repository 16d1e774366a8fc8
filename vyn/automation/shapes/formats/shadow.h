#pragma once
#include "core/drawing/effect.h"

/// The shadow among some effects, whichever kind it is: at most one shows. Lengths in EMU.
struct Shadow {
    enum Kind { None, Outer, Inner, Preset };

    /// Where there is none: the shadow that a shape gets first.
    explicit Shadow(const drawing::EffectList &effects);
    /// Writes back what changed, and keeps what this structure doesn't know, such as a skew.
    void store(drawing::EffectList &effects) const;
    static void remove(drawing::EffectList &effects);

    double offsetX() const;
    double offsetY() const;
    void setOffset(double x, double y);
    /// Ready-made ones have neither blur nor size of their own.
    void becomeFree() { kind = kind == Preset ? Outer : kind; }

    Kind kind = None;
    drawing::Color color;
    double blur = 0, distance = 0;
    drawing::PositiveFixedAngle direction;
    double scale = 1; ///< of an outer shadow
    bool rotateWithShape = true;
};

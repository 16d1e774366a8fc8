#pragma once

void registerTimingRoot();
void registerEffectKeeper();

/// Slides have animations, which follow changes of their texts. Once, by registerParts().
inline void initAnimationEngine()
{
    registerTimingRoot();
    registerEffectKeeper();
}

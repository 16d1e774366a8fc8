/*
 * Holds the one registered keeper; a later registration replaces it.
 */
#include "vyn/model/document/animation_keeper.h"

static AnimationKeeper *s_keeper;

AnimationKeeper *animationKeeper()
{
    return s_keeper;
}

void setAnimationKeeper(AnimationKeeper *keeper)
{
    s_keeper = keeper;
}

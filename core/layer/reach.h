#pragma once

/// How many times as far as a mouse people may be off the small thing that they press: a finger hides it. Views tell.
inline double &reachOfPointer()
{
    static double times = 1;
    return times;
}

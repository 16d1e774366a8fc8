/*
 * Keeps the one table of window makers that the program shares.
 */
#include "vyn/application/windows/window_makers.h"

WindowMakers &windowMakers()
{
    static WindowMakers makers;
    return makers;
}

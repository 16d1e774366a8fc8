/*
 * Keeps the one set of window tools that the program shares.
 */
#include "vyn/application/windows/window_tools.h"

WindowTools &WindowTools::get()
{
    static WindowTools tools;
    return tools;
}

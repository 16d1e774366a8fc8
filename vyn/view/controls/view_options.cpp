/*
 * Holds the one set of options, made with its defaults on first use.
 */
#include "vyn/view/controls/view_options.h"

ViewOptions &ViewOptions::get()
{
    static ViewOptions options;
    return options;
}

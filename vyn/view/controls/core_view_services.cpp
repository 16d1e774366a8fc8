/*
 * Makes the one ViewTools, its function pointers null until set.
 */
#include "vyn/view/controls/core_view_services.h"

ViewTools &ViewTools::get()
{
    static ViewTools tools;
    return tools;
}

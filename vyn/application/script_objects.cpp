/*
 * Holds the one shared table of makers, created on first use.
 */
#include "vyn/application/script_objects.h"

ScriptObjects &scriptObjects()
{
    static ScriptObjects makers;
    return makers;
}

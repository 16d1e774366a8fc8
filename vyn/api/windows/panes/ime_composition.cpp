/*
 * Answers NotHandled to each IME message and ignores its arguments.
 */
#include "vyn/api/windows/panes/pane.h"

HRESULT KVPane::handleIme(ULONG, ZVALUE, ZVALUE)
{
    return NotHandled;
}

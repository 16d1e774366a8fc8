/*
 * Turns a script error's number into an HRESULT: 1004 gives 0x800A03EC.
 */
#include "core/runtime/script_errors.h"

static thread_local ScriptError t_last;

HRESULT _zav_Error_Return(const ScriptError *error)
{
    if (!error)
        return E_FAIL;
    t_last = *error;
    return HRESULT(0x800A0000u + uint32_t(error->number & 0xFFFF));
}

// How the program reaches the player of slide shows.
#include "modules/player/player_control.h"

#define ENTRY extern "C" __attribute__((visibility("default")))

/// Called before every show.
ENTRY HRESULT _pl_Initialize()
{
    return S_OK;
}

ENTRY HRESULT _pl_CreatePlayerControl(IKPlayParameter *parameters, int, IKPlayerControl **out)
{
    if (!parameters || !out)
        return E_INVALIDARG;
    *out = zbase::KComObject<KPlayerControl>::create();
    return S_OK;
}

ENTRY void _pl_Terminate() { }

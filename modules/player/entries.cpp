// How the program reaches the player of slide shows.
#include "core/base/module_loader.h"
#include "modules/player/media_graph.h"
#include "modules/player/player_control.h"
#include "modules/player/sound_player.h"
#include "vyn/animation/timing/sounds.h"

/// Called before every show.
MODULE_ENTRY HRESULT _pl_Initialize()
{
    return S_OK;
}

MODULE_ENTRY HRESULT _pl_CreatePlayerControl(IKPlayerCtrlPara *parameters, int, IKPlayerControl **out)
{
    if (!parameters || !out)
        return E_INVALIDARG;
    *out = zbase::KComObject<KPlayerControl>::create();
    return S_OK;
}

// The graph is handed out after init has given it a player, so a caller can use it at once.
MODULE_ENTRY HRESULT _pl_CreateMediaGraph(const MediaRequest *request, IKMediaGraph **out)
{
    // A request without a medium is refused here, because init asks the medium for its data and
    // kind without a test of its own.
    if (!request || !request->medium || !out)
        return E_INVALIDARG;
    auto *graph = zbase::KComObject<KMediaGraph>::create();
    graph->init(*request);
    *out = graph;
    return S_OK;
}

// Takes the picture at cut.start, counted in the whole medium, not at zero. Request, medium and
// picture must not be null.
MODULE_ENTRY void _pl_FirstPicture(const MediaRequest *request, QImage *picture)
{
    *picture = pictureOfFilm(PlayedMedium(request->medium, request->folder), qint64(request->settings.cut.start));
}

/// For previews in the editing window.
MODULE_ENTRY void _pl_PlaySound(const KEzuSoundEffect *sound)
{
    SoundPlayer::preview(*sound);
}

MODULE_ENTRY void _pl_Terminate()
{
    SoundPlayer::shutDown();
}

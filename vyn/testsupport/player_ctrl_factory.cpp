/*
 * Starts the slide show of a presentation, gives its view a fixed size and hands out the player.
 */
#include "vyn/testsupport/player_ctrl_factory.h"

#include "core/layer/view.h"
#include "vyn/api/interfaces/player.h"
#include "vyn/api/interfaces/presentation_info.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/windows/show/slide_show_windows.h"

namespace vyncore_unit_test {

// Another kind of presentation leaves null here, which createPlayerCtrl() answers with E_FAIL.
PlayerCtrlFactory::PlayerCtrlFactory(zbase::tv_stdptr<IKPresentationInfo> presentationInfo)
    : m_presentation(dynamic_cast<KVPresentation *>(presentationInfo.get()))
{
}

PlayerCtrlFactory::~PlayerCtrlFactory()
{
    // If the presentation has another player by now, that show isn't ours to end. m_player is set
    // only after a good start, so m_presentation can't be null behind the first test.
    if (m_player && m_player.get() == m_presentation->player())
        m_presentation->ExitSlideShow();
}

long PlayerCtrlFactory::createPlayerCtrl()
{
    constexpr int Width = 1024, Height = 768;
    if (!m_presentation)
        return E_FAIL;
    const HRESULT result = m_presentation->StartSlideShow(0);
    if (result != S_OK)
        return result;
    m_player = m_presentation->player();
    vynoldapi::SlideShowWindow *window = m_presentation->showWindows()->activeWindow();
    window->GetActiveShowView()->SetClientSize(Width, Height);
    return S_OK;
}

zbase::tv_stdptr<IKPlayerControl> PlayerCtrlFactory::playerControl() const
{
    return m_player;
}

}

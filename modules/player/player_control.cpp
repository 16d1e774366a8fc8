/*
 * Leads one show through a fixed row of states. prepare, createView, windowReady and play have to
 * come in this order, and a call out of turn fails without changing the state. stop works in every
 * state and ends in one that no other call leads out of.
 */
#include "modules/player/player_control.h"

#include "modules/player/show_view.h"

KPlayerControl::KPlayerControl() = default;

KPlayerControl::~KPlayerControl()
{
    stop();
}

HRESULT KPlayerControl::advance(State from, State to)
{
    if (m_state != from)
        return E_FAIL;
    m_state = to;
    return S_OK;
}

HRESULT KPlayerControl::prepare()
{
    return advance(Made, Prepared);
}

HRESULT KPlayerControl::createView(int kind, IKPlayParameter *parameter, vynoldapi::SlideShowView **out)
{
    if (!parameter || !out)
        return E_INVALIDARG;
    if (kind != ShowView && kind != ReadingPlayer && kind != PreviewPlayer)
        return E_NOTIMPL;
    const auto show = zbase::queryInterface<IKPlayerCtrlPara>(parameter);
    if (m_state != Prepared || !show)
        return E_FAIL;
    m_view.attach(zbase::KComObject<KShowView>::create());
    const HRESULT result = m_view->init(show.get());
    if (FAILED(result)) {
        // The state is still Prepared, so createView may be tried again, while windowReady fails
        // as long as there is no view.
        m_view.reset();
        return result;
    }
    *out = m_view.get();
    (*out)->AddRef();
    return S_OK;
}

HRESULT KPlayerControl::windowReady()
{
    return m_view ? advance(Prepared, Ready) : E_FAIL;
}

HRESULT KPlayerControl::showReady()
{
    return m_state == Ready ? S_OK : E_FAIL;
}

HRESULT KPlayerControl::play(int)
{
    const HRESULT result = advance(Ready, Playing);
    if (SUCCEEDED(result))
        m_view->play();
    return result;
}

HRESULT KPlayerControl::stop()
{
    m_state = Ended;
    if (m_view)
        m_view->stop();
    m_view.reset();
    return S_OK;
}

/*
 * Lends a pane to a running show: between attachShowView() and detachShowView() input, commands,
 * services and drops go to the show, otherwise mostly to KVPane. The size is remembered even
 * without a show, so that one attached later can be told of it.
 */
#include "vyn/application/windows/panes/show_pane.h"

#include "core/paint/painter_ext.h"
#include "vyn/api/interfaces/player.h"
#include "vyn/api/interfaces/show.h"

void KPodiumShowPane::attachShowView(vynoldapi::SlideShowView *show, IViewEvent *input)
{
    m_show = show;
    m_input = input;
    // A page that was shown before gets no new size.
    if (m_input && !m_size.isEmpty())
        m_input->OnSecondEvent(ClientSizeChanged, m_size.width(), m_size.height());
}

// From here on the getters fall back to KVPane, and commands return NotHandled.
void KPodiumShowPane::detachShowView()
{
    m_input.reset();
    m_show.reset();
}

void KPodiumShowPane::SetClientSize(int width, int height)
{
    // The new size is stored before anybody hears of it, and an unchanged one stays silent. That
    // is why attachShowView() has to send the size itself.
    if (std::exchange(m_size, QSize(width, height)) == QSize(width, height))
        return;
    if (m_input)
        m_input->OnSecondEvent(ClientSizeChanged, width, height);
    announce(NotifySize);
}

void KPodiumShowPane::GetClientSize(int *width, int *height)
{
    if (width)
        *width = m_size.width();
    if (height)
        *height = m_size.height();
}

IViewEvent *KPodiumShowPane::GetViewEvent()
{
    return m_input ? m_input.get() : KVPane::GetViewEvent();
}

IActionTarget *KPodiumShowPane::GetActionTarget()
{
    return m_show ? m_show->GetActionTarget() : KVPane::GetActionTarget();
}

IZAVDropTargetManager *KPodiumShowPane::GetDropTargetManager()
{
    const auto show = zbase::queryInterface<IKShowProgress>(m_show.get());
    return show ? show->GetDropsOfPane() : KVPane::GetDropTargetManager();
}

HRESULT KPodiumShowPane::GetShownSlide(IUnknown **out)
{
    // The downcast holds because attachShowView() accepts nothing but a SlideShowView.
    auto *show = static_cast<IKVynView *>(m_show ? static_cast<vynoldapi::SlideShowView *>(m_show.get()) : nullptr);
    return show ? show->GetShownSlide(out) : KVPane::GetShownSlide(out);
}

// The show is asked first, so its interfaces hide those of the pane.
HRESULT KPodiumShowPane::QueryService(const GUID &id, void **out)
{
    return m_show && SUCCEEDED(m_show->QueryInterface(id, out)) ? S_OK : KVPane::QueryService(id, out);
}

/// What the show doesn't know goes on to the window.
static HRESULT passedOn(HRESULT result)
{
    return result == E_NOTIMPL ? HRESULT(NotHandled) : result;
}

HRESULT KPodiumShowPane::Get(const GUID *group, ULONG code, void *in, void *out)
{
    return m_show ? passedOn(m_show->GetActionTarget()->Get(group, code, in, out)) : NotHandled;
}

// A command that ends the show may lead to detachShowView(), which drops m_show; the local
// reference lasts until the call has returned.
HRESULT KPodiumShowPane::Exec(const GUID *group, ULONG id, OLECMDEXECOPT option, IDataPump *arguments)
{
    const zbase::tv_stdptr<IKView> show(m_show); // the command may end it
    return show ? passedOn(show->GetActionTarget()->Exec(group, id, option, arguments)) : NotHandled;
}

HRESULT KPodiumShowPane::OnPaint(zpt::PainterExt *painter)
{
    painter->fill(Qt::black);
    return S_OK;
}

/// Until a show comes, the widget tells its size here.
HRESULT KPodiumShowPane::OnSecondEvent(ULONG code, ZVALUE a, ZVALUE b)
{
    // A size with a zero side is skipped, so the last real one remains for attachShowView().
    if (code == ClientSizeChanged && a && b)
        m_size = { int(a), int(b) };
    return S_OK;
}

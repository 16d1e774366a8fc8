/*
 * Runs a show inside a pane of a document window instead of a window of its own. create() chooses
 * the pane through m_document and makes the view for it, and enter() then puts the show into the
 * pane. Place, size and handle are asked of the document window each time, so nothing here has to
 * follow when it moves, and once it is closed most of these calls fail.
 */
#include "vyn/application/windows/show/reading_window.h"

#include "core/base/notify_records.h"
#include "vyn/api/interfaces/player.h"
#include "vyn/application/presentation/show/player_parameters.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/panes/show_pane.h"

// On failure out stays untouched and the local pointer lets go of the new window. On success the
// caller gets a reference of its own.
HRESULT KVReadingFakeShowWindow::create(
    KVPresentation *presentation, IKPlayerControl *player, KPlayerCtrlPara *parameter, KVSlideShowWindow **out)
{
    const auto window = zbase::adoptPtr(zbase::KComObject<KVReadingFakeShowWindow>::create());
    HRESULT result = window->m_document.choose(presentation, ReadingView);
    if (FAILED(result))
        return result;
    KVDocumentWindow *document = window->m_document.window();
    // The pane has to be in the parameter before init(), which passes the parameter on to the
    // player to create the view.
    parameter->setPane(window->m_document.pane());
    int x = 0, y = 0, width = 0, height = 0;
    document->GetPosition(&x, &y);
    document->GetSize(&width, &height);
    result = window->init(
        presentation, { x, y, width, height }, InDocument, IKPlayerControl::ReadingPlayer, player, parameter);
    if (FAILED(result))
        return result;
    *out = window.get();
    (*out)->AddRef();
    return S_OK;
}

// The show's own view event becomes the input of the pane, where the base class has a podium
// created for the speaker.
HRESULT KVReadingFakeShowWindow::enter()
{
    auto *show = static_cast<vynoldapi::SlideShowView *>(static_cast<IKVynView *>(GetActiveShowView()));
    return show ? m_document.enter(show, show->GetViewEvent()) : E_FAIL;
}

// Once the document window is closed, width and height stay as the caller set them.
void KVReadingFakeShowWindow::GetSize(int *width, int *height)
{
    if (m_document.window())
        m_document.window()->GetSize(width, height);
}

void KVReadingFakeShowWindow::GetPosition(int *x, int *y)
{
    if (m_document.window())
        m_document.window()->GetPosition(x, y);
}

// ---- For scripts ----

HRESULT KVReadingFakeShowWindow::get_IsFullScreen(VARIANT_BOOL *result)
{
    return result ? (*result = VARIANT_FALSE, S_OK) : E_INVALIDARG;
}

// The place is that of the document window, which tells it in pixels.
#define PLACE(Name)                                                                                                    \
    HRESULT KVReadingFakeShowWindow::get_##Name(float *result)                                                         \
    {                                                                                                                  \
        KVDocumentWindow *window = m_document.window();                                                                \
        float place = 0;                                                                                               \
        const HRESULT hr = !result ? E_INVALIDARG : window ? window->get_##Name(&place) : E_FAIL;                      \
        return SUCCEEDED(hr) ? points(qRound(place), result) : hr;                                                     \
    }                                                                                                                  \
    HRESULT KVReadingFakeShowWindow::put_##Name(float value)                                                           \
    {                                                                                                                  \
        return m_document.window() ? m_document.window()->put_##Name(float(pixels(value))) : E_FAIL;                   \
    }
// Scripts count in points. At 96 dpi a point is 96 / 72 pixels, so a left edge at 200 pixels reads
// as 150, and putting 150 moves the window to 200. A null result gives E_INVALIDARG, a closed
// window E_FAIL.
PLACE(Left)
PLACE(Top)
PLACE(Width)
PLACE(Height)
#undef PLACE

HRESULT KVReadingFakeShowWindow::get_HWND(int32_t *result)
{
    if (!result)
        return E_INVALIDARG;
    KVDocumentWindow *window = m_document.window();
    if (!window)
        return E_FAIL;
    // This show has no widget, so the handle is that of the document window, asked for by a
    // notification.
    zavGetHWndNotify question(static_cast<vynoldapi::DocumentWindow *>(window));
    window->FireCoreNotify(&question);
    *result = int32_t(question.window);
    return S_OK;
}

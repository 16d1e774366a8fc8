#include "vyn/application/windows/show/reading_window.h"

#include "core/base/notify_records.h"
#include "vyn/api/interfaces/player.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/show/player_parameters.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/document_windows.h"
#include "vyn/application/windows/panes/show_pane.h"
#include "vyn/application/windows/views/view_pages.h"

HRESULT KVReadingFakeShowWindow::create(
    KVPresentation *presentation, IKPlayerControl *player, KPlayerCtrlPara *parameter, KVSlideShowWindow **out)
{
    KVDocumentWindows *windows = presentation->documentWindows();
    auto *document = static_cast<KVDocumentWindow *>(windows ? windows->activeWindow() : nullptr);
    if (!document || !document->ensureViewPage(ViewPage::Reading))
        return E_FAIL;
    const auto window = zbase::adoptPtr(zbase::KComObject<KVReadingFakeShowWindow>::create());
    window->m_document = document;
    parameter->setPane(window->pane());
    int x = 0, y = 0, width = 0, height = 0;
    document->GetPosition(&x, &y);
    document->GetSize(&width, &height);
    const HRESULT result = window->init(
        presentation, { x, y, width, height }, InDocument, IKPlayerControl::ReadingPlayer, player, parameter);
    if (FAILED(result))
        return result;
    *out = window.get();
    (*out)->AddRef();
    return S_OK;
}

void KVReadingFakeShowWindow::_OnDestroy()
{
    m_document.reset();
    KVSlideShowWindow::_OnDestroy();
}

KPodiumShowPane *KVReadingFakeShowWindow::pane() const
{
    return m_document && !m_document->IsDestroyed()
        ? static_cast<KPodiumShowPane *>(m_document->findPaneByKind(ReadingView))
        : nullptr;
}

HRESULT KVReadingFakeShowWindow::enter()
{
    auto *show = static_cast<vynoldapi::SlideShowView *>(static_cast<IKVynView *>(GetActiveShowView()));
    KPodiumShowPane *reader = pane();
    if (!reader || !show)
        return E_FAIL;
    // Before the page is shown: it takes its input when it comes up.
    reader->attachShowView(show, show->GetViewEvent());
    int32_t before = ViewType::Normal;
    m_document->get_ViewType(&before);
    m_before = before;
    return m_document->showViewType(ViewType::Reading);
}

void KVReadingFakeShowWindow::leave()
{
    if (KPodiumShowPane *reader = pane()) {
        m_document->showViewType(m_before);
        reader->detachShowView();
    }
}

// ---- For scripts ----

HRESULT KVReadingFakeShowWindow::get_IsFullScreen(VARIANT_BOOL *result)
{
    return result ? (*result = VARIANT_FALSE, S_OK) : E_INVALIDARG;
}

// The place is that of the document window.
#define PLACE(Name)                                                                                                    \
    HRESULT KVReadingFakeShowWindow::get_##Name(float *result)                                                         \
    {                                                                                                                  \
        return !result ? E_INVALIDARG : m_document ? m_document->get_##Name(result) : E_FAIL;                          \
    }                                                                                                                  \
    HRESULT KVReadingFakeShowWindow::put_##Name(float value)                                                           \
    {                                                                                                                  \
        return m_document ? m_document->put_##Name(value) : E_FAIL;                                                    \
    }
PLACE(Left)
PLACE(Top)
PLACE(Width)
PLACE(Height)
#undef PLACE

HRESULT KVReadingFakeShowWindow::get_HWND(int32_t *result)
{
    if (!result)
        return E_INVALIDARG;
    if (!m_document)
        return E_FAIL;
    zavGetHWndNotify question(static_cast<vynoldapi::DocumentWindow *>(m_document.get()));
    m_document->FireCoreNotify(&question);
    *result = int32_t(question.window);
    return S_OK;
}

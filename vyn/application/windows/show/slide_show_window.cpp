/*
 * Represents a running show to the application and to scripts: its view, caption, place, state and
 * bars. The static creators build the object and init() ties it to the presentation and lets the
 * player make the view; enter() then fills the speaker's pane if one was chosen. Setters store a
 * value and announce it, and a few questions, such as whether the window is active, are themselves
 * notifications answered by a listener. After _OnDestroy() the presentation is null, which methods
 * test before they use it.
 */
#include "vyn/application/windows/show/slide_show_window.h"

#include "core/base/notify_records.h"
#include "core/base/share.h"
#include "core/layer/view.h"
#include "core/runtime/texts.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/application/application.h"
#include "vyn/api/interfaces/player.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/document_windows.h"
#include "vyn/application/windows/front.h"
#include "vyn/application/windows/panes/show_pane.h"

#include <QGuiApplication>
#include <QScreen>

using zbase::tv_stdptr;

// Falls back to the first view as long as none has been made active.
vynoldapi::SlideShowView *KVSlideShowViews::activeView()
{
    vynoldapi::SlideShowView *active = activeItemAs();
    return active ? active : itemAt(0);
}

// The caller receives its own reference, since the local pointer gives up its one at the end. On
// failure out is not written.
HRESULT KVSlideShowWindow::create(KVPresentation *presentation, const QRect &place, IKPlayerControl *player,
    IKPlayParameter *parameter, KVSlideShowWindow **out, Kind kind)
{
    const auto window = zbase::adoptPtr(zbase::KComObject<KVSlideShowWindow>::create());
    window->m_kind = kind;
    const HRESULT result = window->init(presentation, place, FullScreen, IKPlayerControl::ShowView, player, parameter);
    if (FAILED(result))
        return result;
    *out = window.get();
    (*out)->AddRef();
    return S_OK;
}

// Plays within a given pane, so the state is InDocument and the size goes straight to the view
// instead of waiting for a layout.
HRESULT KVSlideShowWindow::createPreview(KVPresentation *presentation, IKVynView *pane, const QRect &place,
    IKPlayerControl *player, IKPlayParameter *parameter, KVSlideShowWindow **out)
{
    const auto window = zbase::adoptPtr(zbase::KComObject<KVSlideShowWindow>::create());
    const HRESULT result = window->init(presentation, place, InDocument, IKPlayerControl::PreviewPlayer, player, parameter);
    if (FAILED(result))
        return result;
    window->m_kind = PreviewShow;
    window->m_previewPane = pane;
    // It plays before its widget has been laid out.
    window->m_views->activeView()->SetClientSize(place.width(), place.height());
    *out = window.get();
    (*out)->AddRef();
    return S_OK;
}

// Nodes are created from the top down: this window under the presentation, the list of views under
// the window, and then the view. The caller must give the object up when this fails.
HRESULT KVSlideShowWindow::init(KVPresentation *presentation, const QRect &place, State state, int viewKind,
    IKPlayerControl *player, IKPlayParameter *parameter)
{
    _Create(presentation->application(), presentation);
    m_presentation = presentation;
    // Remembers where the show was started. That window may close during the show, so home() looks
    // it up in the list before handing it out.
    m_home = presentation->documentWindows()->activeWindow();
    m_position = place.topLeft();
    m_size = place.size();
    m_windowState = state;
    m_views.attach(zbase::KComObject<KVSlideShowViews>::create());
    m_views->_Create(GetApplication(), static_cast<vynoldapi::SlideShowWindow *>(this));

    tv_stdptr<vynoldapi::SlideShowView> view;
    const HRESULT result = player->createView(viewKind, parameter, view.put());
    if (FAILED(result)) {
        // Without a view the window is of no use, so it is destroyed here and the caller gets the
        // player's error.
        Destroy();
        return result;
    }
    view->objectNode()->_Create(GetApplication(), static_cast<vynoldapi::SlideShowWindow *>(this));
    m_views->addItem(view.get());

    zbase::tv_bstr name;
    presentation->GetName(name.put());
    // A presentation named Plan gives a caption that ends in [Plan].
    m_caption = NamedText("Qiv Presentation Slide Show - ").text() + QLatin1Char('[') + name.toQString() + QLatin1Char(']');
    return S_OK;
}

// Without a chosen pane there is nothing to fill, and that counts as success. Otherwise the show
// must offer IKShowProgress, which creates the podium that serves as input of the pane.
HRESULT KVSlideShowWindow::enter()
{
    vynoldapi::SlideShowView *show = m_views->activeView();
    const auto progress = zbase::queryInterface<IKShowProgress>(show);
    if (!m_document.pane())
        return S_OK;
    tv_stdptr<IViewEvent> podium;
    const HRESULT result = progress ? progress->CreatePodium(m_document.pane(), podium.put()) : E_FAIL;
    return FAILED(result) ? result : m_document.enter(show, podium.get());
}

IKVynWindow *KVSlideShowWindow::GetDeskWindow()
{
    return m_document.window();
}

// Front forgets the window first, while it is still whole. With m_presentation null, bar() creates
// no new bars and home() returns null.
void KVSlideShowWindow::_OnDestroy()
{
    Front::get().remove(this);
    m_views.reset();
    m_countDown.reset();
    m_rehearsal.reset();
    m_previewPane.reset();
    m_timer.reset();
    m_presentation = nullptr;
}

void KVSlideShowWindow::announce(int code)
{
    zavNotify notify(code, static_cast<vynoldapi::SlideShowWindow *>(this));
    FireCoreNotify(&notify);
}

// Creates a bar when it is first asked for and announces it that once. The bar is held before the
// announcement, so a listener that asks for it gets the same one instead of starting another.
// After _OnDestroy() the result is null.
template <class Bar> Bar *KVSlideShowWindow::bar(tv_stdptr<Bar> &held, int code)
{
    if (!held && m_presentation) {
        held.attach(zbase::KComObject<Bar>::create());
        held->_Create(GetApplication(), static_cast<vynoldapi::SlideShowWindow *>(this));
        announce(code);
    }
    return held.get();
}

IKCountDownToolBar *KVSlideShowWindow::GetCountDownToolBar()
{
    return bar(m_countDown, NotifyCountDownBar);
}

IKRehearsalToolBar *KVSlideShowWindow::GetRehearsalToolBar()
{
    return bar(m_rehearsal, NotifyShowRehearsalBar);
}

void KVSlideShowWindow::SetSize(int width, int height)
{
    // Stored first and announced only on a real change, so a widget that reports back the size it
    // was given starts no endless exchange.
    if (std::exchange(m_size, QSize(width, height)) != QSize(width, height))
        announce(NotifySize);
}

void KVSlideShowWindow::GetSize(int *width, int *height)
{
    if (width)
        *width = m_size.width();
    if (height)
        *height = m_size.height();
}

void KVSlideShowWindow::SetPosition(int x, int y)
{
    if (std::exchange(m_position, QPoint(x, y)) != QPoint(x, y))
        announce(NotifyPosition);
}

void KVSlideShowWindow::GetPosition(int *x, int *y)
{
    if (x)
        *x = m_position.x();
    if (y)
        *y = m_position.y();
}

void KVSlideShowWindow::SetDisplayState(int state)
{
    if (std::exchange(m_displayState, state) != state)
        announce(NotifyVisible);
}

void KVSlideShowWindow::SetWindowState(int state)
{
    if (std::exchange(m_windowState, state) != state)
        announce(NotifyWindowState);
}

IKDocument *KVSlideShowWindow::GetPresentation()
{
    return m_presentation;
}

IKView *KVSlideShowWindow::GetActiveView()
{
    return m_views ? m_views->activeView() : nullptr;
}

// The window the show was started from, or the active one once that has left the list. The old
// pointer is only compared, not followed, until it has been found there.
vynoldapi::DocumentWindow *KVSlideShowWindow::home() const
{
    const KVDocumentWindows *all = m_presentation ? m_presentation->documentWindows() : nullptr;
    return !all ? nullptr : all->indexOf(m_home) < 0 ? all->activeWindow() : m_home;
}

IKMainWindow *KVSlideShowWindow::GetMainWindow()
{
    vynoldapi::DocumentWindow *document = home();
    return document ? document->GetMainWindow() : nullptr;
}

// An empty caption gives way to the name of the presentation.
HRESULT KVSlideShowWindow::GetCaption(BSTR *out)
{
    if (m_caption.isEmpty())
        return m_presentation ? m_presentation->GetName(out) : E_FAIL;
    *out = bstrFrom(m_caption);
    return S_OK;
}

// Announces in every case, even if the text is the same as before.
HRESULT KVSlideShowWindow::SetCaption(const WCHAR *text)
{
    m_caption = toQString(text);
    zavVynSldShowWinCaptionChangedNotify notify(static_cast<vynoldapi::SlideShowWindow *>(this), m_caption);
    FireCoreNotify(&notify);
    return S_OK;
}

// Created on first use and kept until _OnDestroy().
ITimer *KVSlideShowWindow::GetTimer()
{
    if (!m_timer)
        _zav_CreateTimer(static_cast<vynoldapi::SlideShowWindow *>(this), m_timer.put());
    return m_timer.get();
}

void KVSlideShowWindow::GetAuxPair(int *a, int *b)
{
    if (a)
        *a = 0;
    if (b)
        *b = 0;
}

// The window keeps no active flag; whoever handles the notification fills in the answer.
BOOL KVSlideShowWindow::QueryActive()
{
    zavVynGetActiveNotify question(static_cast<vynoldapi::SlideShowWindow *>(this));
    FireCoreNotify(&question);
    return question.answer;
}

// ---- For scripts ----

static double dotsPerPoint()
{
    // 72 points are an inch, so 96 dpi, also assumed without a screen, give 1.33 pixels per point.
    const QScreen *screen = QGuiApplication::primaryScreen();
    return (screen ? screen->logicalDotsPerInch() : 96) / 72;
}

// At 96 dpi 200 pixels become 150 points.
HRESULT KVSlideShowWindow::points(int pixels, float *result)
{
    if (!result)
        return E_INVALIDARG;
    *result = float(pixels / dotsPerPoint());
    return S_OK;
}

// Bounded before rounding, so that a huge value from a script still fits an int: at 96 dpi 1000000
// points end at 100000 pixels. Rounding loses a little: 100 points give 133 pixels, which read
// back as 99.75.
int KVSlideShowWindow::pixels(float points)
{
    return qRound(qBound(-100000.0, points * dotsPerPoint(), 100000.0));
}

HRESULT KVSlideShowWindow::get_View(vynoldapi::SlideShowView **result)
{
    return zbase::share(m_views ? m_views->activeView() : nullptr, result);
}

HRESULT KVSlideShowWindow::get_Presentation(vynoldapi::_Presentation **result)
{
    return zbase::share(forScripts(m_presentation), result);
}

HRESULT KVSlideShowWindow::get_IsFullScreen(VARIANT_BOOL *result)
{
    if (!result)
        return E_INVALIDARG;
    *result = m_windowState == FullScreen ? VARIANT_TRUE : VARIANT_FALSE;
    return S_OK;
}

HRESULT KVSlideShowWindow::get_Active(VARIANT_BOOL *result)
{
    if (!result)
        return E_INVALIDARG;
    *result = QueryActive() ? VARIANT_TRUE : VARIANT_FALSE;
    return S_OK;
}

// The show comes to the front first and the desk window last, so that the latter ends up with the
// keys. The notification is sent only if the show is not active yet.
HRESULT KVSlideShowWindow::Activate()
{
    Front::get().bring(this);
    if (!QueryActive())
        announce(NotifyShowActivate);
    if (IKVynWindow *desk = GetDeskWindow()) // the speaker gets the keys
        Front::get().bringWithMainWindow(desk);
    return S_OK;
}

// The presentation ends the show, not this window; after _OnDestroy() there is none and the call
// fails.
HRESULT KVSlideShowWindow::ExitShow()
{
    return m_presentation ? m_presentation->ExitSlideShow() : E_FAIL;
}

HRESULT KVSlideShowWindow::get_HWND(int32_t *result)
{
    if (!result)
        return E_INVALIDARG;
    *result = int32_t(m_handle);
    return S_OK;
}

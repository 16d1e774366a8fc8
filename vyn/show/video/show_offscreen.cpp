/*
 * Runs a slide show without a window and paints it into an image, while its caller moves the time
 * on. start() makes the parameters, the player and the window in that order, as the later ones are
 * built from the earlier, and then sets the object itself as the clock of the view's timer. After
 * that repeat() feeds in what a speaker does and requestFrame() lets time pass, while Changes
 * notes whether the view wants to be painted again. stopPlay() takes everything down, and the
 * destructor calls it too.
 */
#include "vyn/show/video/show_offscreen.h"

#include "core/base/notify_sink.h"
#include "core/paint/painter_ext.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/show/player_module.h"
#include "vyn/application/presentation/show/player_parameters.h"
#include "vyn/application/windows/show/slide_show_window.h"
#include "vyn/view/printing/print_agent.h"

namespace {

// Settings that hold for a film whatever the presentation says: no loop, and slides that advance
// by hand, so that the show goes on through the inputs it is given.
class FilmParameters : public KPlayerCtrlPara, public IKFilmPara {
    Z_MAP_BEGIN(FilmParameters)
    Z_ITEM(IKPlayerCtrlPara)
    Z_ITEM(IKPlayParameter)
    Z_ITEM(IKFilmPara)
    Z_MAP_END
public:
    HRESULT setup(KVPresentation *presentation, FilmedMedia *media, const QString &folder)
    {
        m_media = media;
        m_folder = folder;
        return KPlayerCtrlPara::setup(presentation);
    }
    FilmedMedia *GetMedia() override { return m_media; }
    /// Its own: another show of the presentation may run. The show lets go of us when it ends.
    void setWindow(KVSlideShowWindow *window) { m_window = zbase::tv_stdptr<vynoldapi::SlideShowWindow>(window); }
    HRESULT QueryObject(const GUID &id, void **out) override
    {
        // Only the window is answered here. Until setWindow() has been called the answer is
        // E_NOINTERFACE, not the window of some other show.
        if (id != iidOf<vynoldapi::SlideShowWindow>())
            return KPlayerCtrlPara::QueryObject(id, out);
        return m_window ? m_window->QueryInterface(id, out) : E_NOINTERFACE;
    }
    bool IsLoopUntilStopped() override { return false; }
    int GetAdvanceMode() override { return ByHand; }
    int GetShowType() override { return BySpeaker; }
    bool ShowsWithoutNarration() override { return false; } // nobody speaks over a film
    QString GetDocumentPath() override { return m_folder.isEmpty() ? KPlayerCtrlPara::GetDocumentPath() : m_folder + QLatin1Char('/'); }

protected:
    FilmParameters() = default;
    virtual ~FilmParameters() = default;

private:
    FilmedMedia *m_media = nullptr;
    QString m_folder;
    zbase::tv_stdptr<vynoldapi::SlideShowWindow> m_window;
};

}

class KxVynShowOffscreen::Changes : public KxViewCoreNotify {
public:
    explicit Changes(IKView *view)
        : KxViewCoreNotify(view, nullptr)
    {
    }
    // True from the start, so that the first getCurrentSurface() paints although nothing has been
    // invalidated yet.
    bool isDirty = true;

protected:
    bool dispatch(zavNotify *notify) override
    {
        // Added to what is there: a later notice of another kind must not wipe out a change that
        // hasn't been painted.
        isDirty |= notify->code == NotifyInvalidate;
        return true;
    }
};

KxVynShowOffscreen::KxVynShowOffscreen() = default;

KxVynShowOffscreen::~KxVynShowOffscreen()
{
    // Does no harm after an earlier stopPlay(), which leaves each pointer empty.
    stopPlay();
}

HRESULT KxVynShowOffscreen::start(KVPresentation *presentation, const QSize &size, FilmedMedia *media, const QString &folder)
{
    const auto parameters = zbase::adoptPtr(zbase::KComObject<FilmParameters>::create());
    HRESULT result = parameters->setup(presentation, media, folder);
    // Each step runs only when those before it went well, so result keeps the first failure. What
    // was made until then is let go by stopPlay().
    if (SUCCEEDED(result))
        result = createPlayerControl(parameters.get(), false, m_player.put());
    if (SUCCEEDED(result))
        result = m_player->prepare();
    if (SUCCEEDED(result))
        result = KVSlideShowWindow::create(presentation, QRect(QPoint(), size), m_player.get(), parameters.get(), m_window.put(), KVSlideShowWindow::OffscreenShow);
    if (FAILED(result))
        return result;
    // The window was itself made with these parameters, so they can learn of it only now.
    parameters->setWindow(m_window.get());
    m_view = static_cast<IKVynView *>(m_window->GetActiveShowView());
    // From here on the timer calls startClock() and stopClock(), which keep the id of the running
    // timer in m_clock, or -1.
    m_view->GetTimer()->setClock(this);
    m_view->SetClientSize(size.width(), size.height());
    m_changes = std::make_unique<Changes>(m_view);
    m_surface = QImage(size, QImage::Format_RGB32);
    m_surface.fill(Qt::black);
    return S_OK;
}

HRESULT KxVynShowOffscreen::repeat(const ShowInput &input)
{
    const auto show = zbase::queryInterface<IKShowProgress>(m_view);
    return show ? show->Repeat(input) : E_FAIL;
}

void KxVynShowOffscreen::invalidate()
{
    if (m_changes)
        m_changes->isDirty = true;
}

IKWindow *KxVynShowOffscreen::window() const
{
    return m_window.get();
}

const QImage &KxVynShowOffscreen::getCurrentSurface()
{
    // The mark is cleared before painting, so that a change noted during OnPaint() leads to
    // another painting next time.
    if (m_changes && std::exchange(m_changes->isDirty, false)) {
        zpt::PainterExt painter(&m_surface);
        m_view->GetViewEvent()->OnPaint(&painter);
        paintWatermark(m_surface.size(), &painter);
    }
    return m_surface;
}

void KxVynShowOffscreen::requestFrame(int stepTime)
{
    // While no timer runs, nothing on the slide moves, and the step is passed over.
    if (m_view && m_clock >= 0)
        m_view->GetViewEvent()->OnEvent(TimerExpired, ZVALUE(m_clock), stepTime);
}

void KxVynShowOffscreen::stopPlay()
{
    // The view belongs to the window. What listens to it, and its timer's tie to this object, must
    // be gone before Destroy() below.
    if (m_view)
        m_view->GetTimer()->setClock(nullptr);
    m_view = nullptr;
    m_changes.reset();
    if (m_player)
        m_player->stop();
    m_player.reset();
    if (m_window)
        m_window->Destroy();
    m_window.reset();
}

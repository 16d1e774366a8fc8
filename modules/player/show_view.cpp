/*
 * Runs a slide show in its view: paints the slide, its transition or the closing words, and
 * follows edits of the document meanwhile. init() collects what the show offers and sets up the
 * timers, and stop() gives it back, after which most calls fail or do nothing. A change of the
 * document drops outdated pictures at once and queues the rest of the work, which finds the
 * slide's place again and has it painted anew. When nothing moves, a timer of zero length makes
 * the neighbours' pictures in small pieces. The speaker's pane, the podium, shares the cursor, the
 * coordinates and the repaints.
 */
#include "modules/player/show_view.h"

#include "core/app/speech/speech.h"
#include "core/paint/painter_ext.h"
#include "core/runtime/texts.h"
#include "modules/player/picture_drop.h"
#include "vyn/animation/timing/slide_transition.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/serving/play_file.h"
#include "vyn/application/windows/show/slide_show_windows.h"
#include "vyn/automation/slides/slide_objects.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/slide.h"
#include "vyn/view/images/slide_image_generator.h"
#include "vyn/view/panes/pane_lookups.h"

#include <QCoreApplication>
#include <QHash>
#include <QPointer>
#include <QTime>

#include <algorithm>
#include <limits>

using zbase::tv_stdptr;

/// The document may be edited on another display while its show runs.
class KShowView::DocumentEvents : public zbase::KUnknown<IPresentationEvent> {
public:
    explicit DocumentEvents(KShowView *view)
        : m_view(view)
    {
    }
    // Closing is tested as a bit, but view options only as the whole value: an event that brings
    // other bits along still gets through.
    HRESULT OnPresentationEvent(IPresentationEventHost *, uint32_t event, ZVALUE page) override
    {
        // Undo tells of everything at once.
        if (!(event & PresentationEvent::Closing) && event != PresentationEvent::ViewOptions)
            m_view->documentChanged(event, reinterpret_cast<const ISlideBase *>(page));
        return S_OK;
    }

private:
    KShowView *m_view; ///< takes this sink away before it goes
};

/// The laser's colour that was chosen for a document, while it is open. The document's host holds it.
class LaserColor : public zbase::KUnknown<IPresentationEvent> {
public:
    static int of(IPresentationEventHost *host)
    {
        // The first question for a document enters colour 0 and leaves a sink with the host. The
        // entry lasts until the host tells of closing; after that set() finds nothing and stores
        // nothing, so no entry remains for a host that is gone.
        if (!s_colors.contains(host)) {
            tv_stdptr<IPresentationEvent> keeper;
            keeper.attach(new LaserColor(host));
            host->Advise(keeper.get(), 1);
            s_colors.insert(host, 0);
        }
        return s_colors.value(host);
    }
    static void set(IPresentationEventHost *host, int color)
    {
        if (s_colors.contains(host)) // a show may outlive its document for a moment
            s_colors.insert(host, color);
    }
    HRESULT OnPresentationEvent(IPresentationEventHost *, uint32_t event, ZVALUE) override
    {
        if (event & PresentationEvent::Closing)
            s_colors.remove(m_host);
        return S_OK;
    }

private:
    explicit LaserColor(IPresentationEventHost *host)
        : m_host(host)
    {
    }
    static inline QHash<IPresentationEventHost *, int> s_colors;
    // Only a key for the table. A counted pointer would form a ring, as the host holds this sink.
    IPresentationEventHost *m_host;
};

/// Their sizes are the same for all documents.
static ShowPointer::Lights &lastLights()
{
    static ShowPointer::Lights lights;
    return lights;
}

/// Milliseconds.
static int untilNextMinute()
{
    constexpr int Minute = 60000;
    // At 10:15:20.500 the remainder is 20500, which leaves 39500 to wait. On the full minute the
    // answer is 60000 and not 0, so the timer that uses it can't fire again at once.
    return Minute - QTime::currentTime().msecsSinceStartOfDay() % Minute;
}

HRESULT KShowView::init(IKPlayerCtrlPara *show)
{
    // Both are checked before any member is set: a show that fails here leaves m_show empty, and
    // stop() then has nothing to do.
    const auto presentation = show->object<IPresentation>();
    tv_stdptr<IKShowSlides> slides;
    if (!presentation || FAILED(show->GetShowSlides(slides.put())) || !slides)
        return E_FAIL;
    m_show = show;
    m_preview = zbase::queryInterface<IKPreviewPara>(show);
    m_film = zbase::queryInterface<IKFilmPara>(show);
    m_document = show->object<IKPresentationInfo>();
    m_pane = show->object<IKView>();
    m_order.emplace(presentation.get(), slides.get(), qMax(0, show->GetControlValue()), show->IsLoopUntilStopped());
    m_scenes.emplace(presentation->documentLayer(), !show->ShowsWithoutAnimation());
    if (m_film)
        m_scenes->setFilmed();
    m_media.emplace([this] {
        const QRect slide = slideRect();
        InvalidateRect(&slide);
        // Media tell of themselves also while they are made or end.
        if (m_media)
            m_bookmarks.start(0);
    }, m_film ? m_film->GetMedia() : nullptr);
    m_pictures.emplace([this] {
        const QRect slide = slideRect();
        InvalidateRect(&slide);
    }, m_film ? m_film->GetMedia() : nullptr);
    m_pointer.inkColor = QColor::fromRgba(show->GetPenColor());
    if (!m_film)
        m_pointer.lights = lastLights();
    // A preview is over before anybody edits on.
    if (const auto host = m_preview ? nullptr : show->object<IPresentationEventHost>()) {
        // The lights copied above come from the last show of whatever document. Their sizes are
        // meant to carry over, but the colour belongs to this document and replaces the copied
        // one.
        if (!m_film)
            m_pointer.lights.laserColor = LaserColor::of(host.get());
        // The sink knows this view by a plain pointer, so stop() has to take it from the host
        // before the view goes.
        m_events.attach(new DocumentEvents(this));
        host->Advise(m_events.get(), 0);
    }
    if (!m_preview && !m_film)
        m_drops.attach(PictureDrop::createFor(this, [this](const QMimeData &pictures, const QPoint *point) { return takePictures(pictures, point); }));
    m_preparing.setSingleShot(true);
    QObject::connect(&m_preparing, &QTimer::timeout, [this] { prepareNext(); });
    m_bookmarks.setSingleShot(true);
    QObject::connect(&m_bookmarks, &QTimer::timeout, [this] { followMedia(); });
    m_pointerRests.setSingleShot(true);
    QObject::connect(&m_pointerRests, &QTimer::timeout, [this] {
        // Only the audience is disturbed by it.
        if (!m_isSpeakersMouse)
            GetCursor()->setVisible(false);
    });
    m_nextMinute.setSingleShot(true);
    QObject::connect(&m_nextMinute, &QTimer::timeout, [this] {
        constexpr int Transition = 1000;
        // Treats the new minute like an edit of those slides, which drops their pictures and makes
        // them again. During a transition the list is empty and the timer comes back after a
        // second, until the transition is over.
        for (const ISlideBase *slide : m_transition ? std::vector<ISlideBase *>() : m_scenes->slidesThatTellTime())
            documentChanged(PresentationEvent::SlideContent, slide);
        m_nextMinute.start(m_transition ? Transition : untilNextMinute());
    });
    if (!m_film)
        m_nextMinute.start(untilNextMinute());
    // The next visitor begins at the beginning.
    if (show->GetShowType() == IKPlayerCtrlPara::AtKiosk && show->GetRestartTime() > 0) {
        m_alone.setInterval(show->GetRestartTime());
        QObject::connect(&m_alone, &QTimer::timeout, [this] { beginAnew(); });
        m_alone.start();
        s_kiosks.push_back(this);
    }
    return S_OK;
}

void KShowView::noteVisitor()
{
    // Starting a running timer begins its wait anew. A kiosk that was left for another show by a
    // link counts this visitor, too, or it would begin anew while somebody is still watching the
    // other show.
    for (KShowView *kiosk : s_kiosks) {
        if (kiosk == this || kiosk->m_isUnseen)
            kiosk->m_alone.start();
    }
}

bool KShowView::endsByItself() const
{
    return m_order && !m_show->IsLoopUntilStopped() && (ownTime() >= 0 || m_media->playsToItsEnd());
}

void KShowView::beginAnew()
{
    // Ending the shows above may release the last outside reference to this view, and members are
    // still used after that.
    const tv_stdptr<KShowView> alive(this);
    const bool wasLeft = m_isUnseen; // for another show, by one of its links
    if (wasLeft) {
        vynoldapi::SlideShowWindow *above = KVApplication::getInstance()->slideShowWindows()->activeWindow();
        const auto *shown = above ? dynamic_cast<KShowView *>(above->GetActiveShowView()) : nullptr;
        // A show that comes to its end without help is left to do so.
        if (shown && shown->endsByItself())
            return;
        endShowsSince(m_show->object<vynoldapi::SlideShowWindow>().get());
    }
    // A slide with a time of its own moves on without help, so the show needn't go back to the
    // first one. Negative times mean that there is none. A kiosk that was left goes back in either
    // case.
    const bool isTimed = m_order && m_order->slide() && m_show->GetAdvanceMode() == IKPlayerCtrlPara::ByTime
        && qMax(m_lentTime, slideTransition(m_order->slide()).advanceTime) >= 0;
    if (m_order && (wasLeft || !isTimed) && !m_rests)
        run(ShowCommand::First);
}

void KShowView::stop()
{
    // A second call finds no show and returns, so stopping twice does no harm.
    if (!m_show)
        return;
    s_kiosks.erase(std::remove(s_kiosks.begin(), s_kiosks.end(), this), s_kiosks.end());
    if (!m_film)
        lastLights() = m_pointer.lights;
    stopClock();
    m_preparing.stop();
    m_pointerRests.stop();
    m_bookmarks.stop();
    m_alone.stop();
    m_nextMinute.stop();
    m_sounds.stop();
    // The host has to let go of the sink while m_show can still be asked for it. The colour goes
    // back to the document here, for its next show.
    if (const auto host = m_show->object<IPresentationEventHost>(); host && m_events) {
        host->Unadvise(m_events.get());
        if (!m_film)
            LaserColor::set(host.get(), m_pointer.lights.laserColor);
    }
    m_events.reset();
    m_drops.reset();
    m_podiumDrops.reset();
    m_transition.reset();
    if (m_media) {
        // The media leave their slides and tellMedia() passes that on while m_media still exists;
        // its reset has to come after both.
        m_media->leaveSlide([](ISlideBase *) { return std::numeric_limits<int>::max(); });
        tellMedia();
    }
    m_media.reset();
    m_pictures.reset();
    m_scene.reset();
    m_scenes.reset();
    m_ink = {};
    m_narration.reset();
    m_monitor.reset();
    m_mediaRooms.reset();
    m_timed.reset();
    m_rehearsed.clear();
    m_order.reset();
    m_left.clear();
    m_document.reset();
    m_preview.reset();
    m_film.reset();
    m_listener = nullptr;
    m_show.reset();
    m_pane.reset();
    if (m_podium)
        m_podium->forgetShow();
    m_podium.reset();
}

void KShowView::documentChanged(uint32_t event, const ISlideBase *page)
{
    if (!m_order)
        return;
    // Pictures that are right stay: what moves would stand still while they are made. Others are painted anew once for all
    // changes, which come in numbers.
    constexpr uint32_t OfPages = PresentationEvent::SlideContent | PresentationEvent::Layout | PresentationEvent::Master,
                       OfMany = PresentationEvent::SlideList | PresentationEvent::PageSize;
    // A change of the slide list or the page size outweighs one of a single page and drops all
    // pictures. With a null page the second branch drops all as well. Other events leave the
    // pictures alone.
    if (event & OfMany)
        m_scenes->drop();
    else if (event & OfPages)
        m_scenes->drop(page);
    m_actions.reset();
    if (m_media)
        m_media->documentChanged();
    // Queued, so that it runs after the change is complete. Each event queues a run of its own,
    // but a run that finds the slide's picture still kept leaves early. stop() may come in
    // between, hence the test of m_order; and if the timer has gone with the view, Qt doesn't make
    // the call.
    QMetaObject::invokeMethod(&m_preparing, [this] {
        if (!m_order)
            return;
        // Also when the slide itself has been painted anew meanwhile: others may have come or gone.
        if (!m_film) {
            m_order->followDocument(m_show.get());
            for (LeftShow &left : m_left)
                left.order.followDocument(m_show.get());
        }
        m_pictures->followDocument();
        // Who deletes the shown slide by mistake takes that back; the audience sees the end only when people go there.
        if (m_order->go(m_lost.get()))
            return showSlide(Unasked);
        const auto presentation = m_show->object<IPresentation>();
        int index = 0;
        if (m_order->slide() && (FAILED(presentation->slides()->indexOf(m_order->slide(), &index)) || index < 0)) {
            // Held before the order moves on, as slide() answers another one afterwards. m_lost
            // keeps the deleted slide, so that a later run can go back to it when undo has put it
            // in place again.
            const tv_stdptr<ISlide> lost(m_order->slide());
            // Moves on when a slide follows, or when last() has none to offer. With only earlier
            // slides left the order stays where it is, as next() would bring the end.
            if (m_order->after() || !m_order->last())
                m_order->next();
            showSlide(Unasked);
            m_lost = lost;
            return;
        }
        announce(NotifyShowAnimation); // other slides may come next
        if (m_scenes->has(m_order->slide())) {
            prepareSoon();
            return;
        }
        // The ratio is the same; the call is there to get the dropped scene again and to forget
        // steps that its new time line no longer has.
        resize(m_ratio);
        m_lentTime = lentTime();
        // A transition ends as it began, unless the slides have another size now.
        if (m_transition && m_transition->area != slideRect()) {
            m_transition.reset();
            arrive();
        } else if (!m_transition && m_scene && !m_paused && (isMoving() || m_clock < 0)) {
            goOn(); // what had ended, too: its text may have grown, or the slide has got a time
        }
        InvalidateRect(nullptr);
        prepareSoon();
    }, Qt::QueuedConnection);
}

void KShowView::prepareSoon()
{
    // Making pictures takes the thread that also moves things, so it waits until neither a
    // transition nor an animation runs.
    if (!m_transition && !isPlaying())
        m_preparing.start(0);
}

/// One slide between two events, so that keys are heard soon.
void KShowView::prepareNext()
{
    // Each run does the first piece of work that is still missing and comes back by the timer for
    // the next. The order is by need: media of the coming step, the magnifier's picture, the slide
    // after, the one before, and at last the media and the shapes for the next transition.
    if (!m_order || m_transition)
        return;
    if (m_scene && m_nextStep < m_scene->timeLine().stepCount())
        openMedia(m_scene->timeLine().cues(0, m_nextStep));
    // Asked first without making, then with. Where the show has too many pixels for a sharp scene
    // the second answer is null as well, and the run goes on to the neighbours instead of
    // repeating this step forever.
    if (m_pointer.tool == ShowPointer::Magnifier && !m_scenes->sharpScene(m_order->slide(), false) && m_scenes->sharpScene(m_order->slide(), true)) {
        InvalidateRect(nullptr);
        m_preparing.start(0);
        return;
    }
    for (ISlide *slide : { m_order->after(), m_order->before() }) {
        if (!slide || m_scenes->has(slide))
            continue;
        // The photos may be ready after the view has gone, and the timer with it; the guarded
        // pointer is null then.
        const auto goOn = [timer = QPointer<QTimer>(&m_preparing)] {
            if (timer)
                timer->start(0);
        };
        // When the scene is complete the next run is started here; when it isn't, the decoder does
        // that through the same function. Either way this run ends, and keys get their turn.
        if (m_scenes->prepare(slide, goOn))
            goOn();
        return;
    }
    ISlide *next = m_order->after();
    if (next && !m_film && !m_preview)
        m_media->prepare(next);
    // Reached once both neighbours are there, so scene() finds the next one and needn't paint it.
    // Each side is taken apart with regard to the other, and these two are as many as ShowScenes
    // keeps.
    if (next && isMorph(slideTransition(next).effect)) {
        const auto coming = m_scenes->scene(next);
        m_scenes->apart(m_scene, coming);
        m_scenes->apart(coming, m_scene);
    }
}

// ---- Painting ----

QRect KShowView::slideRect() const
{
    const auto presentation = m_show ? m_show->object<IPresentation>() : nullptr;
    if (!presentation || m_size.isEmpty())
        return {};
    if (m_preview) // the view is where the page lies
        return QRect(QPoint(), m_size);
    QRect rect(QPoint(), getSlideSizeF(presentation.get()).scaled(m_size, Qt::KeepAspectRatio).toSize());
    // Many displays are a pixel wider than slides: it would stay black.
    constexpr int Line = 2;
    // On a view of 1366 x 768 a 16:9 slide comes out 1365 wide; the missing pixel is within the
    // limit and the slide gets the whole view. At 1280 x 1024 it is 720 high, so it is centred
    // with bars of 152 above and below.
    if (m_size.width() - rect.width() <= Line && m_size.height() - rect.height() <= Line)
        return { QPoint(), m_size };
    rect.moveCenter(QRect(QPoint(), m_size).center());
    return rect;
}

void KShowView::resize(double ratio)
{
    m_ratio = ratio;
    if (!m_scenes)
        return;
    // The view's size is multiplied by the ratio to get device pixels. The scenes need it before
    // one is asked for, as without a size they answer null.
    m_scenes->setSize(slideRect().size() * ratio, ratio);
    const auto scene = sceneOfPage();
    m_scene = m_hasBegun ? scene : nullptr; // the first slide comes out of the dark
    forgetLostSteps();
    if (m_media)
        tellMedia();
}

void KShowView::forgetLostSteps()
{
    if (!m_scene)
        return;
    // An edit may take away effects that have already played, and painting must not look for them
    // in the new time line. If five steps were done and three are left, m_nextStep becomes 3: all
    // are played.
    m_played.erase(std::remove_if(m_played.begin(), m_played.end(),
                       [this](const PlayedStep &step) { return !m_scene->timeLine().has(step.sequence, step.step); }),
        m_played.end());
    m_nextStep = qMin(m_nextStep, m_scene->timeLine().stepCount());
}

void KShowView::SetClientSize(int width, int height)
{
    if (std::exchange(m_size, QSize(width, height)) == QSize(width, height))
        return;
    resize(m_ratio);
    // The transition belongs to the old size. It is emptied before arrive() runs, so the slide is
    // shown as if it had ended.
    if (std::exchange(m_transition, std::nullopt))
        arrive();
    InvalidateRect(nullptr);
}

void KShowView::GetClientSize(int *width, int *height)
{
    if (width)
        *width = m_size.width();
    if (height)
        *height = m_size.height();
}

void KShowView::paintSlide(QPainter *painter, const QRect &place, const SlideScene &scene)
{
    for (const QRect &bar : QRegion(QRect(QPoint(), m_size)) - place)
        painter->fillRect(bar, Qt::black);
    scene.paint(painter, place.topLeft(), m_played, mediumLooks());
    paintFormerFilms(painter);
    if (m_showsInk)
        m_ink.paint(painter, sheet(), place);
}

void KShowView::paintFormerFilms(QPainter *painter)
{
    // Films of other slides that are still there lie above this one. The shown slide is passed
    // over, as its scene has already painted its own.
    for (ISlideBase *slide : m_media->slidesWithFilms()) {
        const auto scene = m_scene && slide == m_scene->slide() ? nullptr : m_scenes->scene(slide);
        if (scene) // a view without a size has none
            scene->paintFilms(painter, slideRect().topLeft(), [&](unsigned shape) { return m_media->lookOf(slide, shape); });
    }
}

MediumLooks KShowView::mediumLooks() const
{
    // The function reads m_scene when it is called, not when it is made, so it may only be used
    // while a scene is set. A frame from m_pictures goes before what the media have for the same
    // shape.
    return [this](unsigned shape) {
        const QImage frame = m_pictures->frameOf(m_scene->slide(), shape);
        return frame.isNull() ? m_media->lookOf(m_scene->slide(), shape) : MediumLook { frame };
    };
}

void KShowView::paintFrame(QPainter *painter)
{
    const QRect view(QPoint(), m_size), slide = slideRect();
    // The order decides what wins: a cover hides even a running transition, and a transition hides
    // the slide. The last branch serves both the time before the first slide and the end.
    if (m_cover.isValid()) {
        painter->fillRect(view, m_cover);
        m_ink.paint(painter, sheet(), slide);
    } else if (m_transition) {
        for (const QRect &bar : QRegion(view) - slide)
            painter->fillRect(bar, Qt::black);
        paintTransition(painter, *m_transition);
        paintFormerFilms(painter);
    } else if (m_scene) {
        paintSlide(painter, slide, *m_scene);
        m_pointer.paint(painter, m_size, [&] {
            // In a live show the sharp scene is only taken when prepareNext() has made it; until
            // then the magnifier enlarges the usual one, so painting never waits. A film makes it
            // here.
            const auto sharp = m_preview ? nullptr : m_scenes->sharpScene(m_order->slide(), bool(m_film));
            paintSlide(painter, slide, sharp ? *sharp : *m_scene);
        });
        m_pictures->painted();
    } else {
        const bool isOver = m_order && m_order->isAtEnd();
        painter->fillRect(view, Qt::black);
        painter->setPen(isOver ? QColor(0xa2, 0xa9, 0xb4) : QColor(Qt::white));
        QFont font = painter->font();
        if (isOver)
            font.setPixelSize(qMax(12, view.height() / 40));
        else
            font = QFont(font.family(), 10, QFont::Bold);
        painter->setFont(font);
        painter->drawText(view, Qt::AlignCenter, isOver ? QCoreApplication::translate("KShowView", "End of slide show, click to exit.") : NamedText("Start slide show...").text());
    }
}

HRESULT KShowView::OnPaint(zpt::PainterExt *painter)
{
    if (!m_show) {
        painter->fill(Qt::black);
        return S_OK;
    }
    const double ratio = painter->device()->devicePixelRatioF();
    // Only the painter knows the ratio of the display, and it may change when the window moves to
    // another one. The scenes have to be made for it before the frame is painted.
    if (ratio != m_ratio)
        resize(ratio);
    QElapsedTimer time;
    time.start();
    paintFrame(painter->painter());
    if (m_monitor) {
        const auto picture = [this] {
            QImage image(m_size * m_ratio, QImage::Format_RGB32);
            image.setDevicePixelRatio(m_ratio);
            QPainter again(&image);
            paintFrame(&again);
            return image;
        };
        // The time is read before the monitor gets its functions, so a second painting for its
        // picture doesn't count.
        m_monitor->framePainted(time.elapsed(), picture, [this] { return stepsForMonitor(); });
    }
    return S_OK;
}

QString KShowView::stepsForMonitor() const
{
    PlayerMonJsonWriter steps(QStringLiteral("\t\t"));
    for (const PlayedStep &step : m_played) {
        PlayerMonJsonWriter one;
        one.addNode(QStringLiteral("sequence"), step.sequence);
        one.addNode(QStringLiteral("step"), step.step);
        one.addNode(QStringLiteral("time"), step.time);
        steps.appendRawNodeValue(QLatin1Char('{') + one.getString().replace(QLatin1Char('\n'), QLatin1Char(' ')) + QLatin1Char('}'));
    }
    return steps.getString();
}

// ---- The speaker ----

HRESULT KShowView::CreatePodium(IKView *pane, IViewEvent **out)
{
    if (!pane || !out || !m_show)
        return E_INVALIDARG;
    m_podium.attach(zbase::KComObject<KPodiumInput>::create(this, pane));
    m_podiumDrops.attach(PictureDrop::createFor(pane, [this](const QMimeData &pictures, const QPoint *point) {
        // The speaker drops on another pane, so the point is turned into one of the show. A drop
        // without a point stays without one.
        const QPoint there = point && m_podium ? m_podium->pointOfShow(*point) : QPoint();
        return takePictures(pictures, point ? &there : nullptr);
    }));
    *out = m_podium.get();
    (*out)->AddRef();
    return S_OK;
}

ICursor *KShowView::GetCursor()
{
    IKView *pane = m_podium && m_isSpeakersMouse ? m_podium->pane() : m_pane.get();
    return pane ? pane->GetCursor() : Base::GetCursor();
}

HRESULT KShowView::InvalidateRect(const QRect *rect)
{
    if (m_podium)
        m_podium->showChanged(rect);
    return m_pane ? m_pane->InvalidateRect(rect) : Base::InvalidateRect(rect);
}

void KShowView::MapToGlobal(int *x, int *y)
{
    if (m_podium && m_isSpeakersMouse)
        m_podium->mapToGlobal(x, y);
    else if (m_pane)
        m_pane->MapToGlobal(x, y);
    else
        Base::MapToGlobal(x, y);
}

int KShowView::GetNextIndex()
{
    const int next = m_order ? m_order->nextIndex() : 0;
    // An earlier show that goes on after this one counts as one more: with nothing after the
    // current slide, an index of 7 becomes 8.
    return next + (m_order && !m_order->after() && isAwaited());
}

bool KShowView::isAwaited() const
{
    return std::any_of(m_left.begin(), m_left.end(), [](const LeftShow &left) { return left.goesOn; });
}

HRESULT KShowView::GetShowSlides(IKShowSlides **out)
{
    if (!m_order || !out)
        return E_FAIL;
    *out = m_order->slides();
    (*out)->AddRef();
    return S_OK;
}

HRESULT KShowView::GetPlayedClick(int *click, int *milliseconds)
{
    // Searched from the back, so the latest step of sequence 0 counts and steps of other sequences
    // are passed over. Steps count from 0: step 2 is click 2 where the time line begins by itself,
    // as its first step needs no click, and click 3 elsewhere.
    const auto last = std::find_if(m_played.rbegin(), m_played.rend(), [](const PlayedStep &step) { return step.sequence == 0; });
    // Effects that the slide doesn't have, or not alone, have other clicks.
    if (!m_scene || m_transition || last == m_played.rend() || (m_preview && m_preview->GetTiming()))
        return E_FAIL;
    *click = last->step + (m_scene->timeLine().beginsByItself() ? 0 : 1);
    *milliseconds = int(last->time);
    return S_OK;
}

HRESULT KShowView::GoTo(int index)
{
    if (!m_order || !m_order->goTo(index))
        return E_INVALIDARG;
    showSlide(AtOnce);
    return S_OK;
}

// ---- For others ----

IKWindow *KShowView::GetWindow()
{
    return m_show ? m_show->object<vynoldapi::SlideShowWindow>().get() : nullptr;
}

IKDocument *KShowView::GetPresentation()
{
    return m_show ? m_show->object<IKDocument>().get() : nullptr;
}

HRESULT KShowView::GetShownSlide(IUnknown **out)
{
    if (!m_order)
        return E_FAIL;
    // After the end, the last slide is the one that people saw.
    ISlide *slide = m_order->slide() ? m_order->slide() : m_order->before();
    if (!slide)
        return E_FAIL;
    // The caller gets a reference of its own and has to release it.
    slide->AddRef();
    *out = slide;
    return S_OK;
}

HRESULT KShowView::GetRehearsalTimes(int *slide, int *total)
{
    if (!m_show || !isRehearsal())
        return E_FAIL;
    *slide = m_spent;
    *total = totalTime(m_rehearsed) + m_spent + m_coming;
    return S_OK;
}

void KShowView::setPaused(bool paused)
{
    // Spoken only when the state changes, so pausing twice is heard once. The toolbar of a
    // rehearsal is told each time.
    if (paused != m_paused && !m_film)
        speech::say(QCoreApplication::translate("KShowView", paused ? "Pause" : "Resume"));
    m_paused = paused;
    restUnseen();
    const auto window = m_show->object<vynoldapi::SlideShowWindow>();
    if (window && isRehearsal())
        window->GetRehearsalToolBar()->SetState(paused ? IKRehearsalToolBar::Paused : IKRehearsalToolBar::Running);
}

HRESULT KShowView::get_Slide(vynoldapi::_Slide **result)
{
    // Fails at the end of the show, where the order has no slide; GetShownSlide() still answers
    // the last one there.
    if (!result || !m_order || !m_order->slide())
        return E_FAIL;
    return createSlide(m_show->object<vynoldapi::_Presentation>().get(), m_order->slide(), result);
}

HRESULT KShowView::get_RangeKind(int32_t *result)
{
    if (!result || !m_order)
        return E_FAIL;
    *result = m_order->slides()->GetRange();
    return S_OK;
}

HRESULT KShowView::get_SlideShowName(BSTR *result)
{
    if (!result || !m_order)
        return E_FAIL;
    *result = bstrFrom(m_order->slides()->GetShowName());
    return S_OK;
}

HRESULT KShowView::GotoSlide(int32_t index)
{
    if (!m_order)
        return E_FAIL;
    const auto presentation = m_show->object<IPresentation>();
    int count = 0;
    presentation->slides()->getCount(&count);
    // The index counts from 1 through the whole presentation, while GoTo() hands its index to the
    // show's order. If the count can't be had it stays 0 and each index is refused. A slide that
    // go() doesn't accept is refused as well, and nothing is shown anew.
    if (index < 1 || index > count || !m_order->go(presentation->slides()->item(index - 1)))
        return E_INVALIDARG;
    showSlide(AtOnce);
    return S_OK;
}

/*
 * Runs a show without a window and hands out its pictures through a ring of surfaces.
 * scheduleFrame, or keepUp on the clock, calls requestFrame, which stores the picture in the next
 * surface, moves the show on and announces it. m_pending counts surfaces not given back; once none
 * is free, the show waits for releaseFrame, or on the clock goes on without pictures. Nested
 * listeners react to the document, to other show windows and to the show itself.
 */
#include "vyn/show/video/offscreen_interface.h"

#include "core/app/application/application.h"
#include "core/app/dialog/message_box.h"
#include "core/base/notify_records.h"
#include "core/base/notify_sink.h"
#include "core/base/units.h"
#include "vyn/animation/timing/slide_transition.h"
#include "vyn/api/interfaces/show_media.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/windows/show/slide_show_windows.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/slides/slide.h"
#include "vyn/show/video/show_video.h"
#include "vyn/view/panes/pane_lookups.h"

#include <QFileInfo>
#include <QScopedValueRollback>

class KOffscreenInterface::DocumentNotify : public KDocCoreNotify {
public:
    explicit DocumentNotify(KOffscreenInterface *show)
        : KDocCoreNotify(show->m_presentation, show)
        , m_show(show)
    {
    }

protected:
    bool docQueryCloseNotify(IKDocument *, zavQueryCloseNotify *query) override { return !query->mayPrompt || m_show->mayClose(); }
    bool docCoreNotify(IKDocument *, zavNotify *notify) override
    {
        if (notify->code == NotifyClose) {
            m_show->stopPlay();
            m_show->m_presentation = nullptr;
        }
        return true;
    }

private:
    KOffscreenInterface *const m_show;
};

/// Who ends a show in a window may mean this one, too.
class KOffscreenInterface::OtherShows : public KCollectionCoreNotify {
public:
    explicit OtherShows(KOffscreenInterface *show)
        : KCollectionCoreNotify(show->m_presentation->showWindows(), show)
        , m_show(show)
    {
        addCoreObject(show->m_presentation->showWindows()->activeWindow());
    }

protected:
    bool addItemNotify(zavNotify *notify) override { return addCoreObject(notify->sender), true; }
    bool coreNotify(zavNotify *notify) override
    {
        if (notify->code == NotifyShowQueryClose)
            static_cast<zavVynSldShowWinQueryCloseNotify *>(notify)->mayClose = m_show->mayClose();
        return true;
    }

private:
    KOffscreenInterface *const m_show;
};

/// Passes on what happens in the show.
class KOffscreenInterface::ShowNotify : public KxWindowCoreNotify {
public:
    explicit ShowNotify(KOffscreenInterface *show)
        : KxWindowCoreNotify(show->m_show->window(), show)
        , m_show(show)
    {
    }

protected:
    bool windowCoreNotify(IKWindow *, zavNotify *notify) override
    {
        if (notify->code == NotifyShowSlide)
            Q_EMIT m_show->playSwitchSlide();
        if (notify->code != NotifyShowMedia)
            return true;
        const auto *told = static_cast<zavVynSldShowWinMediaNotify *>(notify);
        using namespace ShowMediumNews;
        const QRect place(told->rect.left, told->rect.top, told->rect.width(), told->rect.height());
        // Stored before the signals go out, so that a slot can read getCurrentMediaInfo. After
        // Ends it still tells of the medium that began or moved last.
        if (told->action == Begins || told->action == Moves)
            m_show->m_medium = { told->media, told->kind == Film ? place : QRect(), told->source };
        if (told->action == Begins)
            Q_EMIT m_show->mediaStarted(told->media);
        else if (told->action == Ends)
            Q_EMIT m_show->mediaStopped(told->media);
        else if (told->action == Moves)
            Q_EMIT m_show->mediaUpdated(told->media);
        return true;
    }

private:
    KOffscreenInterface *const m_show;
};

QSize KOffscreenInterface::normalizeSurfaceSize(QSize size)
{
    constexpr int Small = 648, Usual = 720, MostHigh = 1080, MostWide = 1920, Columns = 64;
    // Whoever prepares room for pictures counts on the same rounding.
    const auto scaled = [](int length, int wanted, int whole) { return int(length * double(float(wanted) / float(whole))); };
    const int width = size.width(), height = size.height();
    // When both sides are small, the longer one becomes 720: 640 x 480 turns into 720 x 540, and
    // the last line makes that 768 x 540.
    if (width < Small && height < Small)
        size = width <= height ? QSize(scaled(width, Usual, height), Usual) : QSize(Usual, scaled(height, Usual, width));
    if (const int whole = size.height(); whole > MostHigh)
        size = QSize(scaled(size.width(), MostHigh, whole), scaled(whole, MostHigh, whole));
    if (const int whole = size.width(); whole > MostWide) {
        const int fitted = scaled(whole, MostWide, whole);
        // The ratio is a float and the product is cut off, so 2000 x 1000 gives a width of 1919,
        // not 1920. That is no multiple of 64 and loses 64, and rounding up then makes it 1856;
        // the height goes from 959 to 960.
        size = QSize(fitted % Columns ? fitted - Columns : fitted, scaled(size.height(), MostWide, whole));
    }
    return { (size.width() + Columns - 1) / Columns * Columns, (size.height() + 1) / 2 * 2 };
}

static QSize sizeOn(const KVPresentation *presentation, const QSize &wanted)
{
    constexpr double PixelsPerInch = 96;
    // A size that was asked for is taken as it is, without rounding. A slide of 19200 x 10800
    // twips gives 1280 x 720.
    return wanted.isEmpty() ? KOffscreenInterface::normalizeSurfaceSize((getSlideSizeF(presentation->coreDocument()) * (PixelsPerInch / TwipsPerInch)).toSize()) : wanted;
}

KOffscreenInterface::KOffscreenInterface(KVPresentation *presentation, const QSize &size)
    : m_presentation(presentation)
    , m_size(sizeOn(presentation, size))
    , m_notify(std::make_unique<DocumentNotify>(this))
    , m_others(std::make_unique<OtherShows>(this))
{
    m_clock.setTimerType(Qt::PreciseTimer);
    connect(&m_clock, &QTimer::timeout, this, &KOffscreenInterface::keepUp);
}

KOffscreenInterface::~KOffscreenInterface() = default;

bool KOffscreenInterface::prepareSurfaceCount(int count)
{
    constexpr int Most = 64;
    if (count < 0 || count > Most)
        return false;
    m_surfaces.resize(size_t(count));
    m_write = m_read = 0;
    m_pending = 0;
    scheduleFrame();
    return true;
}

void KOffscreenInterface::setAutoUpdate(bool on)
{
    m_keepsTime = on;
    if (!on || !m_show)
        return m_clock.stop();
    // The show may be under way when the clock is turned on, so keepUp compares only what has
    // passed since these two were set.
    m_begin = m_show->now();
    m_time.start();
    m_clock.start(m_stepTime);
}

void KOffscreenInterface::keepUp()
{
    if (m_isMoving)
        return;
    // Steps without taking pictures until the show is at most one step behind. With steps of 40 ms
    // and 210 ms gone, a show at 80 moves on to 200, so the pictures at 80, 120 and 160 are left
    // out.
    while (!m_show->isOver() && m_show->now() + m_stepTime < m_begin + double(m_time.elapsed()))
        m_show->step();
    if (m_show->isOver())
        return stopPlay();
    requestFrame();
}

HRESULT KOffscreenInterface::startPlay()
{
    if (!m_presentation || m_show)
        return E_FAIL;
    VideoRequest request;
    request.picturesPerSecond = std::max(1, 1000 / m_stepTime);
    m_show = std::make_unique<FilmedShow>(request, m_size);
    const HRESULT hr = m_show->start(m_presentation);
    if (FAILED(hr)) {
        m_show.reset();
        return hr;
    }
    m_events = std::make_unique<ShowNotify>(this);
    Q_EMIT playStarted();
    // An earlier setAutoUpdate had no show to time, so the clock starts here.
    setAutoUpdate(m_keepsTime);
    scheduleFrame();
    return S_OK;
}

void KOffscreenInterface::stopPlay()
{
    if (!m_show)
        return;
    m_clock.stop();
    m_show->finish();
    // The listener goes after finish, so that news from the ending show is still passed on, and
    // before m_show, whose window it listens to. playFinished comes when isPlaying is false
    // already.
    m_events.reset();
    m_show.reset();
    Q_EMIT playFinished();
    if (m_deleteOnFinish)
        destroy();
}

void KOffscreenInterface::destroy()
{
    m_isUnwanted = true;
    // The question runs events inside mayClose, and those could delete this object while mayClose
    // still needs it. It makes up for that when the answer is there.
    if (!m_isAsking)
        deleteLater();
}

/// In a turn of its own: whoever hears of a picture may give it back at once.
void KOffscreenInterface::scheduleFrame()
{
    if (m_keepsTime)
        return;
    // Each picture that comes asks for the next, until the surfaces are full. A show that is over
    // is stopped only when a surface is free; until then, releaseFrame leads back here.
    QTimer::singleShot(0, this, [this] {
        if (requestFrame())
            scheduleFrame();
        else if (m_show && !m_isMoving && m_show->isOver() && m_pending < int(m_surfaces.size()))
            stopPlay();
    });
}

bool KOffscreenInterface::requestFrame()
{
    // Without surfaces 0 >= 0 holds, so the remainder by their number below isn't reached.
    if (!m_show || m_isMoving || m_show->isOver() || m_pending >= int(m_surfaces.size()))
        return false;
    {
        // Events run while a film that begins is looked into. They would take pictures that nobody gets.
        const QScopedValueRollback<bool> moving(m_isMoving, true);
        m_surfaces[m_write] = m_show->picture();
        m_show->step();
    }
    m_read = m_write;
    m_write = (m_write + 1) % m_surfaces.size();
    // Counted before the signal, since a slot may call releaseFrame at once.
    ++m_pending;
    const qint64 key = m_surfaces[m_read].cacheKey();
    // An image that the show hands over again unchanged keeps its cacheKey, and the signal then
    // says false.
    Q_EMIT playSwitchFrame(std::exchange(m_last, key) != key);
    return true;
}

void KOffscreenInterface::releaseFrame()
{
    m_pending = std::max(0, m_pending - 1);
    scheduleFrame();
}

bool KOffscreenInterface::switchFrame()
{
    // Who fetches pictures one by one needn't call prepareSurfaceCount: one surface will do, as
    // each call gives back the one before.
    if (m_surfaces.empty())
        m_surfaces.resize(1);
    m_pending = std::max(0, m_pending - 1);
    if (requestFrame())
        return true;
    stopPlay();
    return false;
}

const uchar *KOffscreenInterface::getCurrentSurfaceBits() const
{
    // constBits makes no copy, so the pointer is good only until the ring comes round to this
    // surface again.
    return m_read < m_surfaces.size() && !m_surfaces[m_read].isNull() ? m_surfaces[m_read].constBits() : nullptr;
}

QString KOffscreenInterface::getDocumentName() const
{
    return m_presentation ? QFileInfo(m_presentation->fullPath()).fileName() : QString();
}

int KOffscreenInterface::getSlideCount() const
{
    int count = 0;
    if (m_presentation)
        m_presentation->coreDocument()->slides()->getCount(&count);
    return count;
}

int KOffscreenInterface::getTotalAutoAdvanceTime() const
{
    int total = 0;
    // A closed presentation counts 0 slides, so the null pointer isn't touched. Times below 0 add
    // nothing: 5000, -1 and 3000 make 8000.
    for (int i = 0; i < getSlideCount(); ++i)
        total += std::max(0, slideTransition(m_presentation->coreDocument()->slides()->item(i)).advanceTime);
    return total;
}

bool KOffscreenInterface::mayClose()
{
    if (!m_show)
        return true;
    m_isAsking = true;
    const bool isWanted = KxApplication::messageBox(tr("An Offscreen Show of this presentation is already running.\nSure to close?"), BoxYesNo | BoxQuestion | BoxSecondDefault) == AnswerYes;
    m_isAsking = false;
    // The show may have ended while the question was open, so m_show is looked at again. A yes
    // only tells whoever takes the pictures; it doesn't stop the show here.
    if (isWanted && m_show)
        Q_EMIT playTobeCancel();
    if (m_isUnwanted)
        deleteLater();
    return isWanted;
}

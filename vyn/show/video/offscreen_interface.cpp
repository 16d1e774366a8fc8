#include "vyn/show/video/offscreen_interface.h"

#include "core/app/application/application.h"
#include "core/app/dialog/message_box.h"
#include "core/base/notify_records.h"
#include "core/base/notify_sink.h"
#include "core/base/units.h"
#include "vyn/animation/timing/slide_transition.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/slides/slide.h"
#include "vyn/show/video/show_video.h"
#include "vyn/view/panes/pane_lookups.h"

#include <QFileInfo>
#include <QTimer>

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

QSize KOffscreenInterface::normalizeSurfaceSize(QSize size)
{
    constexpr int Small = 648, Usual = 720, MostHigh = 1080, MostWide = 1920, Columns = 64;
    // Whoever prepares room for pictures counts on the same rounding.
    const auto scaled = [](int length, int wanted, int whole) { return int(length * double(float(wanted) / float(whole))); };
    const int width = size.width(), height = size.height();
    if (width < Small && height < Small)
        size = width <= height ? QSize(scaled(width, Usual, height), Usual) : QSize(Usual, scaled(height, Usual, width));
    if (const int whole = size.height(); whole > MostHigh)
        size = QSize(scaled(size.width(), MostHigh, whole), scaled(whole, MostHigh, whole));
    if (const int whole = size.width(); whole > MostWide) {
        const int fitted = scaled(whole, MostWide, whole);
        size = QSize(fitted % Columns ? fitted - Columns : fitted, scaled(size.height(), MostWide, whole));
    }
    return { (size.width() + Columns - 1) / Columns * Columns, (size.height() + 1) / 2 * 2 };
}

static QSize sizeOn(const KVPresentation *presentation, const QSize &wanted)
{
    constexpr double PixelsPerInch = 96;
    return wanted.isEmpty() ? KOffscreenInterface::normalizeSurfaceSize((getSlideSizeF(presentation->coreDocument()) * (PixelsPerInch / TwipsPerInch)).toSize()) : wanted;
}

KOffscreenInterface::KOffscreenInterface(KVPresentation *presentation, const QSize &size)
    : m_presentation(presentation)
    , m_size(sizeOn(presentation, size))
    , m_notify(std::make_unique<DocumentNotify>(this))
{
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
    requestFrame();
    return true;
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
    Q_EMIT playStarted();
    requestFrame();
    return S_OK;
}

void KOffscreenInterface::stopPlay()
{
    if (!m_show)
        return;
    m_show->finish();
    m_show.reset();
    Q_EMIT playFinished();
    if (m_deleteOnFinish)
        destroy();
}

void KOffscreenInterface::destroy()
{
    m_isUnwanted = true;
    if (!m_isAsking)
        deleteLater();
}

/// In a turn of its own: whoever hears of a picture may give it back at once.
void KOffscreenInterface::requestFrame()
{
    QTimer::singleShot(0, this, [this] {
        if (!m_show || m_pending >= int(m_surfaces.size()))
            return;
        if (m_show->isOver())
            return stopPlay();
        m_surfaces[m_write] = m_show->picture();
        m_show->step();
        m_read = m_write;
        m_write = (m_write + 1) % m_surfaces.size();
        ++m_pending;
        const qint64 key = m_surfaces[m_read].cacheKey();
        const bool hasChanged = std::exchange(m_last, key) != key;
        requestFrame();
        Q_EMIT playSwitchFrame(hasChanged);
    });
}

void KOffscreenInterface::releaseFrame()
{
    m_pending = std::max(0, m_pending - 1);
    requestFrame();
}

const uchar *KOffscreenInterface::getCurrentSurfaceBits() const
{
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
    if (isWanted && m_show)
        Q_EMIT playTobeCancel();
    if (m_isUnwanted)
        deleteLater();
    return isWanted;
}

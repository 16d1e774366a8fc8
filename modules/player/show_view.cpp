#include "modules/player/show_view.h"

#include "core/base/notify_records.h"
#include "core/paint/painter_ext.h"
#include "core/runtime/texts.h"
#include "vyn/animation/timing/slide_transition.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/automation/slides/slide_objects.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/slide.h"
#include "vyn/view/images/slide_image_generator.h"
#include "vyn/view/panes/pane_lookups.h"

#include <QCoreApplication>

using zbase::tv_stdptr;

/// The document may be edited on another display while its show runs.
class KShowView::DocumentEvents : public zbase::KUnknown<IPresentationEvent> {
public:
    explicit DocumentEvents(KShowView *view)
        : m_view(view)
    {
    }
    HRESULT OnPresentationEvent(IPresentationEventHost *, uint32_t event, ZVALUE) override
    {
        if (!(event & (PresentationEvent::Closing | PresentationEvent::ViewOptions)))
            m_view->documentChanged();
        return S_OK;
    }

private:
    KShowView *m_view; ///< takes this sink away before it goes
};

HRESULT KShowView::init(IKPlayerCtrlPara *show)
{
    const auto presentation = show->object<IPresentation>();
    tv_stdptr<IKShowSlides> slides;
    if (!presentation || FAILED(show->GetShowSlides(slides.put())) || !slides)
        return E_FAIL;
    m_show = show;
    m_document = show->object<IKPresentationInfo>();
    m_pane = show->object<IKView>();
    m_order.emplace(presentation.get(), slides.get(), qMax(0, show->GetControlValue()), show->IsLoopUntilStopped());
    m_scenes.emplace(presentation->documentLayer(), !show->ShowsWithoutAnimation());
    m_media.emplace([this] {
        const QRect slide = slideRect();
        InvalidateRect(&slide);
    });
    m_pointer.inkColor = QColor::fromRgba(show->GetPenColor());
    if (const auto host = show->object<IPresentationEventHost>()) {
        m_events.attach(new DocumentEvents(this));
        host->Advise(m_events.get(), 0);
    }
    m_preparing.setSingleShot(true);
    QObject::connect(&m_preparing, &QTimer::timeout, [this] { prepareNext(); });
    m_pointerRests.setSingleShot(true);
    QObject::connect(&m_pointerRests, &QTimer::timeout, [this] { GetCursor()->setVisible(false); });
    // The next visitor begins at the beginning.
    if (show->GetShowType() == IKPlayerCtrlPara::AtKiosk && show->GetRestartTime() > 0) {
        m_alone.setInterval(show->GetRestartTime());
        QObject::connect(&m_alone, &QTimer::timeout, [this] {
            const bool isTimed = m_order && m_order->slide() && m_show->GetAdvanceMode() == IKPlayerCtrlPara::ByTime
                && slideTransition(m_order->slide()).advanceTime >= 0;
            if (m_order && !isTimed)
                run(ShowCommand::First);
        });
        m_alone.start();
    }
    return S_OK;
}

void KShowView::stop()
{
    if (!m_show)
        return;
    stopClock();
    m_preparing.stop();
    m_pointerRests.stop();
    m_alone.stop();
    if (const auto host = m_show->object<IPresentationEventHost>(); host && m_events)
        host->Unadvise(m_events.get());
    m_events.reset();
    m_transition.reset();
    m_media.reset();
    m_scene.reset();
    m_scenes.reset();
    m_ink = {};
    m_narration.reset();
    m_timed.reset();
    m_times.clear();
    m_order.reset();
    m_left.clear();
    m_document.reset();
    m_show.reset();
    m_pane.reset();
}

void KShowView::documentChanged()
{
    if (!m_order)
        return;
    // Changes come in numbers; the slide is painted anew once for all of them.
    m_scenes->drop();
    m_actions.reset();
    QMetaObject::invokeMethod(&m_preparing, [this] {
        if (!m_order || m_scenes->has(m_order->slide()))
            return;
        const auto presentation = m_show->object<IPresentation>();
        int index = 0;
        if (m_order->slide() && (FAILED(presentation->slides()->indexOf(m_order->slide(), &index)) || index < 0)) {
            m_order->next();
            return showSlide(AtOnce);
        }
        resize(m_ratio);
        if (std::exchange(m_transition, std::nullopt))
            arrive();
        InvalidateRect(nullptr);
        m_preparing.start(0);
    }, Qt::QueuedConnection);
}

/// One slide between two events, so that keys are heard soon.
void KShowView::prepareNext()
{
    if (!m_order || m_transition)
        return;
    for (ISlide *slide : { m_order->after(), m_order->before() }) {
        if (!slide || m_scenes->has(slide))
            continue;
        m_scenes->scene(slide);
        m_preparing.start(0);
        return;
    }
    if (ISlide *next = m_order->after(); next && isMorph(slideTransition(next).effect))
        m_scenes->morph(m_order->slide(), next);
}

// ---- Painting ----

QRect KShowView::slideRect() const
{
    const auto presentation = m_show ? m_show->object<IPresentation>() : nullptr;
    if (!presentation || m_size.isEmpty())
        return {};
    QRect rect(QPoint(), getSlideSizeF(presentation.get()).scaled(m_size, Qt::KeepAspectRatio).toSize());
    rect.moveCenter(QRect(QPoint(), m_size).center());
    return rect;
}

void KShowView::resize(double ratio)
{
    m_ratio = ratio;
    if (!m_scenes)
        return;
    m_scenes->setSize(slideRect().size() * ratio, ratio);
    m_scene = m_scenes->scene(m_order->slide());
    // The slide may have lost animations meanwhile.
    if (m_scene) {
        m_played.erase(std::remove_if(m_played.begin(), m_played.end(),
                           [this](const PlayedStep &step) { return !m_scene->timeLine().has(step.sequence, step.step); }),
            m_played.end());
        m_nextStep = qMin(m_nextStep, m_scene->timeLine().stepCount());
    }
}

void KShowView::SetClientSize(int width, int height)
{
    if (std::exchange(m_size, QSize(width, height)) == QSize(width, height))
        return;
    resize(m_ratio);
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

void KShowView::paintSlide(QPainter *painter, const QRect &place)
{
    for (const QRect &bar : QRegion(QRect(QPoint(), m_size)) - place)
        painter->fillRect(bar, Qt::black);
    m_scene->paint(painter, place.topLeft(), m_played, mediumLooks());
    if (m_showsInk)
        m_ink.paint(painter, m_order->slide(), place);
}

MediumLooks KShowView::mediumLooks() const
{
    return [this](unsigned shape) { return m_media->lookOf(m_scene->slide(), shape); };
}

HRESULT KShowView::OnPaint(zpt::PainterExt *painter)
{
    if (!m_show) {
        painter->fill(Qt::black);
        return S_OK;
    }
    const double ratio = painter->device()->devicePixelRatioF();
    if (ratio != m_ratio)
        resize(ratio);
    if (m_cover.isValid()) {
        painter->fill(m_cover);
        return S_OK;
    }
    QPainter *p = painter->painter();
    const QRect slide = slideRect();
    if (m_transition) {
        for (const QRect &bar : QRegion(QRect(QPoint(), m_size)) - slide)
            p->fillRect(bar, Qt::black);
        paintTransition(p, *m_transition);
        return S_OK;
    }
    if (!m_scene) {
        static const NamedText starting { "vyn_vyncore", "Start slide show...", "VY_START_PLAYING" };
        painter->fill(Qt::black);
        p->setPen(Qt::white);
        if (m_order->isAtEnd())
            p->drawText(QRect(0, 12, m_size.width(), 40), Qt::AlignHCenter | Qt::AlignTop,
                QCoreApplication::translate("KShowView", "End of slide show, click to exit."));
        else
            p->drawText(QRect(QPoint(), m_size), Qt::AlignCenter, starting.text());
        return S_OK;
    }
    paintSlide(p, slide);
    m_pointer.paint(p, m_size, [&] { paintSlide(p, slide); });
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
    slide->AddRef();
    *out = slide;
    return S_OK;
}

HRESULT KShowView::GetNextSlide(ISlide **out)
{
    ISlide *next = m_order ? m_order->after() : nullptr;
    if (!next)
        return E_FAIL;
    next->AddRef();
    *out = next;
    return S_OK;
}

QImage KShowView::GetPicture()
{
    if (!m_scene)
        return {};
    // What moves is told as it will be.
    std::vector<PlayedStep> played = m_played;
    for (PlayedStep &step : played)
        step.time = qMax(step.time, qMin(m_scene->timeLine().duration(step.sequence, step.step), 1e9));
    QImage picture = m_scene->picture(played, mediumLooks());
    if (m_showsInk && !m_ink.isEmpty()) {
        QPainter painter(&picture);
        m_ink.paint(&painter, m_order->slide(), QRect(QPoint(), slideRect().size()));
    }
    return picture;
}

HRESULT KShowView::GetRehearsalTimes(int *slide, int *total, bool *isPaused)
{
    if (!m_show || !isRehearsal())
        return E_FAIL;
    *slide = m_spent;
    *total = totalTime(m_times) + m_spent;
    *isPaused = m_paused;
    return S_OK;
}

HRESULT KShowView::get_Slide(vynoldapi::_Slide **result)
{
    if (!result || !m_order || !m_order->slide())
        return E_FAIL;
    return createSlide(m_show->object<vynoldapi::_Presentation>().get(), m_order->slide(), result);
}

HRESULT KShowView::get_RangeKind(int32_t *result)
{
    tv_stdptr<IKShowSlides> slides;
    if (!result || !m_show || FAILED(m_show->GetShowSlides(slides.put())))
        return E_FAIL;
    *result = slides->GetRange();
    return S_OK;
}

HRESULT KShowView::get_SlideShowName(BSTR *result)
{
    tv_stdptr<IKShowSlides> slides;
    if (!result || !m_show || FAILED(m_show->GetShowSlides(slides.put())))
        return E_FAIL;
    *result = bstrFrom(slides->GetShowName());
    return S_OK;
}

HRESULT KShowView::GotoSlide(int32_t index)
{
    if (!m_order)
        return E_FAIL;
    const auto presentation = m_show->object<IPresentation>();
    int count = 0;
    presentation->slides()->getCount(&count);
    if (index < 1 || index > count || !m_order->go(presentation->slides()->item(index - 1)))
        return E_INVALIDARG;
    showSlide(AtOnce);
    return S_OK;
}

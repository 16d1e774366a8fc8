#include "modules/player/show_view.h"

#include "core/base/notify_records.h"
#include "core/paint/painter_ext.h"
#include "vyn/animation/timing/slide_transition.h"
#include "modules/player/rehearsal.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/api/slides/slide_objects.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/document/presentation_page_setup.h"
#include "vyn/model/slides/slide.h"
#include "vyn/view/images/slide_image_generator.h"
#include "vyn/view/panes/pane_lookups.h"

#include <QCoreApplication>
#include <QRandomGenerator>

using zbase::tv_stdptr;

constexpr ULONG IgnoreLeftRelease = 855;
constexpr int PointerRestTime = 3000;
constexpr int FrameTime = 16;
constexpr int RehearsalTick = 250;
static const QRect RehearsalBar(16, 16, 230, 34);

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
    m_order.emplace(presentation.get(), slides.get(), qMax(0, show->GetControlValue()), show->IsLoopUntilStopped());
    m_pictures.emplace(presentation->documentLayer());
    if (const auto host = show->object<IPresentationEventHost>()) {
        m_events.attach(new DocumentEvents(this));
        host->Advise(m_events.get(), 0);
    }
    m_preparing.setSingleShot(true);
    QObject::connect(&m_preparing, &QTimer::timeout, [this] { prepareNext(); });
    m_pointerRests.setSingleShot(true);
    QObject::connect(&m_pointerRests, &QTimer::timeout, [this] { GetCursor()->setVisible(false); });
    return S_OK;
}

void KShowView::stop()
{
    if (!m_show)
        return;
    stopClock();
    m_preparing.stop();
    m_pointerRests.stop();
    if (const auto host = m_show->object<IPresentationEventHost>(); host && m_events)
        host->Unadvise(m_events.get());
    m_events.reset();
    m_pictures.reset();
    m_ink = {};
    m_timed.reset();
    m_times.clear();
    m_order.reset();
    m_left.clear();
    m_document.reset();
    m_show.reset();
}

void KShowView::play()
{
    showPointer();
    showSlide(WithTransition);
}

// ---- The slides ----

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
    if (!m_pictures)
        return;
    m_pictures->setSize(slideRect().size() * ratio, ratio);
    m_frame = m_pictures->picture(m_order->slide());
}

void KShowView::SetClientSize(int width, int height)
{
    if (std::exchange(m_size, QSize(width, height)) == QSize(width, height))
        return;
    resize(m_ratio);
    if (m_transition)
        settle();
    InvalidateRect(nullptr);
}

void KShowView::GetClientSize(int *width, int *height)
{
    if (width)
        *width = m_size.width();
    if (height)
        *height = m_size.height();
}

void KShowView::showSlide(Entrance entrance)
{
    stopClock();
    m_passed = 0;
    noteTime();
    m_cover = QColor();
    m_typed = 0;
    m_actions.reset();
    const QImage before = std::exchange(m_frame, m_pictures->picture(m_order->slide()));
    SlideTransition transition;
    if (m_order->slide())
        transition = slideTransition(m_order->slide());
    m_advancesOnClick = transition.advanceOnClick;
    m_transition.reset();
    const unsigned seed = unsigned(QRandomGenerator::global()->generate() & 0xFFFF);
    const int effect = transition.effect == TransitionEffect::Random ? randomTransition(seed) : transition.effect;
    if (entrance == WithTransition && !isInstantTransition(effect) && transition.length() > 0
        && !m_show->ShowsWithoutAnimation()) {
        m_transition = TransitionFrame { before, m_frame, slideRect(), effect, 0, seed };
        m_length = transition.length();
        startClock(FrameTime);
    } else {
        settle();
    }
    InvalidateRect(nullptr);
    if (const auto window = m_show->object<vynoldapi::SlideShowWindow>()) {
        zavVynSldShowWinSwitchSlidedNotify changed(window.get(), 0);
        window->FireCoreNotify(&changed);
    }
}

void KShowView::settle()
{
    stopClock();
    m_passed = 0;
    m_transition.reset();
    InvalidateRect(nullptr);
    m_preparing.start(0);
    if (isRehearsal() && !m_paused && m_order->slide()) {
        m_timed = m_order->slide();
        startClock(RehearsalTick);
        return;
    }
    const int time = m_order->slide() ? slideTransition(m_order->slide()).advanceTime : -1;
    if (time < 0 || m_paused || m_show->GetAdvanceMode() != IKPlayerCtrlPara::ByTime)
        return;
    m_length = time;
    startClock(qMax(time, FrameTime));
}

void KShowView::noteTime()
{
    if (m_timed && m_spent > 0)
        m_times.emplace_back(m_timed, m_spent);
    m_timed.reset();
    m_spent = 0;
}

void KShowView::startClock(int milliseconds)
{
    m_clock = GetTimer()->start(milliseconds);
}

void KShowView::stopClock()
{
    if (m_clock >= 0)
        GetTimer()->stop(m_clock);
    m_clock = -1;
}

/// The only thing that moves a show on by itself, so that it can also be played step by step.
void KShowView::pass(int milliseconds)
{
    m_passed += milliseconds;
    if (m_transition) {
        m_transition->progress = double(m_passed) / m_length;
        if (m_passed >= m_length)
            return settle();
        const QRect slide = slideRect();
        InvalidateRect(&slide);
    } else if (isRehearsal()) {
        m_spent += milliseconds;
        InvalidateRect(&RehearsalBar);
    } else if (m_passed >= m_length) {
        moveOn();
    } else {
        // Long clocks may ring a little early.
        stopClock();
        startClock(qMax(m_length - m_passed, FrameTime));
    }
}

/// One picture between two events, so that keys are heard soon.
void KShowView::prepareNext()
{
    if (!m_order)
        return;
    for (ISlide *slide : { m_order->after(), m_order->before() }) {
        if (!slide || m_pictures->has(slide))
            continue;
        m_pictures->picture(slide);
        m_preparing.start(0);
        return;
    }
}

void KShowView::documentChanged()
{
    if (!m_order)
        return;
    // Changes come in numbers; the picture is made anew once for all of them.
    m_pictures->drop();
    m_actions.reset();
    QMetaObject::invokeMethod(&m_preparing, [this] {
        if (!m_order || m_pictures->has(m_order->slide()))
            return;
        const auto presentation = m_show->object<IPresentation>();
        int index = 0;
        if (m_order->slide() && (FAILED(presentation->slides()->indexOf(m_order->slide(), &index)) || index < 0)) {
            m_order->next();
            return showSlide(AtOnce);
        }
        resize(m_ratio);
        if (m_transition)
            settle();
        InvalidateRect(nullptr);
        m_preparing.start(0);
    }, Qt::QueuedConnection);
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
    if (m_frame.isNull()) {
        painter->fill(Qt::black);
        if (m_order->isAtEnd()) {
            p->setPen(Qt::white);
            p->drawText(QRect(0, 12, m_size.width(), 40), Qt::AlignHCenter | Qt::AlignTop,
                QCoreApplication::translate("KShowView", "End of slide show, click to exit."));
        }
        return S_OK;
    }
    for (const QRect &bar : QRegion(QRect(QPoint(), m_size)) - slide)
        p->fillRect(bar, Qt::black);
    p->drawImage(slide.topLeft(), m_frame);
    m_ink.paint(p, m_order->slide(), slide, QColor::fromRgba(m_show->GetPenColor()));
    if (isRehearsal())
        paintRehearsal(p, RehearsalBar, m_spent, totalTime(m_times) + m_spent);
    return S_OK;
}

// ---- Commands ----

/// The document takes the show away; not before this call has returned.
void KShowView::finish()
{
    noteTime();
    QTimer::singleShot(0, [document = m_document, application = m_show->object<IKApplication>(),
                              times = std::exchange(m_times, {})] {
        if (document && document->ExitSlideShow() != E_FAIL && !times.empty())
            keepTimes(document.get(), application.get(), times);
    });
}

void KShowView::cover(const QColor &color)
{
    m_cover = m_cover == color ? QColor() : color;
    InvalidateRect(nullptr);
}

void KShowView::moveOn()
{
    if (m_order->isAtEnd())
        return finish();
    m_order->next();
    if (m_order->isAtEnd() && !m_left.empty()) {
        m_order.emplace(m_left.back());
        m_left.pop_back();
    }
    if (m_order->isAtEnd() && !m_show->GetBlackSlideAtEnd())
        return finish();
    showSlide(WithTransition);
}

HRESULT KShowView::run(uint32_t command)
{
    if (!m_order)
        return E_FAIL;
    const auto showIf = [this](bool moved) { return moved ? (showSlide(AtOnce), S_OK) : S_FALSE; };
    switch (command) {
    case ShowCommand::Next:
    case ShowCommand::NextSlide: moveOn(); return S_OK;
    case ShowCommand::Previous:
    case ShowCommand::PreviousSlide: return showIf(m_order->previous());
    case ShowCommand::First: return showIf(m_order->first());
    case ShowCommand::Last: return showIf(m_order->last());
    case ShowCommand::LastViewed: return showIf(m_order->lastViewed());
    case ShowCommand::BlackScreen: cover(Qt::black); return S_OK;
    case ShowCommand::WhiteScreen: cover(Qt::white); return S_OK;
    case ShowCommand::EndBlackScreen: cover(QColor()); return S_OK;
    case ShowCommand::Arrowhead: usePen(false); return S_OK;
    case ShowCommand::BallpointPen: usePen(true); return S_OK;
    case ShowCommand::EraserAll:
        m_ink.erase(m_order->slide());
        InvalidateRect(nullptr);
        return S_OK;
    case ShowCommand::Pause:
        m_paused = true;
        if (!m_transition)
            stopClock();
        return S_OK;
    case ShowCommand::Resume:
        m_paused = false;
        if (!m_transition)
            settle();
        return S_OK;
    case ShowCommand::EndShow:
    case ShowCommand::SyncExitShow: finish(); return S_OK;
    default: return NotHandled;
    }
}

HRESULT KShowView::Exec(const GUID *, ULONG id, OLECMDEXECOPT, IDataPump *)
{
    return run(id);
}

bool KShowView::goToNumber(int number)
{
    const auto presentation = m_show->object<IPresentation>();
    int first = 1, count = 0;
    presentation->pageSetup()->getFirstSlideNumber(&first);
    presentation->slides()->getCount(&count);
    const int index = number - first;
    return index >= 0 && index < count && m_order->go(presentation->slides()->item(index));
}

// ---- Mouse and keys ----

void KShowView::showPointer()
{
    if (m_pointerOff)
        return;
    GetCursor()->setVisible(true);
    m_pointerRests.start(PointerRestTime);
}

const SlideAction *KShowView::actionAt(const QPoint &point)
{
    const QRect slide = slideRect();
    if (!m_order->slide() || m_cover.isValid() || m_transition || !slide.contains(point))
        return nullptr;
    if (!m_actions)
        m_actions = slideActions(m_order->slide(), m_pictures->generator());
    const double scale = getSlideSizeF(m_order->slide()->getPresentation()).width() / slide.width();
    const QPointF twips = QPointF(point - slide.topLeft()) * scale;
    for (const SlideAction &action : *m_actions) {
        if (action.place.containsPoint(twips, Qt::WindingFill))
            return &action;
    }
    return nullptr;
}

void KShowView::follow(const SlideAction &action)
{
    static constexpr uint32_t jumps[] = { 0, ShowCommand::Next, ShowCommand::Previous, ShowCommand::First,
        ShowCommand::Last, ShowCommand::LastViewed, ShowCommand::EndShow };
    if (action.kind > SlideAction::Nothing && action.kind <= SlideAction::EndShow) {
        run(jumps[action.kind]);
    } else if (action.kind == SlideAction::OpenLink && !action.address.isEmpty()) {
        if (const auto window = m_show->object<vynoldapi::SlideShowWindow>()) {
            zavNotfiyArg1<QString> link(NotifyShowLink, window.get(), action.address);
            window->FireCoreNotify(&link);
        }
    } else if (action.kind == SlideAction::NamedShow) {
        playNamedShow(action.show, action.returns);
    } else if (!action.slide.isEmpty()) {
        if (m_order->go(slideOfAction(m_order->slide(), action.slide)))
            showSlide(WithTransition);
    }
}

void KShowView::usePen(bool on)
{
    m_pen = on;
    m_pointerOff = false;
    GetCursor()->setCursor(on ? CursorPen : CursorDefault);
    showPointer();
}

bool KShowView::drawInk(uint32_t action, int button, ZAV_ShiftState shift, const QPoint &point)
{
    const QRect slide = slideRect();
    if (!m_pen || m_transition || m_cover.isValid() || !m_order->slide() || slide.isEmpty())
        return false;
    const QPointF part(double(point.x() - slide.x()) / slide.width(), double(point.y() - slide.y()) / slide.height());
    if (action == MousePress && button == 0)
        m_ink.begin(m_order->slide(), part);
    else if (action == mouseAction(MouseMove) && shift & LeftButton)
        m_ink.draw(part);
    else if (action == MouseRelease)
        m_ink.end();
    else
        return action == MouseClick && button == 0;
    InvalidateRect(nullptr);
    return true;
}

void KShowView::playNamedShow(const QString &name, bool returns)
{
    tv_stdptr<IKShowSlides> slides;
    if (FAILED(m_show->GetNamedShow(name, slides.put())))
        return;
    if (returns)
        m_left.push_back(*m_order);
    m_order.emplace(m_show->object<IPresentation>().get(), slides.get(), 0, false);
    showSlide(WithTransition);
}

HRESULT KShowView::OnMouse(int action, int button, ZAV_ShiftState shift, int x, int y)
{
    if (!m_order)
        return NotHandled;
    if (drawInk(uint32_t(action), button, shift, { x, y })) {
        showPointer();
        return S_OK;
    }
    switch (uint32_t(action)) {
    case mouseAction(MouseMove):
        showPointer();
        GetCursor()->setCursor(m_pen ? CursorPen : actionAt({ x, y }) ? CursorHand : CursorDefault);
        return S_OK;
    // A hand that trembles still clicks.
    case MouseDragQuery: return NoDrag;
    case mouseAction(MouseWheelForward): return run(ShowCommand::Previous);
    case mouseAction(MouseWheelBack): return m_order->isAtEnd() ? S_OK : run(ShowCommand::Next);
    case MouseClick:
        if (button == 0 && std::exchange(m_ignoresClick, false))
            return S_OK;
        if (const SlideAction *found = button == 0 ? actionAt({ x, y }) : nullptr) {
            follow(SlideAction(*found));
            return S_OK;
        }
        if (m_show->GetShowType() == IKPlayerCtrlPara::AtKiosk)
            return S_OK;
        if (button == 0 && !m_advancesOnClick && !m_cover.isValid())
            return S_OK;
        if (button == 1 && m_show->GetRightClickMenu()) {
            openMenu({ x, y });
            return S_OK;
        }
        return run(button == 0 ? ShowCommand::Next : ShowCommand::Previous);
    default: return NotHandled;
    }
}

bool KShowView::typeDigit(ULONG key)
{
    const int digit = key >= '0' && key <= '9' ? int(key - '0')
        : key >= KeyNumpad0 && key <= KeyNumpad0 + 9 ? int(key - KeyNumpad0)
                                                     : -1;
    if (digit < 0)
        return false;
    m_typed = m_typed > 99999 ? digit : m_typed * 10 + digit;
    return true;
}

HRESULT KShowView::OnKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift)
{
    if (!m_order || event != KeyDown)
        return NotHandled;
    static const struct {
        uint32_t key;
        uint32_t command;
    } keys[] = {
        { KeyEscape, ShowCommand::EndShow },
        { KeyMinus, ShowCommand::EndShow },
        { KeySubtract, ShowCommand::EndShow },
        { KeySpace, ShowCommand::Next },
        { KeyEnter, ShowCommand::Next },
        { KeyRight, ShowCommand::Next },
        { KeyDownArrow, ShowCommand::Next },
        { KeyPageDown, ShowCommand::Next },
        { 'N', ShowCommand::Next },
        { KeyBackspace, ShowCommand::Previous },
        { KeyLeft, ShowCommand::Previous },
        { KeyUpArrow, ShowCommand::Previous },
        { KeyPageUp, ShowCommand::Previous },
        { 'P', ShowCommand::Previous },
        { KeyHome, ShowCommand::First },
        { KeyEnd, ShowCommand::Last },
        { 'E', ShowCommand::EraserAll },
        { 'B', ShowCommand::BlackScreen },
        { KeyPeriod, ShowCommand::BlackScreen },
        { 'W', ShowCommand::WhiteScreen },
        { KeyComma, ShowCommand::WhiteScreen },
    };
    const bool kiosk = m_show->GetShowType() == IKPlayerCtrlPara::AtKiosk;
    if (!kiosk && shift & CtrlKey && (key == 'P' || key == 'A'))
        return run(key == 'P' ? ShowCommand::BallpointPen : ShowCommand::Arrowhead);
    // The pen is put down first.
    if (m_pen && key == KeyEscape)
        return run(ShowCommand::Arrowhead);
    if (!kiosk && !(shift & (CtrlKey | AltKey))) {
        if (typeDigit(key))
            return S_OK;
        if (const int number = std::exchange(m_typed, 0); number && key == KeyEnter) {
            if (goToNumber(number))
                showSlide(AtOnce);
            return S_OK;
        }
        if (key == 'H') {
            m_order->nextOfAll();
            showSlide(AtOnce);
            return S_OK;
        }
        if (key == 'S')
            return run(m_paused ? ShowCommand::Resume : ShowCommand::Pause);
        if (key == 'A') {
            m_pointerOff = !m_pointerOff;
            GetCursor()->setVisible(!m_pointerOff);
            return S_OK;
        }
    }
    for (const auto &entry : keys) {
        // Whoever stands before a kiosk may only end the show.
        if (entry.key == key && !(shift & (CtrlKey | AltKey)) && (!kiosk || entry.command == ShowCommand::EndShow))
            return run(entry.command);
    }
    return NotHandled;
}

HRESULT KShowView::OnEvent(ULONG code, ZVALUE a, ZVALUE b)
{
    if (code == TimerExpired && m_order && int(a) == m_clock) {
        pass(int(b));
        return S_OK;
    }
    if (code != IgnoreLeftRelease)
        return NotHandled;
    m_ignoresClick = a != 0;
    return S_OK;
}

HRESULT KShowView::OnSecondEvent(ULONG code, ZVALUE a, ZVALUE b)
{
    if (code != ClientSizeChanged)
        return E_FAIL;
    SetClientSize(int(a), int(b));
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

#include "vyn/ui/ribbon/transitions/transition_preview.h"

#include "core/app/command/command_factory.h"
#include "core/app/command/legacy_command.h"
#include "core/app/window/main_window.h"
#include "core/app/window/sub_window.h"
#include "vyn/api/interfaces/panes.h"
#include "vyn/api/presentation/show/player_module.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/transitions/transitions.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/slide.h"
#include "vyn/show/player/slide_morph.h"
#include "vyn/show/player/transition_painter.h"
#include "vyn/ui/views/document_view.h"
#include "vyn/view/images/slide_image_generator.h"
#include "vyn/view/painting/coord_service.h"
#include "vyn/view/panes/pane.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QPainter>
#include <QPointer>
#include <QRandomGenerator>
#include <QTimer>

using zbase::tv_stdptr;

namespace {

KxVynView *slidePane(KxMainWindow *window)
{
    const KxSubWindow *document = window ? window->currentDocumentWindow() : nullptr;
    if (document) {
        for (KxVynView *view : document->findChildren<KxVynView *>()) {
            if (view->isVisible() && (view->paneKind() == SlideView || view->paneKind() == MasterView))
                return view;
        }
    }
    return nullptr;
}

/// In pixels of the view.
QRect slidePlace(KxVynView *view)
{
    const auto pane = zbase::queryInterface<IKPaneInfo>(view->coreView());
    IPaneService *agent = pane ? pane->GetPaneAgent() : nullptr;
    tv_stdptr<ICoordService> coord;
    tv_stdptr<ICoordCore> places;
    QRectF twips;
    if (!agent || FAILED(agent->QueryService(iidOf<ICoordService>(), coord.putVoid()))
        || FAILED(agent->QueryService(iidOf<ICoordCore>(), places.putVoid())) || FAILED(places->GetItemRect(0, &twips)))
        return {};
    QPointF corners[] = { twips.topLeft(), twips.bottomRight() };
    coord->TwipsToDeviceF(corners, 2);
    const double ratio = view->devicePixelRatioF();
    return QRectF(corners[0] / ratio, corners[1] / ratio).toRect();
}

/// Lies over the slide pane while it plays. Whatever the user does ends it.
class TransitionPlayer : public QWidget {
public:
    TransitionPlayer(KxVynView *view, const TransitionFrame &frame, int duration)
        : QWidget(view)
        , m_frame(frame)
        , m_duration(qMax(1, duration))
    {
        setObjectName(QStringLiteral("TransitionPlayer"));
        setAttribute(Qt::WA_TransparentForMouseEvents);
        setGeometry(frame.area);
        m_frame.area = rect();
        auto *timer = new QTimer(this);
        connect(timer, &QTimer::timeout, this, [this] {
            if (m_clock.elapsed() >= m_duration)
                finish();
            else
                update();
        });
        constexpr int FrameTime = 16;
        timer->start(FrameTime);
        m_clock.start();
        qApp->installEventFilter(this);
        show();
    }

protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        m_frame.progress = qBound(0.0, double(m_clock.elapsed()) / m_duration, 1.0);
        paintTransition(&painter, m_frame);
    }
    bool eventFilter(QObject *receiver, QEvent *event) override
    {
        if (event->type() == QEvent::MouseButtonPress || event->type() == QEvent::KeyPress || event->type() == QEvent::Wheel
            || (event->type() == QEvent::Resize && receiver == parentWidget()))
            finish();
        return false;
    }

private:
    void finish()
    {
        qApp->removeEventFilter(this);
        hide();
        deleteLater();
    }

    TransitionFrame m_frame;
    int m_duration;
    QElapsedTimer m_clock;
};

/// Null for the first slide, which comes out of the dark.
ISlideBase *slideBefore(ISlideBase *slide)
{
    auto *own = dynamic_cast<ISlide *>(slide);
    int index = -1;
    if (own)
        own->getPresentation()->slides()->indexOf(own, &index);
    return index > 0 ? own->getPresentation()->slides()->item(index - 1) : nullptr;
}

/// The face plays; below it stands whether changes are played by themselves.
class KxVynSlidePreviewListCommand : public KListCommand {
public:
    using KListCommand::KListCommand;
    void update() override { setEnabled(!isActiveDocumentReadOnly() && slidePane(mainWindow())); }
    void onTriggered() override { playTransition(mainWindow()); }
};

const KCommandRegistration<KxVynSlidePreviewListCommand, KxMainWindow> preview(u"KxVynSlidePreviewListCommand");

}

void playTransition(KxMainWindow *window)
{
    KxVynView *view = slidePane(window);
    const auto slide = selection::slide();
    if (!view || !slide)
        return;
    delete view->findChild<QWidget *>(QStringLiteral("TransitionPlayer"), Qt::FindDirectChildrenOnly);
    const SlideTransition transition = slideTransition(slide.get());
    TransitionFrame frame;
    frame.seed = QRandomGenerator::global()->generate();
    frame.effect = transition.effect == TransitionEffect::Random ? randomTransition(frame.seed) : transition.effect;
    frame.area = slidePlace(view);
    if (isInstantTransition(frame.effect) || frame.area.isEmpty())
        return;
    const double ratio = view->devicePixelRatioF();
    const auto picture = [&](ISlideBase *shown) {
        QImage image = shown ? paintSlide(shown, frame.area.size() * ratio, SlideView) : QImage();
        image.setDevicePixelRatio(ratio);
        return image;
    };
    frame.from = picture(slideBefore(slide.get()));
    frame.to = picture(slide.get());
    if (auto *own = dynamic_cast<ISlide *>(slide.get()); own && isMorph(frame.effect)) {
        SlideImgGenerator generator(own->getPresentation()->documentLayer(), SlideView);
        frame.morph = std::make_shared<SlideMorph>(
            &generator, dynamic_cast<ISlide *>(slideBefore(own)), own, frame.area.size() * ratio, ratio);
    }
    playSlideSound(transition.sound);
    new TransitionPlayer(view, frame, transition.length());
}

void playChangedTransition(KxMainWindow *window)
{
    if (transitions::isPreviewed())
        playTransition(window);
}

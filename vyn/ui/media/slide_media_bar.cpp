#include "vyn/ui/media/slide_media_bar.h"

#include "core/app/application/application.h"
#include "core/app/application/idle.h"
#include "core/base/module_loader.h"
#include "core/drawing/shape.h"
#include "core/drawing/shape_visual.h"
#include "vyn/api/interfaces/panes.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/automation/shapes/shape_actions.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/media/playback.h"
#include "vyn/ui/views/document_view.h"
#include "vyn/view/painting/coord_service.h"
#include "vyn/view/panes/pane.h"
#include "vyn/view/visuals/shape_visual.h"

using drawing::AbstractShape;

KxVynMediaBarWidget::KxVynMediaBarWidget(KxVynView *view)
    : MediaControls(view)
    , m_view(view)
{
    hide();
    connect(this, &MediaControls::wanted, this, &KxVynMediaBarWidget::play);
    connect(this, &MediaControls::volumeChosen, this, [](int percent, bool isMuted) {
        constexpr double Whole = 100;
        media::change([=](MediaPlayback &playback) {
            playback.volume = percent / Whole;
            playback.isMuted = isMuted;
        });
    });
    KApplication::idleService()->add(this, false);
}

KxVynMediaBarWidget::~KxVynMediaBarWidget()
{
    if (graph())
        graph()->Stop();
}

bool KxVynMediaBarWidget::event(QEvent *event)
{
    if (int(event->type()) == IdleRefreshEvent) {
        follow();
        return true;
    }
    return MediaControls::event(event);
}

void KxVynMediaBarWidget::follow()
{
    const bool isInFront = m_view->isVisible() && m_view->paneKind() == SlideView && m_view->window()->isActiveWindow();
    const auto selected = isInFront ? media::selected() : QList<AbstractShape *>();
    AbstractShape *shape = selected.size() == 1 ? selected.first() : nullptr;
    if (shape != m_shape.get()) {
        stop();
        m_shape = shape;
    }
    const QRect place = shape ? placeOf(shape) : QRect();
    if (place.isEmpty() || !place.intersects(m_view->rect())) {
        hide();
        return;
    }
    const MediaPlayback playback = media::playback();
    constexpr double Percent = 100;
    setVolume(qRound(playback.volume * Percent), playback.isMuted);
    const QSize size = sizeHint();
    // Below the medium, or over its lower edge where the pane ends.
    const int left = qBound(0, place.center().x() - size.width() / 2, qMax(0, m_view->width() - size.width()));
    setGeometry(QRect(QPoint(left, qMin(place.bottom() + 6, m_view->height() - size.height())), size));
    show();
}

QRect KxVynMediaBarWidget::placeOf(const AbstractShape *shape) const
{
    const auto pane = zbase::queryInterface<IKPaneInfo>(m_view->coreView());
    IPaneService *agent = pane ? pane->GetPaneAgent() : nullptr;
    zbase::tv_stdptr<ICoordService> coord;
    zbase::tv_stdptr<ICoordCore> places;
    QRectF page;
    if (!agent || FAILED(agent->QueryService(iidOf<ICoordService>(), coord.putVoid()))
        || FAILED(agent->QueryService(iidOf<ICoordCore>(), places.putVoid())) || FAILED(places->GetItemRect(0, &page)))
        return {};
    constexpr double TwipsPerPoint = 20;
    const QRectF points = pageRectOf(shape);
    QPointF corners[] = { page.topLeft() + points.topLeft() * TwipsPerPoint, page.topLeft() + points.bottomRight() * TwipsPerPoint };
    coord->TwipsToDeviceF(corners, 2);
    const double ratio = m_view->devicePixelRatioF();
    return QRectF(corners[0] / ratio, corners[1] / ratio).toRect();
}

void KxVynMediaBarWidget::play()
{
    // Stays loaded: what plays is made of its code.
    static KModule player(QStringLiteral("player"));
    auto *make = player.load() ? player.resolve<MediaGraphEntry>("_pl_CreateMediaGraph") : nullptr;
    KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
    if (!make || !m_shape.get() || !presentation)
        return;
    zbase::tv_bstr folder;
    presentation->get_Path(folder.put());
    const MediaPlayback playback = media::playback();
    constexpr double Percent = 100;
    const MediaSettings settings { qRound(playback.volume * Percent), playback.isMuted, playback.loops, playback.rewinds, media::cut() };
    const MediaRequest request { m_shape->media(), folder.toQString(), settings, [this] {
                                    refresh();
                                    showPicture();
                                } };
    zbase::tv_stdptr<IKMediaGraph> graph;
    if (FAILED(make(&request, graph.put())))
        return;
    setGraph(graph.get());
    graph->Run();
}

void KxVynMediaBarWidget::stop()
{
    if (!graph())
        return;
    const zbase::tv_stdptr<IKMediaGraph> last(graph());
    last->Stop();
    showPicture();
    setGraph(nullptr);
}

void KxVynMediaBarWidget::showPicture()
{
    auto *visual = m_shape.get() ? dynamic_cast<VynIndividualShapeVisual *>(m_shape->getActiveShapeVisual()) : nullptr;
    if (!visual || !graph())
        return;
    const QImage picture = graph()->GetPicture();
    m_frame = picture.isNull() ? zpt::VariantImage() : zpt::VariantImage::fromImage(picture);
    visual->updateVideoCurrentFrame(picture.isNull() ? nullptr : &m_frame);
    visual->markRedrawDirty(RedrawContent);
}

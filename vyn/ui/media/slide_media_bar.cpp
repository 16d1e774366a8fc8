#include "vyn/ui/media/slide_media_bar.h"

#include "core/app/application/application.h"
#include "core/app/application/idle.h"
#include "core/drawing/shape.h"
#include "vyn/api/interfaces/panes.h"
#include "vyn/application/application.h"
#include "vyn/application/media/media_graphs.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/automation/shapes/shape_actions.h"
#include "vyn/commands/dispatch/run_dialog.h"
#include "vyn/commands/media/playback.h"
#include "vyn/ui/views/document_view.h"
#include "vyn/view/painting/coord_service.h"
#include "vyn/view/panes/pane.h"

#include <QFileInfo>
#include <QStyle>
#include <QToolButton>

using drawing::AbstractShape;

KxVynMediaBarWidget::KxVynMediaBarWidget(KxVynView *view)
    : MediaControls(view)
    , m_view(view)
    , m_about(addButton(style()->standardIcon(QStyle::SP_MessageBoxInformation), {}))
    , m_cover(addButton(KApplication::loadIcon(QStringLiteral("InsertPictureFromFile")), tr("Use this picture as the cover")))
    , m_trim(addButton(KApplication::loadIcon(QStringLiteral("MovieFile")), tr("Trim")))
{
    hide();
    connect(this, &MediaControls::graphNeeded, this, [this] {
        if (m_graphs && m_shape.get())
            setGraph(m_graphs->make(m_shape.get()));
    });
    connect(m_cover, &QToolButton::clicked, this, [this] { media::setPoster(graph()->GetPicture()); });
    connect(m_trim, &QToolButton::clicked, this, [] { runDialog(media::TrimDialog, nullptr); });
    connect(this, &MediaControls::wanted, this, &media::togglePlay);
    connect(this, &MediaControls::volumeChosen, this, [](int percent, bool isMuted) {
        constexpr double Whole = 100;
        media::change(media::VolumeStep, [=](MediaPlayback &playback) {
            playback.volume = percent / Whole;
            playback.isMuted = isMuted;
        });
    });
    KApplication::idleService()->add(this, false);
}

KxVynMediaBarWidget::~KxVynMediaBarWidget() = default;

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
    KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
    KMediaGraphs *graphs = presentation ? &presentation->media() : nullptr;
    if (isInFront && (shape != m_shape.get() || graphs != m_graphs)) {
        // What isn't selected any more falls silent, and shows its poster again.
        if (m_graphs && m_shape.get())
            m_graphs->release(m_shape.get());
        if (m_graphs)
            disconnect(m_graphs, nullptr, this, nullptr);
        m_shape = shape;
        m_graphs = graphs;
        if (graphs)
            connect(graphs, &KMediaGraphs::changed, this, [this] {
                refresh();
                if (m_shape.get())
                    tellAbout(m_shape.get());
            });
    }
    const QRect place = shape ? placeOf(shape) : QRect();
    if (place.isEmpty() || !place.intersects(m_view->rect())) {
        hide();
        return;
    }
    IKMediaGraph *now = graphs->find(shape);
    if (now != graph())
        setGraph(now);
    graphs->updateSettings(shape);
    const MediaPlayback playback = media::playback();
    tellAbout(shape);
    constexpr double Percent = 100;
    setVolume(qRound(playback.volume * Percent), playback.isMuted);
    const QSize size = sizeHint();
    // Below the medium, or over its lower edge where the pane ends.
    const int left = qBound(0, place.center().x() - size.width() / 2, qMax(0, m_view->width() - size.width()));
    setGeometry(QRect(QPoint(left, qMin(place.bottom() + 6, m_view->height() - size.height())), size));
    show();
}

void KxVynMediaBarWidget::tellAbout(const AbstractShape *shape)
{
    const bool isVideo = media::isVideo(shape), canChange = media::canChange();
    m_cover->setVisible(isVideo);
    m_cover->setEnabled(canChange && graph() && !graph()->GetPicture().isNull());
    m_trim->setEnabled(canChange);
    ZVALUE known = 0;
    shape->media()->GetProperty(MediaLength, &known);
    const qint64 length = graph() && graph()->GetDuration() > 0 ? graph()->GetDuration() : qint64(known);
    const QString name = shape->media()->text(MediaName), link = shape->media()->text(MediaLink);
    const QString file = tr("File: %1").arg(QFileInfo(link.isEmpty() ? name : link).fileName());
    m_about->setToolTip(length > 0 ? tr("Total Playing Time: %1").arg(formatMediaTime(length)) + QLatin1Char('\n') + file : file);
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

#include "vyn/ui/media/show_media_bar.h"

KxVynPlayerMediaBar::KxVynPlayerMediaBar(QWidget *parent)
    : MediaControls(parent)
{
    hide();
    constexpr int Often = 100;
    m_clock.setInterval(Often);
    connect(&m_clock, &QTimer::timeout, this, &MediaControls::refresh);
}

void KxVynPlayerMediaBar::showFor(IKMediaGraph *graph, const QRectF &place)
{
    setGraph(nullptr);
    const MediaSettings settings = graph->GetSettings();
    setVolume(settings.volume, settings.isMuted);
    setGraph(graph);
    const QSize size = sizeHint();
    const QPoint corner(int(place.center().x()) - size.width() / 2, int(place.bottom()) - size.height());
    const QSize room = parentWidget()->size() - size;
    setGeometry(QRect(QPoint(qBound(0, corner.x(), qMax(0, room.width())), qBound(0, corner.y(), qMax(0, room.height()))), size));
    show();
    raise();
    m_clock.start();
}

void KxVynPlayerMediaBar::leave()
{
    hide();
    m_clock.stop();
    setGraph(nullptr);
}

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
    const QRect screen = parentWidget()->rect(), seen = place.toRect() & screen;
    QSize size = sizeHint();
    constexpr int Margin = 10;
    if (seen.width() > size.width()) {
        const int usual = screen.width() * 2 / 3;
        size.setWidth(usual <= seen.width() ? usual : qMax(size.width(), seen.width() - Margin));
    }
    const QPoint corner(seen.center().x() - size.width() / 2, seen.bottom() - size.height());
    const QSize room = screen.size() - size;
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

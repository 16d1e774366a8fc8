/*
 * Shows a medium inside a dialog by means of a graph from the player module. open() makes the
 * graph, which calls follow() back; follow() keeps the latest picture for paintEvent() and emits
 * changed(). A video first runs muted until a picture comes, then is paused, rewound and given its
 * real settings.
 */
#include "vyn/ui/dialogs/media/media_screen.h"

#include "core/base/module_loader.h"
#include "core/drawing/picture_colors.h"
#include "core/drawing/shape.h"
#include "vyn/automation/shapes/media/links.h"

#include <QPainter>
#include <QTimer>

MediaScreen::MediaScreen(QWidget *parent)
    : QWidget(parent)
{
    setAttribute(Qt::WA_OpaquePaintEvent);
}

MediaScreen::~MediaScreen()
{
    // Should the graph still call follow() while it stops, nobody may hear changed() from a screen
    // that is going away.
    blockSignals(true);
    if (m_graph)
        m_graph->Stop();
}

bool MediaScreen::open(const drawing::AbstractShape *shape, const QString &folder)
{
    IKExObjAtom *medium = shape->media();
    m_crop = drawing::pictureOf(shape).sourceRectangle();
    // Stays loaded: what plays is made of its code.
    static KModule player(QStringLiteral("player"));
    auto *make = player.load() ? player.resolve<MediaGraphEntry>("_pl_CreateMediaGraph") : nullptr;
    m_isOpening = medium->mediaKind() == MediaVideo;
    MediaSettings quiet = m_settings;
    quiet.isMuted = m_isOpening;
    const MediaRequest request { medium, folder, quiet, [this] { follow(); }, links::mayPlay(shape, folder) };
    if (!make || FAILED(make(&request, m_graph.put())))
        return false;
    m_isOpening ? m_graph->Run() : m_graph->Pause();
    return true;
}

void MediaScreen::follow()
{
    // The callback may come before open() has its graph.
    if (!m_graph)
        return;
    const QImage picture = m_graph->GetPicture();
    if (!picture.isNull()) {
        m_picture = picture;
        update();
        // Not at once: the engine is handing it over.
        if (std::exchange(m_isOpening, false)) {
            QTimer::singleShot(0, this, [this] {
                m_graph->Pause();
                m_graph->SetPosition(0);
                m_graph->SetSettings(m_settings);
            });
        }
    }
    Q_EMIT changed();
}

void MediaScreen::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.fillRect(rect(), Qt::black);
    if (m_picture.isNull())
        return;
    // The intersection keeps a crop that reaches beyond the picture from reading outside it.
    const QRectF seen = m_crop.of(QRectF(m_picture.rect())) & QRectF(m_picture.rect());
    // A part of 400 by 200 in a screen of 425 by 260 becomes 425 by 212.5, centred with black
    // above and below.
    QRectF area(QPointF(), seen.size().scaled(size(), Qt::KeepAspectRatio));
    area.moveCenter(QRectF(rect()).center());
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.drawImage(area, m_picture, seen);
}

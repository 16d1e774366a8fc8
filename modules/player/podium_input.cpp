/*
 * Paints a running show once more in the speaker's pane and hands his input back to it. toPane is
 * the one mapping between both views: painting and changed areas go through it, mouse places
 * through its inverse. Until OnSecondEvent has brought the pane's size, that mapping has scale 0
 * and no inverse, so painting and mouse input check for this first.
 */
#include "modules/player/podium_input.h"

#include "core/paint/painter_ext.h"
#include "modules/player/show_view.h"

#include <QCoreApplication>

QTransform KPodiumInput::toPane() const
{
    const QRectF slide = m_show ? m_show->slideRect() : QRect();
    if (slide.isEmpty() || m_size.isEmpty())
        return QTransform::fromScale(0, 0);
    // The smaller ratio keeps the whole slide in sight. A slide of 1600 x 900 at 0,0 in a pane of
    // 800 x 600 gets min(0.5, 0.67) = 0.5, and its corner lies at (400, 300) - (800, 450) * 0.5 =
    // (0, 75).
    const double scale = qMin(m_size.width() / slide.width(), m_size.height() / slide.height());
    const QPointF corner = QRectF(QPointF(), m_size).center() - slide.center() * scale;
    return QTransform(scale, 0, 0, scale, corner.x(), corner.y());
}

void KPodiumInput::showChanged(const QRect *rect)
{
    // Rounded outwards, so that pixels which the change touches only in part are painted again
    // too.
    const QRect changed = rect ? toPane().mapRect(QRectF(*rect)).toAlignedRect() : QRect();
    m_pane->InvalidateRect(rect ? &changed : nullptr);
}

void KPodiumInput::mapToGlobal(int *x, int *y) const
{
    const QPoint point = toPane().map(QPoint(*x, *y));
    *x = point.x();
    *y = point.y();
    m_pane->MapToGlobal(x, y);
}

HRESULT KPodiumInput::OnPaint(zpt::PainterExt *painter)
{
    painter->fill(Qt::black);
    const QTransform toPane = this->toPane();
    if (!toPane.isInvertible())
        return S_OK;
    QPainter *p = painter->painter();
    p->save();
    p->setTransform(toPane, true);
    p->setRenderHint(QPainter::SmoothPixmapTransform);
    m_show->paintFrame(p);
    p->restore();
    if (!m_show->isCovered())
        return S_OK;
    // Who forgot it would talk to a dark wall.
    p->setPen(Qt::gray);
    p->drawText(QRect(QPoint(), m_size), Qt::AlignCenter,
        QCoreApplication::translate("KShowView", "The audience sees no slide."));
    return S_OK;
}

HRESULT KPodiumInput::OnMouse(int action, int button, ZAV_ShiftState shift, int x, int y)
{
    if (!toPane().isInvertible())
        return NotHandled;
    const zbase::tv_stdptr<IViewEvent> alive(this); // the click may end the show
    return m_show->takeMouse(true, action, button, shift, pointOfShow({ x, y }));
}

HRESULT KPodiumInput::OnKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift)
{
    const zbase::tv_stdptr<IViewEvent> alive(this);
    return m_show ? m_show->OnKeyboard(event, key, shift) : NotHandled;
}

/// Timers are the show's own.
HRESULT KPodiumInput::OnEvent(ULONG code, ZVALUE a, ZVALUE b)
{
    return m_show && code != TimerExpired ? m_show->OnEvent(code, a, b) : NotHandled;
}

HRESULT KPodiumInput::OnSecondEvent(ULONG code, ZVALUE a, ZVALUE b)
{
    // A size without width or height is passed over, and the last usable one stays.
    if (code == ClientSizeChanged && a > 0 && b > 0)
        m_size = { int(a), int(b) };
    return S_OK;
}

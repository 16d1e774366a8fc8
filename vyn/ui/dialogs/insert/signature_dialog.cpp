/*
 * Collects pen strokes in a widget and hands them over as a transparent picture when the dialog is
 * accepted. Mouse events add points to m_strokes; paintInk draws these both on the screen and into
 * the picture, so the two look alike. The pad emits changed() when a stroke begins and when it is
 * cleared, and the dialog then enables or disables its buttons. The picture goes through
 * userData(), which must point to a QImage by the time of accept().
 */
#include "vyn/ui/dialogs/insert/signature_dialog.h"

#include "core/app/style/style.h"
#include "core/base/units.h"

#include <QDialogButtonBox>
#include <QLabel>
#include <QMouseEvent>
#include <QPainter>
#include <QPushButton>
#include <QVBoxLayout>

KSignaturePad::KSignaturePad(QWidget *parent)
    : QWidget(parent)
{
    setCursor(Qt::CrossCursor);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
}

QSize KSignaturePad::sizeHint() const { return { px(480), px(180) }; }

void KSignaturePad::clear()
{
    m_strokes.clear();
    update();
    Q_EMIT changed();
}

/// Through the middles between the points, so that quick strokes have no corners.
static QPainterPath smooth(const QPolygonF &points)
{
    // Needs at least one point; mousePressEvent begins each stroke with one.
    QPainterPath path(points.first());
    // A mere click leaves a single point. The tiny line gives the round pen something to draw, so
    // that a dot appears.
    if (points.size() == 1)
        path.lineTo(points.first() + QPointF(0.1, 0));
    // Each point bends the curve, which ends halfway to the next one. With (0,0), (10,0), (10,10)
    // it runs to (10,5), bent by (10,0), and the last line goes on to (10,10).
    for (int i = 1; i + 1 < points.size(); ++i)
        path.quadTo(points[i], (points[i] + points[i + 1]) / 2);
    path.lineTo(points.last());
    return path;
}

void KSignaturePad::paintInk(QPainter &painter) const
{
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(QColor(0x10, 0x20, 0x60), px(3), Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    for (const QPolygonF &stroke : m_strokes)
        painter.drawPath(smooth(stroke));
}

QImage KSignaturePad::picture() const
{
    constexpr int Fine = 3;
    QRectF ink;
    // The margin holds the half of the pen that lies outside the points. It also gives a single
    // point, whose rectangle is empty, a size that counts in the union.
    for (const QPolygonF &stroke : m_strokes)
        ink |= stroke.boundingRect().adjusted(-px(3), -px(3), px(3), px(3));
    if (ink.isEmpty())
        return {};
    // Ink of 100 by 40 gives an image of 300 by 120.
    QImage image((ink.size() * Fine).toSize(), QImage::Format_ARGB32_Premultiplied);
    image.fill(Qt::transparent);
    QPainter painter(&image);
    // Scaling comes first, so the shift that follows is in the pad's own units and brings the
    // ink's corner to 0,0.
    painter.scale(Fine, Fine);
    painter.translate(-ink.topLeft());
    paintInk(painter);
    painter.end();
    image.setDotsPerMeterX(qRound(72 / MetersPerInch));
    image.setDotsPerMeterY(qRound(72 / MetersPerInch));
    return image;
}

void KSignaturePad::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.fillRect(rect(), Qt::white);
    painter.setPen(palette().mid().color());
    painter.drawRect(rect().adjusted(0, 0, -1, -1));
    painter.setPen(QPen(palette().mid().color(), 1, Qt::DashLine));
    // The line to sign on is drawn here and not in paintInk, which keeps it out of the picture.
    const int line = height() * 3 / 4;
    painter.drawLine(px(16), line, width() - px(16), line);
    paintInk(painter);
}

void KSignaturePad::mousePressEvent(QMouseEvent *event)
{
    if (event->button() != Qt::LeftButton)
        return;
    m_strokes.append(QPolygonF(QVector<QPointF> { event->localPos() }));
    update();
    Q_EMIT changed();
}

void KSignaturePad::mouseMoveEvent(QMouseEvent *event)
{
    // During a move the held buttons are in buttons(), while button() names none. There may be no
    // stroke to go on with after clear(). No changed() is needed, as a longer stroke doesn't alter
    // whether the pad is empty.
    if (!(event->buttons() & Qt::LeftButton) || m_strokes.isEmpty())
        return;
    m_strokes.last().append(event->localPos());
    update();
}

void KSignaturePad::mouseReleaseEvent(QMouseEvent *) { update(); }

KxSignatureDlg::KxSignatureDlg(QWidget *parent)
    : KxShellDialog(parent)
    , m_pad(new KSignaturePad(this))
{
    setWindowTitle(tr("New Signature"));
    auto *layout = new QVBoxLayout(this);
    layout->addWidget(new QLabel(tr("Sign here. The signature is kept on this computer only.")));
    layout->addWidget(m_pad, 1);
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    QPushButton *clear = buttons->addButton(tr("C&lear"), QDialogButtonBox::ResetRole), *insert = buttons->button(QDialogButtonBox::Ok);
    insert->setText(tr("&Insert"));
    layout->addWidget(buttons);
    const auto update = [this, clear, insert] {
        clear->setEnabled(!m_pad->isEmpty());
        insert->setEnabled(!m_pad->isEmpty());
        insert->setDefault(true);
    };
    connect(m_pad, &KSignaturePad::changed, this, update);
    connect(clear, &QPushButton::clicked, m_pad, &KSignaturePad::clear);
    connect(buttons, &QDialogButtonBox::accepted, this, &KxSignatureDlg::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &KxSignatureDlg::reject);
    // This is the lambda above, not QWidget::update(). It sets the buttons for the empty pad,
    // before any changed() comes.
    update();
}

void KxSignatureDlg::accept()
{
    *static_cast<QImage *>(userData()) = m_pad->picture();
    KxShellDialog::accept();
}

/*
 * Draws the rows from which widths and dashes of borders are picked: a name at the left, if there
 * is one, then a line through the middle of the row. addBorderWidths() varies the width of a solid
 * line, addBorderDashes() the dash at one width. Rows draw their line with drawLineStyleSample(),
 * which also works without a row.
 */
#include "vyn/ui/galleries/tables/border_samples.h"

#include "core/app/command/command.h"
#include "core/app/style/draw_help.h"
#include "core/drawing/outline_painter.h"

#include <QCoreApplication>
#include <QFontMetrics>
#include <QGuiApplication>
#include <QLocale>
#include <QPainter>

void drawLineStyleSample(QPainter *painter, const QPoint &from, const QPoint &to, drawing::LineDashType dash, double points,
    const QColor &color, bool slanted)
{
    // A sample has little room: thin lines are a pixel wide, thick ones a little thinner than on the slide.
    const double width = points < 2 ? 1 : points < 3 ? 2 : points < 4 ? 3 : points < 6 ? 4 : 5;
    // Before scaling, 2.25 points give a width of 2, 4.5 give 4, and 6 or more give 5, so the
    // widest lines look alike.
    QPen pen(color, KQIVStyle::dpiScaled(width), Qt::SolidLine, Qt::FlatCap);
    // Qt measures dashes in pen widths, so the pattern grows with the line.
    if (dash != drawing::DashSolid)
        pen.setDashPattern(drawing::dashLengths(dash));
    painter->save();
    // With flat caps the dots of a diagonal would be tilted blocks.
    if (slanted && dash == drawing::DashSysDot) {
        pen.setCapStyle(Qt::RoundCap);
        painter->setRenderHint(QPainter::Antialiasing);
    }
    painter->setPen(pen);
    painter->drawLine(from, to);
    painter->restore();
}

BorderSampleItem::BorderSampleItem(
    KGalleryAbstractModel *model, drawing::LineDashType dash, double points, const QString &text)
    : KGalleryModelAbstractItem(model)
    , m_dash(dash)
    , m_points(points)
{
    setText(text);
    setDetail(text);
}

QSize BorderSampleItem::sizeHint(ViewType) const
{
    return { px(150), px(26) };
}

void BorderSampleItem::drawContent(QPainter *painter, const QRect &rect, ViewType)
{
    const QColor ink = KAppSkin::instance()->colors().text;
    const int margin = px(8);
    int left = rect.left() + margin;
    if (!text().isEmpty()) {
        // Names of widths all get the room of this one text, so their lines begin at the same
        // place. A row without a width is as wide as its own name.
        const QString widest = m_points > 0 ? QStringLiteral("0,25 pt") : text();
        const int names = QFontMetrics(QGuiApplication::font()).horizontalAdvance(widest) + px(4);
        KDrawHelpFunc::drawColorText(
            painter, QRect(left, rect.top(), names, rect.height()), Qt::AlignRight | Qt::AlignVCenter, text(), ink);
        left += names + margin;
    }
    // Without a width there is no line to show, and the name stands alone.
    if (m_points <= 0)
        return;
    drawLineStyleSample(painter, { left, rect.center().y() }, { rect.right() - margin, rect.center().y() }, m_dash, m_points,
        m_color.isValid() ? m_color : ink);
}

QVector<BorderSampleItem *> addBorderWidths(KGalleryAbstractModel *model)
{
    QVector<BorderSampleItem *> items;
    // The format drops zeros at the end: 1.0 becomes 1, while 2.25 keeps its digits, with the
    // decimal sign of the system.
    for (const double points : kBorderPoints)
        items.append(new BorderSampleItem(model, drawing::DashSolid, points,
            QCoreApplication::translate("KxLineWeightGroup", "%1 pt").arg(QLocale::system().toString(points, 'g', 6))));
    return items;
}

QVector<BorderSampleItem *> addBorderDashes(KGalleryAbstractModel *model)
{
    constexpr double Seen = 2.25;
    QVector<BorderSampleItem *> items;
    // No name is passed, so the line takes the full row between its margins.
    for (const drawing::LineDashType dash : kBorderDashes)
        items.append(new BorderSampleItem(model, dash, Seen));
    return items;
}

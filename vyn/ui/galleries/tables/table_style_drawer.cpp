/*
 * Paints a sample of a table style by asking a temporary table how it would look. DrawStyle()
 * gives a table of five by five cells the style and options, then reads fills, lines and text
 * colours back through TableProperties. Theme colours and fills are resolved by the theme agent.
 * The background comes first, then cell after cell with its fill, its borders and a dash for the
 * text.
 */
#include "vyn/ui/galleries/tables/table_style_drawer.h"

#include "core/drawing/fill_painter.h"
#include "core/drawing/outline_painter.h"
#include "core/drawing/theme_agent.h"
#include "vyn/tables/model/table_graphic.h"
#include "vyn/tables/styles/table_properties.h"

#include <QImage>
#include <QPainter>

using namespace objtable;
using namespace drawing;

void KTableStyleDrawer::DrawStyle(QPainter *painter, const QRectF &rect, const TableStylePtr &style, bool colored) const
{
    constexpr int Lines = 5;
    // Grey samples are drawn in colour into an image and then converted. The inner call leaves
    // colored at its default, so it does not come here again. At a pixel ratio of 2, a sample of
    // 100 by 60 uses an image of 200 by 120 and stays sharp.
    if (!colored) {
        const double pixels = painter->device()->devicePixelRatioF();
        QImage image((rect.size() * pixels).toSize(), QImage::Format_RGB32);
        image.setDevicePixelRatio(pixels);
        QPainter inner(&image);
        DrawStyle(&inner, { {}, rect.size() }, style);
        inner.end();
        painter->drawImage(rect.topLeft(), image.convertToFormat(QImage::Format_Grayscale8));
        return;
    }
    const ObjectRef<TableGraphic> table = ObjectRef<TableGraphic>::adopt(new TableGraphic);
    table->initialize(Lines, Lines, { Lines, Lines });
    table->setStyle(style->id, style);
    table->setOptions(m_options);
    // Reads from the table through a plain pointer, so the table has to live longer than this.
    const TableProperties look(table.get());
    const SchemeColorInterpreter colors = m_theme->colorInterpreter();
    const auto fillBox = [&](const QRectF &box, const Fill &own, const StyleMatrixReference &reference) {
        // Index 0 refers to no fill of the theme, so the own fill counts even if it is null.
        // Otherwise the theme's fill is used, with the colour of the reference as its placeholder
        // colour.
        const bool isOwn = !own.isNull() || !reference.index();
        QPainterPath path;
        path.addRect(box);
        FillArea area;
        area.rect = box;
        fillPath(painter, path,
            isOwn ? FillFetcher(colors, own) : FillFetcher(colors.withPhColor(reference.color()), m_theme->fillAt(int(reference.index()))),
            area);
    };

    painter->save();
    // Gives the sample a ground even where the style has no background.
    painter->fillRect(rect, colors.toRgb(Color(Color::Background1)));
    fillBox(rect, style->background, style->backgroundReference);
    // One less than the width keeps the last line inside. Multiplying before dividing spreads the
    // rest: a width of 103 puts the lines at 0, 20, 40, 61, 81 and 102.
    const auto x = [&](int column) { return rect.left() + int(rect.width() - 1) * column / Lines; };
    const auto y = [&](int row) { return rect.top() + int(rect.height() - 1) * row / Lines; };
    for (int row = 0; row < Lines; ++row) {
        for (int column = 0; column < Lines; ++column) {
            const QRectF cell(QPointF(x(column), y(row)), QPointF(x(column + 1), y(row + 1)));
            const TableProperties::Fill fill = look.fill(row, column);
            fillBox(cell, fill.own, fill.reference);
            // Neighbours share an edge. The fill of the next cell begins on it and may cover the
            // line, so that cell draws the edge again as its own left or top side.
            const std::pair<CellPart, QLineF> sides[] = { { LeftLine, { cell.topLeft(), cell.bottomLeft() } },
                { TopLine, { cell.topLeft(), cell.topRight() } }, { RightLine, { cell.topRight(), cell.bottomRight() } },
                { BottomLine, { cell.bottomLeft(), cell.bottomRight() } } };
            for (const auto &[side, way] : sides) {
                LineProp line;
                const bool isSeen = look.line(side, row, column, line)
                    && (line.isReference() || OutlineFetcher(colors, line.outline).isVisible());
                if (!isSeen)
                    continue;
                // A pen made from just a colour is solid and one unit wide, so widths and dashes
                // of the style do not show.
                painter->setPen(line.isReference() ? line.reference.color().toRgb(colors)
                                                   : OutlineFetcher(colors, line.outline).fill().fillColor());
                painter->drawLine(way);
            }
            const Color text = look.textColor(row, column);
            // The dash takes the middle 60 percent: in a cell 20 wide it runs from 4 to 16. Its
            // height is cut to a whole number.
            const double dash = cell.width() * 0.3, middle = int(cell.center().y());
            painter->setPen(text.isEmpty() ? QColor(Qt::black) : text.toRgb(colors));
            painter->drawLine(QLineF(cell.center().x() - dash, middle, cell.center().x() + dash, middle));
        }
    }
    painter->restore();
}

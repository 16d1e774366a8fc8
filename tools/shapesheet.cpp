// Draws every built-in shape and text warp with its name: shapesheet OUT.png [WIDTH HEIGHT of a shape]
#include "core/drawing/geometry_2d.h"

#include <QGuiApplication>
#include <QImage>
#include <QPainter>

#include <cstdio>

using namespace drawing;

namespace {

// Draws the preset shapes and text warps on one sheet, 12 to a row, with number and name below.
// The main function counts through the types and moves the painter to each cell; drawShape then
// asks the geometry for paths, text rectangle, connection sites and handles, all for the same
// size, and tints each filled path by its fill mode. Text warps are drawn as outlines only.
QColor shade(const QColor &base, int fillMode)
{
    switch (fillMode) {
    case PathFillLighten: return base.lighter(140);
    case PathFillLightenLess: return base.lighter(120);
    case PathFillDarken: return base.darker(140);
    case PathFillDarkenLess: return base.darker(120);
    default: return base;
    }
}

/// Outline, text rectangle (grey), connection sites (green) and handles (yellow).
void drawShape(QPainter &p, PresetShapeType type, const QSizeF &size)
{
    // The geometry gets its size in EMU and the scale 1 / Emu brings the results back to pixels: a
    // width of 110 goes in as 1047750 and comes out as 110.
    constexpr double Emu = 9525;
    const Geometry2D geometry(type);
    for (const PainterPathItem &item : geometry.paths(size * Emu, {}, 1 / Emu)) {
        if (item.fill && !isTextWarp(type))
            p.fillPath(item.path, shade(QColor(150, 180, 225), item.fillMode));
        if (item.stroke)
            p.strokePath(item.path, QPen(QColor(20, 40, 90), 1.3));
    }
    // A pen of width 0 is cosmetic, one pixel wide under any transform.
    p.setPen(QPen(Qt::gray, 0, Qt::DotLine));
    p.drawRect(geometry.textRect(size * Emu, {}, 1 / Emu));
    p.setPen(QPen(Qt::black, 0));
    p.setBrush(QColor(60, 170, 60));
    for (const ConnectionSite &site : geometry.connectionSites(size * Emu, 1 / Emu))
        p.drawEllipse(site.point, 2, 2);
    p.setBrush(Qt::yellow);
    for (const QPointF &handle : geometry.interpretControlPoints(size * Emu, {}, 1 / Emu))
        p.drawEllipse(handle, 3, 3);
    p.setBrush(Qt::NoBrush);
}

}

int main(int argc, char **argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QGuiApplication application(argc, argv);
    // A width without a height is refused.
    if (argc != 2 && argc != 4) {
        std::fprintf(stderr, "shapesheet OUT.png [WIDTH HEIGHT]\n");
        return 2;
    }
    const QSizeF size = argc == 4 ? QSizeF(atof(argv[2]), atof(argv[3])) : QSizeF(110, 80);
    constexpr int Columns = 12, Count = PresetShapeCount + TextWarpCount;
    const QSizeF cell = size + QSizeF(50, 50);
    // The row count is rounded up, so a last row that is only partly filled still gets its full
    // height.
    QImage image(int(cell.width() * Columns), int(cell.height() * ((Count + Columns - 1) / Columns)),
        QImage::Format_RGB32);
    image.fill(Qt::white);
    QPainter p(&image);
    p.setRenderHint(QPainter::Antialiasing);
    p.setFont(QFont("Liberation Sans", 6));
    for (int type = 0; type < Count; ++type) {
        p.save();
        // Of the 50 added to a cell, 25 lie on either side, 20 above and 30 below, where the label
        // takes the strip from 14 to 28 under the shape.
        p.translate(cell.width() * (type % Columns) + 25, cell.height() * (type / Columns) + 20);
        drawShape(p, PresetShapeType(type), size);
        p.setPen(Qt::black);
        p.drawText(QRectF(-25, size.height() + 14, cell.width(), 14), Qt::AlignHCenter,
            QString::number(type) + ' ' + presetShapeName(PresetShapeType(type)));
        p.restore();
    }
    p.end();
    return image.save(argv[1]) ? 0 : 1;
}

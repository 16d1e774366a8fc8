// Shapes and texts that somebody drew over a chart. They are shown and kept, but not edited.
#include "core/chart/scene_builder.h"

#include "core/markup/dml.h"
#include "core/markup/shape_look.h"

#include <algorithm>

namespace chart {

using namespace xml::literals;

constexpr int MostShapes = 1000;

void SceneBuilder::userShape(xml::Reader &shape, const QRectF &box)
{
    constexpr double EmuPerPoint = 12700, TwipsPerPoint = 20, SideInset = 7.2, TopInset = 3.6;
    dml::ReadContext c { shape };
    dml::ShapeLook look;
    drawing::ShapeStyle style;
    QByteArray paragraphs;
    char align = 'l', anchor = 't';
    for (xml::Children part(shape); part.next();) {
        if (shape.name() == "spPr"_x) {
            look = dml::readShapeLook(c);
        } else if (shape.name() == "style"_x) {
            style = dml::readShapeStyle(c);
        } else if (shape.name() == "txBody"_x) {
            for (xml::Children text(shape); text.next();) {
                if (shape.name() == "bodyPr"_x) {
                    const QString where = shape.string("anchor"_x);
                    anchor = where == QLatin1String("ctr") ? 'c' : where == QLatin1String("b") ? 'b' : 't';
                } else if (shape.name() == "p"_x) {
                    const QByteArray paragraph = shape.fragment();
                    if (paragraph.contains("algn=\"ctr\""))
                        align = 'c';
                    else if (paragraph.contains("algn=\"r\""))
                        align = 'r';
                    paragraphs += paragraph;
                }
            }
        }
    }
    const QSizeF size = box.size() * EmuPerPoint;
    QTransform place;
    place.translate(box.center().x() * TwipsPerPoint, box.center().y() * TwipsPerPoint);
    place.rotate(look.transform.rotation().degree());
    place.scale(look.transform.horizontalFlipped() ? -1 : 1, look.transform.verticalFlipped() ? -1 : 1);
    place.translate(-box.width() / 2 * TwipsPerPoint, -box.height() / 2 * TwipsPerPoint);
    const drawing::PathItemList paths = look.geometry.isNull() ? drawing::PathItemList() : look.geometry.paths(size, {}, TwipsPerPoint / EmuPerPoint);
    for (const drawing::PainterPathItem &item : paths)
        m_scene.items.push_back({ place.map(item.path), item.fill ? look.fill : drawing::Fill(drawing::Fill::No), look.outline, look.effects, style, m_now });
    if (plainText(paragraphs).trimmed().isEmpty())
        return;
    TextLook text;
    text.size = 1100;
    words(box.adjusted(SideInset, TopInset, -SideInset, -TopInset), {}, text.over(m_layout.text()), align, anchor, 0, Wraps, paragraphs);
}

void SceneBuilder::userShapes(const QByteArray &markup)
{
    xml::Reader xml(markup);
    if (!xml.readRoot())
        return;
    as({ Part::ChartArea });
    const QRectF all = m_layout.chart();
    int count = 0;
    for (xml::Children anchor(xml); anchor.next() && ++count < MostShapes;) {
        QPointF from, to(1, 1);
        for (xml::Children part(xml); part.next();) {
            if (xml.name() == "ext"_x && !all.isEmpty()) {
                // It keeps its size, whatever becomes of the chart's.
                constexpr double EmuPerPoint = 12700, Most = 2;
                to = from + QPointF(std::clamp(xml.number("cx"_x) / EmuPerPoint / all.width(), 0.0, Most),
                                std::clamp(xml.number("cy"_x) / EmuPerPoint / all.height(), 0.0, Most));
                continue;
            }
            if (xml.name() == "from"_x || xml.name() == "to"_x) {
                QPointF &end = xml.name() == "from"_x ? from : to;
                for (xml::Children value(xml); value.next();) {
                    const bool isX = xml.name() == "x"_x;
                    (isX ? end.rx() : end.ry()) = std::clamp(xml.text().toDouble(), -1.0, 2.0);
                }
            } else if (xml.name() == "sp"_x || xml.name() == "cxnSp"_x) {
                userShape(xml, QRectF(QPointF(from.x() * all.width(), from.y() * all.height()), QPointF(to.x() * all.width(), to.y() * all.height())).normalized());
            }
        }
    }
}

}

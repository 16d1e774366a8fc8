#include "core/text/text_painter.h"

#include "core/drawing/blip.h"
#include "core/drawing/fill_painter.h"
#include "core/drawing/outline_painter.h"
#include "core/paint/painter_ext.h"
#include "core/paint/variant_image.h"
#include "core/text/fonts.h"
#include "core/text/text_frame.h"

#include <QPainter>
#include <QRawFont>

#include <cmath>

namespace {

/// A stroke through or under text.
struct LineLook {
    int strokes = 1;
    double weight = 1;
    Qt::PenStyle style = Qt::SolidLine;
    bool wave = false, words = false, longDash = false;
};

LineLook underlineLook(int type)
{
    LineLook look;
    switch (type) {
    case TxUnderlineWords: look.words = true; break;
    case TxUnderlineDouble: look.strokes = 2; break;
    case TxUnderlineHeavy: look.weight = 2; break;
    case TxUnderlineDotted: look.style = Qt::DotLine; break;
    case TxUnderlineDottedHeavy: look.style = Qt::DotLine; look.weight = 2; break;
    case TxUnderlineDash: look.style = Qt::DashLine; break;
    case TxUnderlineDashHeavy: look.style = Qt::DashLine; look.weight = 2; break;
    case TxUnderlineDashLong: look.style = Qt::DashLine; look.longDash = true; break;
    case TxUnderlineDashLongHeavy: look.style = Qt::DashLine; look.longDash = true; look.weight = 2; break;
    case TxUnderlineDotDash: look.style = Qt::DashDotLine; break;
    case TxUnderlineDotDashHeavy: look.style = Qt::DashDotLine; look.weight = 2; break;
    case TxUnderlineDotDotDash: look.style = Qt::DashDotDotLine; break;
    case TxUnderlineDotDotDashHeavy: look.style = Qt::DashDotDotLine; look.weight = 2; break;
    case TxUnderlineWave: look.wave = true; break;
    case TxUnderlineWaveHeavy: look.wave = true; look.weight = 2; break;
    case TxUnderlineWaveDouble: look.wave = true; look.strokes = 2; break;
    default: break;
    }
    return look;
}

void drawLine(QPainter *painter, double x, double width, double y, double thickness, const LineLook &look,
    const QColor &color)
{
    const double weight = thickness * look.weight;
    QPen pen(color, weight);
    pen.setCapStyle(Qt::FlatCap);
    if (look.style != Qt::SolidLine) {
        pen.setStyle(look.style);
        if (look.longDash)
            pen.setDashPattern({ 8, 3 });
    }
    painter->save();
    painter->setPen(pen);
    painter->setBrush(Qt::NoBrush);
    for (int stroke = 0; stroke < look.strokes; ++stroke) {
        const double at = y + stroke * weight * 2;
        if (look.wave) {
            const double step = thickness * 2;
            QPainterPath path(QPointF(x, at));
            for (double dx = 0; dx < width; dx += 2 * step) {
                path.quadTo(x + dx + step / 2, at - step, x + dx + step, at);
                path.quadTo(x + dx + step * 1.5, at + step, x + dx + 2 * step, at);
            }
            painter->drawPath(path);
        } else {
            painter->drawLine(QPointF(x, at), QPointF(x + width, at));
        }
    }
    painter->restore();
}

QPainterPath glyphPath(const TxParagraph::Piece &piece, QPointF baseline)
{
    QPainterPath path;
    const QRawFont font = piece.glyphs.rawFont();
    const QVector<quint32> indexes = piece.glyphs.glyphIndexes();
    const QVector<QPointF> positions = piece.glyphs.positions();
    for (int i = 0; i < indexes.size(); ++i)
        path.addPath(font.pathForGlyph(indexes.at(i)).translated(positions.at(i)));
    if (piece.scale != 1)
        path = QTransform::fromScale(piece.scale, piece.scale).map(path);
    path.translate(baseline.x(), baseline.y() - piece.rise);
    path.setFillRule(Qt::WindingFill);
    return path;
}

/// The part of the layout that the painter can show; empty: unknown.
QRectF visiblePart(QPainter *painter)
{
    bool invertible = false;
    const QTransform toLayout = painter->combinedTransform().inverted(&invertible);
    if (!invertible || !painter->device())
        return QRectF();
    QRectF visible = toLayout.mapRect(QRectF(0, 0, painter->device()->width(), painter->device()->height()));
    if (painter->hasClipping())
        visible &= painter->clipBoundingRect();
    return visible;
}

/// In turned lines the middle of an upright character's cell, for a size of 1 from its baseline.
constexpr QPointF kCellMiddle(0.5, -0.38);

}

TxPainter::TxPainter(QPainter *painter, const DrawContent &content, IKPicBulletMgr *pictures)
    : m_painter(painter)
    , m_content(content)
    , m_pictures(pictures)
{
}

bool TxPainter::isOrdered(int streamStart, int streamEnd) const
{
    return m_content.only.length < 0 || (streamStart < m_content.only.end() && streamEnd > m_content.only.start);
}

void TxPainter::draw(const ZavRenderCache &text)
{
    const QRectF visible = visiblePart(m_painter);
    for (int i = 0; i < int(text.lines().size()); ++i) {
        const ZavRenderCache::Line &line = text.lines()[size_t(i)];
        const ZavRenderCache::Paragraph &para = text.paragraphs()[size_t(line.paragraph)];
        const TxParagraph::Line &box = text.lineBox(i);
        // Letters may reach into the lines beside theirs.
        if (visible.isValid()
            && (line.top + 2 * box.height < visible.top() || line.top - box.height > visible.bottom()))
            continue;
        Spot spot;
        spot.baseline = QPointF(line.x, line.top + box.baseline);
        spot.line = QRectF(line.x + box.x, line.top, box.width, box.height);
        const auto &formats = para.layout->source().formats;
        if (line.index == 0 && para.layout->source().bullet.exists()
            && isOrdered(para.streamStart, para.streamStart + para.layout->source().streamLength())) {
            Spot bullet = spot;
            bullet.baseline.rx() += para.layout->bulletX();
            if (para.layout->source().bullet.picture >= 0)
                drawPictureBullet(*para.layout, bullet);
            for (const TxParagraph::Piece &piece : para.layout->bulletPieces())
                drawPiece(piece, formats.at(piece.format), bullet);
        }
        for (const TxParagraph::Piece &piece : para.layout->pieces(line.index)) {
            if (m_content.only.length >= 0) {
                const int from = para.streamStart + para.layout->toStream(piece.start);
                const int to = para.streamStart + para.layout->toStream(piece.start + piece.length);
                if (!isOrdered(from, to))
                    continue;
                // Part of a run: the rest of it is clipped away.
                const QVector<QRectF> rects = text.rangeRects(m_content.only);
                QPainterPath clip;
                for (const QRectF &rect : rects)
                    clip.addRect(rect.adjusted(0, -rect.height() / 2, 0, rect.height() / 2));
                m_painter->save();
                m_painter->setClipPath(clip, Qt::IntersectClip);
                drawPiece(piece, formats.at(piece.format), spot);
                m_painter->restore();
                continue;
            }
            drawPiece(piece, formats.at(piece.format), spot);
        }
    }
}

void TxPainter::drawPiece(const TxParagraph::Piece &piece, const TxCharFormat &format, const Spot &spot)
{
    const bool forced = (m_content.flags & DrawContent::UseTextColor) == DrawContent::UseTextColor;
    const QColor color = forced ? QColor::fromRgba(m_content.textColor) : format.color;
    if (format.highlight.isValid() && piece.width > 0 && !forced)
        m_painter->fillRect(QRectF(spot.baseline.x() + piece.x, spot.line.top(), piece.width, spot.line.height()),
            format.highlight);

    if (!piece.glyphs.isEmpty()) {
        if (format.shadow && !forced) {
            Spot below = spot;
            below.baseline += QPointF(format.size, format.size) * 0.05;
            drawGlyphs(piece, below, QColor(128, 128, 128, 160));
        }
        const drawing::FillType fill = format.fill.type();
        const bool simple = forced || fill == drawing::FillSolid || !format.fill.isVisible();
        const bool outlined = !forced && format.outline.isVisible();
        if (simple && !outlined) {
            if (color.isValid())
                drawGlyphs(piece, spot, color);
        } else {
            const QPainterPath path = glyphPath(piece, spot.baseline);
            drawing::FillArea area;
            area.rect = spot.line;
            if (format.fill.isVisible())
                drawing::fillPath(m_painter, path, format.fill, area);
            if (outlined)
                drawing::strokeOutline(m_painter, path, format.outline,
                    drawing::fillBrush(m_painter, format.outline.fill(), area));
        }
    }
    if ((format.underline || format.strike) && piece.width > 0)
        drawLines(piece, format, spot, color);
}

void TxPainter::drawGlyphs(const TxParagraph::Piece &piece, const Spot &spot, const QColor &color)
{
    const QPointF at(spot.baseline.x(), spot.baseline.y() - piece.rise);
    m_painter->setPen(color);
    if (piece.scale == 1 && !piece.upright) {
        m_painter->drawGlyphRun(at, piece.glyphs);
        return;
    }
    m_painter->save();
    m_painter->translate(at);
    m_painter->scale(piece.scale, piece.scale);
    if (!piece.upright) {
        m_painter->drawGlyphRun(QPointF(), piece.glyphs);
    } else {
        const double size = piece.glyphs.rawFont().pixelSize();
        const QVector<QPointF> positions = piece.glyphs.positions();
        for (int i = 0; i < positions.size(); ++i) {
            QGlyphRun one = piece.glyphs;
            one.setGlyphIndexes({ piece.glyphs.glyphIndexes().at(i) });
            one.setPositions({ QPointF() });
            const QPointF middle = positions.at(i) + kCellMiddle * size;
            m_painter->save();
            m_painter->translate(middle);
            m_painter->rotate(-90);
            m_painter->drawGlyphRun(-kCellMiddle * size, one);
            m_painter->restore();
        }
    }
    m_painter->restore();
}

void TxPainter::drawLines(const TxParagraph::Piece &piece, const TxCharFormat &format, const Spot &spot,
    const QColor &color)
{
    const TxFontMetrics &metrics = TxFonts::metrics(format.latin, format.bold, format.italic);
    const double thickness = metrics.lineThickness * format.size;
    const double x = spot.baseline.x() + piece.x, y = spot.baseline.y();
    if (format.underline) {
        const LineLook look = underlineLook(format.underline);
        if (!look.words || !piece.glyphs.isEmpty())
            drawLine(m_painter, x, piece.width, y + qMax(metrics.underlinePosition, 0.08) * format.size, thickness, look,
                format.underlineColor.isValid() ? format.underlineColor : color);
    }
    if (format.strike) {
        LineLook look;
        look.strokes = format.strike;
        const double middle = format.strike == 2 ? 0.3 : 0.26;
        drawLine(m_painter, x, piece.width, y - piece.rise - middle * format.size, thickness, look, color);
    }
}

void TxPainter::drawPictureBullet(const TxParagraph &paragraph, const Spot &spot)
{
    const TxBullet &bullet = paragraph.source().bullet;
    zbase::tv_stdptr<IKBlipAtom> blip;
    if (!m_pictures || FAILED(m_pictures->GetBlip(bullet.picture, blip.put())) || !blip)
        return;
    const double size = paragraph.source().formats.at(bullet.format).size * 0.7;
    zpt::PainterExt painter(m_painter);
    blip->image().render(&painter, QRectF(spot.baseline.x(), spot.baseline.y() - size, size, size));
}

QVector<QPainterPath> TxPainter::outlines(const ZavRenderCache &text, const TxBeanGCPRange &range)
{
    QVector<QPainterPath> paths;
    for (int i = 0; i < int(text.lines().size()); ++i) {
        const ZavRenderCache::Line &line = text.lines()[size_t(i)];
        const ZavRenderCache::Paragraph &para = text.paragraphs()[size_t(line.paragraph)];
        const QPointF baseline(line.x, line.top + text.lineBox(i).baseline);
        if (line.index == 0) {
            for (const TxParagraph::Piece &piece : para.layout->bulletPieces())
                paths.append(glyphPath(piece, baseline + QPointF(para.layout->bulletX(), 0)));
        }
        for (const TxParagraph::Piece &piece : para.layout->pieces(line.index)) {
            const int from = para.streamStart + para.layout->toStream(piece.start);
            const int to = para.streamStart + para.layout->toStream(piece.start + piece.length);
            if (!piece.glyphs.isEmpty() && (range.length < 0 || (from < range.end() && to > range.start)))
                paths.append(glyphPath(piece, baseline));
        }
    }
    return paths;
}

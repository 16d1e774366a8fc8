#include "core/paint/page_device.h"

#include "core/paint/clear_image.h"
#include "core/paint/hidden_parts.h"
#include "core/paint/ink.h"
#include "core/paint/pdf_images.h"
#include "core/paint/seen_parts.h"

#include <QPaintEngine>
#include <QPainter>
#include <private/qfontengine_p.h>
#include <private/qpdf_p.h>
#include <private/qtextengine_p.h>

#include <algorithm>
#include <cmath>

namespace zpt {

/// Does with the document's painter whatever it is told. It can do what the engine of documents can, so that the page's
/// painter works around the same gaps. Only what a camera sees aslant it places itself: Qt would make a picture of each line.
class PageDevice::Engine : public QPaintEngine {
public:
    Engine(QPainter *document, InkColors colors)
        : QPaintEngine(PaintEngineFeatures(AllFeatures)
            & ~PaintEngineFeatures(PorterDuff | ObjectBoundingModeGradients | ConicalGradientFill))
        , m_document(document)
        , m_ink(colors)
    {
    }
    QPainter *document() const { return m_document; }
    const Ink &ink() const { return m_ink; }
    /// The file of what is drawn next.
    void setOriginal(const std::function<QByteArray()> &file) { m_original = file; }
    void setStructure(DocumentStructure *structure) { m_structure = structure; }
    DocumentStructure *structure() const { return m_structure; }
    void setAreasInked(bool areInked) { m_areAreasInked = areInked && m_ink.colors() == InkColors::BlackAndWhite; }
    Type type() const override { return Pdf; }

    bool begin(QPaintDevice *) override
    {
        m_document->save();
        return true;
    }
    bool end() override
    {
        m_document->restore();
        return true;
    }

    void updateState(const QPaintEngineState &state) override
    {
        const DirtyFlags dirty = state.state();
        if (dirty & (DirtyClipPath | DirtyClipRegion | DirtyClipEnabled))
            m_isClipKnown = false;
        // Clips are given in the coordinates that hold with them.
        if (dirty & DirtyTransform) {
            m_aslant = state.transform().isAffine() ? QTransform() : state.transform();
            m_document->setTransform(isAslant() ? QTransform() : state.transform());
        }
        if (dirty & DirtyClipPath)
            m_document->setClipPath(m_aslant.map(state.clipPath()), state.clipOperation());
        if (dirty & DirtyClipRegion)
            m_document->setClipRegion(m_aslant.map(state.clipRegion()), state.clipOperation());
        if (dirty & DirtyClipEnabled)
            m_document->setClipping(state.isClipEnabled());
        if (dirty & DirtyPen)
            m_document->setPen(penForDocument(state.pen()));
        if (dirty & DirtyBrush) {
            m_document->setBrush(brushForDocument(state.brush()));
            m_hasEdge = !m_areAreasInked && m_ink.needsEdge(state.brush());
        }
        if (dirty & DirtyBrushOrigin)
            m_document->setBrushOrigin(state.brushOrigin());
        if (dirty & DirtyBackground)
            m_document->setBackground(m_ink.brush(state.backgroundBrush()));
        if (dirty & DirtyBackgroundMode)
            m_document->setBackgroundMode(state.backgroundMode());
        if (dirty & DirtyFont)
            m_document->setFont(state.font());
        if (dirty & DirtyOpacity)
            m_document->setOpacity(state.opacity());
        if (dirty & DirtyCompositionMode)
            m_document->setCompositionMode(state.compositionMode());
        if (dirty & DirtyHints) {
            m_document->setRenderHints(m_document->renderHints(), false);
            m_document->setRenderHints(state.renderHints());
        }
    }

    /// In pixels of the document.
    bool hasDots(const QRectF &area) const
    {
        return m_photos.controlPointRect().intersects(area)
            || std::any_of(m_hatches.begin(), m_hatches.end(), [&](const QRectF &hatch) { return hatch.intersects(area); });
    }

    void drawPath(const QPainterPath &path) override
    {
        if (isAslant()) {
            const QPainterPath seen = m_aslant.map(path);
            noteHatch(seen.controlPointRect());
            fillAslant(path, m_document->brush());
            drawEdge(seen);
            return strokeAslant(path);
        }
        // Blanks have no outline, and documents with nothing to close are faulty.
        if (path.isEmpty() || isCutOff(path.controlPointRect(), true))
            return;
        noteHatch(path.controlPointRect());
        clearGround(path);
        const QBrush brush = m_document->brush();
        const Seen seen = brush.style() == Qt::NoBrush ? std::nullopt : seenPart(path);
        const bool isArea = isLineArea() || isThickerThan(path);
        if (!seen && !isClearGradient(brush) && !isArea) {
            m_document->drawPath(path);
            return drawEdge(path);
        }
        fill(path, brush, seen);
        if (isArea)
            strokeAsArea(path);
        else if (m_document->pen().style() != Qt::NoPen)
            m_document->strokePath(path, m_document->pen());
    }
    void drawRects(const QRectF *rects, int count) override
    {
        if (isAslant())
            return QPaintEngine::drawRects(rects, count);
        const bool isThick = std::none_of(rects, rects + count, [&](const QRectF &rect) { return isThin(rect); });
        if (isThick && !isClearGradient(m_document->brush()) && !isLineArea() && !m_hasEdge) {
            for (int i = 0; i < count; ++i)
                noteHatch(rects[i]);
            return m_document->drawRects(rects, count);
        }
        for (int i = 0; i < count; ++i) {
            QPainterPath path;
            path.addRect(rects[i]);
            drawPath(path);
        }
    }
    void drawLines(const QLineF *lines, int count) override
    {
        if (isAslant() || isLineArea())
            return QPaintEngine::drawLines(lines, count);
        QRectF box;
        for (int i = 0; i < count; ++i)
            box |= QRectF(lines[i].p1(), lines[i].p2()).normalized().adjusted(0, 0, 1e-3, 1e-3);
        if (!isCutOff(box, true))
            m_document->drawLines(lines, count);
    }
    void drawPoints(const QPointF *points, int count) override
    {
        if (!isAslant() && isLineArea())
            return QPaintEngine::drawPoints(points, count);
        m_document->drawPoints(m_aslant.map(QPolygonF(QVector<QPointF>(points, points + count))));
    }
    void drawPolygon(const QPointF *points, int count, PolygonDrawMode mode) override
    {
        QPainterPath path = pathOf(QVector<QPointF>(points, points + count));
        if (mode != PolylineMode) {
            path.closeSubpath();
            path.setFillRule(mode == OddEvenMode ? Qt::OddEvenFill : Qt::WindingFill);
            drawPath(path);
        } else if (isAslant()) {
            strokeAslant(path);
        } else if (!isCutOff(path.controlPointRect(), true)) {
            isLineArea() ? strokeAsArea(path) : m_document->drawPolyline(points, count);
        }
    }
    void drawPixmap(const QRectF &target, const QPixmap &pixmap, const QRectF &source) override
    {
        isAslant() ? drawImage(target, pixmap.toImage(), source, Qt::AutoColor) : m_document->drawPixmap(target, m_ink.pixmap(pixmap), source);
    }
    void drawTiledPixmap(const QRectF &target, const QPixmap &pixmap, const QPointF &origin) override
    {
        if (!isAslant())
            return m_document->drawTiledPixmap(target, m_ink.pixmap(pixmap), origin);
        QBrush tiles(m_ink.pixmap(pixmap));
        tiles.setTransform(QTransform::fromTranslate(target.x() - origin.x(), target.y() - origin.y()));
        fillAslant(pathOf(target), tiles);
    }
    void drawImage(
        const QRectF &target, const QImage &image, const QRectF &source, Qt::ImageConversionFlags flags) override
    {
        if (isAslant()) {
            const auto draw = [&](QPainter *p) {
                p->setTransform(m_aslant, true);
                p->drawImage(target, m_ink.image(image), source, flags);
            };
            return drawAsPicture(m_aslant.map(pathOf(target)), DpiOfPhotos, draw);
        }
        if (isCutOff(target, false))
            return;
        if (m_ink.colors() == InkColors::BlackAndWhite) {
            QPainterPath photo;
            photo.addRect(target);
            m_photos.addPath(m_document->combinedTransform().map(photo));
        }
        const QRect seen = seenPixels(target, source.toRect().size());
        const auto original = m_ink.colors() == InkColors::All && source.toRect() == image.rect() ? m_original : nullptr;
        const QImage shown = shownPart(image, source.toRect(), seen, original);
        const bool isLossless = m_document->testRenderHint(QPainter::LosslessImageRendering);
        m_document->setRenderHint(QPainter::LosslessImageRendering, isLossless || isFlat(shown));
        packForDocument(m_document, shown, seen.size() == image.size() ? original : nullptr);
        const QBrush areas = m_document->brush(); // where it fades, so would the picture
        m_document->setBrush(Qt::NoBrush);
        m_document->drawImage(target, shown, shown.rect(), flags);
        m_document->setBrush(areas);
        m_document->setRenderHint(QPainter::LosslessImageRendering, isLossless);
    }
    void drawTextItem(const QPointF &position, const QTextItem &item) override
    {
        if (isAslant())
            QPaintEngine::drawTextItem(position, item); // as outlines
        else if (!isCutOff(lettersOf(item).translated(position), false))
            m_document->drawTextItem(position, item);
    }

private:
    static constexpr double DpiOfPhotos = 300, DpiOfColors = 150; ///< these change slowly

    bool isAslant() const { return !m_aslant.isIdentity(); }

    static QPainterPath pathOf(const QPolygonF &polygon)
    {
        QPainterPath path;
        path.addPolygon(polygon);
        return path;
    }

    void fillAslant(const QPainterPath &path, const QBrush &brush)
    {
        const QPainterPath seen = m_aslant.map(path);
        if (brush.style() == Qt::NoBrush || seen.isEmpty() || isCutOff(seen.controlPointRect(), false))
            return;
        if (brush.style() == Qt::SolidPattern)
            return fill(seen, brush, seenPart(seen));
        drawAsPicture(seen, brush, brush.transform() * m_aslant);
    }
    void strokeAslant(const QPainterPath &path)
    {
        const QPen pen = m_document->pen();
        if (pen.style() == Qt::NoPen)
            return;
        if (pen.isCosmetic())
            m_document->strokePath(m_aslant.map(path), pen);
        else
            fillAslant(QPainterPathStroker(pen).createStroke(path), pen.brush());
    }

    double screenPixel() const { return m_document->device()->logicalDpiX() / ScreenDpi; } ///< in those of the document
    /// Nobody sees it by itself.
    bool isThin(const QRectF &box) const
    {
        constexpr double Seen = 1 / 20.0; // of a pixel
        const QTransform toDevice = m_document->combinedTransform();
        const double across = box.width() * std::hypot(toDevice.m11(), toDevice.m12()), down = box.height() * std::hypot(toDevice.m21(), toDevice.m22());
        const double area = box.width() * box.height() * std::abs(toDevice.determinant());
        return area <= Seen * screenPixel() * std::max(across, down);
    }

    /// What is wholly outside of the clip stays out of the document: whoever crops a drawing believes that the rest is gone.
    /// Readers would make a line of what is pressed flat.
    bool isCutOff(const QRectF &box, bool hasLine)
    {
        if (!hasLine && isThin(box))
            return true;
        if (!m_document->hasClipping())
            return false;
        const QTransform toDevice = m_document->combinedTransform();
        if (!m_isClipKnown)
            m_clip = toDevice.mapRect(m_document->clipBoundingRect());
        m_isClipKnown = true;
        const QPen pen = m_document->pen();
        const double line = !hasLine || pen.style() == Qt::NoPen ? 0
            : pen.isCosmetic()                                   ? pen.widthF() + 1
                                                                 : pen.widthF() * std::sqrt(std::abs(toDevice.determinant()));
        const double reach = 1 + line * (pen.joinStyle() == Qt::MiterJoin ? std::max(1.0, pen.miterLimit()) : 1);
        return !m_clip.intersects(toDevice.mapRect(box).adjusted(-reach, -reach, reach, reach));
    }

    /// The item itself doesn't tell its size when it comes from a run of glyphs. What its font says of its lines needn't be true.
    static QRectF lettersOf(const QTextItem &item)
    {
        const auto &text = static_cast<const QTextItemInt &>(item);
        const double up = text.fontEngine->ascent().toReal(), down = text.fontEngine->descent().toReal();
        QRectF box;
        QFixed x;
        for (int i = 0; i < text.glyphs.numGlyphs; ++i) {
            const QFixedPoint place = text.glyphs.offsets[i];
            const glyph_metrics_t seen = text.fontEngine->boundingBox(text.glyphs.glyphs[i]);
            box |= QRectF((x + place.x).toReal(), place.y.toReal() - up, up + down, up + down);
            box |= QRectF((x + place.x + seen.x).toReal(), (place.y + seen.y).toReal(), seen.width.toReal(), seen.height.toReal());
            x += text.glyphs.advances[i];
        }
        return box;
    }

    /// Plans and pictures of windows: packed as photos, their lines would get seams, and take more room.
    static bool isFlat(const QImage &image)
    {
        constexpr int EachRow = 8;
        qint64 all = 0, same = 0;
        for (int y = 0; image.depth() == 32 && y < image.height(); y += EachRow) {
            const auto *line = reinterpret_cast<const QRgb *>(image.constScanLine(y));
            all += image.width();
            for (int x = 1; x < image.width(); ++x)
                same += line[x] == line[x - 1];
        }
        return same > all * 9 / 10;
    }

    QPen penForDocument(const QPen &wanted) const
    {
        if (wanted.brush().style() == Qt::NoBrush) // the toolkit would draw a black one around letters of drawings
            return Qt::NoPen;
        QPen pen = m_ink.pen(wanted);
        if (pen.isCosmetic() && pen.widthF() <= 1)
            pen.setWidthF(0); // a pixel of the reader
        return pen;
    }
    QBrush brushForDocument(const QBrush &wanted)
    {
        if (m_areAreasInked && wanted.style() != Qt::NoBrush)
            return Qt::black;
        QBrush brush = m_ink.brush(wanted);
        if (m_ink.colors() != InkColors::BlackAndWhite && brush.style() == Qt::TexturePattern) {
            const QImage tile = brush.textureImage(), shown = shownPart(tile, tile.rect(), tile.rect());
            packForDocument(m_document, shown, m_ink.colors() == InkColors::All ? m_original : nullptr);
            brush.setTextureImage(shown);
        }
        return brush;
    }

    struct Shown {
        qint64 from; ///< the picture that it is a part of
        QRect part, seen; ///< the latter within the former
        QImage image;
    };
    /// Of a picture of that size, so much lies on the page. Who lets a photo reach over the edge believes that the rest is gone. In steps, as
    /// each slide of a talk may have the same photo at nearly the same place.
    QRect seenPixels(const QRectF &place, const QSize &size) const
    {
        constexpr int Steps = 16;
        const QRect all({}, size);
        const QTransform toPixels = QTransform::fromTranslate(-place.x(), -place.y()) * QTransform::fromScale(size.width() / place.width(), size.height() / place.height());
        const QRect seen = (m_document->combinedTransform().inverted() * toPixels).mapRect(seenPage()).toAlignedRect() & all;
        const int across = size.width() / Steps + 1, down = size.height() / Steps + 1;
        const QPoint first(seen.left() / across * across, seen.top() / down * down), last(seen.right() / across * across + across - 1, seen.bottom() / down * down + down - 1);
        return seen.isEmpty() ? seen : QRect(first, last) & all;
    }
    /// Documents write a picture once, however often they show it, but know it by its pixels' place in memory only. So
    /// what masters put on every page has to come out of the same place again. seen: within the part. What earlier pages showed may stay.
    QImage shownPart(const QImage &image, const QRect &part, const QRect &seen, const std::function<QByteArray()> &original = nullptr)
    {
        constexpr qint64 MostBytes = 64 << 20;
        for (int i = 0; i < m_shown.size(); ++i) {
            const Shown &known = m_shown[i];
            if (known.part != part || !known.seen.contains(seen) || (known.from != image.cacheKey() && known.image != image))
                continue;
            m_shown.move(i, 0);
            return m_shown.first().image;
        }
        QImage made = m_ink.image(part == image.rect() ? image : image.copy(part));
        if (seen.size() != part.size()) {
            const QPainterPath form = pathOf(QRectF(seen));
            const QImage name(part.size(), QImage::Format_Mono); // stands for a photo that isn't packed anew: nobody needs its pixels then
            const auto cut = [&] { return withoutHiddenParts(plainPhoto(original()).jpeg, form); };
            made = original && packForDocument(m_document, name, cut) ? name : withoutHiddenParts(made, form);
        }
        m_shown.prepend({ image.cacheKey(), part, seen, made });
        for (qint64 bytes = 0, i = 0; i < m_shown.size(); ++i) {
            bytes += m_shown[int(i)].image.sizeInBytes();
            if (bytes > MostBytes && i)
                m_shown.erase(m_shown.begin() + int(i), m_shown.end());
        }
        return made;
    }
    /// Thin lines would be lost on the dots of a dark photo: a rim of paper keeps them seen.
    void clearGround(const QPainterPath &path)
    {
        constexpr double LeastRim = 0.5 / 72; // inches
        const QPen pen = m_document->pen();
        const QTransform toDevice = m_document->combinedTransform();
        const QPainterPath seen = m_photos.isEmpty() || pen.style() == Qt::NoPen ? QPainterPath() : toDevice.map(path);
        if (seen.isEmpty() || !m_photos.controlPointRect().intersects(seen.controlPointRect().adjusted(-1, -1, 1, 1)))
            return;
        const double width = pen.widthF() * (pen.isCosmetic() ? 1 : std::sqrt(std::abs(toDevice.determinant())));
        const double rim = std::max(width, LeastRim * m_document->device()->logicalDpiX());
        m_document->save();
        m_document->resetTransform();
        m_document->setClipPath(m_photos, Qt::IntersectClip);
        m_document->strokePath(seen, QPen(Qt::white, width + 2 * rim, Qt::SolidLine, Qt::FlatCap, Qt::RoundJoin));
        m_document->restore();
    }

    void noteHatch(const QRectF &box)
    {
        const Qt::BrushStyle style = m_document->brush().style();
        if (m_ink.colors() == InkColors::BlackAndWhite && style != Qt::NoBrush && (style != Qt::SolidPattern || m_document->brush().color() != Qt::white))
            m_hatches.append(m_document->combinedTransform().mapRect(box));
    }

    void drawEdge(const QPainterPath &path)
    {
        if (!m_hasEdge || m_document->pen().style() != Qt::NoPen)
            return;
        // What covers all that can be seen, such as the background, would become a frame.
        if (!m_document->hasClipping() || !m_document->combinedTransform().map(path).contains(m_clip.adjusted(1, 1, -1, -1)))
            m_document->strokePath(path, QPen(Qt::black, 0));
    }

    static bool isClearGradient(const QBrush &brush) { return brush.gradient() && !brush.isOpaque(); }

    using Seen = std::optional<QPainterPath>; ///< in pixels of the document; nothing: all of it
    QRectF seenPage() const
    {
        const QRectF page(0, 0, m_document->device()->width(), m_document->device()->height());
        return m_document->hasClipping() && m_isClipKnown ? page & m_clip : page;
    }
    Seen seenPart(const QPainterPath &path) const { return seenPartOf(m_document->combinedTransform().map(path), seenPage(), m_document->device()->logicalDpiX()); }
    void fill(const QPainterPath &path, const QBrush &brush, const Seen &seen)
    {
        if (seen && seen->isEmpty())
            return;
        m_document->save();
        if (seen) {
            const QTransform own = m_document->transform();
            m_document->resetTransform();
            m_document->setClipPath(*seen, Qt::IntersectClip);
            m_document->setTransform(own);
        }
        isClearGradient(brush) ? fillClearGradient(path, brush) : m_document->fillPath(path, brush);
        m_document->restore();
    }

    /// Readers draw plain lines at least a pixel wide. Those that are thinner than any pixel, or have such dashes, show as they are
    /// only when they are filled, and fading ones don't show at all otherwise.
    bool isLineArea() const
    {
        const QPen &pen = m_document->pen();
        if (pen.style() == Qt::NoPen || isClearGradient(pen.brush()))
            return pen.style() != Qt::NoPen;
        if (pen.isCosmetic())
            return !isWidened(pen, m_document);
        const QTransform toDevice = m_document->combinedTransform();
        const double longer = std::max(std::hypot(toDevice.m11(), toDevice.m12()), std::hypot(toDevice.m21(), toDevice.m22()));
        double thinnest = 1; // in widths of the line
        const QVector<qreal> dashes = pen.dashPattern();
        for (int i = 0; i < dashes.size(); i += 2)
            thinnest = std::min(thinnest, dashes[i] + (pen.capStyle() == Qt::FlatCap ? 0 : 1));
        return thinnest * pen.widthF() * std::abs(toDevice.determinant()) < ThinnestLine * screenPixel() * longer;
    }
    /// On screens, lines around a form that is smaller than they are thick leave it out, or show nothing. Readers of documents fill all of it.
    bool isThickerThan(const QPainterPath &path) const
    {
        const QPen &pen = m_document->pen();
        if (pen.style() == Qt::NoPen || pen.isCosmetic())
            return false;
        const QList<QPolygonF> pieces = path.toSubpathPolygons(QTransform());
        return std::any_of(pieces.begin(), pieces.end(), [&pen](const QPolygonF &piece) {
            const QRectF box = piece.boundingRect();
            return piece.size() > 2 && std::min(box.width(), box.height()) < pen.widthF();
        });
    }
    void strokeAsArea(const QPainterPath &path)
    {
        QPen pen = m_document->pen();
        const double scale = std::sqrt(std::max(1e-9, std::abs(m_document->combinedTransform().determinant())));
        if (pen.isCosmetic())
            pen.setWidthF(std::max(1.0, pen.widthF()) * screenPixel() / scale);
        QPainterPathStroker stroker(pen);
        stroker.setCurveThreshold(0.25 / scale);
        QPainterPath area = stroker.createStroke(path);
        area.setFillRule(Qt::WindingFill);
        fill(area, pen.brush(), seenPart(area));
    }

    /// The engine of documents places the transparency of gradients in device units whatever the transform says, so the
    /// colours have to go there, too.
    void fillClearGradient(const QPainterPath &path, const QBrush &brush)
    {
        const QTransform pathToDevice = m_document->combinedTransform(), toDevice = brush.transform() * pathToDevice;
        const double across = std::hypot(toDevice.m11(), toDevice.m12()), along = std::hypot(toDevice.m21(), toDevice.m22());
        const double skew = toDevice.m11() * toDevice.m21() + toDevice.m12() * toDevice.m22();
        const bool keepsShape = std::abs(across - along) <= 1e-3 * across && std::abs(skew) <= 1e-3 * across * along;
        const QPainterPath seen = pathToDevice.map(path);
        m_document->save();
        m_document->resetTransform();
        if (!keepsShape || brush.style() == Qt::ConicalGradientPattern) {
            drawAsPicture(seen, brush, toDevice);
        } else if (brush.style() == Qt::LinearGradientPattern) {
            QLinearGradient gradient = *static_cast<const QLinearGradient *>(brush.gradient());
            gradient.setStart(toDevice.map(gradient.start()));
            gradient.setFinalStop(toDevice.map(gradient.finalStop()));
            m_document->fillPath(seen, gradient);
        } else {
            QRadialGradient gradient = *static_cast<const QRadialGradient *>(brush.gradient());
            gradient.setCenter(toDevice.map(gradient.center()));
            gradient.setFocalPoint(toDevice.map(gradient.focalPoint()));
            gradient.setRadius(gradient.radius() * across);
            m_document->fillPath(seen, gradient);
        }
        m_document->restore();
    }

    void drawAsPicture(const QPainterPath &seen, QBrush brush, const QTransform &toDevice)
    {
        brush.setTransform(toDevice);
        drawAsPicture(seen, brush.style() == Qt::TexturePattern ? DpiOfPhotos : DpiOfColors, [&](QPainter *p) { p->fillRect(seen.boundingRect(), brush); });
    }
    /// draw: in pixels of the document, which has no transform now. What lies beside the path stays as it is.
    void drawAsPicture(const QPainterPath &seen, double dpi, const std::function<void(QPainter *)> &draw)
    {
        const QRectF box = seen.boundingRect();
        if (box.isEmpty())
            return;
        QImage image = clearImage(box.size() * dpi / m_document->device()->logicalDpiX());
        QPainter p(&image);
        p.setRenderHint(QPainter::SmoothPixmapTransform);
        p.scale(image.width() / box.width(), image.height() / box.height());
        p.translate(-box.topLeft());
        draw(&p);
        p.end();
        m_document->save();
        m_document->setClipPath(seen, Qt::IntersectClip);
        m_document->setBrush(Qt::NoBrush);
        m_document->drawImage(box, image);
        m_document->restore();
    }

    QPainter *m_document;
    QList<Shown> m_shown; ///< latest first
    const Ink m_ink;
    QPainterPath m_photos; ///< in black and white, in pixels of the document
    QVector<QRectF> m_hatches; ///< likewise, and whatever else isn't paper
    DocumentStructure *m_structure = nullptr;
    std::function<QByteArray()> m_original;
    QTransform m_aslant; ///< to pixels of the document, while it has a perspective; the document then has none at all
    QRectF m_clip; ///< around it, in pixels of the document
    bool m_isClipKnown = false;
    bool m_areAreasInked = false;
    bool m_hasEdge = false; ///< the area that is painted next was more than paper
};

/// Qt writes no marked content, and keeps the stream of a page to itself.
QIODevice *streamOf(QPdf::ByteStream &page);
template <QIODevice *QPdf::ByteStream::*Member> struct PageStream {
    friend QIODevice *streamOf(QPdf::ByteStream &page) { return page.*Member; }
};
template struct PageStream<&QPdf::ByteStream::dev>;

InkColors inkOf(const QPainter *painter)
{
    const auto *device = dynamic_cast<const PageDevice *>(painter->device());
    return device ? device->m_engine->ink().colors() : InkColors::All;
}

bool isBlackAndWhite(const QPainter *painter)
{
    return inkOf(painter) == InkColors::BlackAndWhite;
}

bool hasDots(const QPainter *painter, const QRectF &area)
{
    const auto *device = dynamic_cast<const PageDevice *>(painter->device());
    return device && device->m_engine->hasDots(painter->combinedTransform().mapRect(area));
}

/// What is written for the page that the painter paints; null when it paints no PDF.
QIODevice *pageOf(const QPainter *painter)
{
    // Greys are made by one device on the other.
    if (const auto *device = dynamic_cast<const PageDevice *>(painter->device()))
        return pageOf(device->m_engine->document());
    QPaintEngine *engine = painter->paintEngine();
    if (!dynamic_cast<QPdfEngine *>(engine))
        return nullptr;
    return streamOf(*static_cast<QPdfEnginePrivate *>(QPaintEnginePrivate::get(engine))->currentPage);
}

DocumentStructure *structureOf(const QPainter *painter)
{
    const auto *device = dynamic_cast<const PageDevice *>(painter->device());
    return !device ? nullptr : device->m_engine->structure() ? device->m_engine->structure() : structureOf(device->m_engine->document());
}

bool isPdfPage(const QPainter *painter)
{
    return pageOf(painter);
}

SpokenText::SpokenText(QPainter *painter, const QString &text)
    : m_text(text)
    , m_page(text.isEmpty() ? nullptr : pageOf(painter))
    , m_start(m_page ? m_page->pos() : 0)
{
}

SpokenText::~SpokenText()
{
    if (!m_page)
        return;
    // Readers look at the font at the end of the mark, and it goes with the text block: the marks stand right beside that.
    m_page->seek(m_start);
    QByteArray drawn = m_page->readAll();
    const int from = drawn.indexOf("BT\n"), to = drawn.lastIndexOf("ET\n");
    if (from < 0 || to < from)
        return;
    QByteArray letters = "feff";
    for (const QChar c : m_text)
        letters += QByteArray::number(c.unicode(), 16).rightJustified(4, '0');
    drawn.insert(to + 3, "EMC\n");
    drawn.insert(from, "/Span <</ActualText <" + letters + ">>> BDC\n");
    m_page->seek(m_start);
    m_page->write(drawn);
}

OriginalPicture::OriginalPicture(QPainter *painter, const std::function<QByteArray()> &file)
    : m_device(dynamic_cast<PageDevice *>(painter->device()))
{
    if (m_device)
        m_device->m_engine->setOriginal(file);
}

OriginalPicture::~OriginalPicture()
{
    if (m_device)
        m_device->m_engine->setOriginal({});
}

InkedAreas::InkedAreas(QPainter *painter)
    : m_device(dynamic_cast<PageDevice *>(painter->device()))
{
    if (m_device)
        m_device->m_engine->setAreasInked(true);
}

InkedAreas::~InkedAreas()
{
    if (m_device)
        m_device->m_engine->setAreasInked(false);
}

UnseenText::UnseenText(QPainter *painter)
    : m_page(pageOf(painter))
    , m_start(m_page ? m_page->pos() : 0)
{
}

UnseenText::~UnseenText()
{
    if (!m_page)
        return;
    m_page->seek(m_start);
    const QByteArray drawn = m_page->readAll().replace("BT\n", "BT\n3 Tr\n").replace("ET\n", "0 Tr\nET\n");
    m_page->seek(m_start);
    m_page->write(drawn);
}

PageDevice::PageDevice(QPainter *document, InkColors colors)
    : m_engine(new Engine(document, colors))
{
}

PageDevice::~PageDevice() = default;

void PageDevice::setStructure(DocumentStructure *structure)
{
    m_engine->setStructure(structure);
}

QPaintEngine *PageDevice::paintEngine() const
{
    return m_engine.get();
}

int PageDevice::metric(PaintDeviceMetric metric) const
{
    const QPaintDevice *device = m_engine->document()->device();
    switch (metric) {
    case PdmWidth:
        return device->width();
    case PdmHeight:
        return device->height();
    case PdmWidthMM:
        return device->widthMM();
    case PdmHeightMM:
        return device->heightMM();
    case PdmDpiX:
    case PdmPhysicalDpiX:
        return device->logicalDpiX();
    case PdmDpiY:
    case PdmPhysicalDpiY:
        return device->logicalDpiY();
    case PdmDepth:
        return device->depth();
    case PdmNumColors:
        return device->colorCount();
    case PdmDevicePixelRatio:
        return 1;
    case PdmDevicePixelRatioScaled:
        return int(devicePixelRatioFScale());
    default:
        return QPaintDevice::metric(metric);
    }
}

}

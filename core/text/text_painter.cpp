/*
 * Paints laid-out text on screens, on paper and into documents, straight or bent by a warp.
 * Drawing first collects the pieces of the lines concerned as items, bends their outlines if there
 * is a warp, then paints items with effects in groups and the others in order, paragraph by
 * paragraph. An item with an empty path stands straight and is drawn from its glyphs. The items
 * point into the pieces and formats of the layout, which must not change meanwhile. The static
 * methods use the same collecting without a painter, to tell outlines and places.
 */
#include "core/text/text_painter.h"

#include "core/base/budget.h"
#include "core/base/units.h"
#include "core/drawing/blip.h"
#include "core/drawing/contrast.h"
#include "core/drawing/effect_painter.h"
#include "core/drawing/fill_painter.h"
#include "core/drawing/outline_painter.h"
#include "core/drawing/text_warp.h"
#include "core/paint/document_structure.h"
#include "core/paint/page_device.h"
#include "core/paint/painter_ext.h"
#include "core/paint/variant_image.h"
#include "core/text/embedded_fonts.h"
#include "core/text/font_table.h"
#include "core/text/fonts.h"
#include "core/text/joined_letters.h"
#include "core/text/math_face.h"
#include "core/text/text_frame.h"

#include <QCryptographicHash>
#include <QFontDatabase>
#include <QHash>
#include <QPaintEngine>
#include <QPainter>
#include <QRawFont>
#include <QtEndian>

#include <cmath>
#include <deque>
#include <map>
#include <optional>

namespace {

/// A stroke through or under text.
struct LineLook {
    // More than one stroke stand below each other, with a gap as wide as a stroke.
    int strokes = 1;
    // A factor for the line thickness that the font asks for.
    double weight = 1;
    Qt::PenStyle style = Qt::SolidLine;
    // With words the line leaves out pieces that have no glyphs; longDash only matters together
    // with a dashed style.
    bool wave = false, words = false, longDash = false;
};

// Types that aren't listed, the plain single line among them, keep the defaults: one solid stroke
// of normal weight.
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
    // Qt's usual square caps would lengthen a line by half its thickness at both ends, into the
    // neighbouring pieces, and eat into the gaps between dashes.
    pen.setCapStyle(Qt::FlatCap);
    if (look.style != Qt::SolidLine) {
        pen.setStyle(look.style);
        // Qt counts dash patterns in pen widths: with a pen of 10 the dashes are 80 long and the
        // gaps 30.
        if (look.longDash)
            pen.setDashPattern({ 8, 3 });
    }
    painter->save();
    painter->setPen(pen);
    painter->setBrush(Qt::NoBrush);
    for (int stroke = 0; stroke < look.strokes; ++stroke) {
        const double at = y + stroke * weight * 2;
        if (look.wave) {
            constexpr double MostWaves = 2000; // tiny letters may have tabs as wide as a wall
            // A step is half a wave. For a thickness of 10 and a width of 1000 it is 20, which
            // makes 25 waves; for a width of 100000 it grows to 50, so that the path stays at 2000
            // half waves. The loop draws whole waves, the last of which may end a little behind
            // the width.
            const double step = std::max(thickness * 2, width / MostWaves);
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

/// Lines stand free of Chinese letters, which reach below the baseline, and don't jump where others follow.
double underlineDepth(const TxCharFormat &format, const QStringRef &line)
{
    // Metrics are parts of the font size, the result is a distance below the baseline. One Asian
    // letter anywhere in the line lowers the underline of its Latin runs as well: at a size of 200
    // to at least 32 instead of 16.
    if (!format.underline)
        return 0;
    const TxFontMetrics &metrics = TxFonts::metrics(format.latin, format.bold, format.italic);
    const bool isAsian = __IsCjk(format.language) || std::any_of(line.begin(), line.end(), [](QChar c) { return TxFonts::scriptOf(c.unicode()) == TxFonts::Asian; });
    return qMax(metrics.underlinePosition, isAsian ? 0.16 : 0.08) * format.size;
}

/// The strokes of a run as an outline, for text that is bent or throws a shadow.
QPainterPath linesPath(const TxParagraph::Piece &piece, const TxCharFormat &format, QPointF baseline, double underlineDepth)
{
    QPainterPath path;
    path.setFillRule(Qt::WindingFill);
    const TxFontMetrics &metrics = TxFonts::metrics(format.latin, format.bold, format.italic);
    const double thickness = metrics.lineThickness * format.size, x = baseline.x() + piece.x;
    // The first bar is centred on y and the next ones follow two weights apart, as in drawLine().
    // Dashes and waves become plain bars here; only their number and weight are kept.
    auto add = [&](double y, int strokes, double weight) {
        for (int i = 0; i < strokes; ++i)
            path.addRect(x, y - weight / 2 + i * weight * 2, piece.width, weight);
    };
    if (format.underline) {
        const LineLook look = underlineLook(format.underline);
        add(baseline.y() + underlineDepth, look.strokes, thickness * look.weight);
    }
    if (format.strike)
        add(baseline.y() - piece.rise - (format.strike == 2 ? 0.3 : 0.26) * format.size, format.strike, thickness);
    return path;
}

/// In turned lines the middle of an upright character lies above the baseline, for a size of 1.
constexpr double kUprightMiddle = 0.38;

/// Turns a glyph back upright in the middle of its cell.
QTransform uprightPlace(const TxParagraph::Piece &piece, int index)
{
    // The last step applies first: the glyph's middle goes to the origin, is turned there and is
    // then moved to the middle of the cell. For a size of 100, a width of 60 and a cell of 100 at
    // the origin, the point (30, -38) of the glyph lands on (50, -38). Without a cell the glyph's
    // own advance counts.
    const QRawFont font = piece.glyphs.rawFont();
    const QVector<QPointF> advances = font.advancesForGlyphIndexes({ piece.glyphs.glyphIndexes().at(index) });
    const double width = advances.value(0).x(), middle = kUprightMiddle * font.pixelSize();
    const QPointF at = piece.glyphs.positions().at(index);
    QTransform place = QTransform::fromTranslate(at.x() + (piece.cell > 0 ? piece.cell : width) / 2, at.y() - middle);
    place.rotate(-90);
    place.translate(-width / 2, middle);
    return place;
}

/// Two turns that cancel out leave traces, from which Qt takes the wrong glyphs out of its cache.
QTransform withoutNoise(const QTransform &t)
{
    // What is less than a billionth of the transform's own scale becomes exactly 0, so tiny and
    // huge zooms are treated alike. The lower bound keeps the limit above 0 if the first row is
    // empty.
    const double scale = qMax(qAbs(t.m11()) + qAbs(t.m12()), 1e-12);
    auto clean = [scale](double v) { return qAbs(v) < scale * 1e-9 ? 0 : v; };
    return QTransform(clean(t.m11()), clean(t.m12()), clean(t.m21()), clean(t.m22()), t.dx(), t.dy());
}

/// Into room that is there already: QPainterPath::addPath copies all of a long path for each letter.
void append(QPainterPath &path, const QPainterPath &letter, const QTransform &place)
{
    const auto at = [&](int i) { return place.map(QPointF(letter.elementAt(i))); };
    for (int i = 0; i < letter.elementCount(); ++i) {
        if (letter.elementAt(i).isMoveTo()) {
            path.moveTo(at(i));
        } else if (letter.elementAt(i).isLineTo()) {
            path.lineTo(at(i));
        } else {
            // Qt stores a curve as three elements, the first control point and two that carry on.
            // They are taken together, and the index skips the two that are used up.
            path.cubicTo(at(i), at(i + 1), at(i + 2));
            i += 2;
        }
    }
}

/// Pictures have no outline, and whoever asks the toolkit for one can't draw them any more: a disc stands for them.
QPainterPath letterPath(const QRawFont &font, quint32 glyph)
{
    if (!TxFonts::hasPictures(font))
        return font.pathForGlyph(glyph);
    constexpr double Above = 0.78; // of the disc
    // The glyph's advance is the diameter: with 100 the disc reaches from 78 above the baseline to
    // 22 below it. A glyph without advance leaves an empty path.
    const double size = font.advancesForGlyphIndexes({ glyph }).value(0).x();
    QPainterPath path;
    path.addEllipse(QRectF(0, -Above * size, size, size));
    return path;
}

QPainterPath lettersPath(const QGlyphRun &run)
{
    QPainterPath path;
    path.setFillRule(Qt::WindingFill);
    for (int i = 0; i < run.glyphIndexes().size(); ++i)
        append(path, letterPath(run.rawFont(), run.glyphIndexes().at(i)), QTransform::fromTranslate(run.positions().at(i).x(), run.positions().at(i).y()));
    return path;
}

constexpr double Apart = 1 / 40.0; ///< of the size: thickened letters, as in documents

/// Many script fonts have one cut only. Documents thicken their bold letters by writing them twice.
static bool isThickened(const QRawFont &font)
{
    // True if the font passes for bold although its file holds a lighter cut, so that the boldness
    // has to come from writing the letters twice.
    if (font.weight() < QFont::DemiBold)
        return false;
    constexpr int WeightAt = 4, LeastBold = 600; // as font files count
    // The weight is a big-endian number of two bytes at offset 4 of this table. The length is
    // checked first, because fonts without the table give an empty array.
    const QByteArray facts = font.fontTable("OS/2");
    if (facts.size() >= WeightAt + 2)
        return qFromBigEndian<quint16>(facts.constData() + WeightAt) < LeastBold;
    // Old kinds of files don't say it.
    thread_local QHash<QString, bool> known;
    const QString family = font.familyName();
    if (!known.contains(family)) {
        const QFontDatabase fonts;
        const QStringList cuts = fonts.styles(family);
        // Without any known cuts none_of would be true, so an empty list has to count as not
        // thickened. The answer is kept by family and thread, which needs no lock.
        known[family] = !cuts.isEmpty()
            && std::none_of(cuts.begin(), cuts.end(), [&](const QString &cut) { return fonts.weight(family, cut) >= QFont::DemiBold; });
    }
    return known[family];
}

/// Each for itself: those of fonts that documents bring could take each other away in one outline.
void fillLetters(QPainter *painter, QPointF at, const QGlyphRun &run)
{
    // The second copy lies a fortieth of the size to the left, 2 pixels for a size of 80. The
    // colour comes from the painter's pen, which the caller must have set.
    const double before = isThickened(run.rawFont()) ? run.rawFont().pixelSize() * Apart : 0;
    // When the budget is used up or an outline has too many edges, the remaining letters of the
    // run are left out rather than holding up the painting.
    for (int i = 0; i < run.glyphIndexes().size() && Budget::take(0); ++i) { // to ask for an outline may take long, too
        const QPainterPath letter = letterPath(run.rawFont(), run.glyphIndexes().at(i)).translated(at + run.positions().at(i));
        const zpt::EdgesInTime edges(painter, letter);
        if (edges.isTooMuch())
            return;
        painter->fillPath(letter, painter->pen().brush());
        if (before > 0)
            painter->fillPath(letter.translated(-before, 0), painter->pen().brush());
    }
}

/// Seen from the side, letters would land elsewhere in documents; shapes don't. Searches find the words about where they are seen.
void drawAsShapes(QPainter *painter, QPointF at, const QGlyphRun &run)
{
    fillLetters(painter, at, run);
    const zpt::UnseenText words(painter);
    if (!words)
        return;
    const QTransform seen = painter->worldTransform();
    // A view in perspective can't be kept for glyphs, so it is replaced by the nearest plain
    // transform at the middle of the run. The pictures of a step to the right and of one downwards
    // become its axes, and the middle itself stays exactly where it is seen.
    const QPointF middle = lettersPath(run).translated(at).boundingRect().center(), place = seen.map(middle);
    const QPointF across = seen.map(middle + QPointF(1, 0)) - place, down = seen.map(middle + QPointF(0, 1)) - place;
    painter->setWorldTransform(QTransform::fromTranslate(-middle.x(), -middle.y())
        * QTransform(across.x(), across.y(), down.x(), down.y(), place.x(), place.y()));
    painter->drawGlyphRun(at, run);
    painter->setWorldTransform(seen);
}

/// The toolkit draws pictures upright and on screens only, and once it was asked for anything else, no more at all.
void drawLetters(QPainter *painter, QPointF at, const QGlyphRun &run)
{
    // Chooses how a run gets onto the device: as filled shapes, as glyphs, or as an image for
    // picture fonts that are turned or don't go to a screen. The order of the tests matters, since
    // picture fonts must not be asked for outlines.
    constexpr double Largest = 512, Above = 1.25, High = 1.75; // pixels, and of the size; the heights that it tells are wrong
    const QPaintEngine *engine = painter->paintEngine();
    const QTransform place = painter->combinedTransform();
    const bool isOnScreen = !engine || engine->type() == QPaintEngine::Raster, isPlain = !TxFonts::hasPictures(run.rawFont());
    const bool isUpright = place.type() <= QTransform::TxScale && place.m11() > 0 && place.m22() > 0;
    const bool isBrought = TxEmbeddedFonts::isOfDocument(run.rawFont().familyName());
    if (isBrought && !Budget::takeTime()) // nothing tells how long the toolkit works on such letters
        return;
    // Only for devices other than screens and for views in perspective.
    if (isPlain && !isOnScreen && !place.isAffine())
        return drawAsShapes(painter, at, run);
    // Seen from the side, letters may be far too long for the toolkit's pictures of them, though hardly high.
    // It fills all large ones in one outline.
    constexpr double Longest = 1000, Large = 60; // pixels
    // The largest factor of the transform times the font size estimates how big letters get. A
    // font of 20 pixels at a zoom of 4 gives 80: one that the document brings is filled letter by
    // letter, another is still drawn as glyphs.
    if (isPlain && isOnScreen && std::max({ std::abs(place.m11()), std::abs(place.m12()), std::abs(place.m21()), std::abs(place.m22()) }) * run.rawFont().pixelSize() > (isBrought ? Large : Longest))
        return fillLetters(painter, at, run);
    if (isPlain || (isUpright && isOnScreen)) {
        // On screens the second, shifted copy is drawn here; fillLetters() does the same for
        // letters that are filled.
        if (isPlain && isOnScreen && isThickened(run.rawFont()))
            painter->drawGlyphRun(at - QPointF(run.rawFont().pixelSize() * Apart, 0), run);
        return painter->drawGlyphRun(at, run);
    }
    const double size = run.rawFont().pixelSize();
    // A quarter of the size is added at both sides. The height is taken from the size instead of
    // the run's box: for 100 it goes from 125 above the baseline to 50 below.
    const QRectF letters = run.boundingRect(), box(letters.left() - size / 4, -Above * size, letters.width() + size / 2, High * size);
    // The root of the determinant is the mean zoom, also for turned text. The longer side is held
    // to about 512 pixels, so a big zoom makes the picture coarser but not larger.
    const double scale = qMin(std::sqrt(std::abs(place.determinant())), Largest / qMax(box.width(), box.height()));
    // At least one pixel each way, because QImage would be null without it and the painter on it
    // couldn't start.
    QImage image((box.size() * scale).toSize().expandedTo({ 1, 1 }), QImage::Format_ARGB32_Premultiplied);
    image.fill(0);
    QPainter inside(&image);
    // The image has whole pixels, so the scale is taken from its real size and not from the wished
    // one. Otherwise the letters would not quite fill the box that the image is stretched over
    // later.
    inside.scale(image.width() / box.width(), image.height() / box.height());
    inside.translate(-box.topLeft());
    inside.drawGlyphRun(QPointF(), run);
    inside.end();
    const bool wasSmooth = painter->testRenderHint(QPainter::SmoothPixmapTransform);
    painter->setRenderHint(QPainter::SmoothPixmapTransform);
    painter->drawImage(box.translated(at), image);
    painter->setRenderHint(QPainter::SmoothPixmapTransform, wasSmooth);
}

/// each: gets the letters by themselves.
QPainterPath glyphPath(const TxParagraph::Piece &piece, QPointF baseline, std::vector<QPainterPath> *each = nullptr)
{
    // Gives the glyphs of a piece as one outline in the coordinates of the layout. An outline is
    // asked for once per glyph index, and all elements are counted beforehand, so that append()
    // finds the room it needs.
    const QRawFont font = piece.glyphs.rawFont();
    const QVector<quint32> indexes = piece.glyphs.glyphIndexes();
    const QVector<QPointF> positions = piece.glyphs.positions();
    QHash<quint32, QPainterPath> letters;
    int elements = 1;
    for (const quint32 index : indexes) {
        if (!letters.contains(index))
            letters.insert(index, letterPath(font, index));
        elements += letters[index].elementCount();
    }
    QPainterPath path;
    path.setFillRule(Qt::WindingFill);
    path.reserve(elements);
    // The left factor applies first: positions are scaled, then moved to the baseline. With a
    // scale of 2 and a baseline at x 100, a glyph at 10 lands on 120. The rise is taken off y,
    // since y grows downwards.
    const QTransform line
        = QTransform::fromScale(piece.scale, piece.scale) * QTransform::fromTranslate(baseline.x(), baseline.y() - piece.rise);
    for (int i = 0; i < indexes.size(); ++i) {
        const QTransform place
            = piece.upright ? uprightPlace(piece, i) : QTransform::fromTranslate(positions.at(i).x(), positions.at(i).y());
        append(path, letters[indexes.at(i)], place * line);
        if (each)
            each->push_back((place * line).map(letters[indexes.at(i)]));
    }
    return path;
}

/// The part of the layout that the painter can show; empty: unknown.
QRectF visiblePart(QPainter *painter)
{
    bool invertible = false;
    const QTransform toLayout = painter->combinedTransform().inverted(&invertible);
    // An invalid rectangle makes collect() take all lines, which costs time but loses nothing.
    if (!invertible || !painter->device())
        return QRectF();
    QRectF visible = toLayout.mapRect(QRectF(0, 0, painter->device()->width(), painter->device()->height()));
    if (painter->hasClipping())
        visible &= painter->clipBoundingRect();
    return visible;
}

}

struct TxBentRuns {
    // Kept to see whether the outlines still fit: another warp needs new ones.
    drawing::TextWarp warp;
    // One outline for each item, in the order in which collect() found them.
    std::vector<QPainterPath> runs;
};

TxPainter::TxPainter(QPainter *painter, const DrawContent &content, IKPicBulletMgr *pictures)
    : m_painter(painter)
    , m_content(content)
    , m_pictures(pictures)
{
}

// A negative length orders everything. Otherwise both ranges are half open and must overlap: for 5
// to 8 a piece from 7 to 9 is taken, one from 8 to 10 isn't.
bool TxPainter::isOrdered(int streamStart, int streamEnd) const
{
    return m_content.only.length < 0 || (streamStart < m_content.only.end() && streamEnd > m_content.only.start);
}

// ------------------------------------------------------------------------------------------------------------- pieces

void TxPainter::collect(const ZavRenderCache &text, const QRectF &visible)
{
    // The layout may give other pieces for documents than for screens, so the kind of device is
    // settled before pieces are asked for.
    const bool isDocument = drawing::IsPdfEngine(m_painter);
    for (int i = 0; i < int(text.lines().size()); ++i) {
        const ZavRenderCache::Line &line = text.lines()[size_t(i)];
        const ZavRenderCache::Paragraph &para = text.paragraphs()[size_t(line.paragraph)];
        const TxParagraph::Line &box = text.lineBox(i);
        // Letters may reach into the lines beside theirs.
        if (visible.isValid()
            && (line.top + 2 * box.height < visible.top() || line.top - box.height > visible.bottom()))
            continue;
        if (!isOrdered(para.streamStart, para.streamStart + para.layout->streamLength()))
            continue;
        Item item;
        item.lineIndex = i;
        // Pieces carry their own x, which is added when they are drawn. The baseline therefore
        // starts at the line's x for all of them.
        item.baseline = QPointF(line.x, line.top + box.baseline);
        item.line = QRectF(line.x + box.x, line.top, box.width, box.height);
        const auto &formats = para.layout->source().formats;
        const QStringRef letters = para.layout->source().text.midRef(box.start, box.length);
        const TxBullet &mark = para.layout->source().bullet;
        // Only the first line of a paragraph has the mark. One that is waiting shows just while
        // the caret stands at the paragraph's start, and a part that is ordered has to touch this
        // line.
        if (line.index == 0 && mark.exists() && (!mark.isWaiting || m_content.caret == para.streamStart) && isOrdered(para.streamStart, para.streamStart + para.layout->toStream(box.length))) {
            Item bullet = item;
            bullet.baseline.rx() += para.layout->bulletX();
            // Picture marks don't become items. They are painted at once, below everything that
            // follows, and a warp doesn't bend them.
            if (mark.picture >= 0)
                drawPictureBullet(*para.layout, bullet.baseline);
            for (const TxParagraph::Piece &piece : para.layout->bulletPieces(isDocument)) {
                bullet.piece = &piece;
                bullet.format = &formats.at(piece.format);
                bullet.underlineDepth = underlineDepth(*bullet.format, letters);
                m_items.push_back(bullet);
            }
        }
        const std::vector<TxParagraph::Piece> &pieces = para.layout->pieces(line.index, isDocument);
        const bool isColumn = isDocument && std::any_of(pieces.begin(), pieces.end(), [](const TxParagraph::Piece &piece) { return piece.upright; });
        int known = -1;
        for (const TxParagraph::Piece &piece : pieces) {
            item.piece = &piece;
            // Several pieces may show the same letters.
            const bool isNext = std::exchange(known, piece.start) != piece.start;
            // Only the first of several pieces with the same start carries the letters, else
            // readers would get them twice. Formulas and lines without upright characters leave
            // them empty, by which draw() tells columns.
            item.letters = isColumn && isNext && piece.mathLine < 0 ? withoutVerticalForms(para.layout->source().text.mid(piece.start, piece.length)) : QString();
            item.format = &formats.at(piece.format);
            item.underlineDepth = underlineDepth(*item.format, letters);
            item.cut = false;
            item.math = TxMathPlace();
            if (piece.mathLine >= 0)
                text.mathAt(line.paragraph, piece.start, item.math);
            // Layout positions are turned into stream positions, in which the order is given. A
            // piece that sticks out of the range is kept whole but marked as cut, and drawItem()
            // clips it.
            if (m_content.only.length >= 0) {
                const int from = para.streamStart + para.layout->toStream(piece.start);
                const int to = para.streamStart + para.layout->toStream(piece.start + piece.length);
                if (!isOrdered(from, to))
                    continue;
                item.cut = from < m_content.only.start || to > m_content.only.end();
            }
            m_items.push_back(item);
        }
    }
}

// Works on whatever is already painted. White turns to BFD8FF by the difference, and the second
// step leaves it so; black turns to 402700 and then to 40275A, because that step only lifts the
// blue.
void markSelected(QPainter *painter, const QRectF &area)
{
    // White becomes light blue, black dark blue. No single change is seen on bright, dark and blue grounds alike.
    constexpr QRgb Taken = 0xFF402700, Lit = 0xFF00005A;
    const QPainter::CompositionMode before = painter->compositionMode();
    painter->setCompositionMode(QPainter::CompositionMode_Difference);
    painter->fillRect(area, QColor(Taken));
    painter->setCompositionMode(QPainter::CompositionMode_Screen);
    painter->fillRect(area, QColor(Lit));
    painter->setCompositionMode(before);
}

// The share of the spare room that goes before a line: 0 at the left, 0.5 in the middle, 1 at the
// right. From right to left, other alignments than left and centred, such as justified, lie at the
// right as well.
double roomBefore(int align, bool isRightToLeft)
{
    const bool isRight = align == TxAlignRight || (isRightToLeft && align != TxAlignLeft && align != TxAlignCenter);
    return isRight ? 1 : align == TxAlignCenter ? 0.5 : 0;
}

/// Lays the lines over the bands of a warp: one each, and the last band takes all that are left.
std::vector<QRectF> TxPainter::layOverBands(const ZavRenderCache &text, const drawing::TextWarp &warp)
{
    const int last = warp.bandCount() - 1;
    std::map<int, QRectF> boxes; // of bands, or of lines on a path
    std::map<int, double> baselines; // that lie on a path
    for (Item &item : m_items) {
        // The straight outlines are built here with their underlines and strikes; bend() maps them
        // afterwards. The result has one box for each item, in the same order.
        item.path = glyphPath(*item.piece, item.baseline);
        item.path.addPath(linesPath(*item.piece, *item.format, item.baseline, item.underlineDepth));
        const int band = qMin(item.lineIndex, last);
        if (!item.path.isEmpty())
            boxes[warp.followsPath() ? item.lineIndex : band] |= item.path.boundingRect();
        // Where lines have room above the band, later items overwrite the value, so the last line
        // lies on the path and the others stack above it. Without such room the first line keeps
        // the place.
        if (!baselines.count(band) || warp.hasRoomAbove(band))
            baselines[band] = item.baseline.y();
    }
    std::vector<QRectF> laid;
    for (const Item &item : m_items) {
        const int band = qMin(item.lineIndex, last);
        QRectF box = boxes[warp.followsPath() ? item.lineIndex : band];
        if (warp.followsPath()) {
            // Letters keep their size on the way, as long as it is long enough for them.
            const double onPath = baselines[band], room = qMax(0.0, warp.guideLength(band, onPath - item.baseline.y()) - box.width());
            const TxParaFormat &paragraph = text.paragraphs()[size_t(text.lines()[size_t(item.lineIndex)].paragraph)].layout->source().para;
            const double before = room * roomBefore(paragraph.align, paragraph.rightToLeft);
            box = QRectF(box.left() - before, onPath - item.line.height(), box.width() + room, item.line.height());
        }
        laid.push_back(box);
    }
    return laid;
}

/// Most texts are asked for their place and painted then; a slide full of them would fill the memory.
static void keep(const std::shared_ptr<const TxBentRuns> &text)
{
    // The render cache only refers to the outlines weakly, so this list keeps them alive between
    // two paintings. It counts path elements, as these take the memory.
    constexpr int MostElements = 1000000;
    static thread_local std::deque<std::pair<std::shared_ptr<const TxBentRuns>, int>> kept; // the latest first
    static thread_local int all = 0;
    int elements = 0;
    for (const QPainterPath &run : text->runs)
        elements += run.elementCount();
    kept.emplace_front(text, elements);
    // The oldest go until the sum fits, but the newest stays even if it is too big alone. With
    // 600000 kept and 500000 added, the older text is dropped and 500000 remain.
    for (all += elements; all > MostElements && kept.size() > 1; kept.pop_back())
        all -= kept.back().second;
}

void TxPainter::bend(const ZavRenderCache &text, const drawing::TextWarp &warp)
{
    // Only the full text on a device that takes the screen's pieces may share outlines. A part, or
    // a document with its own pieces, would have other items under the same numbers.
    const bool isWhole = m_content.only.length < 0 && !drawing::IsPdfEngine(m_painter);
    const std::shared_ptr<const TxBentRuns> known = isWhole ? text.bent.runs.lock() : nullptr;
    if (known && known->warp == warp) {
        // Outlines are matched by number alone. That is why draw() collects bent text without
        // regard to what is visible: left out lines would shift them.
        for (size_t i = 0; i < m_items.size(); ++i)
            m_items[i].path = known->runs[i];
        return;
    }
    // All boxes must be known before the first outline is bent, because they join the straight
    // outlines of whole lines or bands.
    const std::vector<QRectF> boxes = layOverBands(text, warp);
    for (size_t i = 0; i < m_items.size(); ++i)
        m_items[i].path = warp.map(m_items[i].path, boxes[i], qMin(m_items[i].lineIndex, warp.bandCount() - 1));
    if (!isWhole)
        return;
    const auto runs = std::make_shared<TxBentRuns>(TxBentRuns { warp, {} });
    for (const Item &item : m_items)
        runs->runs.push_back(item.path);
    // The reference in the cache is weak. Without keep() the outlines would be gone at the end of
    // this method.
    text.bent.runs = runs;
    keep(runs);
}

// ------------------------------------------------------------------------------------------------------------ painting

void TxPainter::draw(const ZavRenderCache &text, const drawing::TextWarp *warp)
{
    // The order is that of the layers: picture marks while collecting, a cleared ground on black
    // and white devices, groups with effects, then what is left.
    m_items.clear();
    collect(text, warp ? QRectF() : visiblePart(m_painter));
    if (warp)
        bend(text, *warp);
    if (m_content.only.length >= 0) {
        // Of a run that is asked for in part the rest is clipped away.
        const QVector<QRectF> rects = text.rangeRects(m_content.only);
        // Letters may reach above and below their line, so the clip is half a line higher at both
        // sides. Its left and right edges stay exact, as they part the ordered letters from the
        // rest.
        for (const QRectF &rect : rects)
            m_clip.addRect(rect.adjusted(0, -rect.height() / 2, 0, rect.height() / 2));
    }

    if (zpt::isBlackAndWhite(m_painter))
        clearGround();
    std::vector<bool> painted(m_items.size());
    // All bits of the flag have to be set. With one colour for everything the effects are left
    // out, and such items are painted in the second pass.
    const bool plain = (m_content.flags & DrawContent::UseTextColor) == DrawContent::UseTextColor;
    for (size_t i = 0; i < m_items.size() && !plain; ++i) {
        // Neighbours with the same effects throw one shadow and stand in one mirror.
        const drawing::EffectListFeather &effects = m_items[i].format->effects;
        if (painted[i] || m_items[i].math.layout || !effects.hasVisibleEffect())
            continue;
        std::vector<const Item *> group;
        // Later items with equal effects join the group even if others stand between them. Marking
        // them as painted keeps them out of further groups and of the second pass. Formulas never
        // join.
        for (size_t n = i; n < m_items.size(); ++n) {
            if (!painted[n] && !m_items[n].math.layout && m_items[n].format->effects.effects() == effects.effects()) {
                group.push_back(&m_items[n]);
                painted[n] = true;
            }
        }
        drawWithEffects(group, effects);
    }
    const auto isInColumn = [&](size_t i) { return !painted[i] && !m_items[i].letters.isEmpty(); };
    std::optional<zpt::DocumentPart> part;
    int paragraph = -1;
    for (size_t i = 0; i < m_items.size();) {
        const int next = text.lines()[size_t(m_items[i].lineIndex)].paragraph;
        // Putting in a new part ends the one before, so parts of the document follow each other
        // and don't nest. Paragraphs without items open none.
        if (std::exchange(paragraph, next) != next) {
            const TxParaSource &source = text.paragraphs()[size_t(next)].layout->source();
            part.emplace(m_painter, zpt::PartInfo { source.bullet.exists() ? zpt::PartKind::ListItem : zpt::PartKind::Paragraph, {}, source.para.level });
        }
        // Readers would put signs that stand below each other together with those of the next column, row by row.
        QString column;
        // Gathers the items of this line that carry letters, up to the first one that has none or
        // is already painted.
        size_t end = i;
        for (; end < m_items.size() && isInColumn(end) && m_items[end].lineIndex == m_items[i].lineIndex; ++end)
            column += m_items[end].letters;
        const zpt::SpokenText words(m_painter, column);
        // Tells drawGlyphs() that the column as a whole has already said its text, so that the
        // pieces don't say theirs again. It is taken back behind the column.
        m_isSpoken = !column.isEmpty();
        // Without a column, end is still i; one item is taken then, so that the loop gets on.
        for (end = qMax(end, i + 1); i < end; ++i) {
            if (!painted[i])
                drawItem(m_painter, m_items[i]);
        }
        m_isSpoken = false;
    }
}

// A bent item has its lines within its path already, so that path is the answer. For a straight
// one the glyphs and lines are built here; letters gets the lines as one entry and the glyphs one
// by one.
QPainterPath TxPainter::outline(const Item &item, std::vector<QPainterPath> *letters) const
{
    const QPainterPath lines = item.path.isEmpty() ? linesPath(*item.piece, *item.format, item.baseline, item.underlineDepth) : item.path;
    if (letters)
        letters->push_back(lines);
    if (!item.path.isEmpty())
        return lines;
    QPainterPath path = glyphPath(*item.piece, item.baseline, letters);
    path.addPath(lines);
    return path;
}

/// White letters on a dark photo become black ones on black dots: a rim of paper keeps them readable.
void TxPainter::clearGround() const
{
    for (const Item &item : m_items) {
        // Pieces that are cut are left out, as their rim would also surround letters that weren't
        // asked for. Where the ground has no dots, nothing is done.
        if (item.cut || !zpt::hasDots(m_painter, item.path.isEmpty() ? item.line : item.path.boundingRect()))
            continue;
        QPainterPathStroker rim;
        // The stroke lies half inside the letters, which are painted over it later. For a size of
        // 200 it is 50 wide, and 25 of them show as the rim.
        rim.setWidth(item.format->size * 0.25);
        rim.setCurveThreshold(item.format->size * 0.02); // nobody sees it finer, but files hold every corner
        m_painter->fillPath(rim.createStroke(outline(item)), Qt::white);
    }
}

void TxPainter::drawWithEffects(const std::vector<const Item *> &items, const drawing::EffectListFeather &effects)
{
    drawing::EffectSource source;
    QPainterPath all;
    all.setFillRule(Qt::WindingFill);
    std::vector<QPainterPath> letters; // which are filled much sooner than all as one
    for (const Item *item : items) {
        all.addPath(outline(*item, &letters));
        source.box |= item->path.isEmpty() ? item->line : item->path.boundingRect();
        // One item with a see-through or missing fill is enough to make the whole group not
        // opaque.
        source.opaque &= item->format->fill.isVisible() && item->format->color.alpha() == 255;
    }
    if (all.isEmpty())
        return;
    const QRectF ink = all.boundingRect();
    source.bounds = ink | source.box;
    source.rotation = double(m_content.rotation);
    // Both functions hold references to the local lists, so they may only be called before this
    // method returns.
    source.look = [&](QPainter *painter) {
        for (const Item *item : items)
            drawItem(painter, *item);
    };
    source.silhouette = [&](QPainter *painter) {
        for (QPainterPath &letter : letters) {
            letter.setFillRule(Qt::WindingFill);
            painter->fillPath(letter, Qt::black);
        }
    };
    // Names the silhouette by the coordinates of its points, so that text of another shape or at
    // another place gets another key. The hash only serves to tell outlines apart.
    QCryptographicHash hash(QCryptographicHash::Md5);
    for (int i = 0; i < all.elementCount(); ++i) {
        const QPainterPath::Element &e = all.elementAt(i);
        const float point[] = { float(e.x), float(e.y) };
        hash.addData(reinterpret_cast<const char *>(point), sizeof point);
    }
    source.silhouetteKey = hash.result();

    // Shadows, glow and mirror images are left out on black and white devices; only the text
    // itself is painted.
    if (zpt::isBlackAndWhite(m_painter))
        return source.look(m_painter);
    // What lies behind the text comes first, then the text, changed if the effects ask for it, and
    // the inner shadow last, since it falls onto the letters.
    const drawing::EffectPainter painter(source, effects);
    painter.paintOuterShadow(m_painter);
    painter.paintGlow(m_painter);
    painter.paintReflection(m_painter);
    if (drawing::EffectPainter::changesLook(effects.effects()))
        painter.paintLook(m_painter);
    else
        source.look(m_painter);
    painter.paintInnerShadow(m_painter);
}

/// The line as high as letters are, however close or far lines stand.
static QRectF letterRows(const QRectF &line, double baseline, const TxCharFormat &format)
{
    // For a size of 200 with an ascent of 0.9 and a descent of 0.2 the rows begin 180 above the
    // baseline and are 220 high. The width stays that of the line.
    const TxFontMetrics &letters = TxFonts::metrics(format.latin, format.bold, format.italic);
    const double ascent = letters.ascent * format.size, descent = letters.descent * format.size;
    return QRectF(line.left(), baseline - ascent, line.width(), ascent + descent);
}

void TxPainter::drawItem(QPainter *painter, const Item &item) const
{
    const TxParagraph::Piece &piece = *item.piece;
    const TxCharFormat &format = *item.format;
    // One colour for all would show what somebody hid.
    const bool isBlackened = format.highlight.isValid() && drawing::contrast(format.highlight, Qt::white) >= drawing::ReadableContrast;
    const bool forced = (m_content.flags & DrawContent::UseTextColor) == DrawContent::UseTextColor && !isBlackened;
    const QColor color = forced ? QColor::fromRgba(m_content.textColor) : format.color;
    // The clip is added to the one that the painter has. The matching restore stands at the very
    // end, so nothing in between may return early.
    if (item.cut) {
        painter->save();
        painter->setClipPath(m_clip, Qt::IntersectClip);
    }
    const bool bent = !item.path.isEmpty();
    if (format.highlight.isValid() && piece.width > 0 && !forced && !bent) {
        const QRectF height = item.math.layout ? item.line : letterRows(item.line, item.baseline.y(), format);
        std::optional<zpt::InkedAreas> bar; // a frame alone would tell answers
        if (drawing::isCovered(format.color, format.highlight))
            bar.emplace(painter);
        const QRectF ground(item.baseline.x() + piece.x, height.top(), piece.width, height.height());
        // The highlight covers what was painted below it, the marks of a selection included, so
        // the selected areas are marked again on top, within this ground only.
        painter->fillRect(ground, format.highlight);
        for (const QRect &selected : m_content.lineRects)
            markSelected(painter, ground & selected);
    }

    const zpt::InkedAreas letters(painter);
    if (item.math.layout) {
        MathPaintContext look;
        look.color = color.rgba();
        look.scale = item.math.scale;
        look.hints = m_content.hints;
        item.math.layout->paint(painter, item.math.baseline, item.math.line, look);
    }
    if (!piece.glyphs.isEmpty()) {
        // The simple shadow is a grey copy behind the letters, moved right and down by a twentieth
        // of the size.
        if (format.shadow && !forced && !bent && !zpt::isBlackAndWhite(painter))
            drawGlyphs(painter, item, QPointF(format.size, format.size) * 0.05, QColor(128, 128, 128, 160));
        if (format.emboss && !forced && !bent && !zpt::isBlackAndWhite(painter)) {
            // Three points, but small letters would stand double.
            const double distance = std::min(3 * TwipsPerPoint, format.size * 0.07) * M_SQRT1_2;
            // One copy goes to the lower left and one to the lower right, under the letters that
            // follow. For a size of 400 the distance is 28, below the limit of 60, and each axis
            // gets about 20 of it.
            drawGlyphs(painter, item, { -distance, distance }, Qt::white);
            drawGlyphs(painter, item, { distance, distance }, QColor(0x99, 0x99, 0x99));
        }
        const drawing::FillType fill = format.fill.type();
        // True if one plain colour will do. Together with no outline and no warp this allows real
        // glyphs, which stay text in documents, instead of filled shapes.
        const bool simple = forced || fill == drawing::FillSolid || !format.fill.isVisible();
        const bool outlined = !forced && format.outline.isVisible();
        // Comes before all ways that need outlines, because picture fonts have only a disc to
        // offer there.
        if (TxFonts::hasPictures(piece.glyphs.rawFont())) {
            drawFlat(painter, item, color.isValid() ? color : Qt::black);
        } else if (forced ? !color.alpha() : !format.hasInk()) {
            // Others would stand in files, and on paper in black. Where there are no shadows, nobody would see what has nothing else.
            constexpr double Faint = 1.5;
            // Declared outside the condition, because it has to last until drawFlat() is done.
            // Letters without ink are written in black as unseen text, or really painted on black
            // and white devices if the colour of their effects stands out from paper.
            std::optional<zpt::UnseenText> words;
            if (!forced && format.isSeen() && (zpt::isBlackAndWhite(painter) ? drawing::contrast(format.inkOfEffects(), Qt::white) > Faint : bool(words.emplace(painter))))
                drawFlat(painter, item, Qt::black);
        } else if (simple && !outlined && !bent) {
            drawGlyphs(painter, item, {}, color);
        } else {
            const QPainterPath path = bent ? item.path : glyphPath(piece, item.baseline);
            drawing::FillArea area;
            area.rect = bent ? path.boundingRect() : item.line | letterRows(item.line, item.baseline.y(), format); // pictures end there
            if (forced)
                painter->fillPath(path, color);
            else if (format.fill.isVisible())
                drawing::fillPath(painter, path, format.fill, area);
            // Joined scripts overlap at their seams, and an outline along every letter would cut
            // through the words. Merging them takes time, so the count of letters shrinks with
            // each such run, and runs beyond it are stroked as they are.
            const bool isJoined = outlined && piece.rightToLeft && (m_lettersToJoin -= piece.glyphs.glyphIndexes().size()) >= 0;
            if (outlined)
                drawing::strokeOutline(painter, isJoined ? txAroundWords(path) : path, format.outline,
                    drawing::fillBrush(painter, format.outline.fill(), area));
            // Shapes hold no words. The glyphs are written once more, unseen, where the painter
            // has a use for them.
            if (const zpt::UnseenText words(painter); words)
                drawFlat(painter, item, Qt::black);
        }
    }
    // Bent items have their lines in the path already.
    if ((format.underline || format.strike) && piece.width > 0 && !bent)
        drawLines(painter, item, color);
    if (item.cut)
        painter->restore();
}

/// What a document says its glyphs are. Readers know a sign's place by its first and last glyph, which marks above it
/// would falsify, and turn the letters of lines that run to the left round one by one. Blanks, which nobody sees, give the
/// sign its width and each letter a place of its own.
static void drawSpoken(QPainter *painter, const TxParagraph::Piece &piece)
{
    // Called with spoken text that isn't empty; drawGlyphs() sees to that, and the first letter is
    // taken below without a check.
    const QRawFont font = piece.glyphs.rawFont();
    const QVector<quint32> blank = font.glyphIndexesForString(QStringLiteral(" "));
    QVector<quint32> glyphs = piece.glyphs.glyphIndexes();
    QVector<QPointF> places = piece.glyphs.positions();
    const QVector<uint> letters = piece.spoken.toUcs4();
    // One letter on one glyph needs no help, and without a blank in the font or any glyph there is
    // nothing to build the places from.
    if (blank.isEmpty() || glyphs.isEmpty() || (letters.size() == 1 && glyphs.size() == 1)) {
        const zpt::SpokenText letter(painter, piece.spoken);
        // Readers of PDFs take any gap above the narrowest one for a blank: by a hair, some letters must overlap.
        const double overlap = piece.rightToLeft && piece.start % 2 ? font.pixelSize() / 1000 : 0;
        return drawLetters(painter, QPointF(overlap, 0), piece.glyphs);
    }
    const QVector<QPointF> advances = font.advancesForGlyphIndexes(glyphs);
    // The room that the glyphs take, whatever their order: in lines to the left the first glyph
    // needn't be the leftmost.
    double left = places[0].x(), right = left;
    for (int i = 0; i < places.size(); ++i) {
        left = qMin(left, places[i].x());
        right = qMax(right, places[i].x() + advances.value(i).x());
    }
    const double width = font.advancesForGlyphIndexes(blank).value(0).x();
    const auto addBlank = [&](double x) {
        glyphs.append(blank[0]);
        places.append({ x, places[0].y() });
    };
    QGlyphRun run = piece.glyphs;
    const auto draw = [&](const QString &text) {
        run.setGlyphIndexes(glyphs);
        run.setPositions(places);
        const zpt::SpokenText letter(painter, text);
        drawLetters(painter, QPointF(), run);
    };
    // The added blank ends where the glyphs end at the right, so that the last glyph of the run
    // marks the sign's true width.
    addBlank(right - width);
    if (!piece.rightToLeft)
        return draw(piece.spoken);
    // All glyphs go with the first letter, and the others get one blank each. Every blank lies a
    // hundredth of the size further left: with left at 50 and a size of 100 the second letter
    // stands at 49, the third at 48.
    draw(QString::fromUcs4(&letters[0], 1));
    for (int i = 1; i < letters.size(); ++i) {
        glyphs.clear();
        // Keeps the first place for its y; only x changes from letter to letter.
        places.resize(1);
        const double x = left - i * font.pixelSize() / 100;
        places[0].setX(x);
        glyphs.append(blank[0]);
        draw(QString::fromUcs4(&letters[i], 1));
    }
}

void TxPainter::drawGlyphs(QPainter *painter, const Item &item, QPointF offset, const QColor &color) const
{
    const TxParagraph::Piece &piece = *item.piece;
    const QPointF at = QPointF(item.baseline.x(), item.baseline.y() - piece.rise) + offset;
    // Also needed where letters are filled as shapes, since fillLetters() takes its brush from the
    // pen.
    painter->setPen(color);
    if (piece.scale == 1 && !piece.upright && piece.spoken.isEmpty()) {
        drawLetters(painter, at, piece.glyphs);
        return;
    }
    // Moved first and scaled then, so that the baseline stays in place and only the glyphs and
    // their positions grow or shrink.
    painter->save();
    painter->translate(at);
    painter->scale(piece.scale, piece.scale);
    if (!piece.upright && !piece.spoken.isEmpty() && !m_isSpoken) {
        drawSpoken(painter, piece);
    } else if (!piece.upright) {
        drawLetters(painter, QPointF(), piece.glyphs);
    } else {
        // Spans all glyphs of the piece, as they are drawn one by one below. Within a column it
        // stays empty, because the column has said the text.
        const zpt::SpokenText letters(painter, m_isSpoken ? QString() : piece.spoken);
        const QTransform line = painter->transform();
        const QVector<QPointF> positions = piece.glyphs.positions();
        for (int i = 0; i < positions.size(); ++i) {
            QGlyphRun one = piece.glyphs;
            one.setGlyphIndexes({ piece.glyphs.glyphIndexes().at(i) });
            // The position is already part of uprightPlace() and would count twice if it stayed in
            // the run.
            one.setPositions({ QPointF() });
            painter->setTransform(withoutNoise(uprightPlace(piece, i) * line));
            drawLetters(painter, QPointF(), one);
        }
    }
    painter->restore();
}

/// The glyphs themselves, also where the text is bent: in the box that it fills then.
void TxPainter::drawFlat(QPainter *painter, const Item &item, const QColor &color) const
{
    // A straight item has no path, which makes both boxes empty and leaves the transform alone. A
    // bent one is stretched from its straight box to the bent one: from x 10 and width 50 to x 100
    // and width 100 gives a factor of 2 and a shift of 80, so 10 lands on 100 and 60 on 200.
    const QRectF to = item.path.boundingRect(), from = to.isEmpty() ? QRectF() : glyphPath(*item.piece, item.baseline).boundingRect();
    painter->save();
    if (!from.isEmpty()) {
        const double x = to.width() / from.width(), y = to.height() / from.height();
        painter->setTransform(QTransform(x, 0, 0, y, to.x() - from.x() * x, to.y() - from.y() * y), true);
    }
    drawGlyphs(painter, item, {}, color);
    painter->restore();
}

void TxPainter::drawLines(QPainter *painter, const Item &item, const QColor &color) const
{
    const TxParagraph::Piece &piece = *item.piece;
    const TxCharFormat &format = *item.format;
    const TxFontMetrics &metrics = TxFonts::metrics(format.latin, format.bold, format.italic);
    const double thickness = metrics.lineThickness * format.size;
    const double x = item.baseline.x() + piece.x, y = item.baseline.y();
    if (format.underline) {
        const LineLook look = underlineLook(format.underline);
        // A line under words only skips pieces without glyphs. Underlines may have a colour of
        // their own, else they take that of the text.
        if (!look.words || !piece.glyphs.isEmpty())
            drawLine(painter, x, piece.width, y + item.underlineDepth, thickness, look,
                format.underlineColor.isValid() ? format.underlineColor : color);
    }
    if (format.strike) {
        LineLook look;
        // The value is the number of strokes, 1 or 2 for a single and a double line. A strike goes
        // up with raised letters, while the underline stays at the depth of its line.
        look.strokes = format.strike;
        const double middle = format.strike == 2 ? 0.3 : 0.26;
        drawLine(painter, x, piece.width, y - piece.rise - middle * format.size, thickness, look, color);
    }
}

void TxPainter::drawPictureBullet(const TxParagraph &paragraph, QPointF baseline) const
{
    const TxBullet &bullet = paragraph.source().bullet;
    zbase::tv_stdptr<IKBlipAtom> blip;
    // A picture that can't be had leaves the mark out without a word; the text is painted all the
    // same.
    if (!m_pictures || FAILED(m_pictures->GetBlip(bullet.picture, blip.put())) || !blip)
        return;
    const double letter = paragraph.source().formats.at(bullet.format).size, height = letter * 0.7;
    const zpt::VariantImage image = blip->image();
    const QSizeF natural(image.widthIn(zpt::LengthUnit::Twip), image.heightIn(zpt::LengthUnit::Twip));
    // Fits the picture into a box as wide as the letter size and 0.7 of it high, without
    // distortion; one without a size of its own becomes a square. For a size of 200 a picture of
    // 400 by 200 becomes 200 by 100 and stands from 120 to 20 above the baseline, in the middle of
    // the 140.
    const QSizeF size = natural.isEmpty() ? QSizeF(height, height) : natural.scaled(letter, height, Qt::KeepAspectRatio);
    zpt::PainterExt painter(m_painter);
    image.render(&painter, { QPointF(baseline.x(), baseline.y() - (height + size.height()) / 2), size });
}

QRectF TxPainter::bentBounds(const ZavRenderCache &text, const drawing::TextWarp &warp)
{
    const size_t hash = warp.hash();
    // The bounds are stored with the text and hold for one warp at a time. Asking for two warps in
    // turn means bending again each time.
    if (text.bent.boundsOf == hash)
        return text.bent.bounds;
    const DrawContent content;
    TxPainter painter(nullptr, content);
    painter.collect(text, QRectF());
    painter.bend(text, warp);
    // Emptied first, because the loop only adds to it and the bounds of the warp before would stay
    // in.
    text.bent.bounds = QRectF();
    for (const Item &item : painter.m_items)
        text.bent.bounds |= item.path.boundingRect();
    text.bent.boundsOf = hash;
    return text.bent.bounds;
}

QPainterPath TxPainter::bentRoom(const ZavRenderCache &text, const TxBeanGCPRange &range, const drawing::TextWarp &warp)
{
    const DrawContent content;
    TxPainter painter(nullptr, content);
    painter.collect(text, QRectF());
    // Only the boxes are needed here. The items stay straight, and the rectangles of the range are
    // bent in their stead.
    const std::vector<QRectF> boxes = painter.layOverBands(text, warp);
    QPainterPath all;
    for (const QRectF &rect : text.rangeRects(range)) {
        // Items are searched by height alone, as those of one line share their box where a path is
        // followed, and those of one band elsewhere. The lower end doesn't belong to a line, so a
        // middle on the border finds the next one.
        const auto item = std::find_if(painter.m_items.begin(), painter.m_items.end(),
            [y = rect.center().y()](const Item &one) { return one.line.top() <= y && y < one.line.bottom(); });
        // Without an item in that line there is no box to bend by, so its rectangle is left out.
        if (item == painter.m_items.end())
            continue;
        QPainterPath room;
        room.addRect(rect);
        all.addPath(warp.map(room, boxes[size_t(item - painter.m_items.begin())], qMin(item->lineIndex, warp.bandCount() - 1)));
    }
    return all;
}

std::vector<TxRunOutline> TxPainter::outlines(
    const ZavRenderCache &text, const TxBeanGCPRange &range, const drawing::TextWarp *warp)
{
    DrawContent content;
    // Runs that the range touches in part come with their whole outline, as nothing is clipped
    // here. A negative length would mean all of the text.
    content.only = range;
    TxPainter painter(nullptr, content);
    painter.collect(text, QRectF());
    if (warp)
        painter.bend(text, *warp);
    std::vector<TxRunOutline> runs;
    for (const Item &item : painter.m_items) {
        const QPainterPath path = painter.outline(item);
        // Blanks without lines have no outline and are left out, so the result may hold fewer
        // entries than there are runs.
        if (!path.isEmpty())
            runs.push_back({ path, item.format->fill });
    }
    return runs;
}

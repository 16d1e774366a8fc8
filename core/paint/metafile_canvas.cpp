/*
 * Carries out the drawing commands of metafiles on a QPainter. Points go from logical to device
 * coordinates by toDevice(), and m_base places these in the painter; m_state holds the mapping,
 * tools and clips that save() and restore() keep. After beginPath() shapes gather in m_path until
 * paintPath() or clipToPath() uses them. A picture blitted with SrcAnd waits in m_mask for the one
 * that fills its hole, so the methods that paint, and changes of the clip, call flushMask() first
 * to keep the order. At the end, playMetafile() chooses the player for a format.
 */
#include "core/paint/metafile_canvas.h"

#include "core/paint/clear_image.h"
#include "core/paint/common_area.h"
#include "core/paint/image_header.h"
#include "core/paint/metafile.h"
#include "core/paint/page_device.h"
#include "core/paint/painter_ext.h"
#include "core/paint/picture_formats.h"
#include "core/paint/smooth_edges.h"

#include <QBuffer>
#include <QFontMetricsF>
#include <QPainter>
#include <QTextCodec>
#include <QtMath>

#include <algorithm>
#include <cmath>

namespace zpt {

namespace {

constexpr int LetterSize = 64; // text is laid out at this size and scaled, so that small units work
// Files that only save would otherwise fill the memory; save() ignores what goes beyond this.
constexpr size_t MostSavedStates = 4096;
constexpr double MostDashes = 1e6;
constexpr qint64 MostPixels = 64 << 20;
// Null until registered; drawText() then leaves the characters as they are.
SymbolCharacter s_symbolCharacter = nullptr;
FamilyOf s_familyOf = nullptr;

// The codes by which Windows names the ways to combine a source, a pattern and what is already
// there.
enum TernaryOperation : uint32_t {
    Blackness = 0x00000042,
    DstInvert = 0x00550009,
    SrcInvert = 0x00660046,
    SrcAnd = 0x008800C6,
    DoNothing = 0x00AA0029,
    SrcCopy = 0x00CC0020,
    SrcPaint = 0x00EE0086,
    PatCopy = 0x00F00021,
    Whiteness = 0x00FF0062,
};

/// A copy in which black (or white) is clear and the other colours are as dense as they differ from it.
QImage withoutGround(const QImage &image, bool black)
{
    QImage result = image.convertToFormat(QImage::Format_ARGB32);
    for (int y = 0; y < result.height(); ++y) {
        auto *line = reinterpret_cast<QRgb *>(result.scanLine(y));
        for (int x = 0; x < result.width(); ++x) {
            const int parts[] = { qRed(line[x]), qGreen(line[x]), qBlue(line[x]) };
            // On black, (100, 50, 0) gets an opacity of 100 and the colour (255, 127, 0), which
            // over black looks as before. On white, (255, 155, 155) becomes pure red with an
            // opacity of 100.
            const int alpha = black ? *std::max_element(parts, parts + 3) : 255 - *std::min_element(parts, parts + 3);
            const auto undiluted = [=](int part) {
                return !alpha ? 0 : black ? part * 255 / alpha : 255 - (255 - part) * 255 / alpha;
            };
            line[x] = qRgba(undiluted(parts[0]), undiluted(parts[1]), undiluted(parts[2]), alpha);
        }
    }
    return result;
}

// How long the vector gets under the transform, whose shift plays no part. With (1, 0) or (0, 1)
// this is the scale along one axis.
double lengthOf(const QTransform &t, double x, double y)
{
    return std::hypot(t.m11() * x + t.m21() * y, t.m12() * x + t.m22() * y);
}

}

void setSymbolCharacters(SymbolCharacter function)
{
    s_symbolCharacter = function;
}

void setFamilyOf(FamilyOf function)
{
    s_familyOf = function;
}

// How much wider than high a picture is scaled: 100 by 50 drawn as 300 by 100 gives 1.5. Less than
// 3 percent off counts as rounding and gives 1, as do empty sizes.
double stretchOf(const QSizeF &own, const QSizeF &drawn)
{
    constexpr double Rounded = 0.03;
    const double stretch = own.isEmpty() || drawn.isEmpty() ? 1 : drawn.width() * own.height() / (drawn.height() * own.width());
    return std::abs(stretch - 1) < Rounded ? 1 : stretch;
}

MetafileCanvas::MetafileCanvas(QPainter *painter, const QTransform &base)
    : m_painter(painter)
    , m_base(base)
{
    m_time.start();
    // The outer of two saved states brings back the caller's painter. applyClips() replaces the
    // inner one again and again, so exactly two are open when the destructor restores them.
    m_painter->save();
    m_painter->setRenderHints(QPainter::Antialiasing | QPainter::TextAntialiasing | QPainter::SmoothPixmapTransform);
    m_painter->save(); // what changes of the clip go back to
}

MetafileCanvas::~MetafileCanvas()
{
    // A waiting mask has to be painted while its clip is still set.
    flushMask();
    m_painter->restore();
    m_painter->restore();
}

void MetafileCanvas::save()
{
    if (m_saved.size() < MostSavedStates)
        m_saved.push_back(m_state);
}

void MetafileCanvas::restore(int to)
{
    // Negative numbers count back from the newest state, positive ones from the oldest, beginning
    // with 1: of five states, -1 takes index 4 and 2 takes index 1. That state and the newer ones
    // are dropped; 0 and numbers out of range do nothing.
    const int index = to < 0 ? int(m_saved.size()) + to : to - 1;
    if (index < 0 || index >= int(m_saved.size()))
        return;
    m_state = m_saved[size_t(index)];
    m_saved.resize(size_t(index));
    applyClips();
}

QTransform MetafileCanvas::toDevice() const
{
    const State &s = m_state;
    // A window without width or height counts as unscaled, which avoids a division by zero.
    double sx = s.window.width() ? s.viewport.width() / s.window.width() : 1;
    double sy = s.window.height() ? s.viewport.height() / s.window.height() : 1;
    if (s.isotropic) {
        // Both axes take the smaller scale but keep their directions: 2 and -0.5 become 0.5 and
        // -0.5.
        const double scale = qMin(std::abs(sx), std::abs(sy));
        sx = std::copysign(scale, sx);
        sy = std::copysign(scale, sy);
    }
    // Applied from left to right. With a window origin of 100, a scale of 0.5 and a viewport
    // origin of 10, an x of 300 that the world leaves alone lands at 110.
    const QTransform t = s.world * QTransform::fromTranslate(-s.windowOrigin.x(), -s.windowOrigin.y()) * QTransform::fromScale(sx, sy)
        * QTransform::fromTranslate(s.viewportOrigin.x(), s.viewportOrigin.y());
    // The toolkit follows endless lines out of its memory.
    const auto isNear = [](double number) { return std::abs(number) < 1e7; };
    const double all[] = { t.m11(), t.m12(), t.m21(), t.m22(), t.dx(), t.dy() };
    // Comparisons with NaN fail too, so broken numbers also end in the identity.
    return std::all_of(std::begin(all), std::end(all), isNear) ? t : QTransform();
}

// ---- Pens, brushes ----

void MetafileCanvas::select(const Object &object)
{
    switch (object.kind) {
    case Object::PenObject:
        m_state.pen = object.pen;
        break;
    case Object::BrushObject:
        m_state.brush = object.brush;
        break;
    case Object::FontObject:
        m_state.font = object.font;
        break;
    case Object::RegionObject:
        // Regions are in device coordinates already, so they go past toDevice(). Selecting one
        // replaces the clip.
        clipDevice(object.region, ClipCopy);
        break;
    default:
        break;
    }
}

void MetafileCanvas::selectStock(uint32_t number)
{
    constexpr int grays[] = { 255, 192, 128, 64, 0 };
    // Brushes are 0 to 5, pens 6 to 8, and fonts 10 to 17 without 15, which is a palette in
    // Windows. Other numbers leave the state alone.
    if (number < 5) {
        m_state.brush = QColor(grays[number], grays[number], grays[number]);
    } else if (number == 5) {
        m_state.brush = Qt::NoBrush;
    } else if (number <= 8) {
        m_state.pen = {};
        m_state.pen.color = number == 6 ? Qt::white : Qt::black;
        m_state.pen.style = number == 8 ? Qt::NoPen : Qt::SolidLine;
    } else if (number >= 10 && number <= 17 && number != 15) {
        m_state.font = {};
    }
}

Qt::PenStyle MetafileCanvas::penStyle(uint32_t style)
{
    constexpr Qt::PenStyle styles[] = { Qt::SolidLine, Qt::DashLine, Qt::DotLine, Qt::DashDotLine, Qt::DashDotDotLine,
        Qt::NoPen, Qt::SolidLine, Qt::CustomDashLine, Qt::DotLine };
    // Only the low four bits tell the dashes; a pen's style has other flags above them. Numbers
    // beyond the table draw solid lines.
    return (style & 0xF) < std::size(styles) ? styles[style & 0xF] : Qt::SolidLine;
}

QBrush MetafileCanvas::hatched(int style, const QColor &color)
{
    constexpr Qt::BrushStyle styles[] = { Qt::HorPattern, Qt::VerPattern, Qt::FDiagPattern, Qt::BDiagPattern,
        Qt::CrossPattern, Qt::DiagCrossPattern };
    return QBrush(color, style >= 0 && style < int(std::size(styles)) ? styles[style] : Qt::SolidPattern);
}

QPen MetafileCanvas::painterPen() const
{
    const Pen &pen = m_state.pen;
    if (pen.style == Qt::NoPen)
        return Qt::NoPen;
    const QTransform t = toPainter();
    // The root of the determinant is the mean scale of both axes: 2 across and 8 down make a width
    // of 3 into 12.
    double width = pen.width * std::sqrt(std::abs(t.determinant()));
    // The thinnest line is a unit of the device that the picture was made for, but always to be seen.
    width = qMax(width, std::sqrt(std::abs(m_base.determinant())));
    // Below one pixel the width becomes 0, which Qt draws as one pixel whatever the scale.
    if (width * std::sqrt(std::abs(m_painter->combinedTransform().determinant())) < 1)
        width = 0;
    QPen result(pen.color, width, pen.style, pen.cap, pen.join);
    if (pen.style == Qt::CustomDashLine && !pen.dashes.isEmpty())
        result.setDashPattern(pen.dashes);
    result.setMiterLimit(m_state.miterLimit);
    return result;
}

QBrush MetafileCanvas::painterBrush() const
{
    QBrush brush = m_state.brush;
    // Patterns have the device's size.
    if (brush.style() == Qt::TexturePattern)
        brush.setTransform(m_base);
    return brush;
}

// ---- Paths ----

void MetafileCanvas::add(const QPainterPath &logical)
{
    // Kept in device coordinates, so that a later change of the mapping does not move what has
    // been collected.
    m_path.addPath(toDevice().map(logical));
}

void MetafileCanvas::drawPath(const QPainterPath &path, bool fill, bool stroke)
{
    if (m_collecting)
        return add(path);
    // Modes that need neither the pen nor the brush colour: one paints nothing, the others fill
    // with plain black or white.
    constexpr uint32_t Nothing = 11, Black = 1, White = 16;
    if (m_state.drawMode == Nothing)
        return;
    flushMask();
    QPainterPath mapped = toPainter().map(path);
    mapped.setFillRule(m_state.winding ? Qt::WindingFill : Qt::OddEvenFill);
    m_painted = true;
    const EdgesInTime edges(m_painter, mapped);
    if (edges.isTooMuch())
        return;
    if (fill && m_state.brush.style() != Qt::NoBrush) {
        QBrush brush = painterBrush();
        if (m_state.drawMode == Black || m_state.drawMode == White)
            brush = QBrush(m_state.drawMode == Black ? Qt::black : Qt::white);
        // Hatches leave gaps, which get the background colour first if the background is opaque.
        // Black and white modes have a solid brush by now and skip this.
        const bool pattern = brush.style() > Qt::SolidPattern && brush.style() <= Qt::DiagCrossPattern;
        if (pattern && m_state.opaque)
            m_painter->fillPath(mapped, m_state.backColor);
        m_painter->fillPath(mapped, brush);
    }
    if (!stroke || m_state.pen.style == Qt::NoPen)
        return;
    QPen pen = painterPen();
    if (pen.style() != Qt::SolidLine) {
        // Broken files have lines around the world, with a dash for each foot.
        const QRectF box = mapped.boundingRect();
        // A rough upper guess: a box of 1e6 by 1e6 with two elements and a pen 1 wide gives 4e6
        // dashes, too many. The negated comparison makes lines solid also when the guess is NaN.
        const double dashes = (box.width() + box.height()) * mapped.elementCount() / qMax(pen.widthF(), 1e-3);
        if (!(dashes < MostDashes))
            pen.setStyle(Qt::SolidLine);
    }
    if (isStrokedInTime(m_painter, mapped, pen))
        m_painter->strokePath(mapped, pen);
}

void MetafileCanvas::moveTo(const QPointF &point)
{
    m_state.position = point;
    if (m_collecting)
        m_path.moveTo(toDevice().map(point));
}

void MetafileCanvas::lineTo(const QPointF &point)
{
    polyTo({ point }, false);
}

void MetafileCanvas::polyTo(const QVector<QPointF> &points, bool bezier)
{
    if (points.isEmpty())
        return;
    QPainterPath path(m_state.position);
    if (bezier) {
        // Each curve takes two control points and an end. Points left over after whole triples
        // draw nothing.
        for (int i = 0; i + 2 < points.size(); i += 3)
            path.cubicTo(points[i], points[i + 1], points[i + 2]);
    } else {
        for (const QPointF &p : points)
            path.lineTo(p);
    }
    // The path has its start by now, so the position can move on before the drawing.
    m_state.position = points.last();
    if (!m_collecting)
        return drawPath(path, false, true);
    // Goes on with the figure that is open.
    const QPainterPath device = toDevice().map(path);
    // connectPath() continues from the last point, where addPath() would start a new figure that
    // closeFigure() closes apart from the earlier lines.
    if (m_path.elementCount() == 0)
        m_path.addPath(device);
    else
        m_path.connectPath(device);
}

void MetafileCanvas::arc(const QRectF &box, const QPointF &from, const QPointF &to, int kind)
{
    const QRectF r = box.normalized();
    if (r.isEmpty())
        return;
    // Dividing by the sides turns the ellipse into a circle, as Qt's angles expect: in a box of
    // 200 by 100, the point 50 right of the centre and 25 above it is at 45 degrees, not 27. The
    // minus is there because y grows downwards.
    const auto angle = [&](const QPointF &p) {
        return qRadiansToDegrees(
            std::atan2(-(p.y() - r.center().y()) / r.height(), (p.x() - r.center().x()) / r.width()));
    };
    const double start = angle(from);
    double sweep = angle(to) - start;
    // The sign of the sweep is the direction. From 90 to 0 degrees it is -90 clockwise but 270 the
    // other way, and equal angles give the whole ellipse.
    if (m_state.clockwise ? sweep >= 0 : sweep <= 0)
        sweep += m_state.clockwise ? -360 : 360;
    QPainterPath path;
    if (kind == ArcTo) {
        path.moveTo(m_state.position);
        // Qt joins the current position to the start of the arc by a line, which is what this kind
        // wants; the last kinds call arcMoveTo() to avoid it.
        path.arcTo(r, start, sweep);
        m_state.position = path.currentPosition();
    } else if (kind == Pie) {
        path.moveTo(r.center());
        path.arcTo(r, start, sweep);
        path.closeSubpath();
    } else {
        path.arcMoveTo(r, start);
        path.arcTo(r, start, sweep);
        if (kind == Chord)
            path.closeSubpath();
    }
    drawPath(path, kind == Pie || kind == Chord, true);
}

void MetafileCanvas::beginPath()
{
    m_path = {};
    m_collecting = true;
}

void MetafileCanvas::closeFigure()
{
    if (m_collecting && m_path.elementCount())
        m_path.closeSubpath();
}

void MetafileCanvas::paintPath(bool fill, bool stroke)
{
    // Must come first, or drawPath() would collect the path again instead of painting it.
    m_collecting = false;
    bool invertible = false;
    // The path is in device coordinates and drawPath() maps from logical ones, so it goes back
    // first. Without an inverse nothing is painted, and the path is dropped all the same.
    const QTransform back = toDevice().inverted(&invertible);
    if (invertible)
        drawPath(back.map(m_path), fill, stroke);
    m_path = {};
}

void MetafileCanvas::clipToPath(int mode)
{
    m_collecting = false;
    // The fill rule is the one in force now, not the one when the path began.
    m_path.setFillRule(m_state.winding ? Qt::WindingFill : Qt::OddEvenFill);
    clipDevice(std::exchange(m_path, {}), mode);
}

// ---- Clipping ----

void MetafileCanvas::clip(const QPainterPath &logical, int mode)
{
    clipDevice(toDevice().map(logical), mode);
}

void MetafileCanvas::clipDevice(const QPainterPath &device, int mode)
{
    QPainterPath everything;
    everything.addRect(-1e6, -1e6, 2e6, 2e6);
    QVector<QPainterPath> &clips = m_state.clips;
    // No clips mean that everything shows. The other modes need an area to work on, so they start
    // from a very large square; an intersection can do without.
    if (clips.isEmpty() && mode != ClipAnd)
        clips.append(everything);
    // The clip is what all areas in the list have in common. Areas are computed into one where
    // areFewLines() allows it; otherwise the list grows or the paths are just laid together.
    const bool areFew = !clips.isEmpty() && areFewLines(clips.last(), device);
    switch (mode) {
    case ClipAnd:
        if (areFew)
            clips.last() = commonArea(clips.last(), device);
        else
            clips.append(device);
        break;
    case ClipDiff:
        if (areFew) {
            clips.last() = clips.last().subtracted(device);
        } else {
            everything.addPath(device); // which takes out of it what it covers
            clips.append(everything);
        }
        break;
    case ClipOr:
    case ClipXor:
        if (areFew) {
            // Taken before the union overwrites the area that it needs.
            const QPainterPath both = commonArea(clips.last(), device);
            clips.last() = clips.last().united(device);
            if (mode == ClipXor)
                clips.last() = clips.last().subtracted(both);
        } else {
            clips.last().addPath(device);
            // With the odd-even rule, what both paths cover cancels out, as for ClipXor; with the
            // winding rule it stays.
            clips.last().setFillRule(mode == ClipOr ? Qt::WindingFill : Qt::OddEvenFill);
        }
        break;
    default:
        // An empty copy takes the clip away.
        clips = device.isEmpty() ? QVector<QPainterPath>() : QVector<QPainterPath> { device };
        break;
    }
    applyClips();
}

void MetafileCanvas::offsetClip(const QPointF &delta)
{
    const QTransform t = toDevice();
    // A distance must be scaled but not shifted, so the mapped origin is subtracted. At a scale of
    // 0.5, 10 units move the clip by 5.
    for (QPainterPath &clip : m_state.clips)
        clip.translate(t.map(delta) - t.map(QPointF()));
    applyClips();
}

void MetafileCanvas::applyClips()
{
    // The waiting mask belongs under the old clip, which the painter still has here.
    flushMask();
    // Intersecting can only make a clip smaller. To widen it, the painter goes back to the state
    // without these clips and saves that anew.
    m_painter->restore();
    m_painter->save();
    for (const QPainterPath &clip : qAsConst(m_state.clips)) {
        const QPainterPath placed = m_base.map(clip);
        if (const EdgesInTime edges(m_painter, placed); !edges.isTooMuch())
            m_painter->setClipPath(placed, Qt::IntersectClip);
    }
}

// ---- Text ----

QString MetafileCanvas::decode(const QByteArray &text) const
{
    static const struct {
        int charset;
        const char *codec;
    } codecs[] = { { 128, "Shift-JIS" }, { 129, "windows-949" }, { 134, "GB18030" }, { 136, "Big5" },
        { 161, "windows-1253" }, { 162, "windows-1254" }, { 163, "windows-1258" }, { 177, "windows-1255" },
        { 178, "windows-1256" }, { 186, "windows-1257" }, { 204, "windows-1251" }, { 222, "TIS-620" },
        { 238, "windows-1250" } };
    if (m_state.font.charset == 2)
        return QString::fromLatin1(text); // codes of a symbol font
    const char *name = "windows-1252";
    for (const auto &c : codecs) {
        if (c.charset == m_state.font.charset)
            name = c.codec;
    }
    const QTextCodec *codec = QTextCodec::codecForName(name);
    // Qt may have been built without some codecs; then each byte becomes the character of the same
    // number.
    return codec ? codec->toUnicode(text) : QString::fromLatin1(text);
}

void MetafileCanvas::drawText(
    const QPointF &at, QString text, QVector<double> advances, int options, const QRectF &box)
{
    flushMask();
    const Font &look = m_state.font;
    const QTransform t = toPainter();
    // The box is painted even when there is no text, so this comes before the return below.
    if (!box.isNull() && options & OpaqueText) {
        QPainterPath path;
        path.addRect(box);
        m_painter->fillPath(t.map(path), m_state.backColor);
        m_painted = true;
    }
    const bool clips = options & ClippedText && !box.isNull();
    // Glyph indices count the shapes in the original font and say nothing about characters, so
    // they cannot be shown with another one.
    if (text.isEmpty() || options & GlyphIndices)
        return;
    QFont font(s_familyOf ? s_familyOf(look.family) : look.family);
    if (s_symbolCharacter) {
        // Backwards, so that a character that grows to two units does not shift those still to
        // come. Its second unit gets an advance of 0, which keeps advances and units in step.
        for (int i = text.size() - 1; i >= 0; --i) {
            // Codes of symbol fonts often stand in the private area: 0xF0B7 is looked up as 0xB7.
            const uint32_t found = s_symbolCharacter(look.family, text.at(i).unicode() & 0xFF);
            if (!found)
                continue;
            text.replace(i, 1, QString::fromUcs4(&found, 1));
            if (QChar::requiresSurrogates(found) && i < advances.size())
                advances.insert(i + 1, 0);
            // Squares and discs fill the line in symbol fonts; in those for texts they are half as large.
            const bool isShape = found >= 0x25A0 && found <= 0x25FF;
            font.setFamily(isShape ? QStringLiteral("DejaVu Sans") : QStringLiteral("Times New Roman"));
        }
    }
    font.setPixelSize(LetterSize);
    font.setWeight(look.weight >= 600 ? QFont::Bold : QFont::Normal);
    font.setItalic(look.italic);
    font.setUnderline(look.underline);
    font.setStrikeOut(look.strikeOut);
    font.setHintingPreference(QFont::PreferNoHinting);
    const QFontMetricsF metrics(font);
    // A negative height is the size of the letters themselves. A positive one includes the room
    // above and below, so it is reduced by the font's own proportion; 0 takes 12.
    const double height = look.height < 0 ? -look.height
        : look.height > 0                 ? look.height * LetterSize / qMax(1.0, metrics.height())
                                          : 12;
    const double down = lengthOf(t, 0, 1), across = lengthOf(t, 1, 0);
    // From the layout size to the painter: a height of 20 at 3.2 painter units each is 64, a scale
    // of 1.
    const double scale = height * down / LetterSize;
    if (!(scale > 0) || !std::isfinite(scale))
        return;

    // A picture that is drawn wider or narrower takes its letters along.
    const double stretch = lengthOf(m_base, 1, 0) / lengthOf(m_base, 0, 1), step = across / (scale * stretch);
    if (!(step > 0) || !std::isfinite(step))
        return;
    // Letters stand where the picture says, whatever font takes the place of the original one.
    const bool spaced = advances.size() >= text.size() && !text.isRightToLeft();
    double width = 0;
    for (int i = 0; spaced && i < text.size(); ++i)
        width += advances[i] * step;
    if (!spaced)
        width = metrics.horizontalAdvance(text);

    QPointF start;
    // AlignCenter and AlignBaseline serve as masks here, so the masked value is compared as a
    // whole rather than tested for a bit.
    const int horizontal = m_state.textAlign & AlignCenter;
    start.setX(horizontal == AlignCenter ? -width / 2 : horizontal == AlignRight ? -width : 0);
    const int vertical = m_state.textAlign & AlignBaseline;
    start.setY(vertical == AlignBaseline ? 0 : vertical == AlignBottom ? -metrics.descent() : metrics.ascent());

    const bool moves = m_state.textAlign & UpdatePosition;
    const QPointF reference = moves ? m_state.position : at;
    m_painter->save();
    if (clips) {
        QPainterPath path;
        path.addRect(box);
        m_painter->setClipPath(t.map(path), Qt::IntersectClip);
    }
    // The order matters: the place is in painter coordinates, so the shift comes before any scale.
    // The stretch is set before the escapement so that it follows the picture's width, not the
    // slanted line.
    m_painter->translate(t.map(reference));
    // Upright whatever way the axes run, but turned with the world.
    const QPointF axis = t.map(QPointF(1, 0)) - t.map(QPointF());
    // Dropping the sign of x makes an axis that runs to the left give 0 degrees instead of 180.
    const double turn = qRadiansToDegrees(std::atan2(axis.y(), std::abs(axis.x())));
    m_painter->rotate(turn);
    m_painter->scale(stretch, 1);
    m_painter->rotate(-look.escapement);
    m_painter->scale(scale, scale);
    m_painter->setFont(font);
    // With OpaqueText the box has been filled already, and its size counts instead of that of the
    // text.
    if (m_state.opaque && !(options & OpaqueText))
        m_painter->fillRect(
            QRectF(start.x(), start.y() - metrics.ascent(), width, metrics.height()), m_state.backColor);
    m_painter->setPen(m_state.textColor);
    // The toolkit crashes over wide flat letters, as it keeps pictures of those that cover little.
    constexpr double MostPixels = 64;
    constexpr int MostLarge = 2000; // more reach far beyond any picture
    const QTransform shown = m_painter->combinedTransform();
    const bool isLarge = !isPdfPage(m_painter) // letters can be found there, and none has a picture
        && LetterSize * std::max(std::hypot(shown.m11(), shown.m12()), std::hypot(shown.m21(), shown.m22())) > MostPixels;
    const InkedAreas inked(m_painter);
    const auto write = [&](const QPointF &place, const QString &letters) {
        if (!isLarge)
            return m_painter->drawText(place, letters);
        QPainterPath outline;
        // Where letters and added lines overlap they stay filled, while the odd-even rule would
        // cut holes.
        outline.setFillRule(Qt::WindingFill);
        outline.addText(place, font, letters.left(MostLarge));
        const auto line = [&](double below) { outline.addRect(place.x(), place.y() + below, metrics.horizontalAdvance(letters), metrics.lineWidth()); };
        if (font.underline())
            line(metrics.underlinePos());
        if (font.strikeOut())
            line(-metrics.strikeOutPos());
        m_painter->fillPath(outline, m_state.textColor);
    };
    if (!spaced) {
        write(start, text);
    } else {
        double x = start.x();
        for (int i = 0; i < text.size() && !isLate();) {
            // Letters with their accents, and characters of two units, stay together.
            int next = i + 1;
            while (next < text.size() && (text.at(next).isLowSurrogate() || text.at(next).isMark()))
                ++next;
            write({ x, start.y() }, text.mid(i, next - i));
            for (; i < next; ++i)
                x += advances[i] * step;
        }
    }
    m_painter->restore();
    // Back from layout to logical units: a width of 40 at a step of 4 moves the position by 10.
    if (moves)
        m_state.position += QPointF(width / step, 0);
    m_painted = true;
}

// ---- Bit blocks ----

QImage MetafileCanvas::bitmap(const RecordReader &info, const RecordReader &pixels)
{
    const uint32_t headerSize = info.u32(0);
    if (headerSize < 12 || pixels.size() <= 0)
        return {};
    const bool core = headerSize == 12;
    const qint64 width = core ? info.u16(4) : info.i32(4);
    // A negative height says that the rows run from the top. Taking it in 64 bits first keeps the
    // smallest 32-bit number from overflowing.
    const qint64 height = std::abs(core ? qint64(info.u16(6)) : qint64(info.i32(8)));
    const uint32_t compression = core ? 0 : info.u32(16);
    constexpr uint32_t Jpeg = 4, Png = 5;
    constexpr qint64 Usual = 1 << 20, PixelsOfByte = 500; // blank sheets shrink as much; few bytes that claim more were made to fill the memory
    // 1000 bytes may claim 1048576 pixels, 10000 bytes 5 million, and from about 134 KB on the
    // limit of 64 Mi pixels holds.
    const qint64 most = std::min(MostPixels, std::max(Usual, pixels.size() * PixelsOfByte));
    if (compression == Jpeg || compression == Png) // what the record says of their size is no promise
        return readKnownPicture(QByteArray(reinterpret_cast<const char *>(pixels.data()), int(pixels.size())), most);
    if (width <= 0 || height <= 0 || width * height > most)
        return {};
    constexpr uint32_t Masks = 3; // after the header or at its end, which is the same place
    const bool usual = compression == 0
        || (compression == Masks && info.u32(40) == 0xFF0000 && info.u32(44) == 0xFF00 && info.u32(48) == 0xFF);
    // Such pixels lie in memory as QImage has them, with no padding between rows, so they can be
    // copied. The check covers all rows before any is read.
    if (!core && info.u16(14) == 32 && usual && pixels.has(0, width * height * 4)) {
        // Readers of files lose how clear each pixel is.
        QImage image(int(width), int(height), QImage::Format_RGB32);
        // With a positive height the first row of the data is the lowest of the picture.
        const bool upwards = info.i32(8) > 0;
        for (int y = 0; y < image.height(); ++y)
            memcpy(
                image.scanLine(upwards ? image.height() - 1 - y : y), pixels.data() + y * width * 4, size_t(width) * 4);
        return image;
    }
    // As a file it is read by whoever reads such files.
    QByteArray file("BM", 2);
    // Where the pixels begin: behind 14 bytes of file header and the whole info, so at 54 for an
    // info of 40 bytes.
    const uint32_t start = uint32_t(14 + info.size());
    // The file wants the lowest byte first, whatever the machine.
    const auto number = [&file](uint32_t value) {
        for (int shift = 0; shift < 32; shift += 8)
            file.append(char(value >> shift));
    };
    number(uint32_t(start + pixels.size()));
    number(0);
    number(start);
    file.append(reinterpret_cast<const char *>(info.data()), int(info.size()));
    file.append(reinterpret_cast<const char *>(pixels.data()), int(pixels.size()));
    QBuffer buffer(&file);
    return FormatReader(&buffer, "bmp").readWhole();
}

void MetafileCanvas::fillBlock(const QRectF &target, uint32_t operation)
{
    flushMask();
    QPainterPath path;
    path.addRect(target);
    const QPainterPath mapped = toPainter().map(path);
    if (operation == PatCopy)
        m_painter->fillPath(mapped, painterBrush());
    else if (operation == Blackness || operation == Whiteness)
        m_painter->fillPath(mapped, operation == Blackness ? Qt::black : Qt::white);
    else
        return;
    m_painted = true;
}

void MetafileCanvas::blit(const QRectF &target, const QImage &image, const QRectF &source, uint32_t operation)
{
    // Without a picture only the operations that need none can do anything.
    if (image.isNull())
        return fillBlock(target, operation);
    // Records may claim any size. What lies beyond the image paints nothing.
    if (const QRectF all = image.rect(); !source.isEmpty() && !all.contains(source)) {
        const QRectF part = source & all;
        const double across = target.width() / source.width(), down = target.height() / source.height();
        // The target shrinks along: if 200 columns are wanted for a width of 100 but the image has
        // 100, they fill 50. The new source lies within the image, so this calls itself once.
        if (!part.isEmpty())
            blit({ target.topLeft() + QPointF((part.x() - source.x()) * across, (part.y() - source.y()) * down), QSizeF(part.width() * across, part.height() * down) }, image, part, operation);
        return;
    }
    if (operation == DoNothing || operation == DstInvert || target.isNull())
        return;
    const QImage part = zpt::paintable(source.isNull() || source == QRectF(image.rect()) ? image : image.copy(source.toAlignedRect()));
    if (operation == SrcAnd) {
        // A hole that the next picture fills: together they are one with clear parts.
        flushMask();
        // The place is kept too, since the mapping may change before the mask is painted.
        m_mask = { target, part, toPainter() };
        return;
    }
    QImage shown = part;
    // Only a picture for exactly the same target fills the hole; for others flushMask() below
    // paints the mask on its own.
    if (!m_mask.image.isNull() && m_mask.target == target && (operation == SrcPaint || operation == SrcInvert)) {
        const QImage mask = m_mask.image.scaled(part.size()).convertToFormat(QImage::Format_Grayscale8);
        shown = part.convertToFormat(QImage::Format_ARGB32);
        for (int y = 0; y < shown.height(); ++y) {
            auto *line = reinterpret_cast<QRgb *>(shown.scanLine(y));
            const uchar *hole = mask.constScanLine(y);
            for (int x = 0; x < shown.width(); ++x)
                line[x] = (line[x] & 0xFFFFFF) | uint32_t(255 - hole[x]) << 24;
        }
        // Used up; otherwise flushMask() would also paint it as a shadow beneath.
        m_mask = {};
    } else if (operation == SrcPaint) {
        // Painting black with this operation changes nothing, so black becomes clear.
        shown = withoutGround(part, true);
    }
    flushMask();
    m_painter->save();
    m_painter->setTransform(toPainter(), true);
    m_painter->translate(target.topLeft());
    // Negative sizes mirror: from 100 with a width of -50 the picture runs left to 50. The size
    // given to drawImage() is therefore positive.
    m_painter->scale(target.width() < 0 ? -1 : 1, target.height() < 0 ? -1 : 1);
    m_painter->drawImage(QRectF(0, 0, std::abs(target.width()), std::abs(target.height())), shown);
    m_painter->restore();
    m_painted = true;
}

void MetafileCanvas::flushMask()
{
    if (m_mask.image.isNull())
        return;
    // Nothing came to fill the hole: white leaves what is there, everything else darkens it.
    const auto mask = std::exchange(m_mask, {});
    m_painter->save();
    m_painter->setTransform(mask.place, true);
    m_painter->drawImage(mask.target, withoutGround(mask.image, false));
    m_painter->restore();
    m_painted = true;
}

bool playMetafile(QPainter *painter, const QByteArray &bytes, const QRectF &target)
{
    const RecordReader file(reinterpret_cast<const uchar *>(bytes.constData()), bytes.size());
    if (target.isEmpty())
        return false;
    // An enhanced metafile begins with a record of type 1. Of the rest, those for which
    // pictFrame() finds a frame go to playPict(), and whatever is left is tried as a classic one.
    if (file.u32(0) == 1)
        return playEnhanced(painter, file, target);
    return pictFrame(file).isEmpty() ? playClassic(painter, file, target) : playPict(painter, file, target);
}

}

// The enhanced format: records of 32-bit numbers.
#include "core/paint/metafile_canvas.h"

#include <QPainter>

#include <cmath>

namespace zpt {

namespace {

// Names without a number go on from the one before, so SetWindowExt is 9 and CreateBrush 39, the
// numbers EnhancedWriter uses. Explicit values follow gaps; inserting a name shifts those after it
// up to the next explicit value.
enum RecordType : uint32_t {
    Header = 1,
    PolyBezier = 2,
    Polygon,
    Polyline,
    PolyBezierTo,
    PolylineTo,
    PolyPolyline,
    PolyPolygon,
    SetWindowExt,
    SetWindowOrg,
    SetViewportExt,
    SetViewportOrg,
    EndOfFile = 14,
    SetPixel = 15,
    SetMapMode = 17,
    SetBackMode,
    SetPolyFillMode,
    SetDrawMode,
    SetTextAlign = 22,
    SetTextColor = 24,
    SetBackColor,
    OffsetClip,
    MoveTo,
    ExcludeClipRect = 29,
    IntersectClipRect,
    ScaleViewportExt,
    ScaleWindowExt,
    SaveState,
    RestoreState,
    SetWorld,
    ModifyWorld,
    SelectObject,
    CreatePen,
    CreateBrush,
    DeleteObject,
    AngleArc,
    Ellipse,
    Rectangle,
    RoundRect,
    Arc,
    Chord,
    Pie,
    LineTo = 54,
    ArcTo,
    SetArcDirection = 57,
    SetMiterLimit,
    BeginPath,
    EndPath,
    CloseFigure,
    FillPath,
    StrokeAndFillPath,
    StrokePath,
    SelectClipPath = 67,
    AbortPath,
    SelectClipRegion = 75,
    BitBlt,
    StretchBlt,
    SetBitsToDevice = 80,
    StretchBits,
    CreateFont,
    TextA,
    TextW,
    PolyBezier16,
    Polygon16,
    Polyline16,
    PolyBezierTo16,
    PolylineTo16,
    PolyPolyline16,
    PolyPolygon16,
    CreateMonoBrush = 93,
    CreatePatternBrush,
    CreateExtPen,
    AlphaBlend = 114,
    TransparentBlt = 116,
};

// This bit in an object number means a built-in object, which no record creates; the other bits
// say which.
constexpr uint32_t StockObject = 0x80000000;

// Translates single records into calls on the canvas. Drawing state lives in the canvas; here are
// only the object table, the density and whether extents count. Offsets in all methods run from
// the start of the record, so the fields begin at 8, behind type and size.
class Player {
public:
    Player(MetafileCanvas &canvas, const QSizeF &pixelsPerMillimetre)
        : m_canvas(canvas)
        , m_density(pixelsPerMillimetre)
    {
    }
    void play(uint32_t type, const RecordReader &r);

private:
    QPointF point(const RecordReader &r, qint64 at) const { return { double(r.i32(at)), double(r.i32(at + 4)) }; }
    // Takes two corners as they stand, so width and height can be negative; callers that need a
    // proper box normalise it.
    QRectF rect(const RecordReader &r, qint64 at) const { return { point(r, at), point(r, at + 8) }; }
    // The room is checked before anything is reserved, so a count too large for the record gives
    // an empty list and no huge allocation. The product is formed in 64 bits and cannot overflow.
    QVector<QPointF> points(const RecordReader &r, qint64 at, uint32_t count, bool small) const
    {
        const qint64 size = small ? 4 : 8;
        QVector<QPointF> all;
        if (!r.has(at, count * size))
            return all;
        all.reserve(int(count));
        for (uint32_t i = 0; i < count; ++i, at += size)
            all.append(small ? QPointF(r.i16(at), r.i16(at + 2)) : point(r, at));
        return all;
    }
    void poly(const RecordReader &r, bool small, bool bezier, bool closed);
    void polyPoly(const RecordReader &r, bool small, bool closed);
    void text(const RecordReader &r, bool wide);
    void mapMode(uint32_t mode);
    void region(const RecordReader &r);
    // Both places hold an offset and a size: `info` those of the bitmap's head, `bits` those of
    // its pixels.
    QImage image(const RecordReader &r, qint64 info, qint64 bits) const
    {
        return MetafileCanvas::bitmap(r.part(r.u32(info), r.u32(info + 4)), r.part(r.u32(bits), r.u32(bits + 4)));
    }
    void blend(const RecordReader &r, bool byColor);
    QTransform matrix(const RecordReader &r, qint64 at) const
    {
        return { r.f32(at), r.f32(at + 4), r.f32(at + 8), r.f32(at + 12), r.f32(at + 16), r.f32(at + 20) };
    }

    MetafileCanvas &m_canvas;
    MetafileObjects m_objects;
    const QSizeF m_density;
    bool m_scalable = false; ///< only then sizes of window and viewport count
};

// Bounds fill 8 to 23 and are not needed; the count is at 24, the points from 28. The first point
// is the start.
void Player::poly(const RecordReader &r, bool small, bool bezier, bool closed)
{
    const QVector<QPointF> all = points(r, 28, r.u32(24), small);
    if (all.isEmpty())
        return;
    QPainterPath path(all.first());
    if (bezier) {
        // Each curve takes three more points, so 7 points give two curves. Points left over at the
        // end are ignored.
        for (int i = 1; i + 2 < all.size(); i += 3)
            path.cubicTo(all[i], all[i + 1], all[i + 2]);
    } else {
        for (int i = 1; i < all.size(); ++i)
            path.lineTo(all[i]);
    }
    if (closed)
        path.closeSubpath();
    m_canvas.drawPath(path, closed, true);
}

// The number of parts is at 24, their point counts from 32, and the points of all parts follow in
// one row. With two parts they begin at 40; if the first has 4 small points, the second begins at
// 56.
void Player::polyPoly(const RecordReader &r, bool small, bool closed)
{
    const uint32_t count = r.u32(24);
    if (!r.has(32, count * qint64(4)))
        return;
    qint64 at = 32 + count * qint64(4);
    QPainterPath path;
    for (uint32_t i = 0; i < count; ++i) {
        const uint32_t n = r.u32(32 + i * qint64(4));
        const QVector<QPointF> part = points(r, at, n, small);
        at += n * qint64(small ? 4 : 8);
        // An empty or truncated part ends the loop, as later offsets depend on it. The parts
        // before it are still drawn.
        if (part.isEmpty())
            break;
        path.addPolygon(part);
        if (closed)
            path.closeSubpath();
    }
    m_canvas.drawPath(path, closed, true);
}

// The record holds offsets to the characters and to their spacing. Characters that do not fit in
// the record drop the text, while missing spacing only leaves `advances` empty.
void Player::text(const RecordReader &r, bool wide)
{
    const uint32_t count = r.u32(44);
    const qint64 at = r.u32(48), spacing = r.u32(72);
    if (count > 0xFFFF || !r.has(at, count * qint64(wide ? 2 : 1)))
        return;
    QString text;
    if (wide) {
        for (uint32_t i = 0; i < count; ++i)
            text.append(QChar(r.u16(at + i * 2)));
    } else {
        text = m_canvas.decode(QByteArray(reinterpret_cast<const char *>(r.data()) + at, int(count)));
    }
    QVector<double> advances;
    if (spacing && r.has(spacing, count * qint64(4))) {
        for (uint32_t i = 0; i < count; ++i)
            advances.append(r.i32(spacing + i * 4));
    }
    m_canvas.drawText(point(r, 36), text, advances, int(r.u32(52)), rect(r, 56));
}

// Fixed modes set window and viewport so that their quotient is pixels per unit. At 96 pixels per
// inch, mode 3 with its 0.01 millimetres maps 2540 units to 96 pixels. Modes from 7 on keep the
// extents and let later records change them.
void Player::mapMode(uint32_t mode)
{
    // Units of the metric and English modes, in millimetres; their axis runs upwards.
    constexpr double units[] = { 0, 0, 0.1, 0.01, 0.254, 0.0254, 25.4 / 1440 };
    MetafileCanvas::State &s = m_canvas.state();
    s.isotropic = mode == 7;
    m_scalable = mode >= 7;
    if (mode == 1) {
        s.window = s.viewport = { 1, 1 };
    } else if (mode < std::size(units)) {
        s.window = { 1, 1 };
        s.viewport = { units[mode] * m_density.width(), -units[mode] * m_density.height() };
    }
}

void Player::region(const RecordReader &r)
{
    const int mode = int(r.u32(12));
    QPainterPath area;
    const RecordReader data = r.from(16);
    // The count stands in the region's own head of 32 bytes. It is capped, and the loop also stops
    // where the data ends.
    const uint32_t count = qMin<uint32_t>(data.u32(8), 10000);
    // Uniting them one by one takes minutes.
    area.setFillRule(Qt::WindingFill);
    // Normalised rectangles all run round the same way, so under the winding rule overlaps add up
    // and do not cancel.
    for (uint32_t i = 0; i < count && data.has(32 + i * qint64(16), 16); ++i)
        area.addRect(rect(data, 32 + i * qint64(16)).normalized());
    m_canvas.clipDevice(area, mode);
}

// Works the transparency into the picture's alpha first, so that a plain copy is enough at the
// end. The number at 40 is a colour in one record type and blend options in the other.
void Player::blend(const RecordReader &r, bool byColor)
{
    QImage picture = image(r, 84, 92);
    const QRectF target(point(r, 24), QSizeF(r.i32(32), r.i32(36)));
    const QRectF source(point(r, 44), QSizeF(r.i32(100), r.i32(104)));
    const uint32_t options = r.u32(40);
    constexpr uint32_t Copy = 0x00CC0020;
    if (byColor) {
        const QRgb clear = r.color(40).rgb();
        picture = picture.convertToFormat(QImage::Format_ARGB32);
        for (int y = 0; y < picture.height(); ++y) {
            auto *line = reinterpret_cast<QRgb *>(picture.scanLine(y));
            // Only an exact match becomes clear; zero is a fully transparent pixel.
            for (int x = 0; x < picture.width(); ++x)
                line[x] = line[x] == clear ? 0 : line[x];
        }
    } else {
        const bool perPixel = options >> 24 & 1;
        const int constant = int(options >> 16 & 0xFF);
        // The colours are premultiplied already, so the format is only relabelled; converting
        // would multiply them again. Relabelling needs the same depth, hence the test for 32 bits.
        if (perPixel && picture.depth() == 32)
            picture.reinterpretAsFormat(QImage::Format_ARGB32_Premultiplied);
        if (constant < 255) {
            picture = picture.convertToFormat(QImage::Format_ARGB32_Premultiplied);
            QPainter fade(&picture);
            // Keeps the picture and multiplies its colours and alpha by the constant: with 128, an
            // opaque pixel gets alpha 128.
            fade.setCompositionMode(QPainter::CompositionMode_DestinationIn);
            fade.fillRect(picture.rect(), QColor(0, 0, 0, constant));
        }
    }
    m_canvas.blit(target, picture, source, Copy);
}

// Handles one record, given from its own first byte. Most cases either change the state, which
// later records draw with, or hand a shape to the canvas.
void Player::play(uint32_t type, const RecordReader &r)
{
    MetafileCanvas::State &s = m_canvas.state();
    // For shapes given by a box at 8. The corners may come in any order, so the box is normalised
    // before it is added; the shape is then filled and outlined.
    const auto shape = [&](auto add) {
        QPainterPath path;
        add(path, rect(r, 8).normalized());
        m_canvas.drawPath(path, true, true);
    };
    switch (type) {
    case PolyBezier:
    case PolyBezier16:
        return poly(r, type == PolyBezier16, true, false);
    case Polygon:
    case Polygon16:
        return poly(r, type == Polygon16, false, true);
    case Polyline:
    case Polyline16:
        return poly(r, type == Polyline16, false, false);
    case PolyBezierTo:
    case PolyBezierTo16:
        return m_canvas.polyTo(points(r, 28, r.u32(24), type == PolyBezierTo16), true);
    case PolylineTo:
    case PolylineTo16:
        return m_canvas.polyTo(points(r, 28, r.u32(24), type == PolylineTo16), false);
    case PolyPolyline:
    case PolyPolyline16:
        return polyPoly(r, type == PolyPolyline16, false);
    case PolyPolygon:
    case PolyPolygon16:
        return polyPoly(r, type == PolyPolygon16, true);

    // Extents sent in a fixed mode are ignored, as they would overwrite the scale mapMode() has
    // set.
    case SetWindowExt:
        if (m_scalable)
            s.window = QSizeF(r.i32(8), r.i32(12));
        break;
    case SetWindowOrg:
        s.windowOrigin = point(r, 8);
        break;
    case SetViewportExt:
        if (m_scalable)
            s.viewport = QSizeF(r.i32(8), r.i32(12));
        break;
    case SetViewportOrg:
        s.viewportOrigin = point(r, 8);
        break;
    case ScaleViewportExt:
    case ScaleWindowExt: {
        QSizeF &size = type == ScaleWindowExt ? s.window : s.viewport;
        // A zero divisor leaves the size as it is. Multiplying first keeps the calculation in
        // doubles: 100 by 1 / 3 gives 33.3, where dividing the integers first would give 0.
        if (r.i32(12) && r.i32(20))
            size = QSizeF(size.width() * r.i32(8) / r.i32(12), size.height() * r.i32(16) / r.i32(20));
        break;
    }
    case SetMapMode:
        return mapMode(r.u32(8));
    case SetWorld:
        s.world = matrix(r, 8);
        break;
    case ModifyWorld: {
        const QTransform m = matrix(r, 8);
        const uint32_t how = r.u32(32);
        // Qt applies the left factor first. So 2 puts the new matrix before the present one, 3
        // behind it, 1 resets, and other values replace it.
        s.world = how == 1 ? QTransform() : how == 2 ? m * s.world : how == 3 ? s.world * m : m;
        break;
    }

    case SetBackMode:
        s.opaque = r.u32(8) == 2;
        break;
    case SetPolyFillMode:
        s.winding = r.u32(8) == 2;
        break;
    case SetDrawMode:
        s.drawMode = r.u32(8);
        break;
    case SetTextAlign:
        s.textAlign = int(r.u32(8));
        break;
    case SetTextColor:
        s.textColor = r.color(8);
        break;
    case SetBackColor:
        s.backColor = r.color(8);
        break;
    case SetArcDirection:
        s.clockwise = r.u32(8) == 2;
        break;
    case SetMiterLimit:
        // The limit is kept from falling below 1.
        s.miterLimit = qMax(1u, r.u32(8));
        break;

    case OffsetClip:
        return m_canvas.offsetClip(point(r, 8));
    case ExcludeClipRect:
    case IntersectClipRect: {
        QPainterPath path;
        path.addRect(rect(r, 8));
        return m_canvas.clip(path, type == ExcludeClipRect ? MetafileCanvas::ClipDiff : MetafileCanvas::ClipAnd);
    }
    case SelectClipPath:
        return m_canvas.clipToPath(int(r.u32(8)));
    case SelectClipRegion:
        return region(r);

    case SaveState:
        return m_canvas.save();
    case RestoreState:
        return m_canvas.restore(r.i32(8));

    case SelectObject: {
        const uint32_t index = r.u32(8);
        // Stock objects are looked up by the canvas, others in the table. An unknown number leaves
        // the selection unchanged.
        if (index & StockObject)
            m_canvas.selectStock(index & ~StockObject);
        else if (const MetafileCanvas::Object *object = m_objects.find(index))
            m_canvas.select(*object);
        break;
    }
    case DeleteObject:
        m_objects.remove(r.u32(8));
        break;
    case CreatePen:
    case CreateExtPen: {
        // Both records keep style, width and colour at the same distances from this point, so one
        // piece of code reads them. The longer one also has dashes, from 20 bytes further on.
        const qint64 at = type == CreatePen ? 12 : 28;
        const uint32_t style = r.u32(at);
        MetafileCanvas::Object object;
        object.kind = MetafileCanvas::Object::PenObject;
        object.pen.style = MetafileCanvas::penStyle(style);
        object.pen.width = type == CreatePen ? r.i32(at + 4) : double(r.u32(at + 4));
        object.pen.color = r.color(at + 12);
        constexpr Qt::PenCapStyle caps[] = { Qt::RoundCap, Qt::SquareCap, Qt::FlatCap };
        constexpr Qt::PenJoinStyle joins[] = { Qt::RoundJoin, Qt::BevelJoin, Qt::MiterJoin };
        // Cap and join are in bits 8 to 11 and 12 to 15 of the style: 0x2200 means a flat cap and
        // a mitred join. Values above 2 count as 2, so the index stays within the tables.
        object.pen.cap = caps[qMin(2u, style >> 8 & 0xF)];
        object.pen.join = joins[qMin(2u, style >> 12 & 0xF)];
        if (object.pen.style == Qt::CustomDashLine) {
            // Qt measures dashes in pen widths: a dash of 12 with width 4 becomes 3. Widths below
            // 1 count as 1, which also avoids dividing by zero.
            const double width = qMax(1.0, object.pen.width);
            for (uint32_t i = 0; i < qMin(16u, r.u32(at + 20)); ++i)
                object.pen.dashes.append(qMax(0.01, r.u32(at + 24 + i * 4) / width));
            // Qt wants pairs of dash and gap. Doubling an odd list keeps the alternation: a, b, c
            // becomes a, b, c, a, b, c. Without any entry the line turns solid.
            if (object.pen.dashes.size() % 2)
                object.pen.dashes += object.pen.dashes;
            if (object.pen.dashes.isEmpty())
                object.pen.style = Qt::SolidLine;
        }
        m_objects.at(r.u32(8)) = object;
        break;
    }
    case CreateBrush: {
        MetafileCanvas::Object object;
        object.kind = MetafileCanvas::Object::BrushObject;
        const uint32_t style = r.u32(12);
        // Style 1 paints nothing and 2 is a hatch; all others become a solid colour.
        object.brush = style == 1 ? QBrush(Qt::NoBrush)
            : style == 2          ? MetafileCanvas::hatched(r.i32(20), r.color(16))
                                  : QBrush(r.color(16));
        m_objects.at(r.u32(8)) = object;
        break;
    }
    case CreateMonoBrush:
    case CreatePatternBrush: {
        MetafileCanvas::Object object;
        object.kind = MetafileCanvas::Object::BrushObject;
        // Offsets and sizes stand directly behind the usage field here. A bitmap that cannot be
        // read gives plain gray.
        const QImage pattern = image(r, 16, 24);
        object.brush = pattern.isNull() ? QBrush(Qt::gray) : QBrush(pattern);
        m_objects.at(r.u32(8)) = object;
        break;
    }
    case CreateFont: {
        MetafileCanvas::Object object;
        object.kind = MetafileCanvas::Object::FontObject;
        object.font.height = r.i32(12);
        // Stored in tenths of a degree: 900 becomes 90.
        object.font.escapement = r.i32(20) / 10.0;
        object.font.weight = r.i32(28);
        object.font.italic = r.u8(32);
        object.font.underline = r.u8(33);
        object.font.strikeOut = r.u8(34);
        object.font.charset = int(r.u8(35));
        QString family;
        // The name has 32 characters at most and ends early at a zero.
        for (int i = 0; i < 32 && r.u16(40 + i * 2); ++i)
            family.append(QChar(r.u16(40 + i * 2)));
        object.font.family = family;
        m_objects.at(r.u32(8)) = object;
        break;
    }

    case MoveTo:
        return m_canvas.moveTo(point(r, 8));
    case LineTo:
        return m_canvas.lineTo(point(r, 8));
    case Ellipse:
        return shape([](QPainterPath &path, const QRectF &box) { path.addEllipse(box); });
    case Rectangle:
        return shape([](QPainterPath &path, const QRectF &box) { path.addRect(box); });
    // The record gives the full width and height of the corner ellipse, Qt wants radii: 20 becomes
    // 10.
    case RoundRect:
        return shape(
            [&](QPainterPath &path, const QRectF &box) { path.addRoundedRect(box, r.i32(24) / 2.0, r.i32(28) / 2.0); });
    case Arc:
    case Chord:
    case Pie:
    case ArcTo:
        return m_canvas.arc(rect(r, 8), point(r, 24), point(r, 32),
            type == Arc         ? MetafileCanvas::OpenArc
                : type == Chord ? MetafileCanvas::Chord
                : type == Pie   ? MetafileCanvas::Pie
                                : MetafileCanvas::ArcTo);
    // The path starts at the current position, so arcTo() first draws a line from there to the
    // start of the arc. Afterwards the position is the end of the arc.
    case AngleArc: {
        const double radius = r.u32(16);
        const QPointF centre = point(r, 8);
        QPainterPath path(s.position);
        path.arcTo(QRectF(centre.x() - radius, centre.y() - radius, 2 * radius, 2 * radius), double(r.f32(20)),
            double(r.f32(24)));
        m_canvas.drawPath(path, false, true);
        s.position = path.currentPosition();
        break;
    }
    case SetPixel: {
        QPainterPath path;
        path.addRect(QRectF(point(r, 8), QSizeF(1, 1)));
        // The pixel is a filled square one unit wide. The brush is borrowed for it and put back,
        // so the selected one survives.
        const QBrush before = std::exchange(s.brush, r.color(16));
        m_canvas.drawPath(path, true, false);
        s.brush = before;
        break;
    }

    case BeginPath:
        return m_canvas.beginPath();
    case EndPath:
        return m_canvas.endPath();
    // Beginning a path and ending it at once replaces the open one by one without content.
    case AbortPath:
        m_canvas.beginPath();
        return m_canvas.endPath();
    case CloseFigure:
        return m_canvas.closeFigure();
    case FillPath:
    case StrokePath:
    case StrokeAndFillPath:
        return m_canvas.paintPath(type != StrokePath, type != FillPath);

    case TextA:
    case TextW:
        return text(r, type == TextW);

    case BitBlt:
    case StretchBlt: {
        const QRectF target(point(r, 24), QSizeF(r.i32(32), r.i32(36)));
        // BitBlt has no source size of its own, so that of the target is taken. If the bitmap's
        // head has size 0 there is no source, and the operation gets a null image.
        const QSizeF size = type == StretchBlt ? QSizeF(r.i32(100), r.i32(104)) : target.size();
        return m_canvas.blit(target, r.u32(88) ? image(r, 84, 92) : QImage(), QRectF(point(r, 44), size), r.u32(40));
    }
    case StretchBits:
    case SetBitsToDevice: {
        // Only StretchBits has a target size and an operation of its own; the other record draws
        // at source size and is a plain copy. For a picture 100 high, source row 10 and height 30
        // give the top 100 - 10 - 30 = 60.
        const bool stretch = type == StretchBits;
        const QSizeF size(r.i32(40), r.i32(44));
        const QImage picture = image(r, 48, 56);
        // The source is counted from the lower edge.
        const QRectF source(r.i32(32), picture.height() - r.i32(36) - size.height(), size.width(), size.height());
        return m_canvas.blit(QRectF(point(r, 24), stretch ? QSizeF(r.i32(72), r.i32(76)) : size), picture, source,
            stretch ? r.u32(68) : 0x00CC0020);
    }
    case AlphaBlend:
    case TransparentBlt:
        return blend(r, type == TransparentBlt);
    // Other records are skipped, among them the header and comments. Of a picture that
    // EnhancedWriter stores twice, the plain record is therefore the one drawn.
    default:
        break;
    }
}

}

// Reads the density and the frame from the header, then plays the records in order into `target`.
// Gives false if there is no area to show or nothing was painted.
bool playEnhanced(QPainter *painter, const RecordReader &file, const QRectF &target)
{
    // The frame, in hundredths of a millimetre, is what the picture shows; drawing is in pixels of some device.
    const QSizeF device(file.i32(72), file.i32(76)), millimetres(file.i32(80), file.i32(84));
    // Pixels per millimetre; a header without a usable size in millimetres counts as 96 per inch.
    const QSizeF density(millimetres.width() > 0 ? device.width() / millimetres.width() : 96 / 25.4,
        millimetres.height() > 0 ? device.height() / millimetres.height() : 96 / 25.4);
    // 2540 hundredths at 96 per inch become 96 pixels. Subtracting in doubles avoids overflow for
    // extreme edges.
    QRectF frame(file.i32(24) / 100.0 * density.width(), file.i32(28) / 100.0 * density.height(),
        (double(file.i32(32)) - file.i32(24)) / 100 * density.width(),
        (double(file.i32(36)) - file.i32(28)) / 100 * density.height());
    // Without a usable frame the bounds from 8 on serve instead, which are in pixels already.
    if (frame.isEmpty())
        frame =
            QRectF(file.i32(8), file.i32(12), double(file.i32(16)) - file.i32(8), double(file.i32(20)) - file.i32(12));
    if (frame.isEmpty())
        return false;

    // Applied from left to right: the frame's corner goes to zero, the size is fitted to the
    // target, then all moves to its place.
    const QTransform base = QTransform::fromTranslate(-frame.x(), -frame.y())
        * QTransform::fromScale(target.width() / frame.width(), target.height() / frame.height())
        * QTransform::fromTranslate(target.x(), target.y());
    MetafileCanvas canvas(painter, base);
    Player player(canvas, density);
    for (qint64 at = 0; file.has(at, 8) && !canvas.isLate();) {
        const uint32_t type = file.u32(at), size = file.u32(at + 4);
        // A size below 8 cannot even hold type and size, and 0 would keep the loop in place
        // forever. Playing stops there, and what has been drawn stays.
        if (size < 8 || type == EndOfFile || !file.has(at, size))
            break;
        player.play(type, file.part(at, size));
        at += size;
    }
    return canvas.hasPainted();
}

}

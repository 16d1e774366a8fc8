// The classic format: records of 16-bit numbers, the last argument first.
#include "core/paint/metafile_canvas.h"

#include <QPainter>
#include <QPicture>

namespace zpt {

namespace {

// Plays a classic metafile by turning its records into calls on a MetafileCanvas. playClassic
// finds where the records begin and which window they are measured in, playRecords sets up the
// mapping, and visitRecords hands the records one by one to Player::play. Drawing state lives in
// the canvas, and play changes it directly through state(). Created objects go into a numbered
// table in Player and are looked up there when a later record selects them, so records must be
// played in file order and none that creates an object may be left out.
enum RecordType : uint16_t {
    SaveState = 0x001E,
    SetBackMode = 0x0102,
    SetMapMode = 0x0103,
    SetDrawMode = 0x0104,
    SetPolyFillMode = 0x0106,
    RestoreState = 0x0127,
    SelectClipRegion = 0x012C,
    SelectObject = 0x012D,
    SetTextAlign = 0x012E,
    DeleteObject = 0x01F0,
    CreatePatternBrush = 0x0142,
    CreatePalette = 0x00F7,
    CreateBitmapBrush = 0x01F9,
    SetBackColor = 0x0201,
    SetTextColor = 0x0209,
    SetWindowOrg = 0x020B,
    SetWindowExt = 0x020C,
    OffsetWindowOrg = 0x020F,
    LineTo = 0x0213,
    MoveTo = 0x0214,
    OffsetClip = 0x0220,
    CreatePen = 0x02FA,
    CreateFont = 0x02FB,
    CreateBrush = 0x02FC,
    Polygon = 0x0324,
    Polyline = 0x0325,
    ScaleWindowExt = 0x0410,
    ScaleViewportExt = 0x0412,
    ExcludeClipRect = 0x0415,
    IntersectClipRect = 0x0416,
    Ellipse = 0x0418,
    Rectangle = 0x041B,
    SetPixel = 0x041F,
    TextOut = 0x0521,
    PolyPolygon = 0x0538,
    RoundRect = 0x061C,
    PatternBlt = 0x061D,
    CreateRegion = 0x06FF,
    Arc = 0x0817,
    Pie = 0x081A,
    Chord = 0x0830,
    BitBlt = 0x0940,
    ExtTextOut = 0x0A32,
    StretchBlt = 0x0B41,
    SetBitsToDevice = 0x0D33,
    StretchBits = 0x0F43,
};

/// The arguments of one record. n counts 16-bit words.
class Player {
public:
    explicit Player(MetafileCanvas &canvas)
        : m_canvas(canvas)
    {
    }
    // r begins behind the record's size and type, so offset 0 is the first argument. A record that
    // is too short doesn't fail here: its missing numbers read as 0.
    void play(uint16_t type, const RecordReader &r);

private:
    /// Two words, y first.
    static QPointF point(const RecordReader &r, int word)
    {
        return { double(r.i16(word * 2 + 2)), double(r.i16(word * 2)) };
    }
    /// Four words: bottom, right, top, left.
    static QRectF rect(const RecordReader &r, int word = 0) { return { point(r, word + 2), point(r, word) }; }
    // Unlike in point(), x comes first here. A list that doesn't fit into the record gives no
    // points at all rather than its first part.
    static QPolygonF polygon(const RecordReader &r, qint64 at, int count)
    {
        QPolygonF points;
        if (!r.has(at, qint64(count) * 4))
            return points;
        for (int i = 0; i < count; ++i, at += 4)
            points.append(QPointF(r.i16(at), r.i16(at + 2)));
        return points;
    }
    // The file never states an object's number: it follows from which places are free. With 0, 1
    // and 2 taken and 1 deleted, the next object becomes 1.
    void create(const MetafileCanvas::Object &object) { m_objects.at(m_objects.firstFree()) = object; }
    void createPen(const RecordReader &r);
    void createFont(const RecordReader &r);
    void textOut(const RecordReader &r, bool extended);
    /// Description, palette and pixels lie behind one another.
    static QImage packed(const RecordReader &r);
    void blit(
        const QRectF &target, const RecordReader &picture, const QRectF &source, uint32_t operation, bool fromBelow);

    MetafileCanvas &m_canvas;
    MetafileObjects m_objects;
};

void Player::createPen(const RecordReader &r)
{
    MetafileCanvas::Object object;
    object.kind = MetafileCanvas::Object::PenObject;
    // The width is stored as a point of which x alone is used. Its y fills bytes 4 and 5, so the
    // colour starts at 6.
    object.pen.style = MetafileCanvas::penStyle(r.u16(0));
    object.pen.width = r.i16(2);
    object.pen.color = r.color(6);
    create(object);
}

void Player::createFont(const RecordReader &r)
{
    MetafileCanvas::Object object;
    object.kind = MetafileCanvas::Object::FontObject;
    object.font.height = r.i16(0);
    // Stored in tenths of a degree: 900 becomes 90.
    object.font.escapement = r.i16(4) / 10.0;
    object.font.weight = r.i16(8);
    object.font.italic = r.u8(10);
    object.font.underline = r.u8(11);
    object.font.strikeOut = r.u8(12);
    object.font.charset = int(r.u8(13));
    QByteArray family;
    // The name has room for 32 bytes and ends at the first zero. It also ends with the record, as
    // bytes past the end read as 0.
    for (int i = 18; i < 50 && r.u8(i); ++i)
        family.append(char(r.u8(i)));
    object.font.family = QString::fromLocal8Bit(family);
    create(object);
}

void Player::textOut(const RecordReader &r, bool extended)
{
    const auto bytes = [&](qint64 at, int count) {
        return r.has(at, count) ? QByteArray(reinterpret_cast<const char *>(r.data()) + at, count) : QByteArray();
    };
    if (!extended) {
        // Text is padded to whole words and the position follows it. With 5 characters even is 6,
        // so the text fills words 1 to 3 and y and x are words 4 and 5.
        const int count = r.u16(0), even = (count + 1) & ~1;
        return m_canvas.drawText(point(r, 1 + even / 2), m_canvas.decode(bytes(2, count)), {}, 0, {});
    }
    const int count = r.u16(4), options = r.u16(6);
    // The box is in the record only when one of these two options is set, and it moves the text
    // from byte 8 to byte 16. Its corners are stored x first, so rect() can't read it.
    const bool hasBox = options & (MetafileCanvas::OpaqueText | MetafileCanvas::ClippedText);
    const qint64 at = hasBox ? 16 : 8;
    const QRectF box = hasBox ? QRectF(QPointF(r.i16(8), r.i16(10)), QPointF(r.i16(12), r.i16(14))) : QRectF();
    // The padding counts here too: 3 characters behind a box lie at 16 to 18, and their spacing
    // starts at 20.
    const qint64 spacing = at + ((count + 1) & ~1);
    QVector<double> advances;
    const QString text = m_canvas.decode(bytes(at, count));
    // Spacing is by byte; only where each is a character does it fit the text.
    if (text.size() == count && r.has(spacing, qint64(count) * 2)) {
        for (int i = 0; i < count; ++i)
            advances.append(r.i16(spacing + i * 2));
    }
    m_canvas.drawText(point(r, 0), text, advances, options, box);
}

// The start of the pixels isn't stored, so it is worked out from the description. If the sum goes
// past the record, both parts come out empty and the image is null.
QImage Player::packed(const RecordReader &r)
{
    const uint32_t header = r.u32(0);
    // A description of 12 bytes is the old short form: it has its depth at another offset, no
    // compression or colour count, and 3 bytes per colour instead of 4.
    const int depth = header == 12 ? r.u16(10) : r.u16(14);
    const uint32_t used = header == 12 ? 0 : r.u32(32), compression = header == 12 ? 0 : r.u32(16);
    // A count of 0 means the full palette for depths up to 8 and none above. Depth 4 gives 16
    // colours, so with a 40-byte description the pixels start at 40 + 16 * 4 = 104.
    const uint32_t colors = qMin(used ? used : depth <= 8 ? 1u << depth : 0u, 256u);
    // With compression 3, three colour masks of 4 bytes each follow a 40-byte description; longer
    // descriptions hold them within their own size.
    const qint64 size = header + colors * qint64(header == 12 ? 3 : 4) + (compression == 3 && header == 40 ? 12 : 0);
    return MetafileCanvas::bitmap(r.part(0, size), r.from(size));
}

void Player::blit(
    const QRectF &target, const RecordReader &picture, const QRectF &source, uint32_t operation, bool fromBelow)
{
    const QImage image = packed(picture);
    QRectF part = source;
    // These records count the source from the bottom row, while QImage counts from the top. In an
    // image 100 high, a part 20 high at 10 starts at row 100 - 10 - 20 = 70.
    if (fromBelow)
        part.moveTop(image.height() - source.top() - source.height());
    m_canvas.blit(target, image, part, operation);
}

void Player::play(uint16_t type, const RecordReader &r)
{
    MetafileCanvas::State &s = m_canvas.state();
    // Closed shapes are filled and outlined in one call, with the brush and pen that are selected
    // at that moment.
    const auto shape = [&](auto add) {
        QPainterPath path;
        add(path);
        m_canvas.drawPath(path, true, true);
    };
    // Called only for block records, where the first two words are the operation; in other records
    // the same bytes mean something else.
    const auto operation = [&r] { return r.u32(0); };
    switch (type) {
    case SaveState:
        return m_canvas.save();
    case RestoreState:
        return m_canvas.restore(r.i16(0));
    case SetBackMode:
        s.opaque = r.u16(0) == 2;
        break;
    case SetDrawMode:
        s.drawMode = r.u16(0);
        break;
    case SetPolyFillMode:
        s.winding = r.u16(0) == 2;
        break;
    case SetTextAlign:
        s.textAlign = r.u16(0);
        break;
    case SetBackColor:
        s.backColor = r.color(0);
        break;
    case SetTextColor:
        s.textColor = r.color(0);
        break;

    case SetWindowOrg:
        s.windowOrigin = point(r, 0);
        break;
    case OffsetWindowOrg:
        s.windowOrigin += point(r, 0);
        break;
    // A zero in either direction leaves the former size in place, since no scale to the viewport
    // could be made from it. Negative sizes are accepted.
    case SetWindowExt: {
        const QPointF size = point(r, 0);
        if (size.x() != 0 && size.y() != 0)
            s.window = QSizeF(size.x(), size.y());
        break;
    }
    // The words are y divisor, y factor, x divisor, x factor. A width of 100 with factor 3 and
    // divisor 2 becomes 150; if either divisor is 0, neither direction changes.
    case ScaleWindowExt:
        if (r.i16(0) && r.i16(4))
            s.window = QSizeF(s.window.width() * r.i16(6) / r.i16(4), s.window.height() * r.i16(2) / r.i16(0));
        break;

    case ScaleViewportExt:
        if (r.i16(0) && r.i16(4))
            s.viewport = QSizeF(s.viewport.width() * r.i16(6) / r.i16(4), s.viewport.height() * r.i16(2) / r.i16(0));
        break;

    case SelectObject:
        // A number without an object is ignored, and what was selected before stays in use.
        if (const MetafileCanvas::Object *object = m_objects.find(r.u16(0)))
            m_canvas.select(*object);
        break;
    case DeleteObject:
        // This also frees the number, which the next created object may get.
        m_objects.remove(r.u16(0));
        break;
    case CreatePen:
        return createPen(r);
    case CreateFont:
        return createFont(r);
    case CreateBrush: {
        MetafileCanvas::Object object;
        object.kind = MetafileCanvas::Object::BrushObject;
        // Style 1 is no filling and 2 is hatching, whose pattern number follows the colour at byte
        // 6. Other styles become a plain colour.
        object.brush = r.u16(0) == 1 ? QBrush(Qt::NoBrush)
            : r.u16(0) == 2          ? MetafileCanvas::hatched(r.i16(6), r.color(2))
                                     : QBrush(r.color(2));
        return create(object);
    }
    case CreatePatternBrush:
    case CreateBitmapBrush: {
        MetafileCanvas::Object object;
        object.kind = MetafileCanvas::Object::BrushObject;
        // The picture is read for the first of the two types only, behind two leading words.
        // Without a usable pattern the brush is gray, so the object still takes its number and
        // shapes still get a filling.
        const QImage pattern = type == CreatePatternBrush ? packed(r.from(4)) : QImage();
        object.brush = pattern.isNull() ? QBrush(Qt::gray) : QBrush(pattern);
        return create(object);
    }
    case CreateRegion:
    case CreatePalette: {
        // They take a place, so that the numbers of later objects are right.
        MetafileCanvas::Object object;
        object.kind = MetafileCanvas::Object::Other;
        return create(object);
    }

    case MoveTo:
        return m_canvas.moveTo(point(r, 0));
    case LineTo:
        return m_canvas.lineTo(point(r, 0));
    case Polygon:
        return shape([&](QPainterPath &path) {
            path.addPolygon(polygon(r, 2, r.u16(0)));
            path.closeSubpath();
        });
    case Polyline: {
        QPainterPath path;
        path.addPolygon(polygon(r, 2, r.u16(0)));
        return m_canvas.drawPath(path, false, true);
    }
    case PolyPolygon:
        return shape([&](QPainterPath &path) {
            const int count = r.u16(0);
            // All the point counts come first, then the points of all polygons in one run. With 2
            // polygons the counts are at 2 and 4 and the points start at 6.
            qint64 at = 2 + qint64(count) * 2;
            for (int i = 0; i < count; ++i) {
                const int n = r.u16(2 + i * 2);
                path.addPolygon(polygon(r, at, n));
                path.closeSubpath();
                at += qint64(n) * 4;
            }
        });
    case Ellipse:
        return shape([&](QPainterPath &path) { path.addEllipse(rect(r).normalized()); });
    case Rectangle:
        return shape([&](QPainterPath &path) { path.addRect(rect(r).normalized()); });
    case RoundRect:
        // Words 0 and 1 are the height and width of the whole corner ellipse, so they are halved
        // to get radii.
        return shape(
            [&](QPainterPath &path) { path.addRoundedRect(rect(r, 2).normalized(), r.i16(2) / 2.0, r.i16(0) / 2.0); });
    case Arc:
    case Pie:
    case Chord:
        // Words 2 and 3 are where the curve starts, 0 and 1 where it ends; swapping them would
        // draw the other part of the ellipse.
        return m_canvas.arc(rect(r, 4), point(r, 2), point(r, 0),
            type == Arc       ? MetafileCanvas::OpenArc
                : type == Pie ? MetafileCanvas::Pie
                              : MetafileCanvas::Chord);
    case SetPixel: {
        QPainterPath path;
        path.addRect(QRectF(point(r, 2), QSizeF(1, 1)));
        // The pixel has its own colour, so the selected brush is exchanged for one call and put
        // back for the shapes that follow. The square is one logical unit wide, not one device
        // pixel.
        const QBrush before = std::exchange(s.brush, r.color(0));
        m_canvas.drawPath(path, true, false);
        s.brush = before;
        break;
    }

    case ExcludeClipRect:
    case IntersectClipRect: {
        QPainterPath path;
        path.addRect(rect(r));
        return m_canvas.clip(path, type == ExcludeClipRect ? MetafileCanvas::ClipDiff : MetafileCanvas::ClipAnd);
    }
    case OffsetClip:
        return m_canvas.offsetClip(point(r, 0));
    case SelectClipRegion:
        return m_canvas.clipDevice({}, MetafileCanvas::ClipCopy);

    case TextOut:
    case ExtTextOut:
        return textOut(r, type == ExtTextOut);

    case PatternBlt:
        return m_canvas.fillBlock({ point(r, 4), QSizeF(r.i16(6), r.i16(4)) }, operation());
    case BitBlt: {
        // A record without a picture has an unused word in its place.
        if (r.size() <= 18)
            return m_canvas.fillBlock({ point(r, 7), QSizeF(r.i16(12), r.i16(10)) }, operation());
        // The record has one size for both source and target, so nothing is scaled. Without a
        // picture, the extra word shifts size and position by one word, hence the other offsets
        // above.
        const QSizeF size(r.i16(10), r.i16(8));
        return blit({ point(r, 6), size }, r.from(16), QRectF(point(r, 2), size), operation(), false);
    }
    case StretchBlt:
        if (r.size() <= 22)
            return m_canvas.fillBlock({ point(r, 9), QSizeF(r.i16(16), r.i16(14)) }, operation());
        return blit({ point(r, 8), QSizeF(r.i16(14), r.i16(12)) }, r.from(20),
            QRectF(point(r, 4), QSizeF(r.i16(6), r.i16(4))), operation(), false);
    case StretchBits:
        return blit({ point(r, 9), QSizeF(r.i16(16), r.i16(14)) }, r.from(22),
            QRectF(point(r, 5), QSizeF(r.i16(8), r.i16(6))), operation(), true);
    case SetBitsToDevice: {
        const QSizeF size(r.i16(12), r.i16(10));
        return blit({ point(r, 7), size }, r.from(18), QRectF(point(r, 3), size), 0x00CC0020, true);
    }
    // Types without a case have no effect. visitRecords moves on by each record's stated size, so
    // the following ones are still found.
    default:
        break;
    }
}

/// Calls visit(type, arguments) for each record until it answers false.
template <class Visit>
void visitRecords(const RecordReader &file, qint64 at, Visit visit)
{
    while (file.has(at, 6)) {
        // The size counts words and includes the 6 bytes of size and type. A smaller value ends
        // the reading, as a size of 0 would otherwise repeat the same record forever; type 0 marks
        // the regular end.
        const qint64 size = qint64(file.u32(at)) * 2;
        const uint16_t type = file.u16(at + 4);
        if (size < 6 || !type || !file.has(at, size) || !visit(type, file.part(at + 6, size - 6)))
            break;
        at += size;
    }
}

/// What the window shows fills the target, whatever device the picture was meant for.
/// window: null when the records say it.
bool playRecords(QPainter *painter, const RecordReader &file, qint64 at, const QRectF &target, const QRectF &window)
{
    const double stretch = stretchOf(window.size(), target.size());
    // Scaling comes before shifting, so the target's corner isn't stretched. With stretch 2 and a
    // target 200 wide, the viewport is 100 wide and this transform doubles it to 200 again.
    MetafileCanvas canvas(painter, QTransform::fromScale(stretch, 1) * QTransform::fromTranslate(target.x(), target.y()));
    canvas.state().viewport = { target.width() / stretch, target.height() };
    if (!window.isNull()) {
        canvas.state().windowOrigin = window.topLeft();
        canvas.state().window = window.size();
    }
    bool sized = !window.isEmpty();
    Player player(canvas);
    visitRecords(file, at, [&](uint16_t type, const RecordReader &arguments) {
        // Records that create objects have a low byte from F0 up, such as 02FA for pens. They are
        // played even before the size is known, because leaving one out would shift the numbers of
        // later objects.
        sized = sized || type == SetWindowExt;
        // Nothing can be placed before the picture says how large it is.
        if (sized || type < MoveTo || (type & 0xFF) >= 0xF0)
            player.play(type, arguments);
        return !canvas.isLate();
    });
    return canvas.hasPainted();
}

}

bool playClassic(QPainter *painter, const RecordReader &file, const QRectF &target)
{
    constexpr uint32_t Placeable = 0x9AC6CDD7;
    qint64 at = 0;
    QRectF frame;
    if (file.u32(0) == Placeable) {
        frame = QRectF(QPointF(file.i16(6), file.i16(8)), QPointF(file.i16(10), file.i16(12)));
        at = 22;
    }
    // The header gives its own length in words: 9 words are 18 bytes, so records start at 18, or
    // at 40 behind the 22 bytes of a placeable header.
    at += qint64(file.u16(at + 2)) * 2;
    bool isSized = !frame.isEmpty();
    // Looks ahead for a record that sets the window and stops at the first. If the frame already
    // has a size, it stops after one record.
    visitRecords(file, at, [&isSized](uint16_t type, const RecordReader &) { return !(isSized = isSized || type == SetWindowExt); });
    if (!isSized) { // as large as what it draws
        QPicture drawn;
        QPainter measure(&drawn);
        // Equal window and target make one logical unit one unit of the recording, so the bounds
        // of what was drawn can serve directly as the window for the real run.
        const QRectF unit(0, 0, 1, 1);
        playRecords(&measure, file, at, unit, unit);
        // Painting must end before the bounds are read, as QPicture completes its recording only
        // then.
        measure.end();
        frame = drawn.boundingRect();
    }
    return playRecords(painter, file, at, target, frame);
}

}

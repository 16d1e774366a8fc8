// The format of old Macintosh programs: numbers with their high byte first, and commands without lengths, so that every one
// must be known to find the next.
#include "core/paint/metafile_canvas.h"

#include <QHash>
#include <QPainter>
#include <QTextCodec>
#include <QtAlgorithms>
#include <QtEndian>

#include <optional>

namespace zpt {

namespace {

// Ten bytes come before the first command: a size of two, then the frame as four numbers of two.
constexpr int FileHeader = 512, SizeAndFrame = 10;

// Reads numbers one after another and moves on by their full width, even past the end of the file;
// only atEnd() tells whether a byte is left. It keeps a reference, so the reader must outlive it.
class Cursor {
public:
    explicit Cursor(const RecordReader &file, qint64 at)
        : m_file(file)
        , m_at(at)
    {
    }
    int u8() { return int(m_file.u8(m_at++)); }
    int u16()
    {
        m_at += 2;
        return qbswap(m_file.u16(m_at - 2));
    }
    int i16() { return int16_t(u16()); }
    int i8() { return int8_t(u8()); }
    uint32_t u32()
    {
        m_at += 4;
        return qbswap(m_file.u32(m_at - 4));
    }
    /// Down first, then across.
    QPointF point()
    {
        // Read in a statement of its own, because the file has y before x while QPointF takes x
        // before y.
        const int y = i16();
        return { double(i16()), double(y) };
    }
    // Top, left, bottom, right: 0000 0000 0032 0064 is 100 wide and 50 high.
    QRectF rect()
    {
        const QPointF first = point();
        return { first, point() };
    }
    QColor color()
    {
        // Each part has sixteen bits, of which the upper eight are kept: 0xFFFF becomes 255.
        const int red = u16() >> 8, green = u16() >> 8;
        return { red, green, u16() >> 8 };
    }
    QByteArray bytes(qint64 count)
    {
        const RecordReader part = m_file.part(m_at, count);
        m_at += count;
        return { reinterpret_cast<const char *>(part.data()), int(part.size()) };
    }
    void skip(qint64 count) { m_at += count; }
    // Counted from the first command, not from the start of the file: commands of the later
    // version begin at even distances from there.
    void align(qint64 start) { m_at += (m_at - start) & 1; }
    bool atEnd() const { return !m_file.has(m_at, 1); }
    qint64 place() const { return m_at; }

private:
    const RecordReader &m_file;
    qint64 m_at;
};

/// Runs of equal and of different units; a unit has one byte or two.
QByteArray unpackedRow(const QByteArray &packed, int size, int unit)
{
    QByteArray row;
    for (int at = 0; at < packed.size() && row.size() < size;) {
        // A count from 0 to 127 is followed by one unit more than it says. A count from -1 to -127
        // is followed by a single unit that stands for 1 - count of them, so FD 00 gives four
        // zeros. -128 does nothing.
        const int count = int8_t(packed.at(at++));
        if (count >= 0) {
            row += packed.mid(at, (count + 1) * unit);
            at += (count + 1) * unit;
        } else if (count != -128) {
            for (int i = 0; i <= -count; ++i)
                row += packed.mid(at, unit);
            at += unit;
        }
    }
    // The last run may go past the size, and damaged data may stop short of it; either way the row
    // gets exactly size bytes.
    return row.leftJustified(size, '\0', true);
}

// Carries out the commands. play() reads a command and apply() its arguments, which are either
// drawn at once or kept here for later ones: colours, pen, fonts and the last form of each kind.
// Arguments must be read even where nothing is drawn, or the next command would be looked for in
// the middle of them.
class Player {
public:
    Player(MetafileCanvas &canvas, const RecordReader &file)
        : m_canvas(canvas)
        , m_file(file)
    {
        // What holds until the file says otherwise.
        m_canvas.state().opaque = false;
        m_canvas.state().textAlign = MetafileCanvas::AlignBaseline;
        m_canvas.state().font.height = -12;
    }
    void play(qint64 at);

private:
    // The order is that of the lowest three bits of a form's command, so it must not change.
    enum Verb { Frame, Paint, Erase, Invert, FillIt };

    void apply(int opcode, Cursor &c);
    void setColors(int verb);
    void draw(const QPainterPath &form, int verb);
    void line(const QPointF &to);
    void arc(int verb, int from, int sweep);
    void text(const QPointF &at, Cursor &c);
    QPainterPath region(Cursor &c);
    void bits(Cursor &c, bool isDirect, bool isPacked, bool hasMask);
    static QColor oldColor(uint32_t number);
    static double inkOf(const QByteArray &pattern);

    MetafileCanvas &m_canvas;
    const RecordReader &m_file;
    bool m_isLater = false; ///< two bytes for each command
    QColor m_ink = Qt::black, m_paper = Qt::white;
    double m_penInk = 1, m_fillInk = 1; ///< how much of a pattern is ink
    QSizeF m_pen { 1, 1 }, m_corner;
    // Kept for the commands that repeat the last form of their kind without giving it again.
    QRectF m_rect, m_roundRect, m_oval, m_arc;
    QPainterPath m_polygon, m_region;
    QPointF m_textAt;
    qint64 m_pixels = 0; ///< of all bit blocks so far
    // Fonts that a file may use without naming them; command 0x2C adds others or replaces these.
    QHash<int, QString> m_fonts { { 0, QStringLiteral("Arial") }, { 2, QStringLiteral("Times New Roman") }, { 4, QStringLiteral("Courier New") },
        { 20, QStringLiteral("Times New Roman") }, { 22, QStringLiteral("Courier New") }, { 23, QStringLiteral("Symbol") } };
};

// The older colour commands give a single number. One that is not listed here becomes black.
QColor Player::oldColor(uint32_t number)
{
    switch (number) {
    case 30: return Qt::white;
    case 69: return Qt::yellow;
    case 137: return Qt::magenta;
    case 205: return Qt::red;
    case 273: return Qt::cyan;
    case 341: return Qt::green;
    case 409: return Qt::blue;
    default: return Qt::black;
    }
}

// The share of set bits: a checkerboard of eight bytes has 32 of 64 set and gives 0.5. Without
// bytes the ink is solid.
double Player::inkOf(const QByteArray &pattern)
{
    int set = 0;
    for (const char row : pattern)
        set += int(qPopulationCount(quint8(row)));
    return pattern.isEmpty() ? 1 : set / (pattern.size() * 8.0);
}

void Player::setColors(int verb)
{
    // A pattern is not drawn dot by dot but as an even mixture of ink and paper: black on white at
    // 0.5 becomes the grey 128. Erasing takes the paper alone.
    const double ink = verb == Erase ? 0 : verb == FillIt ? m_fillInk : m_penInk;
    const auto mixed = [&](int (QColor::*part)() const) { return qRound((m_ink.*part)() * ink + (m_paper.*part)() * (1 - ink)); };
    const QColor color(mixed(&QColor::red), mixed(&QColor::green), mixed(&QColor::blue));
    m_canvas.state().brush = color;
    MetafileCanvas::Pen &pen = m_canvas.state().pen;
    pen.color = color;
    // The pen has two sides but a stroke only one width, so the larger side counts.
    pen.width = std::max(m_pen.width(), m_pen.height());
    pen.style = pen.width > 0 ? Qt::SolidLine : Qt::NoPen;
    pen.cap = Qt::SquareCap;
    pen.join = Qt::MiterJoin;
}

void Player::draw(const QPainterPath &form, int verb)
{
    // Inverting gets as far as the colours, but nothing is drawn for it.
    setColors(verb);
    if (verb != Invert)
        m_canvas.drawPath(form, verb != Frame, verb == Frame);
}

/// The pen hangs below and behind its point. Dots are lines without a length.
void Player::line(const QPointF &to)
{
    const QPointF from = m_canvas.state().position, middle(m_pen.width() / 2, m_pen.height() / 2);
    if (from == to) {
        QPainterPath dot;
        // Here both sides of the pen count: one of 10 by 20 at (5, 10) fills x from 5 to 15 and y
        // from 10 to 30.
        dot.addRect({ from, m_pen });
        draw(dot, Paint);
        return;
    }
    setColors(Frame);
    // A stroke lies evenly on both sides of its line, so the line is moved by half the pen to let
    // it hang.
    m_canvas.moveTo(from + middle);
    m_canvas.lineTo(to + middle);
    // The next line starts from the true point; otherwise each one would add another half pen.
    m_canvas.moveTo(to);
}

void Player::arc(int verb, int from, int sweep)
{
    // Degrees turn right, from above.
    QPainterPath form;
    // A frame is the curve alone. The others start at the centre, so that arcTo() adds a straight
    // side and makes a wedge.
    if (verb == Frame)
        form.arcMoveTo(m_arc, 90 - from);
    else
        form.moveTo(m_arc.center());
    // Qt counts from the right and turns left. From 0 over 90 degrees therefore becomes 90 and
    // -90: from the top to the right.
    form.arcTo(m_arc, 90 - from, -sweep);
    draw(form, verb);
}

void Player::text(const QPointF &at, Cursor &c)
{
    // The commands with a distance count it from where the last text began, not from where it
    // ended.
    m_textAt = at;
    // Looked up once. Without this codec the letters are read as Latin-1, which agrees with it for
    // plain ASCII.
    static QTextCodec *const codec = QTextCodec::codecForName("Apple Roman");
    const QByteArray letters = c.bytes(c.u8());
    m_canvas.state().textColor = m_ink;
    m_canvas.drawText(at, codec ? codec->toUnicode(letters) : QString::fromLatin1(letters), {}, 0, {});
}

/// Rows of the places where inside and outside meet.
QPainterPath Player::region(Cursor &c)
{
    constexpr int Plain = 10, EndOfRow = 0x7FFF, MostRects = 20000;
    const qint64 start = c.place();
    const int size = c.u16();
    const QRectF box = c.rect();
    QPainterPath path;
    // The size counts its own two bytes and the eight of the box; with nothing more, the region is
    // the box.
    if (size <= Plain) {
        path.addRect(box);
        c.skip(start + size - c.place());
        return path;
    }
    std::vector<int> edges;
    int above = 0;
    // Each row repeats the edges of the one before, so a few bytes can claim millions of rectangles.
    for (size_t rects = 0; c.place() < start + size && rects < MostRects; rects += edges.size() / 2) {
        const int y = c.i16();
        // The edges known so far belong to the strip between the row before and this one, so they
        // are drawn before this row changes them.
        for (size_t i = 0; i + 1 < edges.size(); i += 2)
            path.addRect(edges[i], above, edges[i + 1] - edges[i], y - above);
        if (y == EndOfRow)
            break;
        for (int x = c.i16(); x != EndOfRow && c.place() < start + size; x = c.i16()) {
            // An x that is known goes out and a new one comes in. From 10 and 20, a row with 20
            // and 30 makes 10 and 30. The edges stay sorted, which this search and the pairs above
            // rely on.
            const auto known = std::lower_bound(edges.begin(), edges.end(), x);
            if (known != edges.end() && *known == x)
                edges.erase(known);
            else
                edges.insert(known, x);
        }
        above = y;
    }
    // The stated size decides where the next argument begins, wherever the rows stopped.
    c.skip(start + size - c.place());
    return path;
}

void Player::bits(Cursor &c, bool isDirect, bool isPacked, bool hasMask)
{
    constexpr int IsColored = 0x8000, MostPixels = 1 << 26, ShortRow = 8, LongRow = 250;
    if (isDirect)
        c.skip(4);
    // The two highest bits are no part of the length: 0x8010 is a coloured block with rows of 16
    // bytes.
    const int row = c.u16(), rowBytes = row & ~(IsColored | 0x4000);
    const QRect bounds = c.rect().toRect();
    int depth = 1, packing = 0, parts = 1;
    // Without a table of its own, a block has one bit to a pixel: 0 is the present paper, 1 the
    // present ink.
    QVector<QRgb> colors { m_paper.rgb(), m_ink.rgb() };
    if (isDirect || row & IsColored) {
        c.skip(2);
        packing = c.u16();
        c.skip(14);
        depth = c.u16();
        // The length of a row is multiplied by this below, so it must stay small.
        parts = qMin(c.u16(), 4);
        c.skip(14);
        if (!isDirect) {
            c.skip(4);
            const bool isInOrder = c.u16() & IsColored;
            // The file gives the last index, not the count. Entries in order ignore their own
            // numbers; of the others, a number beyond the table is passed over.
            const int last = qMin(c.u16(), 255);
            colors = QVector<QRgb>(1 << qMin(depth, 8), qRgb(0, 0, 0));
            for (int i = 0; i <= last; ++i) {
                const int index = c.u16();
                const QColor color = c.color();
                if (const int place = isInOrder ? i : index; place < colors.size())
                    colors[place] = color.rgb();
            }
        }
    }
    const QRectF source = c.rect(), target = c.rect();
    c.skip(2);
    // Read only to get past it.
    if (hasMask)
        region(c);
    // Depths of 1, 2, 4 and 8 go on. When the rows are not read, the next command cannot be found,
    // so a skip far beyond the end makes play() stop.
    if (!isDirect && (depth <= 0 || 8 % depth)) // whole pixels to each byte
        return c.skip(qint64(1) << 40);
    const int width = bounds.width(), height = bounds.height();
    // A few bytes can claim a whole wall of pixels, again and again.
    m_pixels += width > 0 && height > 0 ? qint64(width) * height : MostPixels;
    // The limit, about 67 million, holds for all blocks together. An empty block counts as that
    // many and so ends the picture too.
    if (m_pixels >= MostPixels)
        return c.skip(qint64(1) << 40);
    // Rows of true colours have all reds first, then the greens and the blues.
    const bool isSplit = isDirect && depth == 32 && packing != 1 && packing != 2;
    // The length of a row once unpacked: 4 pixels in 3 parts make 12 bytes, whatever rowBytes
    // says. Pixels of 16 bits are repeated as pairs of bytes.
    const int unit = isDirect && depth == 16 ? 2 : 1, size = isSplit ? width * parts : packing == 2 ? width * 3 : rowBytes;
    const bool isStored = !isPacked || rowBytes < ShortRow || packing == 1 || packing == 2;
    QImage image(width, height, QImage::Format_RGB32);
    if (image.isNull())
        return;
    for (int y = 0; y < height; ++y) {
        // A packed row has its own length before it, in two bytes if rowBytes is above 250,
        // otherwise in one.
        const QByteArray bytes = isStored ? c.bytes(size).leftJustified(size, '\0')
                                          : unpackedRow(c.bytes(rowBytes > LongRow ? c.u16() : c.u8()), size, unit);
        // The width may claim more than the row holds; what is missing counts as zero.
        const auto at = [&](int i) { return i < bytes.size() ? int(uchar(bytes[i])) : 0; };
        auto *pixels = reinterpret_cast<QRgb *>(image.scanLine(y));
        for (int x = 0; x < width; ++x) {
            if (isSplit) {
                // With four parts the first is not a colour and is passed over.
                const int first = parts > 3 ? width : 0;
                pixels[x] = qRgb(at(first + x), at(first + width + x), at(first + 2 * width + x));
            } else if (isDirect && depth == 32) {
                const int start = packing == 2 ? x * 3 : x * 4 + 1;
                pixels[x] = qRgb(at(start), at(start + 1), at(start + 2));
            } else if (isDirect) {
                // Five bits for each colour below an unused one: 0x7C00 gives a red of 255.
                const int value = at(x * 2) << 8 | at(x * 2 + 1);
                pixels[x] = qRgb((value >> 10 & 31) * 255 / 31, (value >> 5 & 31) * 255 / 31, (value & 31) * 255 / 31);
            } else {
                // The leftmost pixel has the highest bits. At depth 2, pixel 5 starts at bit 10:
                // byte 1, moved right by 4.
                const int place = x * depth, value = at(place / 8) >> (8 - depth - place % 8) & ((1 << depth) - 1);
                pixels[x] = colors.value(value);
            }
        }
    }
    constexpr uint32_t Copy = 0x00CC0020;
    // The source is given in the coordinates of bounds, while the image begins at zero.
    m_canvas.blit(target, image, source.translated(-bounds.topLeft()), Copy);
}

void Player::apply(int opcode, Cursor &c)
{
    // The forms come in groups of eight: five verbs for a new one, then the same for the last.
    const int verb = opcode & 7;
    // So 0x31 paints a new rectangle and 0x39 the last one again.
    const bool isSame = opcode & 8;
    if (opcode >= 0x30 && opcode <= 0x8F) {
        QPainterPath form;
        switch (opcode >> 4) {
        case 3:
            m_rect = isSame ? m_rect : c.rect();
            form.addRect(m_rect);
            break;
        case 4:
            m_roundRect = isSame ? m_roundRect : c.rect();
            form.addRoundedRect(m_roundRect, m_corner.width() / 2, m_corner.height() / 2);
            break;
        case 5:
            m_oval = isSame ? m_oval : c.rect();
            form.addEllipse(m_oval);
            break;
        case 6: {
            m_arc = isSame ? m_arc : c.rect();
            // The angles follow even when the oval is the last one.
            const int from = c.i16(), sweep = c.i16();
            return verb <= FillIt ? arc(verb, from, sweep) : void();
        }
        case 7:
            if (!isSame) {
                const int size = c.u16();
                c.skip(8);
                QPolygonF points;
                // The size counts itself and the box, ten bytes, and then four for each point: 22
                // means three points.
                for (int i = 10; i + 4 <= size; i += 4)
                    points.append(c.point());
                m_polygon = QPainterPath();
                m_polygon.addPolygon(points);
            }
            form = m_polygon;
            break;
        default:
            m_region = isSame ? m_region : region(c);
            form = m_region;
        }
        return verb <= FillIt ? draw(form, verb) : void();
    }
    const auto pattern = [&c] { return inkOf(c.bytes(8)); };
    switch (opcode) {
    case 0x01: {
        QPainterPath shown = region(c);
        if (shown.isEmpty()) // so files hide what is for printers
            shown.addRect(-1e6, -1e6, 1, 1);
        return m_canvas.clip(shown, MetafileCanvas::ClipCopy);
    }
    case 0x03: m_canvas.state().font.family = m_fonts.value(c.u16(), QStringLiteral("Arial")); return;
    case 0x04: {
        const int face = c.u8();
        m_canvas.state().font.weight = face & 1 ? 700 : 400;
        m_canvas.state().font.italic = face & 2;
        m_canvas.state().font.underline = face & 4;
        return;
    }
    case 0x07: {
        const int height = c.i16();
        m_pen = QSizeF(c.i16(), height);
        return;
    }
    case 0x09: m_penInk = pattern(); return;
    case 0x0A: m_fillInk = pattern(); return;
    case 0x0B: {
        const int height = c.i16();
        m_corner = QSizeF(c.i16(), height);
        return;
    }
    case 0x0C: {
        // Across comes first here, unlike in points and pen sizes.
        const int across = c.i16(), down = c.i16();
        m_canvas.state().windowOrigin += QPointF(across, down);
        return;
    }
    case 0x0D: m_canvas.state().font.height = -c.u16(); return;
    case 0x0E: m_ink = oldColor(c.u32()); return;
    case 0x0F: m_paper = oldColor(c.u32()); return;
    case 0x1A: m_ink = c.color(); return;
    case 0x1B: m_paper = c.color(); return;
    case 0x20: m_canvas.moveTo(c.point()); return line(c.point());
    case 0x21: return line(c.point());
    case 0x22:
    case 0x23: {
        // 0x23 goes on from where the last line ended. The steps are signed bytes, from -128 to
        // 127.
        const QPointF from = opcode == 0x22 ? c.point() : m_canvas.state().position;
        m_canvas.moveTo(from);
        const int across = c.i8();
        return line(from + QPointF(across, c.i8()));
    }
    case 0x28: return text(c.point(), c);
    case 0x29: return text(m_textAt + QPointF(c.u8(), 0), c);
    case 0x2A: return text(m_textAt + QPointF(0, c.u8()), c);
    case 0x2B: {
        const int across = c.u8();
        return text(m_textAt + QPointF(across, c.u8()), c);
    }
    case 0x2C: {
        // The size counts what follows it: two bytes of number, one with the length of the name,
        // which mid(1) drops, and the name.
        const int size = c.u16(), number = c.u16();
        m_fonts.insert(number, QString::fromLatin1(c.bytes(size - 2).mid(1)));
        return;
    }
    // In these pairs the odd command has a mask region before its pixels.
    case 0x90:
    case 0x91: return bits(c, false, false, opcode & 1);
    case 0x98:
    case 0x99: return bits(c, false, true, opcode & 1);
    case 0x9A:
    case 0x9B: return bits(c, true, true, opcode & 1);
    case 0x0C00: { // a picture may count in smaller units than its frame
        constexpr int HasUnits = 0xFFFE, Resolution = 10;
        // 24 bytes in all, used only with this mark. A frame 100 wide with a whole of 800 has
        // eight units to a point.
        const bool hasUnits = c.u16() == HasUnits;
        c.skip(Resolution);
        if (const QRectF whole = c.rect(); hasUnits && !whole.isEmpty()) {
            m_canvas.state().windowOrigin = whole.topLeft();
            m_canvas.state().window = whole.size();
        }
        return c.skip(4);
    }
    default: break;
    }
    // What has no look, by its length.
    static constexpr signed char lengths[] = { 0, 0, 8, 2, 1, 2, 4, 4, 2, 8, 8, 4, 4, 2, 4, 4, 8, 1, -1, -1, -1, 2, 2, 0, 0, 0, 6, 6, 0, 6, 0,
        6 };
    const auto color = [&c] { // a pattern with colours of its own
        constexpr int Dithered = 2;
        const int type = c.u16();
        const double ink = inkOf(c.bytes(8));
        if (type == Dithered)
            c.skip(6);
        else
            c.skip(qint64(1) << 40); // nobody writes them into pictures
        return ink;
    };
    // These three have no fixed length, hence the -1 in the table, and must be caught before it is
    // used. Further on, 0x0200 skips twice its high byte, 4; 0xB0 to 0xCF and 0x8000 to 0x80FF
    // match no branch and skip nothing.
    if (opcode >= 0x12 && opcode <= 0x14)
        (opcode == 0x13 ? m_penInk : m_fillInk) = color();
    else if (opcode < 0x20)
        c.skip(lengths[opcode]);
    else if (opcode < 0x30 || (opcode >= 0x92 && opcode < 0xA0) || (opcode >= 0xA2 && opcode < 0xB0))
        c.skip(c.u16());
    else if (opcode == 0xA0)
        c.skip(2);
    else if (opcode == 0xA1) {
        c.skip(2);
        c.skip(c.u16());
    } else if (opcode >= 0xD0 && opcode < 0xFF)
        c.skip(c.u32());
    else if (opcode >= 0x100 && opcode < 0x8000)
        c.skip((opcode >> 8) * 2);
    else if (opcode >= 0x8100)
        c.skip(c.u32());
}

void Player::play(qint64 at)
{
    constexpr int Version = 0x11, End = 0xFF;
    Cursor c(m_file, at);
    while (!c.atEnd() && !m_canvas.isLate()) {
        if (m_isLater)
            c.align(at);
        const int opcode = m_isLater ? c.u16() : c.u8();
        if (opcode == End)
            return;
        if (opcode != Version) {
            apply(opcode, c);
            continue;
        }
        // Files of the later version begin in single bytes as well: of 00 11 02 FF, 00 does
        // nothing, 11 is this command, 02 sets the version and FF is skipped. From then on
        // commands have two bytes.
        m_isLater = c.u8() == 2;
        c.skip(m_isLater ? 1 : 0);
    }
}

/// Where size and frame stand; files have an empty header before them.
std::optional<qint64> startOf(const RecordReader &file)
{
    for (const qint64 start : { qint64(0), qint64(FileHeader) }) {
        const uint16_t first = qbswap(file.u16(start + SizeAndFrame)), next = qbswap(file.u16(start + SizeAndFrame + 2));
        if (first == 0x1101 || (first == 0x0011 && next == 0x02FF))
            return start;
    }
    return {};
}

}

// The frame as the file states it, behind the two bytes of size; empty if no version command is
// found where one must stand.
QRectF pictFrame(const RecordReader &file)
{
    const std::optional<qint64> start = startOf(file);
    return start ? Cursor(file, *start + 2).rect() : QRectF();
}

// Fits the frame into the target. The result is false for an unknown file or an empty frame, and
// otherwise tells whether the canvas has painted.
bool playPict(QPainter *painter, const RecordReader &file, const QRectF &target)
{
    const std::optional<qint64> start = startOf(file);
    const QRectF frame = pictFrame(file);
    if (!start || frame.isEmpty())
        return false;
    const double stretch = stretchOf(frame.size(), target.size());
    MetafileCanvas canvas(painter, QTransform::fromScale(stretch, 1) * QTransform::fromTranslate(target.x(), target.y()));
    canvas.state().windowOrigin = frame.topLeft();
    canvas.state().window = frame.size();
    // The transform multiplies the width by the stretch again: for a target 200 wide and a stretch
    // of 2, the viewport is 100.
    canvas.state().viewport = { target.width() / stretch, target.height() };
    Player(canvas, file).play(*start + SizeAndFrame);
    return canvas.hasPainted();
}

}

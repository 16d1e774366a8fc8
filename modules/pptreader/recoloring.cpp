/*
 * Replaces colours inside a Windows metafile without changing its length. The record of changes
 * becomes a list of pairs of old and new colour, perhaps with one colour for everything. One walk
 * over the metafile's records then patches a copy in place: text and background colours, pens,
 * brushes and the palettes of two-colour bitmaps. Colours are compared as 24 bits, so the upper
 * byte has to be masked away on both sides.
 */
#include "modules/pptreader/recoloring.h"

#include <cstring>
#include <optional>

namespace ppt {

namespace {

constexpr int kColorSize = 4, kWhole = 0xFFFFFF;

/// Three numbers of 16 bits, of which the upper halves count.
QRgb wideColor(Cursor &c)
{
    // Three declarations and not three arguments of qRgb: declarations run in order, arguments
    // needn't. 0x80FF becomes 0x80.
    const int red = c.u16() >> 8, green = c.u16() >> 8, blue = c.u16() >> 8;
    return qRgb(red, green, blue) & kWhole;
}

class NewColors {
public:
    NewColors(const Record &how, const ColorScheme &colors);

    bool isEmpty() const { return !m_single && m_changes.empty(); }
    std::optional<QRgb> of(QRgb color) const { return find(color, Change::AnyBrush); }
    std::optional<QRgb> ofBrush(int style, QRgb color) const
    {
        const std::optional<QRgb> own = find(color, style);
        return own ? own : of(color);
    }

private:
    struct Change {
        enum { AnyBrush = -1 };
        int brush; ///< its style; AnyBrush: the colour wherever it is
        QRgb before, now;
    };
    std::optional<QRgb> find(QRgb color, int brush) const
    {
        for (const Change &change : m_changes) {
            if (change.brush == brush && change.before == color)
                return change.now;
        }
        return m_single;
    }

    std::vector<Change> m_changes;
    std::optional<QRgb> m_single; ///< for everything
};

NewColors::NewColors(const Record &how, const ColorScheme &colors)
{
    enum Switch { IsOn = 1, HasSingle = 0x10 };
    constexpr int EntrySize = 44, InScheme = 8;
    Cursor c = how.cursor();
    const int switches = c.u16();
    const int count = c.u16() + c.u16();
    const QRgb single = wideColor(c);
    if (!(switches & IsOn))
        return;
    if (switches & HasSingle)
        m_single = single;
    // The count is only a claim, so the loop also ends when no whole entry is left. Each entry is
    // read through a copy of the cursor: the step stays 44 bytes however much of the entry was
    // read.
    for (int i = 0; i < count && c.left() >= EntrySize; ++i, c.skip(EntrySize)) {
        Cursor entry = c;
        const bool isApplied = entry.u16() & 1;
        const QRgb own = wideColor(entry);
        const int index = entry.u8();
        entry.skip(1);
        const bool isBrush = entry.u16();
        // A brush entry has its style before the old colour; in others the old colour follows at
        // once. Reading a style there would shift the colour by 2 bytes.
        const int style = isBrush ? entry.u16() : int(Change::AnyBrush);
        const QRgb before = wideColor(entry);
        // An index from 0 to 7 takes the page's colour, a higher one the entry's own.
        if (isApplied)
            m_changes.push_back({ style, before, index < InScheme ? colors[size_t(index)] & kWhole : own });
    }
}

QRgb colorAt(const char *data)
{
    return qRgb(uchar(data[0]), uchar(data[1]), uchar(data[2])) & kWhole;
}

void setColor(char *data, const std::optional<QRgb> &color)
{
    if (!color)
        return;
    data[0] = char(qRed(*color));
    data[1] = char(qGreen(*color));
    data[2] = char(qBlue(*color));
}

/// Of a bitmap that has only two.
void replacePalette(char *bitmap, int size, const NewColors &colors)
{
    constexpr int BitCount = 14;
    Cursor c(bitmap, size);
    const int header = c.i32();
    c.skip(BitCount - kColorSize);
    // Goes on only with 1 bit per pixel and with room for both colours behind the header: a header
    // of 40 bytes needs a size of 48 or more.
    if (c.u16() != 1 || header < BitCount || header > size - 2 * kColorSize)
        return;
    for (char *color = bitmap + header; color < bitmap + header + 2 * kColorSize; color += kColorSize) {
        std::swap(color[0], color[2]); // blue comes first there
        setColor(color, colors.of(colorAt(color)));
        std::swap(color[0], color[2]);
    }
}

}

QByteArray recolored(const QByteArray &metafile, const Record &how, const ColorScheme &colors)
{
    enum Function { SetBackColor = 0x0201, SetTextColor = 0x0209, CreatePen = 0x02FA, CreateBrush = 0x02FC };
    constexpr std::pair<int, int> bitmaps[] = { { 0x0142, 4 }, { 0x0940, 16 }, { 0x0B41, 20 }, { 0x0D33, 18 }, { 0x0F43, 22 } }; // and what stands before them
    constexpr uint32_t Placeable = 0x9AC6CDD7;
    constexpr int PlaceableSize = 22, HeaderSize = 18, RecordHeader = 6, PenColor = 6, BrushColor = 2;
    const NewColors all(how, colors);
    if (all.isEmpty())
        return metafile;
    QByteArray out = metafile;
    const int start = HeaderSize + (Cursor(out.constData(), out.size()).u32() == Placeable ? PlaceableSize : 0);
    for (int at = start; at + RecordHeader <= out.size();) {
        Cursor c(out.constData() + at, out.size() - at);
        // Sizes count 16-bit words and include the header: 7 means 14 bytes, 8 of them contents.
        // 64 bits keep the doubling from overflowing.
        const int64_t size = int64_t(c.u32()) * 2;
        const int function = c.u16(), length = int(size) - RecordHeader;
        // A size below that of the header could keep the walk from advancing, one beyond the end
        // would lead to writes outside the copy. What was changed before stays changed.
        if (size < RecordHeader || size > out.size() - at)
            break;
        // The cursor has reached the contents as well, so the brush branch takes the style from
        // it; the colour lies 2 bytes further on.
        char *const data = out.data() + at + RecordHeader;
        if ((function == SetTextColor || function == SetBackColor) && length >= kColorSize)
            setColor(data, all.of(colorAt(data)));
        else if (function == CreatePen && length >= PenColor + kColorSize)
            setColor(data + PenColor, all.of(colorAt(data + PenColor)));
        else if (function == CreateBrush && length >= BrushColor + kColorSize)
            setColor(data + BrushColor, all.ofBrush(c.u16(), colorAt(data + BrushColor)));
        for (const auto &[drawing, before] : bitmaps) {
            if (function == drawing && length > before)
                replacePalette(data + before, length - before, all);
        }
        at += int(size);
    }
    return out;
}

}

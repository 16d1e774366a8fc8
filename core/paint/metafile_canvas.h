#pragma once
// The drawing surface that commands of metafiles act on: pens, brushes, mapping, clipping, paths, text, bit blocks.
#include "core/base/budget.h"

#include <QBrush>
#include <QElapsedTimer>
#include <QFont>
#include <QImage>
#include <QPainterPath>
#include <QPen>
#include <QVector>

#include <map>
#include <vector>

class QPainter;

namespace zpt {

/// Little-endian numbers within bounds; past the end everything is 0.
class RecordReader {
public:
    RecordReader(const uchar *data, qint64 size)
        : m_data(data)
        , m_size(qMax<qint64>(0, size))
    {
    }
    qint64 size() const { return m_size; }
    uint32_t u8(qint64 at) const { return has(at, 1) ? m_data[at] : 0u; }
    uint16_t u16(qint64 at) const { return uint16_t(u8(at) | u8(at + 1) << 8); }
    uint32_t u32(qint64 at) const { return u16(at) | uint32_t(u16(at + 2)) << 16; }
    int16_t i16(qint64 at) const { return int16_t(u16(at)); }
    int32_t i32(qint64 at) const { return int32_t(u32(at)); }
    float f32(qint64 at) const
    {
        const uint32_t bits = u32(at);
        float value;
        memcpy(&value, &bits, sizeof value);
        return value == value ? value : 0;
    }
    QColor color(qint64 at) const { return QColor(int(u8(at)), int(u8(at + 1)), int(u8(at + 2))); }
    bool has(qint64 at, qint64 count) const { return at >= 0 && count >= 0 && at <= m_size - count; }
    RecordReader part(qint64 at, qint64 count) const
    {
        return has(at, count) ? RecordReader(m_data + at, count) : RecordReader(nullptr, 0);
    }
    RecordReader from(qint64 at) const { return part(at, m_size - at); }
    const uchar *data() const { return m_data; }

private:
    const uchar *m_data;
    qint64 m_size;
};

/// How much wider than high a picture is drawn for its own proportions: letters and pens go along. 1 for what only rounding makes.
double stretchOf(const QSizeF &own, const QSizeF &drawn);

class MetafileCanvas {
public:
    struct Pen {
        Qt::PenStyle style = Qt::SolidLine;
        double width = 0; ///< logical units
        QColor color = Qt::black;
        Qt::PenCapStyle cap = Qt::RoundCap;
        Qt::PenJoinStyle join = Qt::RoundJoin;
        QVector<qreal> dashes; ///< in pen widths
    };
    struct Font {
        QString family = QStringLiteral("Arial");
        double height = 0; ///< negative: of the letters; positive: of the line
        double escapement = 0; ///< degrees, turning left
        int weight = 400, charset = 0;
        bool italic = false, underline = false, strikeOut = false;
    };
    struct Object {
        enum Kind { None, PenObject, BrushObject, FontObject, RegionObject, Other } kind = None;
        Pen pen;
        QBrush brush;
        Font font;
        QPainterPath region;
    };
    enum TextAlign { UpdatePosition = 1, AlignRight = 2, AlignCenter = 6, AlignBottom = 8, AlignBaseline = 24 };
    enum TextOption { OpaqueText = 2, ClippedText = 4, GlyphIndices = 0x10 };
    enum ClipMode { ClipAnd = 1, ClipOr, ClipXor, ClipDiff, ClipCopy };

    struct State {
        // Mapping: logical units through the world, then from window to viewport.
        QPointF windowOrigin, viewportOrigin;
        QSizeF window { 1, 1 }, viewport { 1, 1 };
        bool isotropic = false;
        QTransform world;
        Pen pen;
        QBrush brush = QBrush(Qt::white);
        Font font;
        QColor textColor = Qt::black, backColor = Qt::white;
        bool opaque = true, winding = false;
        int textAlign = 0;
        uint32_t drawMode = 13; ///< copy
        QPointF position;
        QVector<QPainterPath> clips; ///< device units; what all of them let through is seen
        double miterLimit = 10;
        bool clockwise = false;
    };

    /// base leads from device units, in which viewports are given, to the painter's coordinates.
    MetafileCanvas(QPainter *painter, const QTransform &base);
    ~MetafileCanvas();
    MetafileCanvas(const MetafileCanvas &) = delete;
    MetafileCanvas &operator=(const MetafileCanvas &) = delete;

    State &state() { return m_state; }
    void save();
    /// Back by so many steps when negative, else to that one.
    void restore(int to);
    bool hasPainted() const { return m_painted; }
    /// A small file may ask for millions of strokes; people see what came until then.
    bool isLate() const
    {
        constexpr int Patience = 3000; // milliseconds
        return m_time.elapsed() > Patience || !Budget::takeTime();
    }

    void select(const Object &object);
    /// One of the objects that always exist.
    void selectStock(uint32_t number);

    // All points are logical units.
    void drawPath(const QPainterPath &path, bool fill, bool stroke);
    void moveTo(const QPointF &point);
    void lineTo(const QPointF &point);
    /// From the current position on.
    void polyTo(const QVector<QPointF> &points, bool bezier);
    void arc(const QRectF &box, const QPointF &from, const QPointF &to, int kind);
    enum ArcKind { OpenArc, Pie, Chord, ArcTo };

    void beginPath();
    void closeFigure();
    void endPath() { m_collecting = false; }
    void paintPath(bool fill, bool stroke);
    void clipToPath(int mode);

    void clip(const QPainterPath &logical, int mode);
    void clipDevice(const QPainterPath &device, int mode);
    void offsetClip(const QPointF &delta);

    void drawText(const QPointF &at, QString text, QVector<double> advances, int options, const QRectF &box);
    QString decode(const QByteArray &text) const;

    /// Operation is one of the ternary ones that copy, mask or fill.
    void blit(const QRectF &target, const QImage &image, const QRectF &source, uint32_t operation);
    void fillBlock(const QRectF &target, uint32_t operation);

    static QBrush hatched(int style, const QColor &color);
    static Qt::PenStyle penStyle(uint32_t style);
    /// A picture without file header: description, palette, pixels. Null when it can't be read.
    static QImage bitmap(const RecordReader &info, const RecordReader &pixels);

private:
    QTransform toDevice() const;
    QTransform toPainter() const { return toDevice() * m_base; }
    QPen painterPen() const;
    QBrush painterBrush() const;
    void applyClips();
    void flushMask();
    void add(const QPainterPath &logical);

    QPainter *m_painter;
    const QTransform m_base;
    State m_state;
    std::vector<State> m_saved;
    QPainterPath m_path; ///< device units
    QElapsedTimer m_time;
    bool m_collecting = false, m_painted = false;
    struct {
        QRectF target;
        QImage image;
        QTransform place; ///< the file may count otherwise by then
    } m_mask; ///< waits for the picture that belongs to it
};

class MetafileObjects {
public:
    MetafileCanvas::Object &at(uint32_t index) { return m_objects[index]; }
    const MetafileCanvas::Object *find(uint32_t index) const
    {
        const auto it = m_objects.find(index);
        return it == m_objects.end() ? nullptr : &it->second;
    }
    void remove(uint32_t index) { m_objects.erase(index); }
    /// The classic format puts new objects into the first free place.
    uint32_t firstFree() const
    {
        uint32_t index = 0;
        for (const auto &entry : m_objects) {
            if (entry.first != index)
                break;
            ++index;
        }
        return index;
    }

private:
    std::map<uint32_t, MetafileCanvas::Object> m_objects;
};

bool playEnhanced(QPainter *painter, const RecordReader &file, const QRectF &target);
bool playClassic(QPainter *painter, const RecordReader &file, const QRectF &target);
bool playPict(QPainter *painter, const RecordReader &file, const QRectF &target);
/// In 72nds of an inch; empty for all other files.
QRectF pictFrame(const RecordReader &file);

}

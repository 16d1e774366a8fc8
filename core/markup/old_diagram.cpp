/*
 * Translates a diagram kept in VML, the old drawing language, into a DrawingML shape tree.
 * oldDiagramShapes() finds the group with the wanted id in the part and hands it to an OldDiagram,
 * which derives the scale from the group's own coordinates to the given size in EMU and then
 * writes its children in order. Each child with a known form becomes one shape with place,
 * outline, fill and line, and, unless it is a line, text read from a related binary part. The
 * result is empty when no child could be translated.
 */
#include "core/markup/old_diagram.h"

#include "core/base/units.h"
#include "core/drawing/shape_types.h"
#include "core/markup/package.h"
#include "core/markup/xml_reader.h"
#include "core/markup/xml_writer.h"

#include <QColor>
#include <QHash>
#include <QRectF>
#include <QtEndian>

#include <algorithm>
#include <cmath>

namespace dml {

using namespace drawing;
using xml::operator""_x;

namespace {

// Splits "left:10;top:20" into names and values. Only the first colon divides, so a value may hold
// more of them; of two equal names the later one wins.
QHash<QString, QString> styleOf(const xml::Reader &xml)
{
    QHash<QString, QString> style;
    for (const QString &each : xml.string("style"_x).split(QLatin1Char(';')))
        style.insert(each.section(QLatin1Char(':'), 0, 0).trimmed(), each.section(QLatin1Char(':'), 1).trimmed());
    return style;
}

// Anything but exactly two pieces gives the fallback. A piece that is no number counts as 0, so
// "100," is 100,0.
QPointF pairOf(const QString &text, const QPointF &missing)
{
    const QStringList both = text.split(QLatin1Char(','));
    return both.size() == 2 ? QPointF(both[0].toDouble(), both[1].toDouble()) : missing;
}

/// The words of a box lie in the records of old presentations.
QString wordsOf(const QByteArray &records)
{
    constexpr int Header = 8, Container = 0xF;
    enum : quint16 { Wide = 0x0FA0, Narrow = 0x0FA8 };
    // A record has an eight-byte head with its kind in the low four bits of the first byte, its
    // type at byte 2 and its length at byte 4, least significant byte first. The condition keeps
    // the head within the data.
    for (int at = 0; at + Header <= records.size();) {
        const auto *record = reinterpret_cast<const uchar *>(records.constData()) + at;
        const quint16 type = qFromLittleEndian<quint16>(record + 2);
        const quint32 size = qFromLittleEndian<quint32>(record + 4);
        at += Header;
        if ((record[0] & 0xF) == Container)
            continue; // what lies in it follows
        // A length beyond what is left ends the search. Both sides are compared unsigned, so a
        // huge length can't pass as a negative one.
        if (size > quint32(records.size() - at))
            break;
        const QByteArray text = records.mid(at, int(size));
        // Two bytes a character, so half as many characters as bytes. The first text record found
        // is the answer; later ones aren't read.
        if (type == Wide)
            return QString::fromUtf16(reinterpret_cast<const ushort *>(text.constData()), text.size() / 2);
        if (type == Narrow)
            return QString::fromLatin1(text);
        at += int(size);
    }
    return {};
}

/// "#bbe0e3 [4]" or "black [1]"; the number is a colour of the old design.
void writeFill(xml::Writer &out, const QString &color, const char *missing)
{
    // The fallback serves only a missing colour. One that is there but can't be understood becomes
    // black in the next line.
    const QColor named(color.isEmpty() ? QLatin1String(missing) : color.section(QLatin1Char(' '), 0, 0));
    out.start("a:solidFill").empty("a:srgbClr").attribute("val", (named.isValid() ? named : QColor(Qt::black)).name().mid(1));
    out.end();
}

// The name of today's preset for an element, or empty for whatever isn't drawn: unknown elements,
// pictures and old types without a preset.
QByteArray formOf(const xml::Reader &xml)
{
    switch (xml.name()) {
    case "rect"_x: return "rect";
    case "roundrect"_x: return "roundRect";
    case "oval"_x: return "ellipse";
    case "shape"_x: break;
    default: return {};
    }
    // The type refers to a template by a name ending in its number: "#_x0000_t32" gives 32.
    const int type = xml.string("type"_x).section(QLatin1String("_t"), -1).toInt();
    return type == OldPicture || presetOfOldType(type) == ShapeCustom ? QByteArray() : presetShapeName(presetOfOldType(type));
}

class OldDiagram {
public:
    OldDiagram(const opc::Package &package, const QString &part, const QSizeF &size)
        : m_package(package)
        , m_part(part)
        , m_size(size)
    {
    }

    QByteArray read(xml::Reader &xml)
    {
        m_origin = pairOf(xml.string("coordorigin"_x), {});
        // The group's children are placed in units of its own; coordsize says how many of them
        // span it. Without one it is 1000 each way, and a size of zero or less can't be scaled by.
        const QPointF extent = pairOf(xml.string("coordsize"_x), { 1000, 1000 });
        if (extent.x() <= 0 || extent.y() <= 0)
            return {};
        m_scale = { m_size.width() / extent.x(), m_size.height() / extent.y() };
        m_out.start("p:spTree").attribute("xmlns:p", "http://schemas.openxmlformats.org/presentationml/2006/main");
        m_out.attribute("xmlns:a", "http://schemas.openxmlformats.org/drawingml/2006/main");
        int count = 0;
        for (xml::Children child(xml); child.next();) {
            // Holds for the shapes that follow, so the order of the children matters.
            if (xml.name() == "diagram"_x)
                m_textSize = std::max(1.0, xml.string("dgmfontsize"_x).toDouble());
            else if (const QByteArray form = formOf(xml); !form.isEmpty() && ++count)
                addShape(xml, form);
        }
        return count ? m_out.finish() : QByteArray();
    }

private:
    void addShape(xml::Reader &xml, const QByteArray &form)
    {
        const QHash<QString, QString> style = styleOf(xml);
        const auto number = [&style](const char *name) { return style.value(QLatin1String(name)).toDouble(); };
        QRectF own(number("left"), number("top"), number("width"), number("height"));
        // What lies on its side is stretched as it is seen, and stored upright.
        const double turn = number("rotation");
        // Nearer to a quarter turn than to upright: 90 and 270 leave a remainder of 90 either way,
        // 180 leaves 0. Exactly 45 still counts as upright.
        const bool isOnSide = std::abs(std::remainder(turn, 180)) > 45;
        const auto onSide = [isOnSide](const QRectF &box) {
            // Swaps width and height about the same centre: a box of 100 by 40 at 0,0 becomes 40
            // by 100 at 30,-30. Doing it twice gives the first box again.
            return isOnSide ? QRectF(box.center() - QPointF(box.height(), box.width()) / 2, box.size().transposed()) : box;
        };
        own = onSide(own);
        // Scales the box as seen, then turns it back. With the box above on its side and scales of
        // 2 across and 1 down, 40 by 100 becomes 80 by 100 and is stored as 100 by 80: what runs
        // across the page is doubled, not the stored width.
        const QRectF place = onSide({ (own.x() - m_origin.x()) * m_scale.x(), (own.y() - m_origin.y()) * m_scale.y(),
            own.width() * m_scale.x(), own.height() * m_scale.y() });

        // Without its first letter the word is found in names that begin with it and in those that
        // have it, capitalised, in the middle.
        const bool isLine = form.contains("onnector") || form == "line";
        m_out.start("p:sp").start("p:nvSpPr").empty("p:cNvPr").attribute("id", 0).attribute("name", "");
        m_out.empty("p:cNvSpPr");
        m_out.empty("p:nvPr");
        m_out.end();
        const QString flip = style.value(QStringLiteral("flip"));
        // One flip reverses the sense of the turn, so 30 degrees become 330, written as 19800000
        // in units of 1/60000 degree. Two flips amount to a half turn, which leaves the sense as
        // it was.
        const bool isMirrored = flip.contains(QLatin1Char('x')), isUpsideDown = flip.contains(QLatin1Char('y'));
        // There shapes were turned first, then flipped; today it is the other way round.
        m_out.start("p:spPr").start("a:xfrm").attribute("rot", int64_t(std::fmod(isMirrored != isUpsideDown ? 360 - turn : turn, 360) * 60000));
        m_out.attribute("flipH", isMirrored).attribute("flipV", isUpsideDown);
        m_out.empty("a:off").attribute("x", int64_t(place.x())).attribute("y", int64_t(place.y()));
        m_out.empty("a:ext").attribute("cx", int64_t(place.width())).attribute("cy", int64_t(place.height()));
        m_out.end();
        m_out.start("a:prstGeom").attribute("prst", form).start("a:avLst");
        // Only lines take over their bend, and only its first value. The old whole is 21600 and
        // the new one 100000, so 10800 becomes 50000, the middle.
        if (const QString bend = xml.string("adj"_x).section(QLatin1Char(','), 0, 0); isLine && !bend.isEmpty()) {
            constexpr double OldWhole = 21600, Whole = 100000;
            m_out.empty("a:gd").attribute("name", "adj1").attribute("fmla", QStringLiteral("val %1").arg(qRound(bend.toDouble() / OldWhole * Whole)));
        }
        m_out.end();
        m_out.end();
        // Looking at the first letter covers both "f" and "false". Without the attribute a shape
        // is filled, and likewise stroked below.
        if (isLine || xml.string("filled"_x).startsWith(QLatin1Char('f')))
            m_out.empty("a:noFill");
        else
            writeFill(m_out, xml.string("fillcolor"_x), "white");
        const QString weight = xml.string("strokeweight"_x);
        // Only a weight in points is read; any other, or none, gives 0.75 points, which is 9525
        // EMU.
        m_out.start("a:ln").attribute("w", int64_t((weight.endsWith(QLatin1String("pt")) ? weight.chopped(2).toDouble() : 0.75) * EmuPerPoint));
        if (xml.string("stroked"_x).startsWith(QLatin1Char('f')))
            m_out.empty("a:noFill");
        else
            writeFill(m_out, xml.string("strokecolor"_x), "black");
        m_out.end();
        m_out.end();
        QString words;
        for (xml::Children part(xml); part.next();) {
            // The words aren't in this part: the element holds the id of a relationship, whose
            // target is the binary part with the records. Targets outside the package are passed
            // over.
            const opc::Relationship *way = xml.name() == "textdata"_x ? m_package.relationships(m_part).find(xml.string("id"_x)) : nullptr;
            if (way && !way->external)
                words = wordsOf(m_package.read(way->target));
        }
        if (!isLine)
            addWords(words);
        m_out.end();
    }

    /// Also where there are none yet: new ones look like those of the other boxes.
    void addWords(const QString &words)
    {
        m_out.start("p:txBody").empty("a:bodyPr").attribute("wrap", "none").attribute("lIns", 0).attribute("tIns", 0).attribute("rIns", 0).attribute("bIns", 0).attribute("anchor", "ctr");
        // A carriage return parts paragraphs. Splitting empty words still gives one empty line, so
        // that each box has the one paragraph a text body needs.
        for (const QString &line : words.split(QLatin1Char('\r'))) {
            m_out.start("a:p").empty("a:pPr").attribute("algn", "ctr");
            const int size = int(m_textSize * 100);
            if (!line.isEmpty()) {
                m_out.start("a:r").empty("a:rPr").attribute("sz", size);
                m_out.start("a:t").text(line);
                m_out.end();
                m_out.end();
            }
            // Sizes are in hundredths of a point, 18 points being 1800. The size at the end of the
            // paragraph keeps it for an empty line, which has no run to carry it.
            m_out.empty("a:endParaRPr").attribute("sz", size);
            m_out.end();
        }
        m_out.end();
    }

    // Held by reference, so the package must outlive the diagram; oldDiagramShapes() uses one only
    // within a single statement.
    const opc::Package &m_package;
    const QString m_part;
    const QSizeF m_size;
    QPointF m_origin, m_scale;
    double m_textSize = 18;
    xml::Writer m_out;
};

}

QByteArray oldDiagramShapes(const opc::Package &package, const QString &part, const QString &shapeId, const QSizeF &size)
{
    xml::Reader reader(package.read(part));
    // An empty size would scale everything to nothing.
    if (size.isEmpty() || !reader.readRoot())
        return {};
    // Looks only at groups directly below the root. The first match decides, even if nothing in it
    // can be translated.
    for (xml::Children shape(reader); shape.next();) {
        if (reader.name() == "group"_x && (reader.string("id"_x) == shapeId || reader.string(xml::Ns::Other, "spid"_x) == shapeId))
            return OldDiagram(package, part, size).read(reader);
    }
    return {};
}

}

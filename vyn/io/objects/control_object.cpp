/*
 * Reads which program an embedded control belongs to and what it has stored, and turns a picture
 * into a command button. makeButton builds the parts that contentOfControl looks for: markup with
 * the class id, and a compound file with the control's state, which storedButton writes. A picture
 * goes with them for showing the control, and paintButton can draw one.
 */
#include "vyn/io/objects/control_object.h"

#include "core/base/class_table.h"
#include "core/base/compound_file.h"
#include "core/base/memory.h"
#include "core/base/units.h"
#include "core/chart/markup_node.h"
#include "core/drawing/shape.h"
#include "core/store/raw_parts.h"

#include <QDataStream>
#include <QPainter>

ControlContent contentOfControl(const drawing::AbstractShape *control)
{
    ControlContent content;
    // Storage and program come from different parts, so their order doesn't matter; of several
    // that fit, the last one counts.
    for (const zav::RawParts::Part &part : control->rawParts().parts()) {
        const bool isAbout = part.bytes && part.name.endsWith(QLatin1String("/control"));
        const QByteArray stored = part.bytes && part.name.endsWith(QLatin1String("/activeXControlBinary")) ? part.bytes->read() : QByteArray();
        if (isCompoundFile(stored))
            content.storage = stored;
        const auto markup = isAbout ? chart::Node::parse(part.bytes->read()) : nullptr;
        const QString id = markup ? markup->attribute("ax:classid") : QString();
        GUID kind {};
        if (!guidFromText(id, &kind))
            continue;
        const auto *known = zbase::KClassTable::instance().find(kind);
        // A class that the table doesn't know is still told, by its id as it stands in the markup.
        content.program = known ? known->progId : id;
    }
    return content;
}

QImage paintButton(const QString &caption, const QSizeF &points)
{
    constexpr double Sharpness = 2, FontSize = 11;
    // Two pixels for a point: 72 x 24 points become 144 x 48. An empty size still gives one pixel,
    // as QPainter can't paint on a null image.
    QImage image((points * Sharpness).toSize().expandedTo({ 1, 1 }), QImage::Format_RGB32);
    image.fill(QColor(0xF0, 0xF0, 0xF0));
    QPainter painter(&image);
    // drawRect draws its right and bottom lines one pixel beyond the rectangle's width and height,
    // which would fall outside the image.
    const QRect all = image.rect().adjusted(0, 0, -1, -1);
    painter.setPen(QPen(QColor(0x80, 0x80, 0x80), Sharpness));
    painter.drawRect(all);
    QFont font(QStringLiteral("Calibri"));
    font.setPixelSize(int(FontSize * Sharpness));
    painter.setFont(font);
    painter.setPen(Qt::black);
    painter.drawText(all, Qt::AlignCenter, caption);
    return image;
}

/// Texts are told by their length first and follow after the numbers. Their characters have one byte each.
static QByteArray storedButton(const QString &caption, const QSize &size)
{
    constexpr quint16 Version = 0x200;
    constexpr quint32 HasCaptionAndSize = 0x28, HasFontAndHeight = 0x35, OneByteEach = 0x80000000, FontHeight = 225, FontFamily = 0x200;
    // Texts are filled up with zeros to a multiple of 4: the 7 letters of Calibri take 8 bytes.
    // The counts written below are those without the filling.
    const auto padded = [](QByteArray text) {
        const int length = text.size();
        return text.append((4 - length % 4) % 4, '\0');
    };
    const QByteArray words = caption.toLatin1(), font = "Calibri", texts[] = { padded(words), padded(font) };
    QByteArray out;
    QDataStream stream(&out, QIODevice::WriteOnly);
    stream.setByteOrder(QDataStream::LittleEndian);
    // The second number is the size of what follows it in this block: 16 bytes of numbers and the
    // padded text. The caption "Start" gives 8 + 16 = 24, while its own count stays 5.
    stream << Version << quint16(texts[0].size() + 16) << HasCaptionAndSize << (quint32(words.size()) | OneByteEach);
    // Written raw, because << would put a length of its own in front of a QByteArray.
    stream.writeRawData(texts[0].constData(), texts[0].size());
    stream << qint32(size.width()) << qint32(size.height());
    stream << Version << quint16(texts[1].size() + 16) << HasFontAndHeight << (quint32(font.size()) | OneByteEach) << FontHeight << FontFamily;
    stream.writeRawData(texts[1].constData(), texts[1].size());
    return out;
}

void makeButton(drawing::AbstractShape *picture, const QString &name, const QByteArray &png)
{
    constexpr double PerMillimetre = 100;
    // The class table has to know this program: its id goes into both the storage and the markup,
    // which must agree.
    const auto *kind = zbase::KClassTable::instance().findProgId(QStringLiteral("Forms.CommandButton.1"));
    const QSizeF size = picture->extents();
    StorageEntry root;
    root.isStorage = true;
    root.classId = kind->id;
    const auto contents = std::make_shared<StorageEntry>();
    contents->name = QStringLiteral("contents");
    // The size is stored in hundredths of a millimetre: 20 mm become 2000. The name serves as the
    // caption here and as the shape's name at the end.
    contents->data = shareBlock(gblFromBytes(storedButton(name, (size / EmuPerMillimetre * PerMillimetre).toSize())));
    root.insert(contents);

    const QString type = QStringLiteral("application/vnd.ms-office.activeX");
    const QByteArray about = "<ax:ocx xmlns:ax=\"http://schemas.microsoft.com/office/2006/activeX\" "
                             "xmlns:r=\"http://schemas.openxmlformats.org/officeDocument/2006/relationships\" ax:classid=\""
        + guidToText(kind->id).toLatin1() + "\" ax:persistence=\"persistStorage\" r:id=\"rId1\"/>";
    const QString shown = QStringLiteral(
        "<p:control xmlns:p=\"http://schemas.openxmlformats.org/presentationml/2006/main\" "
        "xmlns:a=\"http://schemas.openxmlformats.org/drawingml/2006/main\" "
        "xmlns:r=\"http://schemas.openxmlformats.org/officeDocument/2006/relationships\" r:id=\"rId1\" imgW=\"%1\" imgH=\"%2\">"
        "<p:pic><p:nvPicPr><p:cNvPr id=\"0\" name=\"\"/><p:cNvPicPr/><p:nvPr/></p:nvPicPr><p:blipFill><a:blip r:embed=\"rId2\"/>"
        "<a:stretch><a:fillRect/></a:stretch></p:blipFill><p:spPr><a:prstGeom prst=\"rect\"><a:avLst/></a:prstGeom></p:spPr></p:pic></p:control>")
                              .arg(qRound(size.width())).arg(qRound(size.height()));
    // The picture's earlier parts are kept and the new ones added. Names follow the ids in the
    // markup: rId1 in the control leads to control#rId1, rId1 in that one to control#rId1#rId1,
    // and rId2 to the image. An id changed in one place must change in the other.
    zav::RawParts raw = picture->rawParts();
    const QString relation = QStringLiteral("http://schemas.openxmlformats.org/officeDocument/2006/relationships/");
    raw.append({ QStringLiteral("control"), {}, {}, zbase::byteSource(shown.toUtf8()) });
    raw.append({ QStringLiteral("control#rId1"), relation + QLatin1String("control"), type + QLatin1String("+xml"),
        zbase::byteSource(about, QStringLiteral("ppt/activeX/activeX1.xml")) });
    raw.append({ QStringLiteral("control#rId1#rId1"), QStringLiteral("http://schemas.microsoft.com/office/2006/relationships/activeXControlBinary"), type,
        zbase::byteSource(writeCompoundFile(root), QStringLiteral("ppt/activeX/activeX1.bin")) });
    raw.append({ QStringLiteral("control#rId2"), relation + QLatin1String("image"), QStringLiteral("image/png"),
        zbase::byteSource(png, QStringLiteral("ppt/media/image1.png")) });
    picture->setRawParts(raw);
    picture->setNameValue(name);
}

#include "modules/pptreader/summary.h"

#include "core/markup/package.h"
#include "core/markup/xml_writer.h"
#include "core/runtime/encoding.h"
#include "modules/pptreader/records.h"

#include <QDateTime>
#include <QHash>

namespace ppt {

namespace {

enum ValueType { Number = 2, Text = 30, WideText = 31, Time = 64 };

/// Texts and times by number.
QHash<int, QString> readSummary(const QByteArray &stream)
{
    constexpr int HeaderSize = 44, Encoding = 1, Utf8 = 65001;
    QHash<int, QString> values;
    if (stream.size() < HeaderSize + 4)
        return values;
    Cursor header(stream.constData() + HeaderSize, 4);
    const uint32_t start = header.u32();
    const auto at = [&stream](uint32_t offset) {
        const uint32_t place = qMin(offset, uint32_t(stream.size()));
        return Cursor(stream.constData() + place, stream.size() - int(place));
    };
    Cursor list = at(start);
    list.skip(4);
    int codePage = Utf8;
    for (uint32_t count = list.u32(); count > 0 && list.left() >= 8; --count) {
        const int id = list.i32();
        Cursor value = at(start + list.u32());
        const uint32_t type = value.u32();
        if (id == Encoding && type == Number) {
            codePage = value.u16();
        } else if (type == Text) {
            const int length = int(qMin(value.u32(), uint32_t(value.left())));
            const QByteArray bytes(value.data(), length);
            values.insert(id, textFromCodePage(bytes.left(int(qstrnlen(bytes.constData(), uint(length)))), codePage));
        } else if (type == Time) {
            constexpr int64_t TicksPerMs = 10000, From1601To1970 = 11644473600000;
            const int64_t ms = value.read<int64_t>() / TicksPerMs - From1601To1970;
            if (ms > 0)
                values.insert(id, QDateTime::fromMSecsSinceEpoch(ms, Qt::UTC).toString(Qt::ISODate));
        }
    }
    return values;
}

}

void writeSummary(const QByteArray &summary, opc::PackageWriter &package, opc::Relationships &root)
{
    constexpr struct {
        int id;
        const char *name;
        bool isTime = false;
    } entries[] = { { 2, "dc:title" }, { 3, "dc:subject" }, { 4, "dc:creator" }, { 5, "cp:keywords" },
        { 6, "dc:description" }, { 8, "cp:lastModifiedBy" }, { 9, "cp:revision" }, { 12, "dcterms:created", true },
        { 13, "dcterms:modified", true } };
    const QHash<int, QString> values = readSummary(summary);
    if (values.isEmpty())
        return;
    xml::Writer w;
    w.start("cp:coreProperties");
    w.attribute("xmlns:cp", "http://schemas.openxmlformats.org/package/2006/metadata/core-properties");
    w.attribute("xmlns:dc", "http://purl.org/dc/elements/1.1/").attribute("xmlns:dcterms", "http://purl.org/dc/terms/");
    w.attribute("xmlns:xsi", "http://www.w3.org/2001/XMLSchema-instance");
    for (const auto &entry : entries) {
        if (!values.contains(entry.id))
            continue;
        w.start(entry.name);
        if (entry.isTime)
            w.attribute("xsi:type", "dcterms:W3CDTF");
        w.text(values.value(entry.id));
        w.end();
    }
    const QString part = QStringLiteral("docProps/core.xml");
    package.add(part, QStringLiteral("application/vnd.openxmlformats-package.core-properties+xml"), w.finish());
    root.append({ root.freeId(),
        QStringLiteral("http://schemas.openxmlformats.org/package/2006/relationships/metadata/core-properties"),
        part });
}

}

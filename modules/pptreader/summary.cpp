/*
 * Turns the numbered properties of two binary streams into parts of an Open XML package: core,
 * extended and custom properties, and a thumbnail. For a section, the reader first collects where
 * its entries lie, then settles the code page, and then decodes names and values with it; the
 * writers pick values by number or by name. Link targets take another path: they are unpacked from
 * a byte value of the custom section. The code page is state of the reader, so strings decode by
 * the section that was read last.
 */
#include "modules/pptreader/summary.h"

#include "core/markup/package.h"
#include "core/markup/xml_writer.h"
#include "core/runtime/encoding.h"
#include "modules/pptreader/records.h"

#include <QDateTime>
#include <QHash>
#include <QMap>

namespace ppt {

namespace {

// Type numbers as the stream stores them. A value of another type keeps its number but has neither
// text nor bytes.
enum ValueType { Short = 2, Long = 3, Double = 5, Flag = 11, Text = 30, WideText = 31, Time = 64, Bytes = 65, Picture = 71 };

struct Value {
    int type = 0;
    QString text;
    QByteArray bytes {}; ///< of a picture: how programs exchange it, then the picture
};

// Both maps use the number of the property as key, so a value finds its name through it. QMap
// keeps the values in ascending order, and of two with the same number the later one stays.
struct Section {
    QMap<int, Value> values;
    QHash<int, QString> names; ///< that people gave them
};

class KMetaImporter {
public:
    explicit KMetaImporter(const QByteArray &stream)
        : m_stream(stream)
    {
    }

    /// The first or the second one.
    Section section(int number)
    {
        constexpr int HeaderSize = 28, EntrySize = 20, IdSize = 16, NamesId = 0, CodePageId = 1;
        // The offset of a section follows its 16-byte id in the table: for section 1 it is at 28 +
        // 20 + 16 = 64, so the stream needs at least 68 bytes.
        Cursor entry = at(uint32_t(HeaderSize + number * EntrySize + IdSize));
        const uint32_t start = entry.u32();
        if (!start || m_stream.size() < HeaderSize + (number + 1) * EntrySize)
            return {};
        Section section;
        Cursor list = at(start);
        // Skips the size of the section. Offsets in the list count from the start of the section,
        // not of the stream.
        list.skip(4);
        std::vector<std::pair<int, uint32_t>> places;
        // Stops when less than one entry of 8 bytes is left, so a wrong count can't keep the loop
        // running.
        for (uint32_t count = list.u32(); count > 0 && list.left() >= 8; --count) {
            const int id = list.i32();
            places.emplace_back(id, start + list.u32());
        }
        // The code page may be listed after strings that depend on it, hence a pass of its own
        // before anything else is decoded. The reset keeps the one of an earlier section from
        // leaking in.
        m_codePage = Utf8;
        for (const auto &[id, place] : places) {
            if (id == CodePageId)
                m_codePage = value(at(place)).text.toUShort();
        }
        // The cap of 2^29 keeps the doubled number within int. Once the budget is spent, the value
        // at hand and whatever follows it are dropped.
        int room = 2 * qMin(m_stream.size(), 1 << 29); // values that lie in each other would fill the memory
        for (const auto &[id, place] : places) {
            if (id == NamesId && section.names.isEmpty())
                section.names = names(at(place));
            if (id == NamesId || id == CodePageId)
                continue;
            const Value read = value(at(place));
            room -= read.text.size() + read.bytes.size();
            if (room < 0)
                break;
            section.values.insert(id, read);
        }
        return section;
    }

    std::vector<LinkTarget> links()
    {
        constexpr int ValuesOfLink = 6, SizeOfNumbers = 4 * 8;
        const Section custom = section(1);
        // Without that name key() returns 0. No value is stored under 0, since section() keeps
        // this number for the names, so the list is then empty.
        const QByteArray list = custom.values.value(custom.names.key(QStringLiteral("_PID_HLINKS"))).bytes;
        Cursor c(list.constData(), list.size());
        const auto next = [&] {
            // Each string has its type, then its length in characters, then its text, padded to a
            // multiple of four: 6 bytes are followed by 2 more, 8 by none.
            const bool isWide = c.u32() == WideText;
            const uint32_t size = c.u32() * (isWide ? 2 : 1);
            const QString read = text(c, size, isWide);
            c.skip(int(-size & 3));
            return read;
        };
        std::vector<LinkTarget> links;
        for (uint32_t count = c.u32() / ValuesOfLink; count > 0 && c.left() > 0; --count) {
            // A link is six values: four numbers, each a type and a value of 4 bytes, then the two
            // strings for address and place.
            c.skip(SizeOfNumbers);
            const QString address = next();
            links.push_back({ address, next() });
        }
        return links;
    }

private:
    static constexpr int Utf8 = 65001, Utf16 = 1200;

    Cursor at(uint32_t offset) const
    {
        // Offsets come from the stream and may point anywhere; one beyond the end gives a cursor
        // with nothing left.
        const uint32_t place = qMin(offset, uint32_t(m_stream.size()));
        return Cursor(m_stream.constData() + place, m_stream.size() - int(place));
    }

    /// size: in bytes.
    QString text(Cursor &c, uint32_t size, bool isWide) const
    {
        // Moves the cursor past the whole stored length, limited to what is left, but returns just
        // the text before the first null.
        const int length = int(qMin(size, uint32_t(c.left())));
        const Record bytes { 0, 0, c.data(), length };
        c.skip(length);
        if (isWide)
            return bytes.string().section(QChar(0), 0, 0);
        return textFromCodePage(QByteArray(bytes.data, int(qstrnlen(bytes.data, uint(length)))), m_codePage);
    }

    // Needs the code page to be set. With UTF-16 lengths count characters and names are padded to
    // four bytes: 3 characters take 6 bytes and 2 of padding. Otherwise names follow each other
    // directly.
    QHash<int, QString> names(Cursor c) const
    {
        QHash<int, QString> names;
        const bool isWide = m_codePage == Utf16;
        for (uint32_t count = c.u32(); count > 0 && c.left() >= 8; --count) {
            const int id = c.i32();
            const uint32_t size = c.u32() * (isWide ? 2 : 1);
            names.insert(id, text(c, size, isWide));
            c.skip(isWide && size % 4 ? 2 : 0);
        }
        return names;
    }

    Value value(Cursor c) const
    {
        constexpr int64_t TicksPerMs = 10000, From1601To1970 = 11644473600000;
        // The type is in the lower 16 bits; the upper ones are masked off.
        Value value { int(c.u32() & 0xFFFF), {} };
        switch (value.type) {
        case Short:
            // Unsigned because of the code page: 65001 would read as -535, which toUShort() in
            // section() turns into 0.
            value.text = QString::number(c.u16());
            break;
        case Long:
            value.text = QString::number(c.i32());
            break;
        case Double:
            value.text = QString::number(c.read<double>(), 'g', 15);
            break;
        case Flag:
            value.text = QLatin1String(c.i16() ? "true" : "false");
            break;
        case Text:
        case WideText: {
            const bool isWide = value.type == WideText || m_codePage == Utf16;
            const uint32_t size = c.u32();
            // WideText gives its length in characters, Text in bytes even if its code page is
            // UTF-16, so only the first is doubled.
            value.text = text(c, value.type == WideText ? size * 2 : size, isWide);
            break;
        }
        case Time: {
            // Counts steps of 100 ns, either since 1601 or as a duration. What doesn't go beyond
            // 1970 is taken for a duration: 6,000,000,000 steps become "600000" ms. Zero leaves
            // the text empty.
            const int64_t ms = c.read<int64_t>() / TicksPerMs;
            if (ms > From1601To1970)
                value.text = QDateTime::fromMSecsSinceEpoch(ms - From1601To1970, Qt::UTC).toString(Qt::ISODate);
            else if (ms > 0)
                value.text = QString::number(ms); // how long something took
            break;
        }
        case Bytes:
        case Picture: {
            const int size = c.length();
            // Copies the bytes, so that they outlive the reader, which callers use as a temporary.
            value.bytes = QByteArray(c.data(), size);
            break;
        }
        default:
            break;
        }
        return value;
    }

    // Cursors point into this array, so it has to stay unchanged as long as one is in use.
    const QByteArray m_stream;
    int m_codePage = Utf8;
};

struct Entry {
    int id;
    const char *name;
    bool isTime = false;
};

// Takes the relation without the address that these types have in common. The writer is finished
// here, so callers add their elements before.
void addPart(opc::PackageWriter &package, opc::Relationships &root, const char *name, const char *type, const char *relation, xml::Writer &w)
{
    const QString part = QLatin1String("docProps/") + QLatin1String(name);
    package.add(part, QLatin1String(type), w.finish());
    root.append({ root.freeId(), QLatin1String("http://schemas.openxmlformats.org/") + QLatin1String(relation), part });
}

void writeElements(xml::Writer &w, const Section &section, std::initializer_list<Entry> entries)
{
    for (const Entry &entry : entries) {
        const QString text = section.values.value(entry.id).text;
        if (text.isEmpty())
            continue;
        w.start(entry.name);
        // The prefix keeps the attribute off cp:lastPrinted, which is a time too but has its type
        // from the schema.
        if (entry.isTime && !qstrncmp(entry.name, "dcterms:", 8))
            w.attribute("xsi:type", "dcterms:W3CDTF");
        w.text(text);
        w.end();
    }
}

void writeCustom(const Section &section, opc::PackageWriter &package, opc::Relationships &root)
{
    // Short goes out as a 4-byte integer since value() reads it unsigned, and 65535 wouldn't fit a
    // signed 2-byte one. Bytes and pictures are missing here and so are left out.
    static constexpr std::pair<int, const char *> types[] = { { Short, "vt:i4" }, { Long, "vt:i4" }, { Double, "vt:r8" },
        { Flag, "vt:bool" }, { Text, "vt:lpwstr" }, { WideText, "vt:lpwstr" }, { Time, "vt:filetime" } };
    xml::Writer w;
    w.start("Properties").attribute("xmlns", "http://schemas.openxmlformats.org/officeDocument/2006/custom-properties");
    w.attribute("xmlns:vt", "http://schemas.openxmlformats.org/officeDocument/2006/docPropsVTypes");
    int id = 1;
    for (auto entry = section.values.begin(); entry != section.values.end(); ++entry) {
        const QString name = section.names.value(entry.key());
        for (const auto &[type, element] : types) {
            if (type != entry->type || name.isEmpty() || name.startsWith(QLatin1String("_PID_")))
                continue;
            // Numbers are given anew, starting at 2: properties 5 and 9 become 2 and 3. An id
            // still at 1 below means that nothing was written, and then no part is added.
            w.start("property").attribute("fmtid", "{D5CDD505-2E9C-101B-9397-08002B2CF9AE}").attribute("pid", ++id);
            w.attribute("name", name).start(element);
            w.text(entry->text);
            w.end();
            w.end();
        }
    }
    if (id > 1)
        addPart(package, root, "custom.xml", "application/vnd.openxmlformats-officedocument.custom-properties+xml",
            "officeDocument/2006/relationships/custom-properties", w);
}

/// Only pictures of metafiles are in use, and bitmaps of a few programs.
void writePreview(const QByteArray &exchanged, opc::PackageWriter &package, opc::Relationships &root)
{
    constexpr int OfSystem = -1, Metafile = 3, Bitmap = 8, EnhancedMetafile = 14, MetafileHead = 8;
    Cursor c(exchanged.constData(), exchanged.size());
    const bool isKnown = c.i32() == OfSystem;
    const int kind = c.i32();
    const char *ending = kind == Metafile ? "wmf" : kind == EnhancedMetafile ? "emf" : kind == Bitmap ? "bmp" : nullptr;
    if (!isKnown || !ending)
        return;
    QByteArray head;
    if (kind == Metafile) {
        c.skip(MetafileHead);
    } else if (kind == Bitmap) {
        // The exchanged bitmap lacks the file header of 14 bytes, which is "BM" and three numbers:
        // file size, zero and where the pixels start. Reading goes through a copy of the cursor,
        // so that the info header itself still gets into the part.
        constexpr int FileHead = 14;
        Cursor info = c;
        const uint32_t infoSize = info.u32();
        info.skip(10);
        const int depth = info.u16();
        info.skip(16);
        // A colour count of zero means the full palette up to 8 bits of depth, and none above.
        // With an info header of 40 bytes, pixels start at 14 + 40 + 256 * 4 = 1078 for 8 bits,
        // and at 54 for 24.
        const uint32_t named = info.u32(), colors = named ? qMin(named, 256u) : depth <= 8 ? 1u << qMax(depth, 0) : 0;
        const uint32_t numbers[] = { uint32_t(FileHead + c.left()), 0, FileHead + infoSize + colors * 4 };
        head = "BM" + QByteArray(reinterpret_cast<const char *>(numbers), sizeof numbers);
    }
    if (!c.left())
        return;
    const QString part = QLatin1String("docProps/thumbnail.") + QLatin1String(ending);
    package.add(part, QLatin1String(kind == Bitmap ? "image/bmp" : kind == Metafile ? "image/x-wmf" : "image/x-emf"), head + QByteArray(c.data(), c.left()));
    root.append({ root.freeId(), QStringLiteral("http://schemas.openxmlformats.org/package/2006/relationships/metadata/thumbnail"), part });
}

}

std::vector<LinkTarget> linkTargets(const QByteArray &more)
{
    return KMetaImporter(more).links();
}

void writeSummary(const QByteArray &summary, const QByteArray &more, opc::PackageWriter &package, opc::Relationships &root)
{
    constexpr int Category = 2, EditTime = 10, Preview = 17, MsPerMinute = 60000;
    Section first = KMetaImporter(summary).section(0);
    const Section second = KMetaImporter(more).section(0);
    if (first.values.isEmpty() && second.values.isEmpty())
        return;
    xml::Writer core;
    core.start("cp:coreProperties");
    core.attribute("xmlns:cp", "http://schemas.openxmlformats.org/package/2006/metadata/core-properties");
    core.attribute("xmlns:dc", "http://purl.org/dc/elements/1.1/").attribute("xmlns:dcterms", "http://purl.org/dc/terms/");
    core.attribute("xmlns:xsi", "http://www.w3.org/2001/XMLSchema-instance");
    writeElements(core, first,
        { { 2, "dc:title" }, { 3, "dc:subject" }, { 4, "dc:creator" }, { 5, "cp:keywords" }, { 6, "dc:description" },
            { 8, "cp:lastModifiedBy" }, { 9, "cp:revision" }, { 11, "cp:lastPrinted", true }, { 12, "dcterms:created", true },
            { 13, "dcterms:modified", true } });
    writeElements(core, second, { { Category, "cp:category" } });
    addPart(package, root, "core.xml", "application/vnd.openxmlformats-package.core-properties+xml",
        "package/2006/relationships/metadata/core-properties", core);

    xml::Writer app;
    app.start("Properties").attribute("xmlns", "http://schemas.openxmlformats.org/officeDocument/2006/extended-properties");
    // value() left the editing time in milliseconds, but TotalTime counts whole minutes: "600000"
    // becomes "10". The check keeps operator[] from adding an entry to a document that has none.
    if (first.values.contains(EditTime))
        first.values[EditTime].text = QString::number(first.values[EditTime].text.toLongLong() / MsPerMinute);
    writeElements(app, first, { { 7, "Template" }, { EditTime, "TotalTime" }, { 18, "Application" } });
    writeElements(app, second, { { 14, "Manager" }, { 15, "Company" }, { 21, "HyperlinkBase" } });
    addPart(package, root, "app.xml", "application/vnd.openxmlformats-officedocument.extended-properties+xml",
        "officeDocument/2006/relationships/extended-properties", app);
    writeCustom(KMetaImporter(more).section(1), package, root);
    writePreview(first.values.value(Preview).bytes, package, root);
}

}

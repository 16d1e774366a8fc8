/*
 * Reads, replaces and creates the file that lies behind a shape's picture, which is kept in the
 * shape's raw parts. One part holds the markup, and the relation id in its oleObj leads to a
 * second part with the file or the address of a linked one. Reading goes from the markup to that
 * part and, where it is a compound file, on to the stream inside. Replacing takes the same path
 * and writes the result back under the old part name. Creating appends the markup, the content and
 * the picture to the frame's parts.
 */
#include "vyn/io/objects/embedded_file.h"

#include "core/base/compound_file.h"
#include "core/drawing/fill.h"
#include "core/drawing/shape.h"
#include "core/markup/xml_reader.h"
#include "core/markup/xml_writer.h"
#include "core/store/raw_parts.h"

#include <QFileInfo>
#include <QMimeDatabase>
#include <QUrl>
#include <QtEndian>

using namespace xml::literals;
using drawing::AbstractShape;
using zav::RawParts;

namespace {

// Owners of parts: the markup belongs to "graphicData", and what its relation rId1 leads to
// belongs to "graphicData#rId1".
constexpr char kPlace[] = "graphicData", kObjects[] = "http://schemas.openxmlformats.org/presentationml/2006/ole",
               kRelation[] = "http://schemas.openxmlformats.org/officeDocument/2006/relationships/";

/// Files that others know as parts of a package. All else is wrapped.
constexpr struct {
    // Used from both ends: embedFile() looks up the suffix of a file's name, findFile() the
    // program that the markup states.
    const char *suffix, *program, *contentType, *part;
} kPackages[] = {
    { "xlsx", "Excel.Sheet.12", "application/vnd.openxmlformats-officedocument.spreadsheetml.sheet", "Microsoft_Excel_Sheet" },
    { "docx", "Word.Document.12", "application/vnd.openxmlformats-officedocument.wordprocessingml.document", "Microsoft_Word_Document" },
    { "pptx", "PowerPoint.Show.12", "application/vnd.openxmlformats-officedocument.presentationml.presentation",
        "Microsoft_PowerPoint_Presentation" },
};

/// Programs whose files are compound files themselves, by the stream that holds the document.
constexpr struct {
    const char *stream, *suffix;
} kDocuments[] = { { "Workbook", "xls" }, { "Book", "xls" }, { "WordDocument", "doc" }, { "PowerPoint Document", "ppt" } };

// The control character in front belongs to the stream's name.
constexpr char kAnyFile[] = "\1Ole10Native";

// A stream without data counts as an empty one, so callers need no check for null.
QByteArray bytesOf(const StorageEntry &stream) { return stream.data ? gblBytes(stream.data.get()) : QByteArray(); }

// The result points into raw and holds only as long as its parts stay as they are.
const RawParts::Part *markupOf(const RawParts &raw)
{
    for (const RawParts::Part &part : raw.parts()) {
        if (part.owner == QLatin1String(kPlace) && part.name == QLatin1String(kObjects))
            return &part;
    }
    return nullptr;
}

struct Object {
    QString relation, program;
};

// Searches depth first and takes the first oleObj that has a relation id, however deep it lies, so
// alternatives around the object don't matter. One without an id is passed over, and the search
// goes on behind it.
Object findObject(xml::Reader &reader)
{
    for (xml::Children child(reader); child.next();) {
        const Object found = reader.name() == "oleObj"_x ? Object { reader.relation("id"_x), reader.string("progId"_x) } : findObject(reader);
        if (!found.relation.isEmpty())
            return found;
    }
    return {};
}

/// The part that holds the file, or the address of a linked one.
const RawParts::Part *contentOf(const RawParts &raw, QString *program)
{
    const RawParts::Part *markup = markupOf(raw);
    // Without markup the reader gets no bytes, and the check of markup below comes before any use
    // of it. In that case program isn't touched.
    xml::Reader reader(markup ? markup->bytes->read() : QByteArray());
    if (!markup || !reader.readRoot())
        return nullptr;
    const Object object = findObject(reader);
    *program = object.program;
    const QString owner = QLatin1String(kPlace) + QLatin1Char('#') + object.relation;
    for (const RawParts::Part &part : raw.parts()) {
        if (part.owner == owner)
            return &part;
    }
    return nullptr;
}

// ---- Any file, wrapped: names, then the size and the bytes

struct Wrapped {
    // The offset of the four bytes that state the file's size. The file itself starts four bytes
    // further on.
    int size = -1; ///< where the number stands; -1: damaged
    QString name;
};

// Finds the size behind fields of varying length. With the name "a.txt", wrapped() puts the label
// at 6 and the path at 12, both with their end 0. The skipped words are at 18, the length 6 of the
// third name at 22, that name at 26, and the size at 22 + 4 + 6 = 32.
Wrapped readWrapped(const QByteArray &stream)
{
    constexpr int Names = 6, SkippedWords = 4;
    const auto textAt = [&](int *at) {
        // A text without an end gives an empty one and moves to the end of the stream, so that the
        // length checks below fail instead of reading on.
        const int end = stream.indexOf('\0', *at);
        const QByteArray text = end < 0 ? QByteArray() : stream.mid(*at, end - *at);
        *at = end < 0 ? stream.size() : end + 1;
        return text;
    };
    int at = Names;
    const QByteArray label = textAt(&at), path = textAt(&at);
    at += SkippedWords;
    if (at + 4 > stream.size())
        return {};
    const auto temporary = qFromLittleEndian<quint32>(stream.constData() + at);
    // Compared as an unsigned number before it becomes an int, since a damaged length such as
    // 0xFFFFFFFF would turn negative. The 8 covers this length and the size behind the name, which
    // findFile() reads unchecked.
    if (temporary > quint32(stream.size()) || at + 8 + int(temporary) > stream.size())
        return {};
    const QString name = QString::fromLocal8Bit(label.isEmpty() ? path : label);
    // Names may be whole paths with either separator: "C:\data/a.txt" becomes "data/a.txt" and
    // then "a.txt".
    return { at + 4 + int(temporary), name.section(QLatin1Char('\\'), -1).section(QLatin1Char('/'), -1) };
}

// The type of the argument decides how many bytes are written, so callers spell it out: quint16(2)
// gives 02 00.
template <class Number> void append(QByteArray &bytes, Number number)
{
    const Number little = qToLittleEndian(number);
    bytes.append(reinterpret_cast<const char *>(&little), sizeof little);
}

// Writes the fields in the order in which readWrapped() skips them; change both together. The
// lengths of names count their end 0, while the number in front of it all doesn't count itself.
// For "a.txt" with three bytes the content has 37 bytes and the stream 41.
QByteArray wrapped(const QString &name, const QByteArray &file)
{
    const QByteArray label = name.toLocal8Bit() + '\0';
    QByteArray content;
    append(content, quint16(2));
    content += label + label;
    append(content, quint16(0));
    append(content, quint16(3)); // a file, not a link
    append(content, quint32(label.size()));
    content += label;
    append(content, quint32(file.size()));
    content += file;
    append(content, quint16(0));
    QByteArray stream;
    append(stream, quint32(content.size()));
    return stream + content;
}

// Makes a compound file with a single stream, which findFile() looks for before all others.
QByteArray wrapper(const QString &name, const QByteArray &file)
{
    StorageEntry root;
    root.isStorage = true;
    root.classId = guidFromText("0003000C-0000-0000-C000-000000000046");
    const auto stream = std::make_shared<StorageEntry>();
    stream->name = QLatin1String(kAnyFile);
    stream->data = shareBlock(gblFromBytes(wrapped(name, file)));
    root.insert(stream);
    return writeCompoundFile(root);
}

/// What lies in a compound file, and where.
struct Found {
    // Empty when the kind of the document wasn't recognized. A name without a stream stands for
    // the whole compound file.
    QString name;
    std::shared_ptr<StorageEntry> stream; ///< null: the compound file itself is the document
    int start = 0, size = 0;
};

// Goes from the surest sign to the weakest: the wrapped file, a stream known by name, a package
// whose kind the program tells, and last the content's own bytes. A damaged wrapping ends the
// search with nothing found.
Found findFile(const StorageEntry &root, const QString &program)
{
    if (const auto stream = root.find(QLatin1String(kAnyFile))) {
        const QByteArray bytes = bytesOf(*stream);
        const Wrapped file = readWrapped(bytes);
        if (file.size < 0)
            return {};
        const auto size = qFromLittleEndian<quint32>(bytes.constData() + file.size);
        const int start = file.size + 4;
        // The stated size is cut to what is there. If a stream of 41 bytes with its file at 36
        // claims 100, the result is 5.
        return { file.name, stream, start, int(std::min<quint32>(size, quint32(bytes.size() - start))) };
    }
    for (const auto &document : kDocuments) {
        if (root.find(QLatin1String(document.stream)))
            return { QLatin1String("object.") + QLatin1String(document.suffix), nullptr };
    }
    // Needs both the stream and a suffix, as a name without an ending wouldn't tell what can open
    // the file.
    const auto whole = [&](const char *name, const QString &suffix) -> Found {
        const auto stream = root.find(QLatin1String(name));
        return !stream || suffix.isEmpty() ? Found() : Found { QLatin1String("object.") + suffix, stream, 0, bytesOf(*stream).size() };
    };
    for (const auto &package : kPackages) {
        // Only the text before the first dot counts, so "Excel.Chart.8" is taken for an xlsx as
        // well. The first row that fits decides, even if there is no such stream.
        if (program.section(QLatin1Char('.'), 0, 0) == QString::fromLatin1(package.program).section(QLatin1Char('.'), 0, 0))
            return whole("Package", QLatin1String(package.suffix));
    }
    const auto contents = root.find(QStringLiteral("CONTENTS"));
    return whole("CONTENTS", contents ? QMimeDatabase().mimeTypeForData(bytesOf(*contents)).preferredSuffix() : QString());
}

}

// Takes null. Controls are left out even where they are stored as objects.
bool hasEmbeddedFile(const AbstractShape *shape) { return shape && !shape->control() && shape->isOleObjectShape(); }

// The shape must not be null. The result is empty when no content is found. It has bytes but no
// name when a compound file holds nothing that findFile() knows.
EmbeddedFile embeddedFile(const AbstractShape *shape)
{
    QString program;
    const RawParts::Part *part = contentOf(shape->rawParts(), &program);
    if (!part)
        return {};
    const QByteArray bytes = part->bytes->read();
    // Links have no content type, which is how embedFile() writes them.
    if (part->contentType.isEmpty()) {
        const QString address = QString::fromUtf8(bytes).section(QLatin1Char('!'), 0, 0);
        const QUrl url(address);
        return { url.isLocalFile() ? url.toLocalFile() : address, {}, true };
    }
    if (!isCompoundFile(bytes))
        return { part->bytes->name().section(QLatin1Char('/'), -1), bytes };
    const auto root = readCompoundFile(bytes);
    const Found found = root ? findFile(*root, program) : Found();
    return { found.name, found.stream ? bytesOf(*found.stream).mid(found.start, found.size) : bytes };
}

// Fails for linked files and for shapes without content. The name of the file and everything else
// in its storage stay.
HRESULT replaceEmbeddedFile(AbstractShape *shape, const QByteArray &bytes)
{
    // This copy keeps part valid, and the loop below finds the part again by its address in it.
    RawParts raw = shape->rawParts();
    QString program;
    const RawParts::Part *part = contentOf(raw, &program);
    if (!part || part->contentType.isEmpty())
        return E_FAIL;
    QByteArray content = bytes;
    const QByteArray old = part->bytes->read();
    if (const auto root = isCompoundFile(old) ? readCompoundFile(old) : nullptr) {
        const Found found = findFile(*root, program);
        if (found.stream) {
            const bool isWrapped = found.stream->name == QLatin1String(kAnyFile);
            // A wrapped file has its length in front, so the whole stream is built anew. The
            // stream is shared with root, which is why writing root includes the change.
            found.stream->data = shareBlock(gblFromBytes(isWrapped ? wrapped(found.name, bytes) : bytes));
            content = writeCompoundFile(*root);
        }
    }
    // The order of the parts is that of the relationships.
    RawParts changed;
    for (const RawParts::Part &each : raw.parts()) {
        RawParts::Part copy = each;
        if (&each == part)
            copy.bytes = zbase::byteSource(content, each.bytes->name());
        changed.append(copy);
    }
    shape->setRawParts(changed);
    return S_OK;
}

// The frame must already show a picture with a blip, whose bytes become the second relation. The
// new parts are gathered in a copy and set at once at the end.
void embedFile(AbstractShape *frame, const EmbeddedFile &file)
{
    const IKBlipAtom *picture = frame->picture().blip().blipAtom();
    const QString suffix = QFileInfo(file.name).suffix().toLower();
    const auto *const known = std::find_if(
        std::begin(kPackages), std::end(kPackages), [&](const auto &row) { return suffix == QLatin1String(row.suffix); });
    // The ending alone isn't enough: packages are ZIP files and start with "PK". An xlsx that
    // doesn't is wrapped like any other file.
    const bool isPackage = known != std::end(kPackages) && file.bytes.startsWith("PK");
    // These attributes take whole numbers, so fractions are cut off.
    const auto number = [](double value) { return int64_t(value); };

    xml::Writer out;
    out.start("a:graphicData")
        .attribute("xmlns:a", "http://schemas.openxmlformats.org/drawingml/2006/main")
        .attribute("xmlns:p", "http://schemas.openxmlformats.org/presentationml/2006/main")
        .attribute("xmlns:r", "http://schemas.openxmlformats.org/officeDocument/2006/relationships")
        .attribute("uri", kObjects);
    // The ids rId1 here and rId2 at the blip must match the relations appended below.
    out.start("p:oleObj").attribute("name", QFileInfo(file.name).fileName()).attribute("showAsIcon", true).attribute("r:id", "rId1");
    out.attribute("imgW", number(frame->extents().width())).attribute("imgH", number(frame->extents().height()));
    out.attribute("progId", isPackage ? known->program : "Package");
    if (file.isLinked)
        out.empty("p:link").attribute("updateAutomatic", true);
    else
        out.empty("p:embed");
    out.start("p:pic");
    out.start("p:nvPicPr");
    constexpr int Others = 1 << 16; // ids that the page's shapes don't reach
    out.empty("p:cNvPr").attribute("id", int(frame->id()) + Others).attribute("name", "");
    out.empty("p:cNvPicPr");
    out.empty("p:nvPr");
    out.end();
    out.start("p:blipFill");
    out.empty("a:blip").attribute("r:embed", "rId2");
    out.start("a:stretch");
    out.empty("a:fillRect");
    out.end();
    out.end();
    out.start("p:spPr");
    out.start("a:xfrm");
    out.empty("a:off").attribute("x", number(frame->offset().x())).attribute("y", number(frame->offset().y()));
    out.empty("a:ext").attribute("cx", number(frame->extents().width())).attribute("cy", number(frame->extents().height()));
    out.end();
    out.start("a:prstGeom").attribute("prst", "rect");
    out.empty("a:avLst");

    // The markup is stored as a fragment, so the XML declaration up to "?>" is cut off.
    const QByteArray page = out.finish(), markup = page.mid(page.indexOf("?>") + 2).trimmed();
    RawParts raw = frame->rawParts();
    const auto relation = [&](const char *id, const char *type, const QString &contentType, const zbase::ByteSourcePtr &bytes) {
        raw.append({ QLatin1String(kPlace) + QLatin1Char('#') + QLatin1String(id), QLatin1String(kRelation) + QLatin1String(type), contentType, bytes });
    };
    raw.append({ QLatin1String(kPlace), QLatin1String(kObjects), {}, zbase::byteSource(markup) });
    // The empty content type marks the part as a link for embeddedFile() and
    // replaceEmbeddedFile().
    if (file.isLinked)
        relation("rId1", "oleObject", {}, zbase::byteSource(QUrl::fromLocalFile(file.name).toEncoded()));
    else if (isPackage)
        relation("rId1", "package", QLatin1String(known->contentType),
            zbase::byteSource(file.bytes, QStringLiteral("ppt/embeddings/%1.%2").arg(QLatin1String(known->part), suffix)));
    else
        relation("rId1", "oleObject", QStringLiteral("application/vnd.openxmlformats-officedocument.oleObject"),
            zbase::byteSource(wrapper(QFileInfo(file.name).fileName(), file.bytes), QStringLiteral("ppt/embeddings/oleObject1.bin")));
    relation("rId2", "image", QStringLiteral("image/png"), zbase::byteSource(picture->source()->read(), QStringLiteral("ppt/media/image1.png")));
    frame->setRawParts(raw);
}

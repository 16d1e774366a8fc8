/*
 * Handles objects of other programs on a slide: their file or link, their name, and the picture
 * shown for them. All state lies in the shape's raw parts, where the markup's relation id leads to
 * the part with the content. Methods call read() for a fresh look at these parts, and changes
 * build a new list and set it on the shape. Changes to the markup go through edit(), and new
 * pictures through SetPresentationPicture() and showPicture(), which keep shape and markup in
 * step. Findings that need a storage to be parsed are remembered by the source of their bytes.
 */
#include "vyn/io/objects/ole_object.h"

#include "core/base/class_table.h"
#include "core/base/compound_file.h"
#include "core/base/found_out.h"
#include "core/base/little_endian.h"
#include "core/base/link_address.h"
#include "core/base/outside_name.h"
#include "core/chart/markup_node.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/fill.h"
#include "core/drawing/shape.h"
#include "core/markup/xml_reader.h"
#include "core/paint/variant_image.h"
#include "core/store/raw_parts.h"
#include "vyn/io/objects/object_sign.h"

#include <QBuffer>
#include <QFileInfo>
#include <QMimeDatabase>
#include <QRegularExpression>
#include <QUrl>
#include <QtEndian>

using chart::Node;
using drawing::AbstractShape;
using zav::RawParts;

namespace {

// The markup's part has the owner "graphicData"; parts it refers to have "graphicData#" and the
// relation id.
constexpr char kPlace[] = "graphicData", kObjects[] = "http://schemas.openxmlformats.org/presentationml/2006/ole",
               kRelation[] = "http://schemas.openxmlformats.org/officeDocument/2006/relationships/";

/// Files that others know as parts of a package. All else is wrapped.
constexpr struct {
    // embed() looks up the suffix, findFile() the program. Where only the program's first word
    // fits, the first row wins, so pptx must stand before sldx and sldm.
    const char *suffix, *program, *contentType, *part;
} kPackages[] = {
    { "xlsx", "Excel.Sheet.12", "application/vnd.openxmlformats-officedocument.spreadsheetml.sheet", "Microsoft_Excel_Sheet" },
    { "docx", "Word.Document.12", "application/vnd.openxmlformats-officedocument.wordprocessingml.document", "Microsoft_Word_Document" },
    { "pptx", "PowerPoint.Show.12", "application/vnd.openxmlformats-officedocument.presentationml.presentation",
        "Microsoft_PowerPoint_Presentation" },
    { "sldx", "PowerPoint.Slide.12", "application/vnd.openxmlformats-officedocument.presentationml.slide", "Microsoft_PowerPoint_Slide" },
    { "sldm", "PowerPoint.SlideMacroEnabled.12", "application/vnd.ms-powerpoint.slide.macroEnabled.12",
        "Microsoft_PowerPoint_Macro-Enabled_Slide" },
};

/// Programs whose files are compound files themselves, by the stream that holds the document.
constexpr struct {
    const char *stream, *suffix;
} kDocuments[] = { { "Workbook", "xls" }, { "Book", "xls" }, { "WordDocument", "doc" }, { "PowerPoint Document", "ppt" } };

// The control character in front belongs to the stream's name.
constexpr char kAnyFile[] = "\1Ole10Native";

// A stream whose data is null counts as empty.
QByteArray bytesOf(const StorageEntry &stream) { return stream.data ? gblBytes(stream.data.get()) : QByteArray(); }

bool isMarkup(const RawParts::Part &part)
{
    return part.owner == QLatin1String(kPlace) && part.name == QLatin1String(kObjects);
}

// With an empty relation this is the start that the owners of all related parts share, as edit()
// uses it.
QString ownerOf(const QString &relation) { return QLatin1String(kPlace) + QLatin1Char('#') + relation; }

// ---- Any file, wrapped: names, then the size and the bytes

struct Wrapped {
    // The offset of the stated size; the file's bytes start four further on.
    int size = -1; ///< where the number stands; -1: damaged
    QString name;
};

// Steps over names of varying length to the size of the file. The 6 in front are the total length
// and one word; behind the first two names come two more words, then a third name with its length
// before it. For "a.txt" from wrapped() that length is at 22 and the size at 22 + 4 + 6 = 32.
Wrapped readWrapped(const QByteArray &stream)
{
    constexpr int Names = 6, SkippedWords = 4;
    const auto textAt = [&](int *at) {
        // Without an end the text is empty and the position moves to the end of the stream, which
        // makes the checks below fail.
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
    // Checked unsigned first, as a huge length would become a negative int. The 8 covers this
    // length and the size behind the name, which findFile() reads without another check.
    if (temporary > quint32(stream.size()) || at + 8 + int(temporary) > stream.size())
        return {};
    const QString name = QString::fromLocal8Bit(label.isEmpty() ? path : label);
    // Keeps what follows the last separator of either kind, so "C:\data/a.txt" becomes "a.txt".
    return { at + 4 + int(temporary), name.section(QLatin1Char('\\'), -1).section(QLatin1Char('/'), -1) };
}

// The counterpart of readWrapped(): the order and widths of the fields must agree. Lengths of
// names include their end 0, and the total in front leaves itself out. The name "a.txt" with three
// bytes of file gives a total of 37 in a stream of 41 bytes.
QByteArray wrapped(const QString &name, const QByteArray &file)
{
    const QByteArray label = name.toLocal8Bit() + '\0';
    QByteArray content;
    appendLittle(content, quint16(2));
    content += label + label;
    appendLittle(content, quint16(0));
    appendLittle(content, quint16(3)); // a file, not a link
    appendLittle(content, quint32(label.size()));
    content += label;
    appendLittle(content, quint32(file.size()));
    content += file;
    appendLittle(content, quint16(0));
    QByteArray stream;
    appendLittle(stream, quint32(content.size()));
    return stream + content;
}

// A compound file around one stream, for files that are neither a package nor a document storage.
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
    // Empty when nothing was recognized, which tells that case from a compound file that is itself
    // the document.
    QString name;
    std::shared_ptr<StorageEntry> stream; ///< null: the compound file itself is the document
    int start = 0, size = 0;
};

/// Of a compound file that is the document itself; null for others.
const char *suffixOf(const StorageEntry &root)
{
    // The table's order decides where a file has streams of more than one row.
    const auto *const found = std::find_if(std::begin(kDocuments), std::end(kDocuments), [&](const auto &document) { return root.find(QLatin1String(document.stream)); });
    return found == std::end(kDocuments) ? nullptr : found->suffix;
}

/// Whether it is one of the streams that findFile() knows.
bool holdsDocument(const StorageEntry &stream)
{
    // Names in compound files don't differ by case, so neither does this comparison.
    const auto isCalled = [&stream](const char *name) { return stream.name.compare(QLatin1String(name), Qt::CaseInsensitive) == 0; };
    return isCalled(kAnyFile) || isCalled("Package") || isCalled("CONTENTS")
        || std::any_of(std::begin(kDocuments), std::end(kDocuments), [&](const auto &document) { return isCalled(document.stream); });
}

// Looks for a wrapped file first, then for streams that make the storage itself a document, then
// for a package, whose kind only the program tells, and last guesses from the content. A wrapping
// that is damaged ends the search without a result.
Found findFile(const StorageEntry &root, const QString &program)
{
    if (const auto stream = root.find(QLatin1String(kAnyFile))) {
        const QByteArray bytes = bytesOf(*stream);
        const Wrapped file = readWrapped(bytes);
        if (file.size < 0)
            return {};
        const auto size = qFromLittleEndian<quint32>(bytes.constData() + file.size);
        const int start = file.size + 4;
        // Never more than what is there. This also holds for the shortened stream of storageOf(),
        // so with that only the name is of use, not the size.
        return { file.name, stream, start, int(std::min<quint32>(size, quint32(bytes.size() - start))) };
    }
    if (const char *suffix = suffixOf(root))
        return { QLatin1String("object.") + QLatin1String(suffix), nullptr };
    // Gives nothing without a suffix, since the name must tell what can open the file.
    const auto whole = [&](const char *name, const QString &suffix) -> Found {
        const auto stream = root.find(QLatin1String(name));
        return !stream || suffix.isEmpty() ? Found() : Found { QLatin1String("object.") + suffix, stream, 0, bytesOf(*stream).size() };
    };
    // The very kind, else one of the same program.
    for (const int parts : { 1, 0 }) {
        // The first pass compares two words, the second only one. "PowerPoint.Slide.8" finds sldx
        // in the first; "PowerPoint.Template.12" fits no row there and gets pptx in the second.
        for (const auto &package : kPackages) {
            if (program.section(QLatin1Char('.'), 0, parts) == QString::fromLatin1(package.program).section(QLatin1Char('.'), 0, parts))
                return whole("Package", QLatin1String(package.suffix));
        }
    }
    // Here the program is of no help, so the type is told by the bytes. If it has no usual ending,
    // nothing is found.
    const auto contents = root.find(QStringLiteral("CONTENTS"));
    return whole("CONTENTS", contents ? QMimeDatabase().mimeTypeForData(bytesOf(*contents)).preferredSuffix() : QString());
}

/// What lies around the file, which may be as long as a film: of that only the start, where its name stands.
std::shared_ptr<StorageEntry> storageOf(const RawParts::Part *content)
{
    // Enough for the names in front of the file, which are all that callers of this function need
    // from that stream.
    constexpr int64_t Start = 1 << 16;
    QByteArray bytes = content && !content->isLink ? content->bytes->read() : QByteArray();
    QBuffer file(&bytes);
    const bool isCompound = isCompoundFile(bytes) && file.open(QIODevice::ReadOnly);
    const auto root = isCompound ? readCompoundFile(&file, QLatin1String(kAnyFile)) : nullptr;
    const auto stream = root ? root->find(QLatin1String(kAnyFile)) : nullptr;
    // Either there is no wrapped file or its data was read along. Otherwise the stream only tells
    // the places of its pieces in the file.
    if (!stream || stream->data)
        return root;
    QByteArray start;
    // The pieces are joined until the limit is reached: of two with 40000 bytes, the second gives
    // 25536, and later ones give nothing.
    for (const auto &[at, size] : stream->places)
        start += bytes.mid(int(at), int(std::min(size, Start - start.size())));
    stream->data = shareBlock(gblFromBytes(start));
    return root;
}

/// Of the file that a stored link leads to; none when the link doesn't tell.
CLSID classOfSource(const QByteArray &link)
{
    constexpr uint32_t Version = 0x02000001, IsLink = 0x1001, HasClass = 0xFFFFFFFF;
    constexpr int Reserved = 12, FirstName = 16, Names = 3;
    // Reading past the end gives 0, so a link that is cut short fails the checks instead of
    // needing its own.
    const auto number = [&link](qint64 at) { return at + 4 <= link.size() ? qFromLittleEndian<quint32>(link.constData() + at) : 0; };
    // A storage without the link flag, such as the one storedObject() writes, has no source and
    // gives the zero class.
    if (number(0) != Version || !(number(4) & IsLink) || number(Reserved))
        return {};
    qint64 at = FirstName;
    // With sizes of 0, 0 and 40 the position goes from 16 to 20, 24 and 64. There the mark must
    // stand, with the class behind it at 68. The position has 64 bits because damaged sizes could
    // overflow an int.
    for (int i = 0; i < Names; ++i)
        at += number(at) ? number(at) : 4; // the size counts itself, but for empty names
    CLSID id {};
    if (number(at) == HasClass && at + 4 + qint64(sizeof id) <= link.size())
        memcpy(&id, link.constData() + at + 4, sizeof id);
    return id;
}

/// Of a linked file. A plain "!" parts it from the part that is shown, so those of its name are encoded.
QByteArray addressOf(const QString &file, const QString &item)
{
    // A scheme of one letter is a drive, as in "C:/a.xlsx", so it is treated as a local path.
    // Relative paths are only encoded and stay relative: "my data/a.xlsx" becomes
    // "my%20data/a.xlsx".
    const QString scheme = QUrl(file).scheme();
    QByteArray address = scheme.size() > 1 ? file.toUtf8()
        : scheme.isEmpty() && QFileInfo(file).isRelative() ? QUrl::toPercentEncoding(file, "/")
                                                           : QUrl::fromLocalFile(file).toEncoded();
    // File "a!b.xlsx" with item "Sheet1!R1C1" becomes "a%21b.xlsx!Sheet1!R1C1". file() parts it at
    // the first "!", so the item may contain more of them.
    address.replace('!', "%21");
    return item.isEmpty() ? address : address + '!' + item.toUtf8();
}

/// The element that shows it.
std::unique_ptr<Node> pictureElement(const AbstractShape *frame, const QString &relation)
{
    constexpr int Others = 1 << 16; // ids that the page's shapes don't reach
    // An element with two whole numbers; fractions of EMU are cut off.
    const auto pair = [](const char *element, const char *x, double first, const char *y, double second) {
        auto node = std::make_unique<Node>(element);
        node->setAttribute(x, QString::number(qint64(first)));
        node->setAttribute(y, QString::number(qint64(second)));
        return node;
    };
    // The format prescribes the order of these children: names, fill, then look.
    auto picture = std::make_unique<Node>("p:pic");
    Node *names = picture->add("p:nvPicPr");
    names->add("p:cNvPr")->setAttribute("id", QString::number(int(frame->id()) + Others));
    names->find("p:cNvPr")->setAttribute("name", "");
    names->add("p:cNvPicPr");
    names->add("p:nvPr");
    Node *fill = picture->add("p:blipFill");
    fill->add("a:blip")->setAttribute("r:embed", relation);
    fill->add("a:stretch")->add("a:fillRect");
    Node *look = picture->add("p:spPr"), *place = look->add("a:xfrm");
    place->put(pair("a:off", "x", frame->offset().x(), "y", frame->offset().y()));
    place->put(pair("a:ext", "cx", frame->extents().width(), "cy", frame->extents().height()));
    look->add("a:prstGeom")->setAttribute("prst", "rect");
    look->find("a:prstGeom")->add("a:avLst");
    return picture;
}

/// Programs write a document with their usual class. What was a slide stays one, and no whole show.
QByteArray withClassOf(const StorageEntry &old, const QByteArray &document)
{
    constexpr char kClass[] = "\1CompObj";
    const auto now = isCompoundFile(document) ? readCompoundFile(document) : nullptr;
    // Leaves the document alone if it is no compound file, if the old one had no class or was no
    // known document, or if the kinds differ, say doc for xls. qstrcmp() takes null, so a new
    // storage of unknown kind counts as different too.
    if (!now || old.classId == CLSID {} || !suffixOf(old) || qstrcmp(suffixOf(old), suffixOf(*now)))
        return document;
    now->classId = old.classId;
    // This stream goes along only where the new document has none of its own.
    const auto stated = old.find(QLatin1String(kClass));
    if (stated && !now->find(QLatin1String(kClass)))
        now->insert(stated);
    return writeCompoundFile(*now);
}

/// Of how a slide fills its frame: pixels and other programs' units round.
bool isSameForm(const QSizeF &a, const QSizeF &b)
{
    constexpr double Rounding = 0.01;
    // Compares the two proportions by their quotient. For 400 by 300 and 800 by 601 it is about
    // 1.0017, which counts as the same. Heights and widths must not be zero.
    return std::abs(a.width() * b.height() / (a.height() * b.width()) - 1) < Rounding;
}

/// EMU.
QSizeF naturalSize(const QImage &picture)
{
    // A picture of 378 pixels at 3780 to the meter is 0.1 m wide, which gives 3600000. A density
    // of 0 counts as 1 to avoid dividing by it.
    constexpr double PerMeter = 36000000;
    return { picture.width() * PerMeter / qMax(1, picture.dotsPerMeterX()), picture.height() * PerMeter / qMax(1, picture.dotsPerMeterY()) };
}

/// With clear pixels to its right and below, for that size (EMU): what got shorter isn't enlarged.
QImage withRoom(const QImage &picture, const QSizeF &size)
{
    constexpr int Most = 4000; // pixels
    const QSizeF natural = naturalSize(picture);
    // Turns the wanted size into pixels at the picture's own density: 100 pixels that measure
    // 1000000 become 150 for 1500000. The limit holds for the added room alone, as expandedTo()
    // below never cuts the picture.
    const QSize room(qRound(qMin<double>(Most, picture.width() * size.width() / natural.width())),
        qRound(qMin<double>(Most, picture.height() * size.height() / natural.height())));
    // copy() fills what lies outside the picture with zeros, which are clear only in a format with
    // alpha, hence the conversion.
    return picture.convertToFormat(QImage::Format_ARGB32).copy(QRect(QPoint(), picture.size().expandedTo(room)));
}

}

/// Newer files tell an object twice: with a drawing for older programs, and with a picture of its own.
static std::unique_ptr<Node> readFrame(const QByteArray &markup)
{
    xml::Reader reader(markup);
    return reader.readRoot() ? Node::parse(reader.withoutAlternatives()) : nullptr;
}

// A view of the shape's parts as they are now. The content points into them, so it must not be
// used after the next setRawParts().
struct KVynOleCoreObject::Markup {
    std::shared_ptr<const Node> object; ///< null when it is broken
    const RawParts::Part *content = nullptr; ///< the part that holds the file, or the address of a linked one
};

KVynOleCoreObject::KVynOleCoreObject(AbstractShape *shape)
    : m_shape(shape)
{
}

// Takes null. Controls may be stored as objects too, but they are handled elsewhere.
bool KVynOleCoreObject::isObject(const AbstractShape *shape)
{
    return shape && !shape->control() && shape->isOleObjectShape();
}

// Takes the object from the markup, then looks for the part that its relation id names. Either may
// be missing, so callers check both.
KVynOleCoreObject::Markup KVynOleCoreObject::read() const
{
    Markup markup;
    const std::vector<RawParts::Part> &parts = m_shape->rawParts().parts();
    const auto own = std::find_if(parts.begin(), parts.end(), isMarkup);
    // Shared by all objects of a thread and found by the source of the bytes. Changed markup must
    // therefore come with a new source, as edit() gives it.
    static thread_local zbase::FoundOut<std::shared_ptr<const Node>> known;
    if (own != parts.end()) {
        markup.object = known.of(own->bytes, [&]() -> std::shared_ptr<const Node> {
            const auto root = readFrame(own->bytes->read());
            const Node *object = root ? root->find("p:oleObj") : nullptr;
            // The clone outlives the tree it was read from, which ends with this function.
            return object ? object->clone() : nullptr;
        });
    }
    const QString owner = markup.object ? ownerOf(markup.object->attribute("r:id")) : QString();
    for (const RawParts::Part &part : parts) {
        // The loop runs to the end, so the last part that fits is taken.
        if (part.owner == owner && !part.name.endsWith(QLatin1String("/hyperlink"))) // those stay as they are where a copy is pasted
            markup.content = &part;
    }
    return markup;
}

/// What is changed is told once from then on.
void KVynOleCoreObject::edit(const std::function<void(Node &)> &changeObject)
{
    const Markup markup = read();
    // Broken markup is left as it is, and the caller isn't told.
    if (!markup.object)
        return;
    // The object from read() is shared with later readers, so the change is made on a copy.
    std::unique_ptr<Node> object = markup.object->clone();
    changeObject(*object);
    // Tells the parts with a file or an address from pictures and others that belong to the
    // markup.
    const auto isContent = [](const RawParts::Part &part) {
        return part.owner.startsWith(ownerOf({})) && (part.name.endsWith(QLatin1String("/package")) || part.name.endsWith(QLatin1String("/oleObject")));
    };
    RawParts changed;
    for (RawParts::Part part : m_shape->rawParts().parts()) {
        // Alternatives in the markup may each have had their own content. Only the one that read()
        // chose stays, as the others are dropped from the markup below.
        if (isContent(part) && markup.content && part.owner != markup.content->owner)
            continue; // of another form
        // Moving the object out leaves null, so only the first markup part gets it.
        if (object && isMarkup(part)) {
            const auto root = readFrame(part.bytes->read()); // is there, as it was for the object
            // The frame is emptied first, so that the changed object replaces all alternatives
            // instead of standing beside them.
            root->clear();
            root->put(std::move(object));
            part.bytes = zbase::byteSource(root->toFragment());
        }
        changed.append(part);
    }
    m_shape->setRawParts(changed);
}

bool KVynOleCoreObject::isLinked() const
{
    const Markup markup = read();
    return markup.content && markup.content->isLink;
}

bool KVynOleCoreObject::isIcon() const
{
    const Markup markup = read();
    const QString icon = markup.object ? markup.object->attribute("showAsIcon") : QString();
    // Any value settles it, even "0". That is why SetContentDisplay() writes "0" rather than
    // removing the attribute.
    if (!icon.isEmpty())
        return icon == QLatin1String("1") || icon == QLatin1String("true");
    // Some programs only note it beside the data.
    constexpr int AsIcon = 0x40;
    static thread_local zbase::FoundOut<bool> known;
    return markup.content && known.of(markup.content->bytes, [&] {
        const auto root = storageOf(markup.content);
        const auto info = root ? root->find(QStringLiteral("\3ObjInfo")) : nullptr;
        const QByteArray flags = info ? bytesOf(*info) : QByteArray();
        // The bit is in the first byte: 0x41 means an icon, 0x01 doesn't. Without this stream the
        // object counts as shown by its content.
        return flags.size() >= 2 && flags[0] & AsIcon;
    });
}

QString KVynOleCoreObject::progId() const
{
    const Markup markup = read();
    const QString named = markup.object ? markup.object->attribute("progId") : QString();
    // The name in the markup goes first. For a link there is no storage to ask, so the answer may
    // be empty.
    if (!named.isEmpty() || !markup.content || markup.content->isLink)
        return named;
    static const CLSID link = guidFromText("00000300-0000-0000-C000-000000000046");
    static thread_local zbase::FoundOut<QString> known;
    return known.of(markup.content->bytes, [&] {
        const auto root = storageOf(markup.content);
        // A storage of the link class says nothing of the program itself; the class of its source
        // stands in the stream "\1Ole".
        const auto source = root && root->classId == link ? root->find(QStringLiteral("\1Ole")) : nullptr;
        const CLSID stated = source ? classOfSource(bytesOf(*source)) : CLSID {};
        // If the link doesn't tell its source, the class of the storage is looked up instead. A
        // class missing from the table gives an empty name.
        const zbase::KClassTable::Row *row = root ? zbase::KClassTable::instance().find(stated == CLSID {} ? root->classId : stated) : nullptr;
        return row ? row->progId : QString();
    });
}

// For a link the result is the path or address and the item, without bytes. A package is returned
// as it is, named after its part. From a compound file comes the stream found in it, or all of it
// where it is the document or nothing was recognized.
EmbeddedFile KVynOleCoreObject::file() const
{
    const Markup markup = read();
    if (!markup.content)
        return {};
    const QByteArray bytes = markup.content->bytes->read();
    if (markup.content->isLink) {
        const QString all = QString::fromUtf8(bytes), address = all.section(QLatin1Char('!'), 0, 0);
        const QUrl url(address);
        // Undoes addressOf(): file addresses become paths, and relative ones lose their encoding.
        // Addresses with another scheme, and those that isExactLink() accepts, stay as stored.
        const QString name = isExactLink(address) ? address : url.isLocalFile() ? url.toLocalFile() : url.scheme().isEmpty() ? QUrl::fromPercentEncoding(address.toUtf8()) : address;
        // Everything behind the first "!" is the item, further signs included.
        return { name, {}, true, all.section(QLatin1Char('!'), 1) };
    }
    if (!isCompoundFile(bytes))
        return { nameFromOutside(markup.content->bytes->name()), bytes };
    const auto root = readCompoundFile(bytes);
    const Found found = root ? findFile(*root, markup.object->attribute("progId")) : Found();
    return { nameFromOutside(found.name), found.stream ? bytesOf(*found.stream).mid(found.start, found.size) : bytes };
}

// Gets the name without taking the file out, as storageOf() reads only the start of a wrapped one.
QString KVynOleCoreObject::fileName() const
{
    struct Known {
        // Weak, so that remembering the name doesn't keep a long file in memory.
        std::weak_ptr<const zbase::ByteSource> content;
        QString program, name;
    };
    static Known last;
    const Markup markup = read();
    if (!markup.content)
        return {};
    const QString program = markup.object->attribute("progId");
    // The program is part of the comparison because findFile() derives the ending of a package
    // from it.
    if (last.content.lock() != markup.content->bytes || last.program != program) {
        const auto root = storageOf(markup.content);
        // Content that is no compound file has no root, and file() names it after its part.
        last = { markup.content->bytes, program, root ? nameFromOutside(findFile(*root, program).name) : file().name };
    }
    return last.name;
}

// For a linked object these are the bytes of its address, not of a file.
zbase::ByteSourcePtr KVynOleCoreObject::content() const
{
    const Markup markup = read();
    return markup.content ? markup.content->bytes : nullptr;
}

// Gives the object as a compound file. Packages are put into one under their program's class;
// links and missing content give nothing.
QByteArray KVynOleCoreObject::storage() const
{
    const Markup markup = read();
    const QByteArray bytes = markup.content && !markup.content->isLink ? markup.content->bytes->read() : QByteArray();
    return bytes.isEmpty() || isCompoundFile(bytes) ? bytes : storedObject(bytes, progId());
}

QByteArray storedObject(const QByteArray &file, const QString &progId, const QByteArray &chart)
{
    const zbase::KClassTable::Row *known = zbase::KClassTable::instance().findProgId(progId);
    StorageEntry root;
    root.isStorage = true;
    // A program that the table doesn't know leaves the class zero.
    root.classId = known ? known->id : CLSID {};
    const auto add = [&root](const char *name, const QByteArray &bytes) {
        const auto stream = std::make_shared<StorageEntry>();
        stream->name = QLatin1String(name);
        stream->data = shareBlock(gblFromBytes(bytes));
        root.insert(stream);
    };
    add("Package", file);
    // Other programs take a storage without this for a picture, and drop the file.
    constexpr uint32_t embedded[] = { 0x02000001, 0, 0, 0, 0 };
    // The five words carry the version that classOfSource() expects, but not its link flag, so the
    // object reads as embedded.
    add("\1Ole", QByteArray(reinterpret_cast<const char *>(embedded), sizeof embedded));
    if (!chart.isEmpty())
        add(kChartStream, chart);
    return writeCompoundFile(root);
}

// Swaps the content first and then the picture, if there is one. Links have no content here to
// swap and fail. If only the picture fails, the new content stays, and the error is returned.
HRESULT KVynOleCoreObject::replace(const QByteArray &bytes, const QImage &picture)
{
    const Markup markup = read();
    if (!markup.content || markup.content->isLink)
        return E_FAIL;
    QByteArray content = bytes;
    const QByteArray old = markup.content->bytes->read();
    if (const auto root = isCompoundFile(old) ? readCompoundFile(old) : nullptr) {
        const Found found = findFile(*root, markup.object->attribute("progId"));
        if (found.stream) {
            const bool isWrapped = found.stream->name == QLatin1String(kAnyFile);
            // The length stands before a wrapped file, so its stream is built anew under the same
            // name. Other streams hold the bare file.
            found.stream->data = shareBlock(gblFromBytes(isWrapped ? wrapped(found.name, bytes) : bytes));
            // Pictures for paper, which only other programs print: here, paper shows what people see. And documents that others might take for this one.
            const auto isOutdated = [&found](const auto &child) {
                return child->name == QLatin1String("\3EPRINT") || child->name == QLatin1String("\3PRINT") || (child != found.stream && holdsDocument(*child));
            };
            root->children.erase(std::remove_if(root->children.begin(), root->children.end(), isOutdated), root->children.end());
            content = writeCompoundFile(*root);
        } else {
            // The old compound file was the document itself, so the new one takes its place, with
            // the old class where that fits.
            content = withClassOf(*root, bytes);
        }
    }
    // The order of the parts is that of the relationships.
    RawParts changed;
    for (const RawParts::Part &each : m_shape->rawParts().parts()) {
        RawParts::Part copy = each;
        // Compares addresses, which works because the shape's parts haven't been set since read().
        // The old name stays with the new bytes.
        if (&each == markup.content)
            copy.bytes = zbase::byteSource(content, each.bytes->name());
        changed.append(copy);
    }
    m_shape->setRawParts(changed);
    // Changes nothing in the object, but drops the alternatives and their contents, which would
    // still show and hold the old file.
    edit([](Node &) {});
    return picture.isNull() ? S_OK : SetPresentationPicture(picture);
}

// Fields that don't apply keep their defaults: without readable markup only the object is set, and
// without a link there is no file, item or updating.
KVynOleLinkRecord KVynOleCoreObject::GetLinkRecord() const
{
    using Record = KVynOleLinkRecord;
    const Markup markup = read();
    Record record;
    record.object = m_shape;
    if (!markup.object)
        return record;
    record.progId = progId();
    // The name attribute serves as the label only while an icon is shown.
    record.iconLabel = isIcon() ? markup.object->attribute("name") : QString();
    record.options = isIcon() ? Record::ShownAsIcon : 0;
    if (!isLinked())
        return record;
    const EmbeddedFile linked = file();
    record.linkFile = linked.name;
    record.linkItem = linked.item;
    const Node *link = markup.object->find("p:link");
    const QString updates = link ? link->attribute("updateAutomatic") : QString();
    if (updates == QLatin1String("1") || updates == QLatin1String("true"))
        record.options |= Record::UpdatesByItself;
    return record;
}

HRESULT KVynOleCoreObject::SetLinkRecord(const KVynOleLinkRecord &record)
{
    if (!isLinked())
        return E_FAIL;
    // Taken before the parts change, since edit() and setRawParts() replace what read() points to.
    const QString relation = ownerOf(read().object->attribute("r:id"));
    const QByteArray address = addressOf(record.linkFile, record.linkItem);
    RawParts changed;
    for (RawParts::Part part : m_shape->rawParts().parts()) {
        // An address that is the same keeps its source, and with it what is remembered for it.
        if (part.owner == relation && part.bytes->read() != address)
            part.bytes = zbase::byteSource(address);
        changed.append(part);
    }
    m_shape->setRawParts(changed);
    edit([&record](Node &object) {
        Node *link = object.make("p:link");
        // A missing attribute means no updating by itself, which is also how GetLinkRecord() reads
        // it.
        if (record.options & KVynOleLinkRecord::UpdatesByItself)
            link->setAttribute("updateAutomatic", "1");
        else
            link->removeAttribute("updateAutomatic");
    });
    return S_OK;
}

HRESULT KVynOleCoreObject::SetIconDisplay(const QString &iconFile, int index, const QString &label)
{
    const QImage sign = signOfFile(file().name, label, iconFile, index);
    // The icon file had no such picture. S_FALSE says so, and nothing has been changed yet.
    if (sign.isNull())
        return S_FALSE;
    // Must come before the picture is set, because SetPresentationPicture() asks isIcon() how to
    // fit the frame.
    edit([&label](Node &object) {
        object.setAttribute("showAsIcon", "1");
        object.setAttribute("name", label);
    });
    return SetPresentationPicture(sign);
}

HRESULT KVynOleCoreObject::SetContentDisplay(const QImage &picture)
{
    // A sign says nothing of the size that the content had.
    const QSizeF natural = naturalSize(picture);
    // The size is noted before the picture is set, so that SetPresentationPicture() finds old and
    // new size alike and doesn't scale the frame by the sign's measures.
    edit([&natural](Node &object) {
        object.setAttribute("showAsIcon", "0"); // whatever is noted beside the data
        object.setAttribute("imgW", QString::number(qint64(natural.width())));
        object.setAttribute("imgH", QString::number(qint64(natural.height())));
    });
    // The middle stays in place: a frame at 100 with a width of 200 that grows to 400 moves to 0.
    const QPointF center = m_shape->offset() + QPointF(m_shape->extents().width(), m_shape->extents().height()) / 2;
    m_shape->setExtents(natural);
    m_shape->setOffset(center - QPointF(natural.width(), natural.height()) / 2);
    return SetPresentationPicture(picture);
}

// The size in EMU at which the picture would be shown unscaled. If none is noted, it is that of
// the frame. It is above zero, as callers divide by it.
QSizeF KVynOleCoreObject::contentSize() const
{
    const Markup markup = read();
    const auto stored = [&markup](const char *attribute, double missing) {
        const double size = markup.object ? markup.object->attribute(attribute).toDouble() : 0;
        return size > 0 ? size : qMax(missing, 1.0);
    };
    return { stored("imgW", m_shape->extents().width()), stored("imgH", m_shape->extents().height()) };
}

HRESULT KVynOleCoreObject::SetPresentationPicture(const QImage &newPicture)
{
    // Both are needed from before the change: showPicture() overwrites the noted size at the end.
    const QSizeF size = m_shape->extents(), old = contentSize();
    // Slides fill their frame, whatever size programs measure.
    const bool isWhole = isIcon() || progId().startsWith(QLatin1String("PowerPoint."));
    // A picture that got smaller keeps the old room: with 1000 by 800 before and 900 by 1000 now,
    // the result is 1000 by 1000, filled up with clear pixels.
    const QSizeF natural = isWhole ? naturalSize(newPicture) : naturalSize(newPicture).expandedTo(old);
    const QImage picture = isWhole ? newPicture : withRoom(newPicture, natural);
    QRectF frame(m_shape->offset(), size);
    if (isIcon()) {
        // Icons keep their scale: shown at 200 for a natural 100, a new one of 150 gets 300. The
        // center stays as well.
        frame.setSize({ natural.width() * size.width() / old.width(), natural.height() * size.height() / old.height() });
        frame.moveCenter(QRectF(m_shape->offset(), size).center());
    } else if (!isSameForm(natural, old)) {
        // The width stays, and the height follows the new form. A frame of 200 by 100 for 400 by
        // 200 becomes 200 by 75 when the picture is 800 by 300, and 400 by 150 is noted. Where the
        // form is the same the frame isn't touched, so rounding can't add up.
        frame.setHeight(size.height() * natural.height() / old.height() * old.width() / natural.width());
    }

    zbase::tv_stdptr<IKDrawingDataMgr> data;
    zbase::tv_stdptr<IKBlipAtom> atom;
    IKDrawingCanvas *canvas = m_shape->GetCanvas();
    // The picture is stored before the shape is touched, so a failure leaves the shape as it was.
    HRESULT hr = canvas ? canvas->GetDrawingDataMgr(data.put()) : E_FAIL;
    if (SUCCEEDED(hr))
        hr = data->pictureStore()->createFromImage(BlipPng, picture, atom.put());
    if (FAILED(hr))
        return hr;
    m_shape->setExtents(frame.size());
    m_shape->setOffset(frame.topLeft());

    // An existing fill is kept with its other settings, and only its picture is exchanged.
    drawing::Fill fill = m_shape->picture();
    if (fill.isNull())
        fill = drawing::Fill(drawing::FillPicture);
    fill.setBlip(drawing::Blip(atom.get()));
    fill.setStretched(true);
    m_shape->setPicture(fill);
    // What had to be made smaller for the frame's width gets its size back when it is short again.
    showPicture(isWhole ? natural : QSizeF(old.width(), natural.height() * old.width() / natural.width()));
    return S_OK;
}

/// The markup shows what the shape does.
void KVynOleCoreObject::showPicture(const QSizeF &natural)
{
    // The shape must already have its new picture, whose bytes are written into the parts below.
    const IKBlipAtom *picture = m_shape->picture().blip().blipAtom();
    // One fixed id, so that the relation added below is the one the new element names, however
    // often this runs.
    const QString relation = QStringLiteral("rIdPicture");
    edit([&](Node &object) {
        object.removeAttribute("spid"); // a drawing of the old picture
        object.setAttribute("imgW", QString::number(qint64(natural.width())));
        object.setAttribute("imgH", QString::number(qint64(natural.height())));
        // The old element goes first, or the object would have two pictures.
        object.remove("p:pic");
        object.put(pictureElement(m_shape, relation));
    });
    RawParts changed;
    // Read again after edit(), which has set new parts. All earlier pictures of the markup are
    // dropped; the file or address stays.
    for (const RawParts::Part &part : m_shape->rawParts().parts()) {
        if (!part.owner.startsWith(QLatin1String(kPlace) + QLatin1Char('#')) || !part.name.endsWith(QLatin1String("/image")))
            changed.append(part);
    }
    changed.append({ ownerOf(relation), QLatin1String(kRelation) + QLatin1String("image"), QStringLiteral("image/png"),
        zbase::byteSource(picture->source()->read(), QStringLiteral("ppt/media/image1.png")) });
    m_shape->setRawParts(changed);
}

// Removes the markup and everything it refers to, the file included. The shape's own picture
// stays, and other raw parts do too.
void KVynOleCoreObject::becomePicture()
{
    RawParts changed;
    for (const RawParts::Part &part : m_shape->rawParts().parts()) {
        if (!part.owner.startsWith(QLatin1String(kPlace)))
            changed.append(part);
    }
    m_shape->setRawParts(changed);
}

// Writes the markup and the content, then lets showPicture() add the picture. The frame must have
// one already.
void KVynOleCoreObject::embed(AbstractShape *frame, const EmbeddedFile &file, bool asIcon, const QString &label)
{
    const QString suffix = QFileInfo(file.name).suffix().toLower(), name = QFileInfo(file.name).fileName();
    const auto *const known = std::find_if(
        std::begin(kPackages), std::end(kPackages), [&](const auto &row) { return suffix == QLatin1String(row.suffix); });
    // Packages are ZIP files and start with "PK"; a file that only has the ending is wrapped.
    const bool isPackage = known != std::end(kPackages) && file.bytes.startsWith("PK");
    // May be null for unknown endings. The class table must know those in kPackages, as a package
    // takes its program's name from here.
    const auto *const program = zbase::KClassTable::instance().findExtension(QLatin1Char('.') + suffix);
    const auto compound = isCompoundFile(file.bytes) ? readCompoundFile(file.bytes) : nullptr;
    // Its program reads it as it is.
    const bool isDocument = program && compound && suffixOf(*compound);

    Node root("a:graphicData");
    const std::pair<const char *, const char *> spaces[] = { { "xmlns:a", "http://schemas.openxmlformats.org/drawingml/2006/main" },
        { "xmlns:p", "http://schemas.openxmlformats.org/presentationml/2006/main" },
        { "xmlns:r", "http://schemas.openxmlformats.org/officeDocument/2006/relationships" }, { "uri", kObjects } };
    for (const auto &[attribute, value] : spaces)
        root.setAttribute(attribute, value);
    Node *object = root.add("p:oleObj");
    object->setAttribute("name", label.isEmpty() ? name : label);
    if (asIcon)
        object->setAttribute("showAsIcon", "1");
    object->setAttribute("r:id", "rId1");
    // A file that gets wrapped is named "Package" even if its program is known. A link names the
    // program, since nothing is wrapped there.
    object->setAttribute("progId", isPackage || isDocument || (file.isLinked && program) ? program->progId : QStringLiteral("Package"));
    if (file.isLinked)
        object->add("p:link")->setAttribute("updateAutomatic", "1");
    else
        object->add("p:embed");

    RawParts raw = frame->rawParts();
    const auto relation = [&](const char *type, const QString &contentType, const zbase::ByteSourcePtr &bytes) {
        // The last value marks a link; isLinked() and file() go by it and not by the content type.
        raw.append({ ownerOf(QStringLiteral("rId1")), QLatin1String(kRelation) + QLatin1String(type), contentType, bytes, file.isLinked });
    };
    // The relation id rId1 in this markup is the one under which the content is appended next.
    raw.append({ QLatin1String(kPlace), QLatin1String(kObjects), {}, zbase::byteSource(root.toFragment()) });
    if (file.isLinked)
        relation("oleObject", {}, zbase::byteSource(addressOf(file.name, file.item)));
    else if (isPackage)
        relation("package", QLatin1String(known->contentType),
            zbase::byteSource(file.bytes, QStringLiteral("ppt/embeddings/%1.%2").arg(QLatin1String(known->part), suffix)));
    else
        relation("oleObject", QStringLiteral("application/vnd.openxmlformats-officedocument.oleObject"),
            zbase::byteSource(isDocument ? file.bytes : wrapper(name, file.bytes), QStringLiteral("ppt/embeddings/oleObject1.bin")));
    // Must be set first, as showPicture() reads the markup back from the shape to complete it.
    frame->setRawParts(raw);
    // Later pictures keep the scale that the place gave to this one.
    const zpt::VariantImage shown = frame->picture().blip().blipAtom()->image();
    KVynOleCoreObject(frame).showPicture({ shown.widthIn(zpt::LengthUnit::Emu), shown.heightIn(zpt::LengthUnit::Emu) });
}

/*
 * Builds an OFD document in memory and writes it as a zip archive. beginDocument() resets all
 * state, then each page goes through newPage(), painting and endPage(), which turns the page into
 * a packed entry of m_files. write() adds what needs the finished pages: resources, attachments,
 * annotations, the document, the lock's files and last the root. Content passes through add(),
 * which encrypts it when there is a lock, while pack() takes what readers must find under its own
 * name. Ids for pages, annotations and their paths come from the one counter in m_resources.
 */
#include "core/markup/ofd_generator.h"

#include "core/base/new_file.h"
#include "core/markup/xml_writer.h"

#include <QDate>
#include <QFile>
#include <QFileInfo>
#include <QUuid>

#include <zlib.h>

namespace zpt {

namespace {

// An inch is 1440 twips or 25.4 mm, so a page 14400 twips wide becomes 254 mm.
constexpr double kMmPerTwip = 25.4 / 1440;
constexpr char kNamespace[] = "http://www.ofdspec.org/2016";

QRectF toMm(const QRectF &twips)
{
    return { twips.topLeft() * kMmPerTwip, twips.size() * kMmPerTwip };
}

QString box(const QRectF &r)
{
    return QStringLiteral("%1 %2 %3 %4").arg(r.x(), 0, 'f', 3).arg(r.y(), 0, 'f', 3).arg(r.width(), 0, 'f', 3).arg(r.height(), 0, 'f', 3);
}

xml::Writer &start(xml::Writer &w, const char *name)
{
    return w.start(name).attribute("xmlns:ofd", kNamespace);
}

void writeText(xml::Writer &w, const char *name, const QString &text)
{
    // Empty text leaves the whole element out, so callers needn't check optional values such as
    // title or remark.
    if (text.isEmpty())
        return;
    w.start(name);
    w.text(text);
    w.end();
}

// Counts from 0. writeDocument() builds the same path for its page list, so both have to change
// together.
QString pageFolder(int page)
{
    return QStringLiteral("Doc_0/Pages/Page_%1/").arg(page);
}

}

OfdGenerator::OfdGenerator(IKPdfExportNotify *notify)
    : CommonGenerator(notify)
{
}

OfdGenerator::~OfdGenerator() = default;

// ---- Pages ----

HRESULT OfdGenerator::beginDocument(const QString &path, int, int)
{
    // An empty path keeps the one from before. If there is none at all, nothing is tested here and
    // the document can still go to a device through saveTo().
    if (!path.isEmpty())
        m_path = path;
    // Either password alone is enough to encrypt the document. The passwords must be set before
    // this call, as the lock is made here.
    const bool isLocked = !m_openPassword.isEmpty() || !m_permissionPassword.isEmpty();
    m_lock = isLocked ? std::make_unique<OfdLock>(m_openPassword, m_permissionPassword) : nullptr;
    // newPage() counts up first, so the first page gets 0.
    m_currentPage = -1;
    m_page.reset();
    m_resources = std::make_unique<OfdResources>();
    m_pages.clear();
    m_files.clear();
    m_attachments.clear();
    m_annotations.clear();
    m_bookmarks.clear();
    // The target must be writable before hours of painting begin.
    return m_path.isEmpty() ? S_OK : tryToPlace(m_path);
}

// The name is taken by value because the lock replaces it: the entry is stored under the new name,
// and the lock remembers the old one.
void OfdGenerator::add(QString name, const QByteArray &content)
{
    const QByteArray locked = m_lock ? m_lock->lock(&name, content) : content;
    pack(name, locked);
}

void OfdGenerator::pack(const QString &name, const QByteArray &content)
{
    constexpr int Deflated = 8;
    // With a lock, content is already encrypted here, so both sizes and the checksum describe the
    // encrypted bytes.
    const QByteArray packed = opc::deflated(content);
    opc::ZipEntry entry;
    entry.name = name;
    entry.method = Deflated;
    entry.packed = packed.size();
    entry.unpacked = content.size();
    entry.checksum = uint32_t(crc32(0, reinterpret_cast<const Bytef *>(content.constData()), uInt(content.size())));
    m_files.emplace_back(entry, packed);
}

void OfdGenerator::setPageSize(const QSizeF &twips)
{
    m_size = twips * kMmPerTwip;
}

void OfdGenerator::startPage(double width, double height)
{
    setPageSize({ width, height });
    newPage();
}

bool OfdGenerator::newPage()
{
    // Without beginDocument() there are no resources, and no page can start.
    if (!m_resources || isCancelled())
        return false;
    ++m_currentPage;
    m_pages.push_back(m_resources->nextId());
    // The page takes the size set last, so setPageSize() has to come before. endPage() must have
    // stored the previous page by now: replacing it here would drop its content while its id
    // stayed in the list.
    m_page = std::make_unique<OfdPage>(m_size, m_resources.get());
    return true;
}

HRESULT OfdGenerator::endPage()
{
    if (!m_page)
        return E_FAIL;
    // Content is taken before the page is destroyed. From then on paintDevice() is null until the
    // next page, so painters must have ended.
    add(pageFolder(m_currentPage) + QLatin1String("Content.xml"), m_page->content());
    m_page.reset();
    return S_OK;
}

void OfdGenerator::attachFile(int page, const QRectF &rect, const QTransform &transform, const QString &path)
{
    m_attachments.push_back({ path, page, transform.mapRect(rect) });
}

void OfdGenerator::setAttachmentFiles(const QStringList &paths)
{
    // Page -1 matches no page in writeAnnotations(), so these files are attached without a place
    // to click.
    for (const QString &path : paths)
        m_attachments.push_back({ path, -1, {} });
}

// ---- What stands beside the pages ----

void OfdGenerator::writeResources()
{
    xml::Writer w;
    start(w, "ofd:Res").attribute("BaseLoc", "Res");
    // Runs after the last page, when the sets of used glyphs are complete.
    const std::vector<OfdFonts::File> fonts = m_resources->fonts.files(m_embedsFonts);
    if (!fonts.empty())
        w.start("ofd:Fonts");
    for (size_t i = 0; i < fonts.size(); ++i) {
        const OfdFonts::File &font = fonts[i];
        // Ids follow the order of files(), which is that of the face numbers: the third font gets
        // FirstFont + 2.
        w.start("ofd:Font").attribute("ID", OfdResources::FirstFont + int(i)).attribute("FontName", font.family);
        w.attribute("FamilyName", font.family).attribute("Italic", font.isItalic ? "true" : "false").attribute("Bold", font.isBold ? "true" : "false");
        // Empty when embedding is off or the font couldn't be cut. Then the entry has names only.
        if (!font.font.isEmpty()) {
            // Font files with CFF outlines begin with "OTTO".
            const QString name = QStringLiteral("font_%1.%2").arg(i + 1).arg(QLatin1String(font.font.startsWith("OTTO") ? "otf" : "ttf"));
            add(QLatin1String("Doc_0/Res/") + name, font.font);
            writeText(w, "ofd:FontFile", name);
        }
        w.end();
    }
    if (!fonts.empty())
        w.end();
    if (!m_resources->pictures().empty())
        w.start("ofd:MultiMedias");
    for (const OfdResources::Picture &picture : m_resources->pictures()) {
        add(QLatin1String("Doc_0/Res/") + picture.file, picture.bytes);
        w.start("ofd:MultiMedia").attribute("ID", picture.id).attribute("Type", "Image");
        w.attribute("Format", QFileInfo(picture.file).suffix().toUpper());
        writeText(w, "ofd:MediaFile", picture.file);
        w.end();
    }
    add(QStringLiteral("Doc_0/PublicRes.xml"), w.finish());
}

void OfdGenerator::writeAttachments()
{
    xml::Writer w;
    start(w, "ofd:Attachments");
    for (size_t i = 0; i < m_attachments.size(); ++i) {
        const QFileInfo about(m_attachments[i].path);
        QFile file(m_attachments[i].path);
        // An attachment that can't be opened is left out, and saving goes on.
        if (!openToRead(file))
            continue;
        // The index keeps two files of the same name from different folders apart. It counts
        // skipped files too, so the third is A3 even if the second is missing, as
        // writeAttachmentPlace() expects.
        const QString name = QStringLiteral("%1_%2").arg(i + 1).arg(about.fileName());
        add(QLatin1String("Doc_0/Attachs/") + name, file.readAll());
        w.start("ofd:Attachment").attribute("ID", QStringLiteral("A%1").arg(i + 1)).attribute("Name", about.fileName());
        // The size is in kilobytes: 2048 bytes give "2.00".
        w.attribute("Format", about.suffix()).attribute("Size", QString::number(about.size() / 1024.0, 'f', 2));
        writeText(w, "ofd:FileLoc", name);
        w.end();
    }
    add(QStringLiteral("Doc_0/Attachs/Attachments.xml"), w.finish());
}

void OfdGenerator::writeAnnotation(xml::Writer &w, const CommonAnnotation &annotation)
{
    QRectF all;
    // The union of all rectangles becomes the boundary of the whole annotation.
    for (const QRectF &rect : annotation.m_rects)
        all |= toMm(rect);
    w.start("ofd:Annot").attribute("ID", m_resources->nextId()).attribute("Type", "Highlight");
    w.attribute("Creator", annotation.m_author).attribute("LastModDate", QDate::currentDate().toString(Qt::ISODate));
    writeText(w, "ofd:Remark", annotation.m_text);
    w.start("ofd:Appearance").attribute("Boundary", box(all));
    for (const QRectF &rect : annotation.m_rects) {
        constexpr double MmPerPoint = 25.4 / 72;
        // Paths are placed relative to that boundary: with rectangles at x = 20 and x = 50 mm, the
        // paths begin at 0 and 30.
        const QRectF r = toMm(rect).translated(-all.topLeft());
        w.start("ofd:PathObject").attribute("ID", m_resources->nextId()).attribute("Boundary", box(r));
        // The border is in points, so a width of 1 becomes 0.353 mm.
        w.attribute("LineWidth", QString::number(annotation.m_border * MmPerPoint, 'f', 3));
        w.empty("ofd:StrokeColor").attribute("Value", "0 0 255");
        writeText(w, "ofd:AbbreviatedData", QStringLiteral("M 0 0 L %1 0 L %1 %2 L 0 %2 C").arg(r.width()).arg(r.height()));
        w.end();
    }
    w.end();
    w.end();
}

void OfdGenerator::writeAttachmentPlace(xml::Writer &w, const Attachment &attachment, int number)
{
    const QRectF place = toMm(attachment.place);
    w.start("ofd:Annot").attribute("ID", m_resources->nextId()).attribute("Type", "Link");
    w.attribute("Creator", m_creator).attribute("LastModDate", QDate::currentDate().toString(Qt::ISODate));
    writeText(w, "ofd:Remark", QFileInfo(attachment.path).fileName());
    w.start("ofd:Appearance").attribute("Boundary", box(place));
    // The appearance already carries the position, so the path inside begins at 0 0 and keeps only
    // the size.
    w.start("ofd:PathObject").attribute("ID", m_resources->nextId()).attribute("Boundary", box({ QPointF(), place.size() }));
    w.attribute("Stroke", "false");
    w.start("ofd:Actions").start("ofd:Action").attribute("Event", "CLICK");
    // Points to the ID that writeAttachments() gives the file, which is why both count from 1 over
    // the same list.
    w.empty("ofd:GotoA").attribute("AttachID", QStringLiteral("A%1").arg(number));
    w.end();
    w.end();
    writeText(w, "ofd:AbbreviatedData", QStringLiteral("M 0 0 L %1 0 L %1 %2 L 0 %2 C").arg(place.width()).arg(place.height()));
    w.end();
    w.end();
    w.end();
}

// Each page with highlights or attachment places gets a file of its own, and a list ties these
// files to the pages. The result tells writeDocument() whether there is a list to name.
bool OfdGenerator::writeAnnotations()
{
    xml::Writer list;
    bool isAny = false;
    start(list, "ofd:Annotations");
    for (int page = 0; page < int(m_pages.size()); ++page) {
        xml::Writer w;
        bool hasOwn = false;
        start(w, "ofd:PageAnnot");
        for (const auto &annotation : m_annotations) {
            if (annotation->m_page != page || annotation->m_kind != CommonAnnotation::Highlight)
                continue;
            writeAnnotation(w, *annotation);
            hasOwn = true;
        }
        for (size_t i = 0; i < m_attachments.size(); ++i) {
            if (m_attachments[i].page != page)
                continue;
            writeAttachmentPlace(w, m_attachments[i], int(i) + 1);
            hasOwn = true;
        }
        if (!hasOwn)
            continue;
        const QString name = QStringLiteral("Page_%1/Annotation.xml").arg(page);
        add(QLatin1String("Doc_0/Annots/") + name, w.finish());
        // Names the page by its id from m_pages, not by its index.
        list.start("ofd:Page").attribute("PageID", m_pages[size_t(page)]);
        writeText(list, "ofd:FileLoc", name);
        list.end();
        isAny = true;
    }
    if (isAny)
        add(QStringLiteral("Doc_0/Annots/Annotations.xml"), list.finish());
    return isAny;
}

void OfdGenerator::writeDocument(bool hasAnnotations)
{
    xml::Writer w;
    start(w, "ofd:Document");
    w.start("ofd:CommonData");
    // The highest id in use, so whatever calls nextId() has to run before this.
    writeText(w, "ofd:MaxUnitID", QString::number(m_resources->lastId()));
    w.start("ofd:PageArea");
    writeText(w, "ofd:PhysicalBox", box({ QPointF(), m_size }));
    w.end();
    writeText(w, "ofd:PublicRes", QStringLiteral("PublicRes.xml"));
    w.end();
    w.start("ofd:Pages");
    for (size_t i = 0; i < m_pages.size(); ++i)
        w.empty("ofd:Page").attribute("ID", m_pages[i]).attribute("BaseLoc", QStringLiteral("Pages/Page_%1/Content.xml").arg(i));
    w.end();
    if (!m_bookmarks.empty())
        w.start("ofd:Outlines");
    for (const auto &[title, page] : m_bookmarks) {
        w.start("ofd:OutlineElem").attribute("Title", title);
        w.start("ofd:Actions").start("ofd:Action").attribute("Event", "CLICK").start("ofd:Goto");
        // A bookmark beyond the pages goes to the nearest one: in a document of 10 pages, page 12
        // leads to index 9. This needs at least one page, which write() has made sure of.
        w.empty("ofd:Dest").attribute("Type", "Fit").attribute("PageID", m_pages[size_t(qBound(0, page, int(m_pages.size()) - 1))]);
        // Closes Goto, Action, Actions and OutlineElem.
        for (int i = 0; i < 4; ++i)
            w.end();
    }
    if (!m_bookmarks.empty())
        w.end();
    if (m_permissions) {
        const auto may = [&](const char *name, int withheld) {
            // The bits stand for rights that are withheld. With Copying alone set, Export is
            // "false" while Edit and Annot stay "true"; with no bit set, the whole element is left
            // out.
            writeText(w, name, QLatin1String(m_permissions & withheld ? "false" : "true"));
        };
        w.start("ofd:Permissions");
        may("ofd:Edit", Changing);
        may("ofd:Annot", Annotating);
        may("ofd:Export", Copying);
        w.empty("ofd:Print").attribute("Printable", m_permissions & Printing ? "false" : "true");
        w.end();
    }
    if (hasAnnotations)
        writeText(w, "ofd:Annotations", QStringLiteral("Annots/Annotations.xml"));
    if (!m_attachments.empty())
        writeText(w, "ofd:Attachments", QStringLiteral("Attachs/Attachments.xml"));
    add(QStringLiteral("Doc_0/Document.xml"), w.finish());
}

void OfdGenerator::writeRoot()
{
    xml::Writer w;
    start(w, "ofd:OFD").attribute("Version", "1.0").attribute("DocType", "OFD");
    w.start("ofd:DocBody").start("ofd:DocInfo");
    writeText(w, "ofd:DocID", QUuid::createUuid().toString(QUuid::Id128));
    const auto info = [&](const char *name, const char *key) { writeText(w, name, m_info.value(QLatin1String(key))); };
    // Once cleared, title, author, subject and keywords are empty, and writeText() leaves them
    // out.
    if (m_lock) // everybody can read this file
        m_info.clear();
    info("ofd:Title", "Title");
    info("ofd:Author", "Author");
    info("ofd:Subject", "Subject");
    writeText(w, "ofd:CreationDate", QDate::currentDate().toString(Qt::ISODate));
    if (const QString words = m_info.value(QStringLiteral("Keywords")); !words.isEmpty()) {
        w.start("ofd:Keywords");
        writeText(w, "ofd:Keyword", words);
        w.end();
    }
    writeText(w, "ofd:Creator", m_creator);
    w.end();
    writeText(w, "ofd:DocRoot", QStringLiteral("Doc_0/Document.xml"));
    // Goes past the lock, because readers start from this name before they have a key.
    pack(QStringLiteral("OFD.xml"), w.finish());
}

// ---- The file ----

HRESULT OfdGenerator::write(QIODevice *device)
{
    if (!m_resources || m_pages.empty())
        return E_FAIL;
    writeResources();
    if (!m_attachments.empty())
        writeAttachments();
    // The argument runs first, so annotations have taken their ids before the document states the
    // highest one.
    writeDocument(writeAnnotations());
    if (m_lock) {
        // Comes after the last add(), so the lock's map knows all encrypted files. They are packed
        // as they are, because the lock has already encrypted what it wants hidden.
        for (const OfdLock::File &file : m_lock->files())
            pack(file.name, file.content);
    }
    // Has to be the last entry packed, since the rotation below moves the last one to the front:
    // page, resources, document, root becomes root, page, resources, document.
    writeRoot();
    opc::KZipWriter archive(device);
    // Readers look for the root first.
    std::rotate(m_files.begin(), m_files.end() - 1, m_files.end());
    for (const auto &[entry, packed] : m_files)
        archive.add(entry, packed);
    return archive.finish() ? S_OK : STG_E_WRITEFAULT;
}

HRESULT OfdGenerator::endDocument()
{
    const HRESULT hr = saveToFile(m_path);
    if (FAILED(hr))
        reportFailure();
    return hr;
}

HRESULT OfdGenerator::saveToFile(const QString &path)
{
    return writeNewFile(path, [this](const QString &name) {
        QFile file(name);
        const HRESULT hr = file.open(QIODevice::WriteOnly) ? write(&file) : E_FAIL;
        // Buffered bytes may fail only when flushed, so a successful write() is checked again. A
        // file error takes precedence over the general result, which stays when the file reports
        // none.
        const int error = FAILED(hr) || !file.flush() ? errorOf(file) : 0;
        return error ? fileErrorToResult(error) : hr;
    });
}

HRESULT OfdGenerator::saveTo(QIODevice *target)
{
    return target ? write(target) : E_INVALIDARG;
}

}

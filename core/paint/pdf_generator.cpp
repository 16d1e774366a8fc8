/*
 * Paints pages through Qt into a PDF without a name and lets qpdf make the finished document from
 * it. beginDocument() sets up file and writer; the size of a page is set before newPage() starts
 * it, and paintDevice() gives the device to draw on. Annotations, bookmarks and attachments are
 * only collected meanwhile. endDocument(), saveToFile() and saveTo() lead to writeFinished(),
 * which ends the painting, reads the pages back, corrects what Qt wrote, adds what was collected
 * and encrypts if there is a password. Page numbers count from 0 and connect sizes, annotations
 * and bookmarks with the pages.
 */
#include "core/paint/pdf_generator.h"

#include "core/base/disk_space.h"
#include "core/base/new_file.h"
#include "core/base/temporary_files.h"
#include "core/base/units.h"
#include "core/base/variant.h"
#include "core/paint/document_structure.h"
#include "core/paint/page_device.h"
#include "core/runtime/log.h"

#include <QCryptographicHash>
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QIODevice>
#include <QMimeDatabase>
#include <QPageSize>
#include <QPainter>
#include <QPdfWriter>
#include <QUrl>

#define POINTERHOLDER_TRANSITION 4 // plain std::shared_ptr
#include <qpdf/QPDF.hh>
#include <qpdf/QPDFEmbeddedFileDocumentHelper.hh>
#include <qpdf/QPDFFileSpecObjectHelper.hh>
#include <qpdf/QPDFPageDocumentHelper.hh>
#include <qpdf/QPDFSystemError.hh>
#include <qpdf/QPDFWriter.hh>

#include <algorithm>
#include <cerrno>
#include <cmath>
#include <cstdio>
#include <unistd.h>

namespace zpt {

constexpr int Resolution = 1200; // letters stand where the layout puts them

// Only the page is kept; writeAnnotations() lets the link show that page as a whole.
void CommonAnnotation::setDestination(int page, int, const QVector<double> &)
{
    m_target = page;
}

CommonGenerator::CommonGenerator(IKPdfExportNotify *notify)
    : m_notify(notify)
{
}

CommonGenerator::~CommonGenerator() = default;

void CommonGenerator::setPasswords(const QString &open, const QString &permissions)
{
    m_openPassword = open;
    m_permissionPassword = permissions;
}

// A negative page means the current one. The generator keeps ownership: the pointer stays good
// while more annotations are added, but ends with the next beginDocument(). Rectangles are in
// twips from the upper left corner of the page.
CommonAnnotation *CommonGenerator::createAnnotation(int kind, const QVector<QRectF> &twips, int page)
{
    auto annotation = std::make_unique<CommonAnnotation>();
    annotation->m_kind = kind;
    annotation->m_rects = twips;
    annotation->m_page = page < 0 ? m_currentPage : page;
    m_annotations.push_back(std::move(annotation));
    return m_annotations.back().get();
}

bool CommonGenerator::isCancelled() const
{
    if (!m_notify)
        return false;
    KVariant answer;
    m_notify->Notify(IKPdfExportNotify::MayCancel, KVariant(int32_t(0)), &answer);
    // Only a clear yes stops the work; an answer left empty or of another type lets it go on.
    return answer.vt == VT_BOOL && answer.boolVal == VARIANT_TRUE;
}

void CommonGenerator::reportFailure() const
{
    if (m_notify)
        m_notify->Notify(IKPdfExportNotify::Finished, KVariant(int32_t(IKPdfExportNotify::Failed)), nullptr);
}

// ---- PDF ----

struct ZavPDFGenerator::Private {
    std::unique_ptr<QFile> pages; ///< what Qt has written, without a lock; the finished document is made from it
    std::unique_ptr<QPdfWriter> writer;
    QPainter painter;
    std::unique_ptr<PageDevice> device;
    // The device holds a plain pointer to it, so the device has to go before this is replaced.
    std::unique_ptr<DocumentStructure> structure = std::make_unique<DocumentStructure>();
    QSizeF size; ///< of the next page, in points
    std::vector<QSizeF> sizes; ///< of those that are there
    QStringList attachments;
    bool pageOpen = false;

    ~Private() { discard(); }
    // Takes the chain apart from its user down: the device paints with the painter, the painter on
    // the writer, and the writer into the file. Ending the painter completes the PDF, and the
    // flush lets it be read under its path. The file stays, so the document can be written more
    // than once, but without a writer newPage() refuses further pages. A second call finds nothing
    // left to end.
    void close()
    {
        device.reset();
        if (painter.isActive())
            painter.end();
        writer.reset();
        if (pages)
            pages->flush();
    }
    void discard()
    {
        close();
        pages.reset();
    }
};

ZavPDFGenerator::ZavPDFGenerator(IKPdfExportNotify *notify, int)
    : CommonGenerator(notify)
    , d(new Private)
{
}

ZavPDFGenerator::~ZavPDFGenerator() = default;

HRESULT ZavPDFGenerator::beginDocument(const QString &path, int, int)
{
    // Must come first: it drops the device that still points to the old structure, and the writer
    // that uses the old file.
    d->discard();
    if (!path.isEmpty())
        m_path = path;
    // newPage() counts up before it paints, so the first page gets number 0.
    m_currentPage = -1;
    d->sizes.clear();
    d->structure = std::make_unique<DocumentStructure>();
    m_annotations.clear();
    m_bookmarks.clear();
    // The target must be writable before hours of painting begin.
    if (const HRESULT hr = m_path.isEmpty() ? S_OK : tryToPlace(m_path); FAILED(hr))
        return hr;
    d->pages = namelessFile(0);
    if (!d->pages)
        return E_FAIL;
    d->writer = std::make_unique<QPdfWriter>(d->pages.get());
    d->writer->setResolution(Resolution);
    d->writer->setCreator(m_creator);
    d->writer->setTitle(QFileInfo(m_path).completeBaseName());
    // Without margins the origin of the painter is the corner of the paper, which the places of
    // the annotations rely on.
    d->writer->setPageMargins(QMarginsF(0, 0, 0, 0));
    return S_OK;
}

void ZavPDFGenerator::setPageSize(const QSizeF &twips)
{
    d->size = twips / TwipsPerPoint;
    const QSizeF whole(std::ceil(d->size.width()), std::ceil(d->size.height())); // all that Qt knows
    // ExactMatch keeps Qt from taking a standard format of nearly this size instead.
    if (d->writer)
        d->writer->setPageSize(QPageSize(whole, QPageSize::Point, {}, QPageSize::ExactMatch));
}

void ZavPDFGenerator::startPage(double width, double height)
{
    setPageSize(QSizeF(width, height));
    newPage();
}

bool ZavPDFGenerator::newPage()
{
    // Asked before anything is counted, so a cancelled page leaves number and sizes as they were.
    if (!d->writer || isCancelled())
        return false;
    ++m_currentPage;
    // One entry for each page, in their order; cutPages() finds the size by the number of the
    // page.
    d->sizes.push_back(d->size);
    d->structure->nextPage();
    d->pageOpen = true;
    // Beginning to paint opens the first page by itself. Calling newPage() of the writer for it as
    // well would leave an empty page in front.
    if (!d->painter.isActive())
        return d->painter.begin(d->writer.get());
    return d->writer->newPage();
}

// Starts the first page if the caller has not done so, and returns null if that fails or is
// cancelled. One device serves all pages until close(); the caller must not delete it.
QPaintDevice *ZavPDFGenerator::paintDevice()
{
    if (!d->painter.isActive() && !newPage())
        return nullptr;
    if (!d->device) {
        d->device = std::make_unique<PageDevice>(&d->painter);
        d->device->setStructure(d->structure.get());
    }
    return d->device.get();
}

HRESULT ZavPDFGenerator::endPage()
{
    d->pageOpen = false;
    return d->painter.isActive() ? S_OK : E_FAIL;
}

// Place and page are dropped: the file belongs to the document as a whole.
void ZavPDFGenerator::attachFile(int, const QRectF &, const QTransform &, const QString &path)
{
    d->attachments.append(path);
}

// Replaces the whole list, including what attachFile() has added.
void ZavPDFGenerator::setAttachmentFiles(const QStringList &paths)
{
    d->attachments = paths;
}

HRESULT ZavPDFGenerator::endDocument()
{
    const HRESULT hr = saveToFile(m_path);
    if (FAILED(hr))
        reportFailure();
    return hr;
}

static std::string utf8(const QString &text)
{
    return text.toStdString();
}

/// As it was given: a file beside the presentation is found beside the document, too.
static QByteArray encodedAddress(const QString &address)
{
    return QDir::isAbsolutePath(address)                       ? QUrl::fromLocalFile(address).toEncoded()
        : address.startsWith(QLatin1String("www."), Qt::CaseInsensitive) ? QUrl(QLatin1String("http://") + address).toEncoded()
                                                               : QUrl(address).toEncoded();
}

void ZavPDFGenerator::writeAnnotations(QPDF &pdf) const
{
    std::vector<QPDFPageObjectHelper> pages = QPDFPageDocumentHelper(pdf).getAllPages();
    for (const auto &entry : m_annotations) {
        const CommonAnnotation &a = *entry;
        if (!a.isValid() || a.m_page < 0 || a.m_page >= int(pages.size()) || a.m_rects.isEmpty())
            continue;
        // The upper edge, from which twips are measured. cutPages() has run before but leaves this
        // edge in place. With an edge at 842, a rectangle 1440 twips down starts at 842 - 72 =
        // 770.
        const double height = pages[size_t(a.m_page)].getMediaBox().getArrayAsRectangle().ury;
        QRectF box;
        QPDFObjectHandle corners = QPDFObjectHandle::newArray();
        for (const QRectF &twips : a.m_rects) {
            // Pages count upwards from their lower edge.
            const QRectF r(twips.topLeft() / TwipsPerPoint, twips.size() / TwipsPerPoint);
            const double top = height - r.top(), bottom = height - r.bottom();
            box |= QRectF(QPointF(r.left(), bottom), QPointF(r.right(), top));
            // Upper left, upper right, lower left, lower right: the order in which readers take
            // the corners of a highlight, not once around the box. Each rectangle adds its own
            // eight numbers, so text over several lines is marked line by line.
            for (const double v : { r.left(), top, r.right(), top, r.left(), bottom, r.right(), bottom })
                corners.appendItem(QPDFObjectHandle::newReal(v, 2));
        }
        QPDFObjectHandle object = QPDFObjectHandle::newDictionary();
        object.replaceKey("/Type", QPDFObjectHandle::newName("/Annot"));
        // For QRectF the smaller y is the top, but here y grows upwards, so top() is the lower
        // edge that PDF wants first.
        object.replaceKey(
            "/Rect", QPDFObjectHandle::newFromRectangle({ box.left(), box.top(), box.right(), box.bottom() }));
        object.replaceKey("/Border", QPDFObjectHandle::parse("[0 0 " + std::to_string(int(a.m_border)) + "]"));
        if (a.m_kind == CommonAnnotation::Highlight) {
            object.replaceKey("/Subtype", QPDFObjectHandle::newName("/Highlight"));
            object.replaceKey("/QuadPoints", corners);
            object.replaceKey("/Contents", QPDFObjectHandle::newUnicodeString(utf8(a.m_text)));
            object.replaceKey("/T", QPDFObjectHandle::newUnicodeString(utf8(a.m_author)));
            object.replaceKey("/F", QPDFObjectHandle::newInteger(4)); // also on paper
        } else {
            object.replaceKey("/Subtype", QPDFObjectHandle::newName("/Link"));
            // An address goes before a page. A link with neither, or to a page that does not
            // exist, is left out before it reaches the page.
            if (!a.m_uri.isEmpty()) {
                QPDFObjectHandle action = QPDFObjectHandle::parse("<< /S /URI >>");
                action.replaceKey("/URI", QPDFObjectHandle::newString(encodedAddress(a.m_uri).toStdString()));
                object.replaceKey("/A", action);
            } else if (a.m_target >= 0 && a.m_target < int(pages.size())) {
                QPDFObjectHandle place = QPDFObjectHandle::newArray();
                place.appendItem(pages[size_t(a.m_target)].getObjectHandle());
                place.appendItem(QPDFObjectHandle::newName("/Fit"));
                object.replaceKey("/Dest", place);
            } else {
                continue;
            }
        }
        QPDFObjectHandle page = pages[size_t(a.m_page)].getObjectHandle();
        if (!page.getKey("/Annots").isArray())
            page.replaceKey("/Annots", QPDFObjectHandle::newArray());
        page.getKey("/Annots").appendItem(pdf.makeIndirectObject(object));
    }
}

/// Pages end where their ground does: a printer would see the rest as a white line.
static void cutPages(QPDF &pdf, const std::vector<QSizeF> &sizes)
{
    std::vector<QPDFPageObjectHelper> pages = QPDFPageDocumentHelper(pdf).getAllPages();
    // The smaller count holds, since a document without pages may meet sizes and must not be read
    // past its end.
    for (size_t i = 0; i < std::min(pages.size(), sizes.size()); ++i) {
        // Qt places everything from the upper edge, so the cut is made at the bottom and on the
        // right: 595.3 by 841.9 points on a page of 596 by 842 gives the box 0, 0.1, 595.3, 842.
        const double top = pages[i].getMediaBox().getArrayAsRectangle().ury;
        if (!sizes[i].isEmpty())
            pages[i].getObjectHandle().replaceKey("/MediaBox", QPDFObjectHandle::newFromRectangle({ 0, top - sizes[i].height(), sizes[i].width(), top }));
    }
}

/// Qt writes the transparency of gradients as the coverage of a filled area, which is the same everywhere.
static void mendGradientMasks(QPDF &pdf)
{
    for (QPDFObjectHandle &object : pdf.getAllObjects()) {
        // Images with a mask of their own are streams, not dictionaries, and pass by untouched.
        if (!object.isDictionary() || !object.hasKey("/SMask"))
            continue;
        QPDFObjectHandle mask = object.getKey("/SMask");
        if (!mask.isDictionary() || !mask.getKey("/S").isNameAndEquals("/Alpha") || !mask.getKey("/G").isStream())
            continue;
        // Now the brightness of the painted gradient counts instead of its coverage. Brightness
        // needs a colour space to be measured in, so the group gets grey below.
        mask.replaceKey("/S", QPDFObjectHandle::newName("/Luminosity"));
        mask.getKey("/G").getDict().getKey("/Group").replaceKey("/CS", QPDFObjectHandle::newName("/DeviceGray"));
    }
}

/// Documents hold the letters they use only. Printers and whoever joins documents take fonts of one name for the same, and
/// would show the letters of another, unless the name says which part of the font it is.
static void nameFonts(QPDF &pdf)
{
    for (QPDFObjectHandle &font : pdf.getAllObjects()) {
        if (!font.isDictionary() || !font.getKey("/DescendantFonts").isArray())
            continue;
        QPDFObjectHandle letters = font.getKey("/DescendantFonts").getArrayItem(0), about = letters.getKey("/FontDescriptor");
        // Only embedded TrueType data is looked at; other fonts keep their names.
        QPDFObjectHandle file = about.isDictionary() ? about.getKey("/FontFile2") : QPDFObjectHandle::newNull();
        if (!file.isStream())
            continue;
        // The bytes as they are stored suffice: they only serve to tell one set of letters from
        // another. They must outlive the hash, since fromRawData() does not copy.
        const auto bytes = file.getRawStreamData();
        const QByteArray sum = QCryptographicHash::hash(
            QByteArray::fromRawData(reinterpret_cast<const char *>(bytes->getBuffer()), int(bytes->getSize())), QCryptographicHash::Md5);
        std::string part = "/";
        // Six capital letters and a plus sign are the form PDF prescribes for parts of fonts. A
        // byte of 27 gives 27 % 26 = 1, a B.
        for (int i = 0; i < 6; ++i)
            part += char('A' + uchar(sum[i]) % 26);
        // Qt's own mark is the same in many documents.
        const std::string name = about.getKey("/FontName").getName();
        // Names begin with a slash. It is cut off together with an earlier mark: /ABCDEF+Sans
        // leaves Sans, and so does /Sans.
        const QPDFObjectHandle whole = QPDFObjectHandle::newName(part + '+' + name.substr(name.find('+') == std::string::npos ? 1 : name.find('+') + 1));
        // All three places have to agree on the name.
        font.replaceKey("/BaseFont", whole);
        letters.replaceKey("/BaseFont", whole);
        about.replaceKey("/FontName", whole);
    }
}

void ZavPDFGenerator::writeBookmarks(QPDF &pdf) const
{
    const std::vector<QPDFPageObjectHelper> pages = QPDFPageDocumentHelper(pdf).getAllPages();
    // The entries form a single level below this list, each linked to the one before and after it.
    // As long as last is not set, the next entry is the first.
    QPDFObjectHandle list = pdf.makeIndirectObject(QPDFObjectHandle::newDictionary()), last;
    int count = 0;
    for (const auto &[title, page] : m_bookmarks) {
        // Skipped entries are neither linked nor counted, so the chain has no gaps.
        if (page < 0 || page >= int(pages.size()))
            continue;
        QPDFObjectHandle entry = pdf.makeIndirectObject(QPDFObjectHandle::newDictionary());
        QPDFObjectHandle place = QPDFObjectHandle::newArray();
        place.appendItem(pages[size_t(page)].getObjectHandle());
        place.appendItem(QPDFObjectHandle::newName("/Fit"));
        entry.replaceKey("/Title", QPDFObjectHandle::newUnicodeString(utf8(title)));
        entry.replaceKey("/Parent", list);
        entry.replaceKey("/Dest", place);
        if (last.isInitialized()) {
            entry.replaceKey("/Prev", last);
            last.replaceKey("/Next", entry);
        } else {
            list.replaceKey("/First", entry);
        }
        last = entry;
        ++count;
    }
    // The list is not tied to the root then, and the document has no outline at all.
    if (!count)
        return;
    list.replaceKey("/Type", QPDFObjectHandle::newName("/Outlines"));
    list.replaceKey("/Last", last);
    list.replaceKey("/Count", QPDFObjectHandle::newInteger(count));
    pdf.getRoot().replaceKey("/Outlines", list);
}

void ZavPDFGenerator::protect(QPDFWriter &writer) const
{
    // Without any password nothing is encrypted, and the permissions have no effect.
    if (m_openPassword.isEmpty() && m_permissionPassword.isEmpty())
        return;
    // A set bit in m_permissions takes a right away; zero allows everything. If printing and good
    // printing are both withheld, the stricter one decides.
    const auto allowed = [this](int withheld) { return !(m_permissions & withheld); };
    const qpdf_r3_print_e printing = !allowed(Printing) ? qpdf_r3p_none
        : !allowed(GoodPrinting)                        ? qpdf_r3p_low
                                                        : qpdf_r3p_full;
    // Without a password of its own nobody could lift the restrictions; the open one must not do that.
    const QString owner = m_permissionPassword.isEmpty() ? m_openPassword : m_permissionPassword;
    // The rights go by position. The first true keeps the text open to screen readers, the last
    // one encrypts the metadata as well.
    writer.setR6EncryptionParameters(m_openPassword.toUtf8().constData(), owner.toUtf8().constData(), true,
        allowed(Copying), allowed(ArrangingPages), allowed(Annotating), allowed(FillingForms), allowed(Changing),
        printing, true);
}

/// Libraries forget it.
static HRESULT whyNot(const QString &path)
{
    // Tries the place again to learn the reason. If that works now, the failure still must not
    // turn into success.
    const HRESULT why = tryToWrite(path);
    return FAILED(why) ? why : E_FAIL;
}

HRESULT ZavPDFGenerator::writeFinished(const QString &path)
{
    // The pages are complete only after this; painting cannot go on afterwards.
    d->close();
    try {
        QPDF pdf;
        pdf.setSuppressWarnings(true);
        // Qt says nothing when the disk of the temporary files is full; half of the pages are no document.
        pdf.setAttemptRecovery(false);
        // Nothing was painted, so the file of the pages holds no document that could be read.
        if (m_currentPage < 0)
            pdf.emptyPDF();
        else
            pdf.processFile(QFile::encodeName(pathOfNameless(*d->pages)).constData());
        QPDFObjectHandle info = pdf.getTrailer().getKey("/Info");
        // Empty entries leave what Qt has set. A document without pages has no such dictionary,
        // and the loop ends at once.
        for (auto entry = m_info.constBegin(); info.isDictionary() && entry != m_info.constEnd(); ++entry) {
            if (!entry->isEmpty())
                info.replaceKey("/" + utf8(entry.key()), QPDFObjectHandle::newUnicodeString(utf8(*entry)));
        }
        cutPages(pdf, d->sizes);
        mendGradientMasks(pdf);
        nameFonts(pdf);
        writeAnnotations(pdf);
        writeBookmarks(pdf);
        d->structure->write(pdf);
        if (!m_language.isEmpty())
            pdf.getRoot().replaceKey("/Lang", QPDFObjectHandle::newString(utf8(m_language)));
        QPDFEmbeddedFileDocumentHelper files(pdf);
        for (const QString &attached : qAsConst(d->attachments)) {
            const std::string name = utf8(QFileInfo(attached).fileName());
            auto file = QPDFFileSpecObjectHelper::createFileSpec(pdf, name, QFile::encodeName(attached).toStdString());
            QPDFEFStreamObjectHelper(file.getEmbeddedFileStream())
                .setSubtype(utf8(QMimeDatabase().mimeTypeForFile(attached).name()));
            files.replaceEmbeddedFile(name, file);
        }
        const QByteArray name = QFile::encodeName(path); // the writer keeps the pointer
        const std::unique_ptr<FILE, int (*)(FILE *)> file(fopen(name.constData(), "wb"), fclose);
        if (!file)
            return fileErrorToResult(errno);
        QPDFWriter writer(pdf);
        // The false leaves closing to the pointer above, after the checks of the stream below.
        writer.setOutputFile(name.constData(), file.get(), false);
        writer.setObjectStreamMode(qpdf_o_generate);
        protect(writer);
        writer.write();
        // The writer itself doesn't look whether all of it reached the disk.
        if (!ferror(file.get()) && !fflush(file.get()) && !flushFile(fileno(file.get())))
            return S_OK;
        return whyNot(path);
    } catch (const QPDFSystemError &problem) {
        // Has to stand before the general case, which would catch it too and lose the error
        // number.
        KxLogger::writeWarning(QStringLiteral("pdf"), QString::fromUtf8(problem.what()));
        return problem.getErrno() ? fileErrorToResult(problem.getErrno()) : E_FAIL;
    } catch (const std::exception &problem) {
        KxLogger::writeWarning(QStringLiteral("pdf"), QString::fromUtf8(problem.what()));
        // Anything else points to the pages that were read, so the folder of the temporary files
        // is tried rather than the target.
        return whyNot(temporaryFolder() + QLatin1String("/pages"));
    }
}

HRESULT ZavPDFGenerator::saveToFile(const QString &path)
{
    return writeNewFile(path, [this](const QString &name) { return writeFinished(name); });
}

HRESULT ZavPDFGenerator::saveTo(QIODevice *target)
{
    const QString finished = KTemporaryFileHelper::GenerateFile(QStringLiteral("pdf"));
    QFile file(finished);
    // The checks come first, so no document is made for a missing target. The file is finished on
    // disk before its first byte goes to the device.
    HRESULT hr = !target ? E_INVALIDARG : finished.isEmpty() ? E_FAIL : writeFinished(finished);
    if (SUCCEEDED(hr) && !file.open(QIODevice::ReadOnly))
        hr = E_FAIL;
    while (SUCCEEDED(hr) && !file.atEnd()) {
        const QByteArray part = file.read(1 << 20);
        // An empty part before the end is a failed read; without this the loop would never end. A
        // device that takes less than it was given counts as failed, too.
        if (part.isEmpty() || target->write(part) != part.size())
            hr = E_FAIL;
    }
    // Reached on success and on failure, so no copy stays behind; remove() closes the file first.
    file.remove();
    return hr;
}

}

/*
 * Turns a presentation into a PDF or OFD document by drawing its print pages, one after the other,
 * through a generator. Both public exports pick a generator and meet in exportFile, which resets
 * the state of the run and calls write for pages, links or comments, bookmarks and attachments.
 * The exporter is itself the listener of its generator, so a wish to stop comes either from a
 * phase that begins or from a question of the generator; both set m_stopped, which decides the
 * final result.
 */
#include "vyn/io/pdf/pdf_exporter.h"

#include "core/base/strings.h"
#include "core/base/temporary_files.h"
#include "core/base/units.h"
#include "core/base/variant.h"
#include "core/markup/languages.h"
#include "core/markup/ofd_generator.h"
#include "core/paint/painter_ext.h"
#include "core/text/text_format.h"
#include "core/text/text_stream.h"
#include "vyn/io/clipboard/unpacked_copy.h"
#include "vyn/io/export/slides_text.h"
#include "vyn/io/objects/ole_object.h"
#include "vyn/model/design/shapes_below.h"
#include "vyn/model/document/personal_data.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/records/comments.h"
#include "vyn/model/records/print_options.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/slide_resize.h"
#include "vyn/model/text/find_text.h"
#include "vyn/view/images/slide_links.h"
#include "vyn/view/printing/print_agent.h"

#include <QCoreApplication>
#include <QCryptographicHash>
#include <QDir>

using zbase::tv_stdptr;

namespace {

// The values index PercentBefore, and leave reads the entry after the phase: leaving Attaching
// tells entry 5, which is 85. Whoever adds or moves a phase must keep the table in step.
enum Phase { Preparing, Painting = 2, Attaching = 4, Completing = 5 };
/// Of the whole work when a phase begins.
constexpr int PercentBefore[] = { 0, 25, 25, 75, 75, 85, 100 };

bool asksToStop(const VARIANT &answer)
{
    return answer.vt == VT_BOOL && answer.boolVal != VARIANT_FALSE;
}

}

KVynPdfExporter::KVynPdfExporter(IPresentation *presentation, const PdfSettings &settings)
    : m_presentation(presentation)
    , m_settings(settings)
{
}

// Defined here because the header knows TemporaryFolder by declaration alone, and destroying the
// unique_ptr needs the whole type.
KVynPdfExporter::~KVynPdfExporter() = default;

// Listens to the generator. A final status is kept until exportFile looks at it, and the question
// whether to cancel goes on to the sink; other codes end here.
HRESULT KVynPdfExporter::Notify(int32_t code, VARIANT parameter, VARIANT *result)
{
    if (code == Finished)
        m_status = parameter.lVal;
    if (code != MayCancel || !m_sink)
        return S_OK;
    const HRESULT hr = m_sink->Notify(code, parameter, result);
    // Once set it stays set, so a later answer cannot take the stop back.
    m_stopped |= result && asksToStop(*result);
    return hr;
}

void KVynPdfExporter::tell(Code code, int value)
{
    if (m_sink)
        m_sink->Notify(code, KVariant(int32_t(value)), nullptr);
}

/// False when the sink wants to stop.
bool KVynPdfExporter::enter(int phase)
{
    // Starts empty, so a sink that doesn't answer lets the phase begin.
    KVariant answer;
    m_phase = phase;
    if (m_sink)
        m_sink->Notify(PhaseStarts, KVariant(int32_t(phase)), &answer);
    if (asksToStop(answer))
        m_stopped = true;
    return !m_stopped;
}

void KVynPdfExporter::leave(int phase)
{
    // writePages has told the percentage of painting already, page by page.
    if (phase != Painting)
        tell(Percent, PercentBefore[phase + 1]);
    tell(PhaseDone, phase);
}

HRESULT KVynPdfExporter::ExportPdfFile(const QString &path, const PrintJob &job, IKPdfExportNotify *sink)
{
    // Set before the work begins, since write and writePages choose by it between links and
    // comments, and whether to attach documents.
    m_isOfd = false;
    zpt::ZavPDFGenerator generator(this, 0);
    return exportFile(generator, path, job, sink);
}

HRESULT KVynPdfExporter::ExportOfdFile(const QString &path, const PrintJob &job, IKPdfExportNotify *sink)
{
    m_isOfd = true;
    zpt::OfdGenerator generator(this);
    return exportFile(generator, path, job, sink);
}

HRESULT KVynPdfExporter::exportFile(
    zpt::CommonGenerator &generator, const QString &path, const PrintJob &job, IKPdfExportNotify *sink)
{
    m_sink = sink;
    m_status = 0;
    m_stopped = false;
    HRESULT hr = enter(Preparing) ? write(generator, path, job) : IoStoppedByUser;
    // A stop may turn up as another error in what write returns, so m_stopped is asked first. A
    // status that came through Notify spoils a run that otherwise looks good.
    if (m_stopped)
        hr = IoStoppedByUser;
    else if (SUCCEEDED(hr) && m_status)
        hr = E_FAIL;
    if (FAILED(hr))
        tell(Finished, m_stopped ? Cancelled : Failed);
    if (m_stopped)
        tell(Stopped, m_phase);
    return hr;
}

/// In which readers speak all of it, as the first words are.
static int languageOf(IPresentation *presentation)
{
    // The language of the first letter counts: in "2024 Plan" that is the P at position 5, and the
    // digits and the blank before it are passed over.
    ISlide *first = presentation->slides()->item(0);
    AbstractTextStream *text = first ? textBefore(first) : nullptr;
    const QString letters = text ? text->text() : QString();
    const auto begin = std::find_if(letters.begin(), letters.end(), [](QChar c) { return c.isLetter(); });
    tv_stdptr<KTextFontBase> font;
    // Without a text stream the letters are empty, so the first test also keeps text from being
    // used when it is null.
    const bool isKnown = begin != letters.end() && SUCCEEDED(text->GetCurTextFont(text->LocateSpanGCP(int(begin - letters.begin())), font.put(), nullptr));
    const int own = isKnown ? int(font->GetPropA(Chp::Language, nullptr)) : 0;
    return own > 0 && !dml::languageTag(own).isEmpty() ? own : presentation->getDefaultLanguage(); // some words are in none
}

HRESULT KVynPdfExporter::write(zpt::CommonGenerator &generator, const QString &path, const PrintJob &job)
{
    tv_stdptr<IPrintService> pages;
    HRESULT hr = _vyCreatePrintService(m_presentation, job, pages.put());
    if (FAILED(hr))
        return hr;
    if (!pages->GetPageCount())
        return E_INVALIDARG; // no reader opens a document without pages

    generator.setOutputFileName(path);
    generator.setPermissions(m_settings.withheld);
    generator.setPasswords(m_settings.openPassword, m_settings.rightsPassword);
    generator.setCreator(m_settings.creator);
    QMap<QString, QString> info = m_settings.info;
    if (QString &title = info[QStringLiteral("Title")]; title.isEmpty())
        title = shownTitleText(pages->GetSlide(0)); // others may stay in the house
    generator.setInfo(info);
    generator.setLanguage(dml::languageTag(languageOf(m_presentation)));
    generator.setFontEmbedding(m_settings.embedsFonts);
    hr = generator.beginDocument(path, 72, 1);
    if (FAILED(hr))
        return hr;
    leave(Preparing);
    hr = writePages(pages.get(), &generator);
    if (FAILED(hr))
        return hr;
    addBookmarks(pages.get(), &generator);
    // A PDF has no such phase: its progress goes from 75 after the last page straight to 100,
    // while OFD passes 85 here.
    if (m_isOfd) {
        if (!enter(Attaching))
            return IoStoppedByUser;
        attachEmbeddedDocuments(pages.get(), &generator);
        leave(Attaching);
    }
    // The last moment to stop: after this the old file is gone.
    if (!enter(Completing))
        return IoStoppedByUser;
    hr = generator.endDocument();
    if (SUCCEEDED(hr))
        leave(Completing);
    return hr;
}

HRESULT KVynPdfExporter::writePages(IPrintService *pages, zpt::CommonGenerator *generator)
{
    const int count = pages->GetPageCount();
    const QSizeF size = pages->GetPageSize();
    for (int page = 0; page < count; ++page) {
        if (!enter(Painting))
            return IoStoppedByUser;
        generator->startPage(size.width(), size.height());
        // Starting a page may bring a question through Notify. After a stop no device is asked
        // for; the E_FAIL below then becomes IoStoppedByUser in exportFile.
        QPaintDevice *device = m_stopped ? nullptr : generator->paintDevice();
        if (!device)
            return E_FAIL;
        {
            // The block ends the painter before annotations are added and the page is closed.
            zpt::PainterExt painter(device);
            painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
            painter.setupPageCoordinate();
            pages->DrawPage(page, &painter);
        }
        // Painting covers 25 to 75. With four pages the first tells 25 + 50 * 1 / 4 = 37 and the
        // last 75; multiplying before dividing keeps the steps from being rounded to nothing.
        tell(Percent, PercentBefore[Painting] + 50 * (page + 1) / count);
        leave(Painting);
        if (!m_isOfd)
            addPageLinks(pages, page, generator);
        else if (m_presentation->getDataFlag(DKPresentationData::ShowsComments)) // others stay in the house
            addPageComments(pages, page, generator);
        generator->endPage();
    }
    return S_OK;
}

void KVynPdfExporter::addPageLinks(IPrintService *pages, int page, zpt::CommonGenerator *generator)
{
    // The page where a slide stands in this job, or -1 when there is no slide or the job leaves it
    // out.
    const auto pageOf = [pages](ISlide *slide) {
        for (int item = 0; slide && item < pages->GetSlideCount(); ++item) {
            if (pages->GetSlide(item) == slide)
                return pages->GetPageOfSlide(item);
        }
        return -1;
    };
    const auto isThere = [&](ISlide *slide) { return pageOf(slide) >= 0; };
    for (int item = 0; item < pages->GetSlideCount(); ++item) {
        const std::vector<SlideLink> links = pages->GetSlideLinks(item, page);
        int current = 0;
        // The place in the whole presentation, not in the job: if slides 3 to 5 are printed, item
        // 0 has index 2.
        if (!links.empty())
            m_presentation->slides()->indexOf(pages->GetSlide(item), &current);
        for (const SlideLink &link : links) {
            // Stays -1 for a link with an address. A link inside the presentation gets a page or
            // is dropped, so the tests below can tell the two apart by the sign.
            int target = -1;
            if (link.address.isEmpty()) {
                target = pageOf(m_presentation->slides()->item(slideOfLink(m_presentation, current, link.place, isThere)));
                if (target < 0)
                    continue;
            }
            zpt::CommonAnnotation *place = generator->createAnnotation(zpt::CommonAnnotation::Link, { link.rect });
            place->setBorderThickness(0);
            if (target < 0)
                place->setUri(link.address);
            else
                place->setDestination(target, 0, { 0 });
        }
    }
}

void KVynPdfExporter::addPageComments(IPrintService *pages, int page, zpt::CommonGenerator *generator)
{
    constexpr double MarkSize = 24 * 15; // as large as a sign on the screen
    const bool isNameless = staysNameless(m_presentation->getRecord()->rawParts());
    for (int item = 0; item < pages->GetSlideCount(); ++item) {
        tv_stdptr<IComments> comments;
        if (pages->GetPageOfSlide(item) != page || FAILED(pages->GetSlide(item)->getComments(comments.put())) || !comments)
            continue;
        for (int i = 0; i < comments->Count(); ++i) {
            tv_stdptr<IComment> comment;
            int x = 0, y = 0;
            if (FAILED(comments->Item(i, comment.put())) || FAILED(comment->GetPosition(&x, &y)))
                continue;
            // The mark goes through the slide's transform like the slide itself: where that halves
            // the slide, the side of 360 becomes 180.
            const QRectF place = pages->GetSlideTransform(item).mapRect(QRectF(x, y, MarkSize, MarkSize));
            zpt::CommonAnnotation *remark = generator->createAnnotation(zpt::CommonAnnotation::Highlight, { place });
            remark->setAuthor(isNameless ? QString(kNamelessAuthor) : toQString(comment->GetAuthorName()));
            remark->setText(toQString(comment->GetText()));
        }
    }
}

/// A presentation that lies in the slide becomes a document of pages, too.
QString KVynPdfExporter::documentOf(drawing::AbstractShape *shape)
{
    const EmbeddedFile file = KVynOleCoreObject::isObject(shape) ? KVynOleCoreObject(shape).file() : EmbeddedFile();
    const QFileInfo about(file.name);
    const bool isPdf = !about.suffix().compare(QLatin1String("pdf"), Qt::CaseInsensitive);
    static const QStringList packages { "pptx", "pptm", "ppsx", "ppsm", "potx", "potm" };
    constexpr int Deepest = 4; // files may lie in each other without end
    // The outermost presentation has depth 0 and one that lies in it 1. At depth 4 presentations
    // are no longer converted, while PDF files are still taken.
    const bool isPresentation = m_depth < Deepest && packages.contains(about.suffix(), Qt::CaseInsensitive);
    if (file.bytes.isEmpty() || (!isPdf && !isPresentation))
        return {};
    // Made when first needed and kept by the exporter, so the files are still there when
    // endDocument runs.
    if (!m_attached)
        m_attached = std::make_unique<TemporaryFolder>();
    // Equal files are kept once.
    const QString sum = QString::fromLatin1(QCryptographicHash::hash(file.bytes, QCryptographicHash::Md5).toHex());
    const QString folder = m_attached->filePath(sum);
    // The sum names the folder and the file keeps its own name: "plan.v2.pptx" becomes
    // "plan.v2.ofd" in it.
    const QString path = QDir(folder).filePath(about.completeBaseName() + QLatin1String(isPdf ? ".pdf" : ".ofd"));
    if (QFile::exists(path))
        return path;
    QDir().mkpath(folder);
    if (isPresentation) {
        const UnpackedCopy inner(file.bytes);
        PrintJob job;
        job.wholePage = job.plainSlides = job.choice.everySlide = true;
        tv_stdptr<IPrintOption> options;
        if (inner.get() && SUCCEEDED(inner.get()->getPrintOptions(options.put())))
            options->setPrintHidden(0);
        KVynPdfExporter exporter(inner.get());
        exporter.m_depth = m_depth + 1;
        // The slide is tested first, so nothing is exported without one. There is no sink, so this
        // inner run neither reports its progress nor can be stopped.
        const bool isDone = inner.slide() && SUCCEEDED(exporter.ExportOfdFile(path, job, nullptr));
        return isDone ? path : QString();
    }
    QFile copy(path);
    return copy.open(QIODevice::WriteOnly) && copy.write(file.bytes) == file.bytes.size() ? path : QString();
}

void KVynPdfExporter::attachEmbeddedDocuments(IPrintService *pages, zpt::CommonGenerator *generator)
{
    for (int item = 0; item < pages->GetSlideCount(); ++item) {
        const VynShapeTree *tree = pages->GetSlide(item)->getShapeTree();
        // The one in front gets the click.
        for (int i = tree->childCount() - 1; i >= 0; --i) {
            drawing::AbstractShape *shape = tree->childAt(i);
            // Both rectangles are in EMU. Looking at this first spares unpacking and converting a
            // file that nobody could click.
            const bool isSeen = !shape->isHidden() && QRectF(QPointF(), slideSize(m_presentation) * EmuPerTwip).intersects(coveredBy(*shape));
            const QString path = isSeen ? documentOf(shape) : QString();
            if (path.isEmpty())
                continue;
            const QRectF place(shape->offset() / EmuPerTwip, shape->extents() / EmuPerTwip);
            QTransform turn;
            // A point passes these steps from the last to the first: to the origin, turned, and
            // back, so the shape turns about its own centre. The slide's transform follows after
            // them.
            turn.translate(place.center().x(), place.center().y()).rotate(shape->rotation().degree()).translate(-place.center().x(), -place.center().y());
            generator->attachFile(pages->GetPageOfSlide(item), place, turn * pages->GetSlideTransform(item), path);
        }
    }
}

void KVynPdfExporter::addBookmarks(IPrintService *pages, zpt::CommonGenerator *generator)
{
    for (int item = 0; item < pages->GetSlideCount(); ++item) {
        int index = 0;
        m_presentation->slides()->indexOf(pages->GetSlide(item), &index);
        const QString title = shownTitleText(pages->GetSlide(item));
        // The number counts in the presentation: an untitled slide at index 4 is "Slide 5" even if
        // the job begins with it.
        generator->addBookmark(
            title.isEmpty() ? QCoreApplication::translate("vyn_vyncore", "Slide %1").arg(index + 1) : title,
            pages->GetPageOfSlide(item));
    }
}

/*
 * Turns a web page, or a mail that holds one, into slides. readWebPage() recognises the text and
 * settles which way follows: slides that were saved in it come back through fillSavedSlides(), one
 * picture per slide and in timed steps, while other pages go through fillSlides(), which sets
 * their pieces below each other. Both begin with a default blank document and work through the
 * class Slides, whose current slide and used height decide where the next thing goes.
 * picturesBeside() has to be asked before fillSlides(), which takes its answer.
 */
#include "modules/vynhtmlrw/import.h"

#include "core/base/units.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/dynamic_shape_factory.h"
#include "core/drawing/fill.h"
#include "core/drawing/picture_store.h"
#include "core/drawing/shape.h"
#include "core/layer/format_guard.h"
#include "core/paint/variant_image.h"
#include "core/runtime/encoding.h"
#include "core/text/text_frame.h"
#include "core/text/text_frame_visual.h"
#include "core/text/text_stream.h"
#include "modules/vynhtmlrw/page_in_mail.h"
#include "modules/vynhtmlrw/saved_slides.h"
#include "vyn/application/gate/handed_on.h"
#include "vyn/automation/shapes/media/web_pictures.h"
#include "vyn/automation/shapes/table_clipboard.h"
#include "vyn/io/clipboard/text_formats.h"
#include "vyn/io/html/html_table.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/object_creator.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/document/presentation_page_setup.h"
#include "vyn/model/layouts/default_layouts.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_resize.h"

#include <QElapsedTimer>
#include <QFileInfo>

#include <cmath>
#include <numeric>

using drawing::AbstractShape;
using zbase::tv_stdptr;

namespace vynhtmlrw {

namespace {

// Left free on each side. A slide 540 points high keeps 540 - 2 * 36 = 468 points for its
// contents.
constexpr double kMargin = 36 * EmuPerPoint;
constexpr int MostSlides = 2000;
constexpr size_t MostOnSlide = 32; ///< paragraphs: no slide has room for more

/// Listings are one paragraph of many lines, which slides could not share. What comes behind the last slide stays out: a small file may hold millions of
/// empty lines.
std::vector<HtmlParagraph> withoutLongOnes(const std::vector<HtmlParagraph> &paragraphs)
{
    constexpr int Most = 8;
    std::vector<HtmlParagraph> all;
    // 2000 slides of 32 paragraphs make 64000; collecting ends with the first paragraph beyond
    // that.
    const auto isTooMuch = [&all] { return all.size() > MostSlides * MostOnSlide; };
    for (const HtmlParagraph &paragraph : paragraphs) {
        if (isTooMuch())
            break;
        const int breaks = std::accumulate(paragraph.runs.begin(), paragraph.runs.end(), 0,
            [](int sum, const HtmlRun &run) { return sum + run.text.count(QChar(TxLineBreak)); });
        all.push_back(paragraph);
        // Up to seven line breaks the paragraph stays whole. With eight it becomes nine
        // paragraphs, which putText() can spread over slides.
        if (breaks < Most)
            continue;
        // The copy keeps the paragraph's own format; its runs are filled in again line by line.
        all.back().runs.clear();
        for (const HtmlRun &run : paragraph.runs) {
            // A run "ab", break, "cd" adds "ab" to the paragraph at hand and "cd" to a new one.
            // The first piece of a run never opens a paragraph, so runs that share a line stay
            // together. indexOf() gives -1 after the last break, which takes the rest and ends the
            // loop.
            for (int start = 0, end = 0; end >= 0 && !isTooMuch(); start = end + 1) {
                if (start) {
                    all.push_back(all.back());
                    all.back().runs.clear();
                    // Only the first line keeps the mark of its list item; the others would
                    // otherwise count as items of their own.
                    if (paragraph.list != HtmlParagraph::NoList)
                        all.back().list = HtmlParagraph::Continued;
                }
                end = run.text.indexOf(QChar(TxLineBreak), start);
                all.back().runs.push_back({ run.text.mid(start, end < 0 ? -1 : end - start), run.font });
            }
        }
    }
    return all;
}

/// About its height in points.
double heightOf(const HtmlParagraph &paragraph, double lineWidth)
{
    // Takes a character to be half as wide as its font is high: 100 characters of 12 points need
    // about 600 points, which in a line of 400 makes two lines, so 24 points. The largest font
    // counts for all lines. Only the proportions between paragraphs matter, since putText() scales
    // them to a measured height.
    double size = 1, width = 0;
    int breaks = 0;
    for (const HtmlRun &run : paragraph.runs) {
        size = std::max(size, run.font.size);
        width += run.text.size() * run.font.size / 2;
        breaks += run.text.count(QChar(TxLineBreak));
    }
    return size * std::max(1.0, std::ceil(width / lineWidth) + breaks);
}

// Fills slides from top to bottom. Pieces need a begin() first, while a saved slide begins its
// own. Once m_slide is null, whatever is put is dropped, and isFull() tells the caller. The page
// is held by reference and the presentation by plain pointer, so both must outlive the object.
class Slides {
public:
    /// beside: pictures there that people let come along, without links in their paths.
    Slides(const KImportHtml &page, IPresentation *presentation, const QStringList &beside = {})
        : m_page(page)
        , m_beside(beside)
        , m_presentation(presentation)
    {
        // Read once, so the slides must have their final size before this object is made. 14400
        // twips are 720 points or 9144000 EMU.
        float width = 0, height = 0;
        presentation->pageSetup()->getSlideWidth(&width);
        presentation->pageSetup()->getSlideHeight(&height);
        m_size = QSizeF(width, height) * EmuPerTwip;
    }

    void put(const HtmlPiece &piece)
    {
        // The functions below use m_slide unchecked.
        if (isFull())
            return;
        if (piece.kind == HtmlPiece::Text)
            putText(piece.paragraphs);
        else if (piece.kind == HtmlPiece::Table)
            putTable(*piece.table);
        else if (AbstractShape *shape = picture(piece))
            place(shape);
    }
    // The count comes from the presentation, so slides from earlier calls count towards MostSlides
    // too. At the limit, or when no slide can be made, m_slide becomes null.
    void begin()
    {
        int count = 0;
        m_presentation->slides()->getCount(&count);
        tv_stdptr<ISlide> slide;
        const bool isAdded = count < MostSlides && SUCCEEDED(newSlide(m_presentation, count, vyLayoutBlank, slide.put()));
        m_slide = isAdded ? slide->getShapeTree() : nullptr;
        m_top = kMargin;
    }
    /// What comes now, or came last, is missing.
    bool isFull() const { return !m_slide; }

    /// A slide again, from edge to edge.
    void put(const SavedSlide &saved)
    {
        begin();
        if (isFull())
            return;
        tv_stdptr<IKDrawingDataMgr> pictures;
        tv_stdptr<IKBlipAtom> atom;
        const QByteArray file = saved.picture();
        // If the picture can't be made, its slide stays empty but still counts as filled, so the
        // slides after it keep their places.
        if (file.isEmpty() || FAILED(m_slide->GetDrawingDataMgr(pictures.put())) || FAILED(pictures->pictureStore()->create(BlipSvg, zbase::byteSource(file), atom.put())))
            return;
        AbstractShape *const shape = pictureShape(atom.get());
        shape->setOffset({});
        shape->setExtents(m_size);
        shape->setDescription(saved.words);
    }

private:
    double room() const { return m_size.height() - 2 * kMargin; }

    /// False: there was no slide left for it, and it is gone.
    bool place(AbstractShape *shape)
    {
        // Pictures that are too large are made smaller in proportion: in an area of 648 by 468
        // points, one of 1296 by 468 becomes 648 by 234. Smaller ones keep their size, and so do
        // texts and tables.
        QSizeF size = shape->extents();
        const QSizeF most(m_size.width() - 2 * kMargin, room());
        if (shape->isPicture() && (size.width() > most.width() || size.height() > most.height())) {
            size.scale(most, Qt::KeepAspectRatio);
            shape->setExtents(size);
        }
        // What is first on its slide stays there even if it is too high, as moving it would only
        // leave an empty slide behind. Otherwise, on a slide of 540 points with 420 used,
        // something 100 high would end at 520, beyond 504, and moves on.
        if (m_top > kMargin && m_top + size.height() > m_size.height() - kMargin) {
            VynShapeTree *const full = m_slide;
            begin();
            // Keeps the shape alive while it belongs to neither slide. If there is no next slide,
            // it goes with this reference, so callers must not touch the shape after false.
            const ObjectRef<AbstractShape> held(shape);
            full->removeChild(shape);
            if (isFull())
                return false;
            m_slide->addChild(shape);
        }
        shape->setOffset({ kMargin, m_top });
        m_top += size.height();
        return true;
    }

    // For what lies in table cells: the shape is made on the current slide, and placeOverCells()
    // gets it without a call of place().
    AbstractShape *make(const HtmlPiece &piece) { return piece.kind == HtmlPiece::Table ? addTable(m_slide, cellsOf(piece, HtmlLook::Own)) : picture(piece); }

    AbstractShape *textBox(const std::vector<HtmlParagraph> &paragraphs)
    {
        const std::unique_ptr<drawing::KDynamicShapeFactory> factory(m_slide->createDynamicShapeFactory());
        AbstractShape *box = factory->createTextBox(drawing::ShapeRect, true, false);
        auto *text = box && box->textFrame() ? dynamic_cast<KTextStreamBase *>(box->textFrame()->ensureTextStream()) : nullptr;
        if (!text)
            return nullptr;
        // The height is only a beginning; fitting the shape to its text replaces it.
        box->setExtents({ m_size.width() - 2 * kMargin, kMargin });
        box->textFrame()->setTextWrap(drawing::TextWrapEnum::Square);
        box->textFrame()->setAutoFit(drawing::TextAutoFit::ShapeToText);
        insertText(text, 0, paragraphs, HtmlLook::Own);
        // Fits the box at once, because putText() reads its height right afterwards.
        if (drawing::AbstractTextframeVisual *visual = box->textFrame()->textVisual())
            visual->autoFit(0);
        return box;
    }

    /// As many paragraphs as fit on each slide.
    void putText(std::vector<HtmlParagraph> paragraphs)
    {
        paragraphs = withoutLongOnes(paragraphs);
        normaliseHtmlFontSizes(&paragraphs);
        // Tries up to 32 paragraphs in a real box and measures it. If it is higher than a slide,
        // the box is removed and a smaller count tried. The count falls each time, so this ends at
        // the latest with a single paragraph, which is placed even when too high.
        for (size_t done = 0, count = MostOnSlide; done < paragraphs.size() && !isFull();) {
            count = std::min(count, paragraphs.size() - done);
            const auto first = paragraphs.begin() + long(done);
            AbstractShape *const box = textBox({ first, first + long(count) });
            if (!box)
                return;
            const double height = box->extents().height();
            if (height > room() && count > 1) {
                m_slide->removeChild(box);
                std::vector<double> ends;
                for (size_t i = 0; i < count; ++i)
                    ends.push_back((i ? ends.back() : 0) + heightOf(first[long(i)], (m_size.width() - 2 * kMargin) / EmuPerPoint));
                // The estimates are scaled to the measured height. Four paragraphs estimated at
                // 100 each and measured at 600 together, with room for 468, give a limit of 400 *
                // 468 / 600 = 312: three of them end before it, so three are tried next.
                const auto full = std::upper_bound(ends.begin(), ends.end(), ends.back() * room() / height);
                count = std::clamp<size_t>(size_t(full - ends.begin()), 1, count - 1);
                continue;
            }
            place(box);
            done += count;
            count = MostOnSlide;
        }
    }

    /// As many rows as fit on each slide.
    void putTable(const KHtmlTableGrid &table)
    {
        constexpr double Smallest = 0.7;
        constexpr size_t Most = 40;
        putText(table.caption);
        const std::vector<int> cuts = table.cuts();
        // The last cut that isn't behind the heading rows, so that the repeated heading never
        // splits cells. With cuts 0, 1, 3, 4, 6 and two heading rows, only one row is repeated.
        const int headings = *(std::upper_bound(cuts.begin(), cuts.end() - 1, table.headingRows) - 1);
        const size_t end = cuts.size() - 1;
        const auto sharedBy = [end](size_t first, size_t slides) { return first + (end - first + slides - 1) / slides; };
        for (size_t from = 0, to = 0; from < end && !isFull(); from = to) {
            // Counts stretches between cuts, not rows. 90 of them need three slides of at most 40,
            // so 30 are tried first, not 40, 40 and 10.
            to = sharedBy(from, (end - from + Most - 1) / Most);
            double space = room();
            // The first part has the heading already; later ones get it again on top.
            int repeated = cuts[from] >= headings && from > 0 ? headings : 0;
            // Builds the part, measures it, and builds it again with fewer rows until it fits. 30
            // stretches that come out at 900 points, with space for 468, need two slides, so 15
            // are tried next. At least one is taken off each time, which ends the loop.
            for (bool isDone = false; !isDone;) {
                HtmlPiece part;
                part.kind = HtmlPiece::Table;
                part.table = std::make_shared<KHtmlTableGrid>(table.rowsFrom(cuts[from], cuts[to], repeated));
                AbstractShape *const shape = addTable(m_slide, cellsOf(part, HtmlLook::Own), Smallest);
                if (!shape)
                    return;
                const double height = shape->extents().height();
                // A single stretch can't be shared out, so it is measured against a whole slide:
                // place() moves it to a new one if need be.
                const bool isSingle = to - from == 1, fits = height <= (isSingle ? room() : space);
                isDone = fits || isSingle;
                if (fits) {
                    // The pieces in the cells come after place(), since they need the table's
                    // final slide and position. After false the shape is gone.
                    if (place(shape))
                        placeOverCells(part, shape, [this](const HtmlPiece &inner) { return make(inner); });
                    continue;
                }
                m_slide->removeChild(shape);
                if (isSingle && repeated) { // a high row needs the slide for itself
                    repeated = 0;
                    isDone = false;
                    continue;
                }
                if (isDone) {
                    // Even without the heading it is higher than a slide, so its contents are laid
                    // out without the table.
                    putCells(table, cuts[from], cuts[to]);
                    continue;
                }
                // It goes on over several slides, so it can begin below its heading.
                if (const double rest = m_size.height() - kMargin - m_top; rest > room() / 2)
                    space = rest;
                // All slides get about as many rows: a last one with a single row looks forgotten.
                to = std::clamp(sharedBy(from, size_t(std::ceil(height / space * double(end - from) / double(to - from)))), from + 1, to - 1);
            }
        }
    }

    /// A row higher than a slide is a page that was laid out as a table.
    void putCells(const KHtmlTableGrid &table, int firstRow, int endRow)
    {
        for (const KHtmlTableCell &cell : table.cells) {
            // A cell that spans rows belongs to the row where it begins, so it comes once.
            if (cell.area.firstRow < firstRow || cell.area.firstRow >= endRow)
                continue;
            std::vector<HtmlParagraph> paragraphs = cell.paragraphs;
            for (HtmlParagraph &paragraph : paragraphs) {
                for (HtmlRun &run : paragraph.runs)
                    run.font.color = cell.style.background.isValid() ? QColor() : run.font.color; // it stood out from there only
            }
            // Keeps the order of the cell: with five paragraphs and a table after the second,
            // paragraphs one and two are put first, then the table, then the other three. An empty
            // stretch puts nothing.
            size_t done = 0;
            const auto putUntil = [&](size_t end) {
                putText({ paragraphs.begin() + long(done), paragraphs.begin() + long(end) });
                done = end;
            };
            for (const HtmlPiece &inner : cell.inner) {
                putUntil(inner.after);
                put(inner);
            }
            putUntil(paragraphs.size());
        }
    }

    AbstractShape *pictureShape(IKBlipAtom *picture)
    {
        const std::unique_ptr<drawing::KDynamicShapeFactory> factory(m_slide->createDynamicShapeFactory());
        AbstractShape *shape = factory->createShapeFrom(drawing::ShapeRect, false);
        drawing::Fill fill(drawing::FillPicture);
        fill.setBlip(drawing::Blip(picture));
        fill.setStretched(true);
        shape->setPicture(fill);
        return shape;
    }

    // While nothing was agreed to, no file is opened. Otherwise the path that fileSource() reports
    // for the file it opened is compared with the agreed ones, not the path that the page wrote.
    zbase::ByteSourcePtr pictureBeside(const HtmlPiece &piece, QSizeF *size) const
    {
        QString real;
        const zbase::ByteSourcePtr bytes = m_beside.isEmpty() ? nullptr : zbase::fileSource(m_page.fileToAskFor(piece, size), &real);
        return m_beside.contains(real) ? bytes : nullptr;
    }

    AbstractShape *picture(const HtmlPiece &piece)
    {
        tv_stdptr<IKDrawingDataMgr> pictures;
        tv_stdptr<IKBlipAtom> atom;
        QSizeF size;
        // Pictures that came with the page go first, then agreed files beside it. If neither has
        // any bytes, a web address still gives a waiting picture; without one there is no shape.
        const zbase::ByteSourcePtr own = m_page.importImage(piece, &size), bytes = own ? own : pictureBeside(piece, &size);
        const QString address = m_page.webAddress(piece);
        if ((!bytes && address.isEmpty()) || FAILED(m_slide->GetDrawingDataMgr(pictures.put())))
            return nullptr;
        // What lies on the web comes when somebody agrees to it.
        if (!bytes)
            size = piece.size.isEmpty() ? KImgDownLoadMgr::sizeWhileUnknown() : piece.size;
        IKPictureStore *const store = pictures->pictureStore();
        if (FAILED(bytes ? store->create(BlipUnknown, drawing::inKnownFormat(bytes), atom.put())
                         : KImgDownLoadMgr::createWaitingPicture(store, address, size, atom.put())))
            return nullptr;
        AbstractShape *const shape = pictureShape(atom.get());
        shape->setExtents(size * EmuPerPoint);
        return shape;
    }

    const KImportHtml &m_page;
    const QStringList m_beside;
    IPresentation *const m_presentation;
    QSizeF m_size; ///< EMU, as all here
    VynShapeTree *m_slide = nullptr; ///< null: no more can be added
    // Top edge of the next thing. While it equals kMargin, the slide counts as empty in place().
    double m_top = 0;
};

}

std::unique_ptr<WebPage> readWebPage(const QString &path, const QByteArray &bytes)
{
    constexpr int Beginning = 1024;
    const QByteArray start = bytes.left(Beginning).toLower();
    // Mail is tested first, as the beginning of a mail may hold "<html" as well. A bare "<p>"
    // passes as a page only in a file whose ending begins with "htm".
    const bool isMail = start.contains("mime-version:") || start.contains("multipart/related");
    const bool isPage = start.contains("<html") || start.contains("<!doctype html") || start.contains("<body")
        || (start.contains('<') && QFileInfo(path).suffix().startsWith(QLatin1String("htm"), Qt::CaseInsensitive));
    const QString text = isMail ? pageInMail(bytes) : isPage ? textOfWebPage(bytes) : QString();
    if (text.isEmpty())
        return nullptr;
    // A page from a mail has no place on the disk, so it gets an empty address here.
    const QUrl place = isMail ? QUrl() : QUrl::fromLocalFile(path);
    std::vector<SavedSlide> slides = savedSlides(text, KImportHtml(QString(), place));
    // When there are saved slides, the contents are left empty, so the page isn't laid out a
    // second time as text.
    KImportHtml contents(slides.empty() ? text : QString(), place, KImportHtml::WholePage);
    return std::make_unique<WebPage>(WebPage { path, std::move(contents), std::move(slides) });
}

/// Slides get the form that the pictures have.
static void fitSlides(const WebPage &page, IPresentation *presentation)
{
    const zpt::VariantImage picture = zpt::VariantImage::fromRawData(page.slides.front().picture());
    const QSizeF usual = slideSize(presentation), drawn(picture.widthIn(zpt::LengthUnit::Point), picture.heightIn(zpt::LengthUnit::Point));
    // Also keeps the division below from a height of zero.
    if (drawn.isEmpty())
        return;
    const double shape = drawn.width() / drawn.height(), side = usual.height();
    // The shorter side gets the usual height. With 540 points, a picture of 16 to 9 makes slides
    // of 960 by 540, and one of 3 to 4 makes them 540 by 720. A difference of up to a point
    // changes nothing.
    const QSizeF size = shape < 1 ? QSizeF(side, side / shape) : QSizeF(side * shape, side);
    if (std::abs(size.width() - usual.width()) > 1 || std::abs(size.height() - usual.height()) > 1)
        resizeSlides(presentation, size, ScaleSlideMode::EnsureFit);
}

HRESULT fillSavedSlides(WebPage *page, IPresentation *presentation, double seconds)
{
    QElapsedTimer time;
    time.start();
    // Only the first call makes the document; later ones go on with the slide at page->filled,
    // which has to exist.
    if (!page->filled) {
        const HRESULT hr = KVynObjectCreator::newDefaultBlankDocument(presentation);
        if (FAILED(hr))
            return hr;
    }
    const TransactionLockGuard lock(presentation->documentLayer(), true);
    // Must come before Slides is made, which reads the slide size only once.
    if (!page->filled)
        fitSlides(*page, presentation);
    Slides slides(page->contents, presentation);
    // Puts at least one slide however short the time, so repeated calls come to an end. A slide
    // that could not be added isn't counted, and the answer is then S_OK, as calling again would
    // not help.
    do
        slides.put(page->slides[page->filled]);
    while (!slides.isFull() && ++page->filled < page->slides.size() && time.elapsed() < seconds * 1000);
    return !slides.isFull() && page->filled < page->slides.size() ? S_FALSE : S_OK;
}

// Goes down into tables within cells too. A piece without a table gives an empty list of cells.
static void addFilesToAskFor(const KImportHtml &page, const std::vector<HtmlPiece> &pieces, QStringList *files)
{
    for (const HtmlPiece &piece : pieces) {
        QSizeF size;
        if (const QString file = piece.kind == HtmlPiece::Picture ? page.fileToAskFor(piece, &size) : QString(); !file.isEmpty())
            files->append(file);
        for (const KHtmlTableCell &cell : piece.table ? piece.table->cells : std::vector<KHtmlTableCell>())
            addFilesToAskFor(page, cell.inner, files);
    }
}

QStringList picturesBeside(const WebPage &page)
{
    QStringList files;
    addFilesToAskFor(page.contents, page.contents.pieces(), &files);
    // A picture that the page shows ten times is asked for once.
    files.removeDuplicates();
    return agreedFiles(Asker::ofFile(page.path), files);
}

HRESULT fillSlides(const WebPage &page, IPresentation *presentation, const QStringList &beside)
{
    const HRESULT hr = KVynObjectCreator::newDefaultBlankDocument(presentation);
    if (FAILED(hr))
        return hr;
    const TransactionLockGuard lock(presentation->documentLayer(), true);
    Slides slides(page.contents, presentation, beside);
    // put() does nothing without a slide, and an empty page still gets one.
    slides.begin();
    for (const HtmlPiece &piece : page.contents.pieces())
        slides.put(piece);
    return slides.isFull() || page.contents.isCut() ? S_FALSE : S_OK;
}

}

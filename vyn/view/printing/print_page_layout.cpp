/*
 * Works out from print options, page setup and the printer's paper where slides, notes and outline
 * text stand on printed pages. The constructor and setDevice read the settings first and then lay
 * out the frames, since the layout narrows the area that the settings have set. Which page a slide
 * or a stretch of text falls on is found later, at the first question about pages, and kept until
 * the settings are read again. Painting goes by the same frames and entries, so text must be laid
 * out there with the widths and scales used here.
 */
#include "vyn/view/printing/print_page_layout.h"

#include "core/drawing/shape.h"
#include "core/layer/format_guard.h"
#include "core/text/text_frame.h"
#include "core/text/text_layout.h"
#include "core/text/text_stream.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/document/presentation_page_setup.h"
#include "vyn/model/records/print_options.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/text/text_fonts.h"
#include "vyn/view/images/slide_image_generator.h"
#include "vyn/view/images/slide_links.h"
#include "vyn/view/panes/pane_lookups.h"
#include "vyn/view/printing/outline_text.h"
#include "vyn/view/printing/print_sheets.h"

#include <algorithm>
#include <tuple>

using zbase::tv_stdptr;

constexpr double EdgeOfPage = 0.02; ///< left free where the printer doesn't say
constexpr double EdgeOfHandout = 359.75; ///< a quarter of an inch

static bool isOutline(PrintSheet sheet)
{
    return sheet == PrintSheet::Outline || sheet == PrintSheet::OutlineOfSlide;
}

KPrintPageLayout::KPrintPageLayout(VynDocumentLayer *document, IPresentation *presentation, const PrintJob &job)
    : m_document(document)
    , m_presentation(presentation)
    , m_job(job)
{
    // An empty size stands for no device yet: the paper then comes from the page setup.
    reloadSettings(QSizeF());
    layoutFrames();
}

KPrintPageLayout::~KPrintPageLayout() = default;

// The pointer is borrowed from m_items, which reloadSettings fills anew.
ISlide *KPrintPageLayout::itemAt(int index) const
{
    return index >= 0 && index < itemCount() ? m_items[size_t(index)].get() : nullptr;
}

void KPrintPageLayout::setDevice(const QRect &printable, const QSizeF &paper)
{
    if (paper.isEmpty() || m_paper.isEmpty() || (printable == m_deviceRect && paper == m_paper))
        return;
    // The rectangle has to be stored first, because reloadSettings reads it to find m_area.
    m_deviceRect = printable;
    reloadSettings(paper);
    layoutFrames();
}

// Callers divide by this, so a sheet without a count of its own gives 1, not 0.
int KPrintPageLayout::slidesPerPage() const
{
    switch (m_sheet) {
    case PrintSheet::Handouts2:
        return 2;
    case PrintSheet::Handouts3:
    case PrintSheet::Handouts3WithNotes:
        return 3;
    case PrintSheet::Handouts4:
        return 4;
    case PrintSheet::Handouts6:
        return 6;
    case PrintSheet::Handouts9:
        return 9;
    default:
        return 1;
    }
}

int KPrintPageLayout::pageCount()
{
    if (isOutline(m_sheet)) {
        paginateOutline();
        return m_outlinePages;
    }
    paginateNotes();
    // With notes a slide can take several places, so entries are counted instead of slides. The
    // division rounds up: 7 places at 3 on a page give (7 + 2) / 3 = 3 pages.
    const int places = showsNotes() ? int(m_notesPlaces.size()) : itemCount();
    return (places + slidesPerPage() - 1) / slidesPerPage();
}

int KPrintPageLayout::placeOfItem(int index)
{
    if (!showsNotes())
        return index;
    paginateNotes();
    // Entries of one slide follow each other, and the first of them is the one that shows the
    // slide itself.
    const auto found = std::find_if(m_notesPlaces.begin(), m_notesPlaces.end(), [index](const NotesEntry &e) { return e.item == index; });
    return found == m_notesPlaces.end() ? 0 : int(found - m_notesPlaces.begin());
}

int KPrintPageLayout::pageOfItem(int index)
{
    if (!isOutline(m_sheet))
        return placeOfItem(index) / slidesPerPage();
    paginateOutline();
    const auto found
        = std::find_if(m_outline.begin(), m_outline.end(), [index](const OutlineEntry &e) { return e.item == index; });
    // An item that isn't there gives page 0, which can't be told from the first page.
    return found == m_outline.end() ? 0 : found->page;
}

// Scales first and moves afterwards, as Qt applies the left factor first. With a page of 100 x 50
// and a frame at (10, 20) of 200 x 100, the point (50, 25) becomes (100, 50) and then (110, 70).
// The page must not be empty, since its sides are divisors.
static QTransform into(const QRectF &frame, const QSizeF &page)
{
    return QTransform::fromScale(frame.width() / page.width(), frame.height() / page.height())
        * QTransform::fromTranslate(frame.x(), frame.y());
}

QTransform KPrintPageLayout::itemTransform(int index)
{
    if (m_sheet == PrintSheet::Notes) {
        INotesPage *notes = itemAt(index) ? itemAt(index)->getNotesPage() : nullptr;
        // Without a notes page this stays empty and the transform shrinks everything to nothing,
        // so itemLinks drops the slide's links.
        QRectF frame;
        if (notes)
            pageGenerator()->withVisual(notes, { QPointF(), m_notes }, [&](AbstractVisual *page) { frame = placeOfSlide(notes, page); });
        return into(frame, m_slide) * into(m_area, m_notes);
    }
    // Outlines have no frames, so they get the identity here.
    const size_t place = size_t(placeOfItem(index) % slidesPerPage());
    return place < m_frames.size() ? into(m_frames[place], m_slide) : QTransform();
}

std::vector<SlideLink> KPrintPageLayout::itemLinks(int index, int page)
{
    std::vector<SlideLink> found;
    ISlide *slide = itemAt(index);
    const auto add = [&found](const SlideLink &link, const QSizeF &size, const QTransform &place) {
        found.push_back(link);
        // Cut while still in the coordinates of the slide or notes page, so that nothing reaches
        // over the edge of its place on the paper.
        found.back().rect = place.mapRect(link.rect & QRectF(QPointF(), size));
        if (found.back().rect.isEmpty()) // beside the slide; notes may do without theirs
            found.pop_back();
    };
    if (!slide || isOutline(m_sheet))
        return found;
    // A slide with long notes is spread over several pages, but is shown on the first of them
    // only.
    if (pageOfItem(index) == page) {
        for (const SlideLink &link : slideGenerator()->links(slide, { QPointF(), m_slide }))
            add(link, m_slide, itemTransform(index));
    }
    INotesPage *notes = m_sheet == PrintSheet::Notes ? slide->getNotesPage() : nullptr;
    // There is one entry to a page of notes, so the page number is also the index. pageCount()
    // fills the entries before they are read.
    if (!notes || page < 0 || page >= pageCount() || m_notesPlaces[size_t(page)].item != index)
        return found;
    const NotesEntry &entry = m_notesPlaces[size_t(page)];
    const drawing::AbstractShape *body = entry.text == NotesStretch() ? nullptr : GetPlaceholderShape(notes, PlaceholderBody);
    for (SlideLink &link : pageGenerator()->links(notes, { QPointF(), m_notes })) {
        if (body && link.textOf == body->id()) {
            // Links are cut to the stretch of this page, then moved along with it. If the stretch
            // from 5000 to 9000 begins at 1000 here, a link at 5200 moves by -4000 to 1200. Links
            // of other stretches become empty and are dropped by add.
            link.rect &= QRectF(0, entry.text.first, m_notes.width(), entry.text.second - entry.text.first);
            link.rect.translate(0, entry.top - entry.text.first);
        }
        add(link, m_notes, into(m_area, m_notes));
    }
    return found;
}

void KPrintPageLayout::reloadSettings(const QSizeF &device)
{
    // Pages found earlier depend on the old sheet, area and slides. Empty containers and a zero
    // count are what make the paginate methods run again.
    m_outline.clear();
    m_outlinePages = 0;
    m_lastOutline = {};
    m_notesPlaces.clear();
    int sheet = 1, order = 1, frame = 1, fit = 0, orientation = IPageSetup::Portrait;
    tv_stdptr<IPrintOption> options;
    // The colour type isn't touched here and keeps its initial 1, with which withInk paints
    // unchanged.
    if (m_job.plainSlides) {
        frame = 0;
        fit = 1;
    } else if (SUCCEEDED(m_presentation->getPrintOptions(options.put()))) {
        options->getOutputType(&sheet);
        options->getFrameSlides(&frame);
        options->getFitToPage(&fit);
        options->getPrintColorType(&m_colorType);
        order = options->getStoredValue(IPrintOption::HandoutOrder);
    }
    m_sheet = PrintSheet(sheet);
    m_frameSlides = frame != 0;
    m_fitToPage = fit != 0;
    m_rowsFirst = order == 2;

    float width = 0, height = 0;
    if (IPageSetup *setup = m_presentation->pageSetup()) {
        setup->getPageWidth(&width);
        setup->getPageHeight(&height);
        setup->getNotesOrientation(&orientation);
    }
    m_landscape = orientation == IPageSetup::Landscape;
    // A missing setup, or sides below one twip, would make the later divisions useless; a fixed
    // upright size takes its place.
    m_paper = width >= 1 && height >= 1 ? QSizeF(width, height) : QSizeF(11906, 16838);
    m_slide = getSlideSizeF(m_presentation);
    m_notes = getNotesPageSize(m_presentation);
    if (m_job.wholePage)
        m_paper = m_sheet == PrintSheet::Slides ? m_slide : m_notes;

    // Slides turn the paper their own way, other sheets the way of the notes. Paper of 12000 x
    // 16000 under a slide of 14400 x 10800 is turned to 16000 x 12000. Squares count as upright.
    const bool ofSlide = m_sheet == PrintSheet::Slides || m_sheet == PrintSheet::OutlineOfSlide;
    const bool upright = ofSlide ? m_slide.height() >= m_slide.width() : !m_landscape;
    if (upright != (m_paper.height() >= m_paper.width()))
        m_paper.transpose();
    // Comes after the turning: a device's paper is taken as it is, even if it lies the other way.
    if (!device.isEmpty())
        m_paper = device;

    const QRectF whole(QPointF(), m_paper), printable = m_deviceRect;
    const double edge = m_job.wholePage || m_job.usesPrintableArea ? 0 : EdgeOfPage;
    // With margins, paper 12000 wide loses 240 on the left and 240 on the right. Otherwise the
    // edge is 0 and this is the whole paper.
    m_area = whole.adjusted(edge * whole.width(), edge * whole.height(), -edge * whole.width(), -edge * whole.height());
    // A printable rectangle that is empty or reaches beyond the paper is ignored, and the whole
    // paper stays the area.
    if (!m_job.wholePage && m_job.usesPrintableArea && !printable.isEmpty() && whole.contains(printable))
        m_area = printable;
    m_items = collectPrintSlides(m_presentation, m_job.choice);
}

/// Handouts and notes have the proportions of the notes page.
void KPrintPageLayout::adjustArea()
{
    if (m_job.wholePage)
        return;
    const QRectF inner = m_area.adjusted(EdgeOfHandout, EdgeOfHandout, -EdgeOfHandout, -EdgeOfHandout);
    if (!m_job.usesPrintableArea || inner.isEmpty()) {
        m_area = fitRectToAspect(m_area, m_notes);
    } else if (!m_fitToPage) {
        m_area = fitRectToAspect(inner, m_notes);
    } else if (m_sheet == PrintSheet::Notes) {
        // Takes the proportions of the area within the margins, but as large as the printer
        // allows, and fits the notes page into that.
        m_area = fitRectToAspect(fitRectToAspect(m_area, inner.size()), m_notes);
    } else if (isOutline(m_sheet) || m_sheet == PrintSheet::Handouts3WithNotes) {
        m_area = fitRectToAspect(m_area, m_notes);
    } else {
        // The full width is used, and only the height follows the notes page. An area of 10800 x
        // 16000 and notes of 9000 x 12000 give a scale of min(1.2, 1.33) = 1.2 and a height of
        // 14400, so 800 stay free above and below.
        const double scale = std::min(m_area.width() / m_notes.width(), m_area.height() / m_notes.height());
        const double height = scale * m_notes.height();
        m_area = QRectF(m_area.x(), m_area.center().y() - height / 2, m_area.width(), height);
    }
}

QRectF KPrintPageLayout::slideFrame() const
{
    if (m_job.wholePage)
        return fitRectToAspect(m_area, m_slide);
    if (!m_job.usesPrintableArea) {
        const QSizeF box(m_area.width() * 0.89, m_area.height() * 0.94);
        return fitRectToAspect({ m_area.center() - QPointF(box.width(), box.height()) / 2, box }, m_slide);
    }
    // Slides larger than the paper shrink even when they should keep their size: nothing is to be cut off. Drawings to scale on
    // slides as large as it stay true, and lose what the printer doesn't reach.
    constexpr double Rounding = 20;
    // Sizes rounded differently shouldn't shrink a slide: one of 14400 still counts as fitting on
    // paper of 14390.
    const bool isTooLarge = m_slide.width() > m_paper.width() + Rounding || m_slide.height() > m_paper.height() + Rounding;
    // The shadow lies only right and below, but the room is kept on all four sides so that the
    // slide stays centred.
    const double room = m_frameSlides ? FrameShadow : 0;
    if (m_fitToPage || isTooLarge)
        return fitRectToAspect(m_area.adjusted(room, room, -room, -room), m_slide);
    return { m_area.center() - QPointF(m_slide.width(), m_slide.height()) / 2, m_slide };
}

/// Notes pages get what their master shows when somebody looks at them first. That changes nothing, and nothing is there
/// to undo.
void KPrintPageLayout::fillNotesPages()
{
    const TransactionLockGuard unrecorded(m_document, true);
    // Only notes pages without a single shape are filled; what somebody has deleted in part isn't
    // brought back.
    for (const auto &slide : m_items) {
        INotesPage *notes = slide->getNotesPage();
        if (notes && !notes->getShapeTree()->getChildCount())
            notes->createPlaceholdersFromMaster();
    }
}

void KPrintPageLayout::layoutFrames()
{
    m_frames.clear();
    if (m_sheet == PrintSheet::Slides) {
        m_frames.push_back(slideFrame());
        return;
    }
    // Has to come before the frames, which are all derived from the narrowed area.
    adjustArea();
    if (m_sheet == PrintSheet::Notes) {
        fillNotesPages();
        return;
    }
    if (isOutline(m_sheet)) {
        m_outlineArea = QRectF(m_area.x() + 0.168 * m_area.width(), m_area.y() + 0.15 * m_area.height(),
            0.72 * m_area.width(), 0.75 * m_area.height());
        return;
    }
    // The sheet knows only the size of the area, so the places come back relative to its corner
    // and are moved there. Where there are lines or notes beside the slides, painting expects
    // their places behind those of the slides.
    HandoutSheet sheet;
    sheet.paper = m_area.size();
    sheet.slide = m_slide;
    sheet.slidesPerPage = slidesPerPage();
    sheet.landscape = m_landscape;
    sheet.rowsFirst = m_rowsFirst;
    sheet.fillPage = m_fitToPage;
    for (const QRectF &place : layoutHandoutPage(sheet))
        m_frames.push_back(place.translated(m_area.topLeft()));
}

void KPrintPageLayout::paginateOutline()
{
    // A count above zero means that the work is done.
    if (m_outlinePages)
        return;
    constexpr double Gap = 180; // between slides
    double top = Gap;
    int page = 0;
    for (int i = 0; i < itemCount(); ++i) {
        const OutlineText text(m_items[size_t(i)].get());
        const double height = text.height(m_outlineArea.width());
        const double overflow = top + height - m_outlineArea.height();
        // On an empty page top is still Gap. An entry there is never moved on, as that would leave
        // a blank page.
        const bool first = top <= Gap;
        // An entry moves to the next page when it fits there, or when hardly any of it would stand here.
        const bool moves = overflow > 0 && (height <= m_outlineArea.height() - Gap || overflow > 0.8 * height);
        // With 12000 of height, an entry of 3000 at 10000 overflows by 1000 and moves. One of
        // 13000 at 2000 fits on no page and overflows by only 3000, less than 0.8 * 13000, so it
        // begins here and is split.
        if (!first && (moves || m_sheet == PrintSheet::OutlineOfSlide)) {
            ++page;
            top = Gap;
        }
        for (int from = 0, end = 0; from != OutlineText::End; from = end) {
            // What is longer goes on on the next page.
            if (from) {
                ++page;
                top = Gap;
            }
            double used = 0;
            // Gives the line where the next page has to go on, and the height taken by the lines
            // before it.
            std::tie(end, used) = text.fit({ m_outlineArea.width(), m_outlineArea.height() - top }, from);
            m_outline.push_back({ top, used, page, i, from });
            top += used;
        }
        top += Gap;
    }
    m_outlinePages = m_outline.empty() ? 0 : page + 1;
}

// Each item adds at least one entry, with or without notes, so every slide keeps its place.
void KPrintPageLayout::paginateNotes()
{
    if (!showsNotes() || !m_notesPlaces.empty())
        return;
    for (int i = 0; i < itemCount(); ++i) {
        if (m_sheet == PrintSheet::Notes)
            addNotesPages(i);
        else
            addNotesBeside(i);
    }
}

void KPrintPageLayout::addNotesPages(int item)
{
    INotesPage *notes = itemAt(item)->getNotesPage();
    const size_t before = m_notesPlaces.size();
    const UnfollowedLinks unfollowed; // the last one is painted as it was measured
    if (notes) {
        pageGenerator()->withVisual(notes, { QPointF(), m_notes }, [&](AbstractVisual *page) {
            const std::vector<NotesStretch> stretches = stretchesOf(notes, page);
            const QRectF frame = placeOfFrame(notes, page);
            for (const NotesStretch &text : stretches) {
                // Compares addresses, so the loop has to go by reference; a copy would never be
                // the first.
                const bool isFurther = &text != &stretches.front();
                const double top = isFurther ? topOfFurtherNotes(notes, page) : text.first;
                // The space above the first text is kept above and below every stretch. A frame at
                // 8000 with text from 8100 to 12100 has an inset of 100 and needs 4000 + 200 =
                // 4200; it never becomes lower than its own height.
                const double inset = std::max(0., stretches.front().first - frame.top()), height = text.second - text.first + 2 * inset;
                m_notesPlaces.push_back({ item, text, top, isFurther, 1, frame, { frame.left(), top - inset, frame.width(), std::max(height, frame.height()) } });
            }
        });
    }
    if (m_notesPlaces.size() == before)
        m_notesPlaces.push_back({ item, {}, 0, false });
}

std::shared_ptr<ZavRenderCache> KPrintPageLayout::notesBeside(int item, double scale) const
{
    INotesPage *notes = itemAt(item)->getNotesPage();
    drawing::AbstractShape *body = notes ? GetPlaceholderShape(notes, PlaceholderBody) : nullptr;
    if (!body || shapeText(body).trimmed().isEmpty())
        return nullptr;
    TxLayout layout;
    // Letters are scaled when painted, so lines are broken at a wider width: 3500 at a scale of
    // 0.7 is laid out at 5000.
    layout.width = m_frames.back().width() / scale;
    layout.theme = notes->getThemeAgent();
    return layout.layOut(body->textFrame()->ensureTextStream(), nullptr);
}

/// Letters shrink as long as they can be read well. What is longer still takes the places of further slides.
void KPrintPageLayout::addNotesBeside(int item)
{
    constexpr double Smallest = 0.7, Step = 0.1;
    const double room = m_frames.back().height();
    double scale = 1;
    // Tries 1, 0.9, 0.8 and 0.7, laying the text out anew each time because lines break elsewhere.
    // The 0.01 keeps rounding errors from leaving out the last step.
    std::shared_ptr<ZavRenderCache> text = notesBeside(item, scale);
    while (text && text->height() * scale > room && scale - Step > Smallest - 0.01)
        text = notesBeside(item, scale -= Step);
    m_notesPlaces.push_back({ item, {}, 0, false, scale });
    int count = text ? int(text->lines().size()) : 0;
    // Blank lines at the end would otherwise claim further places with nothing to read on them.
    while (count && text->lineBox(count - 1).width <= 0) // nothing is written behind it
        --count;
    for (int line = 0; line < count; ++line) {
        const double top = text->lines()[size_t(line)].top, bottom = top + text->lineBox(line).height;
        const NotesStretch &last = m_notesPlaces.back().text;
        // With a scale of 0.7 and room for 2900, a line ending at 4000 takes 2800 and stays; the
        // next, ending at 4250, would need 2975 and opens a new entry at 4000. A line higher than
        // the place still gets into an empty stretch, or it would stand nowhere.
        if ((bottom - last.first) * scale > room && last.second > last.first)
            m_notesPlaces.push_back({ item, { top, top }, 0, true, scale });
        // Fetched again, as the reference above may dangle after push_back.
        m_notesPlaces.back().text.second = bottom;
    }
}

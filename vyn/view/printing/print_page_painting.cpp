// How KPrintPageLayout draws its pages.
#include "core/drawing/fill.h"
#include "core/drawing/shape.h"
#include "core/paint/ink.h"
#include "core/paint/page_device.h"
#include "core/paint/painter_ext.h"
#include "core/text/text_frame.h"
#include "core/text/text_painter.h"
#include "core/text/text_stream.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/handout_master.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/text/slide_text_filter.h"
#include "vyn/model/text/text_fonts.h"
#include "vyn/view/images/slide_image_generator.h"
#include "vyn/view/printing/outline_text.h"
#include "vyn/view/printing/print_page_layout.h"
#include "vyn/view/printing/print_sheets.h"

#include <algorithm>

using zbase::tv_stdptr;

namespace {

KDrawingEnvParam outputEnvironment()
{
    KDrawingEnvParam environment;
    environment.output = true;
    return environment;
}

/// Handouts show the number of the sheet, the date and so on where their master has the names of these.
class FieldsOfSheet {
public:
    // Without a master no filter is fetched, and the destructor then has nothing to take back.
    FieldsOfSheet(IPresentation *presentation, ISlideBase *master, int number)
    {
        if (master && SUCCEEDED(presentation->getTextFilter(m_filter.put()))) {
            m_filter->SetSlide(master, 1);
            m_filter->SetFixedNumber(number);
        }
    }
    // Takes master and number out of the filter again, so that they hold only while this object
    // lives. It has to outlive the painting of the master.
    ~FieldsOfSheet()
    {
        if (m_filter) {
            m_filter->SetSlide(nullptr, 0);
            m_filter->SetFixedNumber(-1);
        }
    }
    // A copy would reset the filter while the other object still needs it.
    FieldsOfSheet(const FieldsOfSheet &) = delete;

private:
    tv_stdptr<IKTextFilter> m_filter;
};

void drawRuledLines(const QRectF &frame, zpt::PainterExt *painter)
{
    constexpr int Lines = 7;
    painter->setPen(QPen(Qt::black, 10));
    // Starts at 1, so the top edge stays free and the last line is the bottom edge: a frame 3500
    // high gets lines at 500, 1000 and so on to 3500.
    for (int i = 1; i <= Lines; ++i) {
        const double y = frame.y() + frame.height() * i / Lines;
        (*painter)->drawLine(QPointF(frame.left(), y), QPointF(frame.right(), y));
    }
}

}

void KPrintPageLayout::draw(int page, zpt::PainterExt *painter)
{
    const UnfollowedLinks unfollowed;
    // pageCount() also does the pagination, and the methods below read its entries without asking
    // again.
    if (page < 0 || page >= pageCount())
        return;
    withInk(painter, [this, page](zpt::PainterExt *inked) { drawColored(page, inked); });
}

void KPrintPageLayout::withInk(zpt::PainterExt *painter, const std::function<void(zpt::PainterExt *)> &paint) const
{
    if (m_colorType <= 1)
        return paint(painter);
    // The colours are taken out on the way, so that letters stay letters.
    const QTransform place = painter->transform();
    // The transform moves to the filtering painter. Left on this one as well, it would be applied
    // twice to what the device passes on.
    painter->save();
    painter->resetTransform();
    {
        // The block ends the inner painter first and its device next, both before the outer
        // painter gets its state back.
        zpt::PageDevice colorless(painter->painter(),
            m_colorType == 2 ? zpt::InkColors::Greys : zpt::InkColors::BlackAndWhite);
        zpt::PainterExt filtered(&colorless);
        filtered.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
        filtered.setupPageCoordinate();
        // Comes after the page coordinates are set up, so that the caller's transform is the one
        // that holds.
        filtered.setTransform(place);
        paint(&filtered);
    }
    painter->restore();
}

void KPrintPageLayout::drawColored(int page, zpt::PainterExt *painter)
{
    // Goes first, since slides and outline text stand on top of the handout master. For notes it
    // already paints the whole page, so only the frame is left to do.
    drawBackground(page, painter);
    if (m_sheet == PrintSheet::Outline || m_sheet == PrintSheet::OutlineOfSlide) {
        drawOutline(page, painter);
        return;
    }
    if (m_sheet == PrintSheet::Notes)
        return drawPrintSlideFrame(m_area, painter);
    const int perPage = slidesPerPage();
    if (m_sheet == PrintSheet::Handouts3WithNotes) {
        // Places are counted through all pages: page 1 with 3 places shows entries 3, 4 and 5. The
        // last page may have fewer.
        for (int i = 0; i < perPage && page * perPage + i < int(m_notesPlaces.size()); ++i) {
            const NotesEntry &entry = m_notesPlaces[size_t(page * perPage + i)];
            // Where long notes go on, the place of the slide stays empty and only the text beside
            // it is filled.
            if (!entry.isFurther)
                drawSlide(entry.item, m_frames[size_t(i)], painter);
            drawNotesBeside(entry, m_frames[size_t(i + perPage)], painter);
        }
        return;
    }
    for (int i = 0; i < perPage && page * perPage + i < itemCount(); ++i) {
        drawSlide(page * perPage + i, m_frames[size_t(i)], painter);
        // Places for lines follow those of the slides in m_frames: slide 1 of the page has its
        // lines in frame 4.
        if (m_sheet == PrintSheet::Handouts3)
            drawRuledLines(m_frames[size_t(i + perPage)], painter);
    }
}

void KPrintPageLayout::drawPrintSlideFrame(const QRectF &rect, zpt::PainterExt *painter) const
{
    if (!m_frameSlides)
        return;
    // The two bars begin a little below and right of the slide's corners and meet at the lower
    // right. They lie outside the rectangle, in the room that slideFrame leaves when it fits a
    // slide to the area.
    if (m_sheet == PrintSheet::Slides) {
        constexpr double Begin = 52; // about 3.5 pixels of a screen
        const zpt::InkedAreas shadow(painter->painter());
        (*painter)->fillRect(QRectF(rect.right(), rect.top() + Begin, FrameShadow, rect.height()), Qt::black);
        (*painter)->fillRect(QRectF(rect.left() + Begin, rect.bottom(), rect.width(), FrameShadow), Qt::black);
    }
    painter->setPen(QPen(Qt::black, 10));
    painter->setBrush(Qt::NoBrush);
    (*painter)->drawRect(rect);
}

void KPrintPageLayout::drawBackground(int page, zpt::PainterExt *painter)
{
    if (m_sheet == PrintSheet::Slides || m_sheet == PrintSheet::OutlineOfSlide)
        return;
    ISlideBase *handout = m_sheet == PrintSheet::Notes ? nullptr : m_presentation->handoutMaster();
    // Declared before the painting and destroyed after it, so the number of the sheet holds for
    // all of the master. Sheets count from 1, pages from 0.
    const FieldsOfSheet fields(m_presentation, handout, page + 1);
    const zpt::GraphicsStorer state(painter->painter());
    // The clip is given in page coordinates and so has to come before the move. Afterwards one
    // unit is one twip of the notes page, which the callees rely on; an area of 10800 for notes of
    // 9000 wide gives a scale of 1.2.
    painter->setClipRect(m_area, Qt::IntersectClip);
    painter->translate(m_area.topLeft());
    painter->scale(m_area.width() / m_notes.width(), m_area.height() / m_notes.height());
    if (handout)
        pageGenerator()->paint(painter, handout, { QPointF(), m_notes }, outputEnvironment());
    else if (m_sheet == PrintSheet::Notes)
        drawNotes(page, painter);
}

// Layout and painting share this generator, so notes are painted by the one that measured them.
SlideImgGenerator *KPrintPageLayout::pageGenerator()
{
    if (!m_pages)
        m_pages = std::make_unique<SlideImgGenerator>(m_document, NotesPageView);
    m_pages->setKeepsLast(true); // long notes go on over many pages
    return m_pages.get();
}

SlideImgGenerator *KPrintPageLayout::slideGenerator()
{
    if (!m_slides)
        m_slides = std::make_unique<SlideImgGenerator>(m_document, ImageView);
    return m_slides.get();
}

// Leaves its clip and shift on the painter; callers see to it that the state is restored.
void KPrintPageLayout::goToText(const NotesEntry &entry, zpt::PainterExt *painter) const
{
    if (entry.text == NotesStretch())
        return;
    // The clip is where the stretch stands on this page, and has to be set before the shift. A
    // stretch from 5000 to 9000 with its top at 1000 is seen from 1000 to 5000, and the shift of
    // -4000 brings its first line there.
    painter->setClipRect(QRectF(0, entry.top, m_notes.width(), entry.text.second - entry.text.first), Qt::IntersectClip);
    painter->translate(0, entry.top - entry.text.first);
}

// Paints the same frame several times, each time through a strip as wide as the page, so that a
// higher frame comes out of pieces of the old one.
void KPrintPageLayout::drawOut(const NotesEntry &entry, zpt::PainterExt *painter, const std::function<void()> &paintFrame) const
{
    const QRectF &own = entry.frame, &here = entry.frameHere;
    const VynIndividualShape *body = GetPlaceholderShape(itemAt(entry.item)->getNotesPage(), PlaceholderBody);
    if (!body || own.isEmpty())
        return;
    const auto paint = [&](double from, double to, double scale, double shift) {
        const zpt::GraphicsStorer state(painter->painter());
        painter->setClipRect(QRectF(0, from, m_notes.width(), to - from), Qt::IntersectClip);
        // Only heights change: y becomes y * scale + shift, and x stays.
        painter->setTransform({ 1, 0, 0, scale, 0, shift }, true);
        paintFrame();
    };
    const double half = own.height() / 2, longer = here.height() - own.height();
    const drawing::FillFetcher fill = body->fillFetcher();
    const bool isEven = !fill.isVisible() || (fill.type() == drawing::FillSolid && fill.fillColor().alpha() == 255);
    if (longer <= 0 || !isEven) { // seams would be seen
        // One stretched painting. A frame from 8000 to 11000 that must reach from 1000 to 7000 has
        // a scale of 2 and a shift of -15000: 8000 goes to 1000 and 11000 to 7000.
        const double scale = here.height() / own.height();
        return paint(0, m_notes.height(), scale, here.top() - own.top() * scale);
    }
    constexpr double Overlap = 10; // else paper shines through
    // The part between the two unscaled halves. For a frame 3000 high drawn out from 1000 to 7000
    // it is 2500 to 5500, with the overlap 2490 to 5510.
    const double begin = here.top() + half - Overlap, end = here.bottom() - half + Overlap;
    const drawing::Outline line = body->outlineFetcher().getLine();
    constexpr double Flat = 200; // would be painted thousands of times
    const bool hasMarks = fill.type() == drawing::FillPattern || line.dashType() != drawing::DashSolid || !line.customDash().isEmpty();
    if (hasMarks && own.height() > Flat) { // these would become long strokes
        // Repeats the middle half of the frame unscaled, so dashes and patterns keep their size.
        // The shift brings the point a quarter down the frame to the top of each strip, which
        // keeps corners out of it.
        for (double top = begin; top < end; top += half)
            paint(top, std::min(top + half + Overlap, end), 1, top - own.top() - half / 2);
    } else {
        // Only a fiftieth of the frame around its centre is stretched. When 3000 are missing from
        // a frame of 3000, the scale is 50 and the middle 60 twips fill the gap.
        const double scale = longer / (own.height() / 50); // of the middle, where only the sides are
        paint(begin, end, scale, here.center().y() - own.center().y() * scale);
    }
    // The halves come last and cover the ends of the middle. Their strips reach to the edges of
    // the page, so that outlines standing out beyond the frame aren't cut off.
    paint(0, here.top() + half, 1, here.top() - own.top());
    paint(here.bottom() - half, m_notes.height(), 1, here.bottom() - own.bottom());
}

void KPrintPageLayout::paintNotes(const NotesEntry &entry, int parts, zpt::PainterExt *painter)
{
    INotesPage *notes = itemAt(entry.item)->getNotesPage();
    const auto paint = [&](int shown) {
        KDrawingEnvParam environment = outputEnvironment();
        if (shown != AllOfNotes)
            showParts(notes, shown, &environment);
        pageGenerator()->paint(painter, notes, { QPointF(), m_notes }, environment);
    };
    if (entry.text == NotesStretch())
        return paint(parts);
    // A stretch takes three steps: the rest of the page where it always stands, then the frame in
    // its new height, then the words moved to their place. The words must follow the frame, or its
    // fill would hide them. Further pages leave out the slide as well.
    constexpr int Text = NotesFrame | NotesWords;
    paint(parts & ~(entry.isFurther ? Text | NotesSlide : Text));
    if (parts & NotesFrame)
        drawOut(entry, painter, [&] { paint(parts & (NotesFrame | NotesOutlines)); });
    const zpt::GraphicsStorer state(painter->painter());
    goToText(entry, painter);
    paint(parts & (NotesWords | NotesOutlines));
}

/// Letters are darker or lighter than their paper by more of 255; light greys on white make watermarks.
constexpr int Pale = 64;

// Looks only at the difference between the darkest and the lightest point: grey 200 on white
// differs by 55 and is pale, grey 100 by 155 and isn't.
static bool isPale(const QImage &picture, const QRectF &place)
{
    const QImage greys = picture.copy(place.toRect() & picture.rect()).convertToFormat(QImage::Format_Grayscale8);
    int darkest = 255, lightest = 0;
    for (int y = 0; y < greys.height(); ++y) {
        const auto [low, high] = std::minmax_element(greys.constScanLine(y), greys.constScanLine(y) + greys.width());
        darkest = std::min<int>(darkest, *low);
        lightest = std::max<int>(lightest, *high);
    }
    return lightest - darkest <= Pale;
}

namespace {

/// To see what lies where.
struct SmallSheet {
    explicit SmallSheet(const QSizeF &twips)
        : scale(Side / std::max(twips.width(), twips.height()))
        , painter(int(twips.width() * scale), int(twips.height() * scale), 1, QImage::Format_RGB32, 0xFFFFFFFF)
    {
        constexpr double TwipsOfPixel = 15; // at the 96 dots per inch of a picture
        // The page coordinates make 15 twips a pixel, and the scale corrects that. For 15000 twips
        // the scale is 0.1 and the painter's factor 1.5, so 1000 pixels become the wanted 1500.
        painter.setupPageCoordinate();
        painter.scale(TwipsOfPixel * scale, TwipsOfPixel * scale);
    }
    // The picture knows nothing of the painter's transform, so twips are turned into pixels here.
    bool isPale(const QRectF &place) { return ::isPale(painter.image(), QTransform::fromScale(scale, scale).mapRect(place)); }

    static constexpr double Side = 1500;
    // Must stay declared before the painter, whose size is computed from it.
    const double scale;
    zpt::ImagePainter painter;
};

}

// Paints the page in small, first without the words and then with them, and looks at the place of
// each line both times.
bool KPrintPageLayout::isReadable(const NotesEntry &entry)
{
    constexpr double Beside = 100; // figures there are read with the words; frames are farther away
    const QRectF whole(QPointF(), m_notes);
    std::vector<QRectF> lines;
    QRectF all;
    pageGenerator()->withVisual(itemAt(entry.item)->getNotesPage(), whole, [&](AbstractVisual *page) {
        for (const QRectF &line : linesOf(GetPlaceholderShape(itemAt(entry.item)->getNotesPage(), PlaceholderBody), page, Beside)) {
            const double y = line.center().y();
            // Lines are measured where the whole text would stand, so they are moved as goToText
            // moves them. The check against the stretch uses the unmoved centre.
            const QRectF seen = line.translated(0, entry.top - entry.text.first) & whole;
            if (seen.isEmpty() || (entry.text != NotesStretch() && (y < entry.text.first || y > entry.text.second)))
                continue;
            lines.push_back(seen);
            all |= seen;
        }
    });
    if (lines.empty())
        return true;
    SmallSheet sheet(whole.size());
    const auto paint = [&](int parts) {
        withInk(&sheet.painter, [&](zpt::PainterExt *inked) { // dots of black ink may hide letters that were seen on a colour
            inked->setClipRect(all); // the slide takes longest to paint, and hardly ever lies there
            paintNotes(entry, parts, inked);
        });
    };
    const auto isPale = [&sheet](const QRectF &line) { return sheet.isPale(line); };
    // Has to come before the words, which would themselves make their lines look uneven. Anything
    // but an almost even ground fails.
    paint(AllOfNotes & ~(NotesWords | NotesOutlines));
    if (!std::all_of(lines.begin(), lines.end(), isPale))
        return false;
    // The words go onto the ground that is already there, so letters in nearly its colour are
    // found as well.
    paint(NotesWords);
    return std::none_of(lines.begin(), lines.end(), isPale);
}

/// People type notes into a pane that shows plain letters, and don't see what somebody else's design puts before, over or behind them.
void KPrintPageLayout::drawNotes(int page, zpt::PainterExt *painter)
{
    const NotesEntry &entry = m_notesPlaces[size_t(page)];
    INotesPage *notes = itemAt(entry.item)->getNotesPage();
    if (!notes)
        return;
    const bool isReadable = this->isReadable(entry);
    // The design is kept as it is only if the words can be read and nothing covers them.
    if (isReadable && !areNotesCovered(notes))
        return paintNotes(entry, AllOfNotes, painter);
    // Plain words would leave holes in a frame of another colour.
    paintNotes(entry, AllOfNotes & ~(isReadable ? NotesWords : NotesWords | NotesFrame), painter);
    // The words are legible but covered: painting them again after everything else brings them to
    // the front.
    if (isReadable)
        return paintNotes(entry, NotesWords, painter);
    // Not restored here, but by drawBackground, whose saved state encloses this call.
    goToText(entry, painter);
    pageGenerator()->withVisual(notes, { QPointF(), m_notes }, [&](AbstractVisual *visual) { drawPlainly(notes, visual, painter); });
}

void KPrintPageLayout::drawSlide(int item, const QRectF &frame, zpt::PainterExt *painter)
{
    {
        // The block takes back clip and scale before the frame is drawn, which is given in page
        // coordinates and would be cut at the slide's edge.
        const zpt::GraphicsStorer state(painter->painter());
        painter->setClipRect(frame, Qt::IntersectClip);
        painter->translate(frame.topLeft());
        painter->scale(frame.width() / m_slide.width(), frame.height() / m_slide.height());
        (*painter)->fillRect(QRectF(QPointF(), m_slide), Qt::white); // as it is shown without a ground of its own: signs of the master would be read with its words
        slideGenerator()->paint(painter, itemAt(item), { QPointF(), m_slide }, outputEnvironment());
    }
    drawPrintSlideFrame(frame, painter);
}

void KPrintPageLayout::drawNotesBeside(const NotesEntry &entry, const QRectF &frame, zpt::PainterExt *painter)
{
    // Laid out again with the scale found in addNotesBeside. Another one would break lines
    // elsewhere, and the stretch would no longer begin and end between lines.
    const auto text = notesBeside(entry.item, entry.scale);
    if (!text) {
        drawRuledLines(frame, painter);
        return;
    }
    const zpt::GraphicsStorer state(painter->painter());
    // Ends with the stretch, so the next lines don't show: 2000 of text at a scale of 0.7 leaves
    // 1400 open.
    painter->setClipRect(QRectF(frame.topLeft(), QSizeF(frame.width(), (entry.text.second - entry.text.first) * entry.scale)), Qt::IntersectClip);
    painter->translate(frame.topLeft());
    painter->scale(entry.scale, entry.scale);
    // Comes after the scaling, because the stretch is measured in units of the layout.
    painter->translate(0, -entry.text.first);
    const DrawContent content;
    TxPainter(painter->painter(), content).draw(*text);
}

void KPrintPageLayout::drawOutline(int page, zpt::PainterExt *painter)
{
    paginateOutline();
    // Reaches from the corner of the paper to the end of the area, so places on the page can be
    // looked up in it unchanged. It gets the background only, never the words.
    SmallSheet sheet({ m_area.right(), m_area.bottom() });
    drawBackground(page, &sheet.painter);
    for (const OutlineEntry &entry : m_outline) {
        if (entry.page != page)
            continue;
        // The text is built again only when the item changes; reloadSettings empties this, since
        // an index may then mean another slide.
        if (!m_lastOutline.second || m_lastOutline.first != entry.item)
            m_lastOutline = { entry.item, std::make_shared<OutlineText>(itemAt(entry.item)) };
        const QRectF place(m_outlineArea.x(), m_outlineArea.y() + entry.top, m_outlineArea.width(), entry.height);
        QRectF words = place;
        // Only as wide as the words really are, so that no more of the master is whitened than
        // needed.
        words.setWidth(m_lastOutline.second->width(place.width()));
        if (!sheet.isPale(words)) // words of the master would be read with these
            (*painter)->fillRect(words, Qt::white);
        m_lastOutline.second->drawOutlineEntry(painter, place, entry.from);
    }
}

#pragma once
// Turns print options and page setup into pages. All lengths are twips.
#include "vyn/view/printing/long_notes.h"
#include "vyn/view/printing/print_slides.h"

#include <QRectF>
#include <QTransform>

#include <functional>
#include <memory>

class OutlineText;
class SlideImgGenerator;
class VynDocumentLayer;
class ZavRenderCache;
struct SlideLink;
namespace zpt {
class PainterExt;
}

/// What one sheet shows; the values of the print options.
enum class PrintSheet {
    Slides = 1,
    Handouts2 = 2,
    Handouts3 = 3, ///< with lines for notes
    Handouts6 = 4,
    Notes = 5,
    Outline = 6,
    OutlineOfSlide = 7,
    Handouts4 = 8,
    Handouts9 = 9,
    Handouts1 = 10,
    Handouts3WithNotes = 11
};

struct PrintJob {
    PrintChoice choice;
    bool plainSlides = false; ///< in colour, whatever the options say
    bool wholePage = false; ///< slides fill their pages, as in a PDF
    bool usesPrintableArea = true; ///< all that the printer reaches; else there are margins around it
};

/// The pages of one print job. Nothing is painted or laid out before its page is drawn.
class KPrintPageLayout {
public:
    KPrintPageLayout(VynDocumentLayer *document, IPresentation *presentation, const PrintJob &job);
    ~KPrintPageLayout();
    KPrintPageLayout(const KPrintPageLayout &) = delete;
    KPrintPageLayout &operator=(const KPrintPageLayout &) = delete;

    /// The printable part of the device's paper; pages are laid out anew when it differs.
    void setDevice(const QRect &printable, const QSizeF &paper);

    int slidesPerPage() const;
    int pageCount();
    int pageOfItem(int index);
    int itemCount() const { return int(m_items.size()); }
    ISlide *itemAt(int index) const;
    QSizeF paper() const { return m_paper; }
    /// From the slide to its place on the page.
    QTransform itemTransform(int index);
    /// On that page, those of its notes as well where they are shown.
    std::vector<SlideLink> itemLinks(int index, int page);

    void draw(int page, zpt::PainterExt *painter);

private:
    struct OutlineEntry {
        double top, height;
        int page, item, from; ///< the slide's first line that stands there
    };
    /// A page of notes, or a slide with its notes beside it: all of them, or as much of a long text as it has room for.
    struct NotesEntry {
        int item;
        NotesStretch text; ///< 0 to 0: all
        double top; ///< where it begins on this page
        bool isFurther; ///< the slide was shown before
        double scale = 1; ///< of the letters
        QRectF frame {}, frameHere {}; ///< of the notes: its place, and the one around this text
    };
    void reloadSettings(const QSizeF &device);
    void layoutFrames();
    void fillNotesPages();
    void adjustArea();
    QRectF slideFrame() const;
    /// How far the shadow of framed slides reaches: about 5 pixels of a screen.
    static constexpr double FrameShadow = 75;
    void paginateOutline();
    void paginateNotes();
    void addNotesPages(int item);
    void addNotesBeside(int item);
    bool showsNotes() const { return m_sheet == PrintSheet::Notes || m_sheet == PrintSheet::Handouts3WithNotes; }
    /// Where the item comes when all places on all pages are counted.
    int placeOfItem(int index);
    /// In lines that suit the place beside a slide. Null when there are none.
    std::shared_ptr<ZavRenderCache> notesBeside(int item, double scale) const;
    SlideImgGenerator *pageGenerator();
    SlideImgGenerator *slideGenerator();

    void drawColored(int page, zpt::PainterExt *painter);
    /// Greys, or black alone, where the job wants these.
    void withInk(zpt::PainterExt *painter, const std::function<void(zpt::PainterExt *)> &paint) const;
    void drawBackground(int page, zpt::PainterExt *painter);
    void drawNotes(int page, zpt::PainterExt *painter);
    /// parts: some of NotesPart.
    void paintNotes(const NotesEntry &entry, int parts, zpt::PainterExt *painter);
    /// As high as the text of this page; corners and edges stay as they are where that can be done unseen.
    void drawOut(const NotesEntry &entry, zpt::PainterExt *painter, const std::function<void()> &paintFrame) const;
    /// Of long notes, this page has room for a stretch only.
    void goToText(const NotesEntry &entry, zpt::PainterExt *painter) const;
    /// Its words can be told from what lies behind them, and nothing else there would be read with them.
    bool isReadable(const NotesEntry &entry);
    void drawSlide(int item, const QRectF &frame, zpt::PainterExt *painter);
    void drawNotesBeside(const NotesEntry &entry, const QRectF &frame, zpt::PainterExt *painter);
    void drawOutline(int page, zpt::PainterExt *painter);
    void drawPrintSlideFrame(const QRectF &rect, zpt::PainterExt *painter) const;

    VynDocumentLayer *m_document;
    IPresentation *m_presentation;
    const PrintJob m_job;
    PrintSheet m_sheet = PrintSheet::Slides;
    bool m_frameSlides = true, m_fitToPage = false, m_rowsFirst = false, m_landscape = false;
    int m_colorType = 1;
    QSizeF m_paper, m_slide, m_notes;
    QRect m_deviceRect;
    QRectF m_area, m_outlineArea;
    std::vector<QRectF> m_frames;
    std::vector<zbase::tv_stdptr<ISlide>> m_items;
    std::vector<OutlineEntry> m_outline;
    int m_outlinePages = 0;
    std::pair<int, std::shared_ptr<const OutlineText>> m_lastOutline; ///< of an item, which may go on for many pages
    std::vector<NotesEntry> m_notesPlaces;
    std::unique_ptr<SlideImgGenerator> m_slides, m_pages;
};

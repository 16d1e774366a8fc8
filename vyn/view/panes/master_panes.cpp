/*
 * Treats masters and layouts as one row of pages, each master followed by its own layouts, and
 * paints and describes them in the thumbnails of the master view. KCoreMasterBaseVisitor defines
 * that order; indexes, row sizes and decorations all rely on it and have to agree. Both panes make
 * a KMasterDrawingTool of their own. The tooltip goes the other way, from the slides of the
 * presentation up to the page that they follow.
 */
#include "vyn/view/panes/master_panes.h"

#include "core/paint/painter_ext.h"
#include "core/runtime/texts.h"
#include "vyn/animation/timing/slide_transition.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/document/presentation_page_setup.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/master_design.h"
#include "vyn/model/slides/master_visitor.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layout.h"
#include "vyn/view/painting/thumbnail_marks.h"
#include "vyn/view/panes/pane_lookups.h"

#include <QFontMetrics>
#include <QGuiApplication>

// ------------------------------------------------------------------------------------------------------- drawing tool

int KMasterDrawingTool::slideCount() const
{
    VynDocumentLayer *document = m_presentation->documentLayer();
    return document->getSlideCount(CategoryMaster) + document->getSlideCount(CategoryLayout);
}

ISlideBase *KMasterDrawingTool::slideAt(int index) const
{
    return KCoreMasterBaseVisitor(m_presentation).getMasterBase(index);
}

ISlideBase *KMasterDrawingTool::shownSlide() const
{
    return getViewMaster(m_presentation, m_view);
}

int KMasterDrawingTool::indexOf(ISlideBase *slide) const
{
    const KCoreMasterBaseVisitor masters(m_presentation);
    // A slide that is no master or layout becomes null in the cast. An index at or behind the
    // count means that the page wasn't found and is turned into -1, as callers of the tool expect.
    const int index = masters.getMasterBaseIndex(dynamic_cast<IMasterBase *>(slide));
    return index < masters.getAllMasterBaseCount() ? index : -1;
}

std::vector<int> KMasterDrawingTool::categories() const
{
    return { CategoryMaster, CategoryLayout };
}

std::unique_ptr<KDrawingTool> KMasterPane::CreateDrawingTool()
{
    return std::make_unique<KMasterDrawingTool>(m_presentation);
}

// --------------------------------------------------------------------------------------------------------- thumbnails

std::unique_ptr<KDrawingTool> KMasterThumbpane::CreateDrawingTool()
{
    return std::make_unique<KMasterDrawingTool>(m_presentation);
}

void KMasterThumbpane::LayOutItems(KRectArray *array, const KCoord &coord, const QSize &client) const
{
    KVerticalThumbnailsPane::LayOutItems(array, coord, client);
    // One flag for each thumbnail, in the order of slideAt(): false for a master, then true for
    // each of its layouts. Two masters with two layouts and one give false, true, true, false,
    // true. The old flags have to go first, or the new ones would be appended behind them.
    array->smallRows.clear();
    for (const KCoreMasterBaseVisitor::Entry &master : KCoreMasterBaseVisitor(m_presentation)) {
        array->smallRows.push_back(false);
        array->smallRows.insert(array->smallRows.end(), master.layouts().size(), true);
    }
}

void KMasterThumbpane::PaintDecorations(zpt::PainterExt *painter, int index, const QRect &thumbnail, bool selected)
{
    const KCoreMasterBaseVisitor masters(m_presentation);
    ISlideBase *page = masters.getMasterBase(index);
    if (auto *master = dynamic_cast<IMaster *>(page)) {
        const QColor color = getThumbnailColor(selected ? SelectedNumberColor : NumberColor);
        // The badge counts masters only, from 1, so it differs from the index of the thumbnail
        // once layouts lie between.
        drawThumbnailBadge(painter, NumberRect(thumbnail), masters.getMasterIndex(master) + 1, color);
        int preserved = 0;
        if (SUCCEEDED(master->design()->getPreserved(&preserved)) && preserved)
            drawThumbnailMark(painter, MarkRect(thumbnail, SecondMark), PreservedMark);
    } else if (page) {
        // If a master or nothing comes next, this is the last layout of its master and the trunk
        // ends here.
        const auto *next = dynamic_cast<ISlideLayout *>(masters.getMasterBase(index + 1));
        drawLayoutTreeLines(painter, thumbnail, int(drawing::dpiScaled(2 * GapPixels)), !next);
    }
    // Masters and layouts alike can have effects; this mark has a place of its own beside the one
    // for preserved masters.
    if (page && hasSlideEffects(page))
        drawThumbnailMark(painter, MarkRect(thumbnail, FirstMark), AnimationMark);
}

QString FormatSlideRanges(const std::vector<int> &numbers)
{
    QString text;
    // Each round takes one run of consecutive numbers. For 1, 2, 3, 5, last moves to the index 2
    // and "1-3" is written; the next round starts at the index 3 and adds ",5". Two neighbours
    // make a range as well, 4 and 5 giving "4-5". A repeated number starts a new run, and an empty
    // list gives an empty text.
    for (size_t first = 0, last = 0; first < numbers.size(); first = ++last) {
        while (last + 1 < numbers.size() && numbers[last + 1] == numbers[last] + 1)
            ++last;
        text += (text.isEmpty() ? QString() : QStringLiteral(",")) + QString::number(numbers[first]);
        if (last > first)
            text += QLatin1Char('-') + QString::number(numbers[last]);
    }
    return text;
}

// For an index without a page, the result is S_FALSE and out isn't written. Otherwise the caller
// owns the string and frees it with SysFreeString.
HRESULT KMasterThumbpane::GetToolTipText(int index, BSTR *out)
{
    static const NamedText kMaster { " The Slide Master: " };
    static const NamedText kLayout { " The Layout: " };

    ISlideBase *page = m_slides->slideAt(index);
    if (!page)
        return S_FALSE;
    const bool isLayout = dynamic_cast<ISlideLayout *>(page);
    std::vector<int> users;
    int number = 1, count = 0;
    m_presentation->pageSetup()->getFirstSlideNumber(&number);
    m_presentation->slides()->getCount(&count);
    for (int i = 0; i < count; ++i) {
        // A slide follows its layout, and the layout follows its master. For a master's tooltip
        // one more step up is therefore needed before comparing; a slide that follows nothing is
        // passed over.
        IMasterBase *followed = m_presentation->slides()->item(i)->getFollowedSlide();
        if (!isLayout && followed)
            followed = followed->getFollowedSlide();
        if (followed == page)
            users.push_back(number + i);
    }
    constexpr int Width = 150;
    const WCHAR *name = nullptr;
    const QString ownName = SUCCEEDED(page->getName(&name)) ? QString::fromUtf16(name) : QString();
    // Only the name is shortened, to 150 pixels in the application's font; what follows is added
    // in full.
    QString tip = QFontMetrics(QGuiApplication::font()).elidedText(ownName, Qt::ElideRight, Width);
    tip += (isLayout ? kLayout : kMaster).text();
    tip += users.empty() ? NamedText("No Slide Using").text() : NamedText("By using the slide %1").text().arg(FormatSlideRanges(users));
    *out = SysAllocStringLen(reinterpret_cast<const WCHAR *>(tip.utf16()), uint32_t(tip.size()));
    return S_OK;
}

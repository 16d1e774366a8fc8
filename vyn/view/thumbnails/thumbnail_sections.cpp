// Headers of sections between thumbnails, and where new slides go.
#include "core/paint/painter_ext.h"
#include "core/runtime/texts.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/model/document/document_selection.h"
#include "vyn/model/records/sections.h"
#include "vyn/model/slides/slide_selections.h"
#include "vyn/view/controls/core_view_services.h"
#include "vyn/view/painting/thumbnail_marks.h"
#include "vyn/view/panes/drawing_tool.h"
#include "vyn/view/panes/pane_lookups.h"
#include "vyn/view/thumbnails/thumbnails_pane.h"

static const NamedText kUntitled { "Untitled Section" };
static const NamedText kOneSlide { "(%d slide)" };
static const NamedText kSlides { "(%d slides)" };
static const NamedText kExpand { "Expand Section" };
static const NamedText kCollapse { "Collapse Section" };

// Copies sizes and open states, so that placing items needs no model. Without sections the table
// stays empty, which KRectArray takes as a plain grid; without a state object all sections count
// as open. The state object numbers sections from 1, hence i + 1.
void KThumbnailsPaneBase::RefreshSectionTable(KRectArray *array) const
{
    array->sections.clear();
    ISections *sections = m_slides->sections();
    IKSectionsStateInfo *state = m_host->sections();
    for (int i = 0; sections && i < sections->getCount(); ++i)
        array->sections.push_back(
            { sections->getSection(i)->getSlideCount(), !state || state->IsSectionExpanded(i + 1) });
}

HRESULT KThumbnailsPaneBase::GetSectionRect(int index, QRectF *out)
{
    if (index < 0 || index >= int(m_array.sections.size()))
        return E_FAIL;
    *out = m_array.sectionHeaderRect(index);
    return S_OK;
}

QRect KThumbnailsPaneBase::headerRect(int sectionIndex) const
{
    return m_coord->toDevice(m_array.sectionHeaderRect(sectionIndex)).toRect();
}

// Lies outside the header, to its left, so hitHeader looks for it among the hits at position Left.
// A size of 16 beside a header 20 high starts 2 below its top.
QRect KThumbnailsPaneBase::arrowRect(const QRect &header)
{
    const int size = int(drawing::dpiScaled(16));
    return { header.left() - size, header.top() + (header.height() - size) / 2, size, size };
}

/// Null: it has just gone, or all have, and the pane isn't arranged anew yet.
static QString nameOf(ISection *section)
{
    const QString name = section ? QString::fromUtf16(section->getName()) : QString();
    return name.isEmpty() ? kUntitled.text() : name;
}

void KThumbnailsPaneBase::paintSections(zpt::PainterExt *painter)
{
    ISections *sections = m_slides->sections();
    IKSectionsStateInfo *state = m_host->sections();
    const bool all = state && state->GetSectionSelectFlag();
    // Counts from 1, and 0 means that no section is selected.
    const int current = state ? state->GetCurrentSectionIndex() : 0;
    for (int i = 0; i < int(m_array.sections.size()); ++i) {
        const KRectArray::Section &section = m_array.sections[size_t(i)];
        const QRect header = headerRect(i);
        QString text = nameOf(sections ? sections->getSection(i) : nullptr);
        // The slides of a closed section can't be seen, so its header tells how many there are.
        if (!section.expanded)
            text += QStringLiteral(" (%1)").arg(section.slideCount);
        drawSectionHeader(painter, header, arrowRect(header), text, section.expanded, all || current == i + 1);
    }
}

// ---------------------------------------------------------------------------------------------------------------- hits

void KThumbnailsPaneBase::hitBelowSections()
{
    const int last = int(m_array.sections.size()) - 1;
    const KRectArray::Section &section = m_array.sections[size_t(last)];
    m_hit.section = last + 1;
    m_hit.target = -m_array.count;
    if (section.expanded && section.slideCount) {
        m_hit.part = PaneHit::Gap;
        m_hit.itemRect = deviceRect(m_array.count - 1);
    } else {
        m_hit.part = PaneHit::SectionGap;
        m_hit.headerRect = headerRect(last);
    }
}

// Takes the hit by value, because a place above the header is turned into one of the section
// before. The target must be set first: it stays the first slide of the header that was hit,
// whichever section the place belongs to.
void KThumbnailsPaneBase::hitHeader(RectHitResult hit, const QPoint &device)
{
    m_hit.target = -m_array.FirstSlideOfSection(hit.index);
    m_hit.section = hit.index + 1;
    if (hit.position & RectHitResult::AnyAbove) {
        // The place above a header belongs to the section before.
        m_hit.section = hit.index;
        // Above header 1 of sections with 3, 4 and 1 slides, this gives section number 1, target
        // -3 and the rectangle of header 0. Above header 0 the number is 0, which insertionMark
        // draws over the first header.
        hit.index = qMax(0, hit.index - 1);
    }
    const QRect header = headerRect(hit.index);
    m_hit.headerRect = header;
    switch (hit.position) {
    case RectHitResult::Above:
    case RectHitResult::Below: m_hit.part = PaneHit::SectionGap; break;
    case RectHitResult::Left:
        m_hit.part = arrowRect(header).contains(device) ? PaneHit::SectionArrow : PaneHit::Nothing;
        break;
    case RectHitResult::BelowLeft:
    case RectHitResult::BelowRight: m_hit.part = PaneHit::Nothing; break;
    default: m_hit.part = PaneHit::SectionHeader; break;
    }
}

// Takes the section number from 1, as m_hit.section holds it, while the tables count from 0. The
// string is allocated for the caller, who has to free it.
HRESULT KThumbnailsPaneBase::GetSectionToolTip(int number, bool arrow, BSTR *out)
{
    if (number < 1 || number > int(m_array.sections.size()))
        return E_FAIL;
    const int index = number - 1;
    const KRectArray::Section &entry = m_array.sections[size_t(index)];
    QString tip;
    if (arrow) {
        tip = (entry.expanded ? kCollapse : kExpand).text();
    } else {
        const QString count = (entry.slideCount == 1 ? kOneSlide : kSlides).text();
        tip = nameOf(m_slides->sections()->getSection(index))
            + QString(count).replace(QLatin1String("%d"), QString::number(entry.slideCount));
    }
    *out = SysAllocStringLen(reinterpret_cast<const WCHAR *>(tip.utf16()), uint32_t(tip.size()));
    return S_OK;
}

// ------------------------------------------------------------------------------------------------------ insertion mark

bool KThumbnailsPaneBase::IsCaretShown() const
{
    if (!m_slides->slideCount())
        return true;
    if (!m_slides->selectedIndexes().empty())
        return false;
    IKSectionsStateInfo *state = m_host->sections();
    return m_array.sections.empty() || !state || !state->GetCurrentSectionIndex();
}

QLine KThumbnailsPaneBase::GetCaretLine() const
{
    const int place = m_slides->insertionPlace();
    IKSectionsStateInfo *state = m_host->sections();
    // Number 0 makes insertionMark draw over the first header, so it must not be replaced by the
    // active section when the place is before all.
    const int number = state && place != KDrawingTool::BeforeAll ? state->GetActiveSectionNumber() : 0;
    return insertionMark(place == KDrawingTool::BehindSlide ? m_slides->shownIndex() + 1 : 0, number);
}

// Gives the line in device pixels: upright between slides if they run across, else level. The
// section number settles what the slide count leaves open: behind slide 3 can mean the end of one
// section or the start of the next.
QLine KThumbnailsPaneBase::insertionMark(int slidesBefore, int sectionNumber) const
{
    const int gap = int(drawing::dpiScaled(8));
    const auto under = [gap](const QRect &rect, int distance) {
        const int y = rect.top() + rect.height() + distance;
        return QLine(rect.left() - gap, y, rect.right() + gap, y);
    };
    const auto over = [gap](const QRect &rect) {
        constexpr int Tick = 3; // its ends must be seen above the first slide, too
        const int y = rect.top() - gap + Tick;
        return QLine(rect.left() - gap, y, rect.right() + gap, y);
    };
    const int sections = int(m_array.sections.size());
    bool startsSection = false;
    if (sections && sectionNumber < 1)
        return over(headerRect(0));
    if (sections) {
        const int index = qMin(sectionNumber, sections) - 1;
        const KRectArray::Section &entry = m_array.sections[size_t(index)];
        const int first = m_array.FirstSlideOfSection(index);
        // With sections of 3, 4 and 1 slides, 3 slides before and number 2, first is 3 and the
        // mark starts that section; with number 1, first is 0 and it stands behind the third
        // slide.
        startsSection = first >= slidesBefore;
        slidesBefore = qMax(first, slidesBefore);
        // Closed and empty sections have no slide to stand beside, so their header serves. In a
        // column, the start of an open one is marked there as well.
        if (!entry.expanded || !entry.slideCount || (startsSection && !RunsAcross()))
            return under(headerRect(index), gap / 2);
    }
    // Apart from such starts, the mark follows the slide before it, so it stays at the end of a
    // row instead of jumping to the next. In a pane without slides, item 0 is only computed, as
    // the place where the first would lie.
    const bool before = startsSection || slidesBefore <= 0;
    const QRect item = deviceRect(before ? slidesBefore : slidesBefore - 1);
    if (!RunsAcross())
        return before ? over(item) : under(item, gap);
    // The gap item.x() lies on both sides of each slide, so this is halfway between two
    // neighbours.
    const int distance = qRound(m_array.item.x() * m_coord->pixelsX());
    const int x = before ? item.left() - distance : item.right() + distance;
    return { x, item.top(), x, item.bottom() };
}

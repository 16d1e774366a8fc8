/*
 * Turns the print options of a presentation, or a choice that overrides them, into the list of
 * slides to print. printRangeOf reads the options into a plain PrintRange, and collectPrintSlides
 * picks the branch for its type. Whatever the branch, slides pass through Collector::add, which
 * drops positions out of range and, if so asked, hidden slides. The order of the calls to add is
 * the order of printing, and a slide added twice is printed twice.
 */
#include "vyn/view/printing/print_slides.h"

#include "core/base/strings.h"
#include "vyn/model/document/document_queries.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/document/presentation_page_setup.h"
#include "vyn/model/records/named_slide_shows.h"
#include "vyn/model/records/print_options.h"
#include "vyn/model/records/slide_show_settings.h"
#include "vyn/model/slides/slide.h"

#include <algorithm>

using zbase::tv_stdptr;

namespace {

class Collector {
public:
    Collector(IPresentation *presentation, bool withHidden)
        : m_slides(presentation->slides())
        , m_withHidden(withHidden)
    {
        m_slides->getCount(&m_count);
    }
    int count() const { return m_count; }
    /// Positions that don't exist are passed over.
    void add(int position)
    {
        if (position < 0 || position >= m_count)
            return;
        ISlide *slide = m_slides->item(position);
        if (slide && (m_withHidden || !slide->isHidden()))
            found.push_back(slide);
    }
    // Looks through the slides for the id and leaves the rest to add, so hidden slides are
    // filtered here too. An id that no slide has adds nothing.
    void addById(int id)
    {
        for (int i = 0; i < m_count; ++i) {
            int own = 0;
            if (SUCCEEDED(m_slides->item(i)->getSlideId(&own)) && own == id)
                return add(i);
        }
    }

    std::vector<tv_stdptr<ISlide>> found;

private:
    ISlides *m_slides;
    bool m_withHidden;
    int m_count = 0;
};

/// By their numbers; backwards when the end comes first.
void addRange(Collector &collector, IPresentation *presentation, int start, int end)
{
    // Stays 1 when there is no page setup. Slide numbers count from here, positions from 0.
    int first = 1;
    if (IPageSetup *setup = presentation->pageSetup())
        setup->getFirstSlideNumber(&first);
    // Only numbers that exist are walked, so that "1-2000000000" costs nothing.
    start = std::clamp(start, first - 1, first + collector.count());
    // The limits lie one number outside the slides on both sides. With 10 slides from 1, "20-30"
    // becomes 11 to 11 and prints nothing; limits of 1 and 10 would print slide 10 instead.
    end = std::clamp(end, first - 1, first + collector.count());
    // The end is tested after adding, so it is included in both directions: 5 to 3 gives 5, 4, 3,
    // and equal ends give one slide.
    for (int step = start <= end ? 1 : -1, number = start;; number += step) {
        collector.add(number - first);
        if (number == end)
            break;
    }
}

// Follows the order of the show, which refers to slides by id and not by position. An unknown name
// leaves the collector as it was.
void addNamedShow(Collector &collector, IPresentation *presentation, const QString &name)
{
    const auto shows = customShowsOf(presentation);
    tv_stdptr<INamedSlideShow> show;
    int count = 0;
    if (!shows || FAILED(shows->FindByName(wstr(name), show.put())) || FAILED(show->GetCount(&count)))
        return;
    for (int i = 0; i < count; ++i) {
        int id = 0;
        if (SUCCEEDED(show->GetSlideId(i, &id)))
            collector.addById(id);
    }
}

}

PrintRange printRangeOf(IPresentation *presentation)
{
    PrintRange found;
    tv_stdptr<IPrintOption> options;
    tv_stdptr<IPrintRanges> ranges;
    // Hidden slides count as printed unless the options say otherwise, also when reading the
    // setting fails. The count stays 0 without ranges, which keeps the loop below from touching an
    // empty pointer.
    int hidden = 1, count = 0;
    const WCHAR *show = nullptr;
    if (FAILED(presentation->getPrintOptions(options.put())))
        return found;
    options->getRangeType(&found.type);
    options->getPrintHidden(&hidden);
    found.withHidden = hidden != 0;
    if (SUCCEEDED(options->getCustomShowName(&show)))
        found.show = toQString(show);
    if (SUCCEEDED(options->getPrintRanges(ranges.put())))
        ranges->getCount(&count);
    for (int i = 0; i < count; ++i) {
        tv_stdptr<IPrintRange> range;
        int start = 0, end = 0;
        if (FAILED(ranges->getItem(i, range.put())))
            continue;
        range->getStart(&start);
        range->getEnd(&end);
        found.numbers.emplace_back(start, end);
    }
    return found;
}

std::vector<tv_stdptr<ISlide>> collectPrintSlides(IPresentation *presentation, const PrintChoice &choice)
{
    return collectPrintSlides(presentation, choice, printRangeOf(presentation));
}

// The numbers in choice come first, then everySlide, then the type of the range. A type without a
// case gives an empty list.
std::vector<tv_stdptr<ISlide>> collectPrintSlides(IPresentation *presentation, const PrintChoice &choice, const PrintRange &range)
{
    Collector collector(presentation, range.withHidden);
    // Both numbers must be above 0, so the default of -1 leaves the decision to the options.
    // Swapped numbers are put in order here, unlike the ranges of the options, which may run
    // backwards.
    if (choice.first > 0 && choice.last > 0) {
        addRange(collector, presentation, std::min(choice.first, choice.last), std::max(choice.first, choice.last));
        // A member of a local object is not moved by a plain return; without the move the list
        // would be copied.
        return std::move(collector.found);
    }
    switch (choice.everySlide ? int(IPrintOption::PrintAll) : range.type) {
    case IPrintOption::PrintAll:
        for (int i = 0; i < collector.count(); ++i)
            collector.add(i);
        break;
    case IPrintOption::PrintSelection: {
        // Sorted on a copy, so that slides selected as 4, 1, 2 are printed as 1, 2, 4.
        std::vector<int> positions = choice.selected;
        std::sort(positions.begin(), positions.end());
        for (const int position : positions)
            collector.add(position);
        break;
    }
    case IPrintOption::PrintCurrent:
        collector.add(choice.current);
        break;
    case IPrintOption::PrintSlideRange:
        for (const auto &[start, end] : range.numbers)
            addRange(collector, presentation, start, end);
        break;
    case IPrintOption::PrintNamedShow:
        addNamedShow(collector, presentation, range.show);
        break;
    }
    return std::move(collector.found);
}

bool hasHiddenSlides(IPresentation *presentation)
{
    ISlides *slides = presentation->slides();
    int count = 0, i = 0;
    slides->getCount(&count);
    // Stops at the first hidden slide. Without one, i reaches count and the answer is false, as it
    // is for no slides at all.
    while (i < count && !slides->item(i)->isHidden())
        ++i;
    return i < count;
}

/*
 * Keeps the slides of a show in their order, with the current slide and its index. The index may
 * lie outside the list: -1 is before the first slide, the size of the list is the end. step()
 * looks for the next slide that may be shown, and the moves end in enter(), which remembers the
 * slide being left for lastViewed(). followDocument() fits list and index to a changed document.
 */
#include "modules/player/show_order.h"

#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_order.h"

#include <algorithm>
#include <limits>

static std::vector<zbase::tv_stdptr<ISlide>> slidesIn(IKShowSlides *list)
{
    std::vector<zbase::tv_stdptr<ISlide>> slides;
    for (int i = 0; i < list->GetCount(); ++i)
        list->GetSlide(i, slides.emplace_back().put());
    return slides;
}

ShowOrder::ShowOrder(IPresentation *presentation, IKShowSlides *slides, int start, bool loops, ISlide *viewed)
    : m_presentation(presentation)
    , m_list(slides)
    , m_viewed(viewed)
    , m_index(start)
    , m_loops(loops)
{
    m_slides = slidesIn(slides);
    m_slide = slideAt(start);
}

ShowOrder::~ShowOrder() = default;

// Slides are held by pointers here, so one can still be in m_slides after it was deleted from the
// presentation.
static bool isInDocument(IPresentation *presentation, ISlide *slide)
{
    int index = -1;
    return slide && SUCCEEDED(presentation->slides()->indexOf(slide, &index)) && index >= 0;
}

void ShowOrder::followDocument(IKPlayerCtrlPara *show)
{
    std::vector<zbase::tv_stdptr<ISlide>> now = m_slides;
    zbase::tv_stdptr<IKShowSlides> named;
    if (m_list->GetRange() == IKShowSlides::AllSlides) {
        now.clear();
        for (ISlide *slide : slidesOf(m_presentation))
            now.emplace_back(slide);
    } else if (m_list->GetRange() == IKShowSlides::NamedShow && SUCCEEDED(show->GetNamedShow(m_list->GetShowName(), named.put()))) {
        now = slidesIn(named.get());
    }
    if (now == m_slides)
        return;
    // When the slide is gone, the next one of those behind it follows.
    int place = int(now.size()) - !isAtEnd();
    // With A B C at B, when B is deleted, C is found at 1 and place becomes 0, so that next()
    // leads to C. m_slide stays, so the slide shown doesn't change by itself.
    for (int i = std::max(0, m_index); !isAtEnd() && i < int(m_slides.size()); ++i) { // it may wait before the first one
        // One that comes several times stays the same of them.
        const auto &slide = m_slides[size_t(i)];
        auto found = std::find(now.begin(), now.end(), slide);
        // Skips as many equal slides as lie before i. For A B A at index 2 and a new order A C B
        // A, this finds the last A at 3.
        for (auto before = std::count(m_slides.begin(), m_slides.begin() + i, slide); before && found != now.end(); --before)
            found = std::find(found + 1, now.end(), slide);
        if (found == now.end())
            continue;
        place = int(found - now.begin()) - (i > m_index);
        break;
    }
    m_index = place;
    m_slides = now;
    // The list that was handed in is emptied and filled again, not replaced, so it stays equal to
    // m_slides.
    while (m_list->GetCount())
        m_list->RemoveSlide(m_list->GetCount() - 1);
    for (const auto &slide : m_slides)
        m_list->AddSlide(slide.get());
}

/// A custom show of hidden slides alone was made to show what the whole presentation leaves out.
bool ShowOrder::areAllHidden() const
{
    return std::all_of(m_slides.begin(), m_slides.end(), [](const zbase::tv_stdptr<ISlide> &slide) { return slide && slide->isHidden(); });
}

bool ShowOrder::mayShow(int index, bool hiddenToo) const
{
    ISlide *slide = slideAt(index);
    // A null slide fails the first test, so isHidden() isn't called on it.
    return isInDocument(m_presentation, slide) && (hiddenToo || !slide->isHidden());
}

// Returns -1 or the size of the list, or an index beyond, when nothing is left in that direction.
// from may itself be outside: -1 with direction 1 finds the first slide.
int ShowOrder::step(int from, int direction, bool hiddenToo) const
{
    const bool showsAll = hiddenToo || areAllHidden();
    int index = from + direction;
    while (index >= 0 && index < int(m_slides.size()) && !mayShow(index, showsAll))
        index += direction;
    return index;
}

int ShowOrder::nextIndex() const
{
    const int next = step(m_index, 1);
    // In a loop the search starts again before the first slide. If no slide may be shown, the
    // result is still the end.
    return next >= int(m_slides.size()) && m_loops ? step(-1, 1) : next;
}

int ShowOrder::previousIndex() const
{
    const int previous = step(m_index, -1);
    return previous < 0 && m_loops ? step(int(m_slides.size()), -1) : previous;
}

ISlide *ShowOrder::slideAt(int index) const
{
    return index >= 0 && index < int(m_slides.size()) ? m_slides[size_t(index)].get() : nullptr;
}

void ShowOrder::enter(ISlide *slide, int index)
{
    // At the end there is no slide, and the one viewed last stays remembered.
    if (m_slide)
        m_viewed = m_slide;
    m_slide = slide;
    m_index = index;
}

bool ShowOrder::goTo(int index)
{
    if (!slideAt(index))
        return false;
    enter(slideAt(index), index);
    return true;
}

void ShowOrder::next()
{
    const int index = nextIndex();
    // A further step from the end would give an index one too large, so it is held at the end.
    enter(slideAt(index), qMin(index, int(m_slides.size())));
}

void ShowOrder::goToEnd()
{
    enter(nullptr, int(m_slides.size()));
}

void ShowOrder::nextOfAll()
{
    // Takes hidden slides too and doesn't start over in a loop.
    const int index = step(m_index, 1, true);
    enter(slideAt(index), index);
}

bool ShowOrder::previous()
{
    return goTo(previousIndex());
}

bool ShowOrder::first()
{
    return goTo(step(-1, 1));
}

bool ShowOrder::last()
{
    return goTo(step(int(m_slides.size()), -1));
}

bool ShowOrder::lastViewed()
{
    // The copy keeps the slide alive, because enter() overwrites m_viewed before it stores the
    // slide. Called twice, this returns to where it began.
    const zbase::tv_stdptr<ISlide> viewed = m_viewed;
    return go(viewed.get());
}

bool ShowOrder::has(ISlideBase *slide) const
{
    return std::any_of(m_slides.begin(), m_slides.end(), [slide](const zbase::tv_stdptr<ISlide> &each) { return each.get() == slide; });
}

std::vector<ISlide *> ShowOrder::slidesBefore() const
{
    const bool showsAll = areAllHidden();
    std::vector<ISlide *> before;
    for (int i = 0; i < index(); ++i) {
        if (mayShow(i, showsAll))
            before.push_back(slideAt(i));
    }
    return before;
}

int ShowOrder::slidesSince(ISlideBase *slide) const
{
    const int count = int(m_slides.size());
    // Stays at the maximum when the slide isn't in this show, so its music counts as long over.
    int least = std::numeric_limits<int>::max(), there = -1, here = -1;
    for (int i = 0; i < count; ++i) {
        if (m_slides[size_t(i)].get() != slide)
            continue;
        // A slide behind the current one was played in the round before: with 10 slides, index 1
        // and the sound at 8, the distance is 1 - 8 + 10 = 3.
        least = std::min(least, index() - i + (i > index() ? count : 0));
        m_presentation->slides()->indexOf(m_slides[size_t(i)].get(), &there);
    }
    // People count in the presentation how long music plays, also for shows that leave slides out.
    if (there >= 0 && !isAtEnd() && SUCCEEDED(m_presentation->slides()->indexOf(m_slide.get(), &here)) && here > there)
        least = std::max(least, here - there);
    return least;
}

// The slide needn't belong to this show. The index then stays, and next() goes on from there.
bool ShowOrder::go(ISlide *slide)
{
    if (!isInDocument(m_presentation, slide))
        return false;
    // A slide that comes several times is taken where it comes next.
    int place = m_index;
    for (int i = int(m_slides.size()) - 1; i >= 0; --i) {
        if (m_slides[size_t(i)] == slide && (i >= m_index || place == m_index || m_slides[size_t(place)] != slide))
            place = i;
    }
    enter(slide, place);
    return true;
}

/*
 * Lists the slides and masters of a presentation and moves slides, either among all slides or into
 * a section. Slides move one at a time, each behind the one before it, and their places are asked
 * anew with indexOf because each move shifts them. moveSlidesToSection takes the slides out of
 * their sections, has moveSlides move them and then enters them in the new section.
 * joinSectionBehind uses it for slides at the very start.
 */
#include "vyn/model/slides/slide_order.h"

#include "core/base/ptr.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/records/sections.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"

#include <algorithm>
#include <iterator>

int indexOf(ISlide *slide)
{
    // Stays -1 unless the collection writes another index.
    int index = -1;
    slide->getPresentation()->slides()->indexOf(slide, &index);
    return index;
}

std::vector<IMaster *> mastersOf(IPresentation *presentation)
{
    std::vector<IMaster *> masters;
    for (int i = 0; IMaster *master = presentation->designs()->masterItem(i); ++i)
        masters.push_back(master);
    return masters;
}

std::vector<ISlide *> slidesOf(IPresentation *presentation)
{
    std::vector<ISlide *> slides;
    for (int i = 0; ISlide *slide = presentation->slides()->item(i); ++i)
        slides.push_back(slide);
    return slides;
}

std::vector<ISlide *> slidesInOrder(const std::vector<ISlideBase *> &pages)
{
    // Sorted by index, a slide that came both by itself and through its notes page gives two equal
    // pairs side by side, which is what unique needs.
    std::vector<std::pair<int, ISlide *>> found;
    for (ISlideBase *page : pages) {
        auto *notes = dynamic_cast<INotesPage *>(page);
        if (ISlide *slide = notes ? notes->slide() : dynamic_cast<ISlide *>(page))
            found.emplace_back(indexOf(slide), slide);
    }
    std::sort(found.begin(), found.end());
    found.erase(std::unique(found.begin(), found.end()), found.end());
    std::vector<ISlide *> slides;
    for (const auto &entry : found)
        slides.push_back(entry.second);
    return slides;
}

HRESULT moveSlides(const std::vector<ISlide *> &slides, int position)
{
    if (slides.empty())
        return S_FALSE;
    ISlides *all = slides.front()->getPresentation()->slides();
    int count = 0;
    all->getCount(&count);
    if (position < 0 || position >= count)
        return E_INVALIDARG;
    std::vector<int> moved;
    std::transform(slides.begin(), slides.end(), std::back_inserter(moved), indexOf);
    std::sort(moved.begin(), moved.end());
    moved.erase(std::unique(moved.begin(), moved.end()), moved.end());
    // The slide that will stand before them: positions shift while they move, neighbours don't.
    const int others = std::min(position, count - int(moved.size()));
    // Counts among the slides that stay, then steps over each moved one at or before it, which
    // needs ascending indices. To put B and D of A B C D E at 2, it starts at 1, index 1 raises it
    // to 2 and index 3 leaves it there: C is the neighbour, and A C B D E comes out.
    int neighbour = others - 1;
    for (const int index : moved)
        neighbour += index <= neighbour;
    ISlide *before = others > 0 ? all->item(neighbour) : nullptr;
    HRESULT result = S_FALSE;
    for (ISlide *slide : slides) {
        // The gap is counted while the slide still stands at its old index; when both are equal,
        // it already follows the right one.
        const int from = indexOf(slide), gap = before ? indexOf(before) + 1 : 0;
        if (from != gap) {
            result = all->move(from, gap);
            if (FAILED(result))
                return result;
            result = S_OK;
        }
        before = slide;
    }
    return result;
}

HRESULT moveSlidesToSection(const std::vector<ISlide *> &slides, ISections *sections, ISection *section, int place)
{
    // They leave their sections first, so that the place and the counts below are about the other
    // slides only.
    for (ISlide *slide : slides) {
        const int number = numberOf(slide), old = sections->findSectionOfSlide(number);
        if (old >= 0)
            sections->getSection(old)->removeSlide(number);
    }
    int position = qBound(0, place, section->getSlideCount());
    const int first = position;
    // With 3 slides in the sections before it and place 2, the position is 5.
    for (int i = 0; sections->getSection(i) && sections->getSection(i) != section; ++i)
        position += sections->getSection(i)->getSlideCount();
    const HRESULT hr = moveSlides(slides, position);
    // A slide that moves joins the section of the one before it.
    for (size_t i = 0; i < slides.size(); ++i) {
        const int number = numberOf(slides[i]), now = sections->findSectionOfSlide(number);
        if (now >= 0)
            sections->getSection(now)->removeSlide(number);
        section->insertSlide(number, first + int(i));
    }
    return FAILED(hr) ? hr : S_OK;
}

void joinSectionBehind(const std::vector<ISlide *> &slides)
{
    IPresentation *presentation = slides.empty() ? nullptr : slides.front()->getPresentation();
    // The slides are taken to stand at the start, so behind three of them comes item 3; null when
    // there are no others.
    ISlide *next = presentation ? presentation->slides()->item(int(slides.size())) : nullptr;
    zbase::tv_stdptr<ISections> sections;
    if (!next || FAILED(presentation->getSections(sections.put())))
        return;
    if (ISection *section = sections->getSection(sections->findSectionOfSlide(numberOf(next))))
        moveSlidesToSection(slides, sections.get(), section, 0);
}

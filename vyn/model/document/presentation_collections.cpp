/*
 * Carries out the operations on slides, designs and layouts over the lists that the owner keeps by
 * category. Changes to slides and designs first ask canEdit or rely on a caller that did, then
 * alter the list and tell the registered sinks, some before the change and some after it. Slides
 * have a second order to keep: each insertion, move and removal also updates the sections, which
 * refer to slides by number. Layouts have no list per master, so findLayout picks them from the
 * common one.
 */
#include "vyn/model/document/presentation_collections.h"

#include "vyn/model/document/presentation.h"
#include "vyn/model/records/hand_out.h"
#include "vyn/model/records/sections.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/master_design.h"
#include "vyn/model/slides/master_kinds.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_layout.h"
#include "vyn/model/slides/slide_lookup.h"

using zbase::tv_stdptr;

// The position is the index of the new last slot: the first sink gets 0. Slots are not reused, so
// the vector only grows.
template <class Sink>
static HRESULT addTo(std::vector<tv_stdptr<Sink>> &sinks, Sink *sink, int *out)
{
    sinks.emplace_back(sink);
    if (out)
        *out = static_cast<int>(sinks.size()) - 1;
    return S_OK;
}

template <class Sink>
static HRESULT removeFrom(std::vector<tv_stdptr<Sink>> &sinks, int position)
{
    if (position < 0 || position >= static_cast<int>(sinks.size()))
        return E_INVALIDARG;
    // Emptied rather than erased, since erasing would shift the sinks behind it and make their
    // positions wrong.
    sinks[static_cast<size_t>(position)].reset();
    return S_OK;
}

/// Calls each sink with the event host; sinks may come and go meanwhile.
template <class Sink, class Call>
static void notify(const KPresentation *owner, std::vector<tv_stdptr<Sink>> sinks, Call &&call)
{
    // sinks is a copy made for this call. A sink that removes itself or adds another changes the
    // original, not the loop, and the copied references keep sinks alive until the end.
    auto *host = owner->document()->objectProperty<IUnknown>(DKDocument::EventHost);
    for (const auto &sink : sinks) {
        // Skips emptied slots; without an event host nobody is called.
        if (sink && host)
            call(sink.get(), host);
    }
}

// --- Slides

static void leaveSection(ISections *sections, ISlide *slide)
{
    // -1 stands for no sections at all, or for a slide that is in none; both leave everything as
    // it is.
    const int section = sections->getCount() ? sections->findSectionOfSlide(numberOf(slide)) : -1;
    if (section >= 0)
        sections->getSection(section)->removeSlide(numberOf(slide));
}

/// Sections hold slides that follow each other: a slide belongs where the one before it does.
static void joinSection(ISections *sections, ISlide *slide, ISlide *before)
{
    // Without sections there is no order to keep.
    if (!sections->getCount())
        return;
    // Leaves first, so that the slide is not listed twice and the place below is counted without
    // it.
    leaveSection(sections, slide);
    const int number = before ? numberOf(before) : 0;
    // The first section takes a slide with nothing before it, and also one whose predecessor is in
    // no section, where the search gives a negative number.
    ISection *section = sections->getSection(before ? qMax(0, sections->findSectionOfSlide(number)) : 0);
    int place = 0;
    // Stops just behind the predecessor. With 5, 7, 9 in the section and 7 before the slide, place
    // is 1 after 5 and 2 after 7, so the slide goes in front of 9. If the number is not found,
    // place ends at the count and the slide goes last.
    while (before && place < section->getSlideCount() && section->getSlideAt(place++) != number) { }
    section->insertSlide(numberOf(slide), place);
}

static tv_stdptr<ISections> sectionsOf(KPresentation *owner)
{
    tv_stdptr<ISections> sections;
    owner->getSections(sections.put());
    return sections;
}

HRESULT KSlidesPart::getCount(int *out)
{
    if (!out)
        return E_INVALIDARG;
    *out = m_owner->getSlideCount(CategorySlide);
    return S_OK;
}

ISlide *KSlidesPart::item(int index)
{
    const SlideLayer *slide = m_owner->getSlide(CategorySlide, index);
    return slide ? static_cast<ISlide *>(slide->getSlide()) : nullptr;
}

HRESULT KSlidesPart::getItem(int index, ISlide **out)
{
    return handOut(item(index), out, E_INVALIDARG);
}

HRESULT KSlidesPart::indexOf(ISlide *slide, int *out)
{
    if (!slide || !out)
        return E_FAIL;
    *out = m_owner->getSlideIndex(slide->getSlideLayer()->getSlideId());
    return *out < 0 ? E_FAIL : S_OK;
}

int KSlidesPart::isNormalSlideId(int id)
{
    // The category is tested first, so the id of a master or layout gives 0 although such an
    // object exists. getById relies on this for its cast.
    return slideCategoryOf(id) == CategorySlide && m_owner->getSlideById(id);
}

HRESULT KSlidesPart::getById(int id, ISlide **out)
{
    return handOut(
        isNormalSlideId(id) ? static_cast<ISlide *>(m_owner->getSlideById(id)->getSlide()) : nullptr, out, E_FAIL);
}

/// What a new slide beside this one follows, to look like it: the layout that answers to the wanted one.
static ISlideBase *layoutBeside(ISlide *neighbour, ISlideBase *wanted)
{
    tv_stdptr<IDesign> design;
    if (FAILED(neighbour->getMasterDesign(design.put())) || !design)
        return wanted;
    IMaster *master = design->slideMaster();
    auto *layout = dynamic_cast<ISlideLayout *>(wanted);
    // What is not a layout, or already belongs to the neighbour's master, needs no counterpart.
    if (!layout || layout->getFollowedSlide() == master)
        return wanted;
    ISlideLayout *match = master->findMatchLayout(layout);
    // In order of preference: the matching layout, else the first layout of that master, else the
    // wanted one although its master differs.
    return match ? match : master->followLayoutCount() ? master->followLayout(0) : wanted;
}

HRESULT KSlidesPart::insert(int index, int layoutId, ISlide **out, int inheritDesign)
{
    if (!m_owner->canEdit())
        return E_ACCESSDENIED;
    SlideLayer *layout = m_owner->getSlideById(layoutId);
    if (!out || !layout)
        return out ? E_FAIL : E_INVALIDARG;
    // Found before the new slide shifts positions. Index 3 looks at slide 2, index 0 at the
    // present first slide, and a negative index at the last. In an empty presentation there is no
    // neighbour and the wanted layout is used.
    ISlide *neighbour = item(index < 0 ? m_owner->getSlideCount(CategorySlide) - 1 : index ? index - 1 : 0);
    HRESULT hr = createSlide(index, m_owner, out);
    if (SUCCEEDED(hr))
        hr = (*out)->applyLayout(
            inheritDesign && neighbour ? layoutBeside(neighbour, layout->getSlide()) : layout->getSlide());
    if (FAILED(hr))
        return hr;
    // Asks the layer for the position, since a negative index does not say where the slide ended
    // up. Sections are updated before the sinks hear of the slide, so they find it in its section.
    joinSection(sectionsOf(m_owner).get(), *out, item((*out)->getSlideLayer()->getIndex() - 1));
    notify(m_owner, m_sinks, [out](ISlidesEvents *sink, IUnknown *host) { sink->OnSlideAdded(host, *out); });
    return hr;
}

HRESULT KSlidesPart::remove(ISlide *slide)
{
    if (!m_owner->canEdit())
        return E_ACCESSDENIED;
    if (!slide)
        return E_INVALIDARG;
    // Told first, while the slide is still in its place and section; the list lets go of it last.
    notify(m_owner, m_sinks, [slide](ISlidesEvents *sink, IUnknown *host) { sink->OnSlideRemoving(host, slide); });
    leaveSection(sectionsOf(m_owner).get(), slide);
    return m_owner->removeSlide(slide->getSlideLayer());
}

HRESULT KSlidesPart::move(int from, int to)
{
    if (!m_owner->canEdit())
        return E_ACCESSDENIED;
    // Kept before the move, because afterwards the position belongs to another slide.
    ISlide *slide = item(from);
    // moveSlide wants the target before the source, the reverse of this method's own order.
    const HRESULT hr = m_owner->moveSlide(CategorySlide, to, from);
    // Other success codes count as no move: sections and sinks are then left alone.
    if (hr == S_OK)
        joinSection(sectionsOf(m_owner).get(), slide, item(slide->getSlideLayer()->getIndex() - 1));
    if (hr == S_OK)
        notify(m_owner, m_sinks, [slide](ISlidesEvents *sink, IUnknown *host) { sink->OnSlideMoved(host, slide); });
    return hr;
}

HRESULT KSlidesPart::addSink(ISlidesEvents *sink, int *out)
{
    return addTo(m_sinks, sink, out);
}

HRESULT KSlidesPart::removeSink(int position)
{
    return removeFrom(m_sinks, position);
}

// --- Designs

HRESULT KDesignsPart::getCount(int *out)
{
    *out = m_owner->getSlideCount(CategoryMaster);
    return S_OK;
}

HRESULT KDesignsPart::getMasterAndLayoutCount(int *out)
{
    *out = m_owner->getSlideCount(CategoryMaster) + m_owner->getSlideCount(CategoryLayout);
    return S_OK;
}

IMaster *KDesignsPart::masterItem(int index)
{
    const SlideLayer *master = m_owner->getSlide(CategoryMaster, index);
    return master ? static_cast<IMaster *>(master->getSlide()) : nullptr;
}

IDesign *KDesignsPart::item(int index)
{
    IMaster *master = masterItem(index);
    return master ? master->design() : nullptr;
}

HRESULT KDesignsPart::getDesign(int index, IDesign **out)
{
    return handOut(item(index), out, E_FAIL);
}

HRESULT KDesignsPart::add(int index, IMaster **out)
{
    if (!m_owner->canEdit())
        return E_ACCESSDENIED;
    tv_stdptr<IMaster> master;
    const HRESULT hr = createMaster(index, m_owner, master.put());
    if (FAILED(hr))
        return hr;
    // The local reference holds the master while sinks run, whatever they do with it.
    notify(m_owner, m_sinks,
        [&](IDesignsEvents *sink, IUnknown *host) { sink->OnMasterAdded(host, this, master.get()); });
    return out ? handOut(master.get(), out) : S_OK;
}

HRESULT KDesignsPart::deleteDesign(IDesign *design)
{
    if (!m_owner->canEdit())
        return E_ACCESSDENIED;
    if (!design)
        return E_INVALIDARG;
    // Sinks hear this once for the design, then once more for each layout and the master as
    // removeDesign takes them.
    notify(m_owner, m_sinks, [this](IDesignsEvents *sink, IUnknown *host) { sink->OnDesignDeleting(host, this); });
    return removeDesign(design->slideMaster());
}

HRESULT KDesignsPart::removeDesign(IMasterBase *master)
{
    if (!master)
        return E_INVALIDARG;
    // Gathered before the first removal, since removals change the count and positions that the
    // loop reads.
    std::vector<IMasterBase *> leaving;
    if (master->isSlideMaster()) {
        auto *design = static_cast<IMaster *>(master);
        // From the last to the first: three layouts leave as 2, 1, 0 and the master after them, so
        // no layout is left following a master that is gone.
        for (int i = design->followLayoutCount() - 1; i >= 0; --i)
            leaving.push_back(design->followLayout(i));
    }
    leaving.push_back(master);
    for (IMasterBase *item : leaving) {
        notify(m_owner, m_sinks,
            [&](IDesignsEvents *sink, IUnknown *host) { sink->OnMasterBaseRemoving(host, this, item); });
        m_owner->removeSlide(item->getSlideLayer());
    }
    return S_OK;
}

HRESULT KDesignsPart::move(int from, int to)
{
    if (!m_owner->canEdit())
        return E_ACCESSDENIED;
    IDesign *design = item(from);
    if (!design)
        return E_FAIL;
    // Sent before the outcome is known, so a sink may hear this without the second call, which
    // follows success alone.
    notify(m_owner, m_sinks, [design](IDesignsEvents *sink, IUnknown *host) { sink->OnDesignMoving(host, design); });
    const HRESULT hr = m_owner->moveSlide(CategoryMaster, to, from);
    if (SUCCEEDED(hr))
        notify(m_owner, m_sinks, [&](IDesignsEvents *sink, IUnknown *) { sink->OnDesignMoved(this, design); });
    return hr;
}

HRESULT KDesignsPart::addSink(IDesignsEvents *sink, int *out)
{
    return addTo(m_sinks, sink, out);
}

HRESULT KDesignsPart::removeSink(int position)
{
    return removeFrom(m_sinks, position);
}

// --- Layouts

/// The layout at a position among those of the master, or how many there are.
static ISlideBase *findLayout(const KPresentation *document, IMaster *master, int position, int *count)
{
    *count = 0;
    for (int i = 0; i < document->getSlideCount(CategoryLayout); ++i) {
        SlideLayer *layout = document->getSlide(CategoryLayout, i);
        // Only layouts of this master raise the count, and the position is compared with the count
        // before it. If the list follows masters A, B, A, position 1 of A passes the first with 0,
        // skips the second and returns the third.
        if (layout->getFollowId() == master->getSlideLayer()->getSlideId() && (*count)++ == position)
            return layout->getSlide();
    }
    return nullptr;
}

int KSlideLayoutsPart::getCount(IMaster *master)
{
    int count = 0;
    // No count equals -1, so the walk goes to the end and counts them all.
    findLayout(m_owner, master, -1, &count);
    return count;
}

ISlideBase *KSlideLayoutsPart::item(IMaster *master, int index)
{
    int count = 0;
    return findLayout(m_owner, master, index, &count);
}

HRESULT KSlideLayoutsPart::getItem(IMaster *master, int index, ISlideLayout **out)
{
    return handOut(static_cast<ISlideLayout *>(item(master, index)), out, E_FAIL);
}

HRESULT KSlideLayoutsPart::insert(int index, IMaster *master, ISlideLayout **out)
{
    return master && out ? createSlideLayout(index, m_owner, master, out) : E_INVALIDARG;
}

HRESULT KSlideLayoutsPart::append(IMaster *master, ISlideLayout **out)
{
    return insert(-1, master, out);
}

// Positions here run over the layouts of all masters, not over those of one as in item. If a first
// master has three layouts at the front of the list, the second layout of the next one is at 4,
// not 1.
HRESULT KSlideLayoutsPart::move(int from, int to)
{
    return m_owner->canEdit() ? m_owner->moveSlide(CategoryLayout, to, from) : E_ACCESSDENIED;
}

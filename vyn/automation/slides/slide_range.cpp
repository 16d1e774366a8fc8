/*
 * Lets scripts and commands treat several slides as one object. The range keeps a list of slide
 * objects in the order given and derives model pages from it anew for each operation, so slides
 * that have gone drop out at that moment. Reading a property compares the slides' answers, while
 * writing runs through change() or apiCall() with the document found from the pages. Copying,
 * moving, duplicating and deleting work in document order instead of list order. Cut and Delete
 * empty the list when they succeed, and AddSlide, RemoveSlide and RemoveAll touch the list without
 * touching the document.
 */
#include "vyn/automation/slides/slide_range.h"

#include "core/base/list_place.h"
#include "core/base/strings.h"
#include "core/base/variant.h"
#include "core/drawing/theme_agent.h"
#include "core/runtime/texts.h"
#include "vyn/api/interfaces/masters.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/application/designs/apply_design.h"
#include "vyn/application/designs/template_file.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/automation/slides/masters/master_objects.h"
#include "vyn/automation/slides/masters/office_theme.h"
#include "vyn/automation/slides/slide_clipboard.h"
#include "vyn/automation/slides/slide_objects.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/records/sections.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_copy.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/slide_order.h"
#include "vyn/model/slides/slide_versions.h"

using zbase::tv_stdptr;

static const NamedText duplicateStep { "Insert Duplicate Slide" };

HRESULT createSlideRange(IKCoreObject *parent, const std::vector<ISlideBase *> &slides, vynoldapi::SlideRange **out)
{
    if (!out)
        return E_INVALIDARG;
    auto *object = zbase::KComObject<KVSlideRange>::create();
    object->init(parent, slides);
    *out = object;
    return S_OK;
}

void KVSlideRange::init(IKCoreObject *parent, const std::vector<ISlideBase *> &slides)
{
    _Create(parent ? parent->GetApplication() : nullptr, parent);
    // A page for which no slide object can be made is left out silently, so the range can be
    // shorter than the list passed in.
    for (ISlideBase *slide : slides) {
        tv_stdptr<Slide> object;
        if (SUCCEEDED(createSlide(parent, slide, object.put())))
            m_slides.push_back(object);
    }
}

HRESULT KVSlideRange::Item(VARIANT index, Slide **result)
{
    // Script indexes start at 1. Index 0 becomes 4294967295 in unsigned arithmetic, so the one
    // comparison below catches values that are too small as well as too large. In a range of 3,
    // index 3 gives place 2 and index 4 fails.
    const uint32_t place = uint32_t(VariantArg(index).toLong()) - 1;
    if (!result || place >= m_slides.size())
        return result ? DISP_E_BADINDEX : E_INVALIDARG;
    *result = tv_stdptr<Slide>(m_slides[place]).detach();
    return S_OK;
}

// Gives one entry per list item, in list order. Where a slide no longer yields a page the entry
// holds null, so callers test page.get() or go through existing().
PageRefs KVSlideRange::pages() const
{
    PageRefs pages;
    for (const auto &slide : m_slides)
        pages.emplace_back(zbase::queryInterface<ISlideBase>(slide.get()).get());
    return pages;
}

// The first page that still has a document decides, so a deleted slide at the front doesn't stop
// the rest from working. Null when the list is empty or no page has a document.
IKDocument *KVSlideRange::document() const
{
    for (const PageRef &page : pages()) {
        if (IKDocument *document = page.document())
            return document;
    }
    return nullptr;
}

// The pointers are borrowed from the page references and are meant for use within the current
// call.
static std::vector<ISlideBase *> existing(const PageRefs &pages)
{
    std::vector<ISlideBase *> found;
    for (const PageRef &page : pages) {
        if (ISlideBase *own = page.get())
            found.push_back(own);
    }
    return found;
}

// Missing pages are filtered out before sorting, so the result can be shorter than m_slides, or
// empty.
std::vector<ISlide *> KVSlideRange::inOrder() const
{
    return slidesInOrder(existing(pages()));
}

// ---- All slides as one ----

template <class T> HRESULT KVSlideRange::common(HRESULT (Slide::*get)(T *), T *result) const
{
    if (!result || m_slides.empty())
        return result ? E_FAIL : E_INVALIDARG;
    // The first slide's answer is the yardstick, and its result code is what the caller gets. A
    // later slide that fails counts as one that differs and doesn't turn the call into an error.
    // Layouts 1, 1, 2 end as -2 with the first slide's success code.
    const HRESULT hr = (m_slides.front().get()->*get)(result);
    for (size_t i = 1; i < m_slides.size() && SUCCEEDED(hr); ++i) {
        T own {};
        if (FAILED((m_slides[i].get()->*get)(&own)) || own != *result) {
            *result = T(-2);
            break;
        }
    }
    return hr;
}

// Stops at the first slide that refuses and reports its error to the surrounding call. The slides
// before it have already been set by then.
template <class T> HRESULT KVSlideRange::each(const char *method, HRESULT (Slide::*set)(T), T value)
{
    return change(method, [&] {
        for (const auto &slide : m_slides) {
            const HRESULT hr = (slide.get()->*set)(value);
            if (FAILED(hr))
                return hr;
        }
        return S_OK;
    });
}

// For values that can be compared with != and can carry -2. Strings and design pointers can't, so
// get_Name answers for a single slide and get_Design goes through commonMaster().
#define COMMON(Type, Name)                                                                                             \
    HRESULT KVSlideRange::get_##Name(Type *result)                                                                     \
    {                                                                                                                  \
        return common(&Slide::get_##Name, result);                                                                     \
    }
#define EACH(Type, Name)                                                                                               \
    HRESULT KVSlideRange::put_##Name(Type value)                                                                       \
    {                                                                                                                  \
        return each("put_" #Name, &Slide::put_##Name, value);                                                          \
    }
COMMON(oldapi::VySlideLayout, Layout)
COMMON(oldapi::ZavTriState, DisplayMasterShapes)
COMMON(oldapi::ZavTriState, FollowMasterBackground)
EACH(BSTR, Name)
EACH(oldapi::VySlideLayout, Layout)
EACH(oldapi::ZavTriState, DisplayMasterShapes)
EACH(oldapi::ZavTriState, FollowMasterBackground)
EACH(vynoldapi::Design *, Design)
#undef COMMON
#undef EACH

IMaster *KVSlideRange::commonMaster() const
{
    // Two steps lead from a slide to its master: the slide follows a layout, the layout follows
    // the master. One page that is gone or doesn't reach a master this way makes the whole answer
    // null, as does a second master. An empty range gives null too.
    IMaster *common = nullptr;
    for (const PageRef &page : pages()) {
        ISlideBase *layout = page.get() ? page.get()->getFollowedSlide() : nullptr;
        auto *master = layout ? dynamic_cast<IMaster *>(layout->getFollowedSlide()) : nullptr;
        if (!master || (common && master != common))
            return nullptr;
        common = master;
    }
    return common;
}

HRESULT KVSlideRange::get_Master(vynoldapi::_Master **result)
{
    IMaster *master = commonMaster();
    return master ? createMasterObject(GetParent(), master, result) : E_FAIL;
}

HRESULT KVSlideRange::get_Design(vynoldapi::Design **result)
{
    // A design object is made from the master, so both getters succeed and fail for the same
    // ranges.
    IMaster *master = commonMaster();
    return master ? createDesign(GetParent(), master, result) : E_FAIL;
}

HRESULT KVSlideRange::put_ColorScheme(vynoldapi::ColorScheme *value)
{
    return change("put_ColorScheme", [&] { return applyColorScheme(pages(), value); });
}

HRESULT KVSlideRange::ApplyTemplate(BSTR fileName)
{
    const TemplateFile file(bstrToQString(fileName));
    return change(
        "ApplyTemplate",
        [&] {
            return applyTemplate(dynamic_cast<KVPresentation *>(document()), file, kDesignOfFile, existing(pages()));
        },
        fileName);
}

// ---- Which slides there are ----

HRESULT KVSlideRange::Select()
{
    return selectPages(existing(pages()));
}

/// Their slides aren't meant.
static bool haveNotes(const std::vector<ISlideBase *> &pages)
{
    return std::any_of(pages.begin(), pages.end(), [](ISlideBase *page) { return dynamic_cast<INotesPage *>(page); });
}

HRESULT KVSlideRange::Copy()
{
    // A single notes page is enough to refuse the whole range, even when ordinary slides are in
    // it.
    if (haveNotes(existing(pages())))
        return E_FAIL;
    // The copy has document order: a range built as slides 5, 2 is copied as 2, 5.
    const std::vector<ISlide *> slides = inOrder();
    return slides.empty() ? E_FAIL : copyPages({ slides.begin(), slides.end() });
}

// Works from the last slide to the first, so those still to be deleted keep their place in the
// presentation: of slides 2 and 4, 4 goes first and 2 is still number 2. Stops at the first
// failure. An empty list gives S_FALSE, which callers count as success.
static HRESULT removeSlides(const std::vector<ISlide *> &slides, bool isCut = false)
{
    HRESULT hr = slides.empty() ? S_FALSE : S_OK;
    for (auto slide = slides.rbegin(); slide != slides.rend() && SUCCEEDED(hr); ++slide)
        hr = deleteSlide(*slide, isCut);
    return hr;
}

HRESULT KVSlideRange::Cut()
{
    const HRESULT hr = apiCall(this, document(), { "SlideRange", "Cut", NamedText("Cut").text() }, [&] {
        // Copying comes first and its failure ends the call, so slides that didn't reach the
        // clipboard aren't deleted. Notes pages and empty ranges are turned away here, too.
        const HRESULT copied = Copy();
        return SUCCEEDED(copied) ? removeSlides(inOrder(), true) : copied;
    });
    // Without this the range would go on counting slides that are no longer in the presentation.
    // After a failure the list stays complete.
    if (SUCCEEDED(hr))
        m_slides.clear();
    return hr;
}

HRESULT KVSlideRange::Delete()
{
    // An empty range returns before change() is entered. When the list has entries but their
    // slides are already gone, removeSlides gives the same S_FALSE, and the list is emptied.
    if (m_slides.empty())
        return S_FALSE;
    const HRESULT hr = change("Delete", [&] { return removeSlides(inOrder()); });
    if (SUCCEEDED(hr))
        m_slides.clear();
    return hr;
}

HRESULT KVSlideRange::MoveTo(int32_t toPos)
{
    return change(
        "MoveTo",
        [&] {
            const std::vector<ISlide *> slides = inOrder();
            const HRESULT hr = moveSlides(slides, listPlace(toPos));
            // Exactly S_OK is asked for: S_FALSE also counts as success but skips the section
            // step. KVSlides::Paste does the same for slides that arrive at the very front.
            if (hr == S_OK && toPos == 1)
                joinSectionBehind(slides);
            return hr;
        },
        toPos);
}

HRESULT KVSlideRange::Duplicate(vynoldapi::SlideRange **result)
{
    if (haveNotes(existing(pages())))
        return E_FAIL;
    // Declared outside the step because the copies are needed after it, for the selection and the
    // new range.
    std::vector<tv_stdptr<ISlide>> copies;
    const HRESULT hr = apiCall(this, document(), { "SlideRange", "Duplicate", duplicateStep.text() }, [&]() -> HRESULT {
        const std::vector<ISlide *> slides = inOrder();
        int last = 0;
        // indexOf counts from 0, so last + 1 is the place right behind the last slide of the
        // range. For slides 2 and 5, last is 4, and the copies go in at place 5 and become slides
        // 6 and 7.
        if (slides.empty() || FAILED(slides.back()->getPresentation()->slides()->indexOf(slides.back(), &last)))
            return E_FAIL;
        return duplicateSlides(slides, last + 1, &copies);
    });
    if (FAILED(hr))
        return hr;
    std::vector<ISlideBase *> pages;
    for (const auto &copy : copies)
        pages.push_back(copy.get());
    // The copies are selected even when the caller doesn't ask for the new range.
    selectPages(pages);
    return result ? createSlideRange(GetParent(), pages, result) : hr;
}

// ---- The list ----

std::vector<tv_stdptr<vynoldapi::_Slide>>::iterator KVSlideRange::find(Slide *slide)
{
    // Compares slide IDs instead of pointers, since slide objects are made anew for whoever asks
    // and two of them can stand for one slide. An entry whose ID can't be read doesn't match, so
    // RemoveSlide can't take it out, though RemoveAll can.
    int32_t wanted = 0;
    if (!slide || FAILED(slide->get_SlideID(&wanted)))
        return m_slides.end();
    return std::find_if(m_slides.begin(), m_slides.end(), [&](const auto &own) {
        int32_t id = 0;
        return SUCCEEDED(own->get_SlideID(&id)) && id == wanted;
    });
}

HRESULT KVSlideRange::AddSlide(Slide *slide)
{
    const auto page = zbase::queryInterface<ISlideBase>(slide);
    const auto *own = dynamic_cast<KVPresentation *>(GetParent());
    // Keeps two rules of the list: its slides belong to the parent presentation, and a slide added
    // here isn't in it yet. A duplicate is an error, not a silent success.
    if (!page || !own || page->getPresentation() != own->coreDocument() || find(slide) != m_slides.end())
        return E_INVALIDARG;
    m_slides.emplace_back(slide);
    return S_OK;
}

HRESULT KVSlideRange::RemoveSlide(Slide *slide)
{
    const auto place = find(slide);
    if (place == m_slides.end())
        return E_INVALIDARG;
    m_slides.erase(place);
    return S_OK;
}

HRESULT KVSlideRange::RemoveAll()
{
    m_slides.clear();
    return S_OK;
}

HRESULT KVSlideRange::ContainsSlide(Slide *slide, VARIANT_BOOL *result)
{
    return answer(result, find(slide) != m_slides.end() ? VARIANT_TRUE : VARIANT_FALSE);
}

HRESULT KVSlideRange::GetLastSlide(Slide **result)
{
    // Last means last in list order, which need not be the highest slide number. An empty range
    // asks for item 0 and so gets DISP_E_BADINDEX.
    return Item(KVariant(int32_t(m_slides.size())), result);
}

HRESULT KVSlideRange::get_MinIndex(int32_t *result)
{
    // Document order makes the list's own order irrelevant: a range of slides 7, 3, 5 has 3 as its
    // lowest and 7 as its highest number, counted from 1.
    const std::vector<ISlide *> slides = inOrder();
    return slides.empty() ? E_FAIL : answer(result, indexOf(slides.front()) + 1);
}

HRESULT KVSlideRange::get_MaxIndex(int32_t *result)
{
    const std::vector<ISlide *> slides = inOrder();
    return slides.empty() ? E_FAIL : answer(result, indexOf(slides.back()) + 1);
}

HRESULT KVSlideRange::GetSortedRange(vynoldapi::SlideRange **result)
{
    // The new range holds the slides that still exist, while this one keeps its order and its
    // entries.
    const std::vector<ISlide *> slides = inOrder();
    return createSlideRange(GetParent(), { slides.begin(), slides.end() }, result);
}

// ---- What commands do ----

HRESULT KVSlideRange::DuplicateTo(
    vynoldapi::_Presentation *target, int32_t position, VARIANT_BOOL keepDesign, vynoldapi::SlideRange **result)
{
    // Without a target the slides are duplicated within their own presentation.
    auto *receiver = target ? dynamic_cast<KVPresentation *>(target) : dynamic_cast<KVPresentation *>(document());
    const std::vector<ISlide *> slides = inOrder();
    int all = 0, count = 0;
    if (!receiver || !receiver->coreDocument() || slides.empty())
        return E_FAIL;
    receiver->coreDocument()->slides()->getCount(&all);
    // Counts the slides that will stand before the copies, so 0 is the front and the slide count
    // is the end. MoveTo, by contrast, takes 1 for the front.
    if (position < 0 || position > all)
        return E_INVALIDARG;
    // The package is made before anything is inserted and must live until the paste is done, since
    // the step gets a bare pointer to it.
    const std::unique_ptr<QMimeData> data = vynMimeData::copyOfPages({ slides.begin(), slides.end() });
    const HRESULT hr = apiCall(
        this, receiver, { "SlideRange", "DuplicateTo", duplicateStep.text() },
        [&] {
            return pasteSlidesFromPackage(vynMimeData::contentsFor(receiver->coreDocument(), data.get()), receiver->coreDocument(), position,
                keepDesign ? PastedDesign::Own : PastedDesign::Neighbour, &count);
        },
        position, keepDesign);
    std::vector<ISlideBase *> copies;
    // Pasting reports just a number, so the copies are fetched by place: position 2 and count 3
    // give items 2, 3 and 4, which are slides 3 to 5.
    for (int i = 0; i < count; ++i)
        copies.push_back(receiver->coreDocument()->slides()->item(position + i));
    // The parent is the receiving presentation, which may differ from this range's own. AddSlide
    // on the new range relies on that.
    return SUCCEEDED(hr) && result ? createSlideRange(receiver, copies, result) : hr;
}

HRESULT KVSlideRange::ApplyThemeColors(oldapi::ZavThemeColorScheme *colors)
{
    return change("ApplyThemeColors", [&] { return applyThemeColors(existing(pages()), colors); });
}

HRESULT KVSlideRange::get_ThemeColorScheme(oldapi::ZavThemeColorScheme **result)
{
    const std::vector<ISlideBase *> slides = existing(pages());
    if (!result || slides.empty())
        return result ? E_FAIL : E_INVALIDARG;
    const auto colorsOf = [](ISlideBase *slide) { return slide->getThemeAgent()->colorScheme(); };
    for (ISlideBase *slide : slides) {
        // Differing colours are a regular answer here, null with S_OK, whereas differing masters
        // make get_Master fail.
        if (colorsOf(slide) != colorsOf(slides.front())) {
            *result = nullptr;
            return S_OK;
        }
    }
    return createThemeColorScheme(this, PageRef(slides.front()), result);
}

HRESULT KVSlideRange::ApplyDesign(vynoldapi::Design *design)
{
    // The design object is asked for the master behind it. If it has none, the call fails with
    // E_INVALIDARG before applyDesign is reached.
    const auto master = zbase::queryInterface<IMaster>(design);
    return change("ApplyDesign", [&] {
        return master ? applyDesign(dynamic_cast<KVPresentation *>(document())->coreDocument(), master.get(),
                   kDesignInPlaceOfMasters, existing(pages()))
                      : E_INVALIDARG;
    });
}

// Differs from ApplyTemplate in the mode alone: kDesignInPlaceOfMasters here, kDesignOfFile there.
HRESULT KVSlideRange::ApplyTemplateFile(BSTR fileName)
{
    const TemplateFile file(bstrToQString(fileName));
    return change(
        "ApplyTemplateFile",
        [&] {
            return applyTemplate(dynamic_cast<KVPresentation *>(document()), file, kDesignInPlaceOfMasters, existing(pages()));
        },
        fileName);
}

HRESULT KVSlideRange::MoveToSectionAt(int32_t section, VARIANT_BOOL atEnd)
{
    return change(
        "MoveToSectionAt",
        [&]() -> HRESULT {
            std::vector<ISlide *> slides = inOrder();
            tv_stdptr<ISections> sections;
            if (slides.empty() || FAILED(slides.front()->getPresentation()->getSections(sections.put())))
                return slides.empty() ? S_FALSE : E_FAIL;
            const tv_stdptr<ISection> target(sections->getSection(listPlace(section)));
            if (!target)
                return DISP_E_BADINDEX;
            // Slides already in the section stay where they are, and just the others move. With a
            // section of 3 slides and a range of 2, one of them inside, a single slide moves, to
            // place 3 for the end or 0 for the start. If none is left, the answer is S_FALSE.
            slides.erase(std::remove_if(slides.begin(), slides.end(),
                             [&](ISlide *slide) { return target->containsSlide(numberOf(slide)); }),
                slides.end());
            return slides.empty()
                ? S_FALSE
                : moveSlidesToSection(slides, sections.get(), target.get(), atEnd ? target->getSlideCount() : 0);
        },
        section, atEnd);
}

HRESULT KVSlideRange::MoveSectionEntriesAfter(int32_t slideID)
{
    return change(
        "MoveSectionEntriesAfter",
        [&]() -> HRESULT {
            const std::vector<ISlide *> slides = inOrder();
            tv_stdptr<ISections> sections;
            if (slides.empty() || FAILED(slides.front()->getPresentation()->getSections(sections.put())))
                return slides.empty() ? S_FALSE : E_FAIL;
            const tv_stdptr<ISection> target(sections->getSection(sections->findSectionOfSlide(slideID)));
            const auto moves = [&](int number) {
                return std::any_of(
                    slides.begin(), slides.end(), [&](ISlide *slide) { return numberOf(slide) == number; });
            };
            // The slide to follow can't be among those that move, as it would then have no fixed
            // place to count from.
            if (!target || moves(slideID))
                return E_INVALIDARG;
            // Counts the slides of the section that will stand before the moved ones: 1 for the
            // slide to follow, plus each earlier one that stays. To put A and D behind C in A B C
            // D, A adds 0 and B adds 1, so place is 2 and the order becomes B C A D. The loop has
            // no other bound than meeting slideID, which holds because the section was looked up
            // by it.
            int place = 1;
            for (int i = 0; target->getSlideAt(i) != slideID; ++i)
                place += !moves(target->getSlideAt(i));
            return moveSlidesToSection(slides, sections.get(), target.get(), place);
        },
        slideID);
}

/*
 * Answers the calls that read and change the sections of a presentation. Callers count sections
 * and slides from 1, while the lists behind them count from 0, so most methods shift an index on
 * the way in or out. Reading goes through section(), which gives null for a bad index. Changes run
 * inside changeSections(), which checks rights and tells listeners. A section holds the numbers of
 * its slides, not the slides, so moving slides also means keeping those numbers in step.
 */
#include "vyn/automation/slides/sections.h"

#include "core/base/list_place.h"
#include "core/base/strings.h"
#include "core/base/variant.h"
#include "core/runtime/texts.h"
#include "vyn/automation/slides/page_object.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/records/sections.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/slide_order.h"

#include <QUuid>

using zbase::tv_stdptr;

namespace {

const NamedText untitled { "Untitled Section" };
const NamedText standard { "Default Section" };

// Makes a section and puts it at index, counted from 0. Name and identifier are set before it
// enters the list; an empty name becomes the untitled text.
HRESULT insertSection(ISections *sections, int index, const QString &name, ISection **out)
{
    const HRESULT hr = sections->createSection(out);
    if (FAILED(hr))
        return hr;
    (*out)->setName(wstr(name.isEmpty() ? untitled.text() : name));
    (*out)->setIdentifier(wstr(QUuid::createUuid().toString().toUpper()));
    return sections->insertSection(*out, index);
}

/// Puts a section with all slides there, if there is none.
HRESULT ensureSections(ISections *sections, ISlides *slides, const QString &name)
{
    tv_stdptr<ISection> first;
    // S_FALSE says that there were sections already: it counts as success for callers, but keeps
    // the loop below from filling anything.
    const HRESULT hr = sections->getCount() ? S_FALSE : insertSection(sections, 0, name, first.put());
    for (int i = 0; ISlide *slide = hr == S_OK ? slides->item(i) : nullptr; ++i)
        first->insertSlide(numberOf(slide), -1);
    return hr;
}

// Also the place, from 0, of the first slide of the section at index: with sections of 3, 2 and 4
// slides, index 2 gives 5.
int slidesBefore(ISections *sections, int index)
{
    int count = 0;
    for (int i = 0; i < index; ++i)
        count += sections->getSection(i)->getSlideCount();
    return count;
}

}

tv_stdptr<ISections> KVSectionProperties::sections() const
{
    tv_stdptr<ISections> sections;
    if (document())
        document()->getSections(sections.put());
    return sections;
}

tv_stdptr<ISection> KVSectionProperties::section(int32_t index) const
{
    const tv_stdptr<ISections> all = sections();
    // With 3 sections, 1 to 3 are valid and 3 reads place 2. Callers turn the null for anything
    // else into an error.
    return all && index >= 1 && index <= all->getCount() ? all->getSection(index - 1) : nullptr;
}

// Runs a change on the section list and, if it succeeded, fires the Sections event afterwards, so
// that listeners see the finished state.
template <class Change, class... Arguments>
HRESULT KVSectionProperties::changeSections(const char *method, Change &&change, const Arguments &...arguments)
{
    // The parameter named change hides the inherited method, hence this->. Inside the lambda,
    // change is the parameter.
    const HRESULT hr = this->change(
        { "SectionProperties", method },
        [&](KPresentation *own) {
            const tv_stdptr<ISections> all = sections();
            // Missing edit rights are reported first, before a missing list or sections that are
            // not enabled.
            return !own->canEdit() ? E_ACCESSDENIED : all && own->sectionsEnabled() ? change(all.get()) : E_FAIL;
        },
        arguments...);
    if (SUCCEEDED(hr))
        presentation()->events().FireEvent(PresentationEvent::Sections, 0);
    return hr;
}

// ---- What there is ----

HRESULT KVSectionProperties::Count(int32_t *result)
{
    const tv_stdptr<ISections> all = sections();
    return all ? answer(result, all->getCount()) : E_FAIL;
}

HRESULT KVSectionProperties::Name(int32_t sectionIndex, BSTR *result)
{
    const tv_stdptr<ISection> own = section(sectionIndex);
    return own ? answer(result, bstrFrom(toQString(own->getName()))) : DISP_E_BADINDEX;
}

HRESULT KVSectionProperties::SectionID(int32_t sectionIndex, BSTR *result)
{
    const tv_stdptr<ISection> own = section(sectionIndex);
    return own ? answer(result, bstrFrom(toQString(own->getIdentifier()))) : DISP_E_BADINDEX;
}

HRESULT KVSectionProperties::SlidesCount(int32_t sectionIndex, int32_t *result)
{
    // Without a document this is E_FAIL whatever the index. Below 1 is a bad index, but one past
    // the end answers 0.
    if (sectionIndex < 1 || !document())
        return document() ? DISP_E_BADINDEX : E_FAIL;
    const tv_stdptr<ISection> own = section(sectionIndex);
    return answer(result, own ? own->getSlideCount() : 0); // a section that isn't there has none
}

HRESULT KVSectionProperties::FirstSlide(int32_t sectionIndex, int32_t *result)
{
    const tv_stdptr<ISection> own = section(sectionIndex);
    if (!own)
        return DISP_E_BADINDEX;
    // With sections of 3 and 2 slides, section 2 has 3 slides before it and starts at 4. An empty
    // section answers -1.
    return answer(result, own->getSlideCount() ? slidesBefore(sections().get(), sectionIndex - 1) + 1 : -1);
}

// ---- Changes ----

HRESULT KVSectionProperties::Rename(int32_t sectionIndex, BSTR sectionName)
{
    const tv_stdptr<ISection> own = section(sectionIndex);
    if (!own)
        return DISP_E_BADINDEX;
    const QString name = bstrToQString(sectionName);
    return changeSections(
        "Rename", [&](ISections *) { return own->setName(wstr(name.isEmpty() ? untitled.text() : name)); },
        sectionIndex, sectionName);
}

HRESULT KVSectionProperties::AddSection(int32_t sectionIndex, VARIANT sectionName, int32_t *result)
{
    const VariantArg argument(sectionName);
    if (!argument.isText() && !isMissingVariant(sectionName))
        return E_INVALIDARG;
    const QString name = argument.isText() ? toQString(argument.toBstr()) : QString();
    const HRESULT hr = changeSections(
        "AddSection",
        [&](ISections *all) -> HRESULT {
            // One past the end is allowed and appends: with 2 sections, 3 is valid. With none,
            // only 1 passes, and the new section takes in all slides.
            if (sectionIndex < 1 || sectionIndex > all->getCount() + 1)
                return DISP_E_BADINDEX;
            tv_stdptr<ISection> made;
            return all->getCount() ? insertSection(all, sectionIndex - 1, name, made.put())
                                   : ensureSections(all, document()->slides(), name);
        },
        sectionIndex);
    return SUCCEEDED(hr) && result ? answer(result, sectionIndex) : hr;
}

HRESULT KVSectionProperties::AddBeforeSlide(int32_t slideIndex, BSTR sectionName, int32_t *result)
{
    ISlide *slide = document() ? document()->slides()->item(listPlace(slideIndex)) : nullptr;
    if (!slide)
        return DISP_E_BADINDEX;
    int32_t made = 1;
    const HRESULT hr = changeSections(
        "AddBeforeSlide",
        [&](ISections *all) {
            const QString name = bstrToQString(sectionName);
            // The new section would start at the first slide and hold everything, so no default
            // section is put before it, which would be empty.
            if (!all->getCount() && slideIndex == 1)
                return ensureSections(all, document()->slides(), name);
            // Gives a presentation without sections a default one that holds all slides, to be
            // split below. It changes nothing if there are sections.
            ensureSections(all, document()->slides(), standard.text());
            const int old = qMax(0, all->findSectionOfSlide(numberOf(slide)));
            tv_stdptr<ISection> next;
            const HRESULT inserted = insertSection(all, old + 1, name, next.put());
            ISection *left = all->getSection(old);
            // From the slide on, everything moves over.
            for (int i = 0; SUCCEEDED(inserted) && i < left->getSlideCount();) {
                // The index only advances until the slide is found. After that, each removal
                // brings the next number to the same place. Splitting 5, 6, 7 at 6 skips 5, then
                // takes 6 and 7 both from place 1.
                const int number = left->getSlideAt(i);
                if (!next->getSlideCount() && number != numberOf(slide)) {
                    ++i;
                    continue;
                }
                left->removeSlideAt(i);
                next->insertSlide(number, -1);
            }
            // The old section is at place old, the new one at old + 1, which callers count as old
            // + 2.
            made = old + 2;
            return inserted;
        },
        slideIndex, sectionName);
    return SUCCEEDED(hr) && result ? answer(result, made) : hr;
}

HRESULT KVSectionProperties::Move(int32_t sectionIndex, int32_t toPos)
{
    const tv_stdptr<ISection> own = section(sectionIndex);
    if (!own || !section(toPos))
        return DISP_E_BADINDEX;
    if (sectionIndex == toPos)
        return S_OK;
    return changeSections(
        "Move",
        [&](ISections *all) {
            std::vector<ISlide *> slides;
            for (int i = 0; i < own->getSlideCount(); ++i) {
                tv_stdptr<ISlide> slide;
                // Sections keep bare numbers, while getById() wants an id with the category in it.
                const int id = makeSlideId(CategorySlide, uint32_t(own->getSlideAt(i)));
                if (SUCCEEDED(document()->slides()->getById(id, slide.put())))
                    slides.push_back(slide.get());
            }
            // The sections move first, so that slidesBefore() counts in the new order. With 3, 2
            // and 4 slides, moving section 1 to 3 gives 2, 4, 3, and the slides go to place 6.
            all->moveSection(sectionIndex - 1, listPlace(toPos));
            const HRESULT hr = moveSlides(slides, slidesBefore(all, listPlace(toPos)));
            // A slide that moves joins the section of the one before it; these stay in their own.
            for (ISlide *slide : slides) {
                const int number = numberOf(slide), section = all->findSectionOfSlide(number);
                if (section >= 0)
                    all->getSection(section)->removeSlide(number);
                own->insertSlide(number, -1);
            }
            return hr;
        },
        sectionIndex, toPos);
}

HRESULT KVSectionProperties::Delete(int32_t sectionIndex, VARIANT_BOOL deleteSlides)
{
    const tv_stdptr<ISection> own = section(sectionIndex);
    if (!own)
        return DISP_E_BADINDEX;
    return changeSections(
        "Delete",
        [&](ISections *all) {
            // The first section can go without its slides only if it is empty or the only one.
            const bool hasNoNeighbour = sectionIndex == 1 && all->getCount() > 1 && own->getSlideCount();
            // The slides of the first section have none to join.
            return hasNoNeighbour && !deleteSlides ? E_INVALIDARG : all->removeSection(sectionIndex - 1, deleteSlides);
        },
        sectionIndex);
}

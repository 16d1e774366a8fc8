/*
 * Keeps the sections of a presentation as stored atoms: a list of sections, each with an
 * identifier, a name and a list of slide numbers. Both classes look their list up in their own
 * property store on every use, so initAtom must have succeeded before slides or sections are
 * touched. A new section starts outside the list and joins it through insertSection. Removing one
 * either deletes its slides through the presentation or hands their numbers to the section before.
 * Apart from these objects, sectionsInOrder repairs plain section indexes, and fakeSections serves
 * documents that have no list.
 */
#include "vyn/model/records/sections.h"

#include "core/base/com_object.h"
#include "core/base/ptr.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_versions.h"

#include <algorithm>

using zbase::tv_stdptr;

// One entry for each KSection::Property, in the same order, because the enumerators serve as
// property indexes.
static constexpr KPropertyEntry kSection[] = { { 0xF0000000, 0 }, { 0xF0000001, 0 }, { 0xA0000002, 0 } };
static constexpr KPropertySchema kSectionSchema = makeSchema(kSection);
static constexpr KPropertyEntry kSections[] = { { 0xA0000000, 0 } };
static constexpr KPropertySchema kSectionsSchema = makeSchema(kSections);

KSection::KSection()
    : KDTDAtom(kSectionSchema)
{
}

// Creates the list that slides() returns without a null check, and sets both texts to empty ones.
HRESULT KSection::initAtom()
{
    tv_stdptr<Numbers> numbers;
    const HRESULT hr = zav::createAtom(this, numbers.put());
    if (FAILED(hr))
        return hr;
    setName(nullptr);
    setIdentifier(nullptr);
    return setObjectProperty(Slides, numbers.get());
}

// A linear search that finds the first occurrence. insertSlide doesn't look for duplicates, so a
// number may occur twice.
int KSection::indexOf(int slideNumber) const
{
    const auto &numbers = slides()->values();
    const auto found = std::find(numbers.begin(), numbers.end(), slideNumber);
    return found == numbers.end() ? -1 : static_cast<int>(found - numbers.begin());
}

// An index equal to the count appends as well, just like -1.
HRESULT KSection::insertSlide(int slideNumber, int index)
{
    if (index < -1 || index > getSlideCount())
        return E_INVALIDARG;
    slides()->insert(index < 0 ? getSlideCount() : index, slideNumber);
    return S_OK;
}

// An index outside the list is no error here, while removeSlide answers E_FAIL for a number that
// it can't find.
HRESULT KSection::removeSlideAt(int index)
{
    if (index >= 0 && index < getSlideCount())
        slides()->removeAt(index);
    return S_OK;
}

int KSection::getSlideAt(int index)
{
    return index >= 0 && index < getSlideCount() ? slides()->at(index) : 0;
}

HRESULT KSection::setName(const WCHAR *name)
{
    return setTextProperty(Name, name ? name : u"");
}

HRESULT KSection::setIdentifier(const WCHAR *identifier)
{
    return setTextProperty(Identifier, identifier ? identifier : u"");
}

HRESULT KSection::removeSlide(int slideNumber)
{
    const int index = indexOf(slideNumber);
    return index < 0 ? E_FAIL : removeSlideAt(index);
}

HRESULT KSection::clearSlides()
{
    slides()->clear();
    return S_OK;
}

KSections::KSections(IPresentation *owner)
    : KDTDAtom(kSectionsSchema)
    , m_owner(owner)
{
}

HRESULT KSections::initAtom()
{
    tv_stdptr<Sections> list;
    const HRESULT hr = zav::createAtom(this, list.put());
    return FAILED(hr) ? hr : setObjectProperty(0, list.get());
}

// Any failure comes back as E_FAIL. The local pointer is there because createAtom needs the
// concrete class, not the interface.
HRESULT KSections::createSection(ISection **out)
{
    KSection *section = nullptr;
    const HRESULT hr = zav::createAtom(this, &section);
    *out = section;
    return FAILED(hr) ? E_FAIL : S_OK;
}

HRESULT KSections::insertSection(ISection *section, int index)
{
    if (!section || index < -1 || index > getCount())
        return E_INVALIDARG;
    sections()->insert(index < 0 ? getCount() : index, section);
    return S_OK;
}

/// Last slide first, so that nothing that is still to go moves.
void KSections::removeSlides(ISection *section)
{
    ISlides *slides = m_owner->slides();
    for (int i = section->getSlideCount() - 1; i >= 0; --i) {
        tv_stdptr<ISlide> slide;
        // The section knows only numbers, so the id is built from category and number. A number
        // without a slide is skipped.
        const int id = makeSlideId(CategorySlide, static_cast<uint32_t>(section->getSlideAt(i)));
        if (SUCCEEDED(slides->getById(id, slide.put())))
            deleteSlide(slide.get());
    }
}

// From here on the section is known by its pointer, since deleting slides can make the index
// stale.
HRESULT KSections::removeSection(int index, bool deleteSlides)
{
    const tv_stdptr<ISection> section(getSection(index));
    if (!section)
        return E_INVALIDARG;
    if (deleteSlides) {
        removeSlides(section.get());
    } else if (ISection *before = getSection(index - 1)) {
        // Appending in ascending order keeps the slides in sequence: 1, 2 before and 3, 4 here
        // become 1, 2, 3, 4.
        for (int i = 0; i < section->getSlideCount(); ++i)
            before->insertSlide(section->getSlideAt(i), -1);
    }
    // Removing the slides may have changed the list.
    index = sections()->indexOf(section.get());
    // Below 0 if the section has already left the list along with its slides.
    if (index >= 0)
        sections()->removeAt(index);
    return S_OK;
}

HRESULT KSections::clear()
{
    sections()->clear();
    return S_OK;
}

HRESULT KSections::moveSection(int from, int to)
{
    if (from == to)
        return S_FALSE;
    // An unknown source changes nothing and still gives S_OK. The check also means that the list
    // isn't empty, which clamp needs for a valid range. With three sections, a target of 7 becomes
    // 2.
    if (getSection(from))
        sections()->move(from, std::clamp(to, 0, getCount() - 1));
    return S_OK;
}

// For 0, 2, 1, -1, 1 the longest row is 0, 1, 1. The slide in section 2 doesn't belong to it and
// the fourth has no section, so both take the section of the slide before them: 0, 0, 1, 1, 1.
std::vector<int> sectionsInOrder(std::vector<int> places)
{
    // The longest row of slides whose sections never go back: for each length the slide that ends it in the earliest section.
    std::vector<int> ends, before(places.size(), -1);
    for (int i = 0; i < int(places.size()); ++i) {
        const int place = places[size_t(i)];
        if (place < 0)
            continue;
        // The places of the slides in ends never decrease, so a binary search works. upper_bound
        // lets an equal place extend a row, as neighbours may share a section.
        const auto later =
            std::upper_bound(ends.begin(), ends.end(), place, [&](int value, int end) { return value < places[size_t(end)]; });
        before[size_t(i)] = later == ends.begin() ? -1 : *std::prev(later);
        if (later == ends.end())
            ends.push_back(i);
        else
            *later = i;
    }
    // Follows the links back from the end of the longest row and marks its slides. With no valid
    // place at all, nothing is marked.
    std::vector<char> stays(places.size());
    for (int i = ends.empty() ? -1 : ends.back(); i >= 0; i = before[size_t(i)])
        stays[size_t(i)] = true;
    // Slides ahead of the first one that stays go to section 0.
    int current = 0;
    for (size_t i = 0; i < places.size(); ++i)
        current = places[i] = stays[i] ? places[i] : current;
    return places;
}

int KSections::findSectionOfSlide(int slideNumber)
{
    for (int i = 0; i < getCount(); ++i) {
        if (getSection(i)->containsSlide(slideNumber))
            return i;
    }
    return -1;
}

namespace {

class KFakeSections final : public zbase::KFakeUnknown<ISections> {
public:
    int getCount() override { return 0; }
    HRESULT createSection(ISection **) override { return E_INVALIDARG; }
    HRESULT insertSection(ISection *, int) override { return E_INVALIDARG; }
    ISection *getSection(int) override { return nullptr; }
    HRESULT removeSection(int, bool) override { return E_INVALIDARG; }
    HRESULT clear() override { return E_INVALIDARG; }
    HRESULT moveSection(int, int) override { return E_INVALIDARG; }
    int findSectionOfSlide(int) override { return 0; }
};

}

ISections *fakeSections()
{
    // Holds no state, so all callers can share the one object, which is made on the first call.
    static KFakeSections sections;
    return &sections;
}

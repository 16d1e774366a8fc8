/*
 * Reads and changes the date, slide number, header and footer of a set of pages. KVHeadersFooters
 * holds the pages and passes them to a KVHeaderFooter for one element, whose table of member
 * pointers lets the same code work on the four kinds. Reading goes through common or get_Text,
 * which merge the answers of the pages; changes go through changeEach, which runs inside apiCall
 * and treats the pages one by one. The date has further settings, which the other elements refuse.
 */
#include "vyn/automation/presentation/headers_footers.h"

#include "core/base/strings.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/records/header_footer.h"
#include "vyn/model/slides/slide.h"

using oldapi::ZavTriState;
using zbase::tv_stdptr;
using HF = IHeaderFooter;

// Name, test, switch, text getter and text setter of one element. The objects refer to these
// tables by address, and isDate compares that address, so a copy of kDate would not count as the
// date.
static const HeaderFooterElement kDate { "DateAndTime", &HF::GetDateFlag, &HF::SetDateFlag, &HF::GetUserDate,
    &HF::SetUserDate };
// Slide numbers have no text. The two null pointers make get_Text and put_Text fail instead of
// calling through them.
static const HeaderFooterElement kNumber { "SlideNumber", &HF::GetSlideNumberFlag, &HF::SetSlideNumberFlag, nullptr,
    nullptr };
static const HeaderFooterElement kHeader { "Header", &HF::GetHeaderFlag, &HF::SetHeaderFlag, &HF::GetHeader,
    &HF::SetHeader };
static const HeaderFooterElement kFooter { "Footer", &HF::GetFooterFlag, &HF::SetFooterFlag, &HF::GetFooter,
    &HF::SetFooter };

// Gives null for a missing page and for one that hands out no settings; forEach turns both into
// E_FAIL.
static tv_stdptr<HF> settingsOf(ISlideBase *page)
{
    tv_stdptr<HF> settings;
    if (page)
        page->getHeadersFooters(settings.put());
    return settings;
}

// The first page speaks for the whole set, so the pages have to belong to one document.
static IKDocument *documentOf(const PageRefs &pages)
{
    return pages.empty() ? nullptr : pages.front().document();
}

/// change: HRESULT (IHeaderFooter *).
template <class Change> static HRESULT forEach(const PageRefs &pages, Change &&change)
{
    // The first failure ends the walk, with the pages before it already treated. Callers that want
    // to go on return S_OK from change.
    for (const PageRef &page : pages) {
        const tv_stdptr<HF> settings = settingsOf(page.get());
        const HRESULT hr = settings ? change(settings.get()) : E_FAIL;
        if (FAILED(hr))
            return hr;
    }
    return S_OK;
}

// ---- All four ----

HRESULT createHeadersFootersObject(IKCoreObject *parent, const PageRefs &pages, vynoldapi::HeadersFooters **out)
{
    if (!out || !documentOf(pages))
        return out ? E_FAIL : E_INVALIDARG;
    auto *object = zbase::KComObject<KVHeadersFooters>::create();
    object->init(parent, pages);
    *out = object;
    return S_OK;
}

void KVHeadersFooters::init(IKCoreObject *parent, const PageRefs &pages)
{
    m_pages = pages;
    _Create(parent->GetApplication(), parent);
}

static HRESULT createElement(
    IKCoreObject *parent, const PageRefs &pages, const HeaderFooterElement &element, vynoldapi::HeaderFooter **out)
{
    // The pages aren't looked at here. An element is made for any set, and trouble with a page
    // shows when it is used.
    if (!out)
        return E_INVALIDARG;
    auto *object = zbase::KComObject<KVHeaderFooter>::create();
    object->init(parent, pages, element);
    *out = object;
    return S_OK;
}

HRESULT KVHeadersFooters::get_DateAndTime(vynoldapi::HeaderFooter **result)
{
    return createElement(this, m_pages, kDate, result);
}

HRESULT KVHeadersFooters::get_SlideNumber(vynoldapi::HeaderFooter **result)
{
    return createElement(this, m_pages, kNumber, result);
}

HRESULT KVHeadersFooters::get_Header(vynoldapi::HeaderFooter **result)
{
    return createElement(this, m_pages, kHeader, result);
}

HRESULT KVHeadersFooters::get_Footer(vynoldapi::HeaderFooter **result)
{
    return createElement(this, m_pages, kFooter, result);
}

// The setting belongs to the presentation, so the first page is enough to reach it.
HRESULT KVHeadersFooters::get_DisplayOnTitleSlide(ZavTriState *result)
{
    ISlideBase *page = m_pages.empty() ? nullptr : m_pages.front().get();
    return page ? answer(result, triState(page->getPresentation()->headerFooterOnTitleSlide())) : E_FAIL;
}

// Layouts 1 and 33 both count. Masters and other pages that aren't slides fail the cast and give
// false, as does a slide whose layout can't be read.
bool isTitleSlide(ISlideBase *page)
{
    constexpr int TitleLayout = 1, SectionHeaderLayout = 33;
    auto *slide = dynamic_cast<ISlide *>(page);
    int layout = 0;
    return slide && SUCCEEDED(slide->getLayoutType(&layout)) && (layout == TitleLayout || layout == SectionHeaderLayout);
}

HRESULT KVHeadersFooters::put_DisplayOnTitleSlide(ZavTriState value)
{
    return apiCall(
        this, documentOf(m_pages), { "HeadersFooters", "put_DisplayOnTitleSlide" },
        [&] {
            IPresentation *presentation = m_pages.front().get()->getPresentation();
            const bool show = wantedState(value, presentation->headerFooterOnTitleSlide());
            const HRESULT hr = presentation->setHeaderFooterOnTitleSlide(show);
            // When showing, the slide is null at once and the loop doesn't run, so elements hidden
            // earlier aren't brought back. When hiding, it goes on until item gives null after the
            // last slide.
            for (int i = 0; ISlide *slide = show ? nullptr : presentation->slides()->item(i); ++i) {
                const tv_stdptr<HF> settings = settingsOf(slide);
                if (!settings || !isTitleSlide(slide))
                    continue;
                settings->SetDateFlag(0);
                settings->SetFooterFlag(0);
                settings->SetSlideNumberFlag(0);
            }
            // Tells how the presentation's own setting went; the results for the single slides
            // don't enter into it.
            return hr;
        },
        int32_t(value));
}

HRESULT KVHeadersFooters::Clear()
{
    return apiCall(this, documentOf(m_pages), { "HeadersFooters", "Clear" }, [&] {
        return forEach(m_pages, [](HF *settings) {
            // Results are passed over, so a page that can't switch one of the four still has the
            // others hidden, and the pages after it get their turn.
            for (const HeaderFooterElement *element : { &kDate, &kNumber, &kHeader, &kFooter })
                (settings->*element->show)(0);
            return S_OK;
        });
    });
}

// ---- One of them ----

void KVHeaderFooter::init(IKCoreObject *parent, const PageRefs &pages, const HeaderFooterElement &element)
{
    m_pages = pages;
    // Points to one of the static tables above, which last as long as the program.
    m_element = &element;
    _Create(parent->GetApplication(), parent);
}

bool KVHeaderFooter::isDate() const
{
    return m_element == &kDate;
}

// Tries the change, and where it fails on a hidden element shows that and tries once more. A text
// for a hidden footer may thus take three calls: the text, the switch, the text again. A page
// where that doesn't help still counts as done; a page without settings ends the walk with E_FAIL.
template <class Change, class T> HRESULT KVHeaderFooter::changeEach(const char *method, Change &&change, const T &value)
{
    return apiCall(
        this, documentOf(m_pages), { m_element->name, method },
        [&] {
            return forEach(m_pages, [&](HF *settings) {
                // What gets a text or a format shows. Layouts without a place for it don't end loops over all slides.
                if (FAILED(change(settings)) && !(settings->*m_element->isShown)() && SUCCEEDED((settings->*m_element->show)(true)))
                    change(settings);
                return S_OK;
            });
        },
        value);
}

/// read: T (IHeaderFooter *). -2 where the pages differ.
template <class T, class Read> HRESULT KVHeaderFooter::common(T *result, Read &&read) const
{
    if (!result)
        return E_INVALIDARG;
    // The caller's variable holds nothing useful at first, so the first page's value is taken
    // without comparing. Values 1, 3, 1 leave 1, then -2, and -2 again, since the third page is
    // compared with the mark and not with the first page.
    bool isFirst = true;
    return forEach(m_pages, [&](HF *settings) {
        const T own = read(settings);
        *result = isFirst || *result == own ? own : T(-2);
        isFirst = false;
        return S_OK;
    });
}

HRESULT KVHeaderFooter::get_Visible(ZavTriState *result)
{
    return common(result, [this](HF *settings) { return triState((settings->*m_element->isShown)()); });
}

HRESULT KVHeaderFooter::put_Visible(ZavTriState value)
{
    // Pages that follow a master may show what it doesn't, and get its word anew.
    const bool isFollowed = !m_pages.empty() && m_pages.front().get() && m_pages.front().get()->isMasterKind();
    return changeEach(
        "put_Visible",
        [&](HF *settings) {
            // The wish is worked out against the state of this page, so one value may lead to
            // different results on different pages.
            const bool isShown = (settings->*m_element->isShown)(), wanted = wantedState(value, isShown);
            // An unchanged state is normally left alone. On a master it is set again, to reach the
            // pages that follow.
            const HRESULT hr = wanted == isShown && !isFollowed ? S_OK : (settings->*m_element->show)(wanted);
            // The empty list keeps the loop from running unless slide numbers are being shown on a
            // master.
            for (const PageRef &page : isFollowed && wanted && m_element == &kNumber ? m_pages : PageRefs())
                alignSlideNumbers(page.get());
            return hr;
        },
        int32_t(value));
}

HRESULT KVHeaderFooter::get_Text(BSTR *result)
{
    if (!result || !m_element->text)
        return result ? E_FAIL : E_INVALIDARG;
    QStringList texts;
    const HRESULT hr = forEach(m_pages, [&](HF *settings) {
        zbase::tv_bstr text;
        (settings->*m_element->text)(text.put());
        texts.append(text.toQString());
        return S_OK;
    });
    // Pages that agree shrink to one text: A, A, A gives A. With A and B two are left, and the
    // answer is empty.
    texts.removeDuplicates();
    *result = bstrFrom(texts.size() == 1 ? texts.first() : QString());
    return hr;
}

HRESULT KVHeaderFooter::put_Text(BSTR value)
{
    if (!m_element->setText)
        return E_FAIL;
    return changeEach(
        "put_Text",
        [&](HF *settings) {
            // Emptying a hidden element is skipped, so that it isn't shown just to lose its text.
            // SysStringLen gives 0 for null too, so null and empty mean the same.
            const bool isEmptied = !SysStringLen(value) && !(settings->*m_element->isShown)();
            // The setter gets an empty text in place of null.
            return isEmptied ? S_OK : (settings->*m_element->setText)(value ? value : u"");
        },
        value);
}

HRESULT KVHeaderFooter::get_UseFormat(ZavTriState *result)
{
    return isDate() ? common(result, [](HF *settings) { return triState(settings->GetTodayDateFlag()); }) : E_FAIL;
}

HRESULT KVHeaderFooter::put_UseFormat(ZavTriState value)
{
    if (!isDate())
        return E_FAIL;
    return changeEach(
        "put_UseFormat",
        [&](HF *settings) {
            const bool isToday = settings->GetTodayDateFlag(), wanted = wantedState(value, isToday);
            // Leaves a date that is already in the wanted mode alone, so its format or text isn't
            // written anew.
            if (wanted == isToday)
                return S_OK;
            zbase::tv_bstr text;
            settings->GetUserDate(text.put());
            // The mode is switched by writing what belongs to it: a format for the current date,
            // the present text for a fixed one. A negative format id becomes 0, which scripts see
            // as format 1.
            return wanted ? settings->SetFormatId(qMax(0, settings->GetFormatId())) : settings->SetUserDate(text.get());
        },
        int32_t(value));
}

HRESULT KVHeaderFooter::get_Format(int32_t *result)
{
    // Scripts count formats from 1, the settings from 0: a stored 4 is read as 5.
    return isDate() ? common(result, [](HF *settings) { return settings->GetFormatId() + 1; }) : E_FAIL;
}

HRESULT KVHeaderFooter::put_Format(int32_t value)
{
    constexpr int Formats = 13;
    // Takes 1 to 13, stored as 0 to 12. An element that isn't the date fails with E_FAIL whatever
    // the value is.
    if (!isDate() || value < 1 || value > Formats)
        return isDate() ? E_INVALIDARG : E_FAIL;
    return changeEach(
        "put_Format",
        [&](HF *settings) {
            // The same format id isn't enough: a fixed date may still have it, and setting it
            // again is what makes the date current.
            const bool hasIt = settings->GetTodayDateFlag() && settings->GetFormatId() == value - 1;
            return hasIt ? S_OK : settings->SetFormatId(value - 1);
        },
        value);
}

HRESULT KVHeaderFooter::get_Language(int32_t *result)
{
    return isDate() ? common(result, [](HF *settings) { return settings->GetDateLanguage(); }) : E_NOTIMPL;
}

HRESULT KVHeaderFooter::put_Language(int32_t value)
{
    // Elements other than the date answer E_NOTIMPL here, as in get_Language, where the format
    // methods answer E_FAIL.
    if (!isDate() || value <= 0)
        return isDate() ? E_INVALIDARG : E_NOTIMPL;
    // A page that has the language already is not written to.
    return changeEach(
        "put_Language", [&](HF *settings) { return settings->GetDateLanguage() == value ? S_OK : settings->SetDateLanguage(value); }, value);
}

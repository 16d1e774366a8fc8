/*
 * Gives scripts access to the named slide shows kept in the document's slide show settings.
 * KVNamedSlideShows counts, finds and adds shows, wrapping each in a KVNamedSlideShow that edits
 * one of them. Nothing is cached: settingsOf and showsOf fetch the stored objects on each call,
 * and a wrapper first checks that its show is still in the document. Slide ids pass through
 * storedId on the way in and lose their category bits on the way out. Edits to an existing show go
 * through change, while Add opens its own undo step.
 */
#include "vyn/automation/presentation/named_slide_shows.h"

#include "core/base/answer.h"
#include "core/base/list_place.h"
#include "core/base/strings.h"
#include "core/base/variant.h"
#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"
#include "vyn/api/framework/api_call.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/automation/slides/hyperlinks.h"
#include "vyn/model/document/all_pages.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/records/action_settings.h"
#include "vyn/model/records/slide_show_settings.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_id.h"
#include "vyn/model/slides/slide_layer.h"

using zbase::tv_stdptr;

// Settings are created only when make is set and none could be read. Reading callers leave it
// false, so a mere query does not alter the document; the result may then be null.
static tv_stdptr<ISlideShowSettings> settingsOf(KVPresentation *presentation, bool make = false)
{
    tv_stdptr<ISlideShowSettings> settings;
    KPresentation *document = presentation ? presentation->coreDocument() : nullptr;
    if (document && (FAILED(document->getSlideShowSettings(settings.put())) || !settings) && make)
        document->createSlideShowSettings(settings.put());
    return settings;
}

// Passes make on, since shows can only be created inside existing settings. Null means that the
// document has none.
static tv_stdptr<INamedSlideShows> showsOf(KVPresentation *presentation, bool make = false)
{
    tv_stdptr<INamedSlideShows> shows;
    const auto settings = settingsOf(presentation, make);
    if (settings && (FAILED(settings->GetNamedSlideShows(shows.put())) || !shows) && make)
        settings->CreateNamedSlideShows(shows.put());
    return shows;
}

static constexpr NamedText kStepName { "Custom Shows" };

/// Scripts know slides by their numbers; the document by ids that also say what they are.
static int32_t storedId(int32_t scriptId)
{
    // Only a positive number without a category gets CategorySlide added. Ids that already carry a
    // category, and values such as -1, pass unchanged, so applying this twice does no harm.
    return scriptId > 0 && !slideCategoryOf(scriptId) ? makeSlideId(CategorySlide, uint32_t(scriptId)) : scriptId;
}

// ---- All of them ----

void KVNamedSlideShows::init(IKCoreObject *parent, KVPresentation *presentation)
{
    m_presentation = presentation;
    _Create(parent->GetApplication(), parent);
}

HRESULT KVNamedSlideShows::wrap(INamedSlideShow *show, vynoldapi::NamedSlideShow **result)
{
    auto *object = zbase::KComObject<KVNamedSlideShow>::create();
    // The wrapper gets this collection's parent as its own parent, not the collection.
    object->init(GetParent(), m_presentation, show);
    *result = object;
    return S_OK;
}

HRESULT KVNamedSlideShows::get_Count(int32_t *result)
{
    if (!result)
        return E_INVALIDARG;
    // Stays 0 when the document has no shows, which is a valid answer here, while Item gives
    // E_FAIL in that case.
    int count = 0;
    if (const auto shows = showsOf(m_presentation))
        shows->GetCount(&count);
    *result = count;
    return S_OK;
}

HRESULT KVNamedSlideShows::Item(VARIANT index, vynoldapi::NamedSlideShow **result)
{
    if (!result)
        return E_INVALIDARG;
    *result = nullptr;
    const auto shows = showsOf(m_presentation);
    if (!shows)
        return E_FAIL;
    const VariantArg argument(index);
    tv_stdptr<INamedSlideShow> show;
    // Lookup results aren't tested one by one: an unknown name, a bad number or an argument of
    // another kind leaves show null and ends in E_NOINTERFACE.
    if (argument.isText())
        shows->FindByName(argument.toBstr(), show.put());
    else if (argument.isNumber())
        shows->GetItem(listPlace(argument.toLong()), show.put());
    return show ? wrap(show.get(), result) : E_NOINTERFACE;
}

HRESULT KVNamedSlideShows::Add(BSTR name, VARIANT slideIDs, vynoldapi::NamedSlideShow **result)
{
    if (!result)
        return E_INVALIDARG;
    if (!m_presentation)
        return E_FAIL;
    // Opened before showsOf, which may create settings and the list of shows, so that these belong
    // to the same step. An early return leaves done unset.
    KTransToolGuard step(&m_presentation->undo(), kStepName);
    const auto shows = showsOf(m_presentation, true);
    tv_stdptr<INamedSlideShow> show;
    if (!shows || FAILED(shows->Add(show.put(), -1)))
        return E_ACCESSDENIED;
    show->SetName(name ? name : u"");
    const VariantArg ids(slideIDs);
    // These bounds make the loop run zero times, so without an array the show is created with no
    // slides.
    int32_t first = 0, last = -1;
    VARTYPE type = VT_EMPTY;
    if (ids.isArray()) {
        SafeArrayGetLBound(ids.value().parray, 1, &first);
        SafeArrayGetUBound(ids.value().parray, 1, &last);
        SafeArrayGetVartype(ids.value().parray, &type);
    }
    for (int32_t i = first; i <= last; ++i) {
        // Stays -1 for an element that is no number or an array of a type not handled below, and
        // is stored as such, keeping later places aligned.
        int32_t id = -1;
        if (type == VT_VARIANT) {
            KVariant element;
            SafeArrayGetElement(ids.value().parray, &i, static_cast<VARIANT *>(&element));
            id = VariantArg(element).toLong(-1);
        } else if (type == VT_I4 || type == VT_INT || type == VT_UI4) {
            SafeArrayGetElement(ids.value().parray, &i, &id);
        }
        // The array may start at any bound: for bounds 1 to 3 the places are 0, 1 and 2.
        show->SetSlideId(storedId(id), i - first);
    }
    step.done = 1;
    return wrap(show.get(), result);
}

// ---- One of them ----

void KVNamedSlideShow::init(IKCoreObject *parent, KVPresentation *presentation, INamedSlideShow *show)
{
    m_presentation = presentation;
    m_show = show;
    _Create(parent->GetApplication(), parent);
}

// Compares object pointers, not names, so a namesake doesn't count. It is false once Delete has
// reset m_show, which is why the other methods ask this before using the pointer.
bool KVNamedSlideShow::isInDocument() const
{
    const auto shows = showsOf(m_presentation);
    int count = 0;
    if (shows)
        shows->GetCount(&count);
    for (int i = 0; i < count; ++i) {
        tv_stdptr<INamedSlideShow> show;
        if (m_show && SUCCEEDED(shows->GetItem(i, show.put())) && show == m_show)
            return true;
    }
    return false;
}

// The name alone is not enough: it counts only while the range type is ShowNamed. Needs non-null
// settings and a non-null m_show.
bool KVNamedSlideShow::isChosen(ISlideShowSettings *settings) const
{
    int range = 0;
    const WCHAR *chosen = nullptr, *own = nullptr;
    settings->GetRangeType(&range);
    settings->GetSlideShowName(&chosen);
    m_show->GetName(&own);
    return range == ISlideShowSettings::ShowNamed && chosen && own && !wcscmp(chosen, own);
}

template <class Change, class... Arguments>
HRESULT KVNamedSlideShow::change(const char *method, Change &&change, const Arguments &...arguments)
{
    // The settings pointer is held by a temporary that lasts for the whole call of the functor, so
    // the functor must not keep it.
    return apiCall(
        this, m_presentation, { "KVNamedSlideShow", method, kStepName.text() }, [&] { return change(settingsOf(m_presentation).get()); },
        arguments...);
}

HRESULT KVNamedSlideShow::get_Name(BSTR *result)
{
    if (!result)
        return E_INVALIDARG;
    if (!isInDocument())
        return E_FAIL;
    const WCHAR *name = nullptr;
    m_show->GetName(&name);
    *result = SysAllocString(name);
    return S_OK;
}

/// Clicks that start a show know it by its name.
static void renameInActions(IKCoreObject *parent, KPresentation *document, const QString &before, BSTR now)
{
    // Handles both the click and the mouse-over action, and touches only those whose show name
    // equals the old one exactly.
    const auto rename = [&](vynoldapi::ActionSettings *actions) {
        for (const int32_t kind : { IKActionSettingsImpl::MouseClick, IKActionSettingsImpl::MouseOver }) {
            tv_stdptr<vynoldapi::ActionSetting> action;
            zbase::tv_bstr show;
            if (SUCCEEDED(actions->Item(kind, action.put())) && SUCCEEDED(action->get_SlideShowName(show.put())) && show.toQString() == before)
                action->put_SlideShowName(now);
        }
    };
    for (ISlideBase *page : allPages(document))
        eachActions(parent, page->getSlideLayer(), rename);
}

HRESULT KVNamedSlideShow::put_Name(BSTR value)
{
    if (!isInDocument())
        return S_FALSE;
    return change(
        "put_Name",
        [&](ISlideShowSettings *settings) {
            const WCHAR *own = nullptr;
            m_show->GetName(&own);
            // The old name is saved now because the rename below replaces it, yet the actions
            // still have to be searched for it.
            const QString before = toQString(own);
            // Has to come before SetName: isChosen compares the stored choice with the show's
            // present name and would no longer match afterwards.
            if (isChosen(settings))
                settings->SetSlideShowName(value);
            const HRESULT hr = m_show->SetName(value);
            tv_stdptr<INamedSlideShow> namesake;
            // Actions are redirected only if no other show still bears the old name. With two
            // shows called "A", renaming one leaves the actions pointing to "A".
            if (!before.isEmpty() && FAILED(showsOf(m_presentation)->FindByName(wstr(before), namesake.put())))
                renameInActions(this, m_presentation->coreDocument(), before, value);
            return hr;
        },
        value);
}

HRESULT KVNamedSlideShow::Delete()
{
    if (!isInDocument())
        return S_FALSE;
    return change("Delete", [&](ISlideShowSettings *settings) {
        // Must precede the removal, as isChosen reads the name from m_show. The settings then fall
        // back to all slides instead of naming a show that is gone.
        if (isChosen(settings)) {
            settings->SetSlideShowName(nullptr);
            settings->SetRangeType(ISlideShowSettings::ShowAll);
        }
        const HRESULT hr = showsOf(m_presentation)->Remove(m_show.get());
        // From here on isInDocument gives false, so later calls on this wrapper are turned away.
        m_show.reset();
        return hr;
    });
}

// Hands out the stored show itself under the requested interface; out is null when the show has
// left the document.
HRESULT KVNamedSlideShow::GetNamedSlideShow(const GUID &id, void **out)
{
    if (!out)
        return E_INVALIDARG;
    *out = nullptr;
    return isInDocument() ? m_show->QueryInterface(id, out) : E_FAIL;
}

// Lists the stored places that scripts can see, skipping ids whose slide no longer exists. With 5
// entries of which places 1 and 3 are stale, the result is 0, 2, 4. Ids of 0 or less are kept.
// Callers check isInDocument first.
std::vector<int> KVNamedSlideShow::places() const
{
    int count = 0;
    std::vector<int> found;
    m_show->GetCount(&count);
    for (int i = 0; i < count; ++i) {
        int id = 0;
        tv_stdptr<ISlide> slide;
        m_show->GetSlideId(i, &id);
        if (id <= 0 || (SUCCEEDED(m_presentation->coreDocument()->slides()->getById(id, slide.put())) && slide))
            found.push_back(i);
    }
    return found;
}

HRESULT KVNamedSlideShow::get_Count(int32_t *result)
{
    if (!result)
        return E_INVALIDARG;
    return isInDocument() ? answer(result, places().size()) : E_FAIL;
}

HRESULT KVNamedSlideShow::get_SlideID(int32_t index, int32_t *result)
{
    if (!result)
        return E_INVALIDARG;
    const std::vector<int> all = isInDocument() ? places() : std::vector<int>();
    // Translates the script's index through places: with visible places 0, 2, 4, index 2 reads
    // stored place 2.
    const HRESULT hr = !isInDocument() ? E_FAIL : index < 1 || size_t(index) > all.size() ? E_INVALIDARG : m_show->GetSlideId(all[size_t(index) - 1], result);
    if (SUCCEEDED(hr) && *result > 0) // -1 stands for what was no number
        *result &= int32_t(SlideNumberMask);
    return hr;
}

HRESULT KVNamedSlideShow::AddSlideID(int32_t index, int32_t slideID)
{
    constexpr int MostSlides = 100000; // a position far outside would fill the list with nothing
    if (!isInDocument())
        return E_FAIL;
    if (index < 1 || index > MostSlides)
        return E_INVALIDARG;
    int count = 0;
    m_show->GetCount(&count);
    const std::vector<int> all = places();
    // A visible index leads to its stored place; one beyond them is counted from the end of the
    // stored list. With 5 entries, 3 of them visible, index 4 gives 4 - 1 + 5 - 3 = 5, just past
    // the last entry.
    const int place = size_t(index) <= all.size() ? all[size_t(index) - 1] : index - 1 + count - int(all.size());
    return change("AddSlideID", [&](ISlideShowSettings *) { return m_show->SetSlideId(storedId(slideID), place); }, index, slideID);
}

HRESULT KVNamedSlideShow::EraseSlideID(int32_t index)
{
    int id = 0;
    // Also checks the range and that the show is in the document. The id comes back without its
    // category, so storedId below adds it again.
    const HRESULT hr = get_SlideID(index, &id);
    if (FAILED(hr))
        return hr;
    return change("EraseSlideID", [&](ISlideShowSettings *) { return m_show->RemoveSlideId(storedId(id)); }, index);
}

HRESULT KVNamedSlideShow::EraseAllSlideID()
{
    if (!isInDocument())
        return E_FAIL;
    return change("EraseAllSlideID", [&](ISlideShowSettings *) { return m_show->ClearSlideIds(); });
}

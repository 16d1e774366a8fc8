/*
 * Gives scripts the slides of a presentation: finding them by number, name or ID, and adding them
 * from layouts, files or the clipboard. Script indexes start at 1 and are checked against the
 * slide count before anything changes, then passed to the model as places from 0. Changes run
 * inside change(), and objects for the caller are created after it has succeeded. Add, AddSlide
 * and Paste also select what they brought in, while the file methods just report a number.
 */
#include "vyn/automation/slides/slides.h"

#include "core/base/list_place.h"
#include "core/base/strings.h"
#include "core/runtime/texts.h"
#include "vyn/animation/timing/slide_transition.h"
#include "vyn/api/framework/index_argument.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/automation/registration.h"
#include "vyn/application/designs/insert_slides.h"
#include "vyn/application/presentation/events/clipboard_notice.h"
#include "vyn/application/presentation/scratch_presentation.h"
#include "vyn/automation/slides/page_object.h"
#include "vyn/automation/slides/slide_clipboard.h"
#include "vyn/automation/slides/slide_objects.h"
#include "vyn/io/import/outline_slides.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/layouts/default_layouts.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/model/layouts/preset_layouts.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_copy.h"
#include "vyn/model/slides/slide_layout.h"
#include "vyn/model/slides/slide_order.h"

#include <QHash>

using zbase::tv_stdptr;

HRESULT createSlides(KVPresentation *presentation, vynoldapi::Slides **out)
{
    return createChild<KVSlides>(presentation, out);
}

// Null when the object has no document, so callers test it before use.
ISlides *KVSlides::slides() const
{
    return document() ? document()->slides() : nullptr;
}

// ---- The slides there are ----

HRESULT KVSlides::get_Count(int32_t *result)
{
    int count = 0;
    if (!result || !slides())
        return E_FAIL;
    slides()->getCount(&count);
    *result = count;
    return S_OK;
}

std::optional<ItemState> KVSlides::itemState()
{
    std::vector<ISlideBase *> pages;
    // item() gives null past the end, which ends the loop. The searches below walk the slides in
    // the same way.
    for (int i = 0; ISlide *slide = slides() ? slides()->item(i) : nullptr; ++i)
        pages.push_back(slide);
    return stateOfPages(presentation(), pages);
}

ISlide *KVSlides::find(const VARIANT &index) const
{
    const VariantArg argument(index);
    // Numbers go straight to the place. Values that are neither text nor number find nothing.
    if (!slides() || !argument.isText())
        return slides() && argument.isNumber() ? slides()->item(listPlace(argument.toLong())) : nullptr;
    // Text is tried as a name first and as a number last, so a slide named "2" wins over the
    // second slide. The first match in document order counts, regardless of case. "Slide 3" and
    // "slide3" both find the third slide, provided that it has no name of its own.
    const QString wanted = toQString(argument.toBstr());
    for (int i = 0; ISlide *slide = slides()->item(i); ++i) {
        const WCHAR *name = nullptr;
        slide->getName(&name);
        const QString own = toQString(name);
        // Those without a name are called by their place; many leave out its blank.
        const bool isMeant = own.isEmpty() ? QString(wanted).remove(QLatin1Char(' ')).compare(QStringLiteral("Slide%1").arg(i + 1), Qt::CaseInsensitive) == 0
                                           : own.compare(wanted, Qt::CaseInsensitive) == 0;
        if (isMeant)
            return slide;
    }
    return slides()->item(listPlace(argument.toLong())); // "2"
}

HRESULT KVSlides::Item(VARIANT index, vynoldapi::_Slide **result)
{
    ISlide *slide = find(index);
    return slide ? createSlide(GetParent(), slide, result) : DISP_E_BADINDEX;
}

HRESULT KVSlides::FindBySlideID(int32_t slideID, vynoldapi::_Slide **result)
{
    tv_stdptr<ISlide> slide;
    if (!result || !slides())
        return result ? E_FAIL : E_INVALIDARG;
    *result = nullptr;
    // An unknown ID isn't an error: the caller gets S_FALSE and a null slide.
    if (FAILED(slides()->getById(makeSlideId(CategorySlide, uint32_t(slideID)), slide.put())))
        return S_FALSE;
    return createSlide(GetParent(), slide.get(), result);
}

HRESULT KVSlides::Range(VARIANT index, vynoldapi::SlideRange **result)
{
    std::vector<ISlideBase *> found;
    if (!slides())
        return E_FAIL;
    const VariantArg number(index);
    // No index, 0 or a negative number stands for all slides, where Item would look for a single
    // one.
    if (isMissingVariant(index) || (number.isNumber() && number.toLong() <= 0)) {
        for (int i = 0; ISlide *slide = slides()->item(i); ++i)
            found.push_back(slide);
        return createSlideRange(GetParent(), found, result);
    }
    // One index that finds nothing fails the whole call. Otherwise the range keeps the order of
    // the indexes, repeated ones included.
    for (const KVariant &one : indexesOf(index)) {
        ISlide *slide = find(one);
        if (!slide)
            return DISP_E_BADINDEX;
        found.push_back(slide);
    }
    return createSlideRange(GetParent(), found, result);
}

// ---- New ones ----

template <class Make> HRESULT KVSlides::add(const char *method, int32_t index, vynoldapi::_Slide **result, Make &&make)
{
    int32_t count = 0;
    if (FAILED(get_Count(&count)))
        return E_FAIL;
    // One more than the count is allowed and means behind the last slide: with 3 slides, 1 to 4
    // are valid.
    if (index < 1 || index > count + 1)
        return DISP_E_BADINDEX;
    tv_stdptr<ISlide> slide;
    const HRESULT hr = change(
        { "Slides", method, NamedText("New Slide").text() },
        [&](KPresentation *) {
            // The transition is set in the same step that creates the slide, and its failure makes
            // the whole call fail.
            const HRESULT made = make(slide.put());
            return SUCCEEDED(made) ? inheritTransition(slide.get()) : made;
        },
        index);
    if (FAILED(hr))
        return hr;
    selectPages({ slide.get() });
    return result ? createSlide(GetParent(), slide.get(), result) : hr;
}

HRESULT KVSlides::Add(int32_t index, oldapi::VySlideLayout layout, vynoldapi::_Slide **result)
{
    return add("Add", index, result, [&](ISlide **out) { return newSlide(document(), index - 1, layout, out); });
}

HRESULT KVSlides::AddSlide(int32_t index, vynoldapi::CustomLayout *layout, vynoldapi::_Slide **result)
{
    const auto own = zbase::queryInterface<ISlideLayout>(layout);
    // A layout of another presentation is refused, because the new slide is to follow it within
    // this document.
    if (!own || own->getPresentation() != document())
        return E_INVALIDARG;
    return add("AddSlide", index, result, [&](ISlide **out) { return newSlide(index - 1, own.get(), out); });
}

HRESULT KVSlides::insertFile(const char *method, BSTR fileName, int32_t index, int32_t first, int32_t last, Beyond beyond,
    int32_t *result, bool withDesign)
{
    int32_t count = 0;
    // Cleared before the checks, so the caller reads 0 after any failure.
    if (result)
        *result = 0;
    if (FAILED(get_Count(&count)))
        return E_FAIL;
    if (index < 1 || index > count + 1)
        return DISP_E_BADINDEX;
    // Must outlive the insertion below, as sources holds bare pointers to slides of this document.
    OpenFreePresentationFileHelper file;
    const HRESULT hr = file.read(bstrToQString(fileName), presentation());
    if (FAILED(hr))
        return hr;
    int available = 0;
    file.document()->slides()->getCount(&available);
    // An empty file asked for in full is no error, just nothing to do. With explicit bounds it
    // fails the check below.
    if (!available && first == 1 && last == -1)
        return S_FALSE;
    // -1 stands for the file's last slide. For slides 3 to 9 of a file with 5, Beyond::LastSlide
    // cuts the end to 5 and inserts three, while Beyond::Fails leaves 9 and ends in E_INVALIDARG.
    // A start behind the file's end fails either way.
    last = last == -1 || (beyond == Beyond::LastSlide && last > available) ? available : last;
    if (first < 1 || first > last || last > available)
        return E_INVALIDARG;
    std::vector<ISlide *> sources;
    for (int i = first; i <= last; ++i)
        sources.push_back(file.document()->slides()->item(i - 1));
    const HRESULT inserted = change(
        { "Slides", method }, [&](KPresentation *target) { return insertSlides(sources, target, index - 1, withDesign); }, fileName,
        index, first, last);
    if (SUCCEEDED(inserted) && result)
        *result = int32_t(sources.size());
    return inserted;
}

HRESULT KVSlides::InsertFromFile(BSTR fileName, int32_t index, int32_t slideStart, int32_t slideEnd, int32_t *result)
{
    int32_t count = 0;
    // Outline files hold text to build slides from, so they take their own path. The start and end
    // go to insertOutline unchecked by this method, which tests just the index.
    if (const QString path = bstrToQString(fileName); isOutlineFile(path)) {
        if (FAILED(get_Count(&count)) || index < 1 || index > count + 1)
            return DISP_E_BADINDEX;
        return change(
            { "Slides", "InsertFromFile" },
            [&](KPresentation *target) { return insertOutline(readOutlineFile(path), target, index - 1, slideStart, slideEnd, result); }, fileName,
            index, slideStart, slideEnd);
    }
    return insertFile("InsertFromFile", fileName, index, slideStart, slideEnd, Beyond::Fails, result, false);
}

HRESULT KVSlides::InsertFromFileKeepFormat(
    BSTR fileName, int32_t index, int32_t slideStart, int32_t slideEnd, int32_t *result)
{
    return insertFile("InsertFromFileKeepFormat", fileName, index, slideStart, slideEnd, Beyond::LastSlide, result, true);
}

HRESULT KVSlides::Paste(int32_t index, vynoldapi::SlideRange **result)
{
    int32_t count = 0;
    if (FAILED(get_Count(&count)))
        return E_FAIL;
    if (index != -1 && (index < 1 || index > count + 1))
        return DISP_E_BADINDEX;
    // Asked before the clipboard is read or the document touched, so a refusal leaves everything
    // as it was.
    const ClipboardNotice notice(GetParent(), zavDocCopyNotify::Paste);
    if (!notice.isAllowed())
        return E_ACCESSDENIED;
    // -1 means behind the last slide. With 4 slides, -1 gives position 4 and index 2 gives
    // position 1.
    const int position = index == -1 ? count : index - 1;
    std::vector<ISlide *> added;
    const HRESULT hr = change(
        { "Slides", "Paste", NamedText("Paste").text() },
        [&](KPresentation *target) {
            int more = 0;
            const HRESULT pasted = pasteSlidesFromPackage(vynMimeData::getClipboardMimeData(target), target, position, PastedDesign::Neighbour, &more);
            // Pasting returns a count, so the new slides are picked up by place while still inside
            // the step; the section call and the selection need them.
            for (int i = 0; i < more; ++i)
                added.push_back(slides()->item(position + i));
            if (SUCCEEDED(pasted) && !position)
                joinSectionBehind(added);
            return pasted;
        },
        index);
    if (FAILED(hr))
        return hr;
    const std::vector<ISlideBase *> pages(added.begin(), added.end());
    selectPages(pages);
    return result ? createSlideRange(GetParent(), pages, result) : hr;
}

/// Models know no files: ready-made slides come in here.
void registerSlideImport()
{
    // The importer goes through the public Slides interface, where indexes start at 1, hence
    // position + 1. The two ones take just the first slide of the file. The inserted count is
    // received but not passed on.
    KPresetCustomLayoutHelper::setSlideImporter([](IPresentation *presentation, const QString &file, int position) {
        const auto document =
            zbase::queryInterface<vynoldapi::_Presentation>(presentation->documentLayer()->getDocument());
        tv_stdptr<vynoldapi::Slides> slides;
        int32_t count = 0;
        const HRESULT hr = document ? document->get_Slides(slides.put()) : E_FAIL;
        return SUCCEEDED(hr) ? slides->InsertFromFile(zbase::tv_bstr(file).get(), position + 1, 1, 1, &count) : hr;
    });
}

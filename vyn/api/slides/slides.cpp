/*
 * Gives access to the slides of a presentation by number, name or id, and adds new ones. The
 * model's list is fetched through slides() whenever it is needed, so a closed presentation leads
 * to an error. Numbers count from 1 here and are lowered by 1 for the model. Slides go out through
 * createSlide() as new objects whose parent is the collection's parent.
 */
#include "vyn/api/slides/slides.h"

#include "core/base/strings.h"
#include "vyn/api/framework/api_call.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/api/presentation/presentation.h"
#include "vyn/api/slides/slide_objects.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/model/slides/slide.h"

using zbase::tv_stdptr;

void KVSlides::init(KVPresentation *presentation)
{
    m_presentation = presentation;
    IKCoreObject *parent = static_cast<vynoldapi::_Presentation *>(presentation);
    _Create(parent->GetApplication(), parent);
}

ISlides *KVSlides::slides() const
{
    // Validity is asked first, because m_presentation is a plain pointer that must not be followed
    // after closing.
    KPresentation *document = __isValid() ? m_presentation->coreDocument() : nullptr;
    return document ? document->slides() : nullptr;
}

HRESULT KVSlides::get_Count(int32_t *result)
{
    int count = 0;
    if (!result || !slides())
        return E_FAIL;
    slides()->getCount(&count);
    *result = count;
    return S_OK;
}

HRESULT KVSlides::makeItem(int index, IKCoreObject **out)
{
    vynoldapi::_Slide *slide = nullptr;
    // The index counts from 0 here and from 1 in Item. If Item fails, slide is still null and so
    // is the answer.
    const HRESULT hr = Item(KVariant(int32_t(index + 1)), &slide);
    *out = slide;
    return hr;
}

HRESULT KVSlides::Item(VARIANT index, vynoldapi::_Slide **result)
{
    const VariantArg argument(index);
    int32_t count = 0, number = argument.toLong();
    if (!result || FAILED(get_Count(&count)))
        return E_FAIL;
    IKCoreObject *parent = GetParent();
    if (argument.isText()) {
        // Text is always a name: "2" looks for a slide called 2, not for the second one. A number
        // left at 0 means not found and ends in DISP_E_BADINDEX.
        number = 0;
        const QString wanted = toQString(argument.toBstr());
        for (int i = 0; i < count && !number; ++i) {
            tv_stdptr<vynoldapi::_Slide> slide;
            zbase::tv_bstr name;
            // Asking a slide object for the name also finds unnamed slides by the name that
            // get_Name makes up for them.
            createSlide(parent, slides()->item(i), slide.put());
            slide->get_Name(name.put());
            if (name.toQString().compare(wanted, Qt::CaseInsensitive) == 0)
                number = i + 1;
        }
    }
    return number < 1 || number > count ? DISP_E_BADINDEX : createSlide(parent, slides()->item(number - 1), result);
}

HRESULT KVSlides::FindBySlideID(int32_t slideID, vynoldapi::_Slide **result)
{
    int32_t count = 0;
    if (!result || FAILED(get_Count(&count)))
        return E_FAIL;
    for (int i = 0; i < count; ++i) {
        int id = 0;
        slides()->item(i)->getSlideId(&id);
        // Masked like get_SlideID, so the ids given out there are found here.
        if ((id & 0xFFFFFF) == slideID)
            return createSlide(GetParent(), slides()->item(i), result);
    }
    return DISP_E_BADINDEX;
}

HRESULT KVSlides::Add(int32_t index, oldapi::VySlideLayout layout, vynoldapi::_Slide **result)
{
    int32_t count = 0;
    if (FAILED(get_Count(&count)))
        return E_FAIL;
    // count + 1 is allowed and appends: with three slides, index 4 becomes position 3 in the
    // model.
    if (index < 1 || index > count + 1)
        return DISP_E_BADINDEX;
    tv_stdptr<ISlide> slide;
    const HRESULT hr = apiCall(
        this, m_presentation, "Slides", "Add",
        [&] { return newSlide(m_presentation->coreDocument(), index - 1, layout, slide.put()); }, index, int32_t(layout));
    // A caller that passes no result still gets the slide added, only no object for it.
    return FAILED(hr) || !result ? hr : createSlide(GetParent(), slide.get(), result);
}

HRESULT createSlides(KVPresentation *presentation, vynoldapi::Slides **out)
{
    if (!out || !presentation->coreDocument())
        return E_FAIL;
    auto *object = zbase::KComObject<KVSlides>::create();
    object->init(presentation);
    *out = object;
    return S_OK;
}

#include "vyn/automation/slides/slide_range.h"

#include "core/base/strings.h"
#include "core/base/variant.h"
#include "core/runtime/texts.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/automation/slides/masters/master_objects.h"
#include "vyn/automation/slides/slide_objects.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_copy.h"
#include "vyn/model/slides/slide_order.h"

using zbase::tv_stdptr;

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
    for (ISlideBase *slide : slides) {
        tv_stdptr<Slide> object;
        if (SUCCEEDED(createSlide(parent, slide, object.put())))
            m_slides.push_back(object);
    }
}

HRESULT KVSlideRange::Item(VARIANT index, Slide **result)
{
    const VariantArg argument(index);
    const uint32_t place = uint32_t(argument.toLong()) - 1;
    if (!result || !argument.isNumber() || place >= m_slides.size())
        return result ? DISP_E_BADINDEX : E_INVALIDARG;
    *result = tv_stdptr<Slide>(m_slides[place]).detach();
    return S_OK;
}

PageRefs KVSlideRange::pages() const
{
    PageRefs pages;
    for (const auto &slide : m_slides)
        pages.emplace_back(zbase::queryInterface<ISlideBase>(slide.get()).get());
    return pages;
}

IKDocument *KVSlideRange::document() const
{
    for (const PageRef &page : pages()) {
        if (IKDocument *document = page.document())
            return document;
    }
    return nullptr;
}

static std::vector<ISlideBase *> existing(const PageRefs &pages)
{
    std::vector<ISlideBase *> found;
    for (const PageRef &page : pages) {
        if (ISlideBase *own = page.get())
            found.push_back(own);
    }
    return found;
}

std::vector<ISlide *> KVSlideRange::inOrder() const
{
    return slidesInOrder(existing(pages()));
}

// ---- All slides as one ----

template <class T> HRESULT KVSlideRange::common(HRESULT (Slide::*get)(T *), T *result) const
{
    if (!result || m_slides.empty())
        return result ? E_FAIL : E_INVALIDARG;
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
    IMaster *master = commonMaster();
    return master ? createDesign(GetParent(), master, result) : E_FAIL;
}

HRESULT KVSlideRange::put_ColorScheme(vynoldapi::ColorScheme *value)
{
    return change("put_ColorScheme", [&] { return applyColorScheme(pages(), value); });
}

HRESULT KVSlideRange::ApplyTemplate(BSTR fileName)
{
    return change(
        "ApplyTemplate",
        [&] { return applyTemplate(static_cast<KVPresentation *>(document()), bstrToQString(fileName), inOrder()); },
        fileName);
}

// ---- Which slides there are ----

HRESULT KVSlideRange::Select()
{
    return selectPages(existing(pages()));
}

HRESULT KVSlideRange::Copy()
{
    const std::vector<ISlide *> slides = inOrder();
    return slides.empty() ? E_FAIL : copyPages({ slides.begin(), slides.end() });
}

static HRESULT removeSlides(const std::vector<ISlide *> &slides)
{
    HRESULT hr = slides.empty() ? S_FALSE : S_OK;
    for (auto slide = slides.rbegin(); slide != slides.rend() && SUCCEEDED(hr); ++slide)
        hr = (*slide)->getPresentation()->slides()->remove(*slide);
    return hr;
}

HRESULT KVSlideRange::Cut()
{
    static const NamedText step { "vyn_vyncore", "Cut", "VY_CUTSLIDE" };
    const HRESULT hr = apiCall(this, document(), { "SlideRange", "Cut", step.text() }, [&] {
        const HRESULT copied = Copy();
        return SUCCEEDED(copied) ? removeSlides(inOrder()) : copied;
    });
    if (SUCCEEDED(hr))
        m_slides.clear();
    return hr;
}

HRESULT KVSlideRange::Delete()
{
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
        "MoveTo", [&] { return moveSlides(inOrder(), toPos - 1); }, toPos);
}

HRESULT KVSlideRange::Duplicate(vynoldapi::SlideRange **result)
{
    std::vector<tv_stdptr<ISlide>> copies;
    static const NamedText step { "vyn_vynuil", "Insert Duplicate Slide", "VyDUPLICATESLIDE" };
    const HRESULT hr = apiCall(this, document(), { "SlideRange", "Duplicate", step.text() }, [&]() -> HRESULT {
        const std::vector<ISlide *> slides = inOrder();
        int last = 0;
        if (slides.empty() || FAILED(slides.back()->getPresentation()->slides()->indexOf(slides.back(), &last)))
            return E_FAIL;
        for (ISlide *slide : slides) {
            tv_stdptr<ISlide> copy;
            const HRESULT made = duplicateSlide(slide, ++last, copy.put());
            if (FAILED(made))
                return made;
            copies.push_back(copy);
        }
        return S_OK;
    });
    if (FAILED(hr))
        return hr;
    std::vector<ISlideBase *> pages;
    for (const auto &copy : copies)
        pages.push_back(copy.get());
    selectPages(pages);
    return result ? createSlideRange(GetParent(), pages, result) : hr;
}

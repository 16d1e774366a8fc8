// What scripts see of an object of another program.
#include "core/api/shape_formats.h"
#include "core/base/answer.h"
#include "core/base/class_table.h"
#include "core/base/com_object.h"
#include "core/base/share.h"
#include "core/chart/markup_node.h"
#include "core/drawing/shape.h"
#include "core/store/raw_parts.h"
#include "vyn/api/framework/api_call.h"
#include "vyn/api/framework/tri_state.h"
#include "vyn/api/interfaces/ole_extender.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/automation/shapes/media/opened_objects.h"
#include "vyn/automation/shapes/related_objects.h"
#include "vyn/automation/shapes/shape_objects.h"
#include "vyn/io/objects/control_object.h"
#include "vyn/io/objects/ole_object.h"
#include "vyn/model/slides/slide_lookup.h"

using drawing::AbstractShape;

namespace {

/// What programs that can't be driven from here let others change: the frame that they are shown in.
class KOleExtender : public KCoreObject<vynoldapi::OCXExtender> {
    Z_MAP_BEGIN(KOleExtender)
    Z_ITEM(vynoldapi::OCXExtender)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    // The parent must not be null, since its application is read at once; get_Object passes
    // itself. A failure of createZavShape has to reach the caller, because the methods below use
    // m_shape without a check.
    HRESULT init(IKCoreObject *parent, AbstractShape *shape)
    {
        _Create(parent->GetApplication(), parent);
        return createZavShape(parent, shape, m_shape.put());
    }

    HRESULT get_Visible(VARIANT_BOOL *result) override
    {
        // Starts as not visible, and any value but 0 then counts as visible, since a script gets
        // just two answers out of a tri-state.
        auto visible = oldapi::ZavTriState(0);
        const HRESULT hr = m_shape->get_Visible(&visible);
        return SUCCEEDED(hr) ? answer<VARIANT_BOOL>(result, visible ? VARIANT_TRUE : VARIANT_FALSE) : hr;
    }
    HRESULT put_Visible(VARIANT_BOOL value) override { return m_shape->put_Visible(triState(value == VARIANT_TRUE)); }
    HRESULT get_Left(float *result) override { return m_shape->get_Left(result); }
    HRESULT put_Left(float value) override { return m_shape->put_Left(value); }
    HRESULT get_Top(float *result) override { return m_shape->get_Top(result); }
    HRESULT put_Top(float value) override { return m_shape->put_Top(value); }
    HRESULT get_Height(float *result) override { return m_shape->get_Height(result); }
    HRESULT put_Height(float value) override { return m_shape->put_Height(value); }
    HRESULT get_Width(float *result) override { return m_shape->get_Width(result); }
    HRESULT put_Width(float value) override { return m_shape->put_Width(value); }
    HRESULT get_ZOrderPosition(int32_t *result) override { return m_shape->get_ZOrderPosition(result); }
    HRESULT get_Name(BSTR *result) override { return m_shape->get_Name(result); }
    HRESULT put_Name(BSTR value) override { return m_shape->put_Name(value); }
    // Reads as empty text, and what is set is accepted and dropped: a script that sets it goes on
    // without an error but doesn't read it back.
    HRESULT get_AltHTML(BSTR *result) override { return answer(result, QString()); }
    HRESULT put_AltHTML(BSTR) override { return S_OK; }

private:
    zbase::tv_stdptr<vynoldapi::Shape> m_shape;
};

class KApiOleFormat : public KCoreObject<oldapi::ZavOLEFormat> {
    Z_MAP_BEGIN(KApiOleFormat)
    Z_ITEM(oldapi::ZavOLEFormat)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    // Unlike the extender's, this parent may be null; the object then has neither parent nor
    // application.
    void init(IKCoreObject *parent, AbstractShape *shape)
    {
        m_shape = shape;
        _Create(parent ? parent->GetApplication() : nullptr, parent);
    }

    HRESULT get_ProgID(BSTR *result) override
    {
        AbstractShape *shape = living();
        if (!result || !shape)
            return result ? E_FAIL : E_INVALIDARG;
        *result = bstrFrom(shape->isControlShape() ? contentOfControl(shape).program : KVynOleCoreObject(shape).progId());
        return S_OK;
    }
    /// An embedded presentation. Other programs run for themselves: of theirs, and of controls, an OCXExtender.
    HRESULT get_Object(IUnknown **result) override
    {
        if (!result)
            return E_INVALIDARG;
        *result = nullptr;
        AbstractShape *shape = living();
        // Null for a control, for a shape that is gone and for a document that is no
        // KVPresentation. These get E_NOTIMPL without asking OpenedObjects and so go on to the
        // extender.
        auto *presentation = shape && !shape->isControlShape() ? dynamic_cast<KVPresentation *>(documentOf(shape)) : nullptr;
        zbase::tv_stdptr<KVPresentation> opened;
        const HRESULT found = presentation ? OpenedObjects::get().openUnseen(presentation, shape, opened.put()) : E_NOTIMPL;
        // detach passes the reference on to the caller, who has to release it.
        if (SUCCEEDED(found))
            return *result = static_cast<IKCoreObject *>(opened.detach()), S_OK;
        if (found != E_NOTIMPL)
            return found; // a presentation that there is no room for
        const auto extender = zbase::adoptPtr(zbase::KComObject<KOleExtender>::create());
        // A shape that is gone comes this far too, as it had no presentation to open, and ends
        // here with E_FAIL.
        const HRESULT hr = shape ? extender->init(this, shape) : E_FAIL;
        return SUCCEEDED(hr) ? zbase::share<vynoldapi::OCXExtender>(extender.get(), result) : hr;
    }
    HRESULT Activate() override
    {
        // Opens as for somebody at work, since isShow keeps its default. S_FALSE for a refusal is
        // passed on, and SUCCEEDED counts that as success.
        AbstractShape *shape = living();
        auto *presentation = shape ? dynamic_cast<KVPresentation *>(documentOf(shape)) : nullptr;
        return presentation ? OpenedObjects::get().open(presentation, shape) : E_FAIL;
    }
    HRESULT DoVerb(VARIANT verb) override
    {
        enum Verb { Primary = 0, First = 1, Show = -1, Open = -2 };
        KVariant number;
        // Scripts may pass a variable by reference, which VariantCopyInd resolves. The conversion
        // then changes the copy and not the caller's value.
        VariantCopyInd(number.put(), &verb);
        // Names, such as "open", stand for what it does first.
        if (number.vt == VT_EMPTY || number.vt == VT_ERROR || FAILED(VariantChangeType(&number, &number, 0, VT_I4)))
            return Activate();
        // The four verbs do the same, so just the range counts: -2 to 1 activates, while -3 or 2
        // gives E_INVALIDARG. The text "1" has become a number by now and passes, too.
        return number.lVal < Open || number.lVal > First ? E_INVALIDARG : Activate();
    }

private:
    // Asked again on each call, as a script can keep this object after the shape has left its
    // document.
    AbstractShape *living() const { return documentOf(m_shape.get()) ? m_shape.get() : nullptr; }
    ObjectRef<AbstractShape> m_shape;
};

}

HRESULT createOleFormat(IKCoreObject *parent, AbstractShape *shape, oldapi::ZavOLEFormat **out)
{
    if (!out)
        return E_INVALIDARG;
    // The reference from create goes to the caller through out, so nothing is released here.
    auto *format = zbase::KComObject<KApiOleFormat>::create();
    format->init(parent, shape);
    *out = format;
    return S_OK;
}

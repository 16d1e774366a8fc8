// What scripts see of a link to a file.
#include "core/base/com_object.h"
#include "core/base/strings.h"
#include "core/drawing/shape.h"
#include "vyn/api/framework/api_call.h"
#include "vyn/api/framework/property.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/application/gate/gate.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/automation/shapes/media/links.h"
#include "vyn/automation/shapes/related_objects.h"

using drawing::AbstractShape;

namespace {

// Keeps no copy of the link: each call goes through the links functions to what the shape holds
// now. The setters and BreakLink hand their work to apiCall together with the shape's document,
// while the getters and Update run directly.
class KVynLinkFormat : public KCoreObject<vynoldapi::LinkFormat> {
    Z_MAP_BEGIN(KVynLinkFormat)
    Z_ITEM(vynoldapi::LinkFormat)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    enum UpdateOption { WhenAsked = 1, ByItself = 2 };

    void init(IKCoreObject *parent, AbstractShape *shape)
    {
        m_shape = shape;
        _Create(parent ? parent->GetApplication() : nullptr, parent);
    }

    HRESULT get_SourceFullName(BSTR *result) override
    {
        AbstractShape *shape = living();
        // A null result gives E_INVALIDARG even when the shape is gone, too; with a usable result,
        // a shape without a document gives E_FAIL.
        if (!result || !shape)
            return result ? E_FAIL : E_INVALIDARG;
        const QString source = links::sourceOf(shape);
        *result = source.isEmpty() ? nullptr : bstrFrom(source);
        // S_FALSE with a null string tells a shape without a link from a failure.
        return source.isEmpty() ? S_FALSE : S_OK;
    }
    HRESULT put_SourceFullName(BSTR value) override
    {
        AbstractShape *shape = living();
        if (!value || !shape)
            return value ? E_FAIL : S_FALSE;
        const auto set = [&] {
            // The kind is checked here because setSource tells its LinkFolder of the new source
            // before it looks at the kind, and answers S_FALSE for a shape without a link.
            return links::kindOf(shape) == links::Kind::None ? E_FAIL : links::setSource(shape, bstrToQString(value));
        };
        return apiCall(this, documentOf(shape), { "KVynLinkFormat", "put_SourceFullName" }, set, value);
    }
    HRESULT get_AutoUpdate(int32_t *result) override
    {
        AbstractShape *shape = living();
        if (!result || !shape)
            return result ? E_FAIL : E_INVALIDARG;
        *result = links::updatesByItself(shape) ? ByItself : WhenAsked;
        return S_OK;
    }
    HRESULT put_AutoUpdate(int32_t value) override
    {
        AbstractShape *shape = living();
        // A value out of range changes nothing but still gives S_OK on a linked shape: 3 on a
        // linked picture is S_OK, 1 on a plain shape E_FAIL.
        if (!shape || links::kindOf(shape) == links::Kind::None || value < WhenAsked || value > ByItself)
            return shape && links::kindOf(shape) != links::Kind::None ? S_OK : E_FAIL;
        const auto set = [&] { return links::setUpdatesByItself(shape, value == ByItself); };
        return apiCall(this, documentOf(shape), { "KVynLinkFormat", "put_AutoUpdate" }, set, value);
    }
    HRESULT Update() override
    {
        AbstractShape *shape = living();
        auto *presentation = shape ? dynamic_cast<KVPresentation *>(documentOf(shape)) : nullptr;
        return presentation ? KVynOleLinks(presentation).UpdateLink(RunningMacros::owner(), shape, ObjectPicture::AtOnce) : E_FAIL;
    }
    HRESULT BreakLink() override
    {
        AbstractShape *shape = living();
        const auto set = [&] { return links::breakLink(RunningMacros::owner(), shape); };
        return shape ? apiCall(this, documentOf(shape), { "KVynLinkFormat", "BreakLink" }, set) : E_FAIL;
    }

private:
    // Null as soon as the shape has no document, even while m_shape still refers to it. What
    // scripts call here starts with this check, since scripts may hold the object longer than the
    // shape stays.
    AbstractShape *living() const { return documentOf(m_shape.get()) ? m_shape.get() : nullptr; }
    ObjectRef<AbstractShape> m_shape;
};

}

HRESULT createLinkFormat(IKCoreObject *parent, AbstractShape *shape, vynoldapi::LinkFormat **out)
{
    if (!out)
        return E_INVALIDARG;
    auto *format = zbase::KComObject<KVynLinkFormat>::create();
    format->init(parent, shape);
    *out = format;
    return S_OK;
}

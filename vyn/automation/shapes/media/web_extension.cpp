// What scripts see of web pages and add-ins on slides.
#include "core/base/answer.h"
#include "core/base/com_object.h"
#include "core/base/variant.h"
#include "core/chart/markup_node.h"
#include "core/drawing/add_in.h"
#include "core/drawing/shape.h"
#include "core/drawing/web_page_medium.h"
#include "vyn/api/framework/api_call.h"
#include "vyn/api/interfaces/web_extension.h"
#include "vyn/automation/shapes/media/web_page.h"
#include "vyn/automation/shapes/related_objects.h"

#include <QJsonArray>
#include <QJsonDocument>

using drawing::AbstractShape;

namespace {

// Arrays and objects reach scripts as compact JSON text; null and undefined become an empty
// variant.
KVariant variantOf(const QJsonValue &value)
{
    switch (value.type()) {
    case QJsonValue::Bool: return KVariant(value.toBool());
    case QJsonValue::Double: return KVariant(value.toDouble());
    case QJsonValue::String: return KVariant(value.toString());
    case QJsonValue::Array: return KVariant(QString::fromUtf8(QJsonDocument(value.toArray()).toJson(QJsonDocument::Compact)));
    case QJsonValue::Object: return KVariant(QString::fromUtf8(QJsonDocument(value.toObject()).toJson(QJsonDocument::Compact)));
    default: return {};
    }
}

// References are resolved first, as scripts may pass variables. Truth values and text are taken
// before the conversion to a number, which would turn true into -1 and the text "12" into 12. What
// can't be converted becomes null.
QJsonValue jsonOf(const VARIANT &value)
{
    KVariant plain;
    VariantCopyInd(&plain, &value);
    if (plain.vt == VT_BOOL)
        return plain.boolVal != VARIANT_FALSE;
    if (plain.vt == VT_BSTR)
        return plain.toQString();
    return SUCCEEDED(VariantChangeType(&plain, &plain, 0, VT_R8)) ? QJsonValue(plain.dblVal) : QJsonValue();
}

// The object may outlive its shape's place in a document, so the methods go through living() at
// each call. Add-ins answer from their own markup, other web pages through KVynWebExtension.
class KApiWebExtension : public KCoreObject<vynoldapi::WebExtension> {
    Z_MAP_BEGIN(KApiWebExtension)
    Z_ITEM(vynoldapi::WebExtension)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    // Has to run right after creation, before any other method.
    void init(IKCoreObject *parent, AbstractShape *shape)
    {
        m_shape = shape;
        _Create(parent->GetApplication(), parent);
    }

    HRESULT get_Key(BSTR *result) override { return answer(result, reference("id")); }
    HRESULT get_Version(BSTR *result) override { return answer(result, reference("version")); }
    HRESULT get_Url(BSTR *result) override
    {
        AbstractShape *shape = living();
        return answer(result, shape && shape->hasMedia() ? webPageOf(shape->media()).toString() : QString());
    }
    HRESULT GetProperty(BSTR name, VARIANT *result) override
    {
        AbstractShape *shape = living();
        // A missing result pointer is the caller's mistake and reported as such, even when the
        // shape is gone, too.
        if (!result || !shape)
            return result ? E_FAIL : E_INVALIDARG;
        const QString wanted = bstrToQString(name);
        const KVariant value = variantOf(drawing::addInOf(shape) ? toldProperty(wanted) : KVynWebExtension(shape).GetProperty(wanted));
        return VariantCopy(result, &value);
    }
    HRESULT SetProperty(BSTR name, VARIANT value) override
    {
        AbstractShape *shape = living();
        if (!shape)
            return E_FAIL;
        // Properties of an add-in can be read, but not set.
        return drawing::addInOf(shape) ? E_ACCESSDENIED : KVynWebExtension(shape).SetProperty(bstrToQString(name), jsonOf(value));
    }

private:
    // Null once the shape belongs to no document, even though m_shape still holds it.
    AbstractShape *living() const { return documentOf(m_shape.get()) ? m_shape.get() : nullptr; }
    // Parsed anew at each call, so nothing here can become outdated. Null where there is no
    // add-in.
    std::unique_ptr<chart::Node> markup() const
    {
        const zav::RawParts::Part *addIn = living() ? drawing::addInOf(living()) : nullptr;
        return addIn ? chart::Node::parse(addIn->bytes->read()) : nullptr;
    }
    /// Of an add-in.
    QJsonValue toldProperty(const QString &name) const
    {
        // Owns the nodes below and has to stay until the value is read.
        const auto told = markup();
        const chart::Node *all = told ? told->find("we:properties") : nullptr;
        for (const chart::Node *property : all ? all->all("we:property") : std::vector<chart::Node *>()) {
            // The parser takes only arrays and objects at the top, so a bare value is wrapped:
            // true becomes [true], and its first element is the answer. Unreadable text gives
            // undefined.
            if (property->attribute("name") == name)
                return QJsonDocument::fromJson('[' + property->attribute("value").toUtf8() + ']').array().at(0);
        }
        return QJsonValue::Undefined;
    }
    // Empty for web pages that aren't add-ins, and where the reference is missing.
    QString reference(const char *attribute) const
    {
        const auto told = markup();
        const chart::Node *shop = told ? told->find("we:reference") : nullptr;
        return shop ? shop->attribute(attribute) : QString();
    }

    ObjectRef<AbstractShape> m_shape;
};

}

HRESULT createWebExtension(IKCoreObject *parent, AbstractShape *shape, IKCoreObject **out)
{
    const auto made = zbase::adoptPtr(zbase::KComObject<KApiWebExtension>::create());
    made->init(parent, shape);
    // The caller gets a reference of its own, which keeps the object alive when made goes out of
    // scope.
    return made->QueryInterface(iidOf<IKCoreObject>(), reinterpret_cast<void **>(out));
}

#pragma once
// Late binding: members of automation objects found by name.
#include "core/base/com_object.h"
#include "core/base/ptr.h"
#include "core/base/variant.h"

#include <QString>

#include <vector>

namespace script {

/// What came of a call by name. When `error` is not empty, nothing else counts.
struct Outcome {
    KVariant value;
    std::vector<KVariant> outs;
    QString error;
    HRESULT code = S_OK;
};

enum class Access { Read, Write, Call };

/// Formats and texts go with the shape, and that with its slide.
bool isAlive(IUnknown *object);
/// Whether the name is a method, to be called, and no property.
bool isMethod(IUnknown *object, const QString &name);
/// Whether it does something. Properties, and items of a list, only answer.
bool mayChange(IUnknown *object, const QString &name);
/// An empty name means the default member. Errors name object and member, and say what is wrong.
Outcome access(IUnknown *object, const QString &name, Access how, std::vector<KVariant> arguments = {});

/// An automation object for callers that know only IDispatch.
class ApiDispatch : public IDispatch {
    Z_MAP_BEGIN(ApiDispatch)
    Z_ITEM(IDispatch)
    Z_MAP_END
public:
    explicit ApiDispatch(IUnknown *object) : m_object(object) { }

    HRESULT GetIDsOfNames(const GUID &, WCHAR **names, uint32_t count, uint32_t, DISPID *ids) override;
    HRESULT Invoke(DISPID id, const GUID &, uint32_t, uint16_t flags, DISPPARAMS *given, VARIANT *result,
        EXCEPINFO *exception, uint32_t *) override;

private:
    zbase::tv_stdptr<IUnknown> m_object;
    std::vector<QString> m_names; ///< the names asked for so far; an id is a position, counted from 1
};

}

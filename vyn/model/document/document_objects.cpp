/*
 * Builds an object for a class id: createDocumentObject compares the id with three known ones,
 * makes the one that matches and hands out the interface asked for. The result is set to null
 * before the comparison, so an unknown class leaves null behind.
 */
#include "vyn/model/document/document_objects.h"

#include "core/base/com_object.h"
#include "core/base/ptr.h"
#include "vyn/model/design/color_scheme_data.h"
#include "vyn/model/document/presentation.h"

using zbase::adoptPtr;

HRESULT createDocumentObject(const GUID &classId, const GUID &interfaceId, void **out, IKDataLayer *data)
{
    if (!out)
        return E_INVALIDARG;
    *out = nullptr;
    if (classId == guidFromText(documentClass::ColorSchemePool))
        return adoptPtr(zbase::KComObject<KColorSchemeDataPool>::create())->QueryInterface(interfaceId, out);
    if (classId == guidFromText(documentClass::CanvasTool))
        return adoptPtr(zbase::KComObject<KVynDrawingCanvasTool>::create())->QueryInterface(interfaceId, out);
    if (classId != guidFromText(documentClass::Presentation))
        return E_FAIL;
    KPresentation *presentation = nullptr;
    const HRESULT created = KPresentation::create(data, &presentation);
    // The holder owns the reference from create(); the caller gets the one that QueryInterface
    // adds.
    const auto holder = adoptPtr(static_cast<IPresentation *>(presentation));
    return FAILED(created) ? created : holder->QueryInterface(interfaceId, out);
}

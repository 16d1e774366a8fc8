/*
 * Gives add-ins and scripts two further calls on presentations: opening one from a named block of
 * shared memory, and packing a set of files into a folder. The object keeps no state of its own
 * and hands the work to KVApplication. A null result or an empty list of files is answered with
 * E_INVALIDARG before the application is asked.
 */
#include "vyn/automation/services/presentations_ex.h"

#include "core/base/filter_medium.h"
#include "vyn/api/interfaces/services.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/output/package.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/presentation/protection.h"
#include "vyn/automation/services/value_list.h"

namespace {

class KVPresentationsEx : public KCoreObject<vynoldapi::PresentationsEx> {
    Z_MAP_BEGIN(KVPresentationsEx)
    Z_ITEM(vynoldapi::PresentationsEx)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    HRESULT OpenFromSharedMemory(BSTR name, VARIANT_BOOL readOnly, VARIANT_BOOL untitled, VARIANT_BOOL withWindow,
        vynoldapi::_Presentation **result) override
    {
        zbase::tv_stdptr<IKFilterMedium> medium;
        HRESULT hr = result ? _zav_CreateShmStorageMedium(medium.put(), bstrToQString(name)) : E_INVALIDARG;
        if (FAILED(hr))
            return hr;
        VynOpenArgs args;
        args.displayName = bstrToQString(name);
        args.readOnly = readOnly;
        args.untitled = untitled;
        args.withWindow = withWindow;
        zbase::tv_stdptr<KVPresentation> opened;
        hr = KVApplication::getInstance()->presentations()->openMedium(medium->medium(), args, opened.put());
        // Also done when openMedium reports a failure but still gave a presentation, which is why
        // the pointer is tested and not hr.
        if (opened)
            opened->protection().setKeptElsewhere();
        *result = forScripts(opened.detach());
        return hr;
    }
    HRESULT PackToFolder(BSTR folder, VARIANT files) override
    {
        // A single text counts as a list of one; a value that is neither text nor array gives no
        // paths.
        const QStringList paths = textsIn(files);
        return paths.isEmpty() ? E_INVALIDARG : packToFolder(KVApplication::getInstance(), bstrToQString(folder), paths);
    }
};

}

IKCoreObject *createPresentationsEx(IKCoreObject *parent)
{
    auto *object = zbase::KComObject<KVPresentationsEx>::create();
    object->_Create(parent->GetApplication(), parent);
    return object;
}

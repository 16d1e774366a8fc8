#include "core/markup/filter_service.h"

#include "core/base/module_loader.h"
#include "core/base/ptr.h"

HRESULT readDocument(const QString &name, tagFILTERMEDIUM *medium, IUnknown *document, IKFilterEventNotify *notifier)
{
    KModule module(name);
    auto *prepare = module.load() ? module.resolve<FilterPrepare>("filterpluginImportPrepare") : nullptr;
    zbase::tv_stdptr<IKPrepared> prepared;
    const HRESULT result = prepare ? prepare(0, notifier, medium, nullptr, prepared.put()) : E_FAIL;
    return result == S_OK ? prepared->fill(document, notifier) : result;
}

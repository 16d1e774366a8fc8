#pragma once
#include "core/base/ptr.h"
#include "core/markup/filter_service.h"

/// Both halves of writing at once. `entry` may be null.
inline HRESULT writeNow(FilterSnapshot *entry, uint32_t id, IKFilterEventNotify *notifier, IUnknown *document,
    tagFILTERMEDIUM *medium, IBreakIO *work = nullptr)
{
    zbase::tv_stdptr<IKSnapshot> snapshot;
    const HRESULT taken = entry ? entry(id, notifier, document, snapshot.put()) : E_FAIL;
    return FAILED(taken) ? taken : snapshot->write(medium, work);
}

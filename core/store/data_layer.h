#pragma once
#include "core/base/unknown.h"

class KTransactionTool;

/// The store of one document's atoms. Lives until its last holder and its last atom are gone.
struct IKDataLayer : IUnknown {
    /// Outcome of building the document: 2 success, 1 failure.
    virtual HRESULT SetLoadState(int state) = 0;
    virtual int GetLoadState() const = 0;
    /// Non-zero: the default text styles are there already, build none.
    virtual int HasBuiltInStyles() const = 0;
    virtual int GetAtomCount() const = 0;
    /// Null for stores without undo, and once the tool is released.
    virtual KTransactionTool *transactionTool() const = 0;
};
Z_NAMED_IID(IKDataLayer)

HRESULT _zav_CreateDataLayer(IKDataLayer **out);

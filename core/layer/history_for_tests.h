#pragma once
// The undo history of a document, for tests.
#include "core/base/com_object.h"
#include "core/layer/layer.h"
#include "core/store/trans_guard.h"

/// Tells a document of its transactions.
struct TestNotify : zbase::KFakeUnknown<IKTransactionNotify> {
    ILayerTransactionService *document = nullptr;
    HRESULT OnTransaction(IKTransactionTool *tool, int kind) override
    {
        passTransaction(document, tool, kind);
        return S_OK;
    }
    HRESULT OnTransactionValue(ZVALUE, int) override { return S_OK; }
};

/// One undo step around some edits.
class TestStep : public KTransToolGuard {
public:
    template <class Document>
    explicit TestStep(Document &document)
        : KTransToolGuard(document.tool.get(), u"edit")
    {
        done = 1;
    }
};

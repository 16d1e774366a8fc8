#pragma once
#include "core/base/types.h"

class AbstractTextStream;
struct IKDocument;
struct IKTransactionTool;

/// One undo step from here to the end of the scope: kept when *result is then not negative, else rolled back.
/// Without a document it does nothing.
class KTransactionToolHelper {
public:
    KTransactionToolHelper(IKDocument *document, HRESULT *result, const WCHAR *name);
    KTransactionToolHelper(AbstractTextStream *stream, HRESULT *result, const WCHAR *name);
    ~KTransactionToolHelper();
    KTransactionToolHelper(const KTransactionToolHelper &) = delete;
    KTransactionToolHelper &operator=(const KTransactionToolHelper &) = delete;

private:
    void start(IKTransactionTool *tool);

    IKTransactionTool *m_tool = nullptr;
    HRESULT *m_result;
    const WCHAR *m_name;
};

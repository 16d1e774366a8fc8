/*
 * Starts a transaction in the constructor and ends it in the destructor, committing or rolling
 * back by what *result holds at that moment, so that variable has to outlive the helper.
 */
#include "core/text/transaction_helper.h"

#include "core/layer/document.h"
#include "core/store/transaction.h"
#include "core/text/text_stream_face.h"

KTransactionToolHelper::KTransactionToolHelper(IKDocument *document, HRESULT *result, const WCHAR *name)
    : m_result(result)
    , m_name(name)
{
    start(document ? document->GetTextTransactionTool() : nullptr);
}

KTransactionToolHelper::KTransactionToolHelper(AbstractTextStream *stream, HRESULT *result, const WCHAR *name)
    : m_result(result)
    , m_name(name)
{
    start(stream ? stream->GetTransaction() : nullptr);
}

void KTransactionToolHelper::start(IKTransactionTool *tool)
{
    // If no transaction starts, m_tool stays null, and the destructor neither ends one nor reads
    // *result.
    if (!tool || FAILED(tool->StartTrans(1)))
        return;
    m_tool = tool;
    m_tool->AddRef();
}

KTransactionToolHelper::~KTransactionToolHelper()
{
    if (!m_tool)
        return;
    if (SUCCEEDED(*m_result))
        m_tool->CommitTrans(m_name, CommitStep, 0);
    else
        m_tool->Rollback();
    m_tool->Release();
}

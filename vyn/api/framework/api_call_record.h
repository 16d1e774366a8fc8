#pragma once
#include "core/base/ptr.h"
#include "core/base/strings.h"
#include "core/layer/document.h"
#include "core/store/transaction.h"

/// Makes what a member of an automation object changes one undo step, "VBA-Shape.IncrementLeft". The step goes back
/// when the member fails:
///     HRESULT result = E_FAIL;
///     const KApiCallRecord step(document, "Shape", "IncrementLeft", result);
///     ...
///     return result = S_OK;
class KApiCallRecord {
public:
    KApiCallRecord(IKDocument *document, const char *object, const char *member, const HRESULT &result)
        : m_document(document)
        , m_name(QStringLiteral("VBA-%1.%2").arg(QLatin1String(object), QLatin1String(member)))
        , m_result(result)
    {
        if (m_document)
            m_document->GetTextTransactionTool()->StartTrans(1);
    }
    ~KApiCallRecord()
    {
        if (!m_document)
            return;
        IKTextTransactionTool *tool = m_document->GetTextTransactionTool();
        if (FAILED(m_result))
            tool->Rollback();
        else
            tool->CommitTrans(wstr(m_name), CommitStep, 0);
    }
    KApiCallRecord(const KApiCallRecord &) = delete;

private:
    const zbase::tv_stdptr<IKDocument> m_document;
    const QString m_name;
    const HRESULT &m_result;
};

#pragma once
#include "core/base/ptr.h"
#include "core/base/strings.h"
#include "core/layer/document.h"
#include "core/store/transaction.h"
#include "vyn/api/framework/api_events.h"

/// A member of an automation object that changes something.
struct ApiMember {
    const char *object, *method;
    QString step = {}; ///< in the list of undo steps; else "VBA-Shape.IncrementLeft"
};

/// Makes what a member changes one undo step. It goes back when the member fails:
///     HRESULT result = E_FAIL;
///     const KApiCallRecord step(document, { "Shape", "IncrementLeft" }, result);
///     ...
///     return result = S_OK;
class KApiCallRecord {
public:
    KApiCallRecord(IKDocument *document, const ApiMember &member, const HRESULT &result)
        : m_document(document)
        , m_name(member.step)
        , m_result(result)
    {
        if (m_name.isEmpty())
            m_name = QStringLiteral("VBA-%1.%2").arg(QLatin1String(member.object), QLatin1String(member.method));
        KVynApiEventTransTool::instance().BeginTrans();
        if (m_document)
            m_document->GetTextTransactionTool()->StartTrans(1);
    }
    ~KApiCallRecord()
    {
        IKTextTransactionTool *tool = m_document ? m_document->GetTextTransactionTool() : nullptr;
        if (tool && FAILED(m_result))
            tool->Rollback();
        else if (tool)
            tool->CommitTrans(wstr(m_name), CommitStep, 0);
        KVynApiEventTransTool::instance().EndTrans();
    }
    KApiCallRecord(const KApiCallRecord &) = delete;

private:
    const zbase::tv_stdptr<IKDocument> m_document;
    QString m_name;
    const HRESULT &m_result;
};

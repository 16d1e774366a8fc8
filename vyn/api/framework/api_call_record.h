#pragma once
#include "core/base/ptr.h"
#include "core/layer/document.h"
#include "core/store/inc_record.h"
#include "core/store/trans_guard.h"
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
        , m_step(document ? document->GetTextTransactionTool() : nullptr,
              member.step.isEmpty() ? QStringLiteral("VBA-%1.%2").arg(QLatin1String(member.object), QLatin1String(member.method)) : member.step)
        , m_result(result)
    {
    }
    ~KApiCallRecord() { m_step.done = SUCCEEDED(m_result); }
    KApiCallRecord(const KApiCallRecord &) = delete;

private:
    /// Listeners hear of the change when its step has ended.
    const struct Events {
        Events()
        {
            ++_zav_Get_KIncRecordStateInstance()->callDepth;
            KVynApiEventTransTool::instance().BeginTrans();
        }
        ~Events()
        {
            KVynApiEventTransTool::instance().EndTrans();
            --_zav_Get_KIncRecordStateInstance()->callDepth;
        }
    } m_events;
    const zbase::tv_stdptr<IKDocument> m_document;
    KTransToolGuard m_step;
    const HRESULT &m_result;
};

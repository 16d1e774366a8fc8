/*
 * Opens a transaction when a guard is built and closes it when the guard ends. The text
 * constructors turn their name into a QString and end in the one that does the work. The outermost
 * guard also lends its name to nameOfOpenStep.
 */
#include "core/store/trans_guard.h"

#include "core/base/strings.h"
#include "core/runtime/texts.h"
#include "core/store/long_change.h"

static thread_local const QString *s_step = nullptr;

QString nameOfOpenStep()
{
    return s_step ? *s_step : QString();
}

KTransToolGuard::KTransToolGuard(IKTransactionTool *tool, const WCHAR *name, ZavCommitTransMode mode)
    : KTransToolGuard(tool, toQString(name), mode)
{
}

KTransToolGuard::KTransToolGuard(IKTransactionTool *tool, const NamedText &name, ZavCommitTransMode mode)
    : KTransToolGuard(tool, name.text(), mode)
{
}

KTransToolGuard::KTransToolGuard(IKTransactionTool *tool, const char *name, ZavCommitTransMode mode)
    : KTransToolGuard(tool, NamedText(name), mode)
{
}

KTransToolGuard::KTransToolGuard(IKTransactionTool *tool, const QString &name, ZavCommitTransMode mode)
    : m_tool(tool)
    , m_mode(mode)
    , m_name(name)
{
    if (!m_tool)
        return;
    m_tool->AddRef();
    try {
        m_tool->StartTrans(1);
        m_depth = m_tool->GetTransDepth();
        if (m_depth == 1)
            s_step = &m_name;
    } catch (...) {
        m_tool->Release();
        m_tool = nullptr;
    }
}

KTransToolGuard::~KTransToolGuard()
{
    if (!m_tool)
        return;
    // Only the guard that lent its name takes it back, so the end of an inner guard leaves the
    // outer name in place.
    if (s_step == &m_name)
        s_step = nullptr;
    try {
        while (m_tool->GetTransDepth() > m_depth) {
            qWarning("A transaction was left open inside \"%s\"", qPrintable(m_name));
            // Without this way out, a tool that refuses to commit could keep the loop running
            // forever.
            if (FAILED(m_tool->CommitTrans(nullptr, CommitStep, 0)))
                break;
        }
        if (done)
            m_tool->CommitTrans(m_name.isEmpty() ? nullptr : wstr(m_name), m_mode, 0);
        else
            m_tool->Rollback();
    } catch (...) {
        // A guard often ends while another exception is on its way.
    }
    m_tool->Release();
}

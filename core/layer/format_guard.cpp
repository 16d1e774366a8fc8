/*
 * Groups changes of format into undo steps. A KFormatTransGuard holds one step for its own
 * lifetime, while the single KFormatStaticTransGuard keeps one open across many calls, between
 * begin and end. changeInStep joins the two: it opens its own step only when the shared one isn't
 * active.
 */
#include "core/layer/format_guard.h"

#include "core/layer/application.h"
#include "core/layer/document.h"
#include "core/layer/root_model.h"

KFormatTransGuard::KFormatTransGuard(IKApplication *application, const QString &name, bool)
    : m_application(application)
    , m_name(name)
{
}

KFormatTransGuard::~KFormatTransGuard()
{
    if (m_tool)
        m_tool->Rollback();
}

void KFormatTransGuard::start()
{
    if (m_tool)
        return;
    // Without a tool no step is opened; the change still runs, and commit has nothing to do.
    m_tool = GetTransactionTool(m_application);
    if (m_tool)
        m_tool->StartTrans(1);
}

void KFormatTransGuard::commit()
{
    if (m_tool)
        m_tool->CommitTrans(reinterpret_cast<const WCHAR *>(m_name.utf16()), CommitStep, 0);
    // Marks the step as finished, otherwise the destructor would roll back what was just
    // committed.
    m_tool.reset();
}

KFormatStaticTransGuard &KFormatStaticTransGuard::instance()
{
    static KFormatStaticTransGuard guard;
    return guard;
}

void KFormatStaticTransGuard::begin(IKApplication *application)
{
    if (m_tool) {
        ++m_inner;
        return;
    }
    // Otherwise a step in which no change sets a description would carry the name of the one
    // before.
    m_name.clear();
    m_tool = GetTransactionTool(application);
    if (m_tool)
        m_tool->StartTrans(1);
}

void KFormatStaticTransGuard::end(bool keep)
{
    // Only the outermost end decides: after begin, begin, end(false), end(true) the whole step is
    // committed, and the inner false has no effect.
    if (m_inner) {
        --m_inner;
        return;
    }
    const zbase::tv_stdptr<IKTransactionTool> tool = std::move(m_tool);
    if (!tool)
        return;
    if (keep)
        tool->CommitTrans(reinterpret_cast<const WCHAR *>(m_name.utf16()), CommitStep, 0);
    else
        tool->Rollback();
}

bool isActiveDocumentReadOnly(IKApplication *application)
{
    IKDocument *document = application ? application->activeDocument() : nullptr;
    const auto protection = document ? document->service<IKPresDocumentProtection>() : nullptr;
    return protection && protection->IsReadOnly();
}

void changeInStep(IKApplication *application, const QString &name, const std::function<void()> &change)
{
    if (isActiveDocumentReadOnly(application))
        return;
    KFormatTransGuard step(application, name, true);
    // Inside the shared step the local guard is never started, so its commit below does nothing
    // and the outer end decides. The last change to run names the step.
    if (KFormatStaticTransGuard::instance().isActive())
        KFormatStaticTransGuard::instance().setDescript(name);
    else
        step.start();
    change();
    step.commit();
}

// Without lock no layer is remembered, so the destructor doesn't undo a lock that was never made.
TransactionLockGuard::TransactionLockGuard(AbstractLayer *layer, bool lock)
    : m_layer(lock ? layer : nullptr)
{
    if (m_layer)
        m_layer->lockTransaction();
}

TransactionLockGuard::~TransactionLockGuard()
{
    if (m_layer)
        m_layer->unlockTransaction();
}

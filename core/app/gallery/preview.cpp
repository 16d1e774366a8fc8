/*
 * Makes a change in an open step of the document, then commits it or rolls it back. begin() opens
 * the step and sends doPreview, whose receiver makes the change while begin() still runs;
 * endPreview() closes the step. s_current is the one preview open in the program, and another one
 * ends it first. m_isApplying is set while the receiver works, so that endCurrent() called from
 * there leaves the step alone.
 */
#include "core/app/gallery/preview.h"

#include "core/app/application/application.h"
#include "core/layer/application.h"
#include "core/layer/document.h"
#include "core/layer/format_guard.h"
#include "core/layer/view.h"

namespace {

IKDocument *document()
{
    IKApplication *application = KxApplication::coreApplication();
    return application ? application->activeDocument() : nullptr;
}

}

KTransPreview *KTransPreview::s_current = nullptr;
bool (*KTransPreview::s_isWanted)() = nullptr;

void KTransPreview::endCurrent()
{
    if (s_current && !s_current->m_isApplying)
        s_current->endPreview(false);
}

bool KTransPreview::isApplying()
{
    return s_current && s_current->m_isApplying;
}

KTransPreview::KTransPreview(QObject *command)
    : QObject(command)
{
}

KTransPreview::~KTransPreview()
{
    if (s_current == this)
        s_current = nullptr;
    // A command can go while its preview is open; the step must not stay open behind it.
    if (m_tool)
        m_tool->Rollback();
}

void KTransPreview::repaint()
{
    // News of an open step wait for its end, but people look at it now; the caret may stand in a pane beside the changed one.
    IKDocument *shown = document();
    IKWindow *window = shown ? shown->GetActiveDocumentWindow() : nullptr;
    IKCoreObjects *views = window ? window->GetViews() : nullptr;
    for (uint32_t i = 0; views && i < views->GetCount(); ++i)
        static_cast<IKView *>(views->GetItem(i))->InvalidateRect(nullptr);
}

bool KTransPreview::begin(const QString &name, const QVariantList &arguments)
{
    // Comes before the checks: an earlier preview goes even when this one can't begin.
    endCurrent();
    if (!isWanted() || isActiveDocumentReadOnly(KxApplication::coreApplication()))
        return false;
    IKDocument *current = document();
    IKTransactionTool *tool = current ? current->GetTextTransactionTool() : nullptr;
    s_current = this;
    m_isApplying = true;
    if (!tool || FAILED(tool->StartTrans(1))) {
        m_isApplying = false;
        s_current = nullptr;
        return false;
    }
    m_tool = tool;
    m_name = name;
    Q_EMIT doPreview(arguments);
    repaint();
    m_isApplying = false;
    return true;
}

void KTransPreview::endPreview(bool keep)
{
    // Empties m_tool before the step is closed, so a second call, or one that closing causes,
    // finds nothing to do.
    const auto tool = std::exchange(m_tool, {});
    if (!tool)
        return;
    if (s_current == this)
        s_current = nullptr;
    if (keep)
        tool->CommitTrans(wstr(m_name), CommitStep, 0);
    else
        tool->Rollback();
    repaint();
}

void KTransPreviewEx::beginPreviewEx(const QString &name, const QVariantList &arguments)
{
    endPreview(false);
    begin(name, arguments);
}

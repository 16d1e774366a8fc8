#include "core/app/gallery/preview.h"

#include "core/app/application/application.h"
#include "core/layer/application.h"
#include "core/layer/document.h"
#include "core/runtime/log.h"

namespace {

IKDocument *document()
{
    IKApplication *application = KxApplication::coreApplication();
    return application ? application->activeDocument() : nullptr;
}

}

KTransPreview::KTransPreview(QObject *command)
    : QObject(command)
{
}

KTransPreview::~KTransPreview()
{
    if (m_tool)
        m_tool->Rollback();
}

void KTransPreview::setPreviewView(QWidget *view)
{
    disconnect(m_viewGone);
    m_view = view;
    if (view)
        m_viewGone = connect(view, &QObject::destroyed, this, [this] { endPreview(false); });
}

void KTransPreview::repaint()
{
    if (m_view)
        m_view->repaint();
}

bool KTransPreview::begin(const QString &name, const QVariantList &arguments)
{
    IKDocument *current = document();
    IKTransactionTool *tool = current ? current->GetTextTransactionTool() : nullptr;
    if (!tool || FAILED(tool->StartTrans(1)))
        return false;
    m_tool = tool;
    m_name = name;
    m_wasModified = current->IsModified();
    Q_EMIT doPreview(arguments);
    repaint();
    return true;
}

void KTransPreview::endPreview(bool keep)
{
    const auto tool = std::exchange(m_tool, {});
    if (!tool)
        return;
    if (keep)
        tool->CommitTrans(wstr(m_name), CommitStep, 0);
    else
        tool->Rollback();
    repaint();
}

void KTransPreview::restoreDocDirtyStatus()
{
    // A rollback gives the contents back; only a document that counts changes by itself is left to do.
    IKDocument *current = document();
    if (current && !m_wasModified && current->IsModified())
        Z_NOT_WRITTEN();
}

void KTransPreviewEx::beginPreviewEx(const QString &name, const QVariantList &arguments)
{
    endPreview(false);
    begin(name, arguments);
}

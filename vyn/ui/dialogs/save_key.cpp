#include "vyn/ui/dialogs/save_key.h"

#include "core/base/ptr.h"
#include "core/layer/command_ids.h"
#include "core/layer/document.h"
#include "vyn/application/windows/document/document_window.h"

#include <QDialog>
#include <QPointer>
#include <QShortcut>

void saveByKeys(QDialog *dialog, const std::function<IKDocument *()> &document, const std::function<void()> &keep)
{
    auto *shortcut = new QShortcut(QKeySequence::Save, dialog);
    QObject::connect(shortcut, &QShortcut::activated, dialog, [dialog, keep, document] {
        const QPointer<QWidget> field(dialog->focusWidget());
        if (field)
            field->clearFocus();
        keep();
        IKDocument *saved = document();
        auto *window = saved ? dynamic_cast<KVDocumentWindow *>(saved->GetActiveDocumentWindow()) : nullptr;
        if (window)
            window->runCommand(CmdSaveFile);
        if (field)
            field->setFocus();
    });
}

/*
 * Sends commands to a document's own window and ties a dialog's Save shortcut to that.
 */
#include "vyn/ui/dialogs/save_key.h"

#include "core/base/ptr.h"
#include "core/layer/command_ids.h"
#include "core/layer/document.h"
#include "vyn/application/windows/document/document_window.h"

#include <QDialog>
#include <QShortcut>

void runIn(IKDocument *document, ULONG command)
{
    if (auto *window = document ? dynamic_cast<KVDocumentWindow *>(document->GetActiveDocumentWindow()) : nullptr)
        window->runCommand(command);
}

void saveByKeys(QDialog *dialog, const std::function<IKDocument *()> &document)
{
    auto *shortcut = new QShortcut(QKeySequence::Save, dialog);
    // The function is called at each key press, so the shortcut follows a dialog that has turned
    // to another document.
    QObject::connect(shortcut, &QShortcut::activated, dialog, [document] { runIn(document(), CmdSaveFile); });
}

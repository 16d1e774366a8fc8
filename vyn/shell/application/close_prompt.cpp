#include "vyn/shell/application/close_prompt.h"

#include "core/app/application/application.h"
#include "core/app/dialog/message_box.h"
#include "core/base/notify_records.h"
#include "vyn/api/presentation/file_dialogs.h"
#include "vyn/api/presentation/presentation.h"

#include <QCoreApplication>
#include <QFileInfo>

static QString translated(const char *text)
{
    return QCoreApplication::translate("ClosePrompt", text);
}

bool mayCloseDocument(IKDocument *document, const zavQueryCloseNotify &query)
{
    auto *presentation = dynamic_cast<KVPresentation *>(document);
    if (!presentation || presentation->isSaved() || !query.save || !query.mayPrompt)
        return true;
    const QString name = QFileInfo(presentation->fullPath()).fileName();
    const int answer = KxApplication::ExecMessageBox(translated("Do you want to save the changes to “%1”?").arg(name),
        {}, BoxYesNoCancel | BoxQuestion, { translated("Save"), translated("Don't Save"), translated("Cancel") });
    if (answer != AnswerYes)
        return answer == AnswerNo;
    return saveByUser(presentation) == S_OK;
}

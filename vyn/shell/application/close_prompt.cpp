#include "vyn/shell/application/close_prompt.h"

#include "core/app/application/application.h"
#include "core/app/dialog/answer_map.h"
#include "core/app/dialog/file_dialog.h"
#include "core/app/dialog/message_box.h"
#include "core/base/notify_records.h"
#include "vyn/api/application/application.h"
#include "vyn/api/presentation/presentation.h"
#include "vyn/api/presentation/saving/save.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QStandardPaths>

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
    return presentation->hasFile() && !presentation->IsReadOnly() ? SUCCEEDED(presentation->Save())
                                                                  : saveUnderNewName(presentation);
}

bool saveUnderNewName(KVPresentation *presentation)
{
    const QFileInfo file(presentation->fullPath());
    const QString chosen = presentation->application()->settings()->text(Setting::DefaultFileLocation);
    const QString folder = presentation->hasFile() ? file.path()
        : !chosen.isEmpty()                        ? chosen
                            : QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation);
    KAnswerMap question;
    question.addString(QStringLiteral("Title"), translated("Save As"));
    question.addString(QStringLiteral("InitialDir"), folder);
    question.addString(QStringLiteral("FileName"), file.completeBaseName() + QStringLiteral(".pptx"));
    question.addString(QStringLiteral("Filter"), translated("Presentations") + QStringLiteral("|*.pptx"));
    zbase::tv_stdptr<IROStringsMap> answer;
    if (runFileDialog(SaveFileBox, &question, answer.put(), nullptr) != InputChosen || !answer)
        return false;
    KSaveRequest request;
    request.saveAs = true;
    request.path = mapValue(answer.get(), u"FileNames");
    return SUCCEEDED(presentation->save(request));
}
